#include "pellumo/core/errors.h"
#include "pellumo/core/notifications.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

#include <optional>
#include <string_view>
#include <unordered_set>
#include <vector>

// Name trees of ISO 32000-1, 7.9.6. The handle of a tree is that of its root node.

namespace pellumo::model {
namespace {

constexpr int deepestTree = 32;
constexpr std::int32_t largestLeaf = 64; // names; it is split beyond that

CosObj rootOf(PDNameTree tree)
{
    return tree ? reinterpret_cast<CosObj>(tree) : cos::getNullObject();
}

CosObj namesOf(CosObj node)
{
    return entryOf(node, "Names"_atom);
}

CosObj kidsOf(CosObj node)
{
    return entryOf(node, "Kids"_atom);
}

std::string_view nameAt(CosObj names, std::int32_t pair)
{
    return bytesOf(itemOf(names, 2 * pair));
}

// The first pair whose name isn't below this one.
std::int32_t lowerBound(CosObj names, std::string_view name)
{
    std::int32_t first = 0;
    for (std::int32_t count = lengthOf(names) / 2; count > 0;) {
        const std::int32_t half = count / 2;
        if (nameAt(names, first + half) < name) {
            first += half + 1;
            count -= half + 1;
        } else {
            count = half;
        }
    }
    return first;
}

// Leaves that other programs wrote out of order are small enough to be read through.
std::optional<std::int32_t> findIn(CosObj names, std::string_view name)
{
    const std::int32_t count = lengthOf(names) / 2;
    const std::int32_t place = lowerBound(names, name);
    if (place < count && nameAt(names, place) == name)
        return place;
    if (count <= largestLeaf)
        for (std::int32_t pair = 0; pair < count; ++pair)
            if (nameAt(names, pair) == name)
                return pair;
    return std::nullopt;
}

// The nodes from the root to the leaf in whose range the name falls.
std::vector<CosObj> pathTo(CosObj root, std::string_view name)
{
    std::vector<CosObj> path{root};
    while (std::ssize(path) < deepestTree) {
        const CosObj kids = kidsOf(path.back());
        const std::int32_t count = lengthOf(kids);
        if (count == 0)
            break;
        std::int32_t kid = 0;
        while (
            kid + 1 < count && bytesOf(itemOf(entryOf(itemOf(kids, kid), "Limits"_atom), 1)) < name)
            ++kid;
        path.push_back(itemOf(kids, kid));
    }
    return path;
}

CosObj newNode(CosDoc document, Atom content, CosObj items)
{
    const CosObj node = cos::newDictionary(document, true, 2);
    cos::putDictEntry(node, content, items);
    return node;
}

void updateLimits(CosObj node)
{
    const CosObj names = namesOf(node), kids = kidsOf(node);
    const auto limitOf
        = [](CosObj kid, std::int32_t which) { return itemOf(entryOf(kid, "Limits"_atom), which); };
    const bool isLeaf = lengthOf(names) > 0;
    const CosObj ends[] = {
        isLeaf ? itemOf(names, 0) : limitOf(itemOf(kids, 0), 0),
        isLeaf ? itemOf(names, lengthOf(names) - 2) : limitOf(itemOf(kids, lengthOf(kids) - 1), 1),
    };
    const CosDoc document = cos::getObjectDoc(node);
    const CosObj limits = cos::newArray(document, false, 2);
    for (int i = 0; i < 2; ++i)
        cos::putArrayItem(limits, i, cos::copyObject(ends[i], document, false));
    cos::putDictEntry(node, "Limits"_atom, limits);
}

// Moves the second half of the node's items into a new node.
CosObj splitOff(CosObj node, Atom content)
{
    const CosDoc document = cos::getObjectDoc(node);
    const CosObj items = entryOf(node, content);
    const std::int32_t half = lengthOf(items) / 4 * 2;
    const CosObj moved = cos::newArray(document, false, half);
    for (std::int32_t i = half; i < lengthOf(items); ++i)
        cos::putArrayItem(moved, i - half, itemOf(items, i));
    while (lengthOf(items) > half)
        cos::removeArrayItemAt(items, lengthOf(items) - 1);
    return newNode(document, content, moved);
}

std::int32_t positionOf(CosObj kids, CosObj kid)
{
    std::int32_t position = 0;
    while (!cos::objectsEqual(itemOf(kids, position), kid))
        ++position;
    return position;
}

// From the leaf up: nodes that have grown too large become two, and limits follow what is inside.
void settle(const std::vector<CosObj>& path)
{
    for (std::size_t depth = path.size(); depth-- > 0;) {
        const CosObj node = path[depth];
        const Atom content = lengthOf(namesOf(node)) > 0 ? "Names"_atom : "Kids"_atom;
        const std::int32_t length = lengthOf(entryOf(node, content));
        const bool isTooLarge = length > 2 * largestLeaf;
        if (depth == 0) {
            if (!isTooLarge)
                return;
            // The root stays what it is, and its halves come under it.
            const CosDoc document = cos::getObjectDoc(node);
            const CosObj second = splitOff(node, content);
            const CosObj first = newNode(document, content, entryOf(node, content));
            cos::removeDictEntry(node, content);
            const CosObj kids = cos::newArray(document, false, 2);
            for (int i = 0; const CosObj kid : {first, second}) {
                updateLimits(kid);
                cos::putArrayItem(kids, i++, kid);
            }
            cos::putDictEntry(node, "Kids"_atom, kids);
            return;
        }
        const CosObj siblings = kidsOf(path[depth - 1]);
        const std::int32_t position = positionOf(siblings, node);
        if (length == 0) {
            cos::removeArrayItemAt(siblings, position);
            continue;
        }
        if (isTooLarge) {
            const CosObj second = splitOff(node, content);
            updateLimits(second);
            cos::insertArrayItem(siblings, position + 1, second);
        }
        updateLimits(node);
    }
}

// In their order, each node once: damaged trees lead back to themselves.
std::vector<std::pair<CosObj, CosObj>> entriesUnder(CosObj root)
{
    std::vector<std::pair<CosObj, CosObj>> entries;
    std::unordered_set<CosObj> seen;
    std::vector<CosObj> waiting{root};
    while (!waiting.empty()) {
        const CosObj node = waiting.back();
        waiting.pop_back();
        if (!seen.insert(node).second)
            continue;
        const CosObj names = namesOf(node), kids = kidsOf(node);
        for (std::int32_t i = 0; i + 1 < lengthOf(names); i += 2)
            entries.emplace_back(itemOf(names, i), itemOf(names, i + 1));
        for (std::int32_t i = lengthOf(kids); i-- > 0;)
            waiting.push_back(itemOf(kids, i));
    }
    return entries;
}

std::string_view textOf(const char* name, std::int32_t length)
{
    return {name, static_cast<std::size_t>(length)};
}

}

PDNameTree getNameTree(PDDoc document, Atom name)
{
    const CosObj names = entryOf(cos::getDocRoot(getCosDoc(document)), "Names"_atom);
    return reinterpret_cast<PDNameTree>(entryOf(names, name));
}

PDNameTree createNameTree(PDDoc document, Atom name)
{
    if (const PDNameTree tree = getNameTree(document, name); isNameTreeValid(tree))
        return tree;
    const CosDoc objects = getCosDoc(document);
    const CosObj catalog = cos::getDocRoot(objects);
    CosObj names = entryOf(catalog, "Names"_atom);
    if (!isDictionary(names)) {
        names = cos::newDictionary(objects, true, 1);
        cos::putDictEntry(catalog, "Names"_atom, names);
    }
    cos::putDictEntry(
        names, name, newNode(objects, "Names"_atom, cos::newArray(objects, false, 2)));
    return getNameTree(document, name);
}

bool isNameTreeValid(PDNameTree tree)
{
    return isDictionary(rootOf(tree));
}

CosObj getNameTreeEntry(PDNameTree tree, const char* name, std::int32_t length)
{
    const std::string_view wanted = textOf(name, length);
    const CosObj names = namesOf(pathTo(rootOf(tree), wanted).back());
    const auto pair = findIn(names, wanted);
    return pair ? itemOf(names, 2 * *pair + 1) : cos::getNullObject();
}

void putNameTreeEntry(PDNameTree tree, CosObj name, CosObj value)
{
    if (!isNameTreeValid(tree))
        raiseError(errBadParameter, "there is no such name tree");
    const std::vector<CosObj> path = pathTo(rootOf(tree), bytesOf(name));
    const CosObj leaf = path.back();
    CosObj names = namesOf(leaf);
    if (!isKind(names, CosKind::array)) {
        names = cos::newArray(cos::getObjectDoc(leaf), false, 2);
        cos::putDictEntry(leaf, "Names"_atom, names);
    }
    if (const auto pair = findIn(names, bytesOf(name))) {
        cos::putArrayItem(names, 2 * *pair + 1, value);
        return;
    }
    const std::int32_t place = 2 * lowerBound(names, bytesOf(name));
    cos::insertArrayItem(names, place, name);
    cos::insertArrayItem(names, place + 1, value);
    settle(path);
}

void removeNameTreeEntry(PDNameTree tree, const char* name, std::int32_t length)
{
    const std::string_view wanted = textOf(name, length);
    const std::vector<CosObj> path = pathTo(rootOf(tree), wanted);
    const CosObj names = namesOf(path.back());
    const auto pair = findIn(names, wanted);
    if (!pair)
        return;
    const CosObj removed = itemOf(names, 2 * *pair);
    cos::removeArrayItemAt(names, 2 * *pair + 1);
    cos::removeArrayItemAt(names, 2 * *pair);
    settle(path);
    hostNotifications().send(HostNotification::didRemoveName, tree, removed);
}

void enumerateNameTree(
    PDNameTree tree, bool (*visit)(CosObj name, CosObj value, void* data), void* data)
{
    for (const auto& [name, value] : entriesUnder(rootOf(tree)))
        if (!visit(name, value, data))
            return;
}

PDFileSpec findEmbeddedFile(PDDoc document, const HostNameRecord& name)
{
    const PDNameTree files = getNameTree(document, "EmbeddedFiles"_atom);
    return reinterpret_cast<PDFileSpec>(
        getNameTreeEntry(files, name.bytes, static_cast<std::int32_t>(name.length)));
}

bool isEmbeddedFileValid(PDFileSpec embeddedFile)
{
    const CosObj files = entryOf(reinterpret_cast<CosObj>(embeddedFile), "EF"_atom);
    return !isNull(entryOf(files, "F"_atom)) || !isNull(entryOf(files, "UF"_atom));
}

}
