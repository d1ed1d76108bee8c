#pragma once

#include "forms/fields/autofill/engine/heuristic.h"
#include "forms/fields/autofill/engine/model.h"
#include "forms/fields/autofill/engine/weighted.h"

#include <array>

// Which of the remembered fields are of one kind with the field that is being filled in.

using AFFieldCandidates = AFWeightedType<const AFField>;
using AFTypeDistribution = std::array<float, 3>; // by AFValueType

struct AFFieldQuery {
    const AFModel& model;
    const AFField& field;
    bool hierarchicalNames; // of a dotted name only the last component counts
};

class AFFieldHeuristic : public AFHeuristic {
public:
    virtual void rankFields(const AFFieldQuery& query, AFFieldCandidates& out) const = 0;
};

class AFFieldSimilarNamesHeuristic final : public AFFieldHeuristic {
public:
    static constexpr std::string_view name = "FieldSimilarNamesHeuristic";

    void read(AFInputSegment segment) override;
    void write(AFOutputSegment& parent) const override;
    std::string_view getName() const override { return name; }
    void setDefaults() override;
    void rankFields(const AFFieldQuery& query, AFFieldCandidates& out) const override;

    static std::string normalize(std::string_view fieldName);
    static std::string_view lastComponent(std::string_view fieldName);
    static std::size_t commonRun(std::string_view one, std::string_view other);
    float similarity(std::string_view one, std::string_view other) const; // of normalised names

private:
    // Names that mean the same, and how well the field goes with them.
    struct Category {
        std::vector<std::string_view> names;
        float fit = 0;
    };
    Category chooseCategory(std::string_view fieldName, std::string_view normalised) const;

    float k_ = 0;
    std::vector<std::pair<std::string, std::uint32_t>> categories_; // by name; numbered from 1
};

class AFFieldCommonValsHeuristic final : public AFFieldHeuristic {
public:
    static constexpr std::string_view name = "FieldCommonValsHeuristic";

    void read(AFInputSegment segment) override { k_ = readDamping(segment); }
    void write(AFOutputSegment& parent) const override { writeNumbers(parent, {k_}); }
    std::string_view getName() const override { return name; }
    void setDefaults() override { k_ = 0.5f; }
    void rankFields(const AFFieldQuery& query, AFFieldCandidates& out) const override;

private:
    float k_ = 0;
};

// Gives at most 100 fields, all of which have been filled in, with weights that add up to 1.
class AFAggregateFieldHeuristic final : public AFFieldHeuristic {
public:
    static constexpr std::string_view name = "AggregateFieldHeuristic";

    void read(AFInputSegment segment) override;
    void write(AFOutputSegment& parent) const override;
    std::string_view getName() const override { return name; }
    void setDefaults() override;
    void rankFields(const AFFieldQuery& query, AFFieldCandidates& out) const override;

private:
    AFMembers<AFFieldHeuristic> members_;
};

class AFFieldTypeHeuristic final : public AFHeuristic {
public:
    void read(AFInputSegment segment) override { k_ = readDamping(segment); }
    void write(AFOutputSegment& parent) const override { writeNumbers(parent, {k_}); }
    std::string_view getName() const override { return "FieldAnalyzer"; }
    void setDefaults() override { k_ = 2.5f; }

    // Its sum stays below 1, the further the less the fields have been used.
    AFTypeDistribution typeDistribution(const AFFieldCandidates& fields) const;

private:
    float k_ = 0;
};
