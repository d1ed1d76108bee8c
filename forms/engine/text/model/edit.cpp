/*
 * Changes a tree of text streams, in which a nested stream is held by one item of its parent and
 * its characters count there too. An edit registers itself in the outermost stream; one that
 * begins while another is registered only does its steps and leaves the ending to that one. The
 * steps split, link and unlink items, and mark with touch() those that may now fit a neighbour. At
 * the end join() follows the marks down from the outermost stream, drops empty items and merges
 * neighbours with the same attributes, and only then does the display resume.
 */
#include "forms/engine/text/model/edit.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/styles/holders.h"
#include "forms/engine/text/styles/lists.h"

namespace {

// Null unless it is a nested stream that has its place in another.
xqTextStrItem* holderOf(const xqTextStream& stream)
{
    const auto* nested = castStream<xqTextNestedStream>(&stream);
    return nested && nested->getParentStream() ? nested->getHolder() : nullptr;
}

// Climbs from holder to holder and stops at a stream that isn't placed as a nested one. A field's
// text is therefore outermost itself and has edits of its own.
xqTextStream& outermostOf(xqTextStream& stream)
{
    const xqTextStrItem* holder = holderOf(stream);
    return holder ? outermostOf(*holder->getStream()) : stream;
}

xqTextStrItem& endOf(const xqTextStream& stream)
{
    // findItem() turns the index it gets into an offset within the item, so it needs a variable
    // and not the constant.
    std::size_t index = textEnd;
    return stream.findItem(index);
}

// To be called after relink(), which moves items without bringing their holders' counts up to
// date. The cast is unchecked: the item must hold a nested stream.
void updateCount(xqTextStrItem& holder)
{
    static_cast<xqTextStrNestedStream&>(holder).updateCount();
}

bool isCountable(const xqTextStrItem& item)
{
    return !item.is(TextItemKind::field) && !item.is(TextItemKind::nullFrame);
}

}

TextEdit::TextEdit(xqTextStream& stream)
    : stream_(stream)
    , outermost_(outermostOf(stream))
{
    // With another edit in charge display_ stays null, so this one neither suspends the display
    // nor resumes it.
    if (outermost_.edit_)
        return;
    outermost_.edit_ = this;
    if ((display_ = outermost_.getDisplay()))
        display_->suspend();
}

// After an error, joining and layout are left to the next edit.
TextEdit::~TextEdit()
{
    // After finish() neither test holds any more. They matter when a step has thrown, as the
    // stream would otherwise stay registered to a dead edit and the display suspended.
    if (outermost_.edit_ == this)
        outermost_.edit_ = nullptr;
    if (display_)
        display_->endSuspension(true);
}

bool TextEdit::finish()
{
    // Whether the result fits is known only when the edit in charge ends, so an inner one reports
    // true.
    if (outermost_.edit_ != this)
        return true;
    // The edit is still registered here, so that holders unlinked while joining get into kept_ as
    // well.
    join(outermost_);
    outermost_.edit_ = nullptr;
    // Emptying display_ keeps the destructor from ending the suspension a second time.
    const bool fits = !display_ || std::exchange(display_, nullptr)->endSuspension(false);
    // Joining may have taken this stream out of the text, but kept_ holds on to its holder until
    // the edit is destroyed.
    if (&stream_ != &outermost_)
        stream_.endEdit();
    outermost_.endEdit();
    return fits;
}

xqTextPosnBase TextEdit::outermost(const xqTextPosnBase& position)
{
    return outermost(*position.getStream(), position.getIndex());
}

xqTextPosnBase TextEdit::outermost(const xqTextStream& stream, std::size_t index)
{
    // An index beyond the end, such as textEnd, means the end. With 4 characters in a stream whose
    // holder starts at 5, index 2 becomes 7 and textEnd becomes 9.
    index = std::min(index, stream.getCharCount());
    if (const xqTextStrItem* holder = holderOf(stream))
        return outermost(*holder->getStream(), holder->getIndex() + index);
    return xqTextPosnBase(const_cast<xqTextStream*>(&stream), index);
}

// Null is behind all, where only the end item goes.
void TextEdit::link(xqTextStream& stream, xqTextStrItem& item, xqTextStrItem* before)
{
    // This reference is the stream's own; unlink() gives it back.
    item.addRef();
    item.stream_ = &stream;
    stream.items_.insert(item, before);
    // unlink() subtracts by the same test, so an item must not change its kind while it is linked.
    stream.uncountable_ += !isCountable(item);
    ++stream.revision_;
    stream.noteItemChange(item);
    if (before)
        touch(item);
    item.onPlaced();
}

xqRef<xqTextStrItem> TextEdit::unlink(xqTextStrItem& item)
{
    xqTextStream& stream = *item.stream_;
    // Callers may still use the held stream after this, so its holder lives on until the edit
    // ends.
    if (TextEdit* edit = outermostOf(stream).edit_; edit && item.getHeldStream())
        edit->kept_.emplace_back(&item);
    // The next item gets a new neighbour before it and may fit that one. There has to be a next
    // item, so the end item can't be unlinked.
    touch(*item.getNextItem());
    stream.noteItemChange(item);
    // Without this reference the release below could free the item before it is returned.
    const xqRef taken(&item);
    stream.items_.remove(item);
    stream.uncountable_ -= !isCountable(item);
    ++stream.revision_;
    item.stream_ = nullptr;
    // An entry in the old stream's unjoined_ may remain. Clearing the mark lets touch() enter the
    // item again wherever it is linked next, and join() skips entries whose item has left the
    // stream.
    item.isUnjoined_ = false;
    item.release();
    return taken;
}

// Moves the items from `first` up to `end`, or to that of their stream, and tells nobody.
void TextEdit::relink(xqTextStrItem& first, const xqTextStrItem* end, xqTextStrItem& before)
{
    for (xqTextStrItem* item = &first; item != end && !item->is(TextItemKind::end);) {
        // Fetched first, because unlink() takes the item out of the list that leads to the next
        // one.
        xqTextStrItem* const next = item->getNextItem();
        link(*before.stream_, *unlink(*item), &before);
        item = next;
    }
}

void TextEdit::touch(xqTextStrItem& item)
{
    if (!std::exchange(item.isUnjoined_, true))
        item.stream_->unjoined_.emplace_back(&item);
    // Holders are marked even if the item already was, since join() reaches a nested stream only
    // through its marked holder.
    if (xqTextStrItem* holder = holderOf(*item.stream_))
        touch(*holder);
}

void TextEdit::join(xqTextStream& stream)
{
    while (!stream.unjoined_.empty()) {
        const xqRef item = std::move(stream.unjoined_.back());
        stream.unjoined_.pop_back();
        // The item was taken out or moved after it was marked. If it was linked elsewhere, that
        // stream has an entry of its own.
        if (item->stream_ != &stream)
            continue;
        if (item->is(TextItemKind::nested))
            join(*item->getHeldStream());
        // Cleared only after the stream inside is joined, whose touches would otherwise enter this
        // holder again. append() may still do so below, and then the items that met at the seam
        // are joined too.
        item->isUnjoined_ = false;

        // It goes back over all that fit, so that each is appended once.
        xqTextStrItem* first = item.get();
        if (item->getCount() == 0 && !item->is(TextItemKind::end)) {
            // Read while the item still has a place; afterwards it has no index to report.
            const std::size_t index = item->getIndex();
            unlink(*item);
            if (item->is(TextItemKind::nested))
                reportRestructuring(stream, index, index);
            continue;
        }
        while (first->getPreviousItem() && first->getPreviousItem()->sameAttrs(*first))
            first = first->getPreviousItem();
        while (first->getNextItem() && first->sameAttrs(*first->getNextItem()))
            append(*first, *first->getNextItem());
    }
}

void TextEdit::append(xqTextStrItem& item, xqTextStrItem& next)
{
    // Keeps the item alive while its content is taken over, as unlink() gives up the stream's
    // reference.
    const xqRef taken = unlink(next);
    if (item.is(TextItemKind::text)) {
        static_cast<xqTextStrText&>(item).merge(
            static_cast<xqTextStrText&>(next).getText(), item.getCount());
        return;
    }
    // The content goes behind that of the first holder, item by item, and the second is left with
    // its end item alone.
    relink(next.getHeldStream()->getFirstItem(), nullptr, endOf(*item.getHeldStream()));
    updateCount(item);
    reportRestructuring(*item.stream_, item.getIndex(), item.getIndex() + item.getCount());
}

void TextEdit::reportChange(const xqTextStream& stream, std::size_t from, std::size_t to)
{
    if (xqTextDisplay* display = stream.getDisplay()) {
        // The display counts in the outermost stream. The length is unsigned, so `from` must not
        // lie behind `to`.
        const xqTextPosnBase start = outermost(stream, from);
        display->spanChanged(*start.getStream(), start.getIndex(), to - from);
    }
}

// In a list, all that follows may have other numbers now.
void TextEdit::reportRestructuring(const xqTextStream& stream, std::size_t from, std::size_t to)
{
    reportChange(stream, from, stream.isKindOf(xqStyleList::classId) ? stream.getCharCount() : to);
}

TextItems TextEdit::cloneSpan(const xqTextStream& source, std::size_t from, std::size_t to)
{
    TextItems items;
    ForEachPiece(source, from, to, [&](xqTextStrItem& item, std::size_t offset, std::size_t count) {
        items.push_back(item.cloneRange(offset, count));
    });
    return items;
}

void TextEdit::fill(xqTextStream& unplaced, const TextItems& items)
{
    xqTextStrItem& end = endOf(unplaced);
    for (const auto& item : items)
        link(unplaced, *item, &end);
    // No running edit would get here, as a stream without a parent can't be reached from an
    // outermost one.
    join(unplaced);
}

void TextEdit::putIn(
    xqTextStream& stream, std::size_t index, const TextItems& items, unsigned flags)
{
    // The inserted length is the difference of the counts, which holds for merged text and for
    // linked items alike.
    const std::size_t countBefore = stream.getCharCount();
    bool hasNested = false;
    std::size_t offset = index;
    xqTextStrItem& around = stream.findItem(offset);
    // A single piece like the text around it needs no split: "xy" put at 2 into "abcd" just makes
    // "abxycd". The casts rely on sameAttrs() being true only for items of one kind.
    if (items.size() == 1 && around.is(TextItemKind::text) && around.sameAttrs(*items.front())) {
        static_cast<xqTextStrText&>(around).merge(
            static_cast<xqTextStrText&>(*items.front()).getText(), offset);
    } else {
        xqTextStrItem& next = splitAt(stream, index);
        for (const auto& item : items) {
            link(stream, *item, &next);
            hasNested |= item->is(TextItemKind::nested);
        }
    }
    const std::size_t count = stream.getCharCount() - countBefore;
    stream.notifyChange(flags, true, index, count);
    if (hasNested && !(flags & TextNotify::noDisplay))
        reportRestructuring(stream, index, index + count);
}

void TextEdit::remove(xqTextStream& stream, std::size_t from, std::size_t to, unsigned flags)
{
    // Each round starts at `from` again, because what follows moves up to it. `to` must be neither
    // before `from` nor behind the last character.
    for (std::size_t left = to - from; left > 0;) {
        std::size_t offset = from;
        xqTextStrItem* item = &stream.findItem(offset);
        // Only a part of the item goes. With 5 characters, offset 3 and 10 left, the part is 2,
        // and the next round starts with a whole item.
        if (const std::size_t part = std::min(item->getCount() - offset, left);
            part < item->getCount()) {
            if (item->is(TextItemKind::nested)) {
                remove(*item->getHeldStream(), offset, offset + part, flags);
            } else {
                static_cast<xqTextStrText*>(item)->removeChars(offset, part);
                stream.notifyChange(flags, false, from, part);
            }
            left -= part;
            continue;
        }

        std::size_t removed = 0;
        bool hasNested = false;
        // Whole items go in one run with one notification. The first test ends it once enough is
        // removed, where an empty item would still pass the second.
        while (removed < left && removed + item->getCount() <= left) {
            removed += item->getCount();
            hasNested |= item->is(TextItemKind::nested);
            unlink(*std::exchange(item, item->getNextItem()));
        }
        stream.notifyChange(flags, false, from, removed);
        if (hasNested && !(flags & TextNotify::noDisplay))
            reportRestructuring(stream, from, from);
        left -= removed;
    }
}

xqTextStrItem& TextEdit::splitAt(xqTextStream& stream, std::size_t index)
{
    std::size_t offset = index;
    xqTextStrItem& item = stream.findItem(offset);
    // The place is already a border between items, or the end of the stream.
    if (offset == 0)
        return item;
    if (item.is(TextItemKind::text)) {
        // Split at 2, "abcde" keeps "ab" and the new item gets "cde". The list's reference keeps
        // it alive after `right` is gone.
        const xqRef right = static_cast<xqTextStrText&>(item).split(offset);
        link(stream, *right, item.getNextItem());
        return *right;
    }

    // Worked out before the item shrinks: a holder at 10 with 6 characters, split at 12, has
    // offset 2 and ends at 16.
    const std::size_t end = index - offset + item.getCount();
    // An empty holder of the same style, to be filled with the second half.
    const xqRef right = item.cloneRange(0, 0);
    if (auto* listItem = castStream<xqStyleListItem>(right->getHeldStream()))
        listItem->clearExplicitNumber(); // that is the first half's
    xqTextStream& nested = *item.getHeldStream();
    relink(splitAt(nested, offset), nullptr, endOf(*right->getHeldStream()));
    // The characters behind the split now lie in the other stream, so positions there can't stay
    // in this one.
    nested.positions_.noteDeletion(offset, textEnd);
    ++nested.revision_;
    updateCount(item);
    updateCount(*right);
    link(stream, *right, item.getNextItem());
    reportRestructuring(stream, index - offset, end);
    return *right;
}

xqTextStrItem& TextEdit::wrap(xqTextStream& stream, std::size_t from, std::size_t to,
    const xqTextNestedStream& style, const xqTextAttr* attr)
{
    const xqTextServicePair& services = stream.getServices();
    const xqRef<xqTextStrItem> holder = new xqTextStrNestedStream(style.cloneRange(0, 0),
        merge(xqTextPosnBase(&stream, from).getAttrAt(TextLookup::following), attr, services),
        merge(nullptr, attr, services));
    holder->setServices(services);
    holder->setLegacy(stream.getLegacy());

    // The attributes above are read before the splits. Wrapping 2 to 4 of "abcdef" makes "cd" the
    // first item and "ef" the next; the second split leaves `first` in place as its left part.
    xqTextStrItem& first = splitAt(stream, from);
    xqTextStrItem& next = splitAt(stream, to);
    relink(first, &next, endOf(*holder->getHeldStream()));
    updateCount(*holder);
    link(stream, *holder, &next);
    reportRestructuring(stream, from, to);
    return *holder;
}

void TextEdit::dissolve(xqTextStrItem& holder)
{
    xqTextStream& stream = *holder.stream_;
    const std::size_t from = holder.getIndex();
    xqTextStrItem& next = *holder.getNextItem();
    // The holder leaves the stream first, while its content is still inside and can be put before
    // the item that followed.
    const xqRef taken = unlink(holder);
    // What has no attributes of its own went by the holder's.
    for (xqTextStrItem* item = &holder.getHeldStream()->getFirstItem(); item->getNextItem();
         item = item->getNextItem()) {
        if (!item->attr_)
            item->attr_ = holder.attr_;
    }
    relink(holder.getHeldStream()->getFirstItem(), nullptr, next);
    // relink() leaves the holder's count as it was, so it still gives the length of what was set
    // free.
    reportRestructuring(stream, from, from + holder.getCount());
}

void TextEdit::hoist(xqTextStrItem& item)
{
    const xqTextStrItem& holder = *holderOf(*item.stream_);
    xqTextStream& parent = *holder.stream_;
    const std::size_t index = holder.getIndex() + item.getIndex();
    // The back is split first, so that the second split returns a holder with this item alone. For
    // a holder at 10 and an item at 3 with 2 characters, the splits are at 15 and 13. The item
    // must lie in a placed nested stream.
    splitAt(parent, index + item.getCount());
    dissolve(splitAt(parent, index));
}

void TextEdit::move(xqTextStream& common, xqTextStream& source, std::size_t from, std::size_t to,
    xqTextStream& target, std::size_t index)
{
    TextItems items;
    // With borders at both ends remove() unlinks whole items instead of cutting characters out,
    // and putIn() can link the same objects again. `items` keeps them alive in between.
    xqTextStrItem* item = &splitAt(source, from);
    for (const xqTextStrItem* end = &splitAt(source, to); item != end; item = item->getNextItem())
        items.emplace_back(item);
    // Reported while the old indices are valid, since the steps below run with noDisplay.
    reportRestructuring(source, from, to);
    reportRestructuring(target, index, index);
    {
        common.suspendEdits(true);
        const AtEnd resume([&] { common.suspendEdits(false); });
        constexpr unsigned quietly = TextNotify::noDisplay | TextNotify::keepTyping;
        remove(source, from, to, quietly);
        putIn(target, index, items, quietly);
    }
    // The items may lie deeper in the target than they did in the source.
    for (const auto& moved : items)
        limitNesting(*moved);
}

void TextEdit::limitNesting(xqTextStrItem& item)
{
    if (!item.getHeldStream())
        return;
    std::size_t depth = 0;
    for (const xqTextStream* stream = item.stream_; stream; stream = stream->getParentStream())
        depth += dynamic_cast<const xqTextChildStream*>(stream) != nullptr;
    // The min() keeps the unsigned difference from wrapping when the item already lies deeper than
    // allowed.
    limitNesting(item, xqTextStream::maxNesting - std::min(depth, xqTextStream::maxNesting));
}

void TextEdit::limitNesting(xqTextStrItem& item, std::size_t room)
{
    xqTextStream* const held = item.getHeldStream();
    if (!held)
        return;
    const auto limitInside = [&] {
        // The next item is fetched first, as dissolving puts the inner item's content in its
        // place. Room stops at 0 instead of wrapping.
        for (xqTextStrItem* inner = &held->getFirstItem(); inner;)
            limitNesting(*std::exchange(inner, inner->getNextItem()), room - (room > 0));
    };
    if (item.getField()) // a text of its own, in which no other's edit joins what fits
        run(*held, limitInside);
    else
        limitInside();
    // The inside is done by now, so what is set free needs no second look. With room 1 this holder
    // stays and the nested ones directly in it are dissolved. Fields stay at any depth.
    if (room == 0 && item.is(TextItemKind::nested))
        dissolve(item);
}

void TextEdit::changeAttrs(
    xqTextStream& stream, std::size_t from, std::size_t to, const AttrChange& change)
{
    // Items that shared their attributes go on doing so.
    std::optional<xqTextAttrRef> lastOld;
    xqTextAttrRef lastNew;
    changeOwnAttrs(stream, from, to, [&](const xqTextAttr* old) {
        // The optional tells "nothing seen yet" from an old attribute that is null. Holding a
        // reference in it keeps the old object alive, so a new one can't turn up at the same
        // address and be mistaken for it.
        if (!lastOld || *lastOld != old) {
            lastNew = change(old);
            lastOld = old;
        }
        return lastNew;
    });
    reportChange(stream, from, to);
}

void TextEdit::changeOwnAttrs(
    xqTextStream& stream, std::size_t from, std::size_t to, const AttrChange& change)
{
    // Its first character has a say in the indent of all its items.
    if (auto* list = castStream<xqStyleList>(&stream); list && from == 0)
        list->refreshList();
    while (from < to) {
        std::size_t offset = from;
        xqTextStrItem* item = &stream.findItem(offset);
        const std::size_t count = std::min(item->getCount() - offset, to - from);
        // Advanced before the item can be split, so from here on the piece runs from `from -
        // count` to `from`.
        from += count;
        if (item->is(TextItemKind::nested))
            changeOwnAttrs(*item->getHeldStream(), offset, offset + count, change);
        else if (xqTextField* field = item->getField())
            run(*field, [&] { changeOwnAttrs(*field, 0, field->getCharCount(), change); });
        // A holder's own attributes change only when all of it is covered; for a part, the items
        // inside have been changed and that is enough.
        if (item->is(TextItemKind::nullFrame)
            || (item->is(TextItemKind::nested) && count < item->getCount()))
            continue;

        xqTextAttrRef changed = change(item->attr_.get());
        // Asked before splitting, so that a change without effect leaves the items whole.
        if (changed == item->attr_)
            continue;
        if (count < item->getCount()) {
            // For 3 to 6 of an item that starts at 0 and has 9 characters, it splits at 3 and 6
            // and changes the middle one.
            item = &splitAt(stream, from - count);
            splitAt(stream, from);
        }
        item->attr_ = std::move(changed);
        touch(*item);
    }
}

xqTextAttrRef TextEdit::merge(
    const xqTextAttr* base, const xqTextAttr* attr, const xqTextServicePair& services)
{
    // Returning `base` itself lets items go on sharing one object. With both null the result is
    // null.
    if (!attr || base == attr || (base && !base->differsFrom(*attr)))
        return base;
    if (!base)
        return new xqTextAttr(*attr, services);
    // A copy, because other items may share `base`.
    const auto merged = makeRef<xqTextAttr>(*base);
    merged->applyChanges(*attr);
    return merged;
}

xqTextAttr TextEdit::levelOf(const xqTextAttr& attr, bool paragraph, const xqTextStream& stream)
{
    xqTextAttr level = attr;
    level.reset(paragraph, stream.getLegacy().has(xqTextLegacy::characterLineHeight));
    return level;
}

const xqTextAttr* TextEdit::getParagraphAttr(const xqTextPosnBase& position)
{
    xqTextPosnBase place = outermost(position);
    // The kind `end` means that nothing comes before. Otherwise one step back stays within the
    // paragraph and finds attributes even at the end of the text.
    const TextItemKind before = place.peekPrev(TextStep::reportFrames);
    if (before != TextItemKind::paragraph && before != TextItemKind::end)
        place.prev(TextStep::reportFrames);
    else if (place.getIndex() == place.getStream()->getCharCount())
        return nullptr;
    return place.getAttrAt(TextLookup::following);
}

xqTextAttrRef TextEdit::getInsertionAttr(const xqTextPosnBase& position)
{
    const xqTextAttr* attr = position.getAttrAt();
    if (!attr || getTypingAttr(position)
        || position.peekPrev(TextStep::reportFrames) != TextItemKind::paragraph)
        return attr;
    // These attributes are the last paragraph's, whose format mustn't come along.
    const xqTextAttr* paragraph = getParagraphAttr(position);
    if (!paragraph || paragraph == attr)
        return attr;
    // Character attributes are taken from `attr`, paragraph attributes from the paragraph that the
    // position is in.
    const auto own = makeRef<xqTextAttr>(levelOf(*attr, false, *position.getStream()));
    own->inheritFrom(levelOf(*paragraph, true, *position.getStream()));
    return own;
}

const xqTextAttr* TextEdit::getTypingAttr(const xqTextPosnBase& position)
{
    const auto& typing = outermostOf(*position.getStream()).typing_;
    // The typing attribute is kept in the outermost stream, so the position is converted before
    // the two are compared. The pointer is valid only as long as typing_ keeps that attribute.
    return typing && typing->position.isAt(outermost(position)) ? typing->attr.get() : nullptr;
}

void TextEdit::updateTypingAttr(xqTextStream& stream, unsigned flags)
{
    xqTextStream& owner = outermostOf(stream);
    if (!owner.typing_ || flags & TextNotify::keepTyping)
        return;
    // Without rebaseTyping a change drops the typing attribute. With it, the character part is
    // kept and the paragraph part is taken anew from the paragraph around it.
    if (!(flags & TextNotify::rebaseTyping))
        return owner.setTypingAttr(nullptr, nullptr);
    const xqTextAttr* inForce = getParagraphAttr(owner.typing_->position);
    if (!inForce || !inForce->hasParagraphAttrs() || inForce == owner.typing_->attr.get())
        return;
    const auto rebased = makeRef<xqTextAttr>(levelOf(*owner.typing_->attr, false, owner));
    rebased->inheritFrom(*inForce);
    owner.typing_->attr = rebased;
}

TextEdit::Typing TextEdit::saveTyping(const xqTextStream& stream)
{
    // An index is saved, not a position, so edits made before restoreTyping() don't shift it.
    const auto& typing = stream.typing_;
    return typing ? Typing{typing->attr, typing->position.getIndex()} : Typing{};
}

void TextEdit::restoreTyping(xqTextStream& stream, const Typing& typing)
{
    const auto& [attr, index] = typing;
    stream.typing_.reset(
        attr ? new xqTextStream::Typing{xqTextPosn(&stream, index), attr} : nullptr);
    // No character has changed, so the reported span is empty.
    if (attr)
        reportChange(stream, index, index);
}
