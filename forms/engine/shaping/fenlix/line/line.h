#pragma once

#include "forms/engine/shaping/fenlix/feature_ranges.h"
#include "forms/engine/shaping/fenlix/line/paragraph.h"
#include "forms/engine/shaping/fenlix/segments.h"
#include "forms/engine/shaping/fenlix/strikes.h"

#include <string>

namespace shaping {

class EditLog;

enum class TabKind { left, right, centre, decimal };

// Gives an engine's glyphs their places, and fits them to the tabs and the measure. The line is
// worked through from tab to tab; `lineStart_` and `lineLength_` name the stretch at hand.
class FenlixLine {
public:
    explicit FenlixLine(FenlixImpl& engine);

    void setTabs(float interval, float origin);
    // An `alignChar` of 0 is the style's decimal separator.
    void addTabStop(TabKind kind, char32_t alignChar, std::u32string_view leader, float position);
    void clearTabStops() { tabStops_.clear(); }

    // The glyphs have their advances afterwards, and `xLogical` says where the room is.
    void placeGlyphs(bool whole, int from);
    void fitLine();
    void charCountChanged(int growth) { lineLength_ += growth; }

    // The move of a glyph and all after it, in points before the run's size scale.
    void addExtraAdvance(int index, Offset distance);
    void setExtraAdvance(int index, Offset distance);

    int getTrailingCount() const { return trailingCount_; }
    float getAlignOffset() const { return alignOffset_; }
    int getJustificationQuality() const { return justificationQuality_; }
    float getJustifyScale() const { return 1 + applied_.glyph; }
    float getResultTracking() const { return resultTracking_; }

private:
    static constexpr int nowhere = -1;

    struct TabStop {
        TabKind tabKind = TabKind::left;
        float tabPosition = 0;
        char32_t alignChar = 0;
        std::u32string leader;
    };
    struct TabSegment : TabStop {
        int tabGlyph = nowhere;
    };
    // The glyphs at the two ends as they are seen, which get no letter space on their outer side.
    struct VisualEnds {
        int left = nowhere;
        int right = nowhere;

        bool isOutermost(int index, const FenlixStrike& strike) const
        {
            return index == (strike.runInfo.isRightToLeft() ? left : right);
        }
    };
    struct StyleSpacing {
        float letterSpace = 0;
        float wordSpace = 0;
        float wordSpaceLow = 0;
    };
    struct Statistics {
        int joinPoints = 0;
        float spaceWidthSum = 0;
        float letterWidthSum = 0;
        float breakWidthSum = 0;
        float shrinkable = 0;
    };
    // Positive stretches and negative shrinks: in widths of a space, and as a part of the advance.
    struct Stretch {
        float word = 0;
        float letter = 0;
        float glyph = 0;
    };
    struct Pen;

    // Placement
    void markHangingGlyphs();
    void takeSideBearings(VisualEnds ends);
    void prepareRun(const FenlixGlyphRun& run);
    void slantRun(const FenlixGlyphRun& run, Pen& pen);
    float baselineShift(Style style) const;
    void spaceRun(const FenlixGlyphRun& run, Pen& pen);
    void placeShapedSegment(const FenlixGlyphRun& run, Pen& pen);
    void kernOverRuns(FenlixGlyphRun run);
    bool kernsInto(const FenlixGlyphRun& run, const FenlixStrike& next) const;
    void applyExtraKerning(int from);
    void applyMarkerKerning();
    float applyExtraAdvances(bool whole, int from);
    void distributeRoom(int lastTab);
    const StyleSpacing& computeStyleSpacing(Style style);
    GlyphProps nextClusterProps(int index) const;
    VisualEnds visualEnds(int first, int end) const;
    LineAlignment effectiveAlignment() const;
    int visibleCount() const { return strikes_.getCount() - trailingCount_; }

    // Tabs
    int applyTabs();
    std::optional<TabStop> findTabStop(float from) const;
    float segmentWidth(int from, int to) const;
    float decimalTabOffset(char32_t alignChar, int tab, int next) const;
    void alignLineStart();
    void placeLineAtTab();
    void fillTabLeaders();
    void fillTabLeader(int tab, std::u32string_view leader);

    // Justification
    void findLineEnd();
    void gatherLineStatistics();
    void justifyLine();
    void flushSpaceFill();
    std::optional<Stretch> computeJustification();
    void applyJustification();
    void alignLine();
    int lineEnd() const { return lineStart_ + lineLength_; }
    int lineVisibleEnd() const { return lineEnd() - lineTrailing_; }
    float slack() const { return strikes_.xLogicalAt(lineEnd()) - strikes_.xAt(lineEnd()); }

    // Kashidas
    void stretchWordKashidas();
    struct KashidaGap {
        int position;
        float amount;
        float minimum; // of their number
    };
    void insertKashidas(std::span<const KashidaGap> gaps);
    float fillWithKashidas(KashidaGap gap);
    void distributeKashidaStretch(float total);
    void reshapeSegments();
    void restoreSegmentSource(const FenlixSegment& segment);
    bool tryAlternates(const StrikeBuffer& saved, bool needsStretchedForms);
    void applyJustificationAlternates();
    bool undoWidestAlternates(const StrikeBuffer& saved, float room);
    float stretchAtClass(GlyphProps joinClass, bool withAlternates, bool unweighted);
    void findStretchPoints(GlyphProps joinClass);
    void undoHalfPairs(GlyphProps joinClass, StrikeBuffer& saved);
    void excludePair(int earlier, int point, StrikeBuffer& saved);
    std::optional<float> stretchPoints(GlyphProps joinClass, bool unweighted, StrikeBuffer& saved);
    int letterBefore(int index) const;

    FenlixImpl& engine_;
    StrikeBuffer& strikes_;
    Paragraph& paragraph_;

    std::vector<TabStop> tabStops_;
    std::vector<TabSegment> tabSegments_;
    float tabInterval_ = 0;
    float tabOrigin_ = 0;

    std::vector<Offset> extraAdvances_;
    std::optional<Style> spacingStyle_;
    StyleSpacing styleSpacing_;
    int trailingCount_ = 0;
    bool lastLine_ = false;
    float startSideBearing_ = 0;
    float alignOffset_ = 0;

    int lineStart_ = 0;
    int lineLength_ = 0;
    int lineTrailing_ = 0;
    int lineNumber_ = 0;
    Statistics statistics_;
    Stretch applied_;
    int justificationQuality_ = 0;
    float resultTracking_ = 0;
    FeatureRangeList stretchRanges_;
};

}
