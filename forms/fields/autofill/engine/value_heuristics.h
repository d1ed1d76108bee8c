#pragma once

#include "forms/fields/autofill/engine/active_form.h"
#include "forms/fields/autofill/engine/field_heuristics.h"

// Generators propose values, and filters add to the weight of each. None is ever taken away.

using AFValueCandidates = AFWeightedType<AFValue>;

struct AFPredictionContext {
    const AFActiveEntry& active;
    const AFFieldCandidates& fields;
    AFTypeDistribution distribution;
};

class AFValueHeuristic : public AFHeuristic { };

class AFValueGeneratorHeuristic : public AFValueHeuristic {
public:
    virtual void generate(const AFPredictionContext& context, AFValueCandidates& out) = 0;
};

class AFValueFilterHeuristic : public AFValueHeuristic {
public:
    virtual void prepare(const AFPredictionContext& context) = 0;
    virtual float score(const AFValue& value) const = 0;
};

class AFAggregateValueHeuristic final : public AFValueGeneratorHeuristic {
public:
    static constexpr std::string_view name = "AggregateValueHeuristic";

    void read(AFInputSegment segment) override;
    void write(AFOutputSegment& parent) const override;
    std::string_view getName() const override { return name; }
    void setDefaults() override;
    void generate(const AFPredictionContext& context, AFValueCandidates& out) override;

private:
    void normalize();

    AFMembers<AFValueGeneratorHeuristic> generators_;
    AFMembers<AFValueFilterHeuristic> filters_;
};
