/*
 * Holds the layout tables of a font and answers requests for its features. layOut picks a language
 * system, gathers the lookups of the requested features into a Plan, and has a LookupRunner apply
 * them to the caller's glyphs through TpxLayoutCallbacks. substituteGlyph takes the same path with
 * a run of one glyph, while the feature queries go over the language systems and originsOf over
 * the lookups themselves. State also keeps two things from one call to the next: a spare Plan and
 * the table of origins, which is built at its first use.
 */
#include "pellumo/fonts/layout/opentype_layout.h"

#include "pellumo/fonts/layout/lookup_runner.h"

#include <algorithm>
#include <unordered_map>

namespace pellumo::fonts {

using namespace layout;

namespace {

// The lookups that a request asks for. Its lists keep their room from one request to the next.
struct Plan {
    std::vector<OpenTypeTag> tagsSeen;
    // Each lookup with the place of its feature in the request, sorted by lookup once gather is
    // done.
    std::vector<std::pair<std::uint16_t, int>> lookupsAndFeatures;
    std::vector<int> featureIndices;

    // False when the language system has none of the features.
    bool gather(const LayoutTable::LanguageSystem& system, std::span<const OpenTypeTag> tags)
    {
        tagsSeen.clear();
        lookupsAndFeatures.clear();
        bool found = false;
        for (int index = 0; index < std::ssize(tags); ++index) {
            // A repeated tag is ignored, so its first place in the request is the one that counts.
            if (std::ranges::find(tagsSeen, tags[index]) != tagsSeen.end())
                continue;
            tagsSeen.push_back(tags[index]);
            const auto feature
                = std::ranges::find(system.features, tags[index], &LayoutTable::Feature::tag);
            if (feature == system.features.end())
                continue;
            found = true;
            for (const std::uint16_t lookup : (*feature)->lookups)
                lookupsAndFeatures.emplace_back(lookup, index);
        }
        // Sorting brings the lookups into the font's order and puts equal ones side by side, which
        // run relies on. If tag 0 has lookups 4 and 2 and tag 1 has lookup 2, the pairs become (2,
        // 0), (2, 1), (4, 0), and lookup 2 runs once for both. A feature that lists a lookup twice
        // gives equal pairs, of which one is kept.
        std::ranges::sort(lookupsAndFeatures);
        lookupsAndFeatures.erase(std::unique(lookupsAndFeatures.begin(), lookupsAndFeatures.end()),
            lookupsAndFeatures.end());
        return found;
    }

    void run(LookupRunner& runner)
    {
        for (auto next = lookupsAndFeatures.begin(); next != lookupsAndFeatures.end();) {
            const std::uint16_t lookup = next->first;
            featureIndices.clear();
            for (; next != lookupsAndFeatures.end() && next->first == lookup; ++next)
                featureIndices.push_back(next->second);
            runner.run(lookup, featureIndices);
        }
    }
};

class LoneGlyph final : public TpxLayoutCallbacks {
public:
    explicit LoneGlyph(Glyph glyph)
        : result(glyph)
    {
    }

    // Once it is not one glyph any more, nothing matches.
    Glyph glyph(int) override { return result.value_or(0xFFFFFFFF); }
    void substitute(int, Glyph glyph) override { result = glyph; }
    void substituteMultiple(int, std::span<const Glyph> glyphs) override
    {
        result = glyphs.size() == 1 ? std::optional(glyphs[0]) : std::nullopt;
    }
    void ligate(int, int, Glyph glyph) override { result = glyph; }
    void ligateListed(std::span<const int>, Glyph) override { }
    void adjust(int, TpxLayoutPoint, TpxLayoutPoint) override { }
    void attach(int, int, bool, bool, TpxLayoutPoint, TpxLayoutPoint) override { }

    std::optional<Glyph> result;
};

using Origins = std::unordered_map<Glyph, std::vector<Glyph>>;

Origins findOrigins(LayoutTable& table)
{
    Origins origins;
    // The first origin found stays, so lower lookups win. A glyph made from itself is left out, as
    // is a ligature equal to its first part.
    const auto add = [&](Glyph made, std::vector<Glyph> parts) {
        if (made != parts.front())
            origins.try_emplace(made, std::move(parts));
    };
    // `place` is the coverage index of the glyph. A delta wraps at 16 bits: 65535 turns glyph 5
    // into (5 + 65535) & 0xFFFF = 4. Multiple substitutions and contexts add nothing.
    const auto visit = [&](const Subtable& subtable, Glyph glyph, std::size_t place) {
        const auto& rules = subtable.rules;
        if (const auto* delta = std::get_if<DeltaSubstitution>(&rules))
            add((glyph + delta->delta) & 0xFFFF, {glyph});
        else if (const auto* single = std::get_if<SingleSubstitution>(&rules))
            add(single->glyphs[place], {glyph});
        else if (const auto* reverse = std::get_if<ReverseSubstitution>(&rules))
            add(reverse->glyphs[place], {glyph});
        else if (const auto* several = std::get_if<AlternateSubstitution>(&rules))
            for (const Glyph made : several->alternates[place])
                add(made, {glyph});
        else if (const auto* ligatures = std::get_if<LigatureSubstitution>(&rules))
            for (const auto& [made, later] : ligatures->sets[place]) {
                std::vector<Glyph> parts{glyph};
                parts.insert(parts.end(), later.begin(), later.end());
                add(made, std::move(parts));
            }
    };
    // Goes through all lookups, whichever feature uses them. A range gives the coverage index of
    // its first glyph: with first 10 and place 3, glyph 12 has index 5.
    for (std::size_t index = 0; index < table.lookupCount(); ++index)
        for (const Subtable& subtable : table.lookup(index).subtables)
            if (subtable.coverage)
                for (const auto& [first, last, place] : subtable.coverage->ranges())
                    for (Glyph glyph = first; glyph <= last; ++glyph)
                        visit(subtable, glyph, std::size_t{place} + glyph - first);
    return origins;
}

}

struct OpenTypeLayout::State {
    Tables bytes;
    float emsPerUnit;
    Glyph glyphCount;
    // This and the two tables below are built from `bytes`, which therefore has to be declared
    // before them.
    GlyphDefinitions definitions{bytes.gdef};
    LayoutTable substitution{bytes.gsub, TpxLayoutStage::substitution};
    LayoutTable positioning{bytes.gpos, TpxLayoutStage::positioning};
    Plan sparePlan;
    std::optional<Origins> origins;

    // Stops at the first feature for which `visit` is true, and says whether there was one.
    template <class Visit> bool anyOfFeatures(OpenTypeTag script, OpenTypeTag language, Visit visit)
    {
        for (const LayoutTable* table : {&substitution, &positioning}) {
            for (const auto& system : table->languageSystems()) {
                if ((script == anyScriptOrLanguage || script == system.script)
                    && (language == anyScriptOrLanguage || language == system.language)
                    && std::ranges::any_of(system.features, visit, &LayoutTable::Feature::tag))
                    return true;
            }
        }
        return false;
    }
};

// A units-per-em value that is not positive counts as 1000. Glyph numbers have 16 bits, so the
// count is held to 65536.
OpenTypeLayout::OpenTypeLayout(Tables tables, int unitsPerEm, int glyphCount)
    : state_(
        new State{std::move(tables), 1 / static_cast<float>(unitsPerEm > 0 ? unitsPerEm : 1000),
            static_cast<Glyph>(std::clamp(glyphCount, 0, 0x10000))})
{
}

OpenTypeLayout::~OpenTypeLayout() = default;

bool OpenTypeLayout::layOut(const TpxLayoutRequest& request, TpxLayoutCallbacks& run)
{
    LayoutTable& table = request.stage == TpxLayoutStage::substitution ? state_->substitution
                                                                       : state_->positioning;
    const auto* system = table.select(request.script, request.language);
    if (!system)
        return false;
    // Taken out, since a callback may lay out other glyphs in this font.
    Plan plan = std::move(state_->sparePlan);
    const bool found = plan.gather(*system, request.features);
    if (found) {
        LookupRunner runner({state_->definitions, state_->glyphCount, state_->emsPerUnit}, table,
            run, request.glyphCount);
        plan.run(runner);
    }
    // Replaces the plan that a nested call may have left, which loses nothing but its room.
    state_->sparePlan = std::move(plan);
    return found;
}

bool OpenTypeLayout::hasFeature(OpenTypeTag feature, OpenTypeTag script, OpenTypeTag language) const
{
    return state_->anyOfFeatures(
        script, language, [&](OpenTypeTag tag) { return feature == anyFeature || feature == tag; });
}

std::vector<OpenTypeTag> OpenTypeLayout::featureTags(OpenTypeTag script, OpenTypeTag language) const
{
    std::vector<OpenTypeTag> tags;
    // Returning false keeps the walk going through all matching systems. Several of them may have
    // the same tag, and unique finds the copies only once they are sorted.
    state_->anyOfFeatures(script, language, [&](OpenTypeTag tag) {
        tags.push_back(tag);
        return false;
    });
    std::ranges::sort(tags);
    tags.erase(std::unique(tags.begin(), tags.end()), tags.end());
    return tags;
}

bool OpenTypeLayout::hasGlyphClasses() const
{
    return state_->definitions.hasClasses();
}

TpxGlyphClassValue OpenTypeLayout::glyphClass(std::uint32_t glyph) const
{
    return state_->definitions.classOf(glyph);
}

std::uint32_t OpenTypeLayout::substituteGlyph(
    std::uint32_t glyph, OpenTypeTag feature, OpenTypeTag script, OpenTypeTag language)
{
    LoneGlyph run(glyph);
    layOut({TpxLayoutStage::substitution, script, language, {&feature, 1}, 1}, run);
    // Still the glyph itself if no lookup changed it, and empty if it became several glyphs or
    // none.
    return run.result.value_or(glyph);
}

const std::vector<std::uint32_t>& OpenTypeLayout::originsOf(std::uint32_t glyph)
{
    static const std::vector<std::uint32_t> none;
    // Built once, as it takes a walk over every lookup. The map is not changed after that, so the
    // returned references stay valid as long as the layout.
    if (!state_->origins)
        state_->origins = findOrigins(state_->substitution);
    const auto found = state_->origins->find(glyph);
    return found == state_->origins->end() ? none : found->second;
}

}
