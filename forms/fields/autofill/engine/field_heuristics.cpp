/*
 * Finds the remembered fields that resemble the one being filled in, and weighs them. One
 * heuristic compares names, another the values that both fields have held, and the aggregate mixes
 * their results by weight into a short list that adds up to 1. From such a list the last class
 * works out which types of value to expect. Parameters have to be set by read or setDefaults
 * before anything is ranked, because the damping starts at 0 and the aggregate without members.
 */
#include "forms/fields/autofill/engine/field_heuristics.h"

#include "pellumo/api/ascii.h"

#include <cmath>

namespace {

constexpr std::size_t minimumLength = 4; // of a name, and of what two have in common
constexpr std::size_t mostCandidates = 100;
constexpr std::string_view newCategory = "NEW_CATEGORY";

// Replaces what is in values, so callers can use one object in a loop. Entries with the same value
// are summed: counts of 2 and 3 give 5.
void collectFilledValues(const AFField& field, AFWeightedType<AFValue>& values)
{
    values.clear();
    for (const AFEntry* entry : field.entries())
        if (entry->isFilled())
            values.add(entry->value(), AFAddMode::Sum, static_cast<float>(entry->count()));
}

}

// Similar names

void AFFieldSimilarNamesHeuristic::read(AFInputSegment segment)
{
    k_ = readDamping(segment);
    categories_.clear();
    // Categories count from 1, which leaves 0 to mean none in chooseCategory. Words of which
    // normalising leaves nothing, such as "12", are skipped.
    for (std::uint32_t category = 1; segment.hasTokens();) {
        if (const std::string_view word = segment.readWord(); word == newCategory)
            ++category;
        else if (std::string normalised = normalize(word); !normalised.empty())
            categories_.emplace_back(std::move(normalised), category);
    }
    std::ranges::sort(categories_);
}

void AFFieldSimilarNamesHeuristic::write(AFOutputSegment& parent) const
{
    auto grouped = categories_;
    // The sort is stable, so the words within a category stay in alphabetical order and equal
    // rules give equal text.
    std::ranges::stable_sort(grouped, {}, &decltype(grouped)::value_type::second);
    // One token for the damping, one separator fewer than the last category's number, and the
    // words. The defaults give 3 + 11 = 14.
    AFOutputSegment segment = parent.openNamedSegment(
        name, (grouped.empty() ? 1 : grouped.back().second) + grouped.size());
    segment.writeFloat(k_);
    segment.endLine();
    std::uint32_t written = 1;
    for (const auto& [word, category] : grouped) {
        // Writes a separator for each step in number, so a category without words keeps its place
        // and the later ones keep theirs.
        for (; written < category; ++written) {
            segment.writeWord(newCategory);
            segment.endLine();
        }
        segment.writeWord(word);
    }
    segment.endLine();
}

void AFFieldSimilarNamesHeuristic::setDefaults()
{
    std::string_view text = "BEGIN FieldSimilarNamesHeuristic 1 14\n1\n"
                            "LastName FamilyName SirName NameLast NameFamily NEW_CATEGORY\n"
                            "FirstName NameFirst GivenName NameGiven NEW_CATEGORY\n"
                            "City Town ";
    read(AFInputSegment{text});
}

// Gives "givenname" for "Given-Name 2" and "street" for "Employer[0].Street[0]". The result is
// empty if the name has only digits and separators.
std::string AFFieldSimilarNamesHeuristic::normalize(std::string_view fieldName)
{
    std::string kept;
    // All fields of an XFA form are below its root, and have numbers in brackets.
    const bool isXFA = fieldName.find("].") != fieldName.npos;
    for (const char c : isXFA ? lastComponent(fieldName) : fieldName)
        if (!isASCIIDigit(c) && std::string_view{" -._[]"}.find(c) == std::string_view::npos)
            kept += toASCIILower(c);
    return kept;
}

std::string_view AFFieldSimilarNamesHeuristic::lastComponent(std::string_view fieldName)
{
    // Without a dot rfind gives npos, and adding 1 wraps to 0, so the whole name is returned.
    return fieldName.substr(fieldName.rfind('.') + 1);
}

// After a hit the same start is tried with one letter more, otherwise the next start. For
// "surname" and "sirname" the starts 0 and 1 fail with 4 letters, start 2 matches "rnam" and then
// "rname", and the result is 5. Runs below the minimum give 0.
std::size_t AFFieldSimilarNamesHeuristic::commonRun(std::string_view one, std::string_view other)
{
    // Each start is only asked for a longer run than the longest so far.
    std::size_t longest = minimumLength - 1;
    for (std::size_t start = 0; start + longest < one.size();) {
        if (other.find(one.substr(start, longest + 1)) != std::string_view::npos)
            ++longest;
        else
            ++start;
    }
    return longest < minimumLength ? 0 : longest;
}

// The run as a share of the mean length, damped for short names. With a damping of 1, "city"
// against itself gives 4 / 4 * 8 / 9, so even equal names stay below 1.
float AFFieldSimilarNamesHeuristic::similarity(std::string_view one, std::string_view other) const
{
    const auto run = static_cast<float>(commonRun(one, other));
    const auto both = static_cast<float>(one.size() + other.size());
    return run == 0 ? 0 : run / (both / 2) * AFConfidence(both, k_);
}

AFFieldSimilarNamesHeuristic::Category AFFieldSimilarNamesHeuristic::chooseCategory(
    std::string_view fieldName, std::string_view normalised) const
{
    Category best;
    std::uint32_t chosen = 0;
    for (const auto& [word, category] : categories_) {
        // The words are normalised but fieldName is not, so "city" fits with 1 and "City" with 8 /
        // 9. On a tie the first word by alphabet decides. If nothing fits, chosen stays 0 and no
        // names are returned.
        if (const float fit = word == fieldName ? 1 : similarity(normalised, word);
            fit > best.fit) {
            best.fit = fit;
            chosen = category;
        }
    }
    for (const auto& [word, category] : categories_)
        if (category == chosen)
            best.names.push_back(word);
    return best;
}

void AFFieldSimilarNamesHeuristic::rankFields(
    const AFFieldQuery& query, AFFieldCandidates& out) const
{
    const std::string& wanted = query.field.name();
    const std::string normalised = normalize(wanted);
    const Category category = chooseCategory(wanted, normalised);
    const std::string compared
        = query.hierarchicalNames ? normalize(lastComponent(wanted)) : normalised;

    // The same name may follow others in each form, and in one form when its pages are filled in
    // another order.
    const auto scoreField = [&](const std::string& given) -> float {
        if (given == wanted)
            return 1;
        const std::string whole = normalize(given);
        const std::string part = query.hierarchicalNames ? normalize(lastComponent(given)) : whole;
        // Comes after the test for equal names, so "Zip" still finds "Zip" while "Zip2" does not.
        if (std::min(part.size(), compared.size()) < minimumLength)
            return 0;
        float score = similarity(part, compared);
        // Two names without a common run can meet through a category. Town for City scores 8 / 9
        // for the word times 8 / 9 for the fit, about 0.79.
        for (const std::string_view word : category.names)
            score = std::max(score, similarity(whole, word) * category.fit);
        return score;
    };
    for (const AFField* field : query.model.filledFields())
        if (const float score = scoreField(field->name()); score > 0)
            out.add(field, AFAddMode::KeepFirst, score);
}

// Common values

void AFFieldCommonValsHeuristic::rankFields(const AFFieldQuery& query, AFFieldCandidates& out) const
{
    AFWeightedType<AFValue> mine, theirs;
    collectFilledValues(query.field, mine);
    const float total = std::trunc(mine.total());
    if (!mine.empty()) {
        for (const AFField* field : query.model.filledFields()) {
            collectFilledValues(*field, theirs);
            const float both = total + theirs.total();
            // The shared amount against the mean of both totals, damped when there is little to go
            // by. A shared 2 from totals of 2 and 2 gives 2 / 2 * 4 / 4.5, about 0.89, with the
            // default damping.
            if (const float shared = mine.combine(theirs, CountValueCompare{}); shared != 0)
                out.add(field, AFAddMode::Sum, shared / (both / 2) * AFConfidence(both, k_));
        }
    }
    // The field itself is a candidate even if nothing was ever entered in it; the aggregate takes
    // it out again in that case.
    out.add(&query.field, AFAddMode::Max, 1);
}

// The aggregate

void AFAggregateFieldHeuristic::read(AFInputSegment segment)
{
    segment.requireName(name);
    members_
        .read<AFFieldSimilarNamesHeuristic, AFFieldCommonValsHeuristic, AFAggregateFieldHeuristic>(
            segment);
    // Turns the weights into shares of 1, and fails if they are all 0 or there are none.
    members_.divideBy(members_.total());
}

void AFAggregateFieldHeuristic::write(AFOutputSegment& parent) const
{
    members_.write(parent.openNamedSegment(name, members_.tokenCount()));
}

void AFAggregateFieldHeuristic::setDefaults()
{
    members_.clear();
    members_.addDefault<AFFieldSimilarNamesHeuristic>(1);
    members_.addDefault<AFFieldCommonValsHeuristic>(1);
    members_.divideBy(members_.total());
}

void AFAggregateFieldHeuristic::rankFields(const AFFieldQuery& query, AFFieldCandidates& out) const
{
    for (const auto& [heuristic, weight] : members_) {
        AFFieldCandidates some;
        heuristic->rankFields(query, some);
        some.scale(weight);
        out.addAll(some);
    }
    // Unfilled fields go first so that they take none of the 100 places, and the weights are
    // normalised last so that those kept add up to 1.
    out.eraseIf([](const auto& candidate) { return !candidate.key->hasFilledEntry(); });
    out.keepBest(mostCandidates);
    out.normalize();
}

AFTypeDistribution AFFieldTypeHeuristic::typeDistribution(const AFFieldCandidates& fields) const
{
    AFTypeDistribution result{};
    for (const auto& [field, weight] : fields) {
        AFTypeDistribution counts{};
        for (const AFEntry* entry : field->entries())
            if (entry->isFilled())
                counts[static_cast<std::size_t>(entry->value()->type())]
                    += static_cast<float>(entry->count());
        // Fields without filled entries are passed over, which avoids dividing 0 by 0. Three uses
        // of one type at weight 1 add 3 / 5.5, about 0.55, by default.
        if (const float all = counts[0] + counts[1] + counts[2]; all > 0)
            for (std::size_t type = 0; type < result.size(); ++type)
                result[type] += counts[type] / all * AFConfidence(all, k_) * weight;
    }
    return result;
}
