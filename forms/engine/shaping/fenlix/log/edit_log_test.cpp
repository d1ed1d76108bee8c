#include "forms/engine/shaping/fenlix/log/log_ranges.h"
#include "forms/engine/shaping/fenlix/log/replay.h"

#include <gtest/gtest.h>

#include <climits>
#include <random>

using namespace shaping;

namespace {

void ligate(EditLog& log, std::initializer_list<int> components)
{
    log.RecordLigatureStart();
    for (const int component : components)
        log.RecordLigatureComponent(component);
    log.RecordLigatureEnd(0);
}

TEST(EditLog, FindsThePartsOfLigatures)
{
    EditLog log;
    ligate(log, {5, 6, 7});
    EXPECT_EQ(log.MapCharToGlyph({6, 0}), (LogPosition{5, 33}));
    EXPECT_EQ(log.MapGlyphToChar({5, 33}), (LogPosition{6, 0}));
    RangeList ranges{{{6, 0}, {7, 0}}};
    MapCharRangesToGlyphs(log, ranges);
    EXPECT_EQ(ranges, (RangeList{{{5, 33}, {5, 66}}}));

    log.clear(8);
    ligate(log, {3, 5});
    ranges = {{{3, 0}, {4, 0}}};
    MapGlyphRangesToChars(log, ranges, 0, log.version());
    EXPECT_EQ(ranges, (RangeList{{{3, 0}, {4, 0}}, {{5, 0}, {6, 0}}}));
    FeatureRangeList features{{1, 1, 0, 4}, {2, 1, 3, 7}};
    remapFeatureRanges(features, log, 0, 0, 8);
    EXPECT_EQ(features, (FeatureRangeList{{1, 1, 0, 2}, {1, 1, 4, 4}, {2, 1, 3, 6}}));

    log.RecordReplace(2, 5, 300);
    EXPECT_EQ(CharRangeOfReplacement(log, 7), (LogRange{{6, 0}, {8, 0}}));
    EXPECT_FALSE(CharRangeOfReplacement(log, 4));
    log.RecordCluster(0, 2);
    EXPECT_EQ(log.ClusterPosition({1, 0}), (LogPosition{0, 66}));
}

TEST(EditLog, PositionsRangesAndReplayAgree)
{
    constexpr int characters = 20;
    std::mt19937 random(4);
    for (int round = 0; round < 200; ++round) {
        EditLog log;
        for (int edit = 0; edit < 4; ++edit) {
            const int at = random() % 8, count = 1 + random() % 3;
            const int kind = random() % 3;
            kind == 0       ? log.RecordMove(at, random() % 8, count)
                : kind == 1 ? log.RecordReversal(count, at)
                            : log.RecordDeletion(count, at);
        }
        RecordBuffer<int> sources;
        for (int i = 0; i < characters; ++i)
            sources.append() = i;
        replayEdits(log, sources, 0);
        for (int glyph = 0; glyph < sources.getCount(); ++glyph) {
            const int character = sources.at(glyph);
            ASSERT_EQ(log.MapCharToGlyph({character, 50}).index, glyph);
            ASSERT_EQ(log.MapGlyphToChar({glyph, 50}).index, character);
            RangeList ranges{{{character, 0}, {character + 1, 0}}};
            MapCharRangesToGlyphs(log, ranges);
            ASSERT_EQ(ranges, (RangeList{{{glyph, 0}, {glyph + 1, 0}}}));
            MapGlyphRangesToChars(log, ranges, 0, log.version());
            ASSERT_EQ(ranges, (RangeList{{{character, 0}, {character + 1, 0}}}));
        }
    }
}

// Such logs are gone through by blocks, and their moves replayed together.
TEST(EditLog, ALongLogGivesWhatItsRecordsGiveOneByOne)
{
    constexpr int characters = 900;
    std::mt19937 random(7);
    EditLog log;
    for (int round = 0; round < 12; ++round) {
        log.cutBackTo(random() % (log.version() + 1));
        while (log.version() < 300 + 20 * round) {
            const int room = characters + log.glyphCount - 5;
            const int at = random() % room, count = 1 + random() % 3;
            switch (log.version() % 50 < 20 ? random() % 2 : random() % 8) {
            case 0:
                log.RecordMove(at, random() % room, count);
                break;
            case 1:
                log.RecordMerge(50, at, at + count);
                break;
            case 2:
                ligate(log, {at, at + count, at + 4});
                break;
            case 3:
                log.RecordMultiple(count, at);
                break;
            case 4:
                log.RecordReplace(count, at, random() % 6);
                break;
            case 5:
                log.RecordReversal(count, at);
                break;
            case 6:
                log.RecordDeletion(count, at);
                break;
            default:
                log.RecordSingle(at);
            }
        }
        const int from = round % 2 * random() % 100;
        RecordBuffer<int> together;
        for (int index = 0; index < 2 * characters; ++index)
            together.append() = index;
        RecordBuffer<int> singly = together;
        replayEdits(log, together, from);
        for (const EditRecord& record : log.records(from))
            replayEdit(log, record, singly);
        ASSERT_EQ(together.getCount(), singly.getCount());
        for (int index = 0; index < characters; ++index) {
            ASSERT_EQ(together.at(index), singly.at(index));
            const LogPosition start{index, index % 3 * 50};
            GlyphPosition glyph{start};
            LogPosition character = start;
            for (int k = from; k < log.version(); ++k) {
                log.mapForward(log.records()[k], glyph);
                log.mapBackward(log.records()[log.version() - 1 - k + from], character);
            }
            const GlyphPosition found = log.MapCharToGlyph(start, from);
            ASSERT_EQ(std::tie(found.index, found.percentage, found.reversed, found.component),
                std::tie(glyph.index, glyph.percentage, glyph.reversed, glyph.component));
            ASSERT_EQ(log.MapGlyphToChar(start, from), character);
        }
    }
}

TEST(FeatureRanges, AreFoundThroughTheirIndex)
{
    std::mt19937 random(2);
    FeatureRangeList ranges{{1, 1, -5, INT_MAX}};
    while (ranges.size() < 100) {
        const int first = random() % 500;
        ranges.push_back({2, 1, first, first + static_cast<int>(random() % 90)});
    }
    FeatureRangeIndex index;
    index.build(ranges);
    for (int first = 0; first < 700; first += 7)
        ASSERT_EQ(index.clampedTo(first, first + first % 50),
            ranges.clampedTo(first, first + first % 50));
}

TEST(EditLog, StepsTheCaretThroughTheGlyphs)
{
    EditLog log;
    log.clear(4);
    log.RecordReversal(2, 1);
    LogPosition caret;
    bool reversed = false;
    std::vector<std::int64_t> stops;
    for (auto move = CaretMove::first; FindCaretStop(log, move, caret, reversed);
         move = CaretMove::next)
        stops.push_back(log.MapCharToGlyph(caret).hundredths());
    EXPECT_EQ(stops, (std::vector<std::int64_t>{0, 100, 200, 300, 400}));
}

}
