/*
 * Holds one field's text in an engine stream and keeps box, modes, style and content in step with
 * it. New content, whether plain, rich or copied from a stream, runs through replaceContent, which
 * lifts the overflow check, swaps the text and then cuts it to the maximum length, so a limit has
 * to be set before the content. Sizes are kept in points and compared with what the display has
 * laid out. Without a display nothing can be measured and textFits answers true, so createDisplay
 * comes before any question about fitting. Regions and blocks share most paths, but regions ignore
 * the scroll switches.
 */
#include "forms/fields/textedit/text/text_handler.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"
#include "forms/fields/textedit/text/characters.h"
#include "forms/fields/textedit/text/spans.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

// The box, the modes and the content. Styles stand in handler_style.cpp, XHTML in xhtml.cpp and
// the fitting of sizes in size_fitting.cpp.

namespace {

// A negative length, which setRegionSize hands to the engine for a side without a limit.
constexpr xqMeasurement automatic{MeasureUnit::inch, -1};

xqMeasurement inPoints(xqMeasurement length)
{
    length.convertTo(MeasureUnit::point);
    return length;
}

char32_t zeroOrASCII(char32_t zero)
{
    return zero != 0 ? zero : U'0';
}

}

// The vertical range is that of the lines in both cases, so heights compare alike with and without
// ink.
xqMeasureRect GetDisplayExtent(const xqTextDisplay& display, bool ink)
{
    xqMeasureRect extent = display.getTextRect(false);
    if (ink) {
        const xqMeasureRect glyphs = display.getTextRect(true);
        extent.setHorizontalRange(glyphs.x0(), glyphs.x1());
    }
    return extent;
}

PeluTextHandler::PeluTextHandler(PeluFontService* fontService)
    : fontService_(fontService)
    , stream_(std::make_unique<xqTextBlock>())
{
    stream_->setNoWrap(true);
}

PeluTextHandler::PeluTextHandler(
    PeluFontService* fontService, xqGfxEnv* env, xqGfxAttrPool* attributePool, bool isRegion)
    : fontService_(fontService)
    , env_(env)
{
    // stream_ owns the region and region_ is a second pointer to the same object. It stays null
    // for a block, and the other methods choose their path by that.
    if (isRegion)
        stream_.reset(region_ = new xqTextRegion);
    else
        stream_ = std::make_unique<xqTextBlock>();
    // Matches isMultiline_, which starts as false; setMultiline returns early when the mode is
    // unchanged and would not set this.
    stream_->setNoWrap(true);
    stream_->setFontService(fontService);
    baseAttr_.setServices({attributePool, fontService});
}

PeluTextHandler::~PeluTextHandler() = default;

xqTextDisplay& PeluTextHandler::createDisplay(xqTextScroller* scroller)
{
    if (scroller) {
        stream_->displayOptionWord = 1; // or the end of a long right-to-left line is never seen
        stream_->setCutsLongLine(true);
    }
    xqTextDisplay& display = stream_->createDisplay(scroller, env_);
    // Links the handler in behind the display's connection, so that requests to redraw passed
    // along it reach invalidate and from there env_.
    display.getConnection().setNextConnection(this);
    return display;
}

xqFontInstance PeluTextHandler::getFirstFont() const
{
    // A position without an index stands at the start of the text. The attributes there may be
    // null, and so may their font.
    const xqTextAttr* attr = xqTextPosnBase(stream_.get()).getAttrAt();
    return attr ? attr->getFontInstance() : nullptr;
}

void PeluTextHandler::invalidate(const xqMeasureRect& rect, bool flag)
{
    invalidateTarget(env_, rect, flag);
}

void PeluTextHandler::invalidateTarget(xqGfxEnv* target, const xqMeasureRect& rect, bool flag)
{
    // The constructor for undrawn text leaves env_ null, and then requests to redraw are dropped.
    if (target)
        target->invalidateRect(rect, flag);
}

// The box

// To the engine a negative size is no limit at all.
void PeluTextHandler::setWidth(const xqMeasurement& width)
{
    width_ = inPoints(std::max(width, {}));
    region_ ? region_->setWidth(width_) : block().setWidth(width_);
}

void PeluTextHandler::setHeight(const xqMeasurement& height)
{
    height_ = inPoints(std::max(height, {}));
    region_ ? region_->setHeight(height_) : block().setHeight(height_);
}

void PeluTextHandler::setRegionSize(const xqMeasurement& width, const xqMeasurement& height)
{
    if (!region_)
        return;
    // Zero and negative sizes both become the automatic length. width_ and height_ stay as they
    // were, so getBox does not follow a size set here.
    region_->setWidth(width.getValue() > 0 ? width : automatic);
    region_->setHeight(height.getValue() > 0 ? height : automatic);
}

xqMeasurePoint PeluTextHandler::getRegionSize() const
{
    if (!region_)
        return {};
    // A side without a limit is negative in the engine and is given back as 0, the same number
    // that setRegionSize takes for it.
    return {std::max(region_->getMaxWidth(), {}), std::max(region_->getMaxHeight(), {})};
}

void PeluTextHandler::fixWidthToContent()
{
    // region_ is tested first, so a block never uses up the flag. The width is the larger of
    // glyphs and frame, so the region does not get narrower than its frame.
    if (region_ && !std::exchange(isWidthFixed_, true))
        region_->setWidth(
            std::max(getContentExtent(true).getWidth(), region_->getFrameRect().getWidth()));
}

xqMeasureRect PeluTextHandler::getContentExtent(bool ink) const
{
    return getDisplay() ? GetDisplayExtent(*getDisplay(), ink) : xqMeasureRect();
}

// Modes

void PeluTextHandler::setMultiline(bool on)
{
    if (std::exchange(isMultiline_, on) == on)
        return;
    stream_->setNoWrap(!on);
    // With a factor of 0 the line height is not this class's business and stays as the style set
    // it.
    if (lineSpacingFactor_ == 0)
        return;
    // With a factor of one and a half and a base size of 10 points, lines become 15 points high.
    // Back in single-line mode the base attributes' own line height returns.
    if (on && baseAttr_.hasSize())
        setLineHeight(lineHeightFor(baseAttr_.getSize()));
    else
        setLineHeight(baseAttr_.getMeasure(xqTextAttr::LineHeight));
}

xqMeasurement PeluTextHandler::lineHeightFor(const xqMeasurement& size) const
{
    // The factor is a fixed-point number; dividing by a double keeps its fraction, which an
    // integer division would lose.
    return inPoints(ScaleMeasurement(size, lineSpacingFactor_ / double{fixedOne}));
}

void PeluTextHandler::setLineHeight(const xqTextMeasure& height)
{
    xqTextAttr attr;
    attr.setMeasure(xqTextAttr::LineHeight, height);
    wholeText().setTextAttr(attr);
}

bool PeluTextHandler::isScrollable() const
{
    return region_ || !stream_->getOverflowCheck();
}

void PeluTextHandler::setScrollable(bool on)
{
    if (!region_)
        block().setOverflowCheck(!on);
}

void PeluTextHandler::enterTemporaryScroll()
{
    setScrollable(true);
    // Without this flag textFits would answer true at once, since the text now counts as
    // scrollable.
    isFitCheckForced_ = !region_;
}

void PeluTextHandler::leaveTemporaryScroll()
{
    // Turns the overflow check on without asking how it stood before, so this pairs with
    // enterTemporaryScroll on a text that does not scroll.
    setScrollable(false);
    isFitCheckForced_ = false;
}

bool PeluTextHandler::textFits()
{
    const xqTextDisplay* display = getDisplay();
    if (!display || (isScrollable() && !isFitCheckForced_))
        return true;
    // A single line of multi-line text fits however low the box is; from two lines on, the bottom
    // of the last one must lie within the height.
    if (isMultiline_)
        return display->getLineCount() < 2 || getContentExtent(false).y1() <= height_;
    if (stream_->getLineCharCount() > 0)
        return !overflowsComb();
    // A hard line break in single-line text makes a second line, so such a text does not fit even
    // when it is narrow.
    return display->getLineCount() == 1 && getContentExtent(true).getWidth() <= width_;
}

// Marks share the cells of their letters, so only wrapping tells.
bool PeluTextHandler::overflowsComb()
{
    const std::size_t cells = stream_->getLineCharCount();
    if (cells == 0 || stream_->getCharCount() <= cells || !getDisplay())
        return false;
    // More characters than cells may still fit: three letters and a combining mark fill three
    // cells. Wrapping is switched on for a moment, and a second line means that a cell was
    // missing. The answer is worked out before the guard restores the wrapping.
    stream_->setNoWrap(false);
    const AtEnd restore([this] { stream_->setNoWrap(!isMultiline_); });
    return getDisplay()->getLineCount() > 1;
}

bool PeluTextHandler::fitsWithTab(const xqTextRange& lines) const
{
    constexpr xqMeasurement tabInterval{MeasureUnit::inch, 36000};
    // A region is limited once it has a maximum width, other text as long as it may not scroll.
    const bool hasLimit = region_ ? !region_->isMaxWidthUnset() : !isScrollable();
    if (!getDisplay() || !hasLimit)
        return true;
    std::vector<xqMeasureRect> rects;
    getDisplay()->getSelectionRects(lines, rects);
    xqMeasurement right;
    for (const xqMeasureRect& rect : rects)
        right = std::max(right, rect.x1());
    // When the range gives no rectangles, right is still zero and the tab alone is measured
    // against the maximum width.
    return right + tabInterval <= stream_->getMaxWidth();
}

void PeluTextHandler::setVerticalAlignment(xqTextAttr::VerticalAlign align)
{
    xqTextAttr attr;
    attr.setVerticalAlign(align);
    wholeText().setTextAttr(attr);
}

// Content

void PeluTextHandler::applyAttributes(const xqTextAttr& attr)
{
    wholeText().setTextAttr(attr);
    // Done after the attributes are set, so the factor wins over a line height that came with
    // them.
    if (hasLineSpacing() && attr.hasSize())
        setLineHeight(lineHeightFor(attr.getSize()));
}

void PeluTextHandler::withoutOverflowCheck(const std::function<void()>& change)
{
    const bool scrolls = isScrollable();
    setScrollable(true);
    // Puts the earlier state back even when the change throws.
    const AtEnd restore([&] { setScrollable(scrolls); });
    change();
}

// A value that is too large for its box is still the field's value.
void PeluTextHandler::replaceContent(const std::function<void()>& replace)
{
    withoutOverflowCheck(replace);
    if (getMaxChars() != 0)
        TruncateAtCharIndex(*stream_, getMaxChars());
}

// The engine's lines end with line feeds.
void PeluTextHandler::setPlainText(xqString text)
{
    // The pairs go first, or each "\r\n" would end up as two line feeds. The cut comes afterwards,
    // so a pair counts as one character towards the limit.
    text.replaceAll("\r\n", "\n").replaceAll("\r", "\n");
    if (getMaxChars() != 0)
        TruncateToChars(text, getMaxChars());
    replaceContent([&] { stream_->setText(text); });
    followTextDirection();
}

void PeluTextHandler::setContentFrom(const xqTextStream& source)
{
    replaceContent([&] { wholeText().replaceWithStream(source); });
}

void PeluTextHandler::setRichValue(const CAgg& spans)
{
    xqTextAttr common;
    // The spans are laid over the base attributes, so the vertical alignment that the whole text
    // shares is read before the content goes and set again afterwards.
    wholeText().getTextAttr(common);
    setSpans(spans);
    if (common.hasVerticalAlign())
        setVerticalAlignment(common.getVerticalAlign());
}

void PeluTextHandler::setSpans(const CAgg& spans)
{
    // The spans are laid out in a stream of their own, with the same pool, fonts and legacy
    // settings, and replace the content in one step. A value that is no array leaves this stream
    // empty, and so empties the field.
    xqTextStream scratch;
    scratch.setServices({stream_->getServices().attrPool, fontService_});
    scratch.setLegacy(stream_->getLegacy());
    xqTextRange(&scratch).setTextAttr(baseAttr_);
    FillStreamFromSpans(spans, scratch);
    setContentFrom(scratch);
}

// Digits and scripts

void PeluTextHandler::setNativeDigitZero(char32_t zero, bool usePreference)
{
    // Kept even if the preference is off: for a zero of U+0660 the digits are then shown as "0",
    // but getNativeDigitZero still answers U+0660.
    nativeDigitZero_ = zeroOrASCII(zero);
    const bool isWanted = !usePreference || PeluView.getBoolPref("Intl", "National", true);
    digitZero_ = isWanted ? nativeDigitZero_ : U'0';
}

void PeluTextHandler::setDigitZero(char32_t zero, bool persist)
{
    digitZero_ = zeroOrASCII(zero);
    // Only whether the digits are national is stored, not which ones they are.
    if (persist)
        PeluViewUserInterface.setBoolPref("Intl", "National", digitZero_ != U'0');
}

char32_t PeluTextHandler::getNativeDigitZero()
{
    constexpr std::int32_t arabicScript = 4, extendedArabicScript = 31;
    if (nativeDigitZero_ != U'0')
        return nativeDigitZero_;
    const std::int32_t script = PeluViewUserInterface.getInputScript();
    // An Arabic locale is asked before the extended script, so it gives U+0660 even with that
    // keyboard script.
    if (script == arabicScript || baseAttr_.getLocale().view().starts_with("ar"))
        return 0x0660;
    if (script == extendedArabicScript)
        return 0x06F0;
    // Not a mere question: with no national digits to be found, the digits shown go back to "0" as
    // well.
    return digitZero_ = U'0';
}

void PeluTextHandler::setThaiLocale()
{
    xqTextAttr attr;
    attr.setLocale("th_TH"_xq);
    wholeText().setTextAttr(attr);
}

void PeluTextHandler::applyThaiLocaleIfNeeded()
{
    if (ContainsThai(getPlainText()))
        setThaiLocale();
}

void PeluTextHandler::setDirection(std::size_t start, std::size_t end, bool isRightToLeft)
{
    const auto direction = isRightToLeft ? xqTextAttr::rightToLeft : xqTextAttr::leftToRight;
    xqTextAttr attr;
    attr.setEnum(xqTextAttr::ParagraphDirection, direction);
    withoutOverflowCheck([&] { xqTextRange(stream_.get(), start, end).setTextAttr(attr); });
}

bool PeluTextHandler::hasDirectionOfText(std::size_t start)
{
    // Looks at the character after the position, so that the start of a line is judged by its own
    // attributes and not by those of the line before.
    const xqTextAttr& attr
        = xqTextPosnBase(stream_.get(), start).getAttrAtOrDefault(TextLookup::following);
    return (attr.getEnum(xqTextAttr::ParagraphDirection) == xqTextAttr::rightToLeft)
        == StartsRightToLeft(*stream_, start);
}

// A phone number below an Arabic name is no Arabic text.
void PeluTextHandler::followTextDirection()
{
    if (!isDirectionOpen_)
        return;
    struct Lines {
        std::size_t start, end;
        bool areRightToLeft;
    };
    std::vector<Lines> runs;
    const std::size_t length = stream_->getCharCount();
    constexpr std::size_t most = 20; // each is laid out anew
    for (std::size_t start = 0; start < length && runs.size() <= most;) {
        const std::size_t end = FindLineEnd(*stream_, start);
        const bool isRightToLeft = StartsRightToLeft(*stream_, start);
        // Neighbouring lines of one direction share a run: two Arabic lines and a Latin one make
        // two runs. FindLineEnd has to lie beyond start, or the loop would not end.
        if (runs.empty() || runs.back().areRightToLeft != isRightToLeft)
            runs.push_back({start, end, isRightToLeft});
        runs.back().end = end;
        start = end;
    }
    // The loop stops at the 21st run, and then the first line's direction goes for the whole text.
    if (runs.size() > most)
        runs = {{0, length, runs.front().areRightToLeft}};
    for (const Lines& lines : runs)
        if (!hasDirectionOfText(lines.start))
            setDirection(lines.start, lines.end, lines.areRightToLeft);
}

void PeluTextHandler::followTypedDirection(std::size_t index)
{
    if (!isDirectionOpen_)
        return;
    const std::size_t length = stream_->getCharCount();
    // The first line speaks for the whole text here; the line being typed in is then corrected by
    // itself below.
    if (!hasDirectionOfText(0))
        setDirection(0, length, StartsRightToLeft(*stream_));
    constexpr std::size_t longest = 2000; // the lines of others follow once the field is left
    const std::size_t start = length > longest ? 0 : FindLineStart(*stream_, index);
    // Start is 0 for long texts and for the first line, which are done already. At the very end
    // there is no character yet to tell a direction.
    if (start > 0 && start < length && !hasDirectionOfText(start))
        setDirection(start, FindLineEnd(*stream_, start), StartsRightToLeft(*stream_, start));
}
