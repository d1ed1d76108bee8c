#include "forms/fields/autofill/engine/value_heuristics.h"

#include <bit>
#include <cmath>
#include <ranges>
#include <unordered_map>

namespace {

// Values that have followed the previous field's value before, the better the more of the fields
// before that had the same values too.
class AFValueHistoryHeuristic final : public AFValueGeneratorHeuristic {
public:
    static constexpr std::string_view name = "ValueHistoryHeuristic";

    void read(AFInputSegment segment) override { k_ = readDamping(segment); }
    void write(AFOutputSegment& parent) const override { writeNumbers(parent, {k_}); }
    std::string_view getName() const override { return name; }
    void setDefaults() override { k_ = 6; }

    void generate(const AFPredictionContext& context, AFValueCandidates& out) override
    {
        const AFActiveEntry* previous = context.active.previous();
        if (!previous || !previous->entry().isFilled())
            return;
        const AFEntry& current = context.active.entry();
        // Only a value's best run counts. In a column of equal values every entry has one, and the
        // newest the longest: the others need not be walked.
        std::unordered_map<const AFValue*, double> strongest;
        for (const AFEntry* earlier : previous->entry().value()->entries() | std::views::reverse) {
            for (const AFEntry* next : earlier->successors()) {
                if (!next->value())
                    continue;
                const double counts = static_cast<double>(next->count()) * current.count();
                double& best = strongest[next->value()];
                if (counts * std::min(next->field().depth(), current.field().depth()) <= best)
                    continue;
                best = std::max(best, counts * (commonPast(&current, next) + 1));
                out.add(next->value(), AFAddMode::Max, AFConfidence(static_cast<float>(best), k_));
            }
        }
    }

private:
    static std::uint32_t commonPast(const AFEntry* one, const AFEntry* other)
    {
        std::uint32_t steps = 0;
        while ((one = one->predecessor()) && (other = other->predecessor())
            && one->value() == other->value())
            ++steps;
        return steps;
    }

    float k_ = 0;
};

// The values of the candidate fields, as often as they had them.
class AFValueSharedValHeuristic final : public AFValueGeneratorHeuristic {
public:
    static constexpr std::string_view name = "ValueSharedValHeuristic";

    void read(AFInputSegment segment) override { k_ = readDamping(segment); }
    void write(AFOutputSegment& parent) const override { writeNumbers(parent, {k_}); }
    std::string_view getName() const override { return name; }
    void setDefaults() override { k_ = 1; }

    void generate(const AFPredictionContext& context, AFValueCandidates& out) override
    {
        for (const auto& [field, weight] : context.fields) {
            const auto all = static_cast<float>(field->valuedCount());
            for (const AFEntry* entry : field->entries())
                if (entry->value())
                    out.add(entry->value(), AFAddMode::Sum,
                        static_cast<float>(entry->count()) / all * weight * AFConfidence(all, k_));
        }
    }

private:
    float k_ = 0;
};

// How much the field repeats itself, and how much its kind holds words. Alike for all values.
class AFFieldPredictabilityFilter final : public AFValueFilterHeuristic {
public:
    static constexpr std::string_view name = "FieldPredictabilityFilter";

    void read(AFInputSegment segment) override
    {
        readNumbers(segment, {&k_, &mix_, &typeWeights_[0], &typeWeights_[1], &typeWeights_[2]});
    }
    void write(AFOutputSegment& parent) const override
    {
        writeNumbers(parent, {k_, mix_, typeWeights_[0], typeWeights_[1], typeWeights_[2]});
    }
    std::string_view getName() const override { return name; }
    void setDefaults() override
    {
        k_ = 10;
        mix_ = 0.5f;
        typeWeights_ = {0.3f, 1, 1};
    }

    void prepare(const AFPredictionContext& context) override
    {
        float wordiness = 0;
        for (std::size_t type = 0; type < typeWeights_.size(); ++type)
            wordiness += context.distribution[type] * typeWeights_[type];
        score_ = mix_ * repetition(context.active.entry().field()) + (1 - mix_) * wordiness;
    }
    float score(const AFValue&) const override { return score_; }

private:
    float repetition(const AFField& field) const
    {
        const auto all = static_cast<float>(field.valuedCount());
        float withheld = 0;
        AFSetAdapter<const AFValue> distinct;
        for (const AFEntry* entry : field.entries()) {
            if (entry->value() && entry->value()->isPlaceholder())
                withheld += static_cast<float>(entry->count());
            else if (entry->value())
                distinct.insert(entry->value());
        }
        const float repeated = all - withheld - static_cast<float>(distinct.size());
        return all > 0 ? AFConfidence(all, k_) * repeated / all : 0;
    }

    float k_ = 0, mix_ = 0;
    AFTypeDistribution typeWeights_{};
    float score_ = 0;
};

// Values that were entered into the same forms as those that this form has so far; while it has
// none, recent ones.
class AFCommonSessionFilter final : public AFValueFilterHeuristic {
public:
    static constexpr std::string_view name = "CommonSessionFilter";

    void read(AFInputSegment segment) override { readNumbers(segment, {&k1_, &k2_, &k3_}); }
    void write(AFOutputSegment& parent) const override { writeNumbers(parent, {k1_, k2_, k3_}); }
    std::string_view getName() const override { return name; }
    void setDefaults() override
    {
        k1_ = k2_ = 1;
        k3_ = 10000;
    }

    void prepare(const AFPredictionContext& context) override
    {
        valuesByForm_ = {};
        valueCount_ = 0;
        for (const AFActiveEntry* at = context.active.previous(); at; at = at->previous()) {
            if (const AFValue* value = at->entry().value()) {
                ++valueCount_;
                for (std::uint32_t forms = value->formMask; forms; forms &= forms - 1)
                    ++valuesByForm_[std::countr_zero(forms)];
            }
        }
    }

    float score(const AFValue& value) const override
    {
        if (valueCount_ == 0)
            return AFConfidence(static_cast<float>(value.lastForm), k3_);
        float together = 0;
        for (std::uint32_t forms = value.formMask; forms; forms &= forms - 1)
            together += static_cast<float>(valuesByForm_[std::countr_zero(forms)]);
        return AFConfidence(static_cast<float>(valueCount_), k1_) * AFConfidence(together, k2_);
    }

private:
    float k1_ = 0, k2_ = 0, k3_ = 0;
    std::array<std::uint32_t, 32> valuesByForm_{};
    std::uint32_t valueCount_ = 0;
};

class AFValueTypeFilter final : public AFValueFilterHeuristic {
public:
    static constexpr std::string_view name = "ValueTypeFilter";

    void read(AFInputSegment segment) override { readNumbers(segment, {}); }
    void write(AFOutputSegment& parent) const override { writeNumbers(parent, {}); }
    std::string_view getName() const override { return name; }
    void setDefaults() override { }

    void prepare(const AFPredictionContext& context) override
    {
        likelihood_ = context.distribution;
    }
    float score(const AFValue& value) const override
    {
        return likelihood_[static_cast<std::size_t>(value.type())];
    }

private:
    AFTypeDistribution likelihood_{};
};

}

void AFAggregateValueHeuristic::read(AFInputSegment segment)
{
    segment.requireName(name);
    AFInputSegment generators = segment.readAnonymousSegment();
    generators_.read<AFValueHistoryHeuristic, AFValueSharedValHeuristic, AFAggregateValueHeuristic>(
        generators);
    AFInputSegment filters = segment.readAnonymousSegment();
    filters_.read<AFFieldPredictabilityFilter, AFCommonSessionFilter, AFValueTypeFilter>(filters);
    normalize();
}

void AFAggregateValueHeuristic::write(AFOutputSegment& parent) const
{
    AFOutputSegment segment = parent.openNamedSegment(name, 2);
    generators_.write(segment.openAnonymousSegment(generators_.tokenCount()));
    filters_.write(segment.openAnonymousSegment(filters_.tokenCount()));
}

void AFAggregateValueHeuristic::setDefaults()
{
    generators_.clear();
    generators_.addDefault<AFValueHistoryHeuristic>(0.3f);
    generators_.addDefault<AFValueSharedValHeuristic>(0.3f);
    filters_.clear();
    filters_.addDefault<AFFieldPredictabilityFilter>(0.18f);
    filters_.addDefault<AFCommonSessionFilter>(0.039f);
    filters_.addDefault<AFValueTypeFilter>(0.18f);
    normalize();
}

void AFAggregateValueHeuristic::normalize()
{
    const float sum = generators_.total() + filters_.total();
    generators_.divideBy(sum);
    filters_.divideBy(sum);
}

void AFAggregateValueHeuristic::generate(const AFPredictionContext& context, AFValueCandidates& out)
{
    for (const auto& [generator, weight] : generators_) {
        AFValueCandidates some;
        generator->generate(context, some);
        some.scale(weight);
        out.addAll(some);
    }
    if (out.empty())
        return;
    for (const auto& [filter, weight] : filters_) {
        filter->prepare(context);
        for (auto& candidate : out)
            candidate.weight += filter->score(*candidate.key) * weight;
    }
    // A file may give the filters any numbers, and the weights are going to be sorted.
    for (auto& candidate : out)
        if (!std::isfinite(candidate.weight))
            candidate.weight = 0;
}
