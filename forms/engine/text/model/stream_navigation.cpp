/*
 * Walks positions through a stream and the streams nested in it, and answers what lies beside
 * them: characters, items, attributes, hard breaks and list neighbours. Stepping and searching
 * both look at the item next to the position and move over it, loading null frames on the way
 * unless the flags forbid it. Because loading changes the text, indexes are worked out anew
 * afterwards. Attribute lookup descends into nested streams and climbs back to their holders, and
 * the list rules build on normalised insertion points.
 */
#include "forms/engine/text/display/line/line_builder.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/styles/holders.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/engine/text/switches.h"

namespace {

// The item next to the position on that side; null at the ends.
xqTextStrItem* itemBeside(const xqTextPosnBase& position, bool forward)
{
    xqTextStrItem* item = position.getItem();
    if (forward)
        return item->is(TextItemKind::end) ? nullptr : item;
    if (position.getOffset() > 0)
        return item;
    do
        item = item->getPreviousItem();
    while (item && item->getCount() == 0); // there are such in the middle of an edit
    return item;
}

// How much of that item lies on that side.
std::size_t restOf(const xqTextStrItem& item, const xqTextPosnBase& position, bool forward)
{
    // With offset 2 in an item of 5, 3 lie ahead and 2 behind. Offset 0 going backward means that
    // itemBeside chose an earlier item, which then counts in full.
    const std::size_t offset = position.getOffset();
    return forward ? item.getCount() - offset : offset > 0 ? offset : item.getCount();
}

void advance(xqTextPosnBase& position, bool forward, std::size_t count)
{
    position.setIndex(forward ? position.getIndex() + count : position.getIndex() - count);
}

// Moves over all up to an element of the kind, and that too. Answers the item that it is in.
xqTextStrItem* search(xqTextPosnBase& position, bool forward, TextItemKind kind, unsigned flags)
{
    // Searching moves the position itself; callers that only peek pass a copy. With the flag left
    // in, the steps below wouldn't move and the loop wouldn't end.
    flags &= ~TextStep::peek;
    const bool takesMarks = kind == TextItemKind::text && flags & TextStep::marksAsChars;
    while (xqTextStrItem* item = itemBeside(position, forward)) {
        const std::size_t rest = restOf(*item, position, forward);
        if (item->is(TextItemKind::nullFrame) && kind != TextItemKind::nullFrame) {
            // What it stands for is looked at next, if it is loaded.
            const TextItemKind passed = position.getStream()->step(position, forward, flags);
            if (passed == TextItemKind::end)
                return nullptr;
            // An element was passed in place of the frame. Stepping back over it lets the next
            // round examine it by its item, and stopAtFrames keeps this step from loading more.
            if (passed != TextItemKind::nullFrame)
                position.getStream()->step(position, !forward, flags | TextStep::stopAtFrames);
        } else if (item->is(TextItemKind::nested) && !(flags & TextStep::overNested)) {
            const std::size_t start = item->getIndex();
            xqTextPosnBase inner(item->getHeldStream(), forward ? item->getCount() - rest : rest);
            xqTextStrItem* const found = search(inner, forward, kind, flags);
            position.setIndex(start + inner.getIndex());
            // Something left beside the inner position means that the search stopped early, at a
            // frame, so the outer one stops too. Otherwise it goes on past the nested stream.
            if (found || itemBeside(inner, forward))
                return found;
        } else {
            const bool isFound
                = item->is(kind) || (takesMarks && item->is(TextItemKind::paragraph));
            // A run of text holds many characters, so a hit takes one of them; anything else is
            // passed to its end.
            advance(position, forward, isFound && item->is(TextItemKind::text) ? 1 : rest);
            if (isFound)
                return item;
        }
    }
    return nullptr;
}

xqTextStrItem* find(
    xqTextPosnBase& position, bool forward, TextItemKind kind, unsigned flags, bool peek)
{
    xqTextPosnBase copy = position;
    return search(peek ? copy : position, forward, kind, flags);
}

// The search ends just past the character, so a peeking step the other way reads it without
// moving: from 0 in "ab" the walker goes to 1 and reads 'a'. Answers 0 if there is none.
char32_t readChar(xqTextPosnBase& position, bool forward, unsigned flags)
{
    xqTextPosnBase copy = position;
    xqTextPosnBase& walker = flags & TextStep::peek ? copy : position;
    char32_t character = 0;
    if (search(walker, forward, TextItemKind::text, flags & ~TextStep::overNested))
        walker.getStream()->step(walker, !forward, TextStep::peek, &character);
    return character;
}

// A position at the start or the end of a field becomes the one before or behind the field.
xqTextPosnBase leaveEdges(const xqTextPosnBase& position)
{
    const xqTextPosnBase place = TextEdit::outermost(position);
    const xqTextPosnBase* field = place.getStream()->getParentPosn();
    const bool isInside
        = place.getIndex() > 0 && place.getIndex() < place.getStream()->getCharCount();
    if (!field || isInside)
        return place;
    // For a field at index 4 its start becomes 4 and its end 5. That place may be the edge of an
    // enclosing field, hence the recursion.
    return leaveEdges(
        xqTextPosnBase(field->getStream(), field->getIndex() + (place.getIndex() > 0)));
}

// Without the switch the first item decides, so a leading paragraph mark means no text. With it,
// items other than text and nested streams are passed over first.
bool holdsText(const xqTextStream& stream)
{
    const xqTextStrItem* item = &stream.getFirstItem();
    while (ListCompatibilitySwitch() && item->getNextItem() && !item->is(TextItemKind::text)
        && !item->is(TextItemKind::nested))
        item = item->getNextItem();
    return item->getCount() > 0 && !item->is(TextItemKind::paragraph);
}

xqStyleListItem* listItemAround(const xqTextPosnBase& point)
{
    return castStream<xqStyleListItem>(point.getStream()->findAncestor(xqStyleListItem::classId));
}

const xqStyleListItem* neighbourOf(const xqStyleListItem& item, bool forward)
{
    if (!item.getParentStream())
        return nullptr;
    const xqTextStrItem* other
        = forward ? item.getHolder()->getNextItem() : item.getHolder()->getPreviousItem();
    return other ? castStream<xqStyleListItem>(other->getHeldStream()) : nullptr;
}

// Between two runs the earlier one counts, unless following is set: at 2 in "ab|cd" that is "ab",
// or "cd" with the flag. At the end of the stream it is the last item either way.
const xqTextAttr* findAttr(const xqTextPosnBase& position, unsigned flags)
{
    xqTextStream& stream = *position.getStream();
    const xqTextStrItem* item = position.getItem();
    const bool isFollowing = flags & TextLookup::following;
    if (!(flags & TextLookup::noDescend) && item->is(TextItemKind::nested)
        && (isFollowing || position.getOffset() > 0)) {
        if (const xqTextAttr* attr
            = findAttr(xqTextPosnBase(item->getHeldStream(), position.getOffset()),
                flags | TextLookup::noClimb))
            return attr;
    }

    const auto startsLine = [&] {
        const xqTextDisplay* display
            = stream.getLegacy().has(xqTextLegacy::attrOfLineStart) ? stream.getDisplay() : nullptr;
        // Line starts come from the display, so one that is out of date can't be asked.
        return display && display->isUpToDate() && position.isAtLineStart();
    };
    if (position.getOffset() == 0 && position.getIndex() > 0
        && (item->is(TextItemKind::end) || (!isFollowing && !startsLine())))
        item = itemBeside(position, false);
    if (const xqTextAttr* attr = !item    ? nullptr
            : flags & TextLookup::askItem ? item->getAttr()
                                          : item->getStoredAttr())
        return attr;
    const xqTextPosnBase* parent = flags & TextLookup::noClimb ? nullptr : stream.getParentPosn();
    // The holder itself is asked now: noDescend prevents going straight back into this stream, and
    // following prevents taking the item before the holder.
    return parent ? findAttr(*parent, flags | TextLookup::noDescend | TextLookup::following)
                  : nullptr;
}

}

void xqTextStream::seekIndex(xqTextPosnBase& position, std::size_t index) const
{
    index = std::min(index, getCharCount());
    // Within its item, and at the start of the next, it needn't search.
    xqTextStrItem* item = position.revision_ == revision_ ? position.item_ : nullptr;
    // The subtraction is unsigned. Moving back past the item's start wraps to a huge offset, which
    // fails the test below and clears the item, so that it is searched for again. With offset 3 in
    // an item of 5, two further on is offset 0 of the next item.
    std::size_t offset = position.offset_ + (index - position.getIndex());
    if (item && offset == item->getCount() && item->getNextItem()) {
        item = item->getNextItem();
        offset = 0;
    }
    position.storeIndex(index);
    position.revision_ = revision_;
    position.item_ = item && offset < item->getCount() ? item : nullptr;
    position.offset_ = offset;
    position.goalX_.reset();
}

TextItemKind xqTextStream::step(
    xqTextPosnBase& position, bool forward, unsigned flags, char32_t* character)
{
    char32_t ignored = 0;
    char32_t& passed = character ? *character : ignored;
    passed = 0;
    xqTextPosnBase walker = position;
    if (walker.getIndex() > getCharCount())
        walker.setIndex(textEnd);
    // stopAtFrames is the mask for the frame bits as well as one of their values. Zero means load,
    // reportFrames counts a frame as an element, and what is left passes over it.
    const unsigned atFrames = flags & TextStep::stopAtFrames;
    TextItemKind kind = TextItemKind::end;
    while (const xqTextStrItem* item = itemBeside(walker, forward)) {
        const std::size_t rest = restOf(*item, walker, forward);
        const bool passesAll = item->is(TextItemKind::nested) && flags & TextStep::overNested;
        // The element beside the position has the item offset itself going forward and one less
        // going backward, hence rest - 1.
        kind = passesAll ? TextItemKind::nested
                         : item->getKind(forward ? item->getCount() - rest : rest - 1, passed);
        if (kind != TextItemKind::nullFrame || atFrames == TextStep::reportFrames) {
            advance(walker, forward, passesAll ? rest : 1);
            break;
        }

        kind = TextItemKind::end;
        if (atFrames == TextStep::stopAtFrames || (atFrames == 0 && isBusy()))
            return kind;
        const std::uint64_t revision = revision_;
        // Loading may change the length. Going forward the index still holds, but going backward
        // the distance to the end is what stays: in "a□b" at 2 it is 1, and once the frame became
        // "xy" the index is 3.
        const std::size_t behind = getCharCount() - walker.getIndex();
        if (atFrames == 0 && item->is(TextItemKind::nullFrame))
            static_cast<const xqTextStrNullFrame*>(item)->load();
        if (revision_ == revision)
            advance(walker, forward, 1);
        else if (!forward)
            walker.setIndex(getCharCount() - behind);
    }
    if (!(flags & TextStep::peek)) {
        walker.goalX_.reset();
        position.copyCursor(walker);
    }
    return kind;
}

// The position moves even if nothing is found, to where the search ended.
bool xqTextStream::searchForward(xqTextPosnBase& position, TextItemKind kind, unsigned flags)
{
    return search(position, true, kind, flags);
}

bool xqTextStream::searchBackward(xqTextPosnBase& position, TextItemKind kind, unsigned flags)
{
    return search(position, false, kind, flags);
}

char32_t xqTextStream::nextChar(xqTextPosnBase& position, unsigned flags)
{
    return readChar(position, true, flags);
}

char32_t xqTextStream::prevChar(xqTextPosnBase& position, unsigned flags)
{
    return readChar(position, false, flags);
}

xqTextField* xqTextStream::nextField(xqTextPosnBase& position, bool peek)
{
    const auto* item = find(position, true, TextItemKind::field, TextStep::skipFrames, peek);
    return item ? item->getField() : nullptr;
}

xqTextEmbed* xqTextStream::nextEmbed(xqTextPosnBase& position, bool peek)
{
    const auto* item = find(position, true, TextItemKind::embed, TextStep::skipFrames, peek);
    return item ? item->getEmbed() : nullptr;
}

// Nested streams are passed as a whole, so those inside another nested stream aren't reported.
xqTextNestedStream* xqTextStream::nextNestedStream(xqTextPosnBase& position, bool peek)
{
    const auto* item = find(
        position, true, TextItemKind::nested, TextStep::skipFrames | TextStep::overNested, peek);
    return item ? item->getNestedStream() : nullptr;
}

xqTextNestedStream* xqTextStream::prevNestedStream(xqTextPosnBase& position, bool peek)
{
    const auto* item = find(
        position, false, TextItemKind::nested, TextStep::skipFrames | TextStep::overNested, peek);
    return item ? item->getNestedStream() : nullptr;
}

// Goes element by element until the attributes differ in value from those at the start, or a
// typing attribute is set there. Frames are reported, not loaded, so the walk leaves the text as
// it is.
const xqTextAttr* xqTextStream::nextAttrRun(xqTextPosnBase& position, bool peek)
{
    xqTextPosnBase copy = position;
    xqTextPosnBase& walker = peek ? copy : position;
    const xqTextAttr* const first = getAttrAt(walker, TextLookup::following);
    while (walker.next(TextStep::reportFrames) != TextItemKind::end) {
        if (const xqTextAttr* typing = TextEdit::getTypingAttr(walker))
            return typing;
        if (const xqTextAttr* attr = getAttrAt(walker, TextLookup::following);
            walker.getIndex() < getCharCount() && !AttrsEqual(attr, first))
            return attr;
    }
    return nullptr;
}

// The typing attribute comes first, except when following text is asked for and there is some.
// With listItem, an item without text takes its look from the item before it.
const xqTextAttr* xqTextStream::getAttrAt(const xqTextPosnBase& position, unsigned flags) const
{
    if (!(flags & TextLookup::following) || isEmpty()) {
        if (const xqTextAttr* typing = TextEdit::getTypingAttr(position))
            return typing;
    }
    if (flags & TextLookup::listItem) {
        const xqTextPosnBase point = normaliseInsertPosn(position);
        if (const xqStyleListItem* item = listItemAround(point)) {
            const xqTextAttr* before = holdsText(*item) ? nullptr : getListItemAttr(position);
            return before ? before : findAttr(point, flags);
        }
    }
    return findAttr(position, flags);
}

const xqTextAttr& xqTextStream::getAttrAtOrDefault(
    const xqTextPosnBase& position, unsigned flags) const
{
    const xqTextAttr* attr = getAttrAt(position, flags);
    return attr ? *attr : GetScratchTextAttr(false);
}

// Goes down into nested styles and climbs out again while the point is at their edge, so text
// typed there lands outside them. Lists and anchors keep it inside. The loop ends at this stream,
// so the position has to belong to it.
xqTextPosnBase xqTextStream::normaliseInsertPosn(const xqTextPosnBase& position) const
{
    xqTextPosnBase point(position.getStream(), position.getIndex());
    if (position.insertsInPlace())
        return point;
    const bool isAtEnd = point.getIndex() == getCharCount();
    point.descendInto(point, isAtEnd);
    while (point.getStream() != this) {
        const auto& style = static_cast<const xqTextNestedStream&>(*point.getStream());
        const bool isAtEdge = point.getIndex() == (isAtEnd ? style.getCharCount() : 0);
        if (!isAtEdge || style.isListStyle() || style.isKindOf(xqStyleAnchor::classId))
            break;
        point.exitNested(point);
    }
    return point;
}

std::size_t xqTextStream::findOwnHardBreak(const xqTextPosnBase& from, xqTextPosnBase& out)
{
    std::size_t distance = 0;
    std::size_t offset = from.getOffset();
    for (const xqTextStrItem* item = from.getItem(); item; item = item->getNextItem()) {
        if (item->findHardBreak(std::exchange(offset, 0), distance, out))
            return distance;
    }
    out.attachAtIndex(this, textEnd);
    return distance;
}

// The end of a field is no break: the search goes on behind the field and adds up the distances.
// In "ab¶c[i↵n]de" from 3, the break in the field is 2 away; from behind it, n, d and e give 3 up
// to the end.
std::size_t xqTextStream::findHardBreak(const xqTextPosnBase& from, xqTextPosnBase& out)
{
    std::size_t distance = 0;
    for (xqTextPosnBase start = leaveEdges(from);; start = leaveEdges(out)) {
        xqTextStream& stream = *start.getStream();
        distance += stream.findOwnHardBreak(start, out);
        if (!stream.getParentStream() || !out.isAt(xqTextPosnBase(&stream, textEnd)))
            return distance;
    }
}

bool xqTextStream::addToDisplay(
    const xqTextPosnBase& from, const xqTextPosnBase& to, xqTextDispLineBuilder& builder)
{
    xqTextStream* root = this;
    while (xqTextStream* parent = root->getParentStream())
        root = parent;
    return root->addOwnItems(leaveEdges(from), leaveEdges(to), builder);
}

bool xqTextStream::addOwnItems(
    const xqTextPosnBase& from, const xqTextPosnBase& to, xqTextDispLineBuilder& builder)
{
    // An end inside a field counts the field's own element too: held at index 4, it makes the end
    // 5. The first and last items then get the exact positions, which may lie deeper.
    const std::size_t end = to.indexInAncestor(this) + (to.getStream() != this);
    xqTextPosnBase start(this, from.indexInAncestor(this));
    for (bool isFirst = true; start.getIndex() < end; isFirst = false) {
        const xqTextStrItem& item = *start.getItem();
        xqTextPosnBase next = start;
        next.setIndex(std::min(end, start.getIndex() + restOf(item, start, true)));
        if (!item.addToDisplay(isFirst ? from : start, next.getIndex() == end ? to : next, builder)
            || builder.isFull())
            return false;
        start = next;
    }
    return end == getCharCount();
}

bool xqTextStream::isAtListItemStart(const xqTextPosnBase& position) const
{
    const xqTextPosnBase point = normaliseInsertPosn(position);
    const xqStyleListItem* item = listItemAround(point);
    return item && point.indexInAncestor(item) == 0;
}

// Outside lists a paragraph is welcome. Inside, neither this item nor the one after it may be
// without text.
bool xqTextStream::canInsertParagraph(const xqTextPosnBase& position) const
{
    const xqStyleListItem* item = listItemAround(normaliseInsertPosn(position));
    if (!item)
        return true;
    const xqStyleListItem* next = neighbourOf(*item, true);
    return holdsText(*item) && (!next || holdsText(*next));
}

const xqTextAttr* xqTextStream::getListItemAttr(const xqTextPosnBase& position) const
{
    const xqStyleListItem* item = listItemAround(normaliseInsertPosn(position));
    const xqStyleListItem* before = item ? neighbourOf(*item, false) : nullptr;
    const xqTextAttr* attr = nullptr;
    if (before) {
        // Later leaves overwrite earlier ones, so the last text or mark of the item before
        // decides.
        ForEachLeaf(*before, 0, textEnd, [&](const xqTextStrItem& leaf) {
            if (leaf.is(TextItemKind::text) || leaf.is(TextItemKind::paragraph))
                attr = leaf.getStoredAttr();
        });
    }
    return attr;
}
