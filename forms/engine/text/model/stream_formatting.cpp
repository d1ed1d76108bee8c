/*
 * Changes the look of spans of text, writes spans to a markup writer, and moves content into and
 * out of nested style streams. Setting attributes, wrapping and indenting a range first map the
 * indexes to the outermost stream, widen them to paragraphs where needed, and then edit inside
 * TextEdit::run. Wrapping divides a span around what can't take the new style and recurses into
 * what can hold it. Indenting recurses through nested streams and otherwise changes left margins.
 */
#include "forms/engine/markup/markup_out.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/styles/holders.h"
#include "forms/engine/text/styles/lists.h"

namespace {

struct Span {
    xqTextStream& stream;
    std::size_t from;
    std::size_t to;
};

// The outermost stream may be another than the one given, so callers must go on with the span's
// stream. The end is raised to the start if it maps lower, which keeps later unsigned lengths from
// wrapping.
Span outermostSpan(const xqTextStream& stream, std::size_t from, std::size_t to)
{
    const xqTextPosnBase start = TextEdit::outermost(stream, from);
    return {*start.getStream(), start.getIndex(),
        std::max(start.getIndex(), TextEdit::outermost(stream, to).getIndex())};
}

Span wholeParagraphs(const Span& span)
{
    xqTextRange range(&span.stream, span.from, span.to);
    range.selectParagraph();
    return {span.stream, range.getStart().getIndex(), range.getEnd().getIndex()};
}

// A non-empty span changes its stored attributes. An empty one has none, so attr is merged over
// the look in force at the insertion point and kept as the typing attribute there.
void applyAttr(const Span& span, const xqTextAttr& attr, unsigned notifyFlags)
{
    const xqTextServicePair& services = span.stream.getServices();
    TextEdit::changeAttrs(span.stream, span.from, span.to,
        [&](const xqTextAttr* old) { return TextEdit::merge(old, &attr, services); });
    if (span.from < span.to)
        return TextEdit::updateTypingAttr(span.stream, notifyFlags);
    const xqTextPosnBase position(&span.stream, span.from);
    const xqTextAttrRef inForce
        = TextEdit::getInsertionAttr(span.stream.normaliseInsertPosn(position));
    span.stream.setTypingAttr(&position, TextEdit::merge(inForce.get(), &attr, services).get());
}

// Takes content out of the style at that index, and the style's look from it.
void unwrap(xqTextStream& stream, std::size_t from, std::size_t to)
{
    // The far end is split first, so that the second split answers an item covering exactly
    // from..to.
    TextEdit::splitAt(stream, to);
    // This reference keeps the holder alive after dissolve, as its nested stream and attributes
    // are still read below.
    const xqRef holder(&TextEdit::splitAt(stream, from));
    TextEdit::dissolve(*holder);
    const xqTextNestedStream& style = *holder->getNestedStream();
    style.removeSheetAttr(stream.getStyleSheet(&style), holder->getStoredAttr(), stream, from, to);
}

// The sheet's look goes on before attr, so attr wins where both set something. It is set as exact,
// or paragraph attributes would spread to whole paragraphs.
void wrapItems(const Span& span, const xqTextNestedStream& style, const xqTextAttr* attr)
{
    xqTextStrItem& holder = TextEdit::wrap(span.stream, span.from, span.to, style, attr);
    xqTextNestedStream& nested = *holder.getNestedStream();
    nested.applySheetAttr(span.stream.getStyleSheet(&style), nullptr);
    if (attr)
        nested.setTextAttr(0, textEnd, *attr, true);
    TextEdit::limitNesting(holder);
}

// An inline style goes into blocks and leaves out paragraph marks. Styles that can neither hold the
// new one nor lie in it give way.
void wrapSpan(const Span& span, const xqTextNestedStream& style, const xqTextAttr* attr)
{
    const bool isInline = !style.holdsParagraphs();
    // Start of the run that still waits to be wrapped. For an inline style over 0..5 of "ab¶cd",
    // the mark at 2 gets 0..2 wrapped and moves start to 3; the call after the loop wraps 3..5.
    std::size_t start = span.from;
    const auto wrapUpTo = [&](std::size_t end) {
        if (start < end)
            wrapItems({span.stream, start, end}, style, attr);
    };
    for (std::size_t index = span.from; index < span.to;) {
        std::size_t offset = index;
        const xqTextStrItem& item = span.stream.findItem(offset);
        const std::size_t end = std::min(span.to, index - offset + item.getCount());
        xqTextNestedStream* const nested = item.getNestedStream();
        const StyleRelation relation = CompareStyles(nested, &style);
        // The span lies in this one item and leaves part of it out. A block style must then go
        // inside, as wrapping the item would split it.
        const bool holdsAll = index == span.from && end == span.to && end - index < item.getCount();
        const bool isEntered = nested
            && (isInline
                    ? nested->holdsParagraphs() || relation == StyleRelation::outside
                    : holdsAll && nested->holdsParagraphs() && relation != StyleRelation::apart);

        if (isEntered || (isInline && item.is(TextItemKind::paragraph))) {
            wrapUpTo(index);
            if (isEntered)
                wrapSpan({*nested, offset, offset + end - index}, style, attr);
            start = end;
        } else if (relation == StyleRelation::same || relation == StyleRelation::exclusive
            || relation == StyleRelation::apart) {
            // Unwrapping keeps the character count, so index and span.to still hold. The index
            // stays where it is, because what came out may itself be a style that has to give way.
            unwrap(span.stream, index, end);
            continue;
        }
        index = end;
    }
    wrapUpTo(span.to);
}

xqMeasurement lengthOf(const xqTextAttr* attr, xqTextAttr::MeasureId id)
{
    return attr && attr->hasMeasure(id) ? attr->resolveMeasure(attr->getMeasure(id))
                                        : xqMeasurement();
}

// The margin stops at zero: 36000 with a step of -100000 gives 0, not -64000. If nothing changes,
// the given attributes are answered as they are, null included.
xqTextAttrRef adjustIndent(
    const xqTextAttr* attr, const xqMeasurement& step, const xqTextServicePair& services)
{
    const xqMeasurement margin = lengthOf(attr, xqTextAttr::MarginLeft);
    const xqMeasurement adjusted = std::max(margin + step, xqMeasurement());
    if (adjusted == margin)
        return attr;
    xqTextAttr change;
    change.setMeasure(xqTextAttr::MarginLeft, adjusted);
    return TextEdit::merge(attr, &change, services);
}

// Takes the leaf that starts farthest in and asks whether it would still start within the width,
// exact fit included. Without a display or a maximum width there is no bound.
bool hasRoomForIndent(const Span& span, const xqMeasurement& step)
{
    const auto* shown = dynamic_cast<const xqTextDispStr*>(&span.stream);
    if (!shown || !shown->getDisplay() || shown->isMaxWidthUnset())
        return true;
    xqMeasurement largest;
    ForEachLeaf(span.stream, span.from, span.to, [&](const xqTextStrItem& item) {
        xqMeasurement start = lengthOf(item.getStoredAttr(), xqTextAttr::MarginLeft);
        xqMeasurement indent = lengthOf(item.getStoredAttr(), xqTextAttr::TextIndent);
        indent.makeAbsolute(); // a negative one is that of the other lines
        if (auto* list
            = castStream<xqStyleList>(item.getStream()->findAncestor(xqStyleList::classId)))
            start += list->getIndent();
        largest = std::max(largest, start + indent);
    });
    return largest + step <= shown->getMaxWidth();
}

}

// Starts with the attributes at from and keeps what the other leaves agree on: across weights 700
// and 400 the weight drops out. Leaves without attributes, or with the same object as before, are
// passed over.
void xqTextStream::getTextAttr(std::size_t from, std::size_t to, xqTextAttr& out) const
{
    const xqTextPosnBase start(const_cast<xqTextStream*>(this), from);
    const xqTextAttr* last = &getAttrAtOrDefault(start, from < to ? TextLookup::following : 0);
    out = *last;
    ForEachLeaf(*this, from, to, [&](const xqTextStrItem& item) {
        if (const xqTextAttr* attr = item.getStoredAttr();
            attr && std::exchange(last, attr) != attr)
            out.intersectWith(*attr);
    });
}

// Paragraph attributes reach whole paragraphs unless exact is set. With 4..5 of "ab¶cd¶ef",
// alignment goes to 3..6 and weight to 4..5, in two passes; if both spans agree, one pass does.
void xqTextStream::setTextAttr(std::size_t from, std::size_t to, const xqTextAttr& attr, bool exact)
{
    const Span span = outermostSpan(*this, from, to);
    const Span paragraphs = !exact && attr.hasParagraphAttrs() ? wholeParagraphs(span) : span;
    const xqTextAttr given = attr; // it may be one that is replaced
    TextEdit::run(*this, [&] {
        if (paragraphs.from == span.from && paragraphs.to == span.to)
            return applyAttr(span, given, 0);
        applyAttr(paragraphs, TextEdit::levelOf(given, true, *this), TextNotify::rebaseTyping);
        applyAttr(span, TextEdit::levelOf(given, false, *this), 0);
    });
}

void xqTextStream::inheritAttr(const xqTextAttr& attr)
{
    const xqTextAttr given = attr;
    TextEdit::run(*this, [&] {
        TextEdit::changeAttrs(
            *this, 0, getCharCount(), [&](const xqTextAttr* old) -> xqTextAttrRef {
                if (!old || !old->lacksAnyOf(given))
                    return old ? old : new xqTextAttr(given, services_);
                const auto completed = makeRef<xqTextAttr>(*old);
                completed->inheritFrom(given);
                return completed;
            });
        TextEdit::updateTypingAttr(*this, 0);
    });
}

// Attributes go out as differences from the set written last. With relative, the first set is
// reduced by baseAttr; otherwise a given baseAttr is written in full instead of the one found at
// from. Plain output gets none.
void xqTextStream::writeSpan(std::size_t from, std::size_t to, xqTextMarkupBase& writer,
    const xqTextAttr* baseAttr, bool relative, bool fieldsAsText) const
{
    auto* const out = dynamic_cast<xqMarkupOut*>(&writer);
    if (out) {
        out->setLegacy(legacy_);
        out->begin();
    }
    const bool isPlain = out && out->isPlain();
    const auto writeAttr = [&](const xqTextAttr& attr, const xqTextAttr* known) {
        xqTextAttr changes = attr;
        if (known)
            changes.subtract(*known);
        if (!changes.isEmpty())
            writer.applyAttr(changes);
    };

    const xqTextAttr* last = nullptr;
    if (!isPlain) {
        const xqTextPosnBase start(const_cast<xqTextStream*>(this), from);
        last = !relative && baseAttr
            ? baseAttr
            : getAttrAt(start, TextLookup::following | (relative ? TextLookup::noDescend : 0));
        if (last)
            writeAttr(*last, relative ? baseAttr : nullptr);
    }
    bool isFirst = true;
    ForEachPiece(*this, from, to, [&](xqTextStrItem& item, std::size_t offset, std::size_t count) {
        const xqTextAttr* attr
            = isPlain || std::exchange(isFirst, false) ? nullptr : item.getStoredAttr();
        if (attr && attr != last)
            writeAttr(*attr, std::exchange(last, attr));
        item.write(writer, offset, count, fieldsAsText);
        // Who knows what the writer was told in there.
        if (item.is(TextItemKind::nested) || (item.is(TextItemKind::field) && fieldsAsText))
            last = nullptr;
    });
    writer.finish();
}

xqString xqTextStream::getTextOf(std::size_t from, std::size_t to, bool fieldsAsText) const
{
    xqString text = xqString::getEmpty();
    xqMarkupText writer(text);
    writeSpan(from, to, writer, nullptr, false, fieldsAsText);
    return text;
}

// Unless directly is set, the style may handle the range itself through applyToRange, and wrapping
// is the fallback. An inline style on an empty span wraps nothing and answers false, while a block
// style widens to the paragraph first.
bool xqTextStream::wrapInStyle(std::size_t from, std::size_t to, const xqTextNestedStream& style,
    bool directly, const xqTextAttr* attr)
{
    const Span span = outermostSpan(*this, from, to);
    const xqRef model = style.cloneRange(0, 0); // the style itself may be one that gives way
    bool isDone = false;
    TextEdit::run(*this, [&] {
        isDone = !directly && model->applyToRange(span.stream, span.from, span.to);
        if (isDone
            || CompareStyles(castStream<xqTextNestedStream>(this), &style) == StyleRelation::same)
            return;
        const Span wrapped = style.holdsParagraphs() ? wholeParagraphs(span) : span;
        wrapSpan(wrapped, *model, attr);
        TextEdit::updateTypingAttr(span.stream, 0);
        isDone = wrapped.from < wrapped.to;
    });
    return isDone;
}

void xqTextStream::unwrapNested(const xqTextPosnBase& position, bool discard)
{
    unwrapSpan(position.getIndex() - position.getOffset(), textEnd, discard);
}

// Acts on one nested item, from index on. The count is cut to what the item has left: index 12 in
// an item at 10 with 5 characters leaves 3. This also keeps index + count from overflowing for
// textEnd.
void xqTextStream::unwrapSpan(std::size_t index, std::size_t count, bool discard)
{
    std::size_t offset = index;
    const xqTextStrItem& item = findItem(offset);
    count = std::min(count, item.getCount() - offset);
    if (!item.is(TextItemKind::nested) || count == 0)
        return;
    if (discard)
        return deleteForward(xqTextPosnBase(this, index), count, 0, true);
    TextEdit::run(*this, [&] { unwrap(*this, index, index + count); });
}

void xqTextStream::splitNested(const xqTextPosnBase& position, std::size_t count)
{
    unwrapSpan(position.getIndex(), count);
}

bool xqTextStream::indentRange(
    std::size_t from, std::size_t to, const xqMeasurement* step, bool outdent)
{
    const Span given = outermostSpan(*this, from, to);
    const Span span = &given.stream == this ? wholeParagraphs(given) : given;
    return span.stream.indentSpan(span.from, span.to, step, outdent);
}

// Answers true if the span wasn't empty and every piece was a nested stream that itself answered
// true. False can also mean that there was no room, and then nothing has changed here.
bool xqTextStream::indentSpan(
    std::size_t from, std::size_t to, const xqMeasurement* step, bool outdent)
{
    const xqMeasurement length = step ? *step : xqMeasurement(MeasureUnit::inch, 36000);
    to = std::min(to, getCharCount());
    if (!outdent && !hasRoomForIndent({*this, from, to}, length))
        return false;
    const TextEdit::AttrChange change = [&](const xqTextAttr* old) {
        return adjustIndent(old, outdent ? -length : length, services_);
    };

    bool wereAllItems = from < to;
    TextEdit::run(*this, [&] {
        // List items move, also out of this stream, which then loses its end: so from the back.
        while (to = std::min(to, getCharCount()), from < to) {
            std::size_t last = to - 1;
            xqTextStrItem& item = findItem(last);
            // By now findItem has made last an offset in the item. For an item at 10..14 and a
            // span 12..14, last went from 13 to 3 and count is 2, so a nested stream gets 2..4.
            const std::size_t count = std::min(last + 1, to - from);
            if (!item.is(TextItemKind::nested)) {
                TextEdit::changeAttrs(*this, to - count, to, change);
                wereAllItems = false;
            } else if (!item.getHeldStream()->indentSpan(
                           last + 1 - count, last + 1, step, outdent)) {
                // The holder's attributes apply to the whole nested stream, so its margin moves
                // only if the span covers it completely.
                if (count == item.getCount())
                    item.setAttr(change(item.getStoredAttr()));
                wereAllItems = false;
            }
            to -= count;
        }
        TextEdit::updateTypingAttr(*this, 0);
    });
    return wereAllItems;
}
