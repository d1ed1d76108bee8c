/*
 * Objects collected for a page are put in reading order and hung under the page's element, inside
 * elements for the containers that hold them. PDFTagger::endPage() takes what was gathered, has
 * sortByTraversal() order it, then walks it once with a stack of open containers. An object closes
 * the containers that it isn't in and opens those that it still needs, so elements are inserted in
 * reading order. The objects bring their own elements along; those made here are for containers.
 */
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/host/tables/atoms.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/traversal/traversal_service.h"

#include <algorithm>
#include <unordered_map>

// Pages of PDF 1.5, whose containers get their elements when the page ends. The objects follow
// people's way through the page, so a container that is left and entered again has two elements.

namespace {

// From the outermost on; the root and what is no subform or group are no level.
std::vector<XFALayoutNodeImpl*> containersOf(XFALayoutNodeImpl& object, XFALayoutNodeImpl& page)
{
    std::vector<XFALayoutNodeImpl*> containers;
    for (XFALayoutNodeImpl* node = object.getParent(); node && node != &page;
         node = node->getParent()) {
        const XFATag tag = node->getFormNode()->getTag();
        if (tag == XFATag::exclGroup || (tag == XFATag::subform && !node->isRootSubform()))
            containers.push_back(node);
    }
    std::ranges::reverse(containers);
    return containers;
}

Atom cellTypeIn(XFALayoutNodeImpl& row)
{
    return GetXFAAssistRole(*row.getFormNode()) == "TH"_xq ? Atom{"TH"_atom} : Atom{"TD"_atom};
}

// What is around it matters only if this is neither a table nor a row: right in a row it is a
// cell, elsewhere a section.
Atom typeOf(XFALayoutNodeImpl& container, XFALayoutNodeImpl* outer)
{
    if (GetStatedXFALayout(*container.getFormNode()) == XFALayoutStrategy::table)
        return "Table"_atom;
    if (container.isRow())
        return "TR"_atom;
    return outer && outer->isRow() ? cellTypeIn(*outer) : Atom{"Sect"_atom};
}

bool isOnWay(const XFALayoutNode& piece)
{
    for (XFALayoutNodeImpl* node = piece.get(); node; node = node->getParent())
        if (HasXFAWay(node))
            return true;
    return false;
}

// Pieces of one object stay together. What the way leaves out comes first.
void sortByTraversal(std::vector<StructElemRecord>& objects, const XFALayout& layout,
    std::size_t page, bool isFromRight)
{
    XFALayoutNodeList order;
    XFATraversalService(layout).computeTraversalOrder(
        order, static_cast<std::int32_t>(page), false);
    ReadXFAPieces(order, isFromRight, std::ranges::any_of(order, isOnWay));
    // The first piece of a form node settles its place, as emplace() leaves an entry that is
    // there: A, B, A gives A 0 and B 1.
    std::unordered_map<const XFANodeImpl*, std::size_t> places;
    for (const XFALayoutNode& piece : order)
        places.emplace(piece->getFormNode().get(), places.size());
    // Stable, because pieces of one form node have equal places and must keep the order in which
    // they were recorded.
    std::ranges::stable_sort(objects, {}, [&](const StructElemRecord& object) {
        const auto place = places.find(object.node->getFormNode().get());
        return place == places.end() ? 0 : place->second;
    });
}

}

void PDFTagger::endPage()
{
    // Both members are emptied before any return, so that nothing of this page gets into the next
    // one.
    std::vector<StructElemRecord> objects = std::exchange(pageObjects_, {});
    const XFALayoutNode page = std::exchange(page_, {});
    const XFALayout* layout = driver_.getLayout();
    const auto index = layout && page ? layout->getPageIndex(*page) : std::nullopt;
    if (objects.empty() || !index)
        return;
    sortByTraversal(objects, *layout, *index, lettersFromRight_ > 0);

    std::vector<StructElemRecord> open;
    for (const StructElemRecord& object : objects) {
        const std::vector<XFALayoutNodeImpl*> containers = containersOf(*object.node, *page);
        // An object right in a row is the cell itself, so its element is retyped instead of
        // getting another around it.
        if (!containers.empty() && containers.back()->isRow())
            elements_.setType(object.element, cellTypeIn(*containers.back()));
        // Both lists begin with the outermost container, so what they share at the start stays
        // open. With A, B, C open and an object in A, D, A stays, B and C are closed, and D is
        // made in A.
        const auto [ours, theirs] = std::ranges::mismatch(containers, open, {}, {},
            [](const StructElemRecord& record) { return record.node.get(); });
        open.erase(theirs, open.end());
        for (auto container = ours; container != containers.end(); ++container) {
            const CosObj element = elements_.make(typeOf(
                **container, container == containers.begin() ? nullptr : *std::prev(container)));
            PDSWrite.insertElementKid(
                open.empty() ? pageElement : open.back().element, lastKid, element);
            open.push_back({*container, element});
        }
        PDSWrite.insertElementKid(
            open.empty() ? pageElement : open.back().element, lastKid, object.element);
    }
    PDSWrite.insertElementKid(documentElement, lastKid, pageElement);
}
