/*
 * Makes, wraps, places and draws the text of a field or draw beside its caption. `prepare` reads
 * the caption, and `place` has placeParts measure both and set the box's size and rectangles. The
 * text is made when first needed; it may be dropped once another box makes its own, and ensureText
 * then makes it again without changing the geometry. After a cut, the pieces share one display,
 * and piece_ stands in for measuring and resizing.
 */
#include "forms/xfa/layout/box/content_box.h"

#include "forms/engine/base/unicode.h"
#include "forms/engine/locale/picture.h"
#include "forms/engine/markup/xhtml_in.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/room_for_lines.h"
#include "forms/xfa/layout/box/text_look.h"
#include "forms/xfa/layout/box/text_resolver.h"
#include "forms/xfa/layout/environment/layout_env.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

// Stands for no maximum. It is tested by its sign, so nothing may be subtracted from it, which is
// why maximumOf returns it before doing any sums.
constexpr xqMeasurement unbounded(MeasureUnit::inch, -1);
constexpr std::int32_t mostOpenItems = 20; // others are scrolled into view

XFAExDataImpl* asRichText(XFANodeImpl* content)
{
    auto* exData = castObject<XFAExDataImpl>(content);
    return exData && exData->getText(XFATag::contentType).compareNoCase("text/html"_xq) == 0
        ? exData
        : nullptr;
}

// A draw wraps whatever its content is; a field does so just in a text edit that allows several
// lines.
bool isMultiLine(XFANodeImpl& formNode, XFANodeImpl* widget)
{
    if (formNode.getTag() == XFATag::draw)
        return true;
    return GetXFATag(widget) == XFATag::textEdit && widget->getFlag(XFATag::multiLine);
}

// How many lines a list needs for its items beside those of its value.
std::int64_t countFurtherItems(XFANodeImpl& formNode, const xqTextRange& value)
{
    auto* const field = castObject<XFAFieldImpl>(&formNode);
    if (!field || !IsXFAListBox(PeekXFAWidget(formNode)))
        return 0;
    const xqString text = value.getText();
    // With 30 items and a value of two lines, 20 are to be open, and 20 - 1 - 1 leaves 18 more. An
    // empty value counts as one line, so 5 items leave 4.
    return std::max<std::int64_t>(0,
        std::min(field->getItemCount(), mostOpenItems) - std::ranges::count(text.view(), '\n') - 1);
}

// Of the longest item of a list or drop-down; 0 for all else.
xqMeasurement measureItems(XFANodeImpl& formNode, const xqTextRegion& region)
{
    XFANodeImpl* const widget = PeekXFAWidget(formNode);
    auto* const field = castObject<XFAFieldImpl>(&formNode);
    const auto items = field && GetXFATag(widget) == XFATag::choiceList
        ? field->getItemLists(XFAFieldImpl::Items::peek).display
        : nullptr;
    xqString longest = xqString::getEmpty();
    // Longest by its number of characters, so that one text is measured rather than each item.
    // With equal lengths the first stays.
    for (XFANodeImpl* item = items ? items->getFirstChild() : nullptr; item;
         item = item->getNextSibling())
        if (const xqString text = GetXFANodeText(*item); text.length() > longest.length())
            longest = text;
    if (longest.isEmpty())
        return {};
    // Measured in a region of its own, so that the box's text and limits stay as they are.
    xqTextRegion scratch;
    PrepareMeasureRegion(scratch, region);
    return MeasureTextWidth(scratch, longest);
}

char32_t getMask(XFANodeImpl& passwordEdit)
{
    const std::u32string mask = UTF8ToUCS4(passwordEdit.getText(XFATag::passwordChar).view());
    // Just the first character of the attribute counts; without one, an asterisk hides the text.
    return mask.empty() || mask[0] == 0 ? U'*' : mask[0];
}

xqString getShownText(XFANodeImpl& formNode, XFANodeImpl* content)
{
    // This comes before the test for a field, so an exData value is not formatted by the field. A
    // draw's rich text gives nothing here, because makeText fills the display from its markup.
    if (auto* exData = castObject<XFAExDataImpl>(content))
        return asRichText(exData) && formNode.getTag() == XFATag::draw ? xqString()
                                                                       : exData->getValueText();
    if (auto* field = castObject<XFAFieldImpl>(&formNode))
        return field->getFormattedValue();
    auto* value = castObject<XFAContentImpl>(content);
    return value && !value->isNull() ? value->getValue() : xqString();
}

// Numbers line up at the point that their picture has given them.
void applyRadix(XFANodeImpl& formNode, const xqString& text, xqTextAttr& look)
{
    XFANodeImpl* node = PeekXFAPath(&formNode, {XFATag::format, XFATag::picture});
    const xqString picture = node ? PeekXFAText(node) : xqString();
    if (picture.isEmpty() || !xqPicture::isNum(picture))
        return;
    // The locale has to be set first, as it can change which character the look takes for the
    // decimal point.
    if (const auto locale = xqPicture::getClauseLocale(picture, "num"_xq);
        locale && !locale->isEmpty())
        look.setLocale(*locale);
    // Searched as whole characters, so that the place is not a count of bytes. In 1234.50 the
    // point is at 4. A text without one gets no RadixChar.
    const std::u32string letters = UTF8ToUCS4(text.view());
    if (const std::size_t place = letters.find(look.getDecimalChar()); place != letters.npos)
        look.setEnum(xqTextAttr::RadixChar, static_cast<std::uint32_t>(place));
}

}

XFABoxModelContentImpl::~XFABoxModelContentImpl() = default;

// Drops the text without the conditions of dropText, and clears the flags that would keep a later
// one from being dropped.
void XFABoxModelContentImpl::resetLayout()
{
    positions_.reset();
    display_ = nullptr;
    piece_.reset();
    isTextKept_ = hasResolvedReferences_ = hasPageBreak_ = false;
    XFABoxModelCaptionableImpl::resetLayout();
}

void XFABoxModelContentImpl::prepare()
{
    if (!hasRenderedContent())
        readCaption();
    // What is wrong with a rich text, or breaks the page in it, is to be known at once.
    if (hasText() && asRichText(PeekXFAValueContent(*getFormNode())))
        makeText();
}

// A field keeps a text even when its content is rendered by other means; a draw does not.
bool XFABoxModelContentImpl::hasText() const
{
    return getFormNode() && (!hasRenderedContent() || getFormNode()->getTag() == XFATag::field);
}

// Builds display_ from the current value: first the look, then the markup over the plain text,
// then an inline caption in front, and last the positions, which so span all of it. It does not
// place anything; callers do that.
void XFABoxModelContentImpl::makeText()
{
    XFANodeImpl& formNode = *getFormNode();
    const bool isField = formNode.getTag() == XFATag::field;
    XFANodeImpl* content = PeekXFAValueContent(formNode);
    XFANodeImpl* widget = PeekXFAWidget(formNode);
    const bool hasLines = isMultiLine(formNode, widget);
    const xqString text = getShownText(formNode, content);
    // Reading the markup below can lead to other boxes making their texts, and these drop the text
    // of the box before them. This second reference makes dropText leave ours alone meanwhile.
    const auto display = makeRef<XFAOMRADisplayImpl>(env_, text); // held while others are made
    display_ = display;
    xqTextRegion& region = display_->getRegion();
    region.setNoWrap(!hasLines);
    region.setHiddenTextOmitted(GetXFATag(widget) != XFATag::choiceList); // lists are scrolled
    if (const std::int32_t cells = CountXFACells(formNode))
        region.setLineCharCount(static_cast<std::size_t>(cells));

    xqTextAttr look
        = ReadXFATextLook(formNode, env_, formNode.resolveLocaleName(), widthRange_.isGrowable);
    // A growing height gives no room to which an automatic font size could be fitted, so it is
    // replaced before anything is measured.
    if (isHeightGrowable())
        ReplaceAutomaticSize(look);
    if (isField)
        applyRadix(formNode, text, look);
    ApplyXFATabs(formNode.peekElement(XFATag::para), look);
    if (isField && GetXFATag(widget) == XFATag::passwordEdit) {
        look.setFlag(xqTextAttr::MaskChars, true);
        look.setEnum(xqTextAttr::MaskChar, getMask(*widget));
    }
    XFAExDataImpl* rich = asRichText(content);
    if (!rich && hasLines && GetXFATag(widget) != XFATag::choiceList
        && formNode.hasCompatibilityFlag(XFACompatibilityFlag::legacyPositioning)
        && formNode.hasCompatibilityFlag(XFACompatibilityFlag::legacyLeadingSpacing)
        && look.getFontInstance()) {
        // The lines of older forms are as high as the font's own box.
        const TpxBox box = look.getFontInstance().getFontBox();
        // A font box from -0.3 to 0.9 gives the factor 1.2, so a size of 10 points gets lines of
        // 12 points.
        look.setMeasure(xqTextAttr::LineHeight,
            ScaleMeasurement(look.getSize(), std::abs(double(box.y1) - box.y0)));
    }
    xqTextRange range = display_->getRange();
    range.setTextAttr(look);

    // A rich value without markup keeps the text that getShownText gave.
    const xqString markup = rich ? rich->getValueText({.asXML = true}) : xqString();
    if (!markup.isEmpty()) {
        std::optional<XFALayoutTextResolver::Reading> reading;
        if (env_.textResolver)
            reading.emplace(*env_.textResolver, formNode);
        // An error in the markup is reported with the node's SOM expression, so that the message
        // tells which object is at fault.
        try {
            xqMarkupXHTMLIn reader(markup, nullptr, &look, env_.textResolver);
            reader.setStyleSheet(&env_.getTextContext().getStyleSheet());
            range.replaceWithMarkup(reader);
        } catch (const xqExFull& error) {
            ThrowXFAError(XFAError::cannotShowRichText,
                {formNode.getSOMExpression().view(), error.getMessageText().view()});
        }
        // dropText leaves such a text in place, so its references are not resolved again for each
        // use.
        hasResolvedReferences_ = reading && reading->hasResolved();
    }
    // Done after the markup, which replaces the whole range and would wipe the caption out.
    if (caption_ && caption_->placement == XFAPlacement::inline_) {
        xqTextRange start(&region, 0, 0);
        start.replaceWithStream(caption_->display->getRegion());
    }
    showAll();
    // The environment remembers one recent box. The one before it loses its text here unless its
    // region, display or positions were handed out, so a form of many cells does not hold a text
    // for each. The cast relies on content boxes being the ones passed to swapRecentBox.
    const xqRef<xqObjImpl> other = env_.swapRecentBox(this);
    if (auto* const box = static_cast<XFABoxModelContentImpl*>(other.get()); box && box != this)
        if (!box->isTextKept_)
            box->dropText();
}

void XFABoxModelContentImpl::showAll()
{
    const xqTextRange range = display_->getRange();
    positions_ = std::make_unique<Positions>(Positions{range.getStart(), range.getEnd()});
}

// Gives the size that the text wants within the limits. `fit` then decides how much of it counts,
// and ignores it along an axis that cannot grow.
auto XFABoxModelContentImpl::measureContent(const TextLimits& limits) -> TextSize
{
    if (piece_)
        return {piece_->getWidth(), piece_->getHeight()};
    // With both axes fixed, `fit` takes the limits and not this size, so the text need not be made
    // yet.
    if (!display_ && !widthRange_.isGrowable && !heightRange_.isGrowable)
        return {}; // nobody needs it
    if (!display_)
        makeText();
    SetXFATextLimits(display_->getRegion(), limits.minWidth, limits.maxWidth, limits.minHeight,
        limits.maxHeight);
    const xqMeasureRect text = display_->getDisplay().getTextRect(false);
    xqMeasurement height = text.getHeight();
    if (heightRange_.isGrowable && env_.getFontService())
        if (const auto items = countFurtherItems(*getFormNode(), display_->getRange()); items > 0)
            height += GetXFALinePitch(*getFormNode(), *env_.getFontService()) * items;
    // The right edge, not the width, so that an indent before the text counts too.
    xqMeasurement width = std::max(text.x1(), display_->getRegion().getNeededWidth());
    if (widthRange_.isGrowable)
        if (const xqMeasurement items = measureItems(*getFormNode(), display_->getRegion());
            items > xqMeasurement()) // and the button, which is about as wide as a line is high
            width = std::max(width, items) + text.getHeight();
    return {width, height};
}

// Can be called again at any time after `prepare`. Rendered content keeps the rectangle it has,
// and just its text is wrapped to that.
void XFABoxModelContentImpl::place()
{
    if (!hasText())
        return;
    if (hasRenderedContent()) {
        if (!display_)
            return;
        const xqMeasurement width = contentRect_.getWidth(), height = contentRect_.getHeight();
        SetXFATextLimits(display_->getRegion(), width, width, height, height);
        return;
    }
    // Margins scaled by an earlier call are put back first; otherwise the next scale would be
    // applied on top of the last one. A piece keeps those it has.
    if (hasGivenMargins_ && !piece_) {
        restoreSettings();
        hasGivenMargins_ = false;
    }
    placeParts();
    if (!heightRange_.isGrowable && !piece_)
        makeRoomForLines();
}

// Scales the widget's margin when the lines of a box of fixed height need another one. It uses
// height_ and captionRect_, so placeParts must have run before.
void XFABoxModelContentImpl::makeRoomForLines()
{
    const xqMeasurement around = settings().widgetMargin.getHeight();
    if (around <= xqMeasurement() || !env_.getFontService())
        return;
    // Leaves the height for text and widget margin together. A box 30 high with margins of 2 and a
    // caption of 10 above has 18; a caption at the side takes none of it.
    xqMeasurement height = height_ - settings().margin.getHeight();
    if (hasCaption_
        && (caption_->placement == XFAPlacement::top
            || caption_->placement == XFAPlacement::bottom))
        height -= captionRect_.getHeight() + settings().captionMargin.getHeight();
    const double scale = GetXFAInsetScale(*getFormNode(), height.toUnits(MeasureUnit::point),
        around.toUnits(MeasureUnit::point), *env_.getFontService());
    if (scale == 1)
        return;
    scaleWidgetMargin(scale);
    hasGivenMargins_ = true;
    // The rectangles still rest on the old margin, so all is placed once more.
    placeParts();
}

// Works from the outside in: the caption is measured first, its band is taken off the room, and
// the content gets what is left. Then both are made equally wide or high, the box's size is summed
// up, and the rectangles are set. In a range that cannot grow, `maximum` holds the given size.
void XFABoxModelContentImpl::placeParts()
{
    const XFAInsets& margin = settings().margin;
    const XFAInsets& around = settings().widgetMargin;
    const XFAInsets& beside = settings().captionMargin;
    const xqMeasurement none;
    const auto maximumOf = [](const XFASizeRange& range, const xqMeasurement& less) {
        if (range.isGrowable && range.isUnbounded)
            return unbounded;
        return std::max(xqMeasurement(), range.maximum - less);
    };

    // The caption's size, and the band that it takes of the box.
    TextSize caption, band;
    // Without a caption this value matches none of the four sides, so that no band is added below.
    const XFAPlacement placement = hasCaption_ ? caption_->placement : XFAPlacement::inline_;
    const bool isStacked = placement == XFAPlacement::top || placement == XFAPlacement::bottom;
    if (hasCaption_) {
        const xqMeasurement acrossLess = margin.getWidth() + beside.getWidth();
        const xqMeasurement downLess = margin.getHeight() + beside.getHeight();
        TextLimits limits{widthRange_.minimum - acrossLess, maximumOf(widthRange_, acrossLess),
            heightRange_.minimum - downLess, maximumOf(heightRange_, downLess)};
        // The reserve includes the caption's own margin: 40 with margins of 6 leaves 34 for the
        // text, and the band comes to 40 again.
        if (caption_->reserve && isStacked)
            limits.minHeight = limits.maxHeight
                = std::max(none, *caption_->reserve - beside.getHeight());
        if (caption_->reserve && !isStacked)
            limits.minWidth = limits.maxWidth
                = std::max(none, *caption_->reserve - beside.getWidth());
        // Along the side that the caption shares with the content, the box's minimum is not the
        // caption's to fill, so it may be as small as its text.
        if (!caption_->reserve)
            (isStacked ? limits.minHeight : limits.minWidth) = none;
        caption = measureCaption(limits);
        if (isStacked) {
            if (caption_->reserve)
                caption.height = limits.maxHeight;
            if (!widthRange_.isGrowable)
                caption.width = limits.maxWidth;
            band.height = caption.height + beside.getHeight();
        } else {
            if (caption_->reserve)
                caption.width = limits.maxWidth;
            // A piece keeps the height it was cut to.
            if (!heightRange_.isGrowable && !caption_->piece)
                caption.height = limits.maxHeight;
            band.width = caption.width + beside.getWidth();
        }
    }

    const xqMeasurement acrossLess = margin.getWidth() + around.getWidth() + band.width;
    const xqMeasurement downLess = margin.getHeight() + around.getHeight() + band.height;
    const TextLimits limits{std::max(none, widthRange_.minimum - acrossLess),
        maximumOf(widthRange_, acrossLess), std::max(none, heightRange_.minimum - downLess),
        maximumOf(heightRange_, downLess)};
    TextSize content = measureContent(limits);
    // A length of 50 with a minimum of 20 and a maximum of 40 gives 40, and without a maximum 50.
    // Should the minimum exceed the maximum, the maximum wins.
    const auto fit = [](const xqMeasurement& length, bool isGrowable, const xqMeasurement& minimum,
                         const xqMeasurement& maximum) {
        if (!isGrowable)
            return maximum;
        const xqMeasurement least = std::max(length, minimum);
        return maximum.getValue() < 0 ? least : std::min(least, maximum);
    };
    content.width = fit(content.width, widthRange_.isGrowable, limits.minWidth, limits.maxWidth);
    content.height
        = fit(content.height, heightRange_.isGrowable, limits.minHeight, limits.maxHeight);

    // The narrower one of the two becomes as wide, or as high, as the other.
    if (hasCaption_ && isStacked) {
        // A content of 60 with margins of 4 and a caption of 70 with margins of 2 need 64 and 72.
        // Both get 72, so the content becomes 68 wide and the caption stays at 70.
        const xqMeasurement width
            = std::max(content.width + around.getWidth(), caption.width + beside.getWidth());
        content.width = width - around.getWidth();
        caption.width = width - beside.getWidth();
    } else if (hasCaption_) {
        // With a cut caption, the content's piece alone sets the height, and the caption's
        // rectangle follows it.
        const xqMeasurement height = caption_->piece
            ? content.height + around.getHeight()
            : std::max(content.height + around.getHeight(), caption.height + beside.getHeight());
        content.height = height - around.getHeight();
        caption.height = height - beside.getHeight();
    }
    width_ = margin.getWidth() + around.getWidth() + content.width + band.width;
    height_ = margin.getHeight() + around.getHeight() + content.height + band.height;
    // Margins can be larger than a fixed box. With a width of 10 and margins of 12 the content is
    // 0 wide and the sum 12, yet the box stays at 10.
    if (!widthRange_.isGrowable)
        width_ = widthRange_.maximum;
    if (!heightRange_.isGrowable)
        height_ = heightRange_.maximum;

    const auto rect = [](const xqMeasurement& x, const xqMeasurement& y, const TextSize& size) {
        return xqMeasureRect(x, y, x + size.width, y + size.height);
    };
    // A caption at the right or below leaves the content where it would be without one.
    const xqMeasurement contentX
        = margin.left + around.left + (placement == XFAPlacement::left ? band.width : none);
    const xqMeasurement contentY
        = margin.top + around.top + (placement == XFAPlacement::top ? band.height : none);
    contentRect_ = rect(contentX, contentY, content);
    captionRect_ = {};
    if (hasCaption_) {
        const xqMeasurement x = margin.left + beside.left
            + (placement == XFAPlacement::right ? around.getWidth() + content.width : none);
        const xqMeasurement y = margin.top + beside.top
            + (placement == XFAPlacement::bottom ? around.getHeight() + content.height : none);
        captionRect_ = rect(x, y, caption);
        fitCaptionToRect();
    }
    // Lines are aligned within the final size, which is known just now. A piece must not do this,
    // as it would wrap the text of the other pieces again.
    if (display_ && !piece_)
        display_->getRegion().setFixedSize(content.width, content.height);
    if (!piece_) // all pieces share one text
        hasPageBreak_ = display_ && display_->getDisplay().collectPageBreaks(nullptr);
}

// With `full`, undoes a cut: the pieces are forgotten, settings and sizes are read anew, and the
// positions span the whole texts again before placing. Otherwise it places the box again if an
// axis can grow and it is not rotated.
void XFABoxModelContentImpl::relayoutGrowable(bool full)
{
    if (full) {
        piece_.reset();
        if (caption_)
            caption_->piece.reset();
        // An earlier cut may have changed this flag, so it is derived again from the placement.
        hasCaption_ = caption_ ? caption_->placement != XFAPlacement::inline_ : hasCaption_;
        restoreSettings();
        readSizeAttributes();
        if (display_)
            showAll();
        if (caption_ && caption_->display) {
            const xqTextRange range = caption_->display->getRange();
            caption_->start = range.getStart();
            caption_->end = range.getEnd();
        }
        place();
    } else if (!isRotated() && (widthRange_.isGrowable || heightRange_.isGrowable)) {
        place();
    }
}

void XFABoxModelContentImpl::ensureText()
{
    if (display_ || !hasText())
        return;
    // The value may be another one by now. Others still count on the size.
    const auto before = std::tuple(width_, height_, contentRect_, captionRect_);
    makeText();
    place();
    std::tie(width_, height_, contentRect_, captionRect_) = before;
}

// Keeps a text that is shared by pieces, held by someone else, or costly or unsafe to make again.
// The geometry stays, so ensureText can bring the text back into the same room.
void XFABoxModelContentImpl::dropText()
{
    if (isSplitPiece() || !display_ || display_->getReferenceCount() > 1 || hasResolvedReferences_
        || hasPageBreak_)
        return;
    positions_.reset();
    display_ = nullptr;
    isTextKept_ = false;
}

// The caller gets a bare pointer, so the text is marked as kept and the next box to make its text
// will not drop it. The same holds for getTextDisplay and getTextPositions.
xqTextRegion* XFABoxModelContentImpl::getTextRegion()
{
    ensureText();
    isTextKept_ = true;
    return display_ ? &display_->getRegion() : nullptr;
}

xqTextDisplay* XFABoxModelContentImpl::getTextDisplay()
{
    ensureText();
    isTextKept_ = true;
    return display_ ? &display_->getDisplay() : nullptr;
}

auto XFABoxModelContentImpl::getTextPositions() -> const Positions*
{
    ensureText();
    isTextKept_ = true;
    return positions_.get();
}

// Does not mark the text as kept, so the pointer may be gone once another box makes its text. Use
// it at once.
auto XFABoxModelContentImpl::peekTextPositions() -> const Positions*
{
    ensureText();
    return positions_.get();
}

xqString XFABoxModelContentImpl::getContentText(const char* format) const
{
    // A dropped text is made again even for a const caller; the size and the rectangles do not
    // change by it.
    const_cast<XFABoxModelContentImpl*>(this)->ensureText();
    return positions_ ? ExportTextRange(format, positions_->start, positions_->end) : xqString();
}

bool XFABoxModelContentImpl::drawContent(const XFATextDrawing& drawing)
{
    ensureText();
    // Holds the display while it is drawn, so that dropText cannot free it should another box make
    // its text meanwhile.
    const xqRef<XFAOMRADisplayImpl> held = display_;
    if (piece_ && positions_ && positions_->start.isAt(positions_->end))
        return true; // the text has ended further up
    return !held || DrawXFAText(env_, drawing, *held, piece_, getContentRect(), getRotation());
}

bool XFABoxModelContentImpl::isContentOverflowing() const
{
    const_cast<XFABoxModelContentImpl*>(this)->ensureText();
    // A piece was cut to its place, and the display would give the size of the whole text, so it
    // is not compared.
    if (!display_ || piece_)
        return false;
    const xqMeasureRect text = display_->getDisplay().getTextRect(false);
    return isTextOverflowing(getContentRect(), {text.getWidth(), text.getHeight()});
}

std::int32_t XFABoxModelContentImpl::getDisplayMarker() const
{
    // The caption's marker comes first; a value of 0 there lets the content's own count.
    if (const std::int32_t marker = XFABoxModelCaptionableImpl::getDisplayMarker())
        return marker;
    return display_ ? static_cast<std::int32_t>(display_->getDisplay().optionWord) : 0;
}

bool XFABoxModelContentImpl::hasPageBreak() const
{
    return hasPageBreak_;
}

std::vector<xqMeasurement> XFABoxModelContentImpl::getPageBreaks()
{
    std::vector<xqMeasurement> breaks;
    if (hasPageBreak_) {
        ensureText();
        // display_ is there, because hasPageBreak_ is set from an existing display and dropText
        // leaves such a text alone.
        display_->getDisplay().collectPageBreaks(&breaks);
    }
    return breaks;
}
