#pragma once

#include <cstddef>
#include <string>

// Other spellings of a base and its marks, for fonts that lack the one that was written.
struct xqTextComposition {
    std::u32string* cluster; // not owned, and not empty
    std::size_t length; // of its start, which the composite stands for
    bool isKana = false;
    char32_t composite = 0;
};

inline xqTextComposition InitComposition(std::u32string& cluster)
{
    return {&cluster, cluster.size()};
}

// Takes the base apart and puts the marks into canonical order. The length grows with the cluster.
void DecomposeAndReorder(xqTextComposition& state);
// Shortens the length until that start of the cluster has a character of its own. False when it
// came down to the base, which is the composite then.
bool ComposeLongestPrefix(xqTextComposition& state);
