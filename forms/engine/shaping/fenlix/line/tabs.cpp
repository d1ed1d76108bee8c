#include "forms/engine/shaping/fenlix/engine.h"

#include <cmath>

namespace shaping {

void FenlixLine::setTabs(float interval, float origin)
{
    tabInterval_ = interval;
    tabOrigin_ = interval > 0 ? origin - interval * std::ceil(origin / interval) : origin;
}

void FenlixLine::addTabStop(
    TabKind kind, char32_t alignChar, std::u32string_view leader, float position)
{
    tabStops_.insert(std::ranges::upper_bound(tabStops_, position, {}, &TabStop::tabPosition),
        {kind, position, alignChar, std::u32string(leader)});
}

// The tab stop's position counts from the first glyph.
std::optional<FenlixLine::TabStop> FenlixLine::findTabStop(float from) const
{
    constexpr float leastAdvance = 0.1f;
    const float measure = paragraph_.measure;
    TabStop found{.alignChar = '.'};
    const auto stop = std::ranges::find_if(tabStops_, [&](const TabStop& next) {
        return next.tabPosition - startSideBearing_ >= from + leastAdvance;
    });
    if (stop != tabStops_.end()) {
        found = *stop;
        found.tabPosition -= startSideBearing_;
    } else if (tabInterval_ > 0) {
        found.tabPosition
            = tabInterval_ * std::floor(1 + (from - tabOrigin_) / tabInterval_) + tabOrigin_;
        if (measure > 0)
            found.tabPosition = std::min(found.tabPosition, measure);
    } else {
        return std::nullopt;
    }
    if (measure != 0 && found.tabPosition > measure) {
        found.tabKind = TabKind::right;
        found.tabPosition = measure;
    }
    return found;
}

// Gives the last tab that was looked at.
int FenlixLine::applyTabs()
{
    const auto tabFrom = [&](int index) {
        while (index < strikes_.getCount() && !strikes_.at(index).endsTabSegment())
            ++index;
        return index;
    };
    tabSegments_.assign(1, {});
    int lastTab = nowhere;
    for (int tab = tabFrom(0); tab < strikes_.getCount();) {
        lastTab = tab;
        const int next = tabFrom(tab + 1);
        const float pen = strikes_.xLogicalAt(tab + 1);
        std::optional<TabStop> stop;
        if (strikes_.at(tab).glyphKind == GlyphKind::rightTab)
            stop = {TabKind::right, paragraph_.measure};
        else if (strikes_.at(tab).glyphKind == GlyphKind::indent)
            stop = {TabKind::left, std::max(pen, 0.0f)};
        else
            stop = findTabStop(std::max({tabSegments_.back().tabPosition, pen, 0.0f}));
        if (!stop)
            break;
        float before = 0;
        if (stop->tabKind == TabKind::decimal)
            before = decimalTabOffset(stop->alignChar, tab, next);
        else if (stop->tabKind != TabKind::left)
            before = segmentWidth(tab, next) / (stop->tabKind == TabKind::centre ? 2 : 1);
        strikes_.shiftXLogical(tab + 1, std::max(stop->tabPosition - pen - before, 0.0f));
        tabSegments_.push_back({*stop, tab});
        tab = next;
    }
    return lastTab;
}

float FenlixLine::segmentWidth(int from, int to) const
{
    while (to > from + 1 && strikes_.at(to - 1).isBlank())
        --to;
    return to > from + 1 ? strikes_.xLogicalAt(to) - strikes_.xLogicalAt(from + 1) : 0;
}

// How much of the text behind the tab comes before the stop.
float FenlixLine::decimalTabOffset(char32_t alignChar, int tab, int next) const
{
    const CharBuffer& chars = engine_.chars;
    std::vector<std::uint8_t> levels;
    for (int i = tab + 1; i < std::min(next, visibleCount()); ++i)
        levels.push_back(chars.at(i).level);
    std::vector<int> order = VisualOrderFromLevels(levels);
    for (int& index : order)
        index += tab + 1;

    auto split = std::ranges::find_if(order, [&](int i) {
        return chars.at(i).code
            == (alignChar
                    ? alignChar
                    : engine_
                          .queryClientAttribute<char32_t>("WRS "_tag, "decv"_tag, chars.at(i).style)
                          .value_or('.'));
    });
    const bool alignsNumbers = alignChar == 0 || alignChar == '.' || alignChar == ','
        || alignChar == 0x060C || alignChar == 0x066B;
    if (split == order.end() && alignsNumbers) {
        const auto lastDigit = std::find_if(order.rbegin(), order.rend(), [&](int i) {
            return CodeRange{'0', '9'}.holds(chars.at(i).code);
        });
        if (lastDigit != order.rend())
            split = lastDigit.base();
    }
    float width = 0;
    for (const int i :
        paragraph_.rightToLeft ? std::span(split, order.end()) : std::span(order.begin(), split))
        width += strikes_.xLogicalAt(i + 1) - strikes_.xLogicalAt(i);
    return width;
}

void FenlixLine::alignLineStart()
{
    strikes_.shiftX(lineStart_, strikes_.xLogicalAt(lineStart_) - strikes_.xAt(lineStart_));
}

void FenlixLine::placeLineAtTab()
{
    const float start = strikes_.xAt(lineStart_);
    const float visibleWidth = strikes_.xAt(lineVisibleEnd()) - start;
    const float blankWidth = strikes_.xAt(lineEnd()) - strikes_.xAt(lineVisibleEnd());
    const float tabStart = strikes_.xAt(lineStart_ - 1);
    if (paragraph_.hasMethod() && lineNumber_ < std::ssize(tabSegments_)) {
        const TabSegment& stop = tabSegments_[lineNumber_];
        if (stop.tabKind == TabKind::left || stop.tabKind == TabKind::decimal)
            return;
        const float target
            = stop.tabPosition - visibleWidth / (stop.tabKind == TabKind::centre ? 2 : 1);
        for (int i = lineStart_; i < lineEnd(); ++i)
            strikes_.at(i).x += std::max(target, tabStart) - start;
    } else {
        strikes_.shiftX(lineStart_, tabStart - start);
    }

    const float blankStart = strikes_.xAt(lineVisibleEnd());
    const float room = strikes_.xAt(lineEnd()) - blankStart;
    if (blankWidth <= room || blankWidth <= 0)
        return;
    for (int i = lineVisibleEnd() + 1; i < lineEnd(); ++i)
        strikes_.at(i).x = blankStart + (strikes_.at(i).x - blankStart) * room / blankWidth;
}

void FenlixLine::fillTabLeaders()
{
    for (auto segment = tabSegments_.rbegin(); segment != tabSegments_.rend(); ++segment) {
        if (!segment->leader.empty() && segment->tabGlyph < strikes_.getCount())
            fillTabLeader(segment->tabGlyph, segment->leader);
    }
    engine_.syncChars();
}

void FenlixLine::fillTabLeader(int tab, std::u32string_view leader)
{
    constexpr int maxCopies = 10000;

    engine_.selectRunOfGlyph(tab);
    const int length = static_cast<int>(leader.size());
    StrikeBuffer pattern;
    pattern.insert(0, length, strikes_.at(tab));
    for (int k = 0; k < length; ++k)
        engine_.currentFont->getGlyphsForChar(leader[k], {&pattern.at(k).glyph, 1});
    pattern.width = engine_.advanceGlyphs(pattern, 0, length, 0);
    if (pattern.width <= 0)
        return;

    const auto advanceOf
        = [&](int copy) { return pattern.xAt(copy % length + 1) - pattern.xAt(copy % length); };
    const FenlixStrike original = strikes_.at(tab);
    float left = strikes_.xAt(tab + 1) - original.x;
    int copies = 0;
    while (copies < maxCopies && advanceOf(copies) <= left)
        left -= advanceOf(copies++);
    if (copies == 0)
        return;
    strikes_.insert(tab + 1, copies - 1, original);
    float pen = original.x;
    for (int copy = 0; copy < copies; ++copy) {
        FenlixStrike& strike = strikes_.at(tab + copy);
        strike.glyph = pattern.at(copy % length).glyph;
        strike.x = pen;
        strike.advanceAdjust = advanceOf(copy);
        pen += advanceOf(copy) + left / static_cast<float>(std::max(copies - 1, 1));
    }
    engine_.editLog.RecordMultiple(copies, tab);
}

}
