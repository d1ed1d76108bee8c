/*
 * Reads the options of the selected widgets once, on construction, and answers questions about the
 * selection as a whole. Test the object before calling first, which needs at least one entry.
 */
#pragma once

#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

// The options of each selected widget that has them. After a host error there are none.
template <class Options> class SelectedOptions {
public:
    SelectedOptions(std::optional<Options> (*read)(PDAnnot, ViewDoc),
        std::span<const PDAnnot> widgets, ViewDoc view)
    {
        const std::int32_t error = tryHost([&] {
            for (const PDAnnot annotation : widgets)
                if (std::optional<Options> options = read(annotation, view))
                    all_.push_back(std::move(*options));
        });
        // A partial list would let agree and any speak for widgets that were not read.
        if (error)
            all_.clear();
    }

    explicit operator bool() const { return !all_.empty(); }
    const Options& first() const { return all_.front(); }
    template <class Test> bool any(Test test) const { return std::ranges::any_of(all_, test); }

    template <class Value> bool agree(Value Options::*member) const
    {
        // Compares the entries with the first one, texts by their units. An empty list agrees, and
        // first is then not reached.
        return !any([&](const Options& each) {
            if constexpr (std::is_same_v<Value, CAS::Text>)
                return (each.*member).units() != (first().*member).units();
            else
                return each.*member != first().*member;
        });
    }

private:
    std::vector<Options> all_;
};
