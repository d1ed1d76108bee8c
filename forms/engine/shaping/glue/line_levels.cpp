/*
 * Gives each character of a line its bidirectional level. For a line on its own, the text is
 * resolved once with the runs that go against the line blanked out, then those runs are resolved
 * by themselves and written over the first result. For a line cut from a paragraph the levels are
 * already there, and just tabs, the white space before them and the line's end are reset.
 */
#include "forms/engine/shaping/glue/line_levels.h"

#include "forms/engine/shaping/glue/run_control.h"
#include "forms/engine/text/display/line/line_base.h"

namespace shaping {

namespace {

// Neutral unless the run's direction is against that of the line.
std::uint32_t overrideOf(const xqTextDispRun& run, bool isLineRightToLeft)
{
    const std::uint32_t direction
        = run.getAttr() ? run.getAttr()->getEnum(xqTextAttr::RunDirection) : 0;
    const bool isOfLine
        = direction == (isLineRightToLeft ? xqTextAttr::rightToLeft : xqTextAttr::leftToRight);
    return isOfLine ? xqTextAttr::neutral : direction;
}

// Adjoining runs with the same override, resolved as one text; `end` is exclusive.
struct OverrideSpan {
    std::size_t start, end;
    std::uint32_t direction;
};

// Two brackets of a pair go one way: that of the line, unless all letters between them and the
// last one before them go against it.
void resolveBrackets(std::u32string_view text, std::span<BidiClass> classes, bool rightToLeft)
{
    using enum BidiClass;
    // The state of the scan at an opening bracket. Comparing its letter counts with those at the
    // closing one tells what stands between them.
    struct Open {
        std::size_t index;
        bool followsOther;
        std::size_t ownLetters, otherLetters;
    };
    const BidiClass own = rightToLeft ? R : L, other = rightToLeft ? L : R;
    std::vector<Open> open;
    Open now{};
    for (; now.index < classes.size(); ++now.index) {
        BidiClass& type = classes[now.index];
        const char32_t code = text[now.index];
        if (type == L || type == R || type == AL) {
            // In a right-to-left line L is the other direction; in a left-to-right line R and AL
            // are.
            now.followsOther = (type == L) == rightToLeft;
            ++(now.followsOther ? now.otherLetters : now.ownLetters);
            continue;
        }
        // Or one that is never closed would bear on all text behind it.
        if (!open.empty() && now.index - open.back().index > longestBracketPair)
            open.clear();
        if (type == ON && (code == '(' || code == '[' || code == '{')) {
            // Compared with the innermost open bracket alone: in "([)" the last one meets "[" and
            // stays neutral.
            open.push_back(now);
        } else if (type == ON && !open.empty() && GetMirrorChar(code) == text[open.back().index]) {
            const Open start = open.back();
            open.pop_back();
            // No letters between them, so both stay neutral for the resolver.
            if (now.ownLetters == start.ownLetters && now.otherLetters == start.otherLetters)
                continue;
            // In a left-to-right line, Hebrew in brackets after a Hebrew letter makes the pair R;
            // after a Latin letter, or at the start of the line, it makes it L. The result is kept
            // in `now`, so the closing bracket counts as the last letter for what follows.
            now.followsOther = now.ownLetters == start.ownLetters && start.followsOther;
            type = classes[start.index] = now.followsOther ? other : own;
        }
    }
}

}

void ResolveLineLevels(const xqTextDispLineBase& line, std::span<std::uint8_t> levels)
{
    const std::size_t count = levels.size();
    std::vector<BidiClass> ownClasses(count), resolved(count);
    std::ranges::transform(line.getContent().characters, ownClasses.begin(),
        [](char32_t code) { return GetBidiClass(code); });
    std::vector<BidiClass> classes = ownClasses;
    std::vector<LanguageCode> languages(count);
    std::vector<OverrideSpan> spans;
    for (const auto& run : line.getContent().runs) {
        std::fill_n(languages.begin() + run.start, run.count,
            OMRAClientControl::shared().getLanguageCode(StyleOf(run)));
        const std::uint32_t direction = overrideOf(run, line.flags.isRightToLeft);
        if (direction == xqTextAttr::neutral)
            continue;
        // BN is what the bidi algorithm passes over, so the text around the run is resolved as if
        // it were not there. `ownClasses` keeps the real classes for the second pass.
        std::fill_n(classes.begin() + run.start, run.count, BidiClass::BN);
        if (spans.empty() || spans.back().end != run.start || spans.back().direction != direction)
            spans.push_back({run.start, 0, direction});
        spans.back().end = run.end();
    }

    const auto resolve = [&](std::span<const BidiClass> all, std::size_t start, std::size_t length,
                             bool rightToLeft) {
        ResolveBidiLevels(rightToLeft, all.subspan(start, length), levels.subspan(start, length),
            std::span(resolved).subspan(start, length), std::span(languages).subspan(start, length),
            standardBidiVariant);
    };
    resolveBrackets(line.getContent().characters, classes, line.flags.isRightToLeft);
    // Must come before the spans, since it writes levels inside them too.
    resolve(classes, 0, count, line.flags.isRightToLeft);
    for (const OverrideSpan& span : spans) {
        resolve(ownClasses, span.start, span.end - span.start,
            span.direction != xqTextAttr::leftToRight);
        // Two more keeps a level odd or even, and so its direction. A left-to-right span in a
        // right-to-left line goes from 0 to 2, above the line's own 1.
        for (std::size_t i = span.start; i < span.end; ++i)
            levels[i] += 2;
    }
    // Or a joiner would cut its word in two.
    for (std::size_t i = 1; i < count; ++i) {
        if (ownClasses[i] == BidiClass::BN)
            levels[i] = levels[i - 1];
    }
}

void MarkParagraphLevels(const xqTextDispLineBase& line, std::span<std::uint8_t> levels)
{
    const std::uint8_t base = line.flags.isRightToLeft;
    bool leadsToTab = false;
    // From the back, so that a tab is met before the white space leading to it. In "a", space,
    // space, tab, the tab and both spaces get the base level, and "a" ends the stretch.
    for (std::size_t i = levels.size(); i-- > 0;) {
        leadsToTab = line.getTabOrAlignAt(i)
            || (leadsToTab && BidiClassOf(line.getClassWord(i)) == xqBidiClass::WS);
        if (leadsToTab || i >= line.getVisibleEnd())
            levels[i] = base;
    }
}

}
