#pragma once

#include "forms/engine/text/attr/text_measure.h"
#include "forms/engine/text/ref_counted.h"

#include <span>
#include <vector>

// After and before are meant in reading order.
enum class TabAlignment : std::uint32_t { left, center, right, decimal, after, before };
TabAlignment ConvertTabAlignment(TabAlignment alignment, bool rightToLeft, bool toLogical);

// A tab stop. Copies share their leader until one of them changes it.
class xqTextTab {
public:
    // What fills the gap before the text at the stop.
    struct Leader : xqTextRefCounted {
        enum class Kind : std::uint32_t { space, rule, dots, content };
        enum class Alignment : std::uint32_t { none, page };
        enum class RuleStyle : std::uint32_t { none, solid, dotted, dashed };

        bool isVisible() const;
        bool equals(const Leader& other) const;

        Kind kind = Kind::space;
        xqTextMeasure patternWidth; // zero when none is given
        Alignment alignment = Alignment::none;
        xqString content;
        RuleStyle ruleStyle = RuleStyle::solid;
        xqTextMeasure ruleThickness{xqMeasurement(MeasureUnit::point, 1000)};
    };

    xqTextTab() = default;
    explicit xqTextTab(const xqMeasurement& position, TabAlignment alignment = TabAlignment::left)
        : alignment_(alignment)
        , position_(position)
    {
    }

    TabAlignment getAlignment() const { return alignment_; }
    void setAlignment(TabAlignment alignment) { alignment_ = alignment; }
    const xqMeasurement& getPosition() const { return position_; }
    void setPosition(const xqMeasurement& position) { position_ = position; }

    const Leader* getLeader() const { return leader_.get(); } // null when there is none
    void setLeader(xqRef<const Leader> leader) { leader_ = std::move(leader); }
    // Without a leader, the values of a new one; setting such a value makes none.
    Leader::Kind getLeaderKind() const { return leaderOrDefault().kind; }
    const xqTextMeasure& getLeaderPatternWidth() const { return leaderOrDefault().patternWidth; }
    const xqTextMeasure& getLeaderRuleThickness() const { return leaderOrDefault().ruleThickness; }
    const xqString& getLeaderContent() const { return leaderOrDefault().content; }
    void setLeaderKind(Leader::Kind kind);
    void setLeaderAlignment(Leader::Alignment alignment);
    void setLeaderRuleStyle(Leader::RuleStyle style);
    void setLeaderPatternWidth(const xqTextMeasure& width);
    void setLeaderRuleThickness(const xqTextMeasure& thickness);
    void setLeaderContent(const xqString& content);

    bool equals(const xqTextTab& other) const;
    bool notEquals(const xqTextTab& other) const { return !equals(other); }
    friend bool operator==(const xqTextTab& a, const xqTextTab& b) { return a.equals(b); }

private:
    const Leader& leaderOrDefault() const;
    template <class Value> void setLeaderValue(Value Leader::*member, const Value& value);

    TabAlignment alignment_ = TabAlignment::left;
    xqMeasurement position_;
    xqRef<const Leader> leader_;
};

// The stops of a paragraph, and the interval at which further ones follow the last.
class xqTextTabList {
public:
    xqTextTabList(); // every half inch

    std::span<const xqTextTab> getStops() const { return stops_; } // by position
    void addStop(const xqTextTab& stop); // in place of one at the same position
    void clear();

    bool hasDefaultStops() const { return interval_.getPosition().getValue() != 0; }
    const xqTextTab& getDefaultStop() const; // half an inch when there are none
    void setDefaultStop(const xqTextTab& stop); // only with a positive position
    void clearDefaultStop(bool noInterval);

    // A left stop at 0 stands for none. Those of the interval have no leader.
    xqTextTab nextStop(const xqMeasurement& position) const;
    xqTextTab stopAt(std::uint64_t n) const; // from 1
    bool hasLeaders(bool includeDefault) const;

    // "interval left 0.5in right leader (dots page) 3in"
    xqString toString(bool includeInterval) const;
    // False, and no change, when the parentheses don't fit.
    bool parse(const xqString& specification, bool acceptLeaders, bool merge);

    bool equals(const xqTextTabList& other) const { return *this == other; }
    friend bool operator==(const xqTextTabList&, const xqTextTabList&) = default;

private:
    std::vector<xqTextTab> stops_;
    xqTextTab interval_;
};

const xqTextTabList& GetEmptyTabList();
xqString FormatTabStop(const xqTextTab& stop);
