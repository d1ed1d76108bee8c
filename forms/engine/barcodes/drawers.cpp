/*
 * Turns the bars and spaces of a symbol into lines and a label while a cursor moves from left to
 * right. The constructors work out from the text flags how far bars reach and where the text goes;
 * callers then add bars and spaces, and print the text last, because some of its positions come
 * from the cursor or from marks set on the way. The same calls without an environment move the
 * cursor but draw nothing, which gives the size.
 */
#include "forms/engine/barcodes/drawers.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/text/display/draw/line_drawing.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"

#include <algorithm>

using Align = xqTextAttr::HorizontalAlign;

xqBcDraw1D::xqBcDraw1D(const xqBarcode& barcode, xqGfxEnv* env)
    : barcode_(barcode)
    , env_(env)
    , lineAttr_(barcode.getLineAttr())
{
}

xqGfxDriver& xqBcDraw1D::getDriver()
{
    // The drawing is made at first use, so a drawer that just measures makes none. env_ must not
    // be null here.
    if (!drawing_)
        drawing_.emplace(*env_);
    return drawing_->driver();
}

void xqBcDraw1D::drawBar(
    const xqMeasurement& width, const xqMeasurement& top, const xqMeasurement& bottom)
{
    // The line runs along the middle of the bar, so the cursor stops halfway: a bar 4 wide that
    // begins at 10 is a line at 12, and the cursor ends at 14.
    advance(width / 2);
    if (env_) {
        xqGfxDriver& driver = getDriver();
        lineAttr_.width = width;
        driver.setLineAttr(&lineAttr_);
        driver.drawLine({cursor_, top}, {cursor_, bottom});
    }
    // This stands outside the test for an environment, so that measuring finds the same height as
    // drawing.
    reachedBottom_ = std::max(reachedBottom_, bottom);
    advance(width / 2);
}

void xqBcDraw1D::drawLabel(
    std::u32string_view text, Align alignment, const xqMeasurePoint& origin, std::uint32_t flags)
{
    xqTextAttr changes;
    changes.setHorizontalAlign(alignment);
    // What makeLabel returns lives until the end of this statement, so it is still there while the
    // display is drawn.
    drawDisplayAt(barcode_.makeLabel(text, changes)->createDisplay(), origin, flags);
}

// Callers check for an environment first, as env_ is dereferenced here.
void xqBcDraw1D::drawDisplayAt(
    xqTextDisplay& display, const xqMeasurePoint& origin, std::uint32_t flags)
{
    xqGfxDriver& driver = getDriver();
    driver.pushOrigin(true, origin);
    const AtEnd pop([&] { driver.popOrigin(); });
    display.draw({.env = *env_, .whiteSpaceMode = flags});
}

// The bar spans are copied from totalHeight_ and from one another, which relies on the order in
// which the members are declared.
xqBcDrawWidth::xqBcDrawWidth(
    const xqBcVarWidth& barcode, xqGfxEnv* env, const xqMeasurement& totalWidth)
    : xqBcDraw1D(barcode, env)
    , barcode_(barcode)
    , totalHeight_(barcode.getBarHeight())
    , ordinaryBars_{{}, totalHeight_}
    , zoneBars_(ordinaryBars_)
{
    using enum xqBcTextFlags;
    // Without text both spans stay equal, so it makes no difference which of them addBar takes.
    if (barcode.getTextFlags() == none)
        return;
    textZone_.from = (totalWidth - barcode.getTextWidth()) / 2;
    textZone_.to = textZone_.from + barcode.getTextWidth();

    const xqMeasurement height = barcode.getBarHeight();
    const xqMeasurement text = barcode.getTextHeight();
    const xqMeasurement halfText = text / 2;
    const xqMeasurement spacedText = text + barcode.getSpaceWidth(0);
    // The lengths say by how much the bars over the text, and the others, are shortened.
    const auto placeBelow = [&](xqMeasurement zone, xqMeasurement others, xqMeasurement textRoom) {
        zoneBars_.to -= zone;
        ordinaryBars_.to -= others;
        // When the bars are shortened by more than the height of the text, the rest becomes a gap
        // above it. With bars 10 high and text 2 high, "below" ends the bars at 7 and starts the
        // text at 8, while "belowHalfEmbedded" ends the zone's bars at 9 and starts the text
        // there.
        textY_ = height - std::min(zone, text);
        totalHeight_ += textRoom;
    };
    const auto placeAbove = [&](xqMeasurement zone, xqMeasurement others) {
        // textY_ keeps its default here: the text stands at the top and the bars start further
        // down.
        zoneBars_.from = zone;
        ordinaryBars_.from = others;
        totalHeight_ += zone;
    };
    switch (barcode.getTextFlags()) {
    case belowEmbedded:
        placeBelow(text, {}, text);
        break;
    case belowHalfEmbedded:
        placeBelow(halfText, {}, text);
        break;
    case belowTight:
        placeBelow(text, text, text);
        break;
    case below:
        placeBelow(text + halfText, text + halfText, text + halfText);
        break;
    case aboveEmbedded:
        placeAbove(spacedText, {});
        break;
    case aboveHalfEmbedded:
        placeAbove(spacedText, halfText);
        break;
    case aboveTight:
        placeAbove(spacedText, spacedText);
        break;
    case above:
        placeAbove(text + halfText, text + halfText);
        break;
    case none:
        break;
    }
}

void xqBcDrawWidth::addBar(std::size_t widthClass)
{
    const xqMeasurement width = barcode_.getBarWidth(widthClass);
    // A bar that merely touches the zone counts as inside: with a zone from 30 to 60, a bar from
    // 28 to 30 is shortened too. This must be worked out before drawBar moves the cursor.
    const bool isInZone = getWidth() <= textZone_.to && getWidth() + width >= textZone_.from;
    const Span& span = isInZone ? zoneBars_ : ordinaryBars_;
    drawBar(width, span.from, span.to);
}

void xqBcDrawWidth::addElements(std::string_view widths)
{
    for (std::size_t i = 0; i < widths.size(); ++i) {
        if (i % 2 == 0)
            addBar(widths[i] - '1');
        else
            addSpace(widths[i] - '1');
    }
}

void xqBcDrawWidth::drawText(std::uint32_t flags)
{
    if (!printsText())
        return;
    std::u32string text = barcode_.getDisplayText();
    xqBarcode::removeControlChars(text);
    barcode_.stripControlSequences(text);
    // The middle is taken from the cursor, so the bars must be complete by now.
    drawLabel(text, Align::center, {getWidth() / 2, textY_}, flags);
}

xqBcDrawHeight::xqBcDrawHeight(
    const xqBcVarHeight& barcode, xqGfxEnv* env, std::optional<xqMeasurement> totalWidth)
    : xqBcDraw1D(barcode, env)
    , barcode_(barcode)
    , totalWidth_(totalWidth)
    , bottomLine_(barcode.getMaxBarHeight())
    , totalHeight_(bottomLine_)
{
    const xqMeasurement gap = Millimetres(2);
    if (barcode.getTextFlags() == xqBcTextFlags::below) {
        textY_ = bottomLine_ + gap;
        totalHeight_ = textY_ + barcode.getTextHeight();
    } else if (barcode.getTextFlags() == xqBcTextFlags::above) {
        // Text above pushes the bottom line down, and with it the bars, which are measured up from
        // that line. Bars of 5 mm and text of 3 mm put the line at 10 mm; with the text below, it
        // stays at 5 mm and the text starts at 7 mm.
        bottomLine_ += barcode.getTextHeight() + gap;
        totalHeight_ = bottomLine_;
    }
}

xqMeasurement xqBcDrawHeight::getCentreLine() const
{
    return bottomLine_ - barcode_.getMaxBarHeight() / 2;
}

void xqBcDrawHeight::addBar(std::size_t kind)
{
    addBarAt(bottomLine_ - barcode_.getBarHeight(kind), bottomLine_);
}

void xqBcDrawHeight::addBarAt(const xqMeasurement& top, const xqMeasurement& bottom)
{
    drawBar(barcode_.getBarWidth(), top, bottom);
}

void xqBcDrawHeight::addFourStateBar(FourState kind)
{
    const xqMeasurement height = barcode_.getBarHeight(kind);
    const xqMeasurement halfTracker = barcode_.getBarHeight(tracker) / 2;
    // The four kinds share the tracker's stretch around the centre line. With a tracker of 1 and
    // an ascender of 3, the ascender reaches from 2.5 above the centre to 0.5 below it, and a
    // descender of 3 is its mirror image.
    const xqMeasurement top = getCentreLine()
        - (kind == ascender         ? height - halfTracker
                : kind == descender ? halfTracker
                                    : height / 2);
    addBarAt(top, top + height);
}

xqMeasurePoint xqBcDrawHeight::getTextOrigin() const
{
    return {totalWidth_ ? (*totalWidth_ - barcode_.getTextWidth()) / 2 : xqMeasurement{}, textY_};
}

void xqBcDrawHeight::drawText(std::uint32_t flags)
{
    if (printsText())
        drawLabel(barcode_.getDisplayText(), Align::justify, getTextOrigin(), flags);
}

void xqBcDrawHeight::drawDisplay(std::uint32_t flags)
{
    if (printsText())
        drawDisplayAt(barcode_.getDisplay(), getTextOrigin(), flags);
}

xqBcDrawEanUpc::xqBcDrawEanUpc(
    const xqBcVarWidth& barcode, xqGfxEnv* env, const xqMeasurement& totalWidth)
    : xqBcDraw1D(barcode, env)
    , rightEdge(totalWidth)
    , barcode_(barcode)
    , shortBarBottom_(barcode.getBarHeight() - barcode.getTextHeight())
{
}

xqMeasurement xqBcDrawEanUpc::getHeight() const
{
    // The base class knows the lowest bar end only once the bars are added, so the height is to be
    // asked for after them.
    return xqBcDraw1D::getHeight() + shortBarBottom_ / 10;
}

void xqBcDrawEanUpc::addElements(First first, std::string_view widths, Length length)
{
    const xqMeasurement bottom
        = length == Length::guard ? barcode_.getBarHeight() : shortBarBottom_;
    bool isBar = first == First::bar;
    for (const char modules : widths) {
        // exchange hands back the current kind and flips it for the next element, so "111" from a
        // bar gives bar, space, bar.
        if (std::exchange(isBar, !isBar))
            drawBar(barcode_.getBarWidth(modules - '1'), {}, bottom);
        else
            advance(barcode_.getSpaceWidth(modules - '1'));
    }
}

void xqBcDrawEanUpc::drawTextRange(std::size_t first, std::size_t end, const xqMeasurement& x,
    Align alignment, std::uint32_t flags)
{
    const std::u32string_view text = barcode_.getDisplayText();
    // A start beyond the text would make substr throw; an end beyond it is just cut off, so short
    // texts print what they have.
    if (isDrawing() && first < text.size())
        drawLabel(text.substr(first, end - first), alignment, {x, shortBarBottom_}, flags);
}

// Needs the four marks: each group is centred between the first and second, or the third and
// fourth.
void xqBcDrawEanUpc::drawHalves(std::size_t first, std::size_t digits, std::uint32_t flags)
{
    const std::size_t middle = first + digits;
    drawTextRange(first, middle, (marks_[0] + marks_[1]) / 2, Align::center, flags);
    drawTextRange(middle, middle + digits, (marks_[2] + marks_[3]) / 2, Align::center, flags);
}

void xqBcDrawWidthEan::drawText(std::uint32_t flags)
{
    drawTextRange(0, 1, {}, Align::left, flags);
    drawHalves(1, 6, flags);
}

void xqBcDrawWidthUpc::drawText(std::uint32_t flags)
{
    drawTextRange(0, 1, {}, Align::left, flags);
    drawHalves(1, 5, flags);
    // The last of twelve digits ends at the total width, in the right margin.
    drawTextRange(11, 12, rightEdge, Align::right, flags);
}
