/*
 * Lets the real font engine form ligatures in DejaVu Sans through the layout context. It checks
 * that they appear just where a feature range holds the whole pair, that the glyphs before the run
 * are left alone, and that a probe for a feature the font lacks is told so.
 */
#include "forms/engine/shaping/glue/layout_context.h"

#include "pellumo/api/font_engine.h"
#include "pellumo/fonts/engine/interfaces.h"
#include "pellumo/testing/host_test.h"

#include <gtest/gtest.h>

using namespace shaping;

namespace {

// The lookup returns an untyped pointer, so the name in `Interface` has to belong to that very
// type.
template <class Interface> const Interface& find()
{
    return *static_cast<const Interface*>(pellumo::fonts::findFontEngineInterface(Interface::name));
}

using LayoutContext = pellumo::HostTest;

TEST_F(LayoutContext, LetsTheFontEngineEditInsideTheRanges)
{
    constexpr GlyphID f = 73, i = 76, fi = 5042; // in DejaVu Sans
    const auto& sets = find<TpxFontSetInterface>();
    const TpxFont font
        = sets.FindFont(sets.GetDefaultFontSet(), "DejaVuSans", TpxTechnology::trueType);
    ASSERT_TRUE(font);
    StrikeBuffer strikes;
    for (const GlyphID glyph : {f, i, f, i, f, i, f, i})
        strikes.append().glyph = glyph;

    // The second range is still found after the first has lost a glyph, and half a pair is no pair.
    const FeatureRange ranges[] = {{"liga"_tag, featureOn, 0, 4}, {"liga"_tag, featureOn, 6, 7}};
    OMRATipoxaContext context(find<TpxLayoutInterface>());
    int count = 6;
    EXPECT_EQ(
        context.applyLayout(font, strikes, 2, count, {.ranges = ranges, .script = "latn"_tag}),
        Result::success);
    // The run covers positions 2 to 7. The pairs at 2 and 6 lie within a range and merge; the pair
    // at 4 has its i at 5, outside both ranges. Two merges take 6 glyphs to 4.
    EXPECT_EQ(count, 4);
    std::vector<GlyphID> glyphs;
    for (int k = 0; k < strikes.getCount(); ++k)
        glyphs.push_back(strikes.at(k).glyph);
    EXPECT_EQ(glyphs, (std::vector{f, i, fi, f, i, fi}));

    const Tag absent[] = {"none"_tag};
    EXPECT_EQ(context.applyLayout(
                  font, strikes, 2, count, {.kind = LayoutRequest::Kind::probe, .tags = absent}),
        Result::notDone);
    EXPECT_GT(
        find<TpxLayoutInterface>().GetFeatureTags(font, "latn"_tag, "dflt"_tag, nullptr, 0), 3u);
    find<TpxBaseInterface>().Release(font);
}

}
