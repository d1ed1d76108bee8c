/*
 * Turns paragraphs into list items and back, moves items to deeper or higher levels, and finds the
 * lists in a range. Applying a list gathers a ListState, dissolves the list styles in the span
 * and, unless the list is being taken away, wraps each paragraph as an item and the span as one
 * list. Indenting and outdenting change the nesting alone, since lists derive level and indent
 * from where they stand. The edits count on dissolving and wrapping to leave the character indexes
 * as they were.
 */
#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/styles/holders.h"
#include "forms/engine/text/styles/lists.h"

namespace {

// Calls `visit(style)` for all list styles that have something between the indexes, outer ones
// first.
template <class Visit>
void forEachListStyle(
    const xqTextStream& stream, std::size_t from, std::size_t to, const Visit& visit)
{
    // A style is visited before its content is walked. Offset and count are relative to the nested
    // stream, so a span over part of a list goes on with just that part.
    ForEachPiece(stream, from, to, [&](xqTextStrItem& item, std::size_t offset, std::size_t count) {
        if (auto* style = castStream<xqStyleListBase>(item.getHeldStream()))
            visit(*style);
        if (item.is(TextItemKind::nested))
            forEachListStyle(*item.getHeldStream(), offset, offset + count, visit);
    });
}

// Folds one item into the state. A null `state.item` marks the first item, so it has to be set
// last. Once the formats differ the result stays byKind: decimal, circle, decimal gives decimal,
// byKind, byKind.
void addItemState(ListState& state, xqStyleListItem& item)
{
    using enum ListState::Outline;
    xqStyleList* const list = item.getList();
    const ListFormat format = GetEffectiveFormat(list);
    const ListState::Outline outline = IsOutlineNumbering(item) ? all : none;
    state.format = !state.item || state.format == format ? format : ListFormat::byKind;
    state.outline = !state.item || state.outline == outline ? outline : mixed;
    state.hasUnlisted |= !list;
    state.hasSeveralLists |= state.list && list && state.list != list;
    state.list = state.list ? state.list : list;
    state.item = state.item ? state.item : &item;
}

// The outermost items alone: what is nested in one counts through it.
void collectState(ListState& state, const xqTextStream& stream, std::size_t from, std::size_t to)
{
    ForEachPiece(stream, from, to, [&](xqTextStrItem& item, std::size_t offset, std::size_t count) {
        if (auto* listItem = castStream<xqStyleListItem>(item.getHeldStream()))
            addItemState(state, *listItem);
        else if (item.is(TextItemKind::nested))
            collectState(state, *item.getHeldStream(), offset, offset + count);
        else
            state.hasUnlisted = true;
    });
}

// The span begins and ends with an item.
void dissolveListStyles(xqTextStream& stream, std::size_t from, std::size_t to)
{
    // After a dissolve `from` stays, because the content of the dissolved style now begins there
    // and can be a list style itself: a list with one item takes two rounds before its text is
    // passed over.
    while (from < to) {
        xqTextStrItem& item = TextEdit::splitAt(stream, from);
        if (castStream<xqStyleListBase>(item.getHeldStream()))
            TextEdit::dissolve(item);
        else
            from += item.getCount();
    }
}

// The list that the index lies inside of, not at an edge.
bool isInsideList(const xqTextStream& stream, std::size_t index)
{
    const xqTextStrItem& item = stream.findItem(index);
    return index > 0 && castStream<xqStyleList>(item.getHeldStream());
}

// Only kind and format have to agree; start number and numbering mode may differ. A missing
// neighbour is like nothing.
bool isLike(const xqStyleList& list, const xqTextStrItem* item)
{
    const auto* other = item ? castStream<xqStyleList>(item->getHeldStream()) : nullptr;
    return other && other->getKind() == list.getKind() && other->getFormat() == list.getFormat();
}

// With the lists right before and behind it, if they are alike, it becomes one.
void indentItem(xqTextStrItem& holder, xqStyleList& list)
{
    xqTextStream& parent = *holder.getStream();
    std::size_t from = holder.getIndex(), to = from + holder.getCount();
    xqTextStrItem *const before = holder.getPreviousItem(), *const behind = holder.getNextItem();
    // Of many items that are indented from the back, each moves only once.
    if (isLike(list, behind) && !isLike(list, before))
        return TextEdit::move(parent, parent, from, to, *behind->getHeldStream(), 0);

    // With like lists on both sides the span grows both ways: a list of 4 characters, an item of 3
    // and a list of 5 end up in one list of 12.
    if (isLike(list, before)) {
        from -= before->getCount();
        TextEdit::dissolve(*before);
    }
    if (isLike(list, behind)) {
        to += behind->getCount();
        TextEdit::dissolve(*behind);
    }
    TextEdit::limitNesting(TextEdit::wrap(parent, from, to, list));
}

// Hoists the item until it stands directly in a list again, which takes two rounds when its list
// was held by an item of the outer list. There has to be an outer list; indentSpan turns away
// level 1 for that reason.
void outdentItem(xqTextStrItem& holder)
{
    do {
        const bool leavesItem = holder.getStream()->isKindOf(xqStyleListItem::classId);
        TextEdit::hoist(holder);
        // What is left of an item that held its list is no item of its own.
        if (xqTextStrItem& rest = *holder.getNextItem(); leavesItem && rest.is(TextItemKind::nested)
            && castStream<xqStyleListItem>(rest.getHeldStream())
            && castStream<xqStyleList>(rest.getHeldStream()->getFirstItem().getHeldStream()))
            TextEdit::dissolve(rest);
    } while (!holder.getStream()->isKindOf(xqStyleList::classId));
}

}

bool xqStyleList::applyToRange(xqTextStream& stream, std::size_t from, std::size_t to) const
{
    if (!hasFormat())
        return false;
    const ListState state = GetListState(xqTextRange(&stream, from, to));
    // Applying the same format to items of a single list takes them out of it. The second
    // comparison is needed for an unordered list with format byKind, whose effective format is
    // `numbers`.
    const bool removes = state.isAllItems && !state.hasSeveralLists
        && (state.format == format_ || state.format == GetEffectiveFormat(this));
    xqTextStream& whole = *state.range.getStream();
    // GetListState has widened the range to whole paragraphs of the outermost stream, so the
    // caller's indexes are replaced by ones that count there.
    from = state.range.getStart().getIndex();
    to = state.range.getEnd().getIndex();
    if (from == to)
        return true;

    const xqRef own = cloneRange(0, 0);
    TextEdit::run(whole, [&] {
        // Both questions come before the split and the dissolving, which change the very items
        // that they look at.
        const bool continuesList = isInsideList(whole, from), isContinued = isInsideList(whole, to);
        // Without this cut the dissolving would also reach the part of a list that goes on behind
        // the span.
        TextEdit::splitAt(whole, to);
        dissolveListStyles(whole, from, to);
        TextEdit::updateTypingAttr(whole, 0);
        if (removes)
            return;

        xqStyleSheet* const sheet = whole.getStyleSheet(own.get());
        const xqRef<xqStyle> item
            = sheet ? sheet->getPredefinedStyle(StyleKind::listItem) : new xqStyleListItem;
        // With "ab¶c¶" from index 0 the items become 0 to 3 and 3 to 5.
        for (xqTextPosnBase end(&whole, from); end.getIndex() < to;) {
            const std::size_t start = end.getIndex();
            end.nextParagraph(TextStep::skipFrames);
            TextEdit::wrap(whole, start, end.getIndex(), *item);
        }
        xqTextAttr noMargins; // the list gives the indent
        noMargins.setMeasure(xqTextAttr::MarginLeft, {});
        noMargins.setMeasure(xqTextAttr::MarginRight, {});
        whole.setTextAttr(from, to, noMargins, true);

        // A list that was cut at either end takes the new items in.
        xqRef<xqTextNestedStream> list = own;
        // Steps into the neighbouring list, dissolves it and moves the index to its far edge, so
        // that the final wrap covers its items too. An empty copy of it replaces `own` as the
        // model, so its format wins over the one being applied.
        const auto takeIn = [&](std::size_t& index, bool atStart) {
            xqTextPosnBase edge(&whole, index);
            edge.enterNested(edge, atStart);
            list = SplitEnclosingList(edge, atStart);
            index = edge.getIndex();
        };
        // The end goes first: when both ends were cut, the list in front is assigned last and
        // gives the model.
        if (isContinued)
            takeIn(to, false);
        if (continuesList)
            takeIn(from, true);
        TextEdit::limitNesting(TextEdit::wrap(whole, from, to, *list, &noMargins));
    });
    return true;
}

bool xqStyleListItem::indentSpan(
    std::size_t from, std::size_t to, const xqMeasurement* step, bool outdent)
{
    // Only a whole item changes its level. Part of an item, an item outside a list and outdenting
    // at level 1 are left to the base class, which alone uses the step.
    xqStyleList* const list = getList();
    if (from > 0 || to < getCharCount() || !list || (outdent && list->getLevel() == 1))
        return xqTextStream::indentSpan(from, to, step, outdent);
    TextEdit::run(*this, [&] {
        if (outdent)
            outdentItem(*getHolder());
        else
            indentItem(*getHolder(), *list);
    });
    return true;
}

ListState GetListState(const xqTextRange& range)
{
    ListState state;
    if (!range.getStream())
        return state;
    const xqTextPosnBase start = TextEdit::outermost(range.getStart());
    state.range.setSpan(start.getStream(), start.getIndex(), start.getIndex() + range.getLength());
    state.range.selectParagraph();

    xqTextPosnBase from = state.range.getStart(), to = state.range.getEnd();
    // When both ends lie in the same item, the common stream can be that item. collectState would
    // see just its content and call it unlisted, so the item is added directly.
    state.range.getStart().findCommonStream(
        state.range.getEnd(), from, to, xqStyleListBase::classId);
    if (auto* item = castStream<xqStyleListItem>(from.getStream()))
        addItemState(state, *item);
    else
        collectState(state, *from.getStream(), from.getIndex(), to.getIndex());
    if (!state.list)
        state.list = castStream<xqStyleList>(from.getStream());
    state.isAllItems = state.item && !state.hasUnlisted;
    return state;
}

xqStyleListItem* FindListItemAt(const xqTextPosnBase& position)
{
    xqTextPosnBase inner;
    if (!position.descendInto(
            inner, position && position.getIndex() == position.getStream()->getCharCount()))
        return nullptr;
    return castStream<xqStyleListItem>(inner.getStream()->findAncestor(xqStyleListItem::classId));
}

std::vector<xqStyleList*> CollectLists(
    const xqTextRange& range, bool fromRangeStart, xqClassId classId, ListFormat format)
{
    std::vector<xqStyleList*> lists;
    if (!range.getStream())
        return lists;
    const xqTextPosnBase& own = range.getStart();
    const xqTextPosnBase start = fromRangeStart ? own : TextEdit::outermost(own);
    // An empty range counts as one character, so a bare caret still finds the list that it stands
    // in.
    const std::size_t end = start.getIndex() + std::max<std::size_t>(range.getLength(), 1);
    forEachListStyle(*start.getStream(), start.getIndex(), end, [&](xqStyleListBase& style) {
        auto* list = castStream<xqStyleList>(&style);
        if (list && (!classId || list->isKindOf(classId))
            && (format == ListFormat::none || list->getFormat() == format))
            lists.push_back(list);
    });
    return lists;
}

void SetListKindAndFormat(xqTextStream& stream, StyleKind kind, ListFormat format)
{
    TextEdit::run(stream, [&] {
        // Lists are reached through their items, so one without items is left as it is. The first
        // item changes its list and the others then find it as wanted. The extra refresh covers a
        // change of kind alone, for which setFormat does nothing.
        forEachListStyle(stream, 0, textEnd, [&](xqStyleListBase& style) {
            const auto* item = castStream<xqStyleListItem>(&style);
            xqStyleList* const list = item ? item->getList() : nullptr;
            if (!list || (list->getKind() == kind && list->getFormat() == format))
                return;
            list->setKind(kind);
            list->setFormat(format);
            list->refreshList();
        });
    });
}

xqRef<xqStyleList> SplitEnclosingList(xqTextPosnBase& position, bool atStart)
{
    xqTextPosnBase inner = position;
    if (position && !position.getStream()->isKindOf(xqStyleList::classId))
        position.descendInto(inner);
    auto* const list = inner
        ? castStream<xqStyleList>(inner.getStream()->findAncestor(xqStyleList::classId))
        : nullptr;
    if (!list || !list->getParentStream())
        return nullptr;
    // The copy and the place beside the list, in its parent stream, are both taken while the list
    // still stands there.
    const xqRef model = list->cloneRange(0, 0);
    xqTextPosnBase(list, atStart ? 0 : textEnd).exitNested(inner);
    TextEdit::run(*inner.getStream(), [&] { TextEdit::dissolve(*list->getHolder()); });
    if (!inner.getStream()->indexInAncestor(position.getStream(), position, inner.getIndex()))
        position = inner;
    return static_cast<xqStyleList*>(model.get());
}
