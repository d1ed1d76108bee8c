/*
 * Carries out the edits on a text stream: inserting text, paragraph marks, objects, nested styles
 * and spans of other streams, deleting, and keeping the attributes for what is typed next. Except
 * for markup, which goes to a reader, insertions come down to replaceSpan, which deletes first,
 * then runs the given steps and takes their result out again if it doesn't fit. The steps work out
 * an InsertionPoint and give their items to placeItems, which picks the stream, puts the items in
 * and only then splits styles at the new marks. Deletions end in deleteForward. Typing attributes
 * are kept on the outermost stream, so nested streams look them up there.
 */
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/markup/markup_in.h"
#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/styles/holders.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/engine/text/text_error_ids.h"
#include "forms/engine/text/unicode/char_properties.h"

#include <algorithm>

namespace {

// splitFlagsOf leaves out the list item part for positions that insert in place.
constexpr unsigned splitAll = TextInsert::splitStyles | TextInsert::splitListItems;

// A multi-line style can sit in a text of one line, so the outermost stream has its say too.
bool isSingleLine(const xqTextStream& stream)
{
    return !stream.isMultiLine() || !TextEdit::outermost(stream, 0).getStream()->isMultiLine();
}

// The block that ends right before the position without a paragraph mark; the innermost one.
xqTextNestedStream* findOpenBlockBefore(const xqTextPosnBase& position)
{
    // With an offset the position is inside an item, so no block can end right before it.
    if (position.getOffset() > 0)
        return nullptr;
    xqTextNestedStream* block = nullptr;
    // Each step goes into the nested stream that ends at the position, so a later match is deeper
    // and replaces the earlier one. An empty stream, whose end has index 0, is passed over.
    for (xqTextPosnBase inner = position; inner.enterNested(inner, true);) {
        auto* style = static_cast<xqTextNestedStream*>(inner.getStream());
        if (inner.getIndex() > 0 && style->holdsParagraphs())
            block = style;
    }
    // Only the innermost block is asked for its mark; an outer one isn't tried instead.
    return block && !block->endsWithParagraph() ? block : nullptr;
}

// Where something that is inserted at the position goes, and with which attributes.
struct InsertionPoint {
    InsertionPoint(const xqTextPosnBase& position, bool inPlace)
        : place(position.getStream(), position.getIndex())
    {
        // Unless the caller insists on its own stream, normalising may pick another one, and the
        // attributes below are read at that new place.
        if (!inPlace)
            place = place.getStream()->normaliseInsertPosn(position);
        xqTextStream& stream = *place.getStream();
        // This can only be true if normalising led into another stream, so never for an insertion
        // in place.
        beginsListItem = &stream != position.getStream()
            && stream.isKindOf(xqStyleListItem::classId)
            && place.getIndex() == stream.getCharCount() && stream.endsWithParagraph();
        attr = TextEdit::getInsertionAttr(place);
    }

    xqTextPosnBase place;
    xqTextAttrRef attr;
    bool beginsListItem; // it is behind the mark that ends a list at the end of the text
};

StyleRelation relationOf(const xqTextStream& stream, const xqTextStrItem& item)
{
    // Either side may be null: the stream may be no style, and the item may hold no nested stream.
    return CompareStyles(castStream<xqTextNestedStream>(&stream), item.getNestedStream());
}

bool takesAll(const xqTextStream& stream, const TextItems& items)
{
    // One item with any other relation is enough to refuse. An item of the same style as the
    // stream is refused as well, so it ends up beside that style and not inside it.
    return std::ranges::all_of(items, [&](const auto& item) {
        const StyleRelation relation = relationOf(stream, *item);
        return relation == StyleRelation::noOpinion || relation == StyleRelation::siblings
            || relation == StyleRelation::outside;
    });
}

// Into the styles around the place that take the items, and out of those that don't.
xqTextPosnBase findRoom(xqTextPosnBase place, const TextItems& items, bool entersStyles)
{
    // While the place is inside an item that can be entered, go down. The loop needs no body, as
    // enterNested writes the new position back into place.
    while (entersStyles && place.getOffset() > 0 && place.enterNested(place)) { }
    // The way out ends at the outermost stream, which is returned even if it doesn't take all
    // items.
    for (xqTextPosnBase outer; !takesAll(*place.getStream(), items) && place.exitNested(outer);)
        place = outer;
    return place;
}

// Inline styles end before a paragraph mark, and list items behind it.
void splitStylesAt(xqTextStrItem& mark, bool splitsListItems)
{
    using enum xqTextNestedStream::DisplayKind;
    // Hoisting puts the mark into another stream, so the stream is read anew each time round. The
    // loop ends when the mark is in no style.
    while (auto* style = castStream<xqTextNestedStream>(mark.getStream())) {
        // A style without a parent is the whole text, and there is nothing around it to split it
        // in.
        if (!style->getParentStream())
            return;
        const auto kind = style->getDisplayKind();
        if (kind == inlineText) {
            TextEdit::hoist(mark);
            continue;
        }
        // A list right behind the mark belongs to the same item, so the item isn't split between
        // the two.
        const bool leadsToList = castStream<xqStyleList>(mark.getNextItem()->getHeldStream());
        if (kind == singleParagraph || (kind == listItem && splitsListItems && !leadsToList)) {
            // The index is one of the parent's: with the style's holder at 10 and the mark at 4 in
            // the style, the split is at 15, right behind the mark.
            TextEdit::splitAt(
                *style->getParentStream(), style->getHolder()->getIndex() + mark.getIndex() + 1);
        }
        // At most one style that isn't inline is split; those around it stay whole.
        return;
    }
}

// In a list item, an empty paragraph looks like the one before it.
void evenOutMarks(xqTextStrItem& first)
{
    xqTextStrItem* mark = &first;
    // Each mark copies from the one before, which has been evened out by then, so the look of the
    // mark before the first spreads over the whole run of marks. A mark that follows something
    // else keeps its own.
    for (; mark->is(TextItemKind::paragraph); mark = mark->getNextItem()) {
        if (const auto* before = mark->getPreviousItem();
            before && before->is(TextItemKind::paragraph))
            mark->setAttr(before->getStoredAttr());
    }
    TextEdit::reportChange(*first.getStream(), first.getIndex(), mark->getIndex());
}

// The items mustn't be empty, as the first and the last are looked at. Callers run this as a step
// of replaceSpan, so that the changes are part of one edit and can be counted.
void placeItems(
    const InsertionPoint& point, const TextItems& items, unsigned notifyFlags, unsigned insertFlags)
{
    // With neverMerge the place isn't moved into a style, but it can still be moved out of one
    // that doesn't take the items.
    xqTextPosnBase place = findRoom(point.place, items, !(insertFlags & TextInsert::neverMerge));
    xqTextStream& stream = *place.getStream();
    for (const auto& item : items) {
        item->setServices(stream.getServices());
        item->setLegacy(stream.getLegacy());
    }
    // The marks that come, each with whether it is in no style of its own.
    std::vector<std::pair<xqRef<xqTextStrItem>, bool>> marks;
    // The marks are gathered before the items go in, and by reference, since splitting changes
    // their indices. A mark that comes inside a style, as in a pasted list item, splits no list
    // item around the place.
    for (const auto& item : items) {
        if (!(insertFlags & TextInsert::splitStyles))
            break;
        if (item->is(TextItemKind::paragraph))
            marks.emplace_back(item, true);
        if (const xqTextStream* nested = item->getNestedStream()) {
            ForEachLeaf(*nested, 0, textEnd, [&](xqTextStrItem& leaf) {
                if (leaf.is(TextItemKind::paragraph))
                    marks.emplace_back(&leaf, false);
            });
        }
    }

    // A block without a mark at its end would run on into what is inserted, so it is closed with a
    // mark first.
    if (!(insertFlags & TextInsert::noBlockFixUp) && !stream.isKindOf(xqStyleListItem::classId)) {
        if (xqTextNestedStream* block = findOpenBlockBefore(place)) {
            const xqTextPosnBase end(block, textEnd);
            TextEdit::putIn(*block, end.getIndex(),
                {new xqTextStrPara(end.getAttrAt(TextLookup::following))}, notifyFlags);
            // That mark went in before the place, so a place at 8 is now at 9.
            place.setIndex(place.getIndex() + 1);
        }
    }
    // This has to come before the items go in, while the place still has its old surroundings.
    if (insertFlags & TextInsert::setTyping)
        stream.setTypingAttr(&place, items.front()->getStoredAttr());
    TextEdit::putIn(stream, place.getIndex(), items, notifyFlags);
    if (items.back()->is(TextItemKind::paragraph) && stream.isKindOf(xqStyleListItem::classId))
        evenOutMarks(*items.back());
    for (const auto& item : items) { // still in one piece each
        // Items that are in no stream by now are passed over.
        if (item->getStream())
            TextEdit::limitNesting(*item);
    }

    // From the back, so that each split moves no more than one paragraph.
    for (auto mark = marks.rbegin(); mark != marks.rend(); ++mark)
        splitStylesAt(*mark->first, mark->second && insertFlags & TextInsert::splitListItems);
    // The new text was put behind the item's last mark. With the item at 20 in its parent and the
    // place at 6, the split at 26 makes the new text an item of its own. If findRoom went
    // elsewhere, the split isn't wanted.
    if (point.beginsListItem && &stream == point.place.getStream())
        TextEdit::splitAt(
            *stream.getParentStream(), stream.getParentPosn()->getIndex() + place.getIndex());
    TextEdit::updateTypingAttr(stream, notifyFlags);
}

// Deletes, and inserts by the steps. What the display has no room for is taken out again.
template <class Steps>
void replaceSpan(
    const xqTextPosnBase& position, std::size_t count, bool raw, bool isUndone, Steps steps)
{
    const xqTextPosnBase at = position; // which mustn't follow the edit
    // Counting and undoing use the outermost stream, because the styles inside it may be split,
    // moved or removed by the steps.
    const xqTextPosnBase start = TextEdit::outermost(at);
    xqTextStream& whole = *start.getStream();
    std::size_t inserted = 0;
    xqTextAttrRef typing;
    const bool fits = TextEdit::run(*at.getStream(), [&] {
        at.getStream()->deleteForward(at, count, 0, raw);
        // Read after the deletion, which sets the typing attributes itself, and before the steps
        // change them.
        typing = TextEdit::getTypingAttr(start);
        const std::size_t countBefore = whole.getCharCount();
        steps(at);
        // Only the steps are counted, not the deletion: 100 characters before and 103 after make 3
        // to take out again.
        inserted = whole.getCharCount() - countBefore;
    });
    // With noUndo, what doesn't fit stays in and no error is raised.
    if (fits || !isUndone || inserted == 0)
        return;
    TextEdit::run(whole, [&] {
        // This removes what the steps added; the span deleted before them stays deleted.
        TextEdit::remove(whole, start.getIndex(), start.getIndex() + inserted, 0);
        whole.setTypingAttr(&start, typing.get());
    });
    // Thrown only after the second edit is over, so the caller finds the text without the
    // insertion.
    ThrowEngineError(TextError::noRoom);
}

// The item is made for the attributes that it gets.
template <class Make>
void insertNew(
    const xqTextPosnBase& position, unsigned notifyFlags, unsigned insertFlags, Make make)
{
    // Nothing is deleted here: a count of 0 makes deleteForward return at once.
    replaceSpan(position, 0, true, !(insertFlags & TextInsert::noUndo), [&](const auto& at) {
        const InsertionPoint point(at, insertFlags & TextInsert::inPlace);
        placeItems(point, {make(point.attr)}, notifyFlags, insertFlags);
    });
}

// Must be asked for the position that the caller gave, before it is moved into another stream.
unsigned splitFlagsOf(const xqTextPosnBase& position)
{
    return position.insertsInPlace() ? TextInsert::splitStyles : splitAll;
}

void placeText(const xqTextPosnBase& position, std::u32string_view text)
{
    const InsertionPoint point(position, false);
    // In texts with this legacy setting, separators are no marks and the text goes in as one item.
    const bool hasMarks = !position.getLegacy()->has(xqTextLegacy::lineFeedMarks);
    TextItems items;
    while (!text.empty()) {
        // With a separator between them, "ab" and "cd" become text, mark, text. Two separators in
        // a row give two marks with no empty text between them, and one at the end leaves nothing
        // behind its mark.
        const std::size_t length = hasMarks ? text.find(paragraphSeparator) : text.npos;
        if (length > 0)
            items.emplace_back(new xqTextStrText(text.substr(0, length), point.attr));
        if (length == text.npos)
            break;
        items.emplace_back(new xqTextStrPara(point.attr));
        text.remove_prefix(length + 1);
    }
    if (!items.empty())
        placeItems(point, items, 0, splitFlagsOf(position));
}

// What goes on the paragraph before the point, or leads into the one behind it, takes its format.
void takeParagraphFormat(const InsertionPoint& point, const TextItems& items)
{
    const xqTextPosnBase place = TextEdit::outermost(point.place);
    // A neighbour that is neither a mark nor the end of the text shares its paragraph with what is
    // inserted.
    const auto joins = [](TextItemKind neighbour) {
        return neighbour != TextItemKind::end && neighbour != TextItemKind::paragraph;
    };
    const xqTextAttr format = TextEdit::levelOf(*point.attr, true, *place.getStream());
    const TextEdit::AttrChange change = [&](const xqTextAttr* old) {
        return TextEdit::merge(old, &format, point.place.getStream()->getServices());
    };
    const auto formatUpToMark = [&](auto first, auto last) {
        // The run ends at the first mark, which keeps its attributes, or at a style that holds
        // paragraphs, as that has a format of its own.
        for (; first != last && !(*first)->is(TextItemKind::paragraph); ++first) {
            xqTextNestedStream* const nested = (*first)->getNestedStream();
            if (nested && nested->holdsParagraphs())
                return;
            if (nested)
                nested->setTextAttr(0, textEnd, format, true);
            (*first)->setAttr(change((*first)->getStoredAttr()));
        }
    };
    // Inserting a, mark, b, mark, c in the middle of a paragraph changes a from the front and c
    // from the back, while b, a paragraph by itself, keeps its format.
    if (joins(place.peekPrev(TextStep::reportFrames)))
        formatUpToMark(items.begin(), items.end());
    if (joins(place.peekNext(TextStep::reportFrames)))
        formatUpToMark(items.rbegin(), items.rend());
}

// The copy is made before anything is deleted, as the source may be the very same text.
void replaceWithSpan(const xqTextPosnBase& position, std::size_t count, bool raw,
    const xqTextStream& source, std::size_t from, std::size_t to, unsigned flags)
{
    xqTextStream& stream = *position.getStream();
    // Checked before anything is deleted, so a refusal leaves the text as it was.
    if (isSingleLine(stream) && source.containsLineFeed())
        ThrowEngineError(TextError::holdsOneLine);
    const TextItems items = TextEdit::cloneSpan(source, from, to);
    // An empty span has no items to carry its look, so the look is fetched here for a target that
    // is empty after the deletion.
    const xqTextAttrRef sourceAttr = items.empty()
        ? xqTextPosnBase(const_cast<xqTextStream*>(&source), from).getAttrAt()
        : nullptr;

    replaceSpan(position, count, raw, !(flags & TextInsert::noUndo), [&](const xqTextPosnBase& at) {
        if (items.empty()) {
            if (stream.isEmpty() && sourceAttr)
                stream.applyAttrAt(at, *sourceAttr);
            return;
        }
        const InsertionPoint point(at, flags & TextInsert::inPlace);
        // Neighbouring items with the same attributes share one merged result. Both start values
        // fit together: an item without attributes simply gets those of the point.
        xqTextAttrRef lastOld, lastNew = point.attr;
        for (const auto& item : items) {
            const xqTextAttr* old = item->getStoredAttr();
            if (lastOld != old) {
                // With nothing to merge and the same services, the item's attributes can be used
                // as they are; otherwise they are made anew for the services of this stream.
                const bool isShared
                    = old && !point.attr && old->getServices() == stream.getServices();
                lastNew
                    = isShared ? old : TextEdit::merge(point.attr.get(), old, stream.getServices());
                lastOld = old;
            }
            item->setAttr(lastNew);
        }
        // Only a plain insertion adapts to the paragraph around it; any flag from the caller turns
        // this off.
        if (flags == 0 && point.attr && point.attr->hasParagraphAttrs())
            takeParagraphFormat(point, items);
        placeItems(point, items, 0, flags & TextInsert::inPlace ? flags : flags | splitFlagsOf(at));
    });
}

// What is typed in place of a deleted span looks like its end, or like the last word before the
// break that it ends with.
const xqTextAttr* getAttrOfDeleted(xqTextPosnBase end)
{
    char32_t character = 0;
    end.peekPrev(TextStep::reportFrames, &character);
    // Without a break at its end, the span's last attributes are used directly.
    if (character != U'\n' && character != paragraphSeparator)
        return end.getAttrAt();
    // Goes back over breaks and spaces. For "word" with a space and a line feed it stops in front
    // of the "d", which is why the attributes that follow are returned. The walk isn't held back
    // by the start of the deleted span.
    while (end.prev(TextStep::reportFrames, &character) != TextItemKind::end) {
        const xqLineBreakClass breakClass = LineBreakClassOf(GetCharProperties(character));
        if (breakClass != xqLineBreakClass::BK && breakClass != xqLineBreakClass::SP)
            break;
    }
    return end.getAttrAt(TextLookup::following);
}

// The paragraph that two have become gets the format of the first.
void unifyParagraph(const xqTextPosnBase& joint)
{
    xqTextRange paragraph(joint.getStream(), joint.getIndex(), joint.getIndex());
    paragraph.selectParagraph();
    const xqTextAttr* first = paragraph.getStart().getAttrAt(TextLookup::following);
    // If the joint is the start of the paragraph, nothing is left of the first one, and the rest
    // keeps its own format.
    if (!first || paragraph.getStart().getIndex() == joint.getIndex())
        return;
    xqTextStream& stream = *joint.getStream();
    const xqTextAttr format = TextEdit::levelOf(*first, true, stream);
    // The part before the joint has the format already, so only the part from there to the end is
    // changed.
    TextEdit::changeAttrs(stream, joint.getIndex(), paragraph.getEnd().getIndex(),
        [&](const xqTextAttr* old) { return TextEdit::merge(old, &format, stream.getServices()); });
}

}

void xqTextStream::insertText(const xqTextPosnBase& position, const xqString& text)
{
    if (!text.isEmpty())
        replaceText(position, 0, text, true);
}

void xqTextStream::insertChar(const xqTextPosnBase& position, char32_t character)
{
    // Values above the last code point can't be encoded and become the replacement character
    // U+FFFD.
    insertText(position, xqString().appendCodePoint(character > 0x10FFFF ? 0xFFFD : character));
}

void xqTextStream::replaceText(
    const xqTextPosnBase& position, std::size_t count, const xqString& text, bool raw)
{
    // Must come before replaceSpan, which deletes before it inserts.
    if (text.containsChar('\n') && isSingleLine(*this))
        ThrowEngineError(TextError::holdsOneLine);
    const std::u32string characters = DecodeStreamText(text);
    replaceSpan(position, count, raw, true, [&](const auto& at) { placeText(at, characters); });
}

void xqTextStream::insertParagraph(const xqTextPosnBase& position)
{
    xqTextPosnBase at = position;
    // The mark closes an open block itself, so placeItems mustn't add another one for that
    // purpose.
    unsigned flags = TextInsert::setTyping | TextInsert::noBlockFixUp | splitFlagsOf(position);
    if (xqTextNestedStream* block = findOpenBlockBefore(position)) {
        // The mark goes to the end of the open block, and inPlace keeps it from being moved out by
        // normalising.
        at.attachAt(block, textEnd);
        flags |= TextInsert::inPlace;
    }
    insertNew(at, TextNotify::rebaseTyping, flags,
        [](const xqTextAttrRef& attr) { return new xqTextStrPara(attr); });
}

void xqTextStream::insertParagraphKeepTyping(const xqTextPosnBase& position)
{
    xqTextStream& whole = *TextEdit::outermost(position).getStream();
    // A copy is needed because insertParagraph sets typing attributes of its own. If there were
    // none before, there are none afterwards.
    auto kept = whole.typing_ ? std::make_unique<Typing>(*whole.typing_) : nullptr;
    insertParagraph(position);
    whole.typing_ = std::move(kept);
}

xqTextField* xqTextStream::insertField(const xqTextPosnBase& position, const xqTextField& field)
{
    // Made without attributes, so insertItem fills in those of the place.
    const auto item = makeRef<xqTextStrField>(field, nullptr);
    insertItem(position, item, 0, TextInsert::noUndo);
    return item->getField();
}

xqTextEmbed* xqTextStream::insertEmbed(const xqTextPosnBase& position, const xqTextEmbed& object)
{
    const auto item = makeRef<xqTextStrEmbed>(object, nullptr);
    // No flags, so an object that doesn't fit is taken out again and the caller gets the noRoom
    // error.
    insertItem(position, item, 0, 0);
    return item->getEmbed();
}

void xqTextStream::insertNullFrame(const xqTextPosnBase& position, xqTextFrame& frame)
{
    insertItem(position, new xqTextStrNullFrame(frame, nullptr), TextNotify::noDisplay,
        TextInsert::noUndo | TextInsert::inPlace);
}

void xqTextStream::insertItem(const xqTextPosnBase& position, xqRef<xqTextStrItem> item,
    unsigned notifyFlags, unsigned insertFlags)
{
    insertNew(position, notifyFlags, insertFlags, [&](const xqTextAttrRef& attr) {
        // Attributes that the item brings along win over those of the place.
        if (!item->getStoredAttr())
            item->setAttr(attr);
        return item;
    });
}

void xqTextStream::insertStream(const xqTextPosnBase& position, const xqTextStream& source,
    unsigned flags, std::size_t from, std::size_t to)
{
    replaceWithSpan(position, 0, true, source, from, to, flags);
}

void xqTextStream::insertNested(const xqTextPosnBase& position, const xqTextNestedStream& nested,
    bool noUndo, const xqTextAttr* attr)
{
    if (nested.isEmpty())
        return;
    if (isSingleLine(*this) && nested.containsLineFeed())
        ThrowEngineError(TextError::holdsOneLine);
    const xqRef style = nested.clone();
    // One that brings attributes of its own has its look already, and may depart from it.
    if (!attr)
        style->applySheetAttr(getStyleSheet(&nested), nullptr);
    // In a style that is the same it goes beside it, and is then joined with it.
    const unsigned flags = TextInsert::splitStyles | (noUndo ? TextInsert::noUndo : 0)
        | (nested.holdsParagraphs() ? TextInsert::inPlace : 0);
    // When the whole text is itself this very style, the contents are inserted rather than a
    // second copy of the style inside the first.
    if (!getParentStream()
        && CompareStyles(castStream<xqTextNestedStream>(this), &nested) == StyleRelation::same)
        return insertStream(position, *style, flags);
    insertNew(position, 0, flags, [&](const xqTextAttrRef& inForce) {
        return new xqTextStrNestedStream(style, TextEdit::merge(inForce.get(), attr, services_),
            TextEdit::merge(nullptr, attr, services_));
    });
}

void xqTextStream::insertMarkupAt(const xqTextPosnBase& position, xqMarkupIn& reader)
{
    xqTextPosn receiver = position;
    receiver.setAffinity(false);
    reader.attach(receiver, &services_);
    reader.parse();
}

void xqTextStream::deleteForward(
    const xqTextPosnBase& position, std::size_t count, unsigned notifyFlags, bool raw)
{
    std::size_t from = position.getIndex();
    // Callers may pass textEnd for everything up to the end; the span is cut to what is there.
    clampSpan(from, count);
    if (count == 0)
        return;
    // Kept as a position in the outermost stream, since a nested one may go away with its text.
    const xqTextPosnBase joint = TextEdit::outermost(*this, from);
    // Has to be read while the span is still there.
    const xqTextAttrRef typing = getAttrOfDeleted(xqTextPosnBase(this, from + count));
    bool joinsParagraphs = false;
    if (!raw) {
        // Marks in nested styles count too. With raw the search is left out, and the joined
        // paragraphs keep their formats.
        ForEachLeaf(*this, from, from + count, [&](const xqTextStrItem& item) {
            joinsParagraphs |= item.is(TextItemKind::paragraph);
        });
    }

    TextEdit::run(*this, [&] {
        TextEdit::remove(*this, from, from + count, notifyFlags);
        if (joinsParagraphs)
            unifyParagraph(joint);
        // Without the reset, setTypingAttr would merge into the old typing attributes instead of
        // those at the joint.
        joint.getStream()->typing_.reset();
        joint.getStream()->setTypingAttr(&joint, typing.get());
        TextEdit::updateTypingAttr(*this, TextNotify::rebaseTyping);

        xqTextPosnBase gap = joint;
        // Goes down to the innermost stream in which the gap lies between two items.
        while (gap.getOffset() > 0 && gap.enterNested(gap)) { }
        // Only a gap with something on both sides, and a nested style right before it, needs
        // normalising.
        if (xqTextPosnBase before; gap.getOffset() == 0 && gap.getIndex() > 0
            && gap.getIndex() < gap.getStream()->getCharCount() && gap.enterNested(before, true))
            static_cast<xqTextNestedStream*>(before.getStream())->normalizeAt(gap);
    });
}

void xqTextStream::deleteItem(const xqTextPosnBase& position)
{
    TextEdit::run(*this, [&] {
        ++busyCount_;
        // Lowers the count again even when the deletion throws, so the two changes stay in
        // balance.
        const AtEnd done([&] { --busyCount_; });
        deleteForward(position, 1, TextNotify::noDisplay, true);
    });
}

void xqTextStream::replaceWithStream(
    xqTextPosnBase& position, std::size_t count, const xqTextStream& source, bool raw)
{
    // Unless both the position and the start of the source are in list items, this is an ordinary
    // replacement.
    if (!FindListItemAt(position)
        || !FindListItemAt(xqTextPosnBase(const_cast<xqTextStream*>(&source))))
        return replaceWithSpan(position, count, raw, source, 0, textEnd, 0);
    // The first time is a trial, after which editors ask again.
    position.setAffinity(false);
    if (std::exchange(pastesIntoLists_, true))
        mergeListItems(source, position);
}

void xqTextStream::copySpanTo(xqTextStream& target, std::size_t from, std::size_t to) const
{
    // A count of textEnd from the start replaces all that the target holds.
    replaceWithSpan(xqTextPosnBase(&target), textEnd, false, *this, from, to, 0);
}

bool xqTextStream::mergeListItems(const xqTextStream& source, const xqTextPosnBase& position)
{
    // Asked up front for the whole source, so that a text known to be too long isn't begun.
    if (!canAddChars(source.getCountableChars()))
        return false;
    std::vector<xqString> texts;
    // Flattens the source into one string per list item, without its closing mark. Text outside
    // items gives strings of its own, and other nested streams, such as lists, are searched in
    // turn. The lambda gets itself as an argument because it can't call itself by name.
    const auto collect = [&](const auto& self, const xqTextStream& stream) -> void {
        for (const xqTextStrItem* item = &stream.getFirstItem(); item; item = item->getNextItem()) {
            const xqTextStream* nested = item->getNestedStream();
            if (item->is(TextItemKind::text))
                texts.push_back(
                    stream.getTextOf(item->getIndex(), item->getIndex() + item->getCount()));
            else if (nested && nested->isKindOf(xqStyleListItem::classId))
                texts.push_back(
                    nested->getTextOf(0, nested->getCharCount() - nested->endsWithParagraph()));
            else if (nested)
                self(self, *nested);
        }
    };
    collect(collect, source);

    // The loop relies on this position moving on behind each insertion; otherwise the texts would
    // come out in reverse order.
    xqTextPosn point = TextEdit::outermost(position);
    for (const xqString& text : texts) {
        point.insertText(text);
        try {
            point.insertParagraph();
        } catch (const xqExFull&) {
            // What has been inserted up to here stays in the text.
            return false;
        }
    }
    return true;
}

void xqTextStream::setTypingAttr(const xqTextPosnBase* position, const xqTextAttr* attr)
{
    xqTextStream& whole = *TextEdit::outermost(*this, 0).getStream();
    if (!position || !attr) {
        // An empty text keeps its typing attributes, as it has no characters from which to take
        // others.
        if (!whole.isEmpty())
            whole.typing_.reset();
        return;
    }
    // The new attributes are laid over the typing attributes in force, or over those of the text
    // if there are none, so successive calls add up.
    const xqTextAttr* typing = TextEdit::getTypingAttr(*position);
    const xqTextAttr* inForce = typing ? typing : position->getAttrAt(TextLookup::following);
    whole.typing_ = std::make_unique<Typing>(
        Typing{TextEdit::outermost(*position), TextEdit::merge(inForce, attr, services_)});
}

void xqTextStream::applyAttrAt(const xqTextPosnBase& position, const xqTextAttr& attr)
{
    // The span has no length, so this also works in an empty text, as replaceWithSpan needs.
    setTextAttr(position.getIndex(), position.getIndex(), attr);
}
