/*
 * Lays out the sanah and ayah signs of a line together with the digits that follow them. For a
 * sign that has no segment yet, `layOutEach` makes an EnclosingSign, which selects the sign's run,
 * measures the sign and the line, counts the digits behind it and hands widths and offsets to
 * `enclose`. That makes sign and digits one finished segment, places the digits in visual order
 * and moves the rest of the line along. Characters and glyphs are looked up with the same index,
 * so the two buffers must run in parallel here.
 */
#include "forms/engine/shaping/fenlix/line/enclosing_signs.h"

#include "forms/engine/shaping/fenlix/engine.h"

#include <cmath>

namespace shaping {

namespace {

constexpr char32_t arabicZero = 0x0660;

class EnclosingSign {
public:
    EnclosingSign(FenlixImpl& engine, int index)
        : engine_(engine)
        , strikes_(engine.strikes)
        , index_(index)
    {
        // Selecting the run sets the engine's current font, size and style. The measurements below
        // and later calls of `setting` read them, so this comes first.
        engine.selectRunOfGlyph(index);
        const FenlixFont& font = *engine.currentFont;
        size_ = engine.runSize;
        line_ = {.yMin = font.getFontMetrics().top * size_.y,
            .yMax = font.getFontMetrics().bottom * size_.y};
        box_ = engine.currentFont->getGlyphBox(sign().glyph);
        box_ = {box_.xMin * size_.x, box_.yMin * size_.y, box_.xMax * size_.x, box_.yMax * size_.y};
    }

    void layOutSanah()
    {
        constexpr float scale = 0.8f;
        if (!needsFallback(SupportQuery::sanahSign))
            return;
        takeDigits(4);
        // Clearing the low four bits turns a digit into its zero where the digits start at a
        // multiple of 16: 0x06F4 gives 0x06F0. Without digits, the Arabic ones still supply a
        // height for the offsets.
        const GlyphBox digits
            = digitExtent(digitCount_ > 0 ? engine_.chars.at(index_ + 1).code & ~15u : arabicZero);
        const float used = scale * digitsWidth();
        const float width
            = std::max(used, size_.x * engine_.currentFont->GetGlyphInfo(sign().glyph).advance);
        // With a width of 10 and digits of 6, the margin is 2 and so is the tail. Without digits
        // the sign has to advance by the whole width itself.
        const float margin = digitCount_ > 0 ? (width - used) / 2 : width;
        sign().xOffset = (width - box_.xMin - box_.xMax) / 2;
        sign().yOffset = (line_.yMin + line_.yMax - box_.yMin - box_.yMax
                             - scale * (digits.yMin + digits.yMax))
            / 2;
        // The digit offset puts the yMax edge of the shrunken digits on the yMin edge of the moved
        // sign.
        enclose(width, margin, scale, sign().yOffset + box_.yMin - scale * digits.yMax,
            width - used - margin);
    }

    void layOutAyah()
    {
        using Corners = std::array<float, 4>;
        // An ornament is laid out whatever the font supports.
        const bool isOrnamented = setting<std::uint8_t>("eoas"_tag, 0);
        if (!isOrnamented && !needsFallback(SupportQuery::ayahSign))
            return;
        const int mostDigits = setting("eoac"_tag, 3);
        // At a limit of 0 up to three digits are still taken, so that `enclose` can blank them and
        // give them no width.
        const bool isBlanked = mostDigits == 0;
        takeDigits(isBlanked ? 3 : mostDigits);
        const float scale = setting("eoad"_tag, 0.75f);
        const float leftMargin = setting("eoal"_tag, 180.0f) / 1024 * size_.x;
        const float rightMargin = setting("eoar"_tag, 180.0f) / 1024 * size_.x;
        const GlyphBox digits = digitExtent(arabicZero);
        const float used = scale * digitsWidth();

        float width = engine_.getAdvance(index_);
        float innerWidth = width, innerLeft = 0, innerRight = 0;
        float outerHalfWidth = (box_.xMin + box_.xMax) / 2;
        sign().yOffset = (line_.yMin + line_.yMax - box_.yMin - box_.yMax) / 2;
        float digitOffset = (line_.yMin + line_.yMax - scale * (digits.yMin + digits.yMax)) / 2;
        if (isOrnamented) {
            const auto inner = setting("eoir"_tag, Corners{0.2f, -0.4f, 0.8f, 0});
            const auto outer = setting("eaor"_tag, Corners{0, -0.6f, 1, -0.2f});
            const float height = scale * (digits.yMax - digits.yMin);
            // The unit makes the inner box as high as the digits: with the standard corners,
            // digits 0.6 high give 0.6 / 0.4 = 1.5. If the digits have no height, the outer box is
            // fitted to the line instead. Corners without height can give infinity or NaN, which
            // becomes 0 below.
            const float unit = height > 0.001f ? height / (inner[3] - inner[1])
                                               : (line_.yMax - line_.yMin) / (outer[3] - outer[1]);
            width = std::isfinite(unit) ? unit : 0;
            innerLeft = (0.5f - inner[2]) * width;
            innerRight = (inner[0] + 0.5f) * width;
            innerWidth = (inner[2] - inner[0]) * width;
            outerHalfWidth = (outer[2] - outer[0]) * width / 2;
            sign().yOffset = digitOffset = inner[3] * width;
            blank(index_);
        }
        if (!isBlanked)
            width = std::max(width, used);
        sign().xOffset = width / 2 + leftMargin - outerHalfWidth;
        const float spare = (innerWidth - used) / 2;
        if (!isBlanked && digitCount_ > 0) {
            return enclose(width, std::max(spare + innerLeft, 0.0f) + rightMargin, scale,
                digitOffset, spare + innerRight + rightMargin);
        }
        enclose(width, width + leftMargin + rightMargin, 0, 0, 0);
    }

private:
    FenlixStrike& sign() { return strikes_.at(index_); }
    float digitsWidth() const
    {
        return strikes_.xAt(index_ + 1 + digitCount_) - strikes_.xAt(index_ + 1);
    }

    template <class Value> Value setting(Tag key, Value standard) const
    {
        return engine_.queryClientAttribute<Value>("ACE "_tag, key, engine_.run.style)
            .value_or(standard);
    }

    // A sign that the font has no glyph for is left alone, even where the font would need the
    // fallback.
    bool needsFallback(SupportQuery query)
    {
        return sign().glyph != engine_.currentFont->getMissingGlyph()
            && engine_.currentFont->queryScriptSupport(ScriptCode::arabic, query)
            == Support::fallback;
    }

    void blank(int index)
    {
        if (const GlyphID space = engine_.currentFont->getSpaceGlyph(); space != noGlyph)
            strikes_.at(index).glyph = space;
    }

    // Stops at the limit or at the first character that isn't a digit. `digitsWidth` and `enclose`
    // depend on the count, so this must run before them, and once per sign, as the count isn't
    // reset.
    void takeDigits(int most)
    {
        for (int next = index_ + 1;
             digitCount_ < most && next < strikes_.getCount() && engine_.chars.at(next).isDigit();
             ++next)
            ++digitCount_;
    }

    // Takes the extremes of all ten digits, so that the offsets don't depend on which number the
    // sign holds.
    GlyphBox digitExtent(char32_t zero) const
    {
        FenlixFont& font = *engine_.currentFont;
        GlyphBox extent = font.getGlyphBox(font.getGlyphForChar(zero));
        for (char32_t digit = zero + 1; digit < zero + 10; ++digit) {
            const GlyphBox& box = font.getGlyphBox(font.getGlyphForChar(digit));
            extent.yMin = std::min(extent.yMin, box.yMin);
            extent.yMax = std::max(extent.yMax, box.yMax);
        }
        return {.yMin = extent.yMin * size_.y, .yMax = extent.yMax * size_.y};
    }

    // The sign advances by `margin`, and `tail` follows the digits. At scale 0 they are blanked.
    void enclose(float width, float margin, float scale, float digitOffset, float tail)
    {
        std::vector<float> advances;
        std::vector<std::uint8_t> levels;
        const int end = index_ + 1 + digitCount_;
        // Advances and levels are copied before the loop below overwrites the digits, which it
        // visits in visual order.
        for (int i = index_ + 1; i < end; ++i) {
            advances.push_back(scale * engine_.getAdvance(i));
            levels.push_back(strikes_.at(i).runInfo.level);
        }
        // Having a segment also keeps `layOutEach` from taking up the sign again.
        sign().segment = static_cast<int>(engine_.segments.size());
        FenlixSegment& segment = engine_.segments.emplace_back();
        segment.segStage = stages::done;
        segment.segStart = sign().x;
        segment.grow(1, digitCount_ + 1, width);
        sign().advanceAdjust = margin;

        float pen = sign().x + margin;
        const std::vector<int> order = VisualOrderFromLevels(levels);
        for (const int k : order) {
            FenlixStrike& digit = strikes_.at(index_ + 1 + k);
            digit.segment = sign().segment;
            // `xLogical` moves as far as `x`, which keeps the distance between them that
            // justification reads as room. It has to change first, while `digit.x` is still the
            // old position.
            digit.xLogical += pen - digit.x;
            digit.x = pen;
            digit.xOffset = 0;
            digit.yOffset = digitOffset;
            // The tail goes behind the digit that is visually last, which need not be the last in
            // the text: levels 1, 1 give the order 1, 0.
            digit.advanceAdjust = advances[k] + (k == order.back() ? tail : 0);
            pen += digit.advanceAdjust;
            if (scale == 0)
                blank(index_ + 1 + k);
            else
                digit.runInfo.sizeScale = scale;
        }
        strikes_.shiftXBoth(end, pen - strikes_.xAt(end));
    }

    FenlixImpl& engine_;
    StrikeBuffer& strikes_;
    int index_;
    int digitCount_ = 0;
    PointSize size_;
    GlyphBox box_;
    GlyphBox line_;
};

void layOutEach(FenlixImpl& engine, char32_t code, void (EnclosingSign::*layOut)())
{
    for (int i = 0; i < std::min(engine.chars.getCount(), engine.strikes.getCount()); ++i) {
        if (engine.chars.at(i).code == code && engine.strikes.at(i).segment == noSegment)
            (EnclosingSign(engine, i).*layOut)();
    }
}

}

void layoutSanahSigns(FenlixImpl& engine)
{
    layOutEach(engine, 0x0601, &EnclosingSign::layOutSanah);
}

void layoutAyahSigns(FenlixImpl& engine)
{
    layOutEach(engine, 0x06DD, &EnclosingSign::layOutAyah);
}

}
