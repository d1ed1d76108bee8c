#pragma once

#include "forms/fields/kinds/list_box/list_box_control.h"

#include <memory>

class WidgetGuard;

// A list that drops down from a widget: the items of a combo box while it is edited, or suggestions
// under a text field. It lies beside the widget, within what the page view shows.
//
// The listener may let go of the pop-up; it lives until its operation is over.
class ListPopup : public std::enable_shared_from_this<ListPopup> {
public:
    using Owner = std::shared_ptr<ListPopup>;
    using ChoiceListener = ListBoxEditControl::ChangeListener;

    // Hidden until it is shown. The listener hears of every choice.
    static Owner create(CWidget& widget, PageView pageView, ChoiceListener listener);
    static Owner createFromSetup(ListBoxSetup setup, PageView pageView, ChoiceListener listener);
    ~ListPopup();
    ListPopup(const ListPopup&) = delete;
    ListPopup& operator=(const ListPopup&) = delete;

    void setShown(bool shown);
    bool isShown() const { return shown_; }
    void keyDown(std::uint16_t key, std::int32_t modifiers);

    // Other rows, of which each may stand for an option of another number; without numbers row n is
    // option n.
    void showRows(std::vector<CAS::Text> texts, std::vector<std::uint32_t> options = {});
    std::uint32_t getRowCount() const { return control_->getRowCount(); }

    // The option that was selected at first or chosen since; -1 for none. Hovering over the list
    // chooses nothing, and a click beside list and widget takes the choice back.
    std::int32_t getChosenOption() const;
    void setChosenOption(std::int32_t option); // unheard by the listener
    bool isBusy() const { return busy_; } // the listener is running

private:
    ListPopup(ListBoxSetup&& setup, PageView pageView, ChoiceListener&& listener);

    FixedRect computeRect() const;
    FixedRect fitToVisibleArea(const FixedRect& rect) const;
    void buildFrame(const ColorSpec& border, const ColorSpec& background);
    bool click(std::int32_t x, std::int32_t y);
    bool adjustCursor(std::int32_t x, std::int32_t y);
    void draw(const DeviceRect& update);
    void choose(const ListBoxEditControl::Change& change);

    static bool onClick(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount, void* popup);
    static bool onCursor(PageView pageView, std::int32_t x, std::int32_t y, void* popup);
    static void onDraw(PageView pageView, const DeviceRect* update, void* popup);

    PageView pageView_;
    std::int32_t page_;
    FixedRect widgetRect_; // in page space
    int rotation_;
    std::unique_ptr<WidgetGuard> widget_; // null for a list of no widget
    PDAnnot annotation_ = nullptr;
    ListBoxEditControl::Owner control_;
    ChoiceListener listener_;
    bool shown_ = false;
    std::int32_t chosenRow_ = -1;
    std::vector<std::uint32_t> options_; // by row
    bool busy_ = false;
};
