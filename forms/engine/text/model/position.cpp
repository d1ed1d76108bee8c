/*
 * Implements a cursor into a text stream: a stream, an index and a cached item with the offset in
 * it. Reading, stepping and editing are passed on to the stream, and without a stream they do
 * nothing or give an empty answer. The cache holds only while its revision equals the stream's, so
 * changes of stream or index have to keep these fields in step. Other methods carry a place
 * between a stream and the styles nested in it, or between the text and its display, and these
 * build on entering and leaving one level at a time.
 */
#include "forms/engine/text/model/position.h"

#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/model/text_storage.h"
#include "forms/engine/text/styles/nested_stream.h"

namespace {

xqTextDisplay* displayOf(const xqTextPosnBase& position)
{
    return position ? position.getStream()->getDisplay() : nullptr;
}

// Calls `visit(style, the position in it)` from the innermost style outward, until it answers true.
template <class Visit> void visitStyles(const xqTextPosnBase& position, Visit visit)
{
    xqTextPosnBase inner;
    // Goes down to the deepest style first and then out again level by level. The loop ends when
    // exitNested() resets the position, which it does on a stream that isn't a nested one.
    for (position.descendInto(inner); inner; inner.exitNested(inner)) {
        auto* style = castStream<xqTextNestedStream>(inner.getStream());
        if (style && visit(*style, inner))
            return;
    }
}

}

xqTextPosnBase::xqTextPosnBase(xqTextStream* stream, std::size_t index, bool affinity)
    : affinity_(affinity)
    , stream_(stream)
    , index_(stream ? std::min(index, stream->getCharCount()) : 0)
{
}

xqTextPosnBase::xqTextPosnBase(const xqTextPosnBase& other)
    : xqTextMarkupBase()
    , stream_(other.stream_)
{
    // The state isn't copied, so a copy of a registered position isn't registered by this. The
    // stream has to be set beforehand, because copyCursor() compares the two streams.
    copyCursor(other);
}

xqTextPosnBase& xqTextPosnBase::operator=(const xqTextPosnBase& other)
{
    // Comes first, since the index that is stored next belongs to the new stream.
    bind(other.stream_);
    copyCursor(other);
    return *this;
}

void xqTextPosnBase::bind(xqTextStream* stream)
{
    if (stream == stream_)
        return;
    // Only an xqTextPosn may have a state other than plain; the casts rely on that. The old
    // stream's registry has to let go of the position before stream_ changes.
    if (state_ != State::plain && stream_)
        stream_->positions_.remove(static_cast<xqTextPosn&>(*this));
    if (state_ != State::plain && stream)
        stream->positions_.add(static_cast<xqTextPosn&>(*this));
    stream_ = stream;
    // An item of the old stream would be wrong here. The index is still the old one, and the
    // caller has to store a new one.
    item_ = nullptr;
}

std::size_t xqTextPosnBase::getFiledIndex() const
{
    // While a position is filed, its registry knows the index, and index_ is just a copy for one
    // revision of the stream.
    if (revision_ != stream_->revision_) {
        index_ = TextPosnRegistry::indexOf(static_cast<const xqTextPosn&>(*this));
        // Has to go along with the revision: resync() trusts any item whose revision is current,
        // and would otherwise keep one from before the change.
        item_ = nullptr;
        revision_ = stream_->revision_;
    }
    return index_;
}

void xqTextPosnBase::storeIndex(std::size_t index)
{
    // A filed position must be loosened before it gets an index that differs from the registry's.
    // The cached item and offset aren't touched, so the caller has to set or clear them, as
    // copyCursor() does.
    if (state_ == State::filed && index != getFiledIndex())
        stream_->positions_.loosen(static_cast<xqTextPosn&>(*this));
    index_ = index;
}

void xqTextPosnBase::resync() const
{
    if (item_ && revision_ == stream_->revision_)
        return;
    offset_ = getIndex();
    // Takes the index and turns it into the offset within the item found. With items of 5 and 4
    // elements, index 7 gives the second item and offset 2.
    item_ = &stream_->findItem(offset_);
    revision_ = stream_->revision_;
}

xqTextStrItem* xqTextPosnBase::getItem() const
{
    if (stream_)
        resync();
    return item_;
}

std::size_t xqTextPosnBase::getOffset() const
{
    return getItem() ? offset_ : 0;
}

void xqTextPosnBase::attachAt(xqTextStream* stream, std::size_t index, bool affinity)
{
    *this = xqTextPosnBase(stream, index, affinity);
}

void xqTextPosnBase::copyCursor(const xqTextPosnBase& other)
{
    storeIndex(other.getIndex());
    // The other's item is taken over only if it is in this stream and was looked up in the current
    // revision. Otherwise it is left null, and getItem() finds it when needed.
    const bool isSynced
        = stream_ && stream_ == other.stream_ && other.revision_ == stream_->revision_;
    item_ = isSynced ? other.item_ : nullptr;
    offset_ = other.offset_;
    revision_ = stream_ ? stream_->revision_ : 0;
    affinity_ = other.affinity_;
    lineEndSide_ = other.lineEndSide_;
    reversed_ = other.reversed_;
    insertsInPlace_ = other.insertsInPlace_;
    goalX_ = other.goalX_;
}

void xqTextPosnBase::moveTo(const xqTextPosnBase& other)
{
    // Within one stream everything is copied, including the side of a line end and goalX_. Between
    // streams only the index carries over.
    if (stream_ && stream_ == other.stream_)
        copyCursor(other);
    else
        setIndex(other.getIndex());
}

std::size_t xqTextPosnBase::setIndex(std::size_t index)
{
    // Without a stream the index asked for is returned, though nothing is stored.
    if (!stream_ || index == getIndex())
        return index;
    stream_->seekIndex(*this, index);
    return index_;
}

std::size_t xqTextPosnBase::countCharsBefore() const
{
    return xqTextRange(stream_, 0, getIndex()).countChars();
}

TextItemKind xqTextPosnBase::next(unsigned flags, char32_t* character)
{
    return stream_ ? stream_->step(*this, true, flags, character) : TextItemKind::end;
}

TextItemKind xqTextPosnBase::prev(unsigned flags, char32_t* character)
{
    return stream_ ? stream_->step(*this, false, flags, character) : TextItemKind::end;
}

TextItemKind xqTextPosnBase::peekNext(unsigned flags, char32_t* character) const
{
    // The cast is sound only as long as the peek flag keeps the stream from moving the position.
    return const_cast<xqTextPosnBase*>(this)->next(flags | TextStep::peek, character);
}

TextItemKind xqTextPosnBase::peekPrev(unsigned flags, char32_t* character) const
{
    return const_cast<xqTextPosnBase*>(this)->prev(flags | TextStep::peek, character);
}

char32_t xqTextPosnBase::nextChar(unsigned flags)
{
    return stream_ ? stream_->nextChar(*this, flags) : 0;
}

char32_t xqTextPosnBase::prevChar(unsigned flags)
{
    return stream_ ? stream_->prevChar(*this, flags) : 0;
}

xqTextField* xqTextPosnBase::nextField(bool peek)
{
    return stream_ ? stream_->nextField(*this, peek) : nullptr;
}

xqTextEmbed* xqTextPosnBase::nextEmbed(bool peek)
{
    return stream_ ? stream_->nextEmbed(*this, peek) : nullptr;
}

xqTextNestedStream* xqTextPosnBase::nextNestedStream(bool peek)
{
    return stream_ ? stream_->nextNestedStream(*this, peek) : nullptr;
}

xqTextNestedStream* xqTextPosnBase::prevNestedStream(bool peek)
{
    return stream_ ? stream_->prevNestedStream(*this, peek) : nullptr;
}

const xqTextAttr* xqTextPosnBase::nextAttrRun(bool peek)
{
    return stream_ ? stream_->nextAttrRun(*this, peek) : nullptr;
}

void xqTextPosnBase::insertChar(char32_t character)
{
    if (stream_)
        stream_->insertChar(*this, character);
}

void xqTextPosnBase::insertText(const xqString& text)
{
    if (stream_)
        stream_->insertText(*this, text);
}

void xqTextPosnBase::insertParagraph(char32_t)
{
    // The mark passed in isn't used: which character a paragraph item reads as follows from its
    // stream's settings.
    if (stream_)
        stream_->insertParagraph(*this);
}

void xqTextPosnBase::insertStream(const xqTextStream& source, unsigned flags)
{
    if (stream_)
        stream_->insertStream(*this, source, flags);
}

void xqTextPosnBase::insertNested(const xqTextNestedStream& nested, bool flag)
{
    if (stream_)
        stream_->insertNested(*this, nested, flag);
}

void xqTextPosnBase::insertRange(const xqTextNestedStream& source, std::size_t start,
    std::size_t length, bool flag, const xqTextAttr* attr)
{
    // Adjusts both values to the source, so the comparison below sees the length that can really
    // be had. The whole source is inserted directly, and only a part needs a clone first.
    source.clampSpan(start, length);
    if (stream_ && length == source.getCharCount())
        stream_->insertNested(*this, source, flag, attr);
    else if (stream_)
        stream_->insertNested(*this, *source.cloneRange(start, start + length), flag, attr);
}

xqTextField* xqTextPosnBase::insertField(const xqTextField& field)
{
    return stream_ ? stream_->insertField(*this, field) : nullptr;
}

xqTextEmbed* xqTextPosnBase::insertEmbed(const xqTextEmbed& object)
{
    return stream_ ? stream_->insertEmbed(*this, object) : nullptr;
}

void xqTextPosnBase::insertNullFrame(xqTextFrame& frame)
{
    if (stream_)
        stream_->insertNullFrame(*this, frame);
}

void xqTextPosnBase::deleteItem()
{
    if (stream_)
        stream_->deleteItem(*this);
}

bool xqTextPosnBase::canInsertParagraph() const
{
    return stream_ && stream_->canInsertParagraph(*this);
}

bool xqTextPosnBase::canDeleteAt(bool forward) const
{
    return (forward ? peekNext() : peekPrev()) != TextItemKind::end;
}

void xqTextPosnBase::applyAttr(const xqTextAttr& attr)
{
    if (stream_)
        stream_->applyAttrAt(*this, attr);
}

void xqTextPosnBase::deleteForward(std::size_t count, bool raw)
{
    if (!stream_)
        return;
    // A raw deletion takes the count as it is.
    if (!raw)
        count = adjustDeleteCount(count);
    stream_->deleteForward(*this, count, 0, raw);
}

void xqTextPosnBase::deleteBackward(std::size_t count, bool raw)
{
    const std::size_t end = getIndex();
    // Stops at the start of the stream: at index 5, a count of 8 moves to 0 and deletes 5. The
    // length is measured from where the position really ended up.
    setIndex(end - std::min(count, end));
    deleteForward(end - getIndex(), raw);
}

const xqTextAttr* xqTextPosnBase::getAttrAt(unsigned flags) const
{
    return stream_ ? stream_->getAttrAt(*this, flags) : nullptr;
}

const xqTextAttr& xqTextPosnBase::getAttrAtOrDefault(unsigned flags) const
{
    return stream_ ? stream_->getAttrAtOrDefault(*this, flags) : xqTextTLS::get().getDefaultAttr();
}

const xqTextLegacy* xqTextPosnBase::getLegacy() const
{
    return stream_ ? &stream_->getLegacy() : nullptr;
}

bool xqTextPosnBase::enterNested(xqTextPosnBase& out, bool useElementBefore) const
{
    if (!stream_ || (useElementBefore && getIndex() == 0))
        return false;
    // Looks up the element in front and adds the 1 back inside. If a style covers 3 to 7, index 7
    // gives offset 3 in it and so position 4, its end; without the flag, the item that follows is
    // looked at.
    std::size_t offset = getIndex() - useElementBefore;
    xqTextNestedStream* const nested = stream_->findItem(offset).getNestedStream();
    if (nested)
        out.attachAtIndex(nested, offset + useElementBefore);
    return nested;
}

bool xqTextPosnBase::exitNested(xqTextPosnBase& out) const
{
    const xqTextPosnBase* holder
        = castStream<xqTextNestedStream>(stream_) ? stream_->getParentPosn() : nullptr;
    // The elements of a nested stream count in the outer one too, so the indexes add up: index 4
    // in a style held at 3 is 7 outside. Both are read before `out` changes, which may be this
    // very position.
    if (holder)
        out.attachAtIndex(holder->stream_, holder->getIndex() + getIndex());
    else
        out.reset();
    return holder;
}

bool xqTextPosnBase::descendInto(xqTextPosnBase& out, bool useElementBefore, xqClassId id) const
{
    xqTextPosnBase inner = *this;
    const auto isSought = [&] { return id && inner.stream_->isKindOf(id); };
    // With an id, stops at the first stream of that kind, counting the one it starts in; without
    // one, goes on to the deepest. `out` is set to the place reached even when the answer is
    // false.
    while (inner && !isSought() && inner.enterNested(inner, useElementBefore)) { }
    out = inner;
    return inner && (!id || isSought());
}

bool xqTextPosnBase::climbTo(xqTextPosnBase& out, xqClassId id) const
{
    xqTextStream* const ancestor = stream_ ? stream_->findAncestor(id) : nullptr;
    // Also true if there is no stream at all, so the other branch can rely on having one.
    if (ancestor == stream_)
        out = *this;
    else
        stream_->indexInAncestor(ancestor, out, getIndex());
    // The kind is tested again, since an ancestor alone doesn't count as a match.
    return ancestor && (!id || ancestor->isKindOf(id));
}

bool xqTextPosnBase::findAtomicStream(xqTextPosnBase& out) const
{
    xqTextPosnBase inner = *this;
    do {
        // Searches from this stream inward, so the outermost style that is selected as a unit
        // wins.
        if (const auto* style = castStream<xqTextNestedStream>(inner.stream_);
            style && style->selectsAsUnit()) {
            out = inner;
            return true;
        }
    } while (inner.enterNested(inner));
    return false;
}

bool xqTextPosnBase::findCommonStream(const xqTextPosnBase& other, xqTextPosnBase& outThis,
    xqTextPosnBase& outOther, xqClassId id) const
{
    if (!stream_ || !other)
        return false;
    xqTextPosnBase start = TextEdit::outermost(*this), end = TextEdit::outermost(other);
    // The end of a real span enters a style through the element before it. For a span of 3 to 7
    // over a style at that place, the end thus stays in the style at 4 instead of going on to what
    // follows.
    const bool isSpan = start.getIndex() < end.getIndex();
    bool isFound = false;
    while (start.stream_ == end.stream_) {
        if (!id || start.stream_->isKindOf(id)) {
            // Overwritten at each deeper match, so the innermost common stream remains. If none
            // matches, the outputs are left alone.
            outThis = start;
            outOther = end;
            isFound = true;
        }
        if (!start.enterNested(start) || !end.enterNested(end, isSpan))
            break;
    }
    return isFound;
}

std::size_t xqTextPosnBase::indexInAncestor(const xqTextStream* ancestor, std::size_t base) const
{
    // A place outside the ancestor gives 0, without the base.
    xqTextPosnBase outer;
    return stream_ && stream_->indexInAncestor(ancestor, outer, getIndex())
        ? base + outer.getIndex()
        : 0;
}

xqTextNestedStream* xqTextPosnBase::dispatchEventAt(int event, const xqMeasurePoint* point)
{
    // A point moves this position itself before any style is asked.
    if (point && !setFromPoint(*point))
        return nullptr;
    xqTextNestedStream* handler = nullptr;
    visitStyles(*this, [&](xqTextNestedStream& style, const xqTextPosnBase& inner) {
        // Only finds the innermost style that would take the event; its handler isn't called here.
        handler = style.queryEvent(inner, event) ? &style : nullptr;
        return handler != nullptr;
    });
    return handler;
}

int xqTextPosnBase::queryEventAt(int event) const
{
    int largest = 0;
    visitStyles(*this, [&](xqTextNestedStream& style, const xqTextPosnBase& inner) {
        const xqRef kept(&style); // its handler may change the text
        if (style.queryEvent(inner, event))
            largest = std::max(largest, style.handleEvent(inner, event));
        // If this is the last reference, the handler has removed the style from the text, and
        // there is no way outward from it any more. Otherwise the outer styles get their turn, and
        // the largest answer counts, with 0 as the least.
        return kept->getReferenceCount() == 1;
    });
    return largest;
}

bool xqTextPosnBase::getCaretRect(xqMeasureRect& rect, bool preferLater) const
{
    const xqTextDisplay* display = displayOf(*this);
    return display && display->getCaretRect(*this, rect, preferLater);
}

xqMeasurePoint xqTextPosnBase::getCaretBaseline(bool preferLater) const
{
    const xqTextDisplay* display = displayOf(*this);
    return display ? display->getCaretBaseline(*this, preferLater) : xqMeasurePoint();
}

bool xqTextPosnBase::setFromPoint(const xqMeasurePoint& point, xqTextStream** hitStream)
{
    if (hitStream)
        *hitStream = nullptr;
    const xqTextDisplay* display = displayOf(*this);
    xqTextPosnBase hit = *this;
    if (!display || !display->hitTest(*stream_, point, hit, hitStream))
        return false;
    // Has to be noted before the move, and decides whether the caller is told of another stream. A
    // hit in this stream leaves *hitStream null.
    const bool isBelow = hit.stream_ != stream_;
    if (!moveToPlaceOf(hit))
        return false;
    if (hitStream && isBelow) {
        *hitStream = hit.stream_;
        // A place in a nested stream is one of this stream too, but one in a field isn't.
        if (!hit.stream_->isSameOrNestedIn(stream_))
            nextCluster();
    }
    return true;
}

// The display answers in any stream of the text. False for a place outside this one.
bool xqTextPosnBase::moveToPlaceOf(const xqTextPosnBase& other)
{
    if (!other) // a line that waits for its layout may show a stream that is gone
        return false;
    xqTextPosnBase place;
    if (!other.stream_->indexInAncestor(stream_, place, other.getIndex())) {
        // The place isn't inside this stream, so both are measured in the outermost one. If this
        // stream starts there at 3, a place at 5 becomes 2, and one at 1 becomes 0 rather than
        // wrapping around.
        const xqTextPosnBase start = TextEdit::outermost(*stream_, 0);
        if (!other.stream_->indexInAncestor(start.stream_, place, other.getIndex()))
            return false;
        place.index_ -= std::min(place.index_, start.index_);
    }
    setIndex(place.index_);
    lineEndSide_ = other.lineEndSide_;
    reversed_ = other.reversed_;
    // Unlike copyCursor(), doesn't take over the other's value.
    goalX_.reset();
    return true;
}

void xqTextPosnBase::placeCaret(xqGfxEnv* key, bool preferLater) const
{
    if (xqTextDisplay* display = displayOf(*this))
        display->getConnection().scrollIntoView(*this, key, preferLater);
}

void xqTextPosnBase::relayout() const
{
    if (stream_)
        stream_->refreshDisplay();
}

const xqTextPosn& xqTextPosnBase::offsetByChars(std::ptrdiff_t count) const
{
    // The result is a shared spare position, which the next call overwrites; copy it to keep it.
    // The walk ends early when no character is left, so a count of 5 with 3 to go stops after the
    // third.
    xqTextTLS::get().setSparePosn(*this);
    xqTextPosn& spare = xqTextTLS::get().getSparePosn();
    while (count > 0 && spare.nextChar())
        --count;
    while (count < 0 && spare.prevChar())
        ++count;
    return spare;
}

const xqTextRange& xqTextPosnBase::spanByChars(std::ptrdiff_t start, std::ptrdiff_t length) const
{
    // Has to be a copy, because the second call below reuses the same spare position. The length
    // counts from here, not from this position. The range returned is a shared spare as well.
    const xqTextPosnBase first = offsetByChars(start);
    xqTextRange& spare = xqTextTLS::get().getSpareRange();
    spare.setSpan(first.stream_, first.getIndex(), first.offsetByChars(length).getIndex());
    return spare;
}
