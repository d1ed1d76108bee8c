/*
 * Exercises drawing extensions through a whole shaper, then attribute lists and bounded string
 * copies on their own. A test client offers one drawing callback under two widths, and the
 * callback bids its width for each #, so the wider offer should win. The resulting advances and
 * released contexts show what was chosen.
 */
#include "forms/engine/shaping/fenlix/bounded_strings.h"
#include "forms/engine/shaping/testing.h"

#include <gtest/gtest.h>

using namespace shaping;

namespace {

// Draws each # as one glyph, as many points wide as its context says.
int drawHashes(std::uint64_t width, Tag selector, void* data, void*)
{
    if (selector == ClaimMessage::selector) {
        auto& claim = *static_cast<ClaimMessage*>(data);
        // The bid equals the width, so the offer of 40 beats that of 20; other characters get a
        // bid of 0.
        claim.score = claim.engine->chars.at(claim.position).code == '#' ? float(width) : 0;
        return 0;
    }
    if (selector != ShapeMessage::selector)
        return 1;
    auto& message = *static_cast<ShapeMessage*>(data);
    FenlixImpl& engine = *message.engine;
    // A segment that exists already is being asked about again, here for justification, and grows
    // from 40 to 45.
    if (message.segment != noSegment) {
        engine.segments[message.segment].segWidth += 5;
        return 0;
    }
    FenlixStrike& strike
        = engine.strikes.insertAtEditPoint(static_cast<int>(engine.segments.size()));
    strike.glyph = 7;
    strike.runInfo = engine.run;
    FenlixSegment& segment = engine.segments.emplace_back();
    segment.segStage = stages::done;
    segment.segIndex = message.first;
    segment.grow(1, 1, float(width));
    message.end = message.first + 1;
    return 0;
}

struct Client : IWRClient {
    void query(Tag, Tag key, void* data, std::size_t) override
    {
        auto* record = static_cast<WRExtensions::Record*>(data);
        if (key == "rlse"_tag) {
            released.push_back(record->extension.context);
        } else if (key == "nxte"_tag) {
            // The cursor goes 1, 2, 0, which gives widths 40, 20 and 40; the max keeps the
            // division from meeting zero.
            record->cursor = (record->cursor + 1) % 3;
            record->extension = {drawHashes, 40 / std::max<std::uint64_t>(record->cursor, 1)};
        }
    }

    std::vector<std::uint64_t> released;
};

TEST(Extensions, ShapeWhatTheyBidMostFor)
{
    Client client;
    TestShaper shaper("DejaVuSans");
    shaper.fonts.context.setClient(&client);
    FenlixImpl& engine = shaper.shape(U"a#b c");
    EXPECT_EQ(engine.getStrike(1).glyph, 7u);
    EXPECT_NEAR(engine.getAdvance(1), 40, 0.001);
    shaper.shape(U"a#b c", 0xE005, 100);
    EXPECT_NEAR(engine.getAdvance(1), 45, 0.001) << "it is asked again when the line is justified";
    EXPECT_NEAR(engine.getWidth(), 100, 0.01);
    shaper.fonts.context.setClient(nullptr);
    EXPECT_EQ(client.released, (std::vector<std::uint64_t>{20, 40}));
}

TEST(Extensions, KeepTheirAttributesApart)
{
    static std::uint64_t released;
    const auto release = [](Tag, std::uint64_t value) { released += value; };
    {
        ExtensionAttributeList list;
        EXPECT_EQ(list.setAttribute(1, 10, release), 0u);
        EXPECT_EQ(list.setAttribute(1, 20, release), 10u);
        // The value is found only under the release function it was set with.
        EXPECT_FALSE(list.hasAttribute(1, nullptr));
    }
    // The replaced 10 went back to the caller, so the list releases just the 20 when it ends.
    EXPECT_EQ(released, 20u);
}

TEST(BoundedStrings, EndInsideTheirBuffer)
{
    char text[4];
    EXPECT_EQ(copyString(text, 4, "abc"), copyComplete);
    EXPECT_EQ(copyString(text, 3, "abc"), copyTruncated);
    EXPECT_STREQ(text, "ab");
    EXPECT_EQ(copyStringN(text, 4, "abcdef", 3), copyComplete);
    // Four digits and the terminator need five bytes.
    EXPECT_EQ(formatString(text, 4, "%d", 1234), copyTruncated);
    EXPECT_STREQ(text, "123");
}

}
