/*
 * Keeps a flat list of the pages and a map from page to index beside the tree of dictionaries in
 * the file. The methods of PageTree call read first, which walks the tree on its first call and
 * returns at once later. insert and remove then change the Kids arrays, the counts and both caches
 * together, so a change made to Kids elsewhere would go unnoticed. inheritedEntry needs no cache
 * and climbs the Parent entries.
 */
#include "pellumo/model/page_tree.h"

#include "pellumo/model/reading.h"

#include <unordered_set>

namespace pellumo::model {
namespace {

constexpr int deepestTree = 250;

// Adjusts the node and its ancestors. A missing Count is taken as 0, and the depth limit ends a
// loop of parents.
void changeCount(CosObj node, std::int32_t difference)
{
    for (int depth = 0; isDictionary(node) && depth < deepestTree; ++depth) {
        const std::int32_t count = integerOr(entryOf(node, "Count"_atom), 0) + difference;
        cos::putDictEntry(
            node, "Count"_atom, cos::newInteger(cos::getObjectDoc(node), false, count));
        node = entryOf(node, "Parent"_atom);
    }
}

// The root of the tree, made when the document has none.
CosObj rootNode(CosDoc document)
{
    const CosObj catalog = cos::getDocRoot(document);
    CosObj root = entryOf(catalog, "Pages"_atom);
    if (isDictionary(root))
        return root;
    root = cos::newDictionary(document, true, 3);
    cos::putDictEntry(root, "Type"_atom, cos::newName(document, false, "Pages"_atom));
    cos::putDictEntry(root, "Kids"_atom, cos::newArray(document, false, 1));
    cos::putDictEntry(root, "Count"_atom, cos::newInteger(document, false, 0));
    cos::putDictEntry(catalog, "Pages"_atom, root);
    return root;
}

// Searched from the end, where pages are added.
std::int32_t positionIn(CosObj kids, CosObj kid)
{
    // Ends at -1 when the kid is not there.
    std::int32_t position = lengthOf(kids) - 1;
    while (position >= 0 && !cos::objectsEqual(cos::getArrayItem(kids, position), kid))
        --position;
    return position;
}

// The node whose kid the page is. A damaged page names another one, or none, as its parent.
CosObj holderOf(CosDoc document, CosObj page)
{
    // The named parent counts if its Kids really hold the page, which spares the search through
    // the tree.
    const CosObj parent = entryOf(page, "Parent"_atom);
    if (positionIn(entryOf(parent, "Kids"_atom), page) >= 0)
        return parent;
    std::unordered_set<CosObj> seen;
    std::vector<CosObj> waiting{entryOf(cos::getDocRoot(document), "Pages"_atom)};
    while (!waiting.empty()) {
        const CosObj node = waiting.back();
        waiting.pop_back();
        const CosObj kids = entryOf(node, "Kids"_atom);
        // A node seen before is skipped, so a tree that leads back into itself still comes to an
        // end.
        if (!isKind(kids, CosKind::array) || !seen.insert(node).second)
            continue;
        if (positionIn(kids, page) >= 0)
            return node;
        for (std::int32_t i = 0; i < cos::getArrayLength(kids); ++i)
            waiting.push_back(cos::getArrayItem(kids, i));
    }
    // Nobody holds the page. The caller then finds no place for it and leaves arrays and counts
    // alone.
    return parent;
}

}

void PageTree::read(CosDoc document)
{
    if (isRead_)
        return;
    isRead_ = true;
    pages_.clear();
    indexes_.clear();
    std::unordered_set<CosObj> seen;
    std::vector<CosObj> waiting{entryOf(cos::getDocRoot(document), "Pages"_atom)};
    while (!waiting.empty()) {
        const CosObj node = waiting.back();
        waiting.pop_back();
        // A page listed twice is taken once, which keeps one index for each dictionary.
        if (!isDictionary(node) || !seen.insert(node).second)
            continue;
        const CosObj kids = entryOf(node, "Kids"_atom);
        // What has no Kids array is a page, whatever its Type says.
        if (!isKind(kids, CosKind::array)) {
            indexes_.emplace(node, static_cast<std::int32_t>(pages_.size()));
            pages_.push_back(node);
            continue;
        }
        // Pushed from the end because the last one pushed is taken first: for kids A and B, A and
        // all below it come before B.
        for (std::int32_t i = cos::getArrayLength(kids) - 1; i >= 0; --i)
            waiting.push_back(cos::getArrayItem(kids, i));
    }
}

// The reference is to the list itself, which insert and remove change; copy what must outlast
// them.
const std::vector<CosObj>& PageTree::pages(CosDoc document)
{
    read(document);
    return pages_;
}

std::int32_t PageTree::indexOf(CosDoc document, CosObj page)
{
    read(document);
    const auto found = indexes_.find(page);
    return found == indexes_.end() ? -1 : found->second;
}

// The index must lie between -1 and that of the last page; it is not checked here.
void PageTree::insert(CosDoc document, std::int32_t after, const std::vector<CosObj>& pages)
{
    read(document);
    // Beside the neighbour, under the same node.
    const bool isFirst = after < 0;
    const CosObj neighbour = pages_.empty() ? cos::getNullObject()
                                            : pages_[static_cast<std::size_t>(isFirst ? 0 : after)];
    CosObj node = entryOf(neighbour, "Parent"_atom);
    if (!isKind(entryOf(node, "Kids"_atom), CosKind::array))
        node = rootNode(document);
    const CosObj kids = entryOf(node, "Kids"_atom);
    // Behind a neighbour at 3 the pages start at 4; at the front they take the neighbour's own
    // place. An empty document has no neighbour, which gives -1, raised to 0.
    std::int32_t place = positionIn(kids, neighbour) + (isFirst ? 0 : 1);
    place = std::max(place, 0);
    for (const CosObj page : pages) {
        cos::putDictEntry(page, "Parent"_atom, node);
        cos::insertArrayItem(kids, place++, page);
    }
    changeCount(node, static_cast<std::int32_t>(pages.size()));

    pages_.insert(pages_.begin() + (after + 1), pages.begin(), pages.end());
    // Indexes before the new pages still hold. With two pages put behind index 0, the old page 1
    // moves to 3.
    for (std::size_t i = static_cast<std::size_t>(after + 1); i < pages_.size(); ++i)
        indexes_[pages_[i]] = static_cast<std::int32_t>(i);
}

// Both ends are included, and the caller must have checked them. The list stays whole during the
// loop so that the indexes keep their meaning, and is cut afterwards.
void PageTree::remove(CosDoc document, std::int32_t first, std::int32_t last)
{
    read(document);
    for (std::int32_t index = first; index <= last; ++index) {
        const CosObj page = pages_[static_cast<std::size_t>(index)];
        const CosObj node = holderOf(document, page);
        const CosObj kids = entryOf(node, "Kids"_atom);
        if (const std::int32_t place = positionIn(kids, page); place >= 0) {
            cos::removeArrayItemAt(kids, place);
            // The node stays in the tree even if this was its last page.
            changeCount(node, -1);
        }
        indexes_.erase(page);
    }
    pages_.erase(pages_.begin() + first, pages_.begin() + last + 1);
    for (std::size_t i = static_cast<std::size_t>(first); i < pages_.size(); ++i)
        indexes_[pages_[i]] = static_cast<std::int32_t>(i);
}

CosObj inheritedEntry(CosObj page, Atom key)
{
    // The page itself comes first. An entry that is null counts as missing, so the search goes on
    // above it.
    for (int depth = 0; isDictionary(page) && depth < deepestTree; ++depth) {
        if (const CosObj value = entryOf(page, key); !isNull(value))
            return value;
        page = entryOf(page, "Parent"_atom);
    }
    return cos::getNullObject();
}

}
