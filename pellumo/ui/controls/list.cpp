/*
 * Keeps the entries of lists and tables, the selection among them and what the person does with
 * both. A row named by the person becomes an entry in entryToPick(), select() or selectOnly()
 * marks it, and tellPick() tells the plug-in. Entries carry positions that rise by one along the
 * list, from which indexOf() gets an index without searching. Callbacks may remove entries or
 * change the list, so what is needed after them is held or looked up again.
 */
#include "pellumo/ui/controls/list.h"

#include "pellumo/api/keys.h"
#include "pellumo/ui/command.h"
#include "pellumo/view/call_out.h"

#include <algorithm>

namespace pellumo::ui {
namespace {

constexpr std::int32_t pictureInset = 8; // from the list's left edge
constexpr std::int32_t lastPictureColumn = 39; // in the dialog

// Entries may have fewer cells than the table has columns; what they lack counts as empty.
std::u16string_view cellOf(const ListEntryRecord& entry, std::size_t column)
{
    return column < entry.cells.size() ? entry.cells[column] : std::u16string_view{};
}

}

ListEntry List::at(std::int32_t index) const
{
    return index >= 0 && index < count() ? entries_[static_cast<std::size_t>(index)].get()
                                         : nullptr;
}

std::int32_t List::indexOf(ListEntry entry) const
{
    // Positions needn't start at 0. After two insertions in front of 0, 1, 2 they run from -2 to
    // 2, and the entry at 1 has the index 1 - -2 = 3. Null and entries of another list give -1.
    return entry && entry->list == this
        ? static_cast<std::int32_t>(entry->position - entries_.front()->position)
        : -1;
}

ListEntry List::findText(std::u16string_view text) const
{
    // Compares the first cell and takes the first match.
    const auto found = std::ranges::find_if(
        entries_, [&](const auto& each) { return !each->separator && each->cells[0] == text; });
    return found == entries_.end() ? nullptr : found->get();
}

// Carries on from the entry before the index, whose position must be right already.
void List::renumberFrom(std::size_t index)
{
    for (; index < entries_.size(); ++index)
        entries_[index]->position = index ? entries_[index - 1]->position + 1 : 0;
}

ListEntry List::insert(std::int32_t index)
{
    if (going)
        return nullptr;
    const auto entry = std::make_shared<ListEntryRecord>();
    entry->list = this;
    // A negative index, or one beyond the end, appends.
    const std::int32_t place = index < 0 ? count() : std::min(index, count());
    // In front it is enough to count down from the first position; nothing else is renumbered.
    if (place == 0 && !entries_.empty()) {
        entry->position = entries_.front()->position - 1;
        entries_.push_front(entry);
    } else {
        entries_.insert(entries_.begin() + place, entry);
        renumberFrom(static_cast<std::size_t>(place));
    }
    invalidate();
    return entry.get();
}

ListEntry List::append(std::u16string text, std::intptr_t entryId)
{
    const ListEntry entry = insert(-1);
    if (entry) {
        entry->cells[0] = std::move(text);
        entry->id = entryId;
    }
    return entry;
}

void List::remove(ListEntry entry)
{
    const std::int32_t index = indexOf(entry);
    if (index < 0)
        return;
    // The callback below gets the entry after the list has let go of it.
    const auto held = entry->shared_from_this();
    // Done while the entry still belongs to the list, so the selection keeps no pointer to it.
    select(entry, false);
    entries_.erase(entries_.begin() + index);
    // When the first one goes, the rest still follow each other, and indexOf() counts from the new
    // first.
    if (index > 0)
        renumberFrom(static_cast<std::size_t>(index));
    // Before the callback, so indexOf() no longer finds the entry there.
    entry->list = nullptr;
    invalidate();
    if (entryDestroyProc)
        view::callOut([&] { entryDestroyProc(entry); });
}

void List::clear()
{
    // Asks anew each time, since the callbacks in remove() may change the entries.
    while (!entries_.empty())
        remove(entries_.front().get());
}

void List::sort(std::size_t column, bool ascending)
{
    // Emptied before the positions change, and filled again below from the marks that the entries
    // carry.
    selected_.clear();
    selectedInOrder_.clear();
    std::ranges::stable_sort(entries_, [&](const auto& a, const auto& b) {
        // Descending order swaps the operands instead of negating the result, so equal entries
        // keep their order either way.
        return ascending ? cellOf(*a, column) < cellOf(*b, column)
                         : cellOf(*b, column) < cellOf(*a, column);
    });
    renumberFrom(0);
    for (const auto& entry : entries_)
        if (entry->selected)
            selected_.insert(entry.get());
    invalidate();
}

// The entry must not be null. Deselecting leaves the typed text alone, on which typed() relies.
void List::select(ListEntry entry, bool selected)
{
    if (entry->selected == selected)
        return;
    // Where one entry at most may be selected, the former goes first. This doesn't recurse
    // further, as it only deselects.
    if (selected && (isPopUp() || !(style & severalSelections)))
        selectOnly(nullptr);
    entry->selected = selected;
    selectedInOrder_.clear();
    if (selected)
        selected_.insert(entry);
    else
        selected_.erase(entry);
    if (selected && typing())
        typing_.reset(entry->cells[0]);
}

void List::selectOnly(ListEntry entry)
{
    // select() erases from the set, so its beginning is read anew.
    while (!selected_.empty())
        select(*selected_.begin(), false);
    if (!entry)
        return;
    select(entry, true);
    bringIntoView(entry);
}

ListEntry List::selectedAt(std::int32_t index) const
{
    if (index < 0 || index >= selectedCount())
        return nullptr;
    if (index == 0)
        return *selected_.begin();
    // Filled at the first request beyond index 0 and emptied by select() and sort(), so going
    // through the selection by index copies the set once.
    if (selectedInOrder_.empty())
        selectedInOrder_.assign(selected_.begin(), selected_.end());
    return selectedInOrder_[static_cast<std::size_t>(index)];
}

ListEntry List::selectedAfter(ListEntry entry) const
{
    // Finds the next one even if the entry itself has been deselected, so a loop may deselect as
    // it goes.
    const auto next = selected_.upper_bound(entry);
    return next == selected_.end() ? nullptr : *next;
}

std::u16string List::text()
{
    const ListEntry entry = selectedAt();
    return entry ? entry->cells[0] : typing_.text;
}

void List::setText(std::u16string text)
{
    selectOnly(findText(text));
    // After the selection, which sets the typed text itself; a text that no entry has stays in the
    // field too.
    if (typing())
        typing_.reset(std::move(text));
}

void List::typed()
{
    // text() prefers a selected entry, which would hide what is being typed.
    selectOnly(nullptr);
    Control::typed();
}

std::string List::value()
{
    return isPopUp() ? narrow(text()) : "";
}

std::string List::describeRow(ListEntryRecord& entry)
{
    return escapeBreaks(narrow(entry.cells[0]));
}

void List::describeRows(const std::string& indentation, std::string& lines)
{
    for (const auto& entry : entries_) {
        std::string line = entry->separator ? "-" : describeRow(*entry);
        if (!entry->picture.empty())
            line += "\t" + entry->picture;
        lines += indentation + markLine(line, entry->selected, entry->enabled) + "\n";
    }
}

// Tries the first cells, then a number such as '#3', then the other cells. An entry whose text is
// '#3' thus comes before the third row.
ListEntry List::findShown(const std::string& row) const
{
    const std::u16string wanted = widen(row);
    if (const ListEntry entry = findText(wanted))
        return entry;
    if (const auto index = parseRowNumber(row); index && *index < entries_.size())
        return entries_[*index].get();
    const auto found = std::ranges::find_if(
        entries_, [&](const auto& each) { return std::ranges::count(each->cells, wanted) > 0; });
    // Nothing was asked for, and it would match a blank cell.
    return found == entries_.end() || wanted.empty() ? nullptr : found->get();
}

std::shared_ptr<ListEntryRecord> List::entryToPick(const std::string& row) const
{
    const ListEntry entry = findShown(row);
    if (!entry)
        refuse("has no entry '" + escapeBreaks(row) + "'");
    // Two people of one name
    if (entry->cells[0] == widen(row) && std::ranges::any_of(entries_, [&](const auto& each) {
            // Entries alike in every cell are no reason to ask; the first is taken. A row given as
            // '#2' passes, since it isn't the entry's text.
            return each->cells[0] == entry->cells[0] && each->cells != entry->cells;
        }))
        refuse(
            "has several entries '" + escapeBreaks(row) + "': choose one by its number, as '#2'");
    if (!entry->enabled || entry->separator)
        refuse("doesn't offer '" + escapeBreaks(row) + "' now");
    return entry->shared_from_this();
}

void List::tellPick(ListEntry entry, bool onPicture)
{
    // The callbacks below may remove the entry.
    const auto held = entry->shared_from_this();
    typing_.changed = false;
    // An entry without an id has nothing to be told by, so the change is told for the list as a
    // whole.
    if (entryNotifyProc && entry->id) {
        NotifierRecord notifier{userChangedNotifier, this};
        view::callOut([&] { entryNotifyProc(entry, &notifier); });
    } else {
        tellChange();
    }
    // On the picture, a list starting at 10 gives 18 and one starting at 50 gives 39; otherwise
    // the point lies just inside the right edge.
    const std::int32_t x
        = onPicture ? std::min(frame.left + pictureInset, lastPictureColumn) : frame.right - 1;
    // If a callback has removed the entry, the event goes out without it.
    raise(isPopUp() ? ItemEventKind::popupChanged : ItemEventKind::listClick,
        {.point = onScreen(x, (frame.top + frame.bottom) / 2),
            .entry = entry->list ? entry : nullptr});
}

void List::set(const std::string& value)
{
    // Where typing is possible, a value that no entry shows is taken as typed text.
    if (typing() && !findShown(value))
        return Control::set(value);
    const auto entry = entryToPick(value);
    selectOnly(entry.get());
    tellPick(entry.get());
}

void List::setRow(const std::string& row, bool selected)
{
    const auto entry = entryToPick(row);
    // Refuses rather than letting select() drop the other entry unasked.
    if (selected && !entry->selected && selectedCount() > 0 && !(style & severalSelections))
        refuse("takes one entry at a time");
    if (!selected && isPopUp())
        refuse("keeps its entry until another is picked");
    select(entry.get(), selected);
    bringIntoView(entry.get());
    tellPick(entry.get());
}

void List::clickRow(const std::string& row)
{
    const auto entry = entryToPick(row);
    selectOnly(entry.get());
    tellPick(entry.get(), true);
}

void List::doubleClickRow(const std::string& row)
{
    const auto entry = entryToPick(row);
    selectOnly(entry.get());
    tellPick(entry.get());
    // The pick is told first, as for a single click, and may have removed the entry.
    raise(ItemEventKind::doubleClick,
        {.point = centre(), .entry = entry->list ? entry.get() : nullptr});
}

bool List::pressKey(char16_t key, std::int32_t modifiers)
{
    if (Control::pressKey(key, modifiers))
        return true;
    if (key != upKey && key != downKey)
        return false;
    const std::int32_t step = key == downKey ? 1 : -1;
    // Without a selection indexOf() gives -1, so the down key starts at entry 0 and the up key
    // finds nothing. Disabled entries and separators are stepped over; at either end the selection
    // stays, yet the key counts as taken.
    for (std::int32_t i = indexOf(selectedAt()) + step; const ListEntry entry = at(i); i += step) {
        if (!entry->enabled || entry->separator)
            continue;
        selectOnly(entry);
        tellPick(entry);
        break;
    }
    return true;
}

bool Table::hasColumn(std::int32_t column) const
{
    // The cast makes a negative column too large, so one comparison covers both ends.
    const bool has = static_cast<std::size_t>(column) < columns.size();
    if (!has)
        fault("has no column " + std::to_string(column));
    return has;
}

std::string Table::value()
{
    std::string titles;
    for (const Column& column : columns)
        titles += (&column == columns.data() ? "" : " | ") + narrow(column.title);
    return titles;
}

std::string Table::describeRow(ListEntryRecord& entry)
{
    std::string line;
    // Missing cells still get their tab, so columns stay in line.
    for (std::size_t i = 0; i < columns.size(); ++i)
        line.append(i ? "\t" : "").append(escapeBreaks(narrow(cellOf(entry, i))));
    return line;
}

void Table::describeRows(const std::string& indentation, std::string& lines)
{
    // Painting may run the drawers, so it comes before the entries are read.
    paint();
    List::describeRows(indentation, lines);
}

std::int32_t Table::rowsInView() const
{
    // Whole rows: a height of 165 with rows of 16 gives 10. It is at least 1, on which the bounds
    // in bringIntoView() depend.
    return std::max(1, (frame.bottom - frame.top) / std::max(rowHeight, 1));
}

void Table::bringIntoView(ListEntry entry)
{
    const std::int32_t index = indexOf(entry);
    // Scrolls as little as needed. With 10 rows in view, entry 12 allows a first row from 3 to 12:
    // 0 becomes 3, while 5 stays.
    firstInView_ = std::clamp(firstInView_, index - rowsInView() + 1, index);
    invalidate();
}

void Table::draw(DrawContext context)
{
    // Of 25 entries with 10 in view, row 15 is the last that can come first. A short list makes
    // the difference negative, and 0 wins.
    firstInView_ = std::max(0, std::min(firstInView_, count() - rowsInView()));
    for (std::int32_t row = 0; row < rowsInView(); ++row) {
        std::int32_t left = 0;
        // A copy, because a drawer may change the columns while they are gone through.
        for (const Column& column : std::vector{columns}) {
            const DeviceRect cell{
                left, row * rowHeight, left + column.width, (row + 1) * rowHeight};
            // Looked up for each cell, since the drawer before may have removed entries.
            if (const ListEntry entry = at(firstInView_ + row); entry && column.drawer)
                view::callOut(
                    [&] { column.drawer(entry, context, narrowed(cell), column.clientData); });
            left += column.width;
        }
    }
}

}
