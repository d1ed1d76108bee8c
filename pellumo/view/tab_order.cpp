/*
 * Works out in which order Tab visits the annotations of a page. tabOrder collects those that can
 * be visited with their rectangles, then sorts them by rows, by columns or by the document's
 * structure, as the page asks. Every sort is stable, so annotations that compare equal keep the
 * order of the page's list.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/model/number_trees.h"
#include "pellumo/model/reading.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <limits>
#include <unordered_map>
#include <utility>

// The orders of ISO 32000-2, 12.5.1.

namespace pellumo::view {
namespace {

struct Placed {
    DeviceRect rect;
    PDAnnot annotation;
};

// Cuts the annotations into rows (or columns), each as high as the first in it, and puts every row
// in its own order.
template <class Edges, class Across>
void sortInRows(std::vector<Placed>& placed, Edges edges, Across across)
{
    // Sorted by the near edge first, so that each row begins with its topmost annotation (or
    // leftmost, for columns).
    std::stable_sort(placed.begin(), placed.end(), [&](const Placed& one, const Placed& other) {
        return edges(one).first < edges(other).first;
    });
    for (auto row = placed.begin(); row != placed.end();) {
        const std::int32_t end = edges(*row).second;
        // The row ends at the first annotation whose middle lies at or past the end of the row's
        // first one. If that spans 100 to 120, one from 110 to 126 has its middle at 118 and
        // joins; one from 112 to 130 has it at 121 and begins the next row. The search starts at
        // row + 1, so each round takes at least one.
        const auto next = std::find_if(row + 1, placed.end(), [&](const Placed& other) {
            return (edges(other).first + edges(other).second) / 2 >= end;
        });
        std::stable_sort(row, next,
            [&](const Placed& one, const Placed& other) { return across(one) < across(other); });
        row = next;
    }
}

bool readsFromTheRight(PDDoc document)
{
    const CosObj preferences
        = model::entryOf(cos::getDocRoot(model::getCosDoc(document)), "ViewerPreferences"_atom);
    return model::nameOf(model::entryOf(preferences, "Direction"_atom)) == "R2L"_atom;
}

// Where annotations stand in the document's structure.
class StructureOrder {
public:
    explicit StructureOrder(PDDoc document)
        : root_(model::entryOf(cos::getDocRoot(model::getCosDoc(document)), "StructTreeRoot"_atom))
        , parents_(model::entryOf(root_, "ParentTree"_atom))
    {
    }

    // The places from the root down to it; what the structure lacks comes last.
    using Path = std::vector<std::size_t>;
    // An annotation that is kid 2 of an element, itself kid 0 of the root's kid 3, collects 2, 0,
    // 3 on the way up and gets the path 3, 0, 2.
    Path pathTo(PDAnnot annotation)
    {
        // A damaged file may have parents that form a circle; the limit ends the climb. The value
        // last is greater than any real place, so {last} sorts behind every path that was found.
        constexpr std::size_t deepest = 250, last = std::numeric_limits<std::size_t>::max();
        const CosObj own = model::getAnnotCosObj(annotation);
        const std::int32_t key = model::integerOr(model::entryOf(own, "StructParent"_atom), -1);
        // Without a key there is nothing to look up, and the null object fails the test below.
        CosObj element = key < 0 ? cos::getNullObject() : model::findNumberTreeEntry(parents_, key);
        if (!model::isDictionary(element))
            return {last};
        Path path{placeIn(element, own)};
        while (element != root_) {
            const CosObj parent = model::entryOf(element, "P"_atom);
            if (!model::isDictionary(parent) || path.size() > deepest)
                return {last};
            path.push_back(placeIn(parent, element));
            element = parent;
        }
        // Collected from the annotation upwards, but compared from the root downwards.
        std::ranges::reverse(path);
        return path;
    }

private:
    // The kids of a parent are listed once and kept, so that many annotations under one element
    // don't each search its whole array.
    std::size_t placeIn(CosObj parent, CosObj kid)
    {
        const auto [known, isNew] = places_.try_emplace(parent);
        if (isNew) {
            const CosObj kids = model::entryOf(parent, "K"_atom);
            const auto add = [&](CosObj each, std::size_t place) {
                const CosObj object = model::entryOf(each, "Obj"_atom); // of a reference to one
                // A kid that refers to an object is filed under that object, since the annotation
                // is looked up by its own. For one listed twice the first place counts.
                known->second.try_emplace(model::isNull(object) ? each : object, place);
            };
            // A single kid may stand there without an array.
            if (!model::isKind(kids, CosKind::array))
                add(kids, 0);
            for (std::int32_t i = 0; i < model::lengthOf(kids); ++i)
                add(model::itemOf(kids, i), static_cast<std::size_t>(i));
        }
        const auto found = known->second.find(kid);
        // A kid that its parent doesn't list is treated like the first one.
        return found == known->second.end() ? 0 : found->second;
    }

    const CosObj root_, parents_;
    std::unordered_map<CosObj, std::unordered_map<CosObj, std::size_t>> places_;
};

void sortByStructure(std::vector<Placed>& placed, PDDoc document)
{
    StructureOrder structure{document};
    std::vector<std::pair<StructureOrder::Path, Placed>> order;
    // Each path is worked out once, before sorting, and not in every comparison.
    for (const Placed& one : placed)
        order.emplace_back(structure.pathTo(one.annotation), one);
    // Paths compare place by place: 3, 0, 2 comes before 3, 1, and a path that is the beginning of
    // another comes before it.
    std::ranges::stable_sort(
        order, {}, [](const auto& one) -> const auto& { return one.first; });
    std::ranges::transform(order, placed.begin(), [](const auto& one) { return one.second; });
}

}

// The annotation hidden is taken in even if it isn't on the screen, so that a caller can find its
// place among the others. It has to be valid all the same.
std::vector<PDAnnot> tabOrder(PageView pageView, std::int32_t index, PDAnnot hidden)
{
    CurrentPage current{pageView, index};
    PDDoc document = getPDFDocument(getPageViewDoc(pageView));
    PDPage page = getPageViewPage(pageView);
    std::vector<Placed> placed;
    for (std::int32_t i = 0; i < model::getPageAnnotCount(page); ++i) {
        PDAnnot annotation = model::getPageAnnot(page, i);
        // Programs that delete a comment may leave its place in the list.
        if (model::isAnnotValid(annotation)
            && (annotation == hidden || isAnnotOnScreen(document, annotation)))
            placed.push_back({getAnnotRect(pageView, annotation), annotation});
    }

    const bool fromRight = readsFromTheRight(document);
    const auto vertical = [](const Placed& one) {
        return std::pair{one.rect.top, one.rect.bottom};
    };
    // For right-to-left documents the axis is mirrored by changing signs. A rectangle from 100 to
    // 150 becomes -150 to -100 and one from 200 to 240 becomes -240 to -200, so the one further
    // right comes first, and the start is still the smaller number.
    const auto horizontal = [fromRight](const Placed& one) {
        return fromRight ? std::pair{-one.rect.right, -one.rect.left}
                         : std::pair{one.rect.left, one.rect.right};
    };
    // Rows are cut by height and read across; columns are cut by width and read from the top. Any
    // other value leaves the order of the page's list.
    const Atom kind = model::getPageTabOrder(page);
    if (kind == "R"_atom)
        sortInRows(placed, vertical, [&](const Placed& one) { return horizontal(one).first; });
    else if (kind == "C"_atom)
        sortInRows(placed, horizontal, [](const Placed& one) { return one.rect.top; });
    else if (kind == "S"_atom)
        sortByStructure(placed, document);

    std::vector<PDAnnot> annotations;
    for (const Placed& one : placed)
        annotations.push_back(one.annotation);
    return annotations;
}

}
