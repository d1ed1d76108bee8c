#pragma once

#include "forms/fields/autofill/engine/segments.h"

#include <memory>
#include <vector>

class AFHeuristic {
public:
    virtual ~AFHeuristic() = default;

    virtual void read(AFInputSegment segment) = 0; // its own
    virtual void write(AFOutputSegment& parent) const = 0; // opens its own
    virtual std::string_view getName() const = 0;
    virtual void setDefaults() = 0;

protected:
    // For heuristics whose parameters are a row of numbers.
    void readNumbers(AFInputSegment& segment, std::initializer_list<float*> numbers) const;
    void writeNumbers(AFOutputSegment& parent, std::initializer_list<float> numbers) const;
    float readDamping(AFInputSegment& segment) const; // above 0
};

// Goes from 0 towards 1 as the evidence grows; it is a half at `k`.
inline float AFConfidence(float evidence, float k)
{
    return evidence / (k + evidence);
}

// The heuristics that an aggregate owns, with their weights.
template <class Heuristic> class AFMembers {
public:
    struct Member {
        std::unique_ptr<Heuristic> heuristic;
        float weight;
    };

    template <class Kind> void addDefault(float weight)
    {
        members_.push_back({std::make_unique<Kind>(), weight});
        members_.back().heuristic->setDefaults();
    }

    // In place of those that it has. A member may be any of the kinds.
    template <class... Kinds> void read(AFInputSegment& segment)
    {
        constexpr std::size_t deepest = 32; // aggregates may nest
        members_.clear();
        while (segment.hasTokens()) {
            const AFInputSegment nested = segment.readNamedSegment();
            std::unique_ptr<Heuristic> member;
            ((nested.name() == Kinds::name && (member = std::make_unique<Kinds>())) || ...);
            if (!member || nested.depth() > deepest)
                RaiseAutoFillIOFailure();
            member->read(nested);
            members_.push_back({std::move(member), segment.readFloat()});
            if (members_.back().weight < 0)
                RaiseAutoFillIOFailure();
        }
    }

    std::size_t tokenCount() const { return 2 * members_.size(); }
    void write(AFOutputSegment segment) const
    {
        for (const Member& member : members_) {
            member.heuristic->write(segment);
            segment.writeFloat(member.weight);
            segment.endLine();
            segment.endLine();
        }
    }

    float total() const
    {
        float sum = 0;
        for (const Member& member : members_)
            sum += member.weight;
        return sum;
    }
    void divideBy(float sum) // 0 fails
    {
        if (sum == 0)
            RaiseAutoFillIOFailure();
        for (Member& member : members_)
            member.weight /= sum;
    }

    void clear() { members_.clear(); }
    auto begin() const { return members_.begin(); }
    auto end() const { return members_.end(); }

private:
    std::vector<Member> members_;
};
