/*
 * Finds the bidirectional level and resolved class of each character in a paragraph, and turns
 * levels into visual order. `ResolveBidiLevels` reduces the classes to the standard ones, sets
 * levels from the embedding codes, then takes each run of one level through the weak rules, the
 * neutral rules and the implicit levels. The older variants share these steps, with differences
 * kept in `Habits` and a pass of their own for boundary neutrals. Classes and levels are changed
 * in place, so every step relies on what the one before it left.
 */
#include "forms/engine/shaping/unicode/bidi.h"

#include "forms/engine/shaping/unicode/languages.h"

#include <algorithm>
#include <numeric>

namespace shaping {

namespace {

using enum BidiClass;

// No rule applies to a character of this class.
constexpr auto noClass = static_cast<BidiClass>(0xFFFF);

bool isEmbeddingCode(BidiClass type)
{
    return type == LRE || type == LRO || type == RLE || type == RLO || type == PDF;
}

bool isNumber(BidiClass type)
{
    return type == EN || type == AN;
}

// Characters of these classes keep the run's level and their class, and end no sequence of
// neutrals.
bool isPassedOver(BidiClass type)
{
    return type == B || type == S || type == noClass;
}

BidiClass directionOf(int level)
{
    return level & 1 ? R : L;
}

BidiClass standardClass(BidiClass type)
{
    switch (type) {
    case plusOrMinus:
        return ES;
    case solidus:
    case noBreakSeparator:
        return CS;
    case softHyphen:
        return BN;
    default:
        // Relies on the standard classes lying between L and ON in the enum. Anything else not
        // named above becomes a plain neutral.
        return type >= L && type <= ON ? type : ON;
    }
}

// Where the variants part.
struct Habits {
    // The defaults serve the standard variants; `ResolveBidiLevels` replaces them for the older
    // ones.
    int maxLevel = 15;
    bool isLegacy = false;
    bool usesLanguages = false;
    bool signsBesideArabicNumbersAreRightToLeft = false;
    bool reportsEuropeanAfterSeparator = false;
};

void resolveExplicit(
    int baseLevel, int maxLevel, std::span<BidiClass> types, std::span<std::uint8_t> levels)
{
    struct Embedding {
        int level;
        BidiClass override;
    };
    // The first entry is the paragraph itself and is never popped, so a PDF too many does nothing.
    std::vector<Embedding> stack{{baseLevel, ON}};
    // Embeddings that were too deep to open. Each takes one later PDF, so that this PDF doesn't
    // close an outer embedding that did open.
    int unopened = 0;
    for (std::size_t i = 0; i < types.size(); ++i) {
        const BidiClass type = types[i];
        if (isEmbeddingCode(type) && type != PDF) {
            const int current = stack.back().level;
            // The next odd level for right-to-left, the next even one for left-to-right. From
            // level 1, RLE leads to 3 and LRE to 2.
            const int level = type == RLE || type == RLO ? (current + 1) | 1 : (current + 2) & ~1;
            if (level > maxLevel || unopened > 0)
                ++unopened;
            else
                stack.push_back({level, type == RLO ? R : type == LRO ? L : ON});
        }
        // Set after an opening code is pushed and before a PDF pops, so both codes get the level
        // of the text between them.
        levels[i] = static_cast<std::uint8_t>(stack.back().level);
        if (type == PDF && unopened > 0)
            --unopened;
        else if (type == PDF && stack.size() > 1)
            stack.pop_back();
        // From here on the codes are BN, which the weak and neutral rules don't see.
        if (isEmbeddingCode(type))
            types[i] = BN;
        else if (type != BN && stack.back().override != ON)
            types[i] = stack.back().override;
    }
}

// The characters of one level in a row, without those of class BN.
class LevelRun {
public:
    struct Item {
        // The place in the paragraph. It can differ from the place in `items`, because BN
        // characters are left out.
        std::size_t index;
        BidiClass type;
        bool hasArabicLanguage;
        bool isReportedAsEuropean = false;
    };

    // Settles marks and numbers by what comes before them, then separators and terminators by
    // their neighbours. An EN after L becomes L only at the very end, because the steps between
    // must still see it as a number.
    void resolveWeak(const Habits& habits, BidiClass paragraphDirection)
    {
        BidiClass previous = start;
        BidiClass strong = start;
        bool followsSeparator = false;
        for (std::size_t i = 0; i < items.size(); ++i) {
            BidiClass& type = items[i].type;
            // A mark takes the class before it. `previous` is set before AL turns into R below, so
            // a mark on an Arabic letter counts as AL too.
            previous = type = type == NSM ? previous : type;
            if (type == L || type == R || type == AL)
                strong = type;
            // True for all digits of a number that follows AN and CS. The AN may be an EN that was
            // changed earlier in this loop, as in AL EN CS EN.
            followsSeparator = type == EN
                && (followsSeparator || (i >= 2 && typeAt(i - 1) == CS && typeAt(i - 2) == AN));
            if (type == EN && strong == AL) {
                type = AN;
                items[i].isReportedAsEuropean
                    = followsSeparator && habits.reportsEuropeanAfterSeparator;
            } else if (type == AL) {
                type = R;
            } else if ((type == B || type == S) && habits.usesLanguages) {
                type = paragraphDirection;
            }
        }
        if (habits.isLegacy)
            resolveLegacyTerminators(habits);
        resolveSeparators(habits);
        // Terminators next to a European number join it, on either side and however many there
        // are: ET ET EN becomes EN EN EN.
        forEachSequence([](BidiClass type) { return type == ET; },
            [&](BidiClass before, BidiClass after) {
                if (before == EN || after == EN)
                    return EN;
                const bool isBesideArabic = before == AN || after == AN;
                return isBesideArabic && habits.signsBesideArabicNumbersAreRightToLeft ? R : ON;
            });
        strong = start;
        for (Item& item : items) {
            if (item.type == L || item.type == R)
                strong = item.type;
            else if (item.type == ES || item.type == CS)
                item.type = ON;
            else if (item.type == EN && strong == L)
                item.type = L;
        }
    }

    void resolveNeutral()
    {
        // These have their class written back already and take no part in what follows. Neutrals
        // on both sides of one then form a single sequence.
        std::erase_if(items, [&](const Item& item) { return isPassedOver(item.type); });
        // Numbers count as right-to-left beside neutrals. In R ON EN the neutral becomes R.
        const auto side = [](BidiClass type) { return type == L ? L : R; };
        forEachSequence([](BidiClass type) { return type == WS || type == ON; },
            [&](BidiClass before, BidiClass after) {
                return side(before) == side(after) ? side(before) : directionOf(level);
            });
    }

    // Text against the run's direction goes up to the next level that suits it, and numbers go to
    // an even one. At level 0, R gets 1 and numbers 2; at level 1, both L and numbers get 2.
    int implicitLevel(BidiClass type) const
    {
        if (level & 1)
            return type == R ? level : level + 1;
        return type == L ? level : type == R ? level + 1 : level + 2;
    }

    std::vector<Item> items;
    int level = 0;
    BidiClass start = L;
    BidiClass end = L;

private:
    // One before the first is the start, one after the last the end.
    BidiClass typeAt(std::size_t i) const
    {
        return i < items.size() ? items[i].type : i == items.size() ? end : start;
    }

    template <class Belongs, class Resolve> void forEachSequence(Belongs belongs, Resolve resolve)
    {
        // `after` is the first item that doesn't belong, so the next search starts behind it. An
        // empty sequence still calls `resolve`, but nothing is written.
        for (std::size_t first = 0, after = 0; first < items.size(); first = after + 1) {
            for (after = first; after < items.size() && belongs(items[after].type);)
                ++after;
            // For the first item the index wraps around to the largest value, which `typeAt`
            // answers with the start.
            const BidiClass type = resolve(typeAt(first - 1), typeAt(after));
            for (std::size_t i = first; i < after; ++i)
                items[i].type = type;
        }
    }

    void resolveLegacyTerminators(const Habits& habits)
    {
        for (std::size_t i = 1; i < items.size(); ++i) {
            if (items[i].type != ET || !isNumber(typeAt(i + 1)))
                continue;
            if (typeAt(i - 1) == R)
                items[i].type = R;
            else if (isNumber(typeAt(i - 1)) && !habits.usesLanguages)
                items[i].type = noClass;
        }
    }

    void resolveSeparators(const Habits& habits)
    {
        // Starts at 1, because what precedes the run is a direction and never a number.
        for (std::size_t i = 1; i < items.size(); ++i) {
            Item& item = items[i];
            const BidiClass around = typeAt(i - 1);
            // A separator joins only two numbers of the same kind. As changes are made in place,
            // EN CS EN CS EN becomes EN throughout.
            if (!isNumber(around) || typeAt(i + 1) != around)
                continue;
            if (item.type == CS)
                item.type = around;
            else if (around == EN && habits.usesLanguages && (item.type == ES || item.type == ET))
                item.type = item.hasArabicLanguage ? R : EN;
            else if (around == EN && item.type == ES)
                item.type = EN;
        }
    }
};

// BN characters are skipped and don't end a run, so their class and level stay as the explicit
// step left them.
void resolveRuns(int baseLevel, const Habits& habits, std::span<BidiClass> types,
    std::span<std::uint8_t> levels, std::span<const LanguageCode> languages)
{
    LevelRun run;
    int levelBefore = baseLevel;
    const auto finishRun = [&](int levelAfter) {
        // The higher of two adjoining levels gives the direction at their border. Between levels 0
        // and 1 it is R for both runs.
        run.start = directionOf(std::max(run.level, levelBefore));
        run.end = directionOf(std::max(run.level, levelAfter));
        run.resolveWeak(habits, directionOf(baseLevel));
        // Written before the neutral step, which removes some items from the run. Their class
        // would be lost otherwise.
        for (const LevelRun::Item& item : run.items)
            types[item.index] = item.type;
        run.resolveNeutral();
        for (const LevelRun::Item& item : run.items) {
            // Only the class is reported as European. The level still comes from AN.
            types[item.index] = item.isReportedAsEuropean ? EN : item.type;
            levels[item.index] = static_cast<std::uint8_t>(run.implicitLevel(item.type));
        }
        levelBefore = run.level;
        run.items.clear();
    };
    for (std::size_t i = 0; i < types.size(); ++i) {
        if (types[i] == BN)
            continue;
        if (!run.items.empty() && levels[i] != run.level)
            finishRun(levels[i]);
        run.level = levels[i];
        const LanguageCode language = languages.empty() ? 0 : BaseLanguage(languages[i]);
        run.items.push_back(
            {i, types[i], language == languages::arabic || language == languages::farsi});
    }
    // The text ends against the paragraph's level. If every character was BN, the run is empty and
    // nothing changes.
    finishRun(baseLevel);
}

// In the older variants BN is a neutral like any other, but one that the weak rules don't see.
void resolveLegacyBoundaryNeutrals(int baseLevel, std::span<BidiClass> types,
    std::span<std::uint8_t> levels, std::span<const std::uint8_t> embedding)
{
    // `after` stays at `first` when the character there is no boundary neutral, so the step is at
    // least one.
    for (std::size_t first = 0, after = 0; first < types.size();
         first = std::max(after, first + 1)) {
        const int level = embedding[first];
        const auto levelAt
            = [&](std::size_t i) { return i < types.size() ? embedding[i] : baseLevel; };
        const auto isInRun
            = [&](std::size_t i) { return i < types.size() && embedding[i] == level; };
        const auto isAgainstRun = [&](std::size_t i) {
            // Beyond the run or the text, the border direction takes the place of a class, as in
            // `resolveRuns`.
            const BidiClass type = isInRun(i) ? types[i] : directionOf(std::max(level, levelAt(i)));
            return (type == L ? L : R) != directionOf(level);
        };
        for (after = first; isInRun(after) && (types[after] == BN || isPassedOver(types[after]));)
            ++after;
        // Only where both sides run against the embedding does the sequence join them. A BN
        // between two R at level 0 goes to 1 and becomes R.
        const bool isRaised = isAgainstRun(first - 1) && isAgainstRun(after);
        for (std::size_t i = first; i < after; ++i) {
            if (types[i] == BN)
                types[i] = directionOf(levels[i] += isRaised);
        }
    }
}

// Expects `levels` to be filled in already and corrects only characters that can't be seen and
// whitespace that ends a line or stands before a separator.
void resolveWhitespace(
    int baseLevel, std::span<const BidiClass> types, std::span<std::uint8_t> levels)
{
    const auto isInvisible = [](BidiClass type) { return type == BN || isEmbeddingCode(type); };
    const auto base = static_cast<std::uint8_t>(baseLevel);
    for (std::size_t i = 0; i < types.size(); ++i) {
        if (isInvisible(types[i]))
            levels[i] = i > 0 ? levels[i - 1] : base;
    }
    bool isTrailing = true;
    for (std::size_t i = types.size(); i-- > 0;) {
        const BidiClass type = types[i];
        // Goes backwards from the end. A separator always starts a new trailing stretch, and the
        // first visible character before it ends the stretch.
        isTrailing = type == S || type == B || (isTrailing && (type == WS || isInvisible(type)));
        if (isTrailing)
            levels[i] = base;
    }
}

}

// AL counts as right-to-left. Text without a strong character counts as left-to-right.
bool StartsRightToLeft(std::span<const BidiClass> classes)
{
    const auto strong = std::ranges::find_if(
        classes, [](BidiClass type) { return type == L || type == R || type == AL; });
    return strong != classes.end() && *strong != L;
}

// `levels` and `resolved` need room for every character. `languages` may be empty, and then no
// character counts as Arabic or Farsi.
void ResolveBidiLevels(unsigned options, std::span<const BidiClass> classes,
    std::span<std::uint8_t> levels, std::span<BidiClass> resolved,
    std::span<const LanguageCode> languages, BidiVariant variant)
{
    if (classes.empty())
        return;
    std::ranges::transform(classes, resolved.begin(), standardClass);
    int baseLevel = options & bidiRightToLeft;
    Habits habits;
    if (variant == 1 || variant >= standardBidiVariant) {
        if (options & bidiWhitespaceOnly)
            return resolveWhitespace(baseLevel, resolved, levels);
        if (options & bidiDirectionFromText)
            baseLevel = StartsRightToLeft(resolved);
        // A closing paragraph separator is hidden from the rules as BN, while separators and
        // spaces inside the text become neutrals.
        if (resolved.back() == B)
            resolved.back() = BN;
        std::ranges::replace_if(
            resolved, [](BidiClass type) { return type == S || type == WS || type == B; }, ON);
        habits.reportsEuropeanAfterSeparator = !(options & bidiArabicNumbersAfterSeparator);
    } else {
        habits = {61, true, variant != 2, variant == 0 || variant == 4};
    }
    resolveExplicit(baseLevel, habits.maxLevel, resolved, levels);
    // Variants above the standard one stop at the levels of the embedding codes.
    if (variant > standardBidiVariant)
        return;
    if (!habits.isLegacy)
        return resolveRuns(baseLevel, habits, resolved, levels, languages);
    // Copied because `resolveRuns` overwrites the levels, and the pass after it needs the runs as
    // the embedding codes made them.
    const std::vector embedding(levels.begin(), levels.end());
    resolveRuns(baseLevel, habits, resolved, levels, languages);
    resolveLegacyBoundaryNeutrals(baseLevel, resolved, levels, embedding);
}

// The result holds, for each place from left to right, the index of the character shown there.
// Levels 0 1 2 2 1 give 0 4 2 3 1.
std::vector<int> VisualOrderFromLevels(std::span<const std::uint8_t> levels)
{
    std::vector<int> order(levels.size());
    std::iota(order.begin(), order.end(), 0);
    std::vector<std::size_t> starts; // of the open sequence of each level from 1 on
    // Goes one step past the end, with level 0, to close every sequence that is still open.
    for (std::size_t i = 0; i <= levels.size(); ++i) {
        const std::size_t level = i < levels.size() ? levels[i] : 0;
        // Closes the highest level first, so inner sequences are turned before the ones around
        // them. In the example above, 2 and 3 are swapped at index 4, then 1 to 4 are reversed at
        // the end.
        for (; starts.size() > level; starts.pop_back())
            std::reverse(order.begin() + starts.back(), order.begin() + i);
        // A jump over several levels opens them all at the same place. Starting at level 2, the
        // text is reversed twice and stays left-to-right.
        starts.resize(level, i);
    }
    return order;
}

}
