/*
 * Lays text out with one text handler and writes it as page content through the graphics driver.
 * Nearly every operation first fills the handler with a box, a style and a text while layout is
 * suspended, and then measures, fits, cuts or draws what the handler holds. Drawing ends by taking
 * the content from the driver, while the resources gather there until they are taken separately.
 * Handler, digit zero and vertical adjustment are shared by all calls, so each operation has to
 * set or clear what it depends on.
 */
#include "forms/fields/textedit/services/layout_context.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/document/font_services.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/fields/textedit/text/spans.h"
#include "forms/fields/textedit/text_edit.h"

// The handler is given the addresses of the environment and the attribute pool, so both must stay
// declared before it in the class.
PLTSLayoutContext::PLTSLayoutContext(
    CosDoc document, bool xfaDocument, bool collectGlyphRuns, bool growingText)
    : environment_(GetFontServiceForCosDoc(document, xfaDocument), nullptr)
    , handler_(&getFontService(), &environment_, &attributePool_, growingText)
    , isXFADocument_(xfaDocument)
{
    attributePool_.setEnv(&environment_);
    handler_.getStream().setContext(GetDocumentTextContext(getFontService().getDocument()));
    handler_.setRegionSize({}, {});
    handler_.getStream().setHiddenTextOmitted(true);
    driver().setCollectGlyphRuns(collectGlyphRuns);
}

void PLTSLayoutContext::applyStyle(const TextEditAttrs& style, bool keepFontStyle)
{
    // Only a zero other than the ASCII one is remembered, and a later style without one leaves it
    // in place. XFA documents and calls that keep the font style don't change it; rich text takes
    // its zero from the style directly.
    if (style.nativeZeroDigit != 0 && style.nativeZeroDigit != U'0' && !isXFADocument_
        && !keepFontStyle)
        digitZero_ = style.nativeZeroDigit;
    isBaselineMode_ = style.hasLineMetrics;
    // Cleared first, since an adjustment from the style before would otherwise shift text whose
    // style has no line metrics.
    driver().clearVerticalAdjust();
    if (isBaselineMode_) {
        if (!keepFontStyle)
            handler_.setLineSpacingFactor(style.fontHeight);
        driver().setVerticalAdjust(PeluGfxDriver::VerticalAdjust{style}, false);
    }
    handler_.applyStyle(style, keepFontStyle);
}

// 0 unless the style has asked for it.
xqMeasurement PLTSLayoutContext::baselineOffset(bool store)
{
    // Callers that only measure pass false; those about to draw pass true.
    return driver().computeVerticalOffset(handler_.getFirstFont(), store);
}

// Filling

void PLTSLayoutContext::fill(Fixed width, Fixed height, bool multiline, const TextEditAttrs* style,
    bool keepFontStyle, const std::function<void()>& setText)
{
    // Size, style and text all change below, and the text is laid out once for all of them in
    // resumeLayout.
    handler_.suspendLayout();
    try {
        handler_.setWidth(MeasurementFromFixed(width));
        handler_.setHeight(MeasurementFromFixed(height));
        handler_.setMultiline(multiline);
        if (style)
            applyStyle(*style, keepFontStyle);
        // Must follow the style, because fillPlain's callback reads the digit zero that applyStyle
        // may just have set.
        setText();
        if (multiline)
            handler_.applyThaiLocaleIfNeeded();
    } catch (...) {
        // A failure in any step leaves through here without resumeLayout, and the exception goes
        // on to the caller.
        handler_.getStream().suspendDisplay(false, true);
        throw;
    }
    handler_.resumeLayout();
}

void PLTSLayoutContext::fillPlain(HostText text, Fixed width, Fixed height, bool multiline,
    const TextEditAttrs* style, bool keepFontStyle, std::size_t mostCharacters)
{
    fill(width, height, multiline, style, keepFontStyle, [&] {
        xqString shown = XQStringFromText(text);
        // By default the limit is textEnd, which leaves the text whole; only measureText sets a
        // lower one.
        if (mostCharacters < shown.length())
            TruncateToChars(shown, mostCharacters);
        SubstituteDigits(shown, digitZero_);
        handler_.setPlainText(shown);
    });
}

void PLTSLayoutContext::fillRich(const FixedRect& rect, bool multiline, const TextEditAttrs& style,
    const std::function<void()>& setText)
{
    // Always keeps the font style, so neither the line spacing nor the stored digit zero changes.
    // The digits are replaced in the finished stream, after the callback has put the text there.
    fill(widthOf(rect), heightOf(rect), multiline, &style, true, [&] {
        setText();
        SubstituteStreamDigits(handler_.getStream(), style.nativeZeroDigit);
    });
}

// Measuring

void PLTSLayoutContext::measureText(
    HostText text, Fixed& width, Fixed& height, const TextEditAttrs& style, bool keepFontStyle)
{
    constexpr std::size_t longest = 100'000; // in any size to read, it is too wide for a Fixed
    // Width and height go in as the box and are overwritten with the result below.
    fillPlain(text, width, height, false, &style, keepFontStyle, longest);
    handler_.getStream().setHiddenTextOmitted(false); // but not in the text that stood there before
    // Restored even when the layout throws, because later calls on this context rely on hidden
    // text being left out.
    const AtEnd restore([&] { handler_.getStream().setHiddenTextOmitted(true); });
    handler_.createDisplay();
    const xqMeasureRect extent = handler_.getContentExtent(true);
    width = MeasurementToFixed(extent.getWidth());
    height = MeasurementToFixed(extent.getHeight() - baselineOffset(false));
}

FixedRect PLTSLayoutContext::getTextExtent(bool ink, bool italicAllowance)
{
    const xqMeasureRect extent = handler_.getContentExtent(ink);
    xqMeasurement right = extent.x1();
    // Text that overflows its comb counts its width twice: an extent from 2 to 50 points gives a
    // right edge of 98.
    if (handler_.overflowsComb())
        right += extent.getWidth();
    // A slanted last letter leans out of its advance width. A base font of 12 points adds 2.4,
    // judged by the base attributes and not by each run.
    if (const xqTextAttr& base = handler_.getBaseAttr(); italicAllowance && base.isItalic())
        right += ScaleMeasurement(base.getSize(), 0.2);
    return {MeasurementToFixed(extent.x0()),
        MeasurementToFixed(extent.y1() - baselineOffset(false)), MeasurementToFixed(right),
        MeasurementToFixed(extent.y0())};
}

Fixed PLTSLayoutContext::fitTextSize(HostText text, Fixed width, Fixed height, bool multiline,
    Fixed minimum, Fixed maximum, const TextEditAttrs* style)
{
    // Lays the text out in the given box first, because the box read back on the next line is the
    // one set here.
    fillPlain(text, width, height, multiline, style);
    xqMeasureRect box = handler_.getBox();
    if (multiline)
        box.setHeight(box.getHeight() + baselineOffset(false));
    return MeasurementToFixed(
        handler_.fitFontSize(box, MeasurementFromFixed(minimum), MeasurementFromFixed(maximum)));
}

// Drawing

bool PLTSLayoutContext::draw(const FixedRect& rect, bool assumesFont, bool wholeLinesOnly)
{
    // Builds the display from the handler's present content, so the text must have been filled in
    // before.
    xqTextDisplay& display = handler_.createDisplay();
    driver().setDeviceSize(handler_.getWidth(), handler_.getHeight());
    driver().setOrigin(MeasurementFromFixed(rect.left), MeasurementFromFixed(rect.top));
    if (assumedFont_ && assumesFont)
        driver().presetFont(assumedFont_->first, assumedFont_->second);
    try {
        return display.drawWith(environment_, handler_.getStream().getFrameRect(), nullptr, nullptr,
            xqTextDisplay::ContentMode::frame, wholeLinesOnly);
    } catch (...) {
        driver().takeContent(); // which would stand before the next
        throw;
    }
}

// Draws what the handler already holds, so a fill has to come first. The baseline offset is stored
// before drawing, and the content is taken at once so that the next drawing starts with none.
CAS::Text PLTSLayoutContext::drawLaidOutText(const FixedRect& rect, bool multiline)
{
    handler_.setMultiline(multiline);
    baselineOffset(true);
    draw(rect);
    return driver().takeContent();
}

CAS::Text PLTSLayoutContext::drawText(
    HostText text, const FixedRect& rect, bool multiline, const TextEditAttrs& style)
{
    fillPlain(text, widthOf(rect), heightOf(rect), multiline, &style);
    return drawLaidOutText(rect, multiline);
}

CAS::Text PLTSLayoutContext::drawXHTMLText(
    HostText text, const FixedRect& rect, bool multiline, const TextEditAttrs& style)
{
    fillRich(rect, multiline, style, [&] { handler_.setText(XQStringFromText(text)); });
    // Has to follow fillRich, which sets the height from the rectangle and would undo the
    // addition.
    handler_.setHeight(handler_.getHeight() + baselineOffset(false));
    return drawLaidOutText(rect, multiline);
}

CAS::Text PLTSLayoutContext::drawDisplay(
    xqTextDisplay& display, const xqMeasureRect& part, FixedPoint origin)
{
    // The display comes from elsewhere, so an adjustment left by this context's last style must
    // not move its lines.
    driver().clearVerticalAdjust();
    driver().setDeviceSize(part.getWidth(), part.getHeight());
    driver().setOrigin(MeasurementFromFixed(origin.x), MeasurementFromFixed(origin.y));
    display.drawWith(environment_, part);
    return driver().takeContent();
}

CAS::Text PLTSLayoutContext::drawRichValue(
    const CAgg& spans, const FixedRect& rect, bool multiline, const TextEditAttrs& style)
{
    fillRich(rect, multiline, style, [&] { handler_.setRichValue(spans); });
    // fillRich has just applied the style, and with line metrics that set an adjustment, which is
    // dropped again here.
    driver().clearVerticalAdjust();
    return drawLaidOutText(rect, multiline);
}

std::unique_ptr<TextStreamHolder> PLTSLayoutContext::newTextStream(
    const CAgg& spans, const TextEditAttrs& style)
{
    auto holder = std::make_unique<TextStreamHolder>();
    holder->style = style;
    holder->stream.setFontService(&getFontService());
    // Goes to the handler directly and not through this class's applyStyle, so baseline mode and
    // digit zero stay as they are. The handler's base attributes do change, and the new stream
    // gets them before its spans are added.
    handler_.applyStyle(style, true);
    xqTextRange(&holder->stream)
        .setTextAttr(xqTextAttr(handler_.getBaseAttr(), holder->stream.getServices()));
    FillStreamFromSpans(spans, holder->stream);
    return holder;
}

auto PLTSLayoutContext::flowText(const TextStreamHolder& holder, const FixedRect& rect,
    bool multiline, bool wholeLinesOnly, TextStreamHolder* rest) -> Flow
{
    fillRich(rect, multiline, holder.style, [&] { handler_.setContentFrom(holder.stream); });
    baselineOffset(true);
    const bool isAllDrawn = draw(rect, true, wholeLinesOnly);
    Flow flow{driver().takeContent()};
    // The handler took the text over in fillRich, so clearing `rest` loses nothing even when it is
    // the holder itself.
    if (rest)
        rest->stream.setText({});
    xqTextDisplay& display = *handler_.getDisplay();
    if (isAllDrawn) {
        flow.usedHeight
            = handler_.getStream().isEmpty() ? 0 : heightOf(getTextExtent(!multiline, false));
        return flow;
    }
    // Lines of 14.4 points in a box of 35: two fit and use 28.8, as a third would need 43.2. The
    // split then puts the third into `rest`; without `rest` it is dropped.
    const std::size_t fitting = display.countLinesAbove(handler_.getHeight(), false);
    flow.usedHeight = MeasurementToFixed(display.getLinesExtent(0, fitting));
    flow.allFitted = fitting >= display.getLineCount();
    if (!flow.allFitted && rest)
        display.splitAtLine(fitting, &rest->stream);
    return flow;
}

std::vector<std::pair<xqTextPosn, xqTextPosn>> PLTSLayoutContext::cutText(HostText text,
    bool isRich, Fixed width, const std::vector<Fixed>& heights, const TextEditAttrs& style)
{
    if (isRich)
        fillRich({0, 0, width, 0}, true, style, [&] { handler_.setText(XQStringFromText(text)); });
    else
        fillPlain(text, width, 0, true, &style);
    const xqTextDisplay& display = handler_.createDisplay();
    const xqMeasurement bottom = display.getTextRect(false).y1();
    constexpr xqMeasurement tolerance(MeasureUnit::point, 500);
    std::vector<std::pair<xqTextPosn, xqTextPosn>> parts;
    xqTextPosnBase start(&handler_.getStream());
    xqMeasurement top;
    for (std::size_t i = 0; i < heights.size(); ++i) {
        // The lower edge of this box, counted from the top of the whole text: `top` is where the
        // previous box left off. The tolerance keeps a line that is over by a trifle.
        const xqMeasurement room
            = top + MeasurementFromFixed(heights[i]) + baselineOffset(false) + tolerance;
        // Both start at the end of the text, which stands for the last box and for a text that
        // ends within this one.
        xqTextPosnBase next(&handler_.getStream(), textEnd), end = next;
        if (i + 1 < heights.size() && bottom > room) {
            bool isAfterMark = false;
            std::size_t line = 0;
            top = display.findLineAtOffset(room, next, isAfterMark, true, line);
            // When the cut falls behind a paragraph mark, the mark belongs to neither part. For
            // "one\rtwo" cut at index 4, the part ends at 3 and the next starts at 4. The
            // comparison keeps an empty part from ending before its start.
            end = next;
            if (isAfterMark && end.getIndex() > start.getIndex())
                end.prev();
        }
        parts.emplace_back(start, end);
        start = next;
    }
    return parts;
}

// Resources

void PLTSLayoutContext::endBatch()
{
    isInBatch_ = false;
    // The result isn't used here, so resources are to be taken before the batch ends.
    driver().endContent(true);
}

std::vector<ContentResource> PLTSLayoutContext::takeResources()
{
    // In a batch the fonts stay unfinished, so that later content can go on using them.
    return driver().endContent(!isInBatch_);
}
