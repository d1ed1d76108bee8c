/*
 * Holds the rows of lists, pop-ups, combos and tables as shared records in a deque, beside a
 * selection kept as a set ordered by position. One class serves the several sorts of list and
 * tells them apart by its kind, while the table adds columns and drawing of its own. A record's
 * position ties its place in the deque to its place in the selection, so the two have to change
 * together.
 */
#pragma once

#include "pellumo/ui/controls/control.h"

#include <deque>

namespace pellumo::ui {
class List;
}

struct ListEntryRecord : std::enable_shared_from_this<ListEntryRecord> {
    pellumo::ui::List* list = nullptr; // null once it is going
    // Gives an index without a search: with positions 7, 8 and 9 the last entry is at 9 - 7 = 2. A
    // new first entry can take 6 and leave the others as they are.
    std::int64_t position = 0; // counts up by one from wherever the first entry's is
    // The 1 is a count, as it cannot turn into a string, so a new entry starts with one empty
    // cell.
    std::vector<std::u16string> cells{1}; // the first is the text
    std::string picture;
    std::intptr_t id = 0;
    bool enabled = true;
    bool separator = false;
    bool selected = false;
};

namespace pellumo::ui {

// Lists, pop-ups, combos and tables. What happens at either end takes constant time.
class List : public Control {
public:
    static constexpr const char* plural = "lists";
    using Control::Control;

    EntryNotifyProc entryNotifyProc = nullptr;
    EntryDestroyProc entryDestroyProc = nullptr;

    std::int32_t count() const { return static_cast<std::int32_t>(entries_.size()); }
    ListEntry at(std::int32_t index) const; // null where there is none
    std::int32_t indexOf(ListEntry entry) const; // -1 for null
    ListEntry findText(std::u16string_view text) const;
    ListEntry insert(std::int32_t index); // at the end when that is no place
    ListEntry append(std::u16string text, std::intptr_t entryId = 0);
    void remove(ListEntry entry);
    void clear();
    void sort(std::size_t column, bool ascending);

    void select(ListEntry entry, bool selected);
    void selectOnly(ListEntry entry); // null selects none
    std::int32_t selectedCount() const { return static_cast<std::int32_t>(selected_.size()); }
    ListEntry selectedAt(std::int32_t index = 0) const;
    ListEntry selectedAfter(ListEntry entry) const;

    bool hasText() const override { return isPopUp(); }
    std::u16string text() override;
    void setText(std::u16string text) override;
    // Null tells endTextEditing and forgetTyping that there is nothing to make final or to forget.
    Typing* typing() override { return kind == "combo" ? &typing_ : nullptr; }
    std::string value() override;
    void describeRows(const std::string& indentation, std::string& lines) override;

    bool takesValue() override { return true; }
    void set(const std::string& value) override;
    bool pressKey(char16_t key, std::int32_t modifiers) override;
    void setRow(const std::string& row, bool selected) override;
    void clickRow(const std::string& row) override;
    void doubleClickRow(const std::string& row) override;

protected:
    void willGo() override { clear(); }
    void typed() override;
    virtual void bringIntoView(ListEntry) { }
    virtual std::string describeRow(ListEntryRecord& entry);

private:
    struct ByPosition {
        // Reads the records themselves, so an entry must be alive while it is in the set, and
        // renumbering must not change the order of those in it. Two entries with one position
        // would count as the same.
        bool operator()(ListEntry a, ListEntry b) const { return a->position < b->position; }
    };

    bool isPopUp() const { return kind == "popup" || kind == "combo"; }
    ListEntry findShown(const std::string& row) const;
    std::shared_ptr<ListEntryRecord> entryToPick(const std::string& row) const;
    void tellPick(ListEntry entry, bool onPicture = false);
    void renumberFrom(std::size_t index);

    std::deque<std::shared_ptr<ListEntryRecord>> entries_;
    std::set<ListEntry, ByPosition> selected_;
    // A set has no access by index. Whatever changes selected_ has to empty this, or an index
    // could lead to an entry that is no longer selected.
    mutable std::vector<ListEntry> selectedInOrder_; // empty until somebody counts through them
    Typing typing_;
};

class Table : public List {
public:
    static constexpr const char* plural = "tables";

    struct Column {
        std::u16string title;
        std::int32_t width = 0;
        CellDrawProc drawer = nullptr;
        void* clientData = nullptr;
    };

    Table()
        : List("table")
    {
    }

    std::vector<Column> columns;
    std::int32_t rowHeight = 18;

    bool hasColumn(std::int32_t column) const; // false after a fault
    std::string value() override; // the titles
    void describeRows(const std::string& indentation, std::string& lines) override;

protected:
    void draw(DrawContext context) override;
    void bringIntoView(ListEntry entry) override;
    std::string describeRow(ListEntryRecord& entry) override;

private:
    std::int32_t rowsInView() const;

    std::int32_t firstInView_ = 0;
};

}
