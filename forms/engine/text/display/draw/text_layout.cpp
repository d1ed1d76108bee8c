/*
 * Records a line as data by drawing it through a driver that puts nothing on a device.
 * RenderLineToLayout hands such a driver to DrawLine; its overrides gather the line's text,
 * clusters and glyph runs in one xqTextLayoutLine, of which a copy joins the layout. The clusters
 * of a batch must arrive before its glyphs, since they choose the attributes and direction of the
 * run that follows and are numbered by the glyphs already stored. xqTextLayout::build starts this
 * for a range of lines through the stream's display.
 */
#include "forms/engine/text/display/draw/text_layout.h"

#include "forms/engine/fonts/font_item.h"
#include "forms/engine/graphics/env.h"
#include "forms/engine/text/display/draw/run_writer.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/sparse_stream.h"

void xqTextLayoutLine::setText(const xqString& text)
{
    text_ = text;
    // Counts code points, so a character outside the basic plane counts once, however the string
    // stores it.
    charCount_ = text.countCodePoints();
}

void xqTextLayoutLine::appendRun(xqRef<xqTextGlyphRun> run)
{
    // Must come before the move, which leaves the pointer empty.
    glyphCount_ += run->glyphs.size();
    runs_.push_back(std::move(run));
}

bool xqTextLayout::build(xqTextSparseStream& stream, bool characterMode, const xqTextPosnBase* from,
    const xqTextPosnBase* to, xqTextScroller* scroller, xqGfxEnv* env)
{
    // Lines of an earlier build are gone even if this one returns false.
    clear();
    return stream.createDisplay(scroller, env).renderLines(*this, characterMode, from, to);
}

namespace {

using Boundary = xqTextLayoutLine::Boundary;
using BreakState = xqTextLayoutLine::BreakState;

Boundary toBoundary(xqTextBreakKind kind)
{
    // Indexed by the value of the break kind, so the order must follow that enum and not Boundary:
    // value 1 is beforeLastWord here, though Boundary has hyphenated in second place.
    constexpr Boundary boundaries[]
        = {Boundary::normal, Boundary::beforeLastWord, Boundary::hyphenated, Boundary::forced};
    return boundaries[static_cast<int>(kind)];
}

Boundary getStartKind(const xqTextDispLine& line)
{
    const xqTextFrame* first = line.getFrame()->getStream()->getFrame(0);
    // Compares addresses, so it must be the very line that the frame holds, not a copy. The start
    // of the text takes precedence over the start of a paragraph.
    if (first && first->getLineCount() > 0 && &first->getLine(0) == &line)
        return Boundary::text;
    return line.flags.startsParagraph ? Boundary::paragraph : toBoundary(line.flags.breakBefore);
}

Boundary getEndKind(const xqTextDispLine& line)
{
    const xqTextSparseStream& stream = *line.getFrame()->getStream();
    const xqTextFrame* last = stream.getFrame(stream.getFrameCount() - 1);
    // The end of the text comes first, then a line feed, then a paragraph's end; only a line with
    // none of these reports how it was broken.
    if (last && last->getLineCount() > 0 && &last->getLine(last->getLineCount() - 1) == &line)
        return Boundary::text;
    if (line.flags.paragraphEnd == xqTextParagraphEnd::lineFeed)
        return Boundary::lineFeed;
    return line.flags.paragraphEnd == xqTextParagraphEnd::paragraph
        ? Boundary::paragraph
        : toBoundary(line.flags.breakAfter);
}

// Writes down what a line draws.
class xqTextLayoutDriver final : public xqGfxDriver {
public:
    xqTextLayoutDriver(const xqTextDispLine& line, bool characterMode)
        : line_(line)
        , characterMode_(characterMode)
        , textStarts_(FindTextStarts(line))
    {
        setResolution(1000, 1000);
        result_.ascent = line.getBaseline(true);
        // The rest of the height below the baseline: a height of 12 with an ascent of 9 leaves 3.
        result_.descent = line.getHeight() - result_.ascent;
        result_.startKind = getStartKind(line);
        result_.endKind = getEndKind(line);
        // The order is that of keepState, where 0 is allowed, and differs from BreakState, where 0
        // is forbidden.
        constexpr BreakState states[]
            = {BreakState::allowed, BreakState::forbidden, BreakState::required};
        result_.breakState = states[static_cast<int>(line.flags.keepState)];
        result_.layoutValue = static_cast<std::uint32_t>(line.layoutValue);
        // Where the first run is expected, so that its displacement is measured from the line's
        // start. An upright line at y 20 with an ascent of 9 begins at (0, 29); a rotated one
        // begins at its x less the ascent, with y at zero.
        pen_ = line.flags.isRotated ? xqMeasurePoint{line.getOrigin().x - result_.ascent, {}}
                                    : xqMeasurePoint{{}, line.getOrigin().y + result_.ascent};
    }

    const xqTextLayoutLine& getResult() const { return result_; }

    void setRunText(std::u32string_view characters) override
    {
        std::u32string text(characters);
        // The last character is replaced, not added to, so the count stays as it was and clusters
        // still point at the right characters. Lines that end in another way keep their text.
        if (!text.empty() && result_.endKind == Boundary::lineFeed)
            text.back() = U'\n';
        else if (!text.empty() && result_.endKind == Boundary::paragraph)
            text.back() = paragraphSeparator;
        xqString string;
        for (const char32_t character : text)
            string.appendCodePoint(character);
        result_.setText(string);
    }

    void setRunClusters(const xqGfxClusterList& clusters, bool isRightToLeft) override
    {
        isRightToLeft_ = isRightToLeft;
        // The attributes of the first cluster serve for the whole run. An empty list leaves those
        // of the run before.
        if (!clusters.empty())
            attr_ = line_.getAttrAt(findDisplayIndex(clusters.front().chars));
        for (const xqGfxCluster& cluster : clusters) {
            xqGfxCluster& added = result_.clusters.emplace_back(xqGfxCluster{cluster.chars});
            // The writer counts glyphs from the start of its batch, the layout through the whole
            // line: after 7 stored glyphs, glyph 2 becomes 9. This batch's own run is not appended
            // yet, so the count is still the right offset.
            cluster.glyphs.forEach(
                [&](std::size_t glyph) { added.glyphs.add(result_.getGlyphCount() + glyph); });
        }
    }

    void absDrawText(const xqString& text) override
    {
        const xqFontInstance font = attr_ ? getFontInstance() : nullptr;
        std::vector<std::uint32_t> codes;
        const bool horizontal
            = getDrawOptions() != static_cast<std::int32_t>(xqTextOrientation::vertical);
        float advance = 0;
        // Reading a code point moves the position on, so the loop has no step of its own.
        for (std::size_t position = 0; position < text.length();) {
            const char32_t character = text.nextCodePoint(position);
            const auto glyph
                = font && !characterMode_ ? font.getGlyphID(character, horizontal) : std::nullopt;
            codes.push_back(glyph.value_or(character));
            // A negative width counts as zero and can't pull the pen back.
            advance += font ? std::max(font.getCharWidthF(character, horizontal), 0.f) : 0;
        }
        addRun(std::move(codes), characterMode_, advance);
    }

    void absDrawChars(std::span<const std::uint32_t> glyphs) override
    {
        const xqFontInstance font = attr_ ? getFontInstance() : nullptr;
        float advance = 0;
        for (const TpxGlyphID glyph : glyphs)
            advance += font ? font.getGlyphWidth(glyph) : 0;
        // These codes are glyph ids, so the run is marked as such even in character mode.
        addRun({glyphs.begin(), glyphs.end()}, false, advance);
    }

    // Makes the run writer send clusters through setRunClusters before each batch, on which the
    // attributes and direction of the runs depend.
    std::int32_t getTextMode() const override { return clusterTextMode; }
    void absLineTo(const xqMeasurePoint&, std::uint32_t) override { }
    void absDrawRect(const xqMeasureRect&, std::uint32_t) override { }
    void applyClip(const xqMeasureRect&) override { }
    xqGfxDevInfo getDevInfo() const override { return {}; }
    std::int64_t getDeviceHeight() const override { return 65536; }
    std::int64_t getDeviceWidth() const override { return 65536; }
    bool isInteractive() const override { return false; }

private:
    // Clusters count in the line's source text. Those of a list's marker have no characters.
    std::size_t findDisplayIndex(const xqGfxIndexSet& chars) const
    {
        const std::size_t wanted = chars[0];
        const auto& items = line_.getMapItems();
        const auto ends = std::span(textStarts_).subspan(1);
        // Finds the first item that ends at or after the wanted place, then goes on over items
        // that don't match. If a mark and three letters start at 0, their ends are 0 and 3: an
        // empty set finds the mark, while a set with character 0 passes it, as 0 < 0 fails, and
        // finds the letters.
        for (std::size_t i = std::ranges::lower_bound(ends, wanted) - ends.begin();
             i < items.size() && textStarts_[i] <= wanted; ++i) {
            const xqTextDispPosnItem& item = items[i];
            if (chars.isEmpty() ? item.objectMark && textStarts_[i] == wanted : wanted < ends[i])
                return item.objectMark ? item.start
                                       : line_.getDisplayIndex(item, wanted - textStarts_[i]);
        }
        return 0;
    }

    // As it was before its shift and measures were resolved, but with the font that was drawn in.
    xqTextAttrRef describeAttr()
    {
        const xqTextAttr* source = attr_->getResolvedFrom();
        // A copy, because the font may be replaced below and the line's own attributes must stay
        // as they are.
        const xqRef copy = makeRef<xqTextAttr>(source ? *source : *attr_);
        const xqFontInstance drawn = getFontInstance();
        const xqFontInstance own = copy->getFontInstance();
        xqFontItem* font = drawn ? drawn.getFontInfo() : nullptr;
        // Replaces the font only where another one was drawn than the attributes name. Size and
        // scales still come from the named font, so measures resolved for drawing don't get in.
        if (font && own && own.getFontInfo() && own.getFontInfo()->getFont() != font->getFont())
            copy->setFontInstance(font->getScaledFontInstance(own.getSize(), true,
                                      own.getHorizontalScale(), own.getVerticalScale()),
                own.getTypeface());
        return copy;
    }

    void addRun(std::vector<std::uint32_t> codes, bool holdsCharacters, float advance)
    {
        // No run is without glyphs, so the layout has no empty runs from this driver.
        if (codes.empty())
            return;
        const xqRef run = makeRef<xqTextGlyphRun>();
        run->attr = attr_ ? describeAttr() : nullptr;
        run->glyphs = std::move(codes);
        run->holdsCharacters = holdsCharacters;
        run->isRightToLeft = isRightToLeft_;
        run->driverWord = getDrawOptions();

        // Attributes that tell of their shift again must not have it in their origin too.
        const xqMeasurement shift
            = attr_ && attr_->getResolvedFrom() ? ResolveBaselineShift(attr_) : xqMeasurement();
        const bool isVertical = attr_ && attr_->getEnum(xqTextAttr::GlyphProgression) != 0;
        run->origin = getAbsCurrentPoint()
            + (isVertical ? xqMeasurePoint{shift, {}} : xqMeasurePoint{{}, -shift});
        // Taken before the pen moves on. If the run before ended at x 40 and this one starts at
        // 45, the displacement is 5 across.
        run->displacement = run->origin - pen_;
        if (isVertical)
            pen_.y = run->origin.y + PointsToMeasurement(advance);
        else
            pen_.x = run->origin.x + PointsToMeasurement(advance);
        result_.appendRun(run);
    }

    const xqTextDispLine& line_;
    const bool characterMode_;
    const std::vector<std::size_t> textStarts_;
    xqTextLayoutLine result_;
    const xqTextAttr* attr_ = nullptr;
    bool isRightToLeft_ = false;
    xqMeasurePoint pen_;
};

// Owns the driver that it hands out, so the recorded result lives just as long as this object.
class xqTextLayoutRenderer final : public xqGfxEnv {
public:
    xqTextLayoutRenderer(const xqTextDispLine& line, bool characterMode)
        : driver_(line, characterMode)
    {
        setCaretCapable(false);
        fontService = line.getFrame()->getStream()->getServices().fontService;
    }

    xqClassId getClassId() const override { return 0; }
    xqTextLayoutDriver* getDriver() override { return &driver_; }

private:
    xqTextLayoutDriver driver_;
};

}

void RenderLineToLayout(const xqTextDispLine& line, xqTextLayout& layout, bool characterMode)
{
    // Declared before the drawing that uses it, so it is destroyed after it.
    xqTextLayoutRenderer renderer(line, characterMode);
    const xqGfxDrawing drawing(renderer);
    xqTextDrawRequest request({renderer});
    request.driver = &drawing.driver();
    // However long the line is.
    const xqMeasurement far = FromMillipoints(16777215);
    // Reaches 16777.215 points beyond the line on both sides and at least that far from zero: a
    // left edge at -20 points gives -16797.215.
    request.setClip({std::min(-far, line.getLeft() - far), {},
        std::max(far, line.getRightWithTrailing() + far), {}});
    DrawLine(line, request);
    // The result is a member of the driver and ends with the renderer, so the layout gets its own
    // copy.
    layout.appendLineCopy(renderer.getDriver()->getResult());
}
