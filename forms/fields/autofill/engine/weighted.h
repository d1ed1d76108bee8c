#pragma once

#include "forms/fields/autofill/engine/counted.h"

#include <algorithm>
#include <vector>

enum class AFAddMode { Sum, Max, KeepFirst };

// Candidates with their weights, in the order of their creation. The model keeps them alive.
template <class T> class AFWeightedType {
public:
    struct Element {
        T* key;
        float weight;
    };

    void add(T* key, AFAddMode mode, float weight)
    {
        const auto place = empty() || AFCreationOrder{}(elements_.back().key, key)
            ? elements_.end()
            : std::ranges::lower_bound(elements_, key, AFCreationOrder{}, &Element::key);
        if (place == elements_.end() || place->key != key)
            elements_.insert(place, {key, weight});
        else if (mode == AFAddMode::Sum)
            place->weight += weight;
        else if (mode == AFAddMode::Max)
            place->weight = std::max(place->weight, weight);
    }

    void addAll(const AFWeightedType& other)
    {
        std::vector<Element> sum;
        sum.reserve(size() + other.size());
        auto mine = elements_.begin();
        for (const Element& theirs : other) {
            while (mine != elements_.end() && AFCreationOrder{}(mine->key, theirs.key))
                sum.push_back(*mine++);
            sum.push_back(theirs);
            if (mine != elements_.end() && mine->key == theirs.key)
                sum.back().weight += mine++->weight;
        }
        sum.insert(sum.end(), mine, elements_.end());
        elements_ = std::move(sum);
    }

    float total() const
    {
        float sum = 0;
        for (const Element& element : elements_)
            sum += element.weight;
        return sum;
    }

    void scale(float factor)
    {
        for (Element& element : elements_)
            element.weight *= factor;
    }

    bool normalize()
    {
        const float sum = total();
        if (sum != 0)
            scale(1 / sum);
        return sum != 0;
    }

    // Of equal weights the later ones stay.
    void keepBest(std::size_t count)
    {
        if (size() <= count)
            return;
        const auto last = elements_.begin() + static_cast<std::ptrdiff_t>(count);
        std::ranges::nth_element(elements_, last, std::greater{}, [](const Element& element) {
            return std::pair{element.weight, element.key->serial()};
        });
        elements_.erase(last, elements_.end());
        std::ranges::sort(elements_, AFCreationOrder{}, &Element::key);
    }

    // The sum of what `compare` makes of the two weights, over the candidates that both have.
    template <class Compare> float combine(const AFWeightedType& other, Compare compare) const
    {
        float sum = 0;
        for (const Element& theirs : other) {
            const auto mine
                = std::ranges::lower_bound(elements_, theirs.key, AFCreationOrder{}, &Element::key);
            if (mine != elements_.end() && mine->key == theirs.key)
                sum += compare(mine->weight, theirs.weight);
        }
        return sum;
    }

    template <class Test> void eraseIf(Test test) { std::erase_if(elements_, test); }
    void clear() { elements_.clear(); }
    bool empty() const { return elements_.empty(); }
    std::size_t size() const { return elements_.size(); }
    auto begin() { return elements_.begin(); }
    auto end() { return elements_.end(); }
    auto begin() const { return elements_.begin(); }
    auto end() const { return elements_.end(); }

private:
    std::vector<Element> elements_;
};

struct CountValueCompare {
    float operator()(float one, float other) const { return std::min(one, other); }
};
