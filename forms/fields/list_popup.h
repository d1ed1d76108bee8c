#pragma once

#include "forms/fields/list_box_control.h"

// A list that drops down from a widget: the items of a combo box while it is edited, or suggestions
// under a text field. It lies beside the widget, within what the page view shows.
class ListPopup {
public:
    // May be called by the pop-up's own listener; it goes once that has returned.
    struct Destroy {
        void operator()(ListPopup* popup) const;
    };
    using Owner = std::unique_ptr<ListPopup, Destroy>;

    // Hidden until it is shown. The listener hears of every choice.
    static Owner create(
        CWidget& widget, PageView pageView, ListBoxEditControl::ChangeListener listener);
    static Owner createFromSetup(
        ListBoxSetup setup, PageView pageView, ListBoxEditControl::ChangeListener listener);

    void setShown(bool shown);
    bool isShown() const { return shown_; }
    void keyDown(std::uint16_t key, std::int32_t modifiers);

    // Rows, of which each may stand for an item of another number. Without numbers row n is item n.
    void showRows(std::vector<CAS::Text> texts, std::vector<std::uint32_t> options = {});
    std::uint32_t getRowCount() const { return control_->getRowCount(); }

    std::int32_t getChosenIndex() const; // the one selected row; -1 for none or several
    std::int32_t getChosenOption() const; // the item that it stands for
    // Whether a click or a key chose another row than before. New rows forget it.
    bool hasChoiceChanged() const { return choiceChanged_; }
    // A click chose a row of a field whose choices count at once: its editing is ending.
    bool isCommitPending() const { return commitPending_; }
    bool isBusy() const { return busy_; } // the listener is running

private:
    ListPopup(const ListBoxSetup& setup, PageView pageView,
        ListBoxEditControl::ChangeListener listener, CWidget* widget);
    ~ListPopup();

    FixedRect computeRect(const FixedRect& widgetRect) const;
    FixedRect fitToVisibleArea(const FixedRect& rect, const FixedRect& widgetRect) const;
    void buildFrame();
    bool click(std::int32_t x, std::int32_t y);
    bool adjustCursor(std::int32_t x, std::int32_t y);
    void draw(const DeviceRect& update);
    void notify(const ListBoxEditControl::Change& change);

    ListBoxEditControl::Owner control_;
    ListBoxEditControl::ChangeListener listener_;
    PageView pageView_;
    bool shown_ = false;
    FixedRect rect_;
    ColorSpec borderColor_;
    ColorSpec background_;
    int rotation_ = 0;
    bool commitPending_ = false;
    bool choiceChanged_ = false;
    std::int32_t chosenIndex_ = -1;
    std::vector<std::uint32_t> options_;
    bool busy_ = false;
    bool deletePending_ = false;
};
