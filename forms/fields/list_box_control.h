#pragma once

#include "forms/fields/border_style.h"
#include "forms/fields/choice_field.h"
#include "forms/util/color_spec.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <functional>
#include <memory>

class CListBoxMetrics;
class CListBoxScroll;
class CWidget;
class piDocumentContext;

// What a list on a page view starts from.
struct ListBoxSetup {
    FixedRect rect; // in page space
    ColorSpec borderColor{ColorSpec::transparent};
    ColorSpec textColor;
    ColorSpec background{ColorSpec::transparent};
    Atom font = Atom::none;
    Fixed fontSize = 0; // 0: as large as fits
    std::uint16_t quadding = 0; // 0 left, 1 centre, 2 right
    int rotation = 0; // 0, 90, 180 or 270
    std::uint32_t textOptions = 0;
    bool rightToLeftText = false;
    CAS::Text locale;
    bool multipleSelection = false;
    bool commitOnSelectionChange = false;
    bool selectOnHover = false;
    BorderStyle border;
    std::uint32_t topIndex = 0;
    bool plainBorder = false; // solid and 1 wide, whatever the widget's
    ChoiceListContent content;
    CWidget* widget = nullptr; // null for a list that belongs to no choice field
};

void FillListBoxSetup(ListBoxSetup& setup, CWidget& widget);

// A list of items over a page view, in which a person selects by pointer and keys: what edits a
// list box in place, and what a combo box drops down. It has a copy of the items; whoever made it
// reads the selection and commits it.
class ListBoxEditControl {
public:
    // A control may be destroyed by its own listeners and drawing; it goes as soon as it is idle.
    struct Destroy {
        void operator()(ListBoxEditControl* control) const;
    };
    using Owner = std::unique_ptr<ListBoxEditControl, Destroy>;

    // An automatic size of the text makes room for the scroll bar unless `fullWidthFit` is set.
    static Owner create(CWidget& widget, PageView pageView, bool fullWidthFit);
    static Owner createFromSetup(const ListBoxSetup& setup, PageView pageView, bool fullWidthFit);

    // Lent to the listener: the selection, the row with the focus and its text.
    struct Change {
        const std::vector<std::uint32_t>& selection;
        std::uint32_t currentIndex;
        const FormString& currentText;
        bool byKey; // or else by the pointer
    };
    using ChangeListener = std::function<void(const Change&)>;
    void setChangeCallback(ChangeListener listener); // beside those that are there

    enum Modifier : std::int32_t { rangeKey = 1, toggleKey = 4, focusKey = 8 };
    void selectItem(
        std::uint32_t index, std::int32_t modifiers, bool extend, bool scrollIntoView, bool draw);
    void clearSelection();
    void keyDown(std::uint16_t key, std::int32_t modifiers);
    // Follows the pointer until it is released. False when the scroll bar took the press.
    bool mouseDown(std::int32_t x, std::int32_t y, std::int32_t modifiers);
    void adjustCursor(PageView pageView, std::int32_t x, std::int32_t y);
    // The row there, or the last one for a point below; -1 for an empty list.
    std::int32_t itemAt(std::int32_t x, std::int32_t y) const;

    // Ascending. A list of single selection has one index or none.
    std::vector<std::uint32_t> getSelection() const;
    std::int32_t getCurrentIndex() const { return current_; } // of the focus; -1 for none
    std::uint32_t getTopIndex() const { return top_; }
    std::uint32_t getRowCount() const;
    const CAS::Text& getRowText(std::uint32_t index) const;
    bool commitsOnSelectionChange() const { return commitOnSelectionChange_; }
    bool isCancelled() const { return cancelled_; } // by Escape: the selection is not to be used

    void scrollTo(std::int32_t position, bool forced);
    void scrollToFraction(float fraction);
    void ensureVisible(std::uint32_t index);
    void replaceItems(std::vector<std::vector<CAS::Text>> columns, bool draw); // selects nothing

    // Form XObjects under and over the rows. The control copies them.
    void setBackground(CosObj appearance);
    void setForeground(CosObj appearance);
    // The page that the control lies on.
    void setPageNumber(std::int32_t page) { page_ = page; }
    std::int32_t getPageNumber() const { return page_; }
    void setActive(bool active); // whether its scroll bar takes clicks of the page view

    void redraw(); // at once
    void draw(); // within the page view's own drawing

    CListBoxMetrics& getMetrics() { return *metrics_; }
    CosDoc getDocument() const { return document_; } // scratch: what is built in it is not saved

private:
    ListBoxEditControl(const ListBoxSetup& setup, PageView pageView, bool fullWidthFit);
    ~ListBoxEditControl();

    std::unique_ptr<CListBoxMetrics> metrics_;
    CosDoc document_;
    std::int32_t current_ = -1;
    std::uint32_t top_ = 0;
    std::int32_t page_ = 0;
    bool commitOnSelectionChange_;
    bool cancelled_ = false;
};
