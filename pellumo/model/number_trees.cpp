/*
 * Reads number trees of any shape and changes them as one sorted leaf. Lookups descend by the
 * limits of the kids, and enumeration gathers the pairs of all nodes first; neither changes the
 * tree. Putting and removing go through leafToChange, which rewrites the tree under its root the
 * first time and remembers that in the document. In a leaf, pair n has its key at index 2n and its
 * value at 2n + 1.
 */
#include "pellumo/model/number_trees.h"

#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <map>
#include <unordered_set>

namespace pellumo::model {
namespace {

std::int32_t keyAt(CosObj numbers, std::int32_t pair)
{
    // A key that isn't an integer counts as the lowest one, so the search still has something to
    // compare.
    return integerOr(itemOf(numbers, 2 * pair), INT32_MIN);
}

// The first pair whose key isn't below this one.
std::int32_t firstNotBelow(CosObj numbers, std::int32_t key)
{
    std::int32_t first = 0, end = lengthOf(numbers) / 2;
    if (end > 0 && keyAt(numbers, end - 1) < key) // where keys are added
        return end;
    // With the keys 0, 5 and 9, a search for 6 tries 5, moves first to 2, then tries 9 and ends at
    // 2, which is also where 6 would be inserted.
    while (first < end) {
        const std::int32_t middle = first + (end - first) / 2;
        if (keyAt(numbers, middle) < key)
            first = middle + 1;
        else
            end = middle;
    }
    return first;
}

// The whole tree as one sorted leaf. Trees that are read may be in any shape: the first change
// brings them into this one.
CosObj leafToChange(CosObj root)
{
    const PDDoc document = docFromCosDoc(cos::getObjectDoc(root));
    // A root that is in the set already has its sorted leaf, so later changes skip the rebuilding.
    // Without a document there is nowhere to remember it, and each change rebuilds.
    if (document && !document->flatNumberTrees.insert(root).second)
        return entryOf(root, "Nums"_atom);
    std::map<std::int32_t, CosObj> sorted;
    for (const auto& [key, value] : numberTreeEntries(root))
        if (isKind(key, CosKind::integer))
            sorted.emplace(cos::getInteger(key), value);
    const CosDoc objects = cos::getObjectDoc(root);
    const CosObj numbers
        = cos::newArray(objects, false, static_cast<std::int32_t>(2 * sorted.size()));
    for (std::int32_t at = 0; const auto& [key, value] : sorted) {
        cos::putArrayItem(numbers, at++, cos::newInteger(objects, false, key));
        cos::putArrayItem(numbers, at++, value);
    }
    // Kids has to go: findNumberTreeEntry follows it before it looks at Nums, and would miss the
    // new leaf.
    cos::removeDictEntry(root, "Kids"_atom);
    cos::putDictEntry(root, "Nums"_atom, numbers);
    return numbers;
}

}

std::vector<std::pair<CosObj, CosObj>> numberTreeEntries(CosObj root)
{
    std::vector<std::pair<CosObj, CosObj>> entries;
    std::unordered_set<CosObj> seen;
    for (std::vector<CosObj> waiting{root}; !waiting.empty();) {
        const CosObj node = waiting.back();
        waiting.pop_back();
        const CosObj numbers = entryOf(node, "Nums"_atom), kids = entryOf(node, "Kids"_atom);
        // The arrays are remembered, not the nodes. A loop ends when its Kids array turns up
        // again, and an array that several nodes share is listed once. A last key without a value
        // is left out.
        if (seen.insert(numbers).second)
            for (std::int32_t at = 0; at + 1 < lengthOf(numbers); at += 2)
                entries.emplace_back(itemOf(numbers, at), itemOf(numbers, at + 1));
        if (seen.insert(kids).second)
            for (std::int32_t i = lengthOf(kids); i-- > 0;)
                waiting.push_back(itemOf(kids, i));
    }
    return entries;
}

PDNumberTree numberTreeFromCosObj(CosObj root)
{
    return reinterpret_cast<PDNumberTree>(root);
}

void enumerateNumberTree(PDNumberTree tree, CosEntryVisitor visit, void* data)
{
    for (const auto& [key, value] : numberTreeEntries(reinterpret_cast<CosObj>(tree)))
        if (isKind(key, CosKind::integer) && !visit(key, value, data))
            return;
}

CosObj findNumberTreeEntry(CosObj root, std::int32_t key)
{
    constexpr int deepestTree = 32;
    CosObj node = root;
    for (int depth = 0; depth < deepestTree && isDictionary(node); ++depth) {
        const CosObj kids = entryOf(node, "Kids"_atom);
        if (lengthOf(kids) == 0) {
            const CosObj numbers = entryOf(node, "Nums"_atom);
            const std::int32_t pair = firstNotBelow(numbers, key);
            return pair < lengthOf(numbers) / 2 && keyAt(numbers, pair) == key
                ? itemOf(numbers, 2 * pair + 1)
                : cos::getNullObject();
        }
        std::int32_t first = 0, last = lengthOf(kids) - 1; // the first whose upper limit reaches it
        while (first < last) {
            const std::int32_t middle = first + (last - first) / 2;
            const CosObj limits = entryOf(itemOf(kids, middle), "Limits"_atom);
            // With the upper limits 4, 9 and 20, the key 7 leads to the second kid. A kid without
            // limits counts as reaching any key. When no limit reaches the key, the search ends at
            // the last kid.
            if (integerOr(itemOf(limits, 1), INT32_MAX) < key)
                first = middle + 1;
            else
                last = middle;
        }
        node = itemOf(kids, first);
    }
    return cos::getNullObject();
}

void putNumberTreeEntry(CosObj root, std::int32_t key, CosObj value)
{
    const CosObj numbers = leafToChange(root);
    const std::int32_t pair = firstNotBelow(numbers, key);
    if (pair < lengthOf(numbers) / 2 && keyAt(numbers, pair) == key) {
        cos::putArrayItem(numbers, 2 * pair + 1, value);
        return;
    }
    // The key goes in first and its value behind it: 3 put into [1 a 5 b] gives [1 a 3 5 b], then
    // [1 a 3 c 5 b].
    cos::insertArrayItem(numbers, 2 * pair, cos::newInteger(cos::getObjectDoc(root), false, key));
    cos::insertArrayItem(numbers, 2 * pair + 1, value);
}

void removeNumberTreeEntry(PDNumberTree tree, std::int32_t key)
{
    const auto root = reinterpret_cast<CosObj>(tree);
    if (!isDictionary(root))
        return;
    const CosObj numbers = leafToChange(root);
    const std::int32_t pair = firstNotBelow(numbers, key);
    if (pair >= lengthOf(numbers) / 2 || keyAt(numbers, pair) != key)
        return;
    // The value goes first. Taking the key out first would move the value to its place, and the
    // second call would then hit the next pair's key.
    cos::removeArrayItemAt(numbers, 2 * pair + 1);
    cos::removeArrayItemAt(numbers, 2 * pair);
}

}
