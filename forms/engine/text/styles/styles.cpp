/*
 * Gives headings and links their look from a style sheet, tells how they nest, and finds links in
 * a stream. A sheet picks the attributes for a style; the style merges them into its own text when
 * applied and takes them out of a given span when removed. Styles reach their sheet through a
 * shared cell that the sheet clears on destruction, so they can outlive it. The link searches work
 * on indices of the stream they are given and go down into nested styles by recursion.
 */
#include "forms/engine/text/styles/styles.h"

#include "forms/engine/text/model/edit.h"
#include "forms/engine/text/styles/lists.h"

namespace {

xqRef<xqStyle> makeStyle(StyleKind kind, xqStyleSheet* sheet)
{
    switch (kind) {
    case StyleKind::anchor:
        return new xqStyleAnchor(sheet);
    case StyleKind::listItem:
        return new xqStyleListItem(sheet);
    case StyleKind::orderedList:
        return new xqStyleOrderedList(sheet);
    case StyleKind::unorderedList:
        return new xqStyleUnorderedList(sheet);
    // Kinds 1 to 9 are heading levels, so the value passes straight through as the level.
    default:
        return new xqStyleHeading(static_cast<std::uint32_t>(kind), sheet);
    }
}

bool matches(const xqStyleSheet::Rule& rule, const xqStyle& style)
{
    if (rule.kind != style.getKind())
        return false;
    const auto* anchor = castStream<xqStyleAnchor>(&style);
    // `subKind` matters for anchors alone. An anchor with a name but no target fails a rule of 0
    // and meets one of 1 or more.
    return !anchor || rule.subKind > 1
        || !(rule.subKind == 0 ? anchor->getHref() : anchor->getName()).isEmpty();
}

// The nearest anchor on that side of the index, also one inside other styles.
xqStyleAnchor* findAnchor(xqTextStream& stream, std::size_t index, bool forward)
{
    for (xqTextPosnBase position(&stream, index);;) {
        xqTextNestedStream* const nested
            = forward ? position.nextNestedStream() : position.prevNestedStream();
        if (!nested || nested->isKindOf(xqStyleAnchor::classId))
            return static_cast<xqStyleAnchor*>(nested);
        // Inside the nested stream the index counts from its start, and stops at 0 when the search
        // begins before it: index 5 becomes 2 in a stream that starts at 3, and 0 in one that
        // starts at 8.
        const std::size_t start = nested->getParentPosn()->getIndex();
        if (xqStyleAnchor* anchor = findAnchor(*nested, index - std::min(index, start), forward))
            return anchor;
    }
}

xqStyleAnchor* anchorAt(xqTextPosnBase position, bool before)
{
    // `position` is a copy, so the descent does not move the caller's.
    return position.descendInto(position, before, xqStyleAnchor::classId)
        ? static_cast<xqStyleAnchor*>(position.getStream())
        : nullptr;
}

}

xqStyleSheet::xqStyleSheet()
    : self_(std::make_shared<xqStyleSheet*>(this))
{
}

xqStyleSheet::~xqStyleSheet()
{
    *self_ = nullptr;
}

xqStyle* xqStyleSheet::getPredefinedStyle(StyleKind kind)
{
    // The kinds 0 to 12 match the 13 slots of `predefined_`. The enum is unsigned, so this turns
    // away `none` as well.
    if (kind > StyleKind::unorderedList)
        return nullptr;
    xqRef<xqStyle>& style = predefined_[static_cast<std::size_t>(kind)];
    if (!style)
        style = makeStyle(kind, this);
    return style.get();
}

xqStyle* xqStyleSheet::setPredefinedStyle(StyleKind kind, const xqStyle& style)
{
    if (kind > StyleKind::unorderedList)
        return nullptr;
    // The sheet keeps a copy, so later changes to `style` do not reach the model. It also lets go
    // of the former model, and a pointer obtained earlier must not be relied on after this.
    return (
        predefined_[static_cast<std::size_t>(kind)] = static_cast<xqStyle*>(style.clone().get()))
        .get();
}

const xqTextAttr* xqStyleSheet::getStyleAttr(const xqStyle& style)
{
    if (style.isNeutral())
        return nullptr;
    // The first rule that matches decides. If its `attr` is null, later rules are not tried, and
    // only an anchor with a target still gets a look, the built-in one.
    const auto rule
        = std::ranges::find_if(rules_, [&](const Rule& r) { return matches(r, style); });
    if (rule != rules_.end() && rule->attr)
        return rule->attr.get();
    if (!matches({StyleKind::anchor, 0}, style))
        return nullptr;
    // Made on first use and then shared by the links of this sheet that no rule gives a look.
    if (!linkAttr_) {
        const auto look = makeRef<xqTextAttr>();
        look->setColour({0, 0, 255, 255});
        look->setUnderline(TextLineCode::single);
        linkAttr_ = look;
    }
    return linkAttr_.get();
}

xqStyle::xqStyle(StyleKind kind, xqStyleSheet* sheet)
    : kind_(kind)
{
    setStyleSheet(sheet);
}

xqStyle::xqStyle(const xqStyle& source, std::size_t from, std::size_t to)
    : xqTextNestedStream(source, from, to)
    , kind_(source.kind_)
    , sheet_(source.sheet_)
{
}

xqString xqStyle::getTagName() const
{
    constexpr std::string_view tags[]
        = {"a", "h1", "h2", "h3", "h4", "h5", "h6", "h7", "h8", "h9", "li", "ol", "ul"};
    const auto index = static_cast<std::size_t>(kind_);
    // The table follows the order of `StyleKind`, so the kind is the index: 10 gives "li". `none`
    // lies far beyond the end and gives the empty name.
    return xqString::borrow(index < std::size(tags) ? tags[index] : "");
}

xqStyleSheet* xqStyle::getStyleSheet(const xqTextStream* fallback) const
{
    // The first test is for a style that was given no sheet, the second for one whose sheet is
    // gone. Both go on to the lookup of the base class.
    return sheet_ && *sheet_ ? *sheet_ : xqTextStream::getStyleSheet(fallback);
}

void xqStyle::applySheetAttr(xqStyleSheet* sheet, const xqTextAttr* base)
{
    const xqTextAttr* look = sheet ? sheet->getStyleAttr(*this) : nullptr;
    if (!look)
        return;
    TextEdit::run(*this, [&] {
        TextEdit::changeAttrs(*this, 0, getCharCount(), [&](const xqTextAttr* old) {
            // Text without attributes of its own starts from `base`, so the look is merged with
            // what the text had in effect.
            return TextEdit::merge(old ? old : base, look, getServices());
        });
    });
}

void xqStyle::removeSheetAttr(xqStyleSheet* sheet, const xqTextAttr* base, xqTextStream& stream,
    std::size_t from, std::size_t to) const
{
    const xqTextAttr* look = sheet ? sheet->getStyleAttr(*this) : nullptr;
    if (!look)
        return;
    // The base fills the gaps alone, so that what is bold in a link stays bold.
    const auto change = [&](const xqTextAttr* old) -> xqTextAttrRef {
        if (!old)
            return nullptr;
        // Works on a copy, since `old` may be shared with other text.
        const auto plain = makeRef<xqTextAttr>(*old);
        plain->subtract(*look);
        plain->adoptFontPartsFrom(look->hasFontParts() ? *plain : *old);
        if (base) {
            xqTextAttr without = *base;
            // The look is taken out of the base too, or filling the gaps could bring back what was
            // just removed. With a red base, a blue link turns red again.
            without.subtract(*look);
            plain->inheritFrom(without);
        }
        return plain;
    };
    TextEdit::run(stream, [&] { TextEdit::changeAttrs(stream, from, to, change); });
}

StyleRelation xqStyleInline::compareStyle(const xqTextNestedStream& other) const
{
    // Blocks answer `apart` for inline styles, so the pair gets the same verdict whichever of the
    // two is asked first.
    if (other.isKindOf(xqStyleBlock::classId))
        return StyleRelation::mustBeInside;
    return other.isKindOf(classId) ? StyleRelation::siblings : StyleRelation::noOpinion;
}

StyleRelation xqStyleBlock::compareStyle(const xqTextNestedStream& other) const
{
    if (other.isKindOf(xqStyleInline::classId))
        return StyleRelation::apart;
    return other.isKindOf(classId) ? StyleRelation::siblings : StyleRelation::noOpinion;
}

xqStyleHeading::xqStyleHeading(std::uint32_t level, xqStyleSheet* sheet)
    : xqStyleBlock(level >= 1 && level <= 9 ? StyleKind{level} : StyleKind::none, sheet)
{
}

xqStyleHeading::xqStyleHeading(const xqStyleHeading& source, std::size_t from, std::size_t to)
    : xqStyleBlock(source, from, to)
{
}

xqRef<xqTextNestedStream> xqStyleHeading::cloneRange(std::size_t from, std::size_t to) const
{
    return new xqStyleHeading(*this, from, to);
}

xqStyleAnchor::xqStyleAnchor(xqStyleSheet* sheet)
    : xqStyleInline(StyleKind::anchor, sheet)
{
}

xqStyleAnchor::xqStyleAnchor(const xqStyleAnchor& source, std::size_t from, std::size_t to)
    : xqStyleInline(source, from, to)
    , name_(source.name_)
    , href_(source.href_)
{
}

xqRef<xqTextNestedStream> xqStyleAnchor::cloneRange(std::size_t from, std::size_t to) const
{
    return new xqStyleAnchor(*this, from, to);
}

xqRef<xqTextNestedStream> xqStyleAnchor::cloneRangeNeutral(std::size_t from, std::size_t to) const
{
    // The copy keeps name and target, but the sheet gives it no look and it answers no events.
    return new xqStyleAnchorNeutral(*this, from, to);
}

StyleRelation xqStyleAnchor::compareStyle(const xqTextNestedStream& other) const
{
    if (!other.isKindOf(classId))
        return xqStyleInline::compareStyle(other);
    // Links do not nest: equal ones count as the same, and others must lie side by side.
    return equalsStyle(other) ? StyleRelation::same : StyleRelation::apart;
}

bool xqStyleAnchor::equalsStyle(const xqTextNestedStream& other) const
{
    const auto* anchor = castStream<xqStyleAnchor>(&other);
    return anchor && href_ == anchor->href_ && name_ == anchor->name_;
}

int xqStyleAnchor::queryEvent(const xqTextPosnBase&, int event)
{
    // An anchor that has only a name answers 0, as it has nowhere to lead.
    return (event == 1 || event == 2) && !href_.isEmpty() ? 2 : 0;
}

xqStyleAnchor* FindAnchorAtPoint(xqTextStream& stream, const xqMeasurePoint& point)
{
    xqTextPosnBase position(&stream);
    xqTextStream* hit = nullptr;
    if (!position.setFromPoint(point, &hit))
        return nullptr;
    // When the hit test names a stream, the link is sought upwards from there; otherwise downwards
    // from the position found.
    return hit ? castStream<xqStyleAnchor>(hit->findAncestor(xqStyleAnchor::classId))
               : anchorAt(position, false);
}

xqStyleAnchor* FindNextAnchor(xqTextStream& stream, const xqStyleAnchor* anchor)
{
    // The search starts behind the end of `anchor`, translated to an index of `stream` because the
    // anchor may lie inside other styles.
    return findAnchor(stream, GetAnchorRange(anchor).getEnd().indexInAncestor(&stream), true);
}

xqStyleAnchor* FindPreviousAnchor(xqTextStream& stream, const xqStyleAnchor* anchor)
{
    // Without an anchor the search runs back from the end of the stream.
    return findAnchor(stream,
        anchor ? GetAnchorRange(anchor).getStart().indexInAncestor(&stream) : textEnd, false);
}

bool StreamHasAnchor(xqTextStream& stream)
{
    return FindNextAnchor(stream);
}

xqTextRange GetAnchorRange(const xqStyleAnchor* anchor)
{
    const xqTextPosnBase* start = anchor ? anchor->getParentPosn() : nullptr;
    // An anchor that is not placed in a stream has no parent position and gives an empty range.
    if (!start)
        return {};
    return xqTextRange(
        start->getStream(), start->getIndex(), start->getIndex() + anchor->getCharCount());
}

bool IsRangeInAnchor(const xqTextRange& range, const xqStyleAnchor* anchor)
{
    if (!anchor || !range.getStream())
        return false;
    const xqTextPosnBase start = TextEdit::outermost(range.getStart());
    const xqTextPosnBase anchorStart = TextEdit::outermost(*anchor, 0);
    // This tests for overlap, so a range that lies partly outside the anchor counts too. An empty
    // range counts as one character: for an anchor over 1 to 3, a caret at 2 is in it and one at 3
    // is not.
    return start.getStream() == anchorStart.getStream()
        && start.getIndex() < anchorStart.getIndex() + anchor->getCharCount()
        && anchorStart.getIndex() < start.getIndex() + std::max<std::size_t>(range.getLength(), 1);
}

xqStyleAnchor* FindAnchorForRange(const xqTextRange& range)
{
    if (!range.getStream())
        return nullptr;
    const xqTextPosnBase start = TextEdit::outermost(range.getStart());
    // The search may return an anchor that starts beyond the range, which the test below then
    // rejects.
    xqStyleAnchor* const anchor = findAnchor(*start.getStream(), start.getIndex(), true);
    return IsRangeInAnchor(range, anchor) ? anchor : nullptr;
}
