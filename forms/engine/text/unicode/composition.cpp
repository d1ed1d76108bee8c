/*
 * Respells a cluster through one table used in both directions: DecomposeAndReorder expands the
 * base and sorts its marks in the caller's string, and ComposeLongestPrefix then looks for a
 * composite that covers as much of the start as possible.
 */
#include "forms/engine/text/unicode/composition.h"

#include "forms/engine/text/unicode/char_properties.h"

#include <algorithm>
#include <string_view>
#include <unordered_map>

namespace {

constexpr std::size_t longestDecomposition = 3;

// The extra element holds the zero that ends parts, which are read as a C string.
struct Decomposition {
    char32_t composite;
    char32_t parts[longestDecomposition + 1];
};

constexpr Decomposition decompositions[] = {
#include "forms/engine/text/unicode/data/decompositions.inc"
};

const Decomposition* findDecomposition(char32_t c)
{
    const auto entry = std::ranges::lower_bound(decompositions, c, {}, &Decomposition::composite);
    return entry != std::end(decompositions) && entry->composite == c ? entry : nullptr;
}

const std::unordered_map<std::u32string_view, char32_t>& composites()
{
    static const auto table = [] {
        std::unordered_map<std::u32string_view, char32_t> byParts;
        // Where two composites share their parts, emplace keeps the first in the table.
        for (const Decomposition& entry : decompositions)
            byParts.emplace(entry.parts, entry.composite);
        return byParts;
    }();
    return table;
}

}

void DecomposeAndReorder(xqTextComposition& state)
{
    std::u32string& cluster = *state.cluster;
    while (const Decomposition* entry = findDecomposition(cluster.front()))
        cluster.replace(0, 1, entry->parts);
    state.length = cluster.size();
    if (cluster.size() < 3)
        return;
    // Sorting stops at the next character of class 0. The one at index 1 needs no test, since
    // class 0 sorts to the front and the sort is stable.
    const auto marksEnd
        = std::ranges::find(cluster.begin() + 2, cluster.end(), 0, GetCombiningClass);
    std::ranges::stable_sort(cluster.begin() + 1, marksEnd, {}, GetCombiningClass);
}

bool ComposeLongestPrefix(xqTextComposition& state)
{
    const std::u32string_view cluster = *state.cluster;
    // C, U+0327, U+0301 has no entry as a whole, so the length falls from 3 to 2 and U+00C7 is
    // found.
    for (state.length = std::min(state.length, longestDecomposition); state.length >= 2;
         --state.length) {
        const auto found = composites().find(cluster.substr(0, state.length));
        if (found == composites().end())
            continue;
        state.composite = found->second;
        state.isKana = cluster[1] == 0x3099 || cluster[1] == 0x309A;
        return true;
    }
    state.composite = cluster.front();
    state.isKana = false;
    return false;
}
