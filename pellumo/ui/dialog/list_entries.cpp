/*
 * Carries out the calls for lists, tables and their entries. A call that starts from a list handle
 * goes through `with`; one that starts from an entry and needs its list finds it through
 * getEntryList and withListOf, while calls that touch only the entry's own fields just test it for
 * null. The text of an entry is its cell 0, so the entry calls and the cell calls for column 0
 * work on the same string. Rows get their further cells only when cellOf is asked for one.
 */
#include "pellumo/ui/controls/list.h"
#include "pellumo/ui/dialog/dialog.h"

#include <algorithm>

namespace pellumo::ui::toolkit {
namespace {

constexpr std::int32_t largestCell = 32767;

// For an entry that is still in its list.
template <class Kind = List, class Work> auto withListOf(ListEntry entry, Work work)
{
    // A null entry, or one without a list, reaches `with` as a null handle, so it is dealt with
    // there like any other bad item.
    return with<Kind>(getEntryList(entry), work);
}

// Null after a fault.
std::u16string* cellOf(ListEntry row, std::int32_t column)
{
    return withListOf<Table>(row, [&](Table& table) -> std::u16string* {
        // Tested before the column becomes an index, since a negative number would turn into a
        // huge one.
        if (!table.hasColumn(column))
            return nullptr;
        // Adding a column doesn't touch the rows that exist, so a row may be short. In a table of
        // three columns a row with one cell gets two empty ones here, even when it is only read.
        // The resize can move the strings, so the returned pointer holds only until the row's
        // cells next change in number.
        row->cells.resize(table.columns.size());
        return &row->cells[static_cast<std::size_t>(column)];
    });
}

}

DialogItem getItemList(DialogItem item)
{
    return with<List>(item, [](List& l) { return &l; });
}

ListEntry insertEntry(DialogItem list, std::int32_t position)
{
    return with<List>(list, [&](List& l) { return l.insert(position); });
}

ListEntry newEntry(DialogItem list)
{
    return insertEntry(list, -1);
}

void removeEntry(DialogItem list, std::int32_t index)
{
    // Looks the entry up and leaves the removal to destroyEntry, so both calls take the same path.
    destroyEntry(getListEntry(list, index));
}

void destroyEntry(ListEntry entry)
{
    withListOf(entry, [&](List& l) { l.remove(entry); });
}

void removeAllRows(DialogItem list)
{
    with<List>(list, [](List& l) { l.clear(); });
}

std::int32_t getEntryCount(DialogItem list)
{
    return with<List>(list, [](List& l) { return l.count(); });
}

ListEntry getListEntry(DialogItem list, std::int32_t index)
{
    return with<List>(list, [&](List& l) { return l.at(index); });
}

ListEntry findEntryByText(DialogItem list, const char16_t* text)
{
    return with<List>(list, [&](List& l) { return l.findText(textIn(text)); });
}

DialogItem getEntryList(ListEntry entry)
{
    return entry ? entry->list : nullptr;
}

std::int32_t getEntryIndex(ListEntry entry)
{
    // Asks getEntryList first, which covers a null entry as well as one that is in no list; both
    // give -1.
    return getEntryList(entry) ? entry->list->indexOf(entry) : -1;
}

std::intptr_t getEntryId(ListEntry entry)
{
    return entry ? entry->id : 0;
}

void setEntryId(ListEntry entry, std::intptr_t id)
{
    if (entry)
        entry->id = id;
}

void setEntryText(ListEntry entry, const char16_t* text)
{
    // Relies on an entry having at least one cell at all times, as do the two calls that read the
    // text.
    if (entry)
        entry->cells[0] = textIn(text);
}

std::int32_t getEntryTextLength(ListEntry entry)
{
    return entry ? static_cast<std::int32_t>(entry->cells[0].size()) : 0;
}

void getEntryTextUnicode(ListEntry entry, char16_t* buffer, std::int32_t capacity)
{
    copyOut(entry ? entry->cells[0] : u"", buffer, capacity);
}

void setEntryEnabled(ListEntry entry, bool enabled)
{
    if (entry)
        entry->enabled = enabled;
}

void setEntrySeparator(ListEntry entry, bool separator)
{
    if (entry)
        entry->separator = separator;
}

void setEntryPictureByName(ListEntry entry, const char* name)
{
    // A null name is stored as an empty one, since a string can't be made from null.
    if (entry)
        entry->picture = name ? name : "";
}

void setEntrySelected(ListEntry entry, bool selected)
{
    withListOf(entry, [&](List& l) { l.select(entry, selected); });
}

void selectEntry(ListEntry entry)
{
    withListOf(entry, [&](List& l) { l.selectOnly(entry); });
}

ListEntry getSelectedEntry(DialogItem list)
{
    // The selected entries are counted from 0, apart from their places in the list: if entries 3
    // and 7 are selected, number 0 is entry 3.
    return getNthSelectedEntry(list, 0);
}

ListEntry getNextSelectedRow(ListEntry row)
{
    // Goes on from a given row, so a walk over the selection can begin with getSelectedEntry and
    // needs no index.
    return withListOf(row, [&](List& l) { return l.selectedAfter(row); });
}

ListEntry getNthSelectedEntry(DialogItem list, std::int32_t index)
{
    return with<List>(list, [&](List& l) { return l.selectedAt(index); });
}

std::int32_t getSelectedEntryCount(DialogItem list)
{
    return with<List>(list, [](List& l) { return l.selectedCount(); });
}

void setListEntryNotifyProc(DialogItem list, EntryNotifyProc proc)
{
    with<List>(list, [&](List& l) { l.entryNotifyProc = proc; });
}

void setListEntryDestroyProc(DialogItem list, EntryDestroyProc proc)
{
    with<List>(list, [&](List& l) { l.entryDestroyProc = proc; });
}

void defaultEntryNotify(ListEntry entry, Notifier notifier)
{
    withListOf(entry, [&](List& l) { l.notify(notifier); });
}

DialogItem getMultiColumnList(DialogItem item)
{
    return with<Table>(item, [](Table& t) { return &t; });
}

std::int32_t addListColumn(DialogItem table, const char16_t* title, std::int32_t width)
{
    return with<Table>(table, [&](Table& t) {
        // A width of -5 becomes 0 and one of 40000 becomes 32767.
        t.columns.push_back({textIn(title), std::clamp(width, 0, largestCell)});
        // The index of the new column, which the cell, drawer and sort calls expect; the first
        // column is 0.
        return static_cast<std::int32_t>(t.columns.size() - 1);
    });
}

void setListCellText(ListEntry row, std::int32_t column, const char16_t* text)
{
    // A null cell means that the fault has been recorded already, so the text is dropped.
    if (std::u16string* cell = cellOf(row, column))
        *cell = textIn(text);
}

std::int32_t getListCellTextLength(ListEntry row, std::int32_t column)
{
    const std::u16string* cell = cellOf(row, column);
    // Counts UTF-16 units, so a character outside the basic plane counts as two. A bad row or
    // column gives 0.
    return cell ? static_cast<std::int32_t>(cell->size()) : 0;
}

void getListCellText(ListEntry row, std::int32_t column, char16_t* buffer, std::int32_t capacity)
{
    const std::u16string* cell = cellOf(row, column);
    copyOut(cell ? *cell : u"", buffer, capacity);
}

void setListCellDrawer(DialogItem table, std::int32_t column, CellDrawProc proc, void* clientData)
{
    with<Table>(table, [&](Table& t) {
        if (!t.hasColumn(column))
            return;
        // Procedure and client data belong together and are replaced together.
        t.columns[static_cast<std::size_t>(column)].drawer = proc;
        t.columns[static_cast<std::size_t>(column)].clientData = clientData;
        t.invalidate();
    });
}

void setListRowHeight(DialogItem table, std::int32_t height)
{
    with<Table>(table, [&](Table& t) {
        // A row is at least one unit high, so 0 and negative heights become 1.
        t.rowHeight = std::clamp(height, 1, largestCell);
        t.invalidate();
    });
}

void sortListColumn(DialogItem table, std::int32_t column, bool ascending)
{
    with<Table>(table, [&](Table& t) {
        // A column that the table doesn't have leaves the order as it was.
        if (t.hasColumn(column))
            t.sort(static_cast<std::size_t>(column), ascending);
    });
}

}
