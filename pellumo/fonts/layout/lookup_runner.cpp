/*
 * Applies substitution and positioning lookups to a run of glyphs that is reached only through
 * callbacks. run() walks the positions, apply() for a lookup tries its subtables in turn, and the
 * overload for the kind of rule matches neighbours and changes the run. Contexts lead back into
 * apply() for their nested lookups. These paths share three things that each change must keep
 * right: count_ follows the length of the run, glyphsSeen_ holds each glyph put in, and stepsLeft_
 * falls with the work until everything stops.
 */
#include "pellumo/fonts/layout/lookup_runner.h"

#include <algorithm>

namespace pellumo::fonts::layout {

namespace {

// A line goes through several calls, each of which may grow it by this much.
constexpr std::int64_t maxGrowthFactor = 4;
// Gives short runs some room in both limits: 2 glyphs may grow to 2 * 4 + 32 = 40, and get (2 +
// 32) * 2048 = 69632 steps.
constexpr std::int64_t spareGlyphs = 32;
constexpr std::int64_t stepsPerGlyph = 2048;
constexpr int forwards = 1;
constexpr int backwards = -1;

}

LookupRunner::LookupRunner(
    FontFacts font, LayoutTable& table, TpxLayoutCallbacks& run, int glyphCount)
    : font_(font)
    , table_(table)
    , run_(run)
    , count_(glyphCount)
    , maxCount_(glyphCount * maxGrowthFactor + spareGlyphs)
    , stepsLeft_((glyphCount + spareGlyphs) * stepsPerGlyph)
{
    // Substitutions add their glyphs later. Those that vanish are not taken out, which may cost a
    // needless walk but never skips a lookup that could apply.
    for (int position = 0; position < count_; ++position)
        glyphsSeen_.add(run_.glyph(position));
}

void LookupRunner::run(std::size_t lookupIndex, std::span<const int> featureIndices)
{
    if (!step())
        return;
    const Lookup& lookup = table_.lookup(lookupIndex);
    // Saves the walk when no glyph seen so far can start this lookup.
    if (!lookup.firstGlyphs.mayMeet(glyphsSeen_))
        return;
    featureIndices_ = featureIndices;
    // The range test reads featureIndices_, so that must be set before the first call, also for
    // the matching further down.
    const auto applyAt = [&](int position) {
        const Glyph glyph = run_.glyph(position);
        if (!lookup.firstGlyphs.mayHold(glyph) || font_.definitions.isIgnored(glyph, lookup.flags)
            || !isInRange(position, position))
            return nowhere;
        return apply(lookup, position, glyph);
    };
    // The result isn't needed here, as the walk goes down by one in any case. Glyphs behind the
    // position are already replaced when a lookahead meets them.
    if (lookup.runsBackwards) {
        for (int position = count_ - 1; position >= 0 && step(); --position)
            applyAt(position);
        return;
    }
    // The next position may be the same one, when a glyph was replaced by nothing and its follower
    // moved up. The steps bound the loop even then.
    for (int position = 0; position < count_ && step();) {
        const int next = applyAt(position);
        position = next == nowhere ? position + 1 : next;
    }
}

// The first subtable that applies ends the lookup at this place. One that covers the glyph but
// whose rules don't match leaves it to the next.
int LookupRunner::apply(const Lookup& lookup, int position, Glyph glyph)
{
    for (const Subtable& subtable : lookup.subtables) {
        if (!step())
            break;
        const auto index = subtable.coverage->coverageIndex(glyph);
        if (!index)
            continue;
        const Place place{position, glyph, *subtable.coverage, *index, lookup.flags};
        const int next
            = std::visit([&](const auto& rules) { return apply(rules, place); }, subtable.rules);
        if (next != nowhere)
            return next;
    }
    return nowhere;
}

int LookupRunner::neighbour(int position, int direction, LookupFlags flags)
{
    for (position += direction; position >= 0 && position < count_ && step();
         position += direction) {
        const Glyph glyph = run_.glyph(position);
        // A glyph number outside the font ends the search instead of being passed over, so no
        // match reaches across it.
        if (glyph >= font_.glyphCount)
            break;
        if (!font_.definitions.isIgnored(glyph, flags))
            return position;
    }
    return nowhere;
}

template <class Items, class Matches>
bool LookupRunner::matchInput(const Place& place, const Items& later, Matches matches, Input& input)
{
    // The first glyph is not in the list, as the coverage has matched it already. So 63 later
    // items fill the 64 positions, and more are refused.
    if (later.size() >= maxInputLength)
        return false;
    input.positions[0] = place.position;
    input.length = 1;
    for (const auto& item : later) {
        const int position = neighbour(input.last(), forwards, place.flags);
        if (position == nowhere || !matches(item, run_.glyph(position)))
            return false;
        input.positions[input.length++] = position;
    }
    // A lone glyph needs no further test, since run() has made it for the place it starts from. A
    // longer input must lie within a feature's range as a whole.
    return later.empty() || isInRange(place.position, input.last());
}

template <class Items, class Matches>
bool LookupRunner::matchContext(
    int from, int direction, LookupFlags flags, const Items& items, Matches matches)
{
    // Each item moves `from` one glyph further, so items are listed from the nearest outwards. The
    // feature ranges aren't asked: glyphs outside them may still serve as context.
    return std::ranges::all_of(items, [&](const auto& item) {
        from = neighbour(from, direction, flags);
        return from != nowhere && matches(item, run_.glyph(from));
    });
}

int LookupRunner::substitute(int position, Glyph glyph)
{
    // A refused glyph counts as not applied, so that a later subtable gets its chance.
    if (glyph >= font_.glyphCount)
        return nowhere;
    glyphsSeen_.add(glyph);
    run_.substitute(position, glyph);
    return position + 1;
}

int LookupRunner::apply(const DeltaSubstitution& rules, const Place& place)
{
    // Glyph numbers wrap at 16 bits: glyph 10 with a delta of 65530 gives 65540, which becomes 4.
    return substitute(place.position, (place.glyph + rules.delta) & 0xFFFF);
}

int LookupRunner::apply(const SingleSubstitution& rules, const Place& place)
{
    return substitute(place.position, rules.glyphs[place.coverageIndex]);
}

int LookupRunner::apply(const MultipleSubstitution& rules, const Place& place)
{
    const auto& glyphs = rules.sequences[place.coverageIndex];
    const int length = static_cast<int>(glyphs.size());
    stepsLeft_ -= length;
    // The characters of a run need a glyph to belong to.
    const int newCount = count_ + length - 1;
    // Everything is checked before anything changes, so a refusal leaves the run and count_ as
    // they were.
    if (newCount == 0 || newCount > maxCount_
        || std::ranges::any_of(glyphs, [&](Glyph glyph) { return glyph >= font_.glyphCount; }))
        return nowhere;
    for (const Glyph glyph : glyphs)
        glyphsSeen_.add(glyph);
    run_.substituteMultiple(place.position, glyphs);
    count_ = newCount;
    // Goes on behind the new glyphs, so this lookup doesn't visit its own output: three glyphs put
    // at 5 give 8. An empty sequence gives 5 again, where the next glyph now is.
    return place.position + length;
}

int LookupRunner::apply(const AlternateSubstitution& rules, const Place& place)
{
    int value = 1;
    // The first feature whose range holds the glyph decides. Its value counts from 1, so 2 takes
    // alternates[1]; anything lower counts as 1, and a value beyond the list applies nothing.
    for (const int& feature : featureIndices_) {
        if (run_.isInRange(place.position, place.position, {&feature, 1})) {
            value = std::max(run_.featureValue(place.position, feature), 1);
            break;
        }
    }
    const Numbers& alternates = rules.alternates[place.coverageIndex];
    return value <= std::ssize(alternates) ? substitute(place.position, alternates[value - 1])
                                           : nowhere;
}

int LookupRunner::apply(const LigatureSubstitution& rules, const Place& place)
{
    Input input;
    // The first ligature that matches wins, so the order within the set matters where one is the
    // beginning of another.
    for (const auto& ligature : rules.sets[place.coverageIndex]) {
        if (!step())
            break;
        if (ligature.glyph >= font_.glyphCount
            || !matchInput(place, ligature.laterComponents, std::equal_to<Glyph>(), input))
            continue;
        glyphsSeen_.add(ligature.glyph);
        // Positions 4, 5, 6 span as many places as the input has glyphs. With 4 and 6 the span is
        // 3 for 2 glyphs: one was passed over and must survive, so the positions are listed.
        if (input.last() - place.position + 1 == input.length)
            run_.ligate(place.position, input.last() + 1, ligature.glyph);
        else
            run_.ligateListed(std::span(input.positions).first(input.length), ligature.glyph);
        count_ -= input.length - 1;
        // Counts in the shortened run. Components at 4 and 6 leave the ligature at 4 and the
        // passed glyph at 5, so the walk goes on at 6 + 1 - 1 = 6.
        return input.last() + 1 - (input.length - 1);
    }
    return nowhere;
}

int LookupRunner::apply(const ReverseSubstitution& rules, const Place& place)
{
    const auto covers
        = [](const GlyphMap* coverage, Glyph glyph) { return coverage->covers(glyph); };
    // Applies only from the backward walk itself, not as the action of a context. The input is one
    // glyph, so both contexts start from it.
    if (nesting_ > 0
        || !matchContext(place.position, backwards, place.flags, rules.backtrack, covers)
        || !matchContext(place.position, forwards, place.flags, rules.lookahead, covers))
        return nowhere;
    return substitute(place.position, rules.glyphs[place.coverageIndex]);
}

int LookupRunner::apply(const Context& context, const Place& place)
{
    // Chooses the rules by the first glyph: by its coverage index, by its class, or, for
    // coverages, the only set looked at, number 0.
    std::size_t set = 0;
    if (context.format == Context::Format::glyphs)
        set = place.coverageIndex;
    else if (context.format == Context::Format::classes)
        set = context.inputClasses->classOf(place.glyph);
    if (set >= context.ruleSets.size())
        return nowhere;

    // What an item means depends on the format: an index into the coverages, a class, or the glyph
    // number itself, for which there are no classes.
    const auto matcher = [&context](const GlyphMap* classes) {
        return [&context, classes](std::size_t item, Glyph glyph) {
            if (context.format == Context::Format::coverages)
                return context.coverages[item]->covers(glyph);
            return item == (classes ? classes->classOf(glyph) : glyph);
        };
    };
    Input input;
    for (const Context::Rule& rule : context.ruleSets[set]) {
        if (!step())
            break;
        // Lookahead starts behind the last input glyph, backtrack before the first. A match
        // without actions still counts as applied, which keeps later rules and subtables from this
        // place.
        if (matchInput(place, rule.laterInput, matcher(context.inputClasses), input)
            && matchContext(input.last(), forwards, place.flags, rule.lookahead,
                matcher(context.lookaheadClasses))
            && matchContext(place.position, backwards, place.flags, rule.backtrack,
                matcher(context.backtrackClasses)))
            return applyActions(rule.actions, input);
    }
    return nowhere;
}

// An action counts in the input as the actions before it have left it.
int LookupRunner::applyActions(std::span<const Context::Action> actions, Input& input)
{
    int end = input.last() + 1;
    // At the deepest level the context still counts as matched, but its actions are left out. This
    // stops lookups that call each other in a circle.
    if (nesting_ == maxNesting)
        return end;
    ++nesting_;
    for (const auto [index, lookup] : actions) {
        if (!step())
            break;
        // Earlier actions may have shortened the input or the run, so both are checked anew for
        // each action.
        if (index >= input.length || input.positions[index] >= count_)
            continue;
        const int position = input.positions[index];
        const int countBefore = count_;
        apply(table_.lookup(lookup), position, run_.glyph(position));
        // Measured by the run's length, since a nested context can change it several levels down
        // and the returned position doesn't tell by how much.
        const int growth = count_ - countBefore;
        if (growth == 0)
            continue;
        end = std::max(end + growth, position);
        // Keeps the move below inside the array; the remaining actions are dropped.
        if (input.length + growth > maxInputLength)
            break;

        // New glyphs follow the one acted on, and those that went were the next of the input.
        int* const later = input.positions.data() + index + 1;
        int* const inputEnd = input.positions.data() + input.length;
        // Shrinking can take out no more entries than follow the one acted on. With one entry left
        // and a growth of -2, the change is -1.
        const int change = std::max<int>(growth, later - inputEnd);
        for (int* moved = later; moved != inputEnd; ++moved)
            *moved = std::max(*moved + growth, position);
        // Say the input is 3, 4, 5 and the action is at 3. If that glyph becomes two, the later
        // entries turn into 5 and 6, move up a slot, and 4 fills the gap: 3, 4, 5, 6. If 3 and 4
        // ligate, they turn into 3 and 4, and the first is overwritten: 3, 4.
        if (change < 0)
            std::copy(later - change, inputEnd, later);
        else
            std::copy_backward(later, inputEnd, inputEnd + change);
        for (int added = 0; added < change; ++added)
            later[added] = position + 1 + added;
        input.length += change;
    }
    --nesting_;
    return end;
}

TpxLayoutPoint LookupRunner::toEms(int x, int y) const
{
    return {static_cast<float>(x) * font_.emsPerUnit, static_cast<float>(y) * font_.emsPerUnit};
}

int LookupRunner::adjust(int position, Value value)
{
    // An adjustment of nothing spares the callback but still counts as applied. So a pair listed
    // with zeros shields itself from later subtables.
    if (value.xPlacement || value.yPlacement || value.xAdvance || value.yAdvance) {
        run_.adjust(position, toEms(value.xPlacement, value.yPlacement),
            toEms(value.xAdvance, value.yAdvance));
    }
    return position + 1;
}

int LookupRunner::adjustPair(int first, int second, const ValuePair& values, bool takesSecond)
{
    if (!isInRange(first, second))
        return nowhere;
    adjust(first, values.first);
    // A second glyph that takes no value of its own may start the next pair: for glyphs at 2 and 3
    // the walk goes on at 3, otherwise at 4.
    return takesSecond ? adjust(second, values.second) : second;
}

int LookupRunner::apply(const CommonAdjustment& rules, const Place& place)
{
    return adjust(place.position, rules.value);
}

int LookupRunner::apply(const SingleAdjustment& rules, const Place& place)
{
    return adjust(place.position, rules.values[place.coverageIndex]);
}

int LookupRunner::apply(const GlyphPairAdjustment& rules, const Place& place)
{
    const int second = neighbour(place.position, forwards, place.flags);
    if (second == nowhere)
        return nowhere;
    const Glyph glyph = run_.glyph(second);
    const auto& pairs = rules.sets[place.coverageIndex];
    // The search needs the pairs sorted by second glyph. A pair that isn't found leaves the place
    // to the next subtable.
    const auto pair
        = std::ranges::lower_bound(pairs, glyph, {}, &GlyphPairAdjustment::Pair::secondGlyph);
    if (pair == pairs.end() || pair->secondGlyph != glyph)
        return nowhere;
    return adjustPair(place.position, second, pair->values, rules.takesSecond);
}

int LookupRunner::apply(const ClassPairAdjustment& rules, const Place& place)
{
    const int second = neighbour(place.position, forwards, place.flags);
    if (second == nowhere)
        return nowhere;
    const std::size_t row = rules.firstClasses->classOf(place.glyph);
    const std::size_t column = rules.secondClasses->classOf(run_.glyph(second));
    if (row >= rules.firstCount || column >= rules.secondCount)
        return nowhere;
    // The values lie row by row, a row for each first class: with 10 second classes, row 2 and
    // column 3 give 23.
    return adjustPair(
        place.position, second, rules.values[row * rules.secondCount + column], rules.takesSecond);
}

int LookupRunner::apply(const CursiveAttachment& rules, const Place& place)
{
    const Anchor& entry = rules.glyphs[place.coverageIndex].entry;
    const int earlier = entry ? neighbour(place.position, backwards, place.flags) : nowhere;
    if (earlier == nowhere || !isInRange(earlier, place.position))
        return nowhere;
    // The earlier glyph must be covered by this same subtable, as its exit anchor comes from
    // there. That exit is joined to the entry of the glyph at this place.
    const auto index = place.coverage.coverageIndex(run_.glyph(earlier));
    if (!index || !rules.glyphs[*index].exit)
        return nowhere;
    const Point exit = *rules.glyphs[*index].exit;
    run_.attach(
        earlier, place.position, true, true, toEms(exit.x, exit.y), toEms(entry->x, entry->y));
    return place.position + 1;
}

// The last answer serves the next mark, too: some texts have thousands on one letter. Nothing is
// substituted any more while marks are attached.
int LookupRunner::baseBefore(int mark)
{
    constexpr LookupFlags flags{LookupFlags::ignoreMarks};
    // With a base at 4 and marks at 5, 6 and 7, only the first needs a search. The last glyph must
    // itself be one that the search passes over, or it would be the answer. The test for 0 matters
    // at the start, when nowhere + 1 equals position 0.
    const bool isBehindSameBase = mark == lastMark_
        || (mark == lastMark_ + 1 && lastMark_ >= 0 && run_.glyph(lastMark_) < font_.glyphCount
            && font_.definitions.isIgnored(run_.glyph(lastMark_), flags));
    if (!isBehindSameBase)
        lastBase_ = neighbour(mark, backwards, flags);
    lastMark_ = mark;
    return lastBase_;
}

int LookupRunner::findMarkTarget(MarkAttachment::Target target, const Place& place)
{
    if (target != MarkAttachment::Target::mark)
        return baseBefore(place.position);

    const auto is = [&](int position, TpxGlyphClassValue value) {
        return position != nowhere && font_.definitions.classOf(run_.glyph(position)) == value;
    };
    // Bases and ligatures must end this search, even if the lookup ignores them. The mark set or
    // attachment class stays in force, so marks that it filters out are still passed over.
    LookupFlags flags = place.flags;
    flags.bits
        &= ~(LookupFlags::ignoreBases | LookupFlags::ignoreLigatures | LookupFlags::ignoreMarks);
    const int mark = neighbour(place.position, backwards, flags);
    if (!is(mark, TpxGlyphClassValue::mark))
        return nowhere;
    // Marks of different components follow each other behind their ligature, but don't stack.
    if (is(baseBefore(mark), TpxGlyphClassValue::ligature)
        && run_.glyphClass(mark) != run_.glyphClass(place.position))
        return nowhere;
    return mark;
}

int LookupRunner::apply(const MarkAttachment& rules, const Place& place)
{
    const MarkAttachment::Mark& mark = rules.marks[place.coverageIndex];
    const int target = mark.anchor ? findMarkTarget(rules.target, place) : nowhere;
    if (target == nowhere)
        return nowhere;
    const auto index = rules.targetCoverage->coverageIndex(run_.glyph(target));
    if (!index || rules.targets[*index].empty())
        return nowhere;
    const auto& anchors = rules.targets[*index];
    // Anchors lie component by component, one for each mark class: 6 anchors with 2 classes make 3
    // components, the last being 2. A mark on component 1 with class 1 takes anchor 1 * 2 + 1 = 3.
    const int lastComponent = static_cast<int>(anchors.size() / rules.classCount) - 1;
    // A component number outside the ligature is brought to its nearest end, which keeps the index
    // within the anchors.
    const int component
        = lastComponent > 0 ? std::clamp(run_.glyphClass(place.position), 0, lastComponent) : 0;
    const Anchor& anchor = anchors[component * rules.classCount + mark.markClass];
    if (!anchor)
        return nowhere;
    run_.attach(target, place.position, false, true, toEms(anchor->x, anchor->y),
        toEms(mark.anchor->x, mark.anchor->y));
    return place.position + 1;
}

}
