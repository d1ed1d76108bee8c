#pragma once

#include "forms/engine/widgets/type_ahead.h"
#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/text/text_edit_attrs.h"
#include "forms/fields/base/border_style.h"
#include "forms/fields/base/text_attributes.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <functional>
#include <memory>
#include <set>
#include <unordered_map>
#include <utility>

class CListBoxMetrics;
class CListBoxScroll;
class CWidget;

// What a list on a page view starts from.
struct ListBoxSetup {
    FixedRect rect; // in page space
    int rotation = 0; // 0, 90, 180 or 270
    BorderStyle border;
    ColorSpec borderColor{ColorSpec::transparent};
    ColorSpec background{ColorSpec::transparent};
    TextAttributes text;
    CAS::Text locale;
    bool multipleSelection = false;
    bool commitOnSelectionChange = false;
    bool selectOnHover = false;
    std::uint32_t topIndex = 0;
    ChoiceListContent content;
    CWidget* widget = nullptr; // beside or on which the list lies; may be null
};

// From the widget of a choice field.
void FillListBoxSetup(ListBoxSetup& setup, CWidget& widget);

// An object of a scratch document that goes with its owner.
class ScratchForm {
public:
    ScratchForm() = default;
    ~ScratchForm() { reset(); }
    ScratchForm(ScratchForm&& other) noexcept
        : form_(std::exchange(other.form_, nullptr))
    {
    }
    ScratchForm& operator=(ScratchForm&&) = delete;

    void reset(CosObj form = nullptr);
    CosObj get() const { return form_; } // null for none

private:
    CosObj form_ = nullptr;
};

// A list of items over a page view, in which a person selects by pointer and keys: what edits a
// list box in place, and what a combo box drops down. It has a copy of the items; whoever made it
// reads the selection and commits it.
//
// Listeners may let go of the control; it lives until its operation is over.
class ListBoxEditControl : public std::enable_shared_from_this<ListBoxEditControl> {
public:
    using Owner = std::shared_ptr<ListBoxEditControl>;

    // An automatic size of the text makes room for the scroll bar unless `fullWidthFit` is set.
    static Owner create(CWidget& widget, PageView pageView, bool fullWidthFit);
    static Owner createFromSetup(ListBoxSetup setup, PageView pageView, bool fullWidthFit);
    ~ListBoxEditControl();
    ListBoxEditControl(const ListBoxEditControl&) = delete;
    ListBoxEditControl& operator=(const ListBoxEditControl&) = delete;

    // Lent to the listener: the selection, the row with the focus and its text.
    struct Change {
        const std::set<std::uint32_t>& selection;
        std::uint32_t currentIndex;
        const FormString& currentText;
        bool byKey; // or else by the pointer
    };
    using ChangeListener = std::function<void(const Change&)>;
    void setChangeCallback(ChangeListener listener); // beside those that are there

    enum Modifier : std::int32_t { rangeKey = 1, toggleKey = 4, focusKey = 8 };
    void selectItem(std::uint32_t index, std::int32_t modifiers, bool extend);
    void keyDown(std::uint16_t key, std::int32_t modifiers);
    // Follows the pointer until it is released. False when the scroll bar took the press.
    bool mouseDown(std::int32_t x, std::int32_t y);
    void adjustCursor(std::int32_t x, std::int32_t y);
    // The row there, or the last one for a point below; -1 for an empty list.
    std::int32_t itemAt(std::int32_t x, std::int32_t y) const;

    // Ascending. A list of single selection has one index or none.
    std::vector<std::uint32_t> getSelection() const;
    // Whether somebody has selected anything. Until then the field's value had better stay as it
    // is: it may hold more than its items say.
    bool isModified() const { return modified_; }
    void noteCommit() { modified_ = false; }
    std::int32_t getCurrentIndex() const { return current_; } // of the focus; -1 for none
    std::uint32_t getTopIndex() const;
    std::uint32_t getRowCount() const { return static_cast<std::uint32_t>(texts_.size()); }
    bool commitsOnSelectionChange() const { return commitOnSelectionChange_; }
    bool isCancelled() const { return cancelled_; } // by Escape: the selection is not to be used

    void scrollTo(std::int32_t position);
    void scrollToFraction(float fraction);
    void ensureVisible(std::uint32_t index);
    void replaceItems(std::vector<CAS::Text> texts); // selects nothing

    // Form XObjects under and over the rows, upright. The control copies them.
    void setBackground(CosObj appearance);
    void setForeground(CosObj appearance);
    void setPageNumber(std::int32_t page); // on which the control lies
    void setActive(bool active); // whether its scroll bar takes clicks of the page view

    void redraw(); // at once
    void draw(); // within the page view's own drawing

    CListBoxMetrics& getMetrics() { return *metrics_; }
    CosDoc getDocument() const { return document_; } // scratch: what is built in it is not saved
    bool contains(std::int32_t x, std::int32_t y) const; // in device units

private:
    ListBoxEditControl(ListBoxSetup&& setup, PageView pageView, bool fullWidthFit);

    Fixed fitFontSize(const ListBoxSetup& setup, bool fullWidthFit);
    FixedPoint measure(const CAS::Text& text); // its width and height
    static void onPageViewChanged(
        PageView pageView, std::int32_t changes, ListBoxEditControl* control);

    void selectOnly(std::uint32_t index);
    std::set<std::uint32_t> rangeTo(std::uint32_t index);
    void moveTo(std::uint32_t index, std::int32_t modifiers);
    void typeAhead(std::uint16_t key, std::int32_t modifiers);
    void notifyListeners(bool byKey);
    void setTop(std::int32_t position);
    void showTooltipFor(std::int32_t row);
    void hideTooltip();

    // What the rows and their text take, in local space, beside the scroll bar when it is there.
    FixedRect getRowArea() const;
    FixedRect getTextArea() const;
    FixedRect withoutScrollBar(FixedRect area) const;
    void takeUpright(ScratchForm& form, CosObj appearance);
    void forgetPlaces(); // of rows and selection; what the rows look like stays
    void forgetRows();
    CosObj getRowXObject(std::uint32_t index, bool selected);
    void buildRowsXObject();
    CosObj getComposedXObject();
    void captureBackground();
    void drawInto(DrawContext context, const DeviceRect& rect);
    void drawFocusFrame(DrawContext context);

    PageView pageView_;
    std::int32_t page_;
    CosDoc document_;
    bool xfaDocument_;
    std::unique_ptr<CListBoxMetrics> metrics_;
    std::unique_ptr<CListBoxScroll> scroll_;
    std::vector<CAS::Text> texts_;
    TextEditAttrs rowText_;
    ContentWriter textWriter_; // has the text services ready
    ColorSpec backgroundColor_;

    bool multipleSelection_;
    bool commitOnSelectionChange_;
    bool selectOnHover_;
    bool takesTyping_; // the widget itself does
    bool cancelled_ = false;
    std::set<std::uint32_t> selection_;
    bool modified_ = false;
    std::int32_t current_ = -1;
    std::int32_t anchor_ = -1; // from which a range goes
    TypeAhead typeAhead_;
    // While the pointer is followed
    std::set<std::uint32_t> selectionBefore_;
    bool toggleAdded_ = false;

    DevicePoint lastPointer_{-1, -1};
    std::int32_t tooltipRow_ = -1;
    std::vector<ChangeListener> listeners_;

    struct RowForms {
        ScratchForm normal, selected;
    };
    std::unordered_map<std::uint32_t, RowForms> rowForms_;
    ScratchForm background_, foreground_, rowsForm_, selectionForm_, composedForm_;
    HostImage captured_ = nullptr; // what lies under a transparent list
    bool capturing_ = false;
};
