/*
 * Gives lists and their items levels, indents, numbers and markers, worked out from their place in
 * the stream when asked for. For a line of text, addOwnItems sets the margins from getListAttr,
 * and feedContent of an item puts the marker before the content. Numbers are counted forward from
 * the last counted item and kept up to `countedEnd_`; a change to a list has to lower that mark,
 * as refreshList, notifyChange and noteItemChange do. Outline numbers climb from a list to its
 * parent item, level by level.
 */
#include "forms/engine/text/styles/lists.h"

#include "forms/engine/markup/list_numbers.h"
#include "forms/engine/text/display/line/line_builder.h"
#include "forms/engine/text/display/line/points.h"
#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/styles/embed.h"
#include "forms/engine/text/styles/holders.h"

#include <cstdint>
#include <vector>

namespace {

constexpr xqMeasurement levelIndent{MeasureUnit::inch, 36000};
constexpr xqMeasurement narrowHang{MeasureUnit::inch, 12000};
constexpr xqMeasurement markerGap{MeasureUnit::inch, 6000};

// The search begins at the parent, so a list never finds itself and a stream without a parent has
// nothing around it.
template <class Style> Style* enclosing(const xqTextStream& stream)
{
    xqTextStream* const parent = stream.getParentStream();
    return parent ? castStream<Style>(parent->findAncestor(Style::classId)) : nullptr;
}

xqTextPosnBase positionIn(const xqTextStream& stream, std::size_t index)
{
    return xqTextPosnBase(const_cast<xqTextStream*>(&stream), index);
}

xqTextAttr::MeasureId leadingMargin(bool rightToLeft)
{
    return rightToLeft ? xqTextAttr::MarginRight : xqTextAttr::MarginLeft;
}

// The format that the marker of an item in that list is made by; never `byKind`.
ListFormat markerFormatOf(const xqStyleList* list)
{
    if (!list)
        return ListFormat::disc;
    if (list->getFormat() != ListFormat::byKind)
        return list->getFormat();
    if (list->isOrdered())
        return ListFormat::decimal;
    const std::size_t level = list->getLevel();
    return level == 1 ? ListFormat::disc : level == 2 ? ListFormat::circle : ListFormat::square;
}

bool isBullet(ListFormat format)
{
    // Relies on circle, disc and square standing next to each other in ListFormat.
    return format >= ListFormat::circle && format <= ListFormat::square;
}

std::uint32_t numberStyleOf(ListFormat format)
{
    // Indexed by the value of ListFormat, one entry for each in the order of the enum, so a format
    // that is added or moved there needs the same change here. Values past the end get 4.
    constexpr std::uint8_t styles[] = {4, 4, 4, 0, 3, 4, 5, 6, 4, 4, 4, 9, 10, 11, 12, 13, 14, 15,
        16, 17, 18, 1, 7, 19, 22, 21, 24, 25, 26, 27, 28, 2, 8, 20, 23};
    const auto index = static_cast<std::size_t>(format);
    return index < std::size(styles) ? styles[index] : 4;
}

bool startsAtOne(ListFormat format)
{
    using enum ListFormat;
    // These ways of writing have no zero or negative numbers, so getNumberOf raises anything lower
    // to 1.
    return format == georgian || format == lowerAlpha || format == lowerRoman
        || format == upperAlpha || format == upperRoman;
}

// How far the marker of an item hangs out of content that starts at that margin.
xqMeasurement hangAt(const xqMeasurement& margin)
{
    return margin < narrowHang ? narrowHang : levelIndent;
}

// The item that a list belongs to: the one that holds it, or the last before it in the outer list.
const xqStyleListItem* parentItemOf(const xqStyleList& list)
{
    // A list inside an item belongs to that item. One that stands directly in another list belongs
    // to the nearest item before it: behind items 1 and 2 that is item 2. With no item before it
    // there is no parent.
    const auto* outer = enclosing<xqStyleListBase>(list);
    if (!outer || outer->isKindOf(xqStyleListItem::classId))
        return static_cast<const xqStyleListItem*>(outer);
    std::size_t index = positionIn(list, 0).indexInAncestor(outer);
    for (const xqTextStrItem* item = &outer->findItem(index); item;
         item = item->getPreviousItem()) {
        if (const auto* found = castStream<xqStyleListItem>(item->getHeldStream()))
            return found;
    }
    return nullptr;
}

}

xqStyleListBase::xqStyleListBase(StyleKind kind, xqStyleSheet* sheet)
    : xqStyleBlock(kind, sheet)
{
}

xqStyleListBase::xqStyleListBase(const xqStyleListBase& source, std::size_t from, std::size_t to)
    : xqStyleBlock(source, from, to)
    , numberingMode_(source.numberingMode_)
{
}

// A link in an item stays in it, and an item in an item becomes the next one.
StyleRelation xqStyleListBase::compareStyle(const xqTextNestedStream& other) const
{
    if (other.isKindOf(xqStyleInline::classId))
        return StyleRelation::outside;
    if (isKindOf(xqStyleListItem::classId) && other.isKindOf(xqStyleListItem::classId))
        return StyleRelation::apart;
    return xqStyleBlock::compareStyle(other);
}

void xqStyleListBase::setNumberingMode(NumberingMode mode)
{
    if (std::exchange(numberingMode_, mode) != mode)
        refreshList();
}

std::size_t xqStyleListBase::getShownStart() const
{
    // Answers 0 or 1, as at most one leading paragraph mark is skipped. "¶ab" starts at 1. A mark
    // with a list style right behind it is kept, giving 0, so the mark still gets a line of its
    // own. The same holds when the first item further on begins with a mark.
    if (getCharCount() < 2 || !getFirstItem().is(TextItemKind::paragraph))
        return 0;
    for (const xqTextStrItem* item = getFirstItem().getNextItem(); item;
         item = item->getNextItem()) {
        const auto* inner = castStream<xqStyleListBase>(item->getHeldStream());
        if (inner && item->getIndex() == 1)
            return 0;
        if (inner && inner->isKindOf(xqStyleListItem::classId))
            return inner->getFirstItem().is(TextItemKind::paragraph) ? 0 : 1;
    }
    return 1;
}

xqRef<xqTextAttr> xqStyleListBase::makeMarginAttr(
    const xqMeasurement& indent, bool rightToLeft) const
{
    const xqTextAttr::MeasureId side = leadingMargin(rightToLeft);
    // The margin of the first character is added to the indent and so shifts the whole content: an
    // indent of 36000 and a margin of 9000 give 45000.
    const xqTextAttr& first = positionIn(*this, 0).getAttrAtOrDefault(TextLookup::following);
    const auto attr = makeRef<xqTextAttr>();
    attr->setServices(getServices());
    attr->setMeasure(side,
        first.hasMeasure(side) ? indent + first.resolveMeasure(first.getMeasure(side)) : indent);
    return attr;
}

bool xqStyleListBase::addOwnItems(
    const xqTextPosnBase& from, const xqTextPosnBase& to, xqTextDispLineBuilder& builder)
{
    // In a field is behind the start, even when the field is the first element.
    const std::size_t index = from.getStream() == this ? from.getIndex() : textEnd;
    // The override is in force just while the content is fed. Putting the outer one back lets a
    // nested list end without its margins leaking into the text behind it.
    const xqTextAttrRef outer
        = builder.setOverrideAttr(getListAttr(index, builder.isRightToLeft()).get());
    const bool goesOn = feedContent(from, to, builder);
    builder.setOverrideAttr(outer.get());
    return goesOn;
}

bool xqStyleListBase::feedContent(
    const xqTextPosnBase& from, const xqTextPosnBase& to, xqTextDispLineBuilder& builder)
{
    const bool isAtStart = from.isAt(xqTextPosnBase(this));
    return xqTextStream::addOwnItems(
        isAtStart ? xqTextPosnBase(this, getShownStart()) : from, to, builder);
}

std::size_t xqStyleListBase::findOwnHardBreak(const xqTextPosnBase& from, xqTextPosnBase& out)
{
    return xqTextStream::findOwnHardBreak(
        from.getIndex() == 0 ? xqTextPosnBase(this, getShownStart()) : from, out);
}

void xqStyleListBase::normalizeAt(const xqTextPosnBase& position)
{
    // Content that does not end with a paragraph mark has lost the end of its last paragraph,
    // which is then fetched from behind the position. If "ab" is followed by "cd¶ef¶", "cd¶" moves
    // in and the content becomes "abcd¶".
    if (isEmpty() || endsWithParagraph())
        return;
    // Goes down through list styles that touch the place, on the side before or behind it, and
    // stops at other streams. So text moves from the innermost item on one side to the innermost
    // on the other.
    const auto innermostListStyle = [](xqTextPosnBase place, bool before) {
        for (xqTextPosnBase inner;
             place.enterNested(inner, before) && inner.getStream()->isKindOf(classId);)
            place = inner;
        return place;
    };
    const xqTextPosnBase end = innermostListStyle(position, true);
    const xqTextPosnBase rest = innermostListStyle(position, false);

    // The rest of its last paragraph, up to the mark or to a block.
    std::size_t restEnd = rest.getIndex();
    for (const xqTextStrItem* item = rest.getItem(); item; item = item->getNextItem()) {
        if (item->getNestedStream() && item->getNestedStream()->holdsParagraphs())
            break;
        restEnd += item->getCount();
        if (item->is(TextItemKind::paragraph))
            break;
    }
    // A block stands right behind the position, or nothing does, so there is nothing to fetch.
    if (restEnd == rest.getIndex())
        return;
    TextEdit::run(*position.getStream(), [&] {
        TextEdit::move(*position.getStream(), *rest.getStream(), rest.getIndex(), restEnd,
            *end.getStream(), end.getIndex());
    });
}

xqStyleList::xqStyleList(StyleKind kind, xqStyleSheet* sheet, ListFormat format)
    : xqStyleListBase(kind, sheet)
    , format_(format)
{
}

// `countedEnd_` is not copied: it begins at 0, and the copy counts its own items anew.
xqStyleList::xqStyleList(const xqStyleList& source, std::size_t from, std::size_t to)
    : xqStyleListBase(source, from, to)
    , format_(source.format_)
    , start_(source.start_)
{
}

void xqStyleList::setFormat(ListFormat format)
{
    if (std::exchange(format_, format) != format)
        refreshList();
}

void xqStyleList::setStart(std::int32_t start)
{
    if (std::exchange(start_, start) != start)
        refreshList();
}

void xqStyleList::refreshList(const xqStyleListItem* fromItem)
{
    // Numbers depend on the items before them, so everything from the item to the end of the list
    // is reported. The mark is lowered first, so that a number asked for in answer to the report
    // is counted anew.
    const std::size_t from = fromItem ? positionIn(*fromItem, 0).indexInAncestor(this) : 0;
    countedEnd_ = std::min(countedEnd_, from);
    TextEdit::reportChange(*this, from, getCharCount());
}

void xqStyleList::notifyChange(unsigned flags, bool isInsert, std::size_t index, std::size_t count)
{
    countedEnd_ = std::min(countedEnd_, index);
    xqStyleListBase::notifyChange(flags, isInsert, index, count);
    // Its first character has a say in the indent of all its items.
    if (index == 0 && !(flags & TextNotify::noDisplay))
        refreshList();
}

void xqStyleList::noteItemChange(const xqTextStrItem& item)
{
    // With nothing counted there is no mark to lower, and the index need not be looked up.
    if (countedEnd_ > 0)
        countedEnd_ = std::min(countedEnd_, item.getIndex());
}

std::size_t xqStyleList::getLevel() const
{
    // Only lists count, not the items between them: a list in an item of an outermost list has
    // level 2 and, by getIndent, an indent of 72000.
    const auto* outer = enclosing<xqStyleList>(*this);
    return outer ? outer->getLevel() + 1 : 1;
}

xqMeasurement xqStyleList::getIndent() const
{
    return levelIndent * static_cast<std::int64_t>(getLevel());
}

std::int32_t xqStyleList::getNumberOf(const xqStyleListItem& item) const
{
    // An item that is not a direct child of this list takes no part in the counting and gets its
    // explicit number or the start.
    if (item.getParentStream() != this)
        return item.explicitNumber_.value_or(start_);

    // Back to the last one that has its number, and on from there.
    std::vector<const xqStyleListItem*> uncounted;
    // Kept in 64 bits, so that the number after INT32_MAX does not overflow before it is capped
    // below.
    std::int64_t next = start_;
    for (const xqTextStrItem* held = item.getHolder(); held; held = held->getPreviousItem()) {
        const auto* other = castStream<xqStyleListItem>(held->getHeldStream());
        if (other && held->getIndex() < countedEnd_) {
            next = other->countedNumber_ + std::int64_t{1};
            break;
        }
        if (other)
            uncounted.push_back(other);
    }
    for (; !uncounted.empty(); uncounted.pop_back(), ++next) {
        const xqStyleListItem& other = *uncounted.back();
        // An explicit number wins and the count goes on from it. With start 1 and a second item
        // set to 5, three items get 1, 5 and 6. In a Roman list that starts at 0, the first two
        // get 1 and 2.
        next = other.explicitNumber_.value_or(
            static_cast<std::int32_t>(std::min<std::int64_t>(next, INT32_MAX)));
        next = other.countedNumber_
            = static_cast<std::int32_t>(startsAtOne(format_) && next < 1 ? 1 : next);
    }
    // The mark moves to the end of this item, where the next one starts and is still uncounted.
    // Asking for an earlier item must not pull it back, hence the maximum.
    countedEnd_ = std::max(countedEnd_, item.getHolder()->getIndex() + item.getCharCount());
    return item.countedNumber_;
}

bool xqStyleList::hasFormat() const
{
    return GetEffectiveFormat(this) != ListFormat::byKind;
}

xqTextAttrRef xqStyleList::getListAttr(std::size_t, bool rightToLeft) const
{
    return makeMarginAttr(getIndent(), rightToLeft);
}

xqStyleListItem::xqStyleListItem(xqStyleSheet* sheet)
    : xqStyleListBase(StyleKind::listItem, sheet)
{
}

xqStyleListItem::xqStyleListItem(const xqStyleListItem& source, std::size_t from, std::size_t to)
    : xqStyleListBase(source, from, to)
    , explicitNumber_(source.explicitNumber_)
{
}

xqRef<xqTextNestedStream> xqStyleListItem::cloneRange(std::size_t from, std::size_t to) const
{
    return new xqStyleListItem(*this, from, to);
}

bool xqStyleListItem::equalsStyle(const xqTextNestedStream& other) const
{
    // An item that has its closing paragraph mark equals no other, however alike they look; one
    // that still lacks the mark equals any item.
    return other.isKindOf(classId) && !endsWithParagraph();
}

xqStyleList* xqStyleListItem::getList() const
{
    return enclosing<xqStyleList>(*this);
}

void xqStyleListItem::setExplicitNumber(std::int32_t number)
{
    if (std::exchange(explicitNumber_, number) != number)
        refreshItem();
}

void xqStyleListItem::clearExplicitNumber()
{
    if (std::exchange(explicitNumber_, std::nullopt))
        refreshItem();
}

void xqStyleListItem::refreshItem()
{
    if (xqStyleList* list = getList())
        list->refreshList(this);
    else
        TextEdit::reportChange(*this, 0, getCharCount());
}

xqString xqStyleListItem::getNumberText() const
{
    const xqStyleList* list = getList();
    // Without a list the format is disc, so the default case can count on having a list.
    switch (const ListFormat format = markerFormatOf(list)) {
    case ListFormat::none:
        return xqString::getEmpty();
    case ListFormat::circle:
        return "o"_xq;
    // In the Symbol font, which getMarkerAttr sets for a disc, this code shows as a round bullet.
    case ListFormat::disc:
        return "\u00B7"_xq;
    case ListFormat::square:
        return "\u25A0"_xq;
    default:
        return FormatListNumber(list->getNumberOf(*this), numberStyleOf(format));
    }
}

xqString xqStyleListItem::getMarkerText() const
{
    const xqStyleList* list = getList();
    if (const ListFormat format = markerFormatOf(list);
        isBullet(format) || format == ListFormat::none)
        return getNumberText();
    const bool isOutline
        = list->isOrdered() && (IsOutlineNumbering(*this) || IsOutlineNumbering(*list));
    // The separator stands between levels and the last full stop is added here: item 3 in a list
    // under item 2 gives "2.3" and then "2.3.".
    return ConcatStrings(isOutline ? OutlineNumber(*this, "."_xq) : getNumberText(), ".");
}

xqTextAttrRef xqStyleListItem::getListAttr(std::size_t index, bool rightToLeft) const
{
    const xqStyleList* list = getList();
    // Behind the start of the item there is no marker to make room for, so the plain margin of the
    // list applies.
    if (index > getShownStart())
        return list ? list->getListAttr(index, rightToLeft) : nullptr;
    const xqRef attr = makeMarginAttr(list ? list->getIndent() : xqMeasurement(), rightToLeft);
    const xqMeasurement margin = attr->getMeasure(leadingMargin(rightToLeft)).length;
    // The margin goes back by the hang and the negative indent makes up for it. At level 1 a
    // margin of 36000 becomes 0 with an indent of -36000; at level 2, 72000 becomes 36000 with the
    // same indent.
    attr->setMeasure(
        leadingMargin(rightToLeft), std::max(margin - hangAt(margin), xqMeasurement()));
    attr->setMeasure(xqTextAttr::TextIndent, -hangAt(margin));
    return attr;
}

xqTextAttrRef xqStyleListItem::getMarkerAttr(const xqTextAttr* first) const
{
    const xqStyleList* list = getList();
    const xqTextStrItem* holder = list && list->getParentStream() ? list->getHolder() : getHolder();
    const xqTextAttr* around = holder ? holder->getStoredAttr() : nullptr;
    if (!first)
        return around;
    const auto attr
        = makeRef<xqTextAttr>(around ? TextEdit::levelOf(*around, false, *this) : *first);
    attr->applyChanges(*first);

    const ListFormat format = markerFormatOf(list);
    // Set after the changes of the first character, so that the font of the text does not replace
    // the one the bullet needs. A square keeps the font of the text.
    if (format == ListFormat::disc || format == ListFormat::circle) {
        // The encoding is that of the font that was found for the text.
        attr->setFont({.typeface = format == ListFormat::disc ? "Symbol"_xq : "Courier"_xq,
            .encoding = "none"_xq});
    }
    return attr;
}

bool xqStyleListItem::feedContent(
    const xqTextPosnBase& from, const xqTextPosnBase& to, xqTextDispLineBuilder& builder)
{
    const std::size_t shownStart = getShownStart();
    // Only a line that begins at the start of the item gets a marker; later lines go straight to
    // the content.
    if (from.getStream() != this || from.getIndex() > shownStart)
        return xqStyleListBase::feedContent(from, to, builder);

    const xqStyleList* list = getList();
    const bool rightToLeft = builder.isRightToLeft();
    const xqMeasurement margin
        = makeMarginAttr(list ? list->getIndent() : xqMeasurement(), rightToLeft)
              ->getMeasure(leadingMargin(rightToLeft))
              .length;
    // The marker ends 6000 before the content. For a margin of 72000 that is 66000, but with
    // narrowListMarker it is measured from the hang of 36000 and comes to 30000.
    const xqMeasurement markerEnd
        = (getLegacy().has(xqTextLegacy::narrowListMarker) ? hangAt(margin) : margin) - markerGap;
    const xqTextAttr* first = xqTextPosnBase(this, shownStart).getAttrAt(TextLookup::following);

    builder.setAttr(getMarkerAttr(first).get());
    builder.setObjectMark(true);
    // The first tab makes the marker end at `markerEnd`, so longer numbers grow away from the
    // content; the second, behind the marker, lets the content start at the margin.
    builder.addTab(
        *makeRef<xqTextDispAlign>(MeasurementToPoints(markerEnd), xqTextDispAlign::Mode::endAt),
        shownStart == 0 ? &from : nullptr);
    for (const char32_t character : DecodeStreamText(getMarkerText()))
        builder.addChar(character);
    builder.addTab(
        *makeRef<xqTextDispAlign>(MeasurementToPoints(margin), xqTextDispAlign::Mode::startAt));
    builder.setObjectMark(false);
    builder.setAttr(first);
    return xqStyleListBase::feedContent(from, to, builder);
}

std::size_t xqStyleListItem::findOwnHardBreak(const xqTextPosnBase& from, xqTextPosnBase& out)
{
    // The two tabs that feedContent puts around the marker. They and each code point of the marker
    // count as places in the line, so "2.3." adds 6; a change to what is fed there has to be
    // matched here.
    constexpr std::size_t fillerCount = 2;
    const std::size_t marker
        = from.getIndex() == 0 ? getMarkerText().countCodePoints() + fillerCount : 0;
    return marker + xqStyleListBase::findOwnHardBreak(from, out);
}

ListFormat GetEffectiveFormat(const xqTextStream* stream, bool forMarker)
{
    const auto* list = castStream<xqStyleList>(stream);
    if (!list)
        return forMarker ? ListFormat::none : ListFormat::numbers;
    if (list->getFormat() != ListFormat::byKind)
        return list->getFormat();
    // An unordered list without a format of its own answers `numbers`, not a bullet. The bullet
    // that is drawn comes from markerFormatOf, which also looks at the level.
    return list->isOrdered()                          ? ListFormat::decimal
        : list->getKind() == StyleKind::unorderedList ? ListFormat::numbers
                                                      : ListFormat::byKind;
}

bool IsOutlineNumbering(const xqStyleListBase& style)
{
    // A mode of its own decides; otherwise the nearest item or list around that has one does. If
    // none has, numbering is not outline.
    if (style.getNumberingMode() != xqStyleListBase::NumberingMode::inherited)
        return style.getNumberingMode() == xqStyleListBase::NumberingMode::outline;
    const auto* outer = enclosing<xqStyleListBase>(style);
    return outer && IsOutlineNumbering(*outer);
}

xqString OutlineNumber(const xqStyleListItem& item, const xqString& separator)
{
    const xqStyleList* list = item.getList();
    if (!list || !list->isOrdered())
        return xqString::getEmpty();
    // The climb stops where outline numbering does not apply. A parent in a bullet list gives an
    // empty string and no separator, so item 3 under a bullet is just "3".
    const xqStyleListItem* parent
        = IsOutlineNumbering(item) || IsOutlineNumbering(*list) ? parentItemOf(*list) : nullptr;
    xqString number = parent ? OutlineNumber(*parent, separator) : xqString();
    if (!number.isEmpty())
        number.append(separator);
    return number.append(item.getNumberText());
}
