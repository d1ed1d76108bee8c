/*
 * Fills a display line with a range of a scratch line and works out its metrics, widths and ink.
 * fillFromScratch sets the order: characters, runs and objects are copied first, then the map,
 * which findRadix searches, then metrics are collected and the text is measured. Trailing white
 * space can be judged only with glyphs in place, and ink comes last because it needs final metrics
 * and widths. Indexes change from those of the scratch line to ones that start at 0.
 */
#include "forms/engine/text/display/line/line.h"

#include "forms/engine/shaping/glue/driver.h"
#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/engine/text/display/line/tab.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/sparse_stream.h"

// How a display line takes its share of a scratch line.

namespace {

// In a password a space is a character like any other.
bool showsWhiteSpace(const xqTextAttr* attr)
{
    return attr && attr->getFlag(xqTextAttr::MaskChars) && attr->getEnum(xqTextAttr::MaskChar) != 0;
}

bool looksAlike(const xqTextAttr* a, const xqTextAttr* b)
{
    // A missing attribute is like any other, which lets the first run pass, as it has none before
    // it. Font and size don't count.
    return !a || !b || a == b
        || (a->getColour() == b->getColour() && a->getBackgroundColour() == b->getBackgroundColour()
            && a->getFlag(xqTextAttr::BackgroundFlag) == b->getFlag(xqTextAttr::BackgroundFlag)
            && a->getUnderline() == b->getUnderline() && a->getOverline() == b->getOverline()
            && a->getLineThrough() == b->getLineThrough());
}

// Such a run's advances depend on where the line ends.
bool isSpaced(const xqTextDispRun& run)
{
    for (const auto id :
        {xqTextAttr::LetterSpacing, xqTextAttr::WordSpacing, xqTextAttr::ExtraSpacing}) {
        if (GetLengthInPoints(run.getAttr(), id) != 0)
            return true;
    }
    return false;
}

// A soft hyphen shows only where the line breaks at it. False when there was none to hide.
bool hideSoftHyphens(xqTextDispLine& line)
{
    constexpr char32_t softHyphen = 0xAD, zeroWidthSpace = 0x200B;
    // The last character is spared only on a line that breaks inside a paragraph.
    const bool isBrokenAtEnd = !line.flags.endsText && !line.flags.isPiece
        && line.flags.paragraphEnd == xqTextParagraphEnd::none;
    bool hidesAny = false;
    // Adding to the index, rather than taking 1 from the count, keeps an empty line from wrapping
    // around. Of five characters on a broken line, 0 to 3 are looked at and 4 keeps its hyphen.
    for (std::size_t index = 0; index + isBrokenAtEnd < line.getCharCount(); ++index)
        if (line.getCharacter(index) == softHyphen) {
            line.setCharacter(index, zeroWidthSpace, line.getClassWord(index));
            hidesAny = true;
        }
    return hidesAny;
}

}

bool HasTextDecoration(const xqTextAttr* attr)
{
    return attr
        && (DecodeTextLineCode(attr->getUnderline()).isDrawn
            || DecodeTextLineCode(attr->getOverline()).isDrawn
            || DecodeTextLineCode(attr->getLineThrough()).isDrawn);
}

void xqTextDispLine::fillFromScratch(
    const xqTextDispLineBase& scratch, std::size_t start, std::size_t count)
{
    // The count of trailing spaces may exceed the line's characters, so it is capped to keep the
    // unsigned result from wrapping around.
    std::size_t visibleCount = count - std::min(count, params_.trailingSpaceCount);
    if (visibleCount < count && showsWhiteSpace(scratch.getAttrAt(start + visibleCount)))
        visibleCount = count;

    bool isAsMeasured = true;
    // An empty line has no run to take a height from, so the attributes at the end of the frame's
    // stream serve, through a run that lasts just for this.
    if (count == 0) {
        const xqTextDispPosn& end
            = ensureExtras().emptyLinePosition.emplace(getFrame()->getStream(), textEnd);
        const xqTextDispRun run(getFrame(), end.getAttrAt());
        metrics_.mergeAttr(run.getAttr(),
            flags.isRotated ? xqTextOrientation::vertical : xqTextOrientation::none,
            flags.startsText);
    } else {
        copyCharacters(scratch, start, count);
        isAsMeasured = !hideSoftHyphens(*this);
        copyMap(scratch, start, count);
        paragraphAttr_ = getAttrAt(0);
        // Only after copyMap, because a given radix position is looked up through the map.
        if (params_.alignment == xqTextAttr::HorizontalAlign::radix)
            findRadix();
        collectMetrics();
    }
    // computeTrailingWidth reads this as the limit of its walk, and may move it.
    setVisibleEnd(visibleCount);
    addParagraphSpacing();

    // The scratch line's measurements hold only if no soft hyphen was replaced, there are no
    // objects and no run has extra spacing.
    const bool reuse = isAsMeasured && ownContent_.objects.empty()
        && std::ranges::none_of(ownContent_.runs, isSpaced);
    measure(&scratch, start, reuse);
    computeTrailingWidth();
    settleObjects();

    metrics_.finalize();
    // Rounded up, so that the line never asks for less room than its text and indents take.
    neededWidth_ = PointsToMeasurementUp(
        params_.startIndent + params_.firstLineIndent + visibleWidth_ + params_.endIndent)
                       .getValue();
    measureInk();
}

void xqTextDispLine::copyCharacters(
    const xqTextDispLineBase& scratch, std::size_t start, std::size_t count)
{
    const xqTextDispLineData& source = scratch.getContent();
    const std::size_t end = start + count;
    reserveCharacters(count, false);
    for (std::size_t index = start; index < end; ++index)
        appendCharacter(source.characters[index], source.classWords[index]);

    for (std::size_t i = source.runs.findHolding(start);
         i < source.runs.size() && source.runs[i].start < end; ++i) {
        // A run can reach past both ends of the range. For characters 10 to 19, a run from 6 up to
        // 14 is copied to 0 with a length of 4.
        const std::size_t from = std::max(source.runs[i].start, start);
        appendRun(source.runs[i], from - start, std::min(source.runs[i].end(), end) - from);
    }
    // Objects are one character each, so unlike runs none can begin before the range and reach
    // into it.
    for (std::size_t i = source.objects.lowerBound(start);
         i < source.objects.size() && source.objects[i].start < end; ++i)
        appendObject(*source.objects[i], source.objects[i].start - start);
}

// Items without characters go with the text that follows them.
void xqTextDispLine::copyMap(
    const xqTextDispLineBase& scratch, std::size_t start, std::size_t count)
{
    const auto& items = scratch.getContent().mapItems;
    const std::size_t end = start + count;
    // Items at the very end are left for the next line, unless the text ends here and there is
    // none to take them.
    for (std::size_t i = items.findAt(start);
         i < items.size() && (items[i].start < end || flags.endsText); ++i) {
        const xqTextDispPosnItem& item = items[i];
        const std::size_t from = std::max(item.start, start);
        const std::size_t length = std::min(item.end(), end) - from;
        xqTextDispPosn position(item.getStream(), getStreamIndex(item, from));
        position.objectMark = item.objectMark;
        if (length == item.count) {
            position.streamLength = item.streamLength;
        } else if (item.streamLength != 0) {
            // The line's end goes through it: each part gets the characters that it starts with.
            position.streamLength = getStreamIndex(item, from + length) - position.getIndex();
            // A stream length of 0 would otherwise mean plain characters, each standing for
            // itself. The mark says that this part stands for none.
            position.objectMark = position.streamLength == 0;
        }
        appendMapItem(position, from - start, length);
    }

    // The end of a text that ends in a field is not in that field.
    xqTextStream* stream = getFrame()->getStream();
    if (flags.endsText && getMapItems().back().getStream() != stream)
        appendMapItem({stream, textEnd}, count, 0);
}

void xqTextDispLine::findRadix()
{
    xqTextDispLineExtras& extras = ensureExtras();
    for (std::size_t index = 0; index < getCharCount(); ++index) {
        // Each digit overwrites the one before, so the last on the line remains.
        if (LineBreakClassOf(getClassWord(index)) == xqLineBreakClass::NU)
            extras.lastDigitIndex = index;
    }
    if (!paragraphAttr_)
        return;
    const std::size_t given = paragraphAttr_->getEnum(xqTextAttr::RadixChar);
    if (given == xqTextAttr::noRadixChar || getLegacy().has(LineLegacy::oldestLayout)) {
        // When the character isn't found, find gives npos, which has the same value as
        // noLineIndex.
        extras.radixIndex = ownContent_.characters.find(paragraphAttr_->getDecimalChar());
        return;
    }
    const xqTextLinePlace place = findPosition(xqTextPosnBase(getFrame()->getStream(), given));
    // A place behind the last character is on the line too, but has no character to align at.
    if (place.status == xqTextLineStatus::inside && place.displayIndex < getCharCount())
        extras.radixIndex = place.displayIndex;
}

void xqTextDispLine::collectMetrics()
{
    const auto getOwnObject = [&](const xqTextDispMapItem<xqTextDispRun>& run) {
        // A filler gives no object, so its run counts for the metrics as text does.
        return run.isObjectRun() && !getFillerAt(run.start) ? getObjectAt(run.start) : nullptr;
    };
    flags.isUniform = true;
    const xqTextAttr* before = nullptr;
    for (const auto& run : ownContent_.runs) {
        const xqTextAttr* attr = run.getAttr();
        flags.isDecorated = flags.isDecorated || HasTextDecoration(attr);
        flags.isUniform = flags.isUniform && looksAlike(std::exchange(before, attr), attr);
        const xqTextEmbed* object = getOwnObject(run);
        if (!object) {
            metrics_.mergeAttr(attr, run.getOrientation(), flags.startsText || flags.isPiece);
            continue;
        }
        metrics_.ignoresLineHeight = metrics_.ignoresLineHeight || object->ignoresLineHeight();
        // An object aligned to the bottom raises the em height and the others raise the ascent,
        // but neither is ever lowered: 20 points make it at least 20000.
        std::int64_t& raised = object->getVerticalAlign() == xqTextEmbed::VerticalAlign::bottom
            ? metrics_.emHeight
            : metrics_.ascent;
        raised = std::max(raised, ToMillipoints(object->getHeight()));
    }
    if (!metrics_.hasBaselineShift)
        return;
    // A second pass, so that shifts are merged when the fonts and objects of all runs are already
    // in the metrics.
    for (const auto& run : ownContent_.runs) {
        if (!run.isObjectRun())
            metrics_.mergeBaselineShift(run.getAttr());
    }
}

void xqTextDispLine::addParagraphSpacing()
{
    const xqTextAttr* attr = paragraphAttr_.get();
    if (flags.startsParagraph)
        metrics_.spaceBefore = ToMillipoints(GetLength(attr, xqTextAttr::SpaceBefore));
    if (flags.paragraphEnd == xqTextParagraphEnd::paragraph)
        metrics_.spaceAfter
            = std::max(metrics_.spaceAfter, ToMillipoints(GetLength(attr, xqTextAttr::SpaceAfter)));
}

void xqTextDispLine::computeTrailingWidth()
{
    // Has to come before the walk below, which reads glyphs and their advances.
    if (!isSimple())
        getContext().getWritingSystemResource().placeLine(*this);
    // A tab that draws a leader is no white space.
    float trailing = 0;
    // Goes back from the last character to the visible end: with 10 characters and an end of 7 it
    // looks at 9, 8 and 7. Without objects there can be no tab, so the walk is skipped.
    for (std::size_t index = getCharCount();
         !ownContent_.objects.empty() && getGlyphCount() > 0 && index-- > getVisibleEnd();) {
        const xqGfxCluster cluster = getCluster(getClusterOfChar(index));
        // The advance of a shared cluster can't be split among its characters, so the search stops
        // and the trailing width stays as it was.
        if (cluster.chars.size() > 1)
            break;
        if (const xqTextDispTab* tab = getTabAt(index); tab && tab->hasVisibleLeader()) {
            // The leader counts as visible, and only what follows it is trailing. With the tab at
            // 8 of 10 characters, the visible end becomes 9 and the trailing width is the advance
            // of character 9.
            setVisibleEnd(index + 1);
            setTrailingWidth(trailing);
            break;
        }
        trailing += getGlyph(cluster.glyphs.first()).getAdvance();
    }
    visibleWidth_ = std::max(getWidth() - getTrailingWidth(), 0.f);
    fullWidth_ = std::max(getWidth(), 0.f);
}

// From here on a filler is a tab character, which shows as a space of its font.
void xqTextDispLine::settleObjects()
{
    for (const auto& object : ownContent_.objects) {
        if (!getFillerAt(object.start) || getGlyphCount() == 0)
            continue;
        ownContent_.characters[object.start] = U'\t';
        ownContent_.classWords[object.start] = layoutSpaceProperties;
        const xqFontInstance& font = getRunAt(object.start).getFontInstance();
        // Only the id changes, so the glyph keeps the width measured for the filler. Without a
        // font, or a space in it, nothing is drawn.
        ownContent_.glyphs[getFirstGlyphOfChar(object.start)].id
            = (font ? font.getGlyphID(U' ') : std::nullopt).value_or(xqTextDispGlyph::empty);
    }
}

void xqTextDispLine::measureInk()
{
    const xqMeasureRect bounds = getLineBounds();
    inkTop_ = ToMillipoints(bounds.y0());
    inkBottom_ = ToMillipoints(bounds.y1());
    if (flags.isPiece) {
        // Kept relative to the piece's own baseline, and before the shift below changes the ink.
        ensureExtras().pieceMetrics = metrics_;
        ownInkTop_ = inkTop_ - metrics_.getBaseline();
        ownInkBottom_ = inkBottom_ - metrics_.getBaseline();
    }
    if (flags.startsText && metrics_.acceptInkShift(bounds.y0()))
        inkBottom_ -= std::exchange(inkTop_, 0);
    inkLeft_ = MeasurementToPoints(bounds.x0());
    // Reaches at least to the full width, trailing white space included, even where the ink ends
    // sooner.
    inkRight_ = std::max(MeasurementToPoints(bounds.x1()), fullWidth_);
}
