/*
 * Sets up, empties, compares and configures a rich text stream, and links it to its display and
 * parents. The items lie in a span tree that closes with an end item, so lookups count on finding
 * at least one. Operations on the whole content pass the span from 0 to `textEnd` to the ones that
 * work on spans. Questions about style sheet, context and display climb through the parents, and
 * `notifyChange` passes each edit on to the positions first and then to the display.
 */
#include "forms/engine/text/model/stream.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/model/range.h"
#include "forms/engine/text/styles/holders.h"
#include "forms/engine/text/text_error_ids.h"

xqTextStream::xqTextStream()
{
    // The other constructors delegate to this one, so the end item is in place before they add
    // content.
    TextEdit::link(*this, *makeRef<xqTextStrEnd>(), nullptr);
}

xqTextStream::xqTextStream(const xqString& text)
    : xqTextStream()
{
    appendText(text);
}

xqTextStream::xqTextStream(const xqTextStream& source, xqGfxAttrPool* attrPool)
    : xqTextStream()
{
    // The services are set before the content goes in, so that the insertion already meets them.
    services_.attrPool = attrPool;
    services_.locales = source.services_.locales;
    appendStream(source);
}

xqTextStream::xqTextStream(const xqTextStream& source, std::size_t from, std::size_t to)
    : xqTextStream()
{
    services_.locales = source.services_.locales;
    source.copySpanTo(*this, from, to);
}

xqTextStream::~xqTextStream()
{
    removeAll();
}

void xqTextStream::removeAll()
{
    ++busyCount_;
    // The count comes down again on every way out, an exception included.
    const AtEnd done([&] { --busyCount_; });
    // The display and the positions let go while the items still exist.
    if (xqTextDisplay* display = display_) {
        display->detach(*this);
        display_ = nullptr;
    }
    typing_.reset();
    positions_.detachAll();
    unjoined_.clear();
    while (auto* item = static_cast<xqTextStrItem*>(items_.getFirst())) {
        // The item is itself the node of the tree, so it has to leave the tree before its
        // reference is given up. The end item goes too, and a stream that lives on needs a new
        // one, as in `clear`.
        items_.remove(*item);
        item->stream_ = nullptr;
        item->release();
    }
    uncountable_ = 0;
}

void xqTextStream::clear()
{
    // Its parent must hear of what goes.
    const xqRef<const xqTextRefCounted> kept
        = getParentStream() ? dynamic_cast<xqTextRefCounted*>(this) : nullptr;
    // The reference held in `kept` lets this stream outlive the deletion, even if its parent lets
    // go of it.
    if (kept)
        deleteForward(xqTextPosnBase(this), textEnd, 0, true);
    removeAll();
    TextEdit::link(*this, *makeRef<xqTextStrEnd>(), nullptr);
}

void xqTextStream::clampSpan(std::size_t& index, std::size_t& count) const
{
    // The index is limited first, so that the subtraction below cannot wrap. In a stream of 10,
    // index 7 with count 5 becomes 7 and 3, and index 12 becomes 10 with count 0.
    index = std::min(index, getCharCount());
    count = std::min(count, getCharCount() - index);
}

xqTextStrItem& xqTextStream::getFirstItem() const
{
    return static_cast<xqTextStrItem&>(*items_.getFirst());
}

xqTextStrItem& xqTextStream::findItem(std::size_t& index) const
{
    if (index < getCharCount())
        return static_cast<xqTextStrItem&>(*items_.find(index));
    // An index at or beyond the end gives the end item with offset 0.
    index = 0;
    return static_cast<xqTextStrItem&>(*items_.getLast());
}

bool xqTextStream::endsWithParagraph() const
{
    // In an empty stream this wraps to the largest value, which `findItem` answers with the end
    // item.
    std::size_t offset = getCharCount() - 1;
    const xqTextStrItem& last = findItem(offset);
    char32_t character = 0;
    return last.getKind(offset, character) == TextItemKind::paragraph;
}

void xqTextStream::setText(const xqString& text)
{
    replaceText(xqTextPosnBase(this), textEnd, text, false);
}

xqTextStream& xqTextStream::assign(const xqTextStream& other)
{
    other.copySpanTo(*this, 0, textEnd);
    return *this;
}

void xqTextStream::replaceWithMarkup(xqMarkupIn& reader)
{
    xqTextRange(this).replaceWithMarkup(reader);
}

xqString xqTextStream::getPlainText(bool fieldsAsText) const
{
    return getTextOf(0, textEnd, fieldsAsText);
}

void xqTextStream::writeMarkup(
    xqTextMarkupBase& writer, const xqTextAttr* baseAttr, bool relative, bool fieldsAsText) const
{
    writeSpan(0, textEnd, writer, baseAttr, relative, fieldsAsText);
}

void xqTextStream::appendText(const xqString& text)
{
    insertText(xqTextPosnBase(this, textEnd), text);
}

void xqTextStream::appendStream(const xqTextStream& other)
{
    insertStream(xqTextPosnBase(this, textEnd), other);
}

void xqTextStream::appendEmbed(const xqTextEmbed& object)
{
    insertEmbed(xqTextPosnBase(this, textEnd), object);
}

void xqTextStream::setAttrAtEnd(const xqTextAttr& attr)
{
    applyAttrAt(xqTextPosnBase(this, textEnd), attr);
}

bool xqTextStream::isEqual(const xqTextStream& other) const
{
    // Where one has fewer items, its end meets an item of another kind.
    for (const xqTextStrItem *a = &getFirstItem(), *b = &other.getFirstItem(); a;
         a = a->getNextItem(), b = b->getNextItem()) {
        if (!a->is(b->getItemKind()) || !a->isEqual(*b))
            return false;
    }
    return true;
}

bool xqTextStream::containsLineFeed() const
{
    bool isFound = false;
    ForEachLeaf(*this, 0, textEnd, [&](const xqTextStrItem& item) {
        // The kind is tested first, since the cast holds for text items only.
        isFound |= item.is(TextItemKind::text)
            && static_cast<const xqTextStrText&>(item).getText().find(U'\n')
                != std::u32string::npos;
    });
    return isFound;
}

void xqTextStream::collectFields(std::vector<xqTextField*>& fields) const
{
    fields.clear();
    for (const xqTextStrItem* item = &getFirstItem(); item; item = item->getNextItem()) {
        if (xqTextField* field = item->getField())
            fields.push_back(field);
    }
}

void xqTextStream::collectEmbeds(std::vector<xqTextEmbed*>& objects) const
{
    objects.clear();
    for (const xqTextStrItem* item = &getFirstItem(); item; item = item->getNextItem()) {
        if (xqTextEmbed* object = item->getEmbed())
            objects.push_back(object);
    }
}

// Neighbouring runs of equal attributes are one item.
void xqTextStream::collectAttrRuns(std::vector<xqTextRange>& ranges)
{
    std::size_t index = 0;
    ForEachLeaf(*this, 0, textEnd, [&](const xqTextStrItem& item) {
        if (item.is(TextItemKind::text))
            ranges.emplace_back(this, index, index + item.getCount());
        // Items other than text move the index on too, or the ranges after them would start too
        // early. The ranges are added to what the vector already holds.
        index += item.getCount();
    });
}

void xqTextStream::setMaxChars(std::size_t maximum, bool force)
{
    // The check comes before the assignment, so after an exception the old limit still holds. With
    // `force`, a stream may be longer than its limit.
    if (!force && maximum != 0 && maximum < getCountableChars())
        ThrowEngineError(TextError::longerThanLimit);
    maxChars_ = maximum;
}

bool xqTextStream::canAddChars(std::size_t count) const
{
    // Written as a subtraction so that a huge count cannot overflow; the first test keeps it from
    // wrapping. With a limit of 10 and 7 characters, 3 more fit, but for 4 the test is 7 against 6
    // and fails.
    return maxChars_ == 0 || (count <= maxChars_ && getCountableChars() <= maxChars_ - count);
}

void xqTextStream::setMultiLine(bool on)
{
    if (!on && containsLineFeed())
        ThrowEngineError(TextError::hasSeveralLines);
    isMultiLine_ = on;
}

void xqTextStream::setLegacy(const xqTextLegacy& legacy)
{
    const xqTextLegacy before = legacy_;
    legacy_.assign(legacy);
    for (xqTextStrItem* item = &getFirstItem(); item; item = item->getNextItem())
        item->setLegacy(legacy_);
    // Compared with the earlier state and not with the argument, so the display is asked to wrap
    // again only when the stored settings have really changed.
    if (display_ && legacy_ != before)
        display_->requestRewrap();
}

void xqTextStream::setServices(const xqTextServicePair& services)
{
    if (services == services_)
        return;
    // Set before the walk, because `express` compares the attributes with the new services.
    services_ = services;
    xqTextAttrRef lastOld, lastNew; // items that shared their attributes go on doing so
    const auto express = [&](xqTextAttrRef& attr) {
        if (!attr || attr->getServices() == services_)
            return;
        // A new copy is made only when the attributes differ from those last replaced. Items with
        // A, A, B get A', A', B'; a later A after B gets a copy of its own.
        if (attr != lastOld)
            lastNew = new xqTextAttr(*attr, services_);
        lastOld = std::exchange(attr, lastNew);
    };
    TextEdit::run(*this, [&] {
        for (xqTextStrItem* item = &getFirstItem(); item; item = item->getNextItem()) {
            express(item->attr_);
            item->setServices(services_);
            TextEdit::touch(*item);
        }
        if (typing_)
            express(typing_->attr);
        TextEdit::reportChange(*this, 0, getCharCount());
    });
}

void xqTextStream::setAttrPool(xqGfxAttrPool* pool)
{
    setServices({pool, services_.fontService, services_.locales});
}

void xqTextStream::setFontService(xqFontService* service)
{
    setServices({services_.attrPool, service, services_.locales});
}

xqStyleSheet* xqTextStream::getStyleSheet(const xqTextStream* fallback) const
{
    // A parent's answer is final, so the context and the fallback are asked only at the outermost
    // stream.
    if (const xqTextStream* parent = getParentStream())
        return parent->getStyleSheet(fallback);
    if (xqTextContext* context = getContext())
        return &context->getStyleSheet();
    // The fallback is asked without one of its own, so two streams cannot send the question back
    // and forth.
    return fallback ? fallback->getStyleSheet() : nullptr;
}

xqTextContext* xqTextStream::getContext() const
{
    const xqTextStream* parent = getParentStream();
    return parent ? parent->getContext() : nullptr;
}

bool xqTextStream::isSameOrNestedIn(const xqTextStream* ancestor) const
{
    const xqTextStream* parent = getParentStream();
    // The climb ends at a stream that has a parent but is not a nested stream. A null ancestor
    // gives false.
    return this == ancestor
        || (parent && isKindOf(xqTextNestedStream::classId) && parent->isSameOrNestedIn(ancestor));
}

xqTextStream* xqTextStream::findAncestor(xqClassId id)
{
    xqTextStream* const parent = getParentStream();
    // Without an id the climb goes on to the first stream that is not nested. That one is also
    // returned when no stream is of the class, so the caller has to check what it gets.
    const bool goesOn = parent && isKindOf(xqTextNestedStream::classId) && !(id && isKindOf(id));
    return goesOn ? parent->findAncestor(id) : this;
}

bool xqTextStream::indexInAncestor(
    const xqTextStream* ancestor, xqTextPosnBase& out, std::size_t offset) const
{
    if (this == ancestor) {
        out.attachAtIndex(const_cast<xqTextStream*>(this), offset);
        return true;
    }
    const xqTextPosnBase* place = getParentPosn();
    // The content of a nested stream has indexes in its parent, so the offset is added: offset 3
    // in one held at 5 gives 8. For any other stream the place itself is the answer, here 5. If
    // the climb ends without meeting the ancestor, the result is false and `out` is left alone.
    return place
        && place->getStream()->indexInAncestor(ancestor, out,
            place->getIndex() + (isKindOf(xqTextNestedStream::classId) ? offset : 0));
}

xqTextDisplay* xqTextStream::getDisplay() const
{
    const xqTextStream* parent = display_ ? nullptr : getParentStream();
    return parent ? parent->getDisplay() : display_;
}

bool xqTextStream::refreshDisplay(bool full)
{
    xqTextDisplay* const display = getDisplay();
    if (display && full)
        display->layoutAll(nullptr);
    // No display counts as success, and so does a full layout, whose outcome is not asked for.
    return !display || full || display->requestRewrap();
}

void xqTextStream::suspendDisplay(bool begin, bool noFlush)
{
    xqTextDisplay* const display = getDisplay();
    if (display && begin)
        display->suspend();
    else if (display)
        display->endSuspension(noFlush);
}

void xqTextStream::suspendEdits(bool begin)
{
    // Each call counts in all the ancestors too, so every begin needs its end while the stream
    // still has the same parents.
    for (xqTextStream* stream = this; stream; stream = stream->getParentStream()) {
        if (begin) {
            ++stream->suspensionCount_;
        } else if (stream->suspensionCount_ > 0 && --stream->suspensionCount_ == 0) {
            // The positions have not followed the edits made meanwhile, and some may lie beyond
            // the new end. Reporting all behind it as deleted brings them back, and the new
            // revision makes them look for their items again.
            stream->positions_.noteDeletion(stream->getCharCount(), textEnd);
            ++stream->revision_;
        }
    }
}

void xqTextStream::notifyChange(unsigned flags, bool isInsert, std::size_t index, std::size_t count)
{
    // While edits are suspended the positions keep their indexes, but the revision still goes up,
    // since the items under them have changed.
    if (suspensionCount_ == 0 && isInsert)
        positions_.noteInsertion(index, count);
    else if (suspensionCount_ == 0)
        positions_.noteDeletion(index, count);
    ++revision_;

    // The display is told last, when the positions already fit the new content. Of the flags, only
    // `noDisplay` is looked at here.
    xqTextDisplay* const display = flags & TextNotify::noDisplay ? nullptr : getDisplay();
    if (display && isInsert)
        display->textInserted(*this, index, count);
    else if (display)
        display->textDeleted(*this, index, count);
}
