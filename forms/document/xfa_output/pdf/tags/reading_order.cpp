/*
 * Kids are hung into the element of a page or container when that level closes, sorted by place or
 * by the form's traversal. Inner levels close first, so attachChildElements() finds each child's
 * element filled, and attachChild() can tell an empty one by its count of kids.
 * closeContainerStructure() may put a section or cell in the child's record instead, and the outer
 * level then attaches that. ReadXFAPieces() does the sorting. Both closing methods work on the
 * last entry of levels, but only closePageStructure() takes it off.
 */
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/document/xfa_output/pdf/tags/placed_pieces.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/traversal/traversal_service.h"
#include "forms/xfa/template/queries/nameless_fields.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>
#include <vector>

// What stands in a page or container goes into its element when it ends, in the order in which
// people go through it. What nobody can read or fill in leaves no element.

namespace {

bool isCell(CosObj element)
{
    const Atom type = PDSRead.getStructElemType(element);
    return type == "TH"_atom || type == "TD"_atom;
}

// A page or an object that was kept stands somewhere already.
void moveElement(CosObj parent, CosObj element)
{
    if (const CosObj former = PDSRead.getElementParent(element); !IsNull(former))
        PDSWrite.removeElementKid(former, element);
    PDSWrite.insertElementKid(parent, lastKid, element);
}

// The list is a copy, so callers can move the kids while they walk it. Marked content and other
// kids that are no elements are passed over.
std::vector<CosObj> elementsIn(CosObj element)
{
    std::vector<CosObj> kids;
    for (std::int32_t i = 0, count = PDSRead.getStructElemKidCount(element); i < count; ++i)
        if (CosObj kid = nullptr;
            PDSRead.getStructElemKid(element, i, &kid) == "StructElem"_atom && !IsNull(kid))
            kids.push_back(kid);
    return kids;
}

bool isRow(CosObj element)
{
    const Atom type = PDSRead.getStructElemType(element);
    return type == "TR"_atom || type == "TBody"_atom;
}

// The heads of a table that comes last in what a page repeats above the rows that go on there.
std::vector<CosObj> takeHeads(CosObj repeated)
{
    // Follows the last element kid at each step, since only a table at the very end touches the
    // rows below. Sect [P, Sect [Table [TR]]] gives that TR. The rows still have the removed table
    // as their parent, so the caller must take them out of it.
    for (CosObj last = repeated;;) {
        const std::vector<CosObj> kids = elementsIn(last);
        if (kids.empty())
            return {};
        if (PDSRead.getStructElemType(last) == "Table"_atom) {
            PDSWrite.removeElementKid(PDSRead.getElementParent(last), last);
            return kids;
        }
        last = kids.back();
    }
}

// A table may hold rows alone. What stands above or below them, as a page repeats it, gets an
// element with the table, which is the result then.
CosObj separateFromRows(CosObj table, PDFStructElements& elements)
{
    const std::vector<CosObj> kids = elementsIn(table);
    const auto first = std::ranges::find_if(kids, isRow);
    // The base of the reverse find is the place behind the last row: kids P, TR, TR, P give first
    // 1 and end 3. What stands between two rows stays in the table.
    const auto end = std::find_if(kids.rbegin(), kids.rend(), isRow).base();
    if (first == kids.end() || (first == kids.begin() && end == kids.end()))
        return table;
    const CosObj around = elements.make("Sect"_atom);
    std::for_each(kids.begin(), first, [&](CosObj kid) { moveElement(around, kid); });
    if (first != kids.begin()) {
        // The first head goes in after place -1, the next after 0 and so on, which puts them above
        // the rows and keeps their order.
        std::int32_t place = firstKid;
        for (const CosObj row : takeHeads(around)) {
            PDSWrite.removeElementKid(PDSRead.getElementParent(row), row);
            PDSWrite.insertElementKid(table, place++, row);
        }
    }
    // The table comes in only now, as takeHeads() would otherwise meet it as the last kid, and
    // before what stands below it, to keep the reading order.
    PDSWrite.insertElementKid(around, lastKid, table);
    std::for_each(end, kids.end(), [&](CosObj kid) { moveElement(around, kid); });
    return around;
}

// A table in a table's row is no cell itself.
bool isTableInCell(XFALayoutNodeImpl& node, const xqString& role)
{
    XFANodeImpl& formNode = *node.getFormNode();
    if (GetStatedXFALayout(formNode) != XFALayoutStrategy::table || !node.getParent()
        || IsXFARowGroup(node))
        return false;
    XFANodeImpl& parent = *node.getParent()->getFormNode();
    if (parent.getTag() != XFATag::subform)
        return false;
    if (IsXFARow(parent))
        return true;
    if (!GetStatedXFALayout(parent) || role != "Table"_xq)
        return false;
    for (XFANodeImpl* outer = formNode.getParent(); outer; outer = outer->getParent())
        if (GetXFAAssistRole(*outer) == "Table"_xq)
            return true;
    return false;
}

// Where each piece of it stands at a place of its own; null for all others.
XFALayoutNodeImpl* findPlacedIn(XFALayoutNodeImpl& piece)
{
    XFALayoutNodeImpl* holder = piece.getParent();
    // Areas are passed over, so the container around them decides. One without a strategy counts
    // as positioned, and if there is none at all the result is null.
    while (holder && holder->getFormNode()->getTag() == XFATag::area)
        holder = holder->getParent();
    const auto strategy = holder ? GetXFALayoutStrategy(*holder->getFormNode()) : std::nullopt;
    return strategy.value_or(XFALayoutStrategy::position) == XFALayoutStrategy::position ? holder
                                                                                         : nullptr;
}

bool isText(const XFALayoutNode& piece)
{
    return piece->getFormNode()->getTag() == XFATag::draw;
}

// As "yes" in "[ ] yes"
bool isRightBehindBox(XFALayoutNodeImpl& text, XFALayoutNodeImpl& box)
{
    if (!IsXFACheckBox(*box.getFormNode()))
        return false;
    // The text must begin at or past the box's right edge and share some height with it. A box
    // from 10 to 20 goes with a text from 12 to 22, but not with one from 20 to 30.
    const xqMeasureRect left = OffsetRect(box.getNominalExtent(), box.getAbsolutePosition()),
                        right = OffsetRect(text.getNominalExtent(), text.getAbsolutePosition());
    return right.x0() >= left.x1() && right.y0() < left.y1() && left.y0() < right.y1();
}

// Most forms lead people from field to field alone. Each text stays with the field that it stands
// with where people read.
XFALayoutNodeList keepTextsBeside(const XFALayoutNodeList& read, const XFALayoutNodeList& way)
{
    std::unordered_map<const XFALayoutNodeImpl*, std::pair<XFALayoutNodeList, XFALayoutNodeList>>
        texts; // before and behind each
    XFALayoutNodeList waiting;
    XFALayoutNodeImpl* last = nullptr;
    // Texts wait for the next field that is read, except a single one right behind a check box.
    // Name, field 1, box, yes, City, field 2 with a way of field 2, field 1, box becomes City,
    // field 2, Name, field 1, box, yes.
    for (const XFALayoutNode& piece : read) {
        if (!isText(piece))
            texts[last = piece.get()].first = std::exchange(waiting, {});
        else if (last && waiting.empty() && texts[last].second.empty()
            && isRightBehindBox(*piece, *last))
            texts[last].second.push_back(piece);
        else
            waiting.push_back(piece);
    }
    XFALayoutNodeList pieces;
    for (const XFALayoutNode& piece : way) {
        if (isText(piece))
            continue;
        const auto& [before, behind] = texts[piece.get()];
        std::ranges::copy(before, std::back_inserter(pieces));
        pieces.push_back(piece);
        std::ranges::copy(behind, std::back_inserter(pieces));
    }
    // Texts read after the last field have none to wait for and end the list.
    std::ranges::copy(waiting, std::back_inserter(pieces));
    return pieces;
}

}

XFAMixedGroups ReadXFAPieces(XFALayoutNodeList& pieces, bool isFromRight, bool isOnWay)
{
    XFAMixedGroups groups;
    const auto leadsFromText
        = [](const XFALayoutNode& piece) { return isText(piece) && HasXFAWay(piece); };
    // Where a text has a step of the way itself, the given order is kept in full and no groups are
    // reported.
    if (isOnWay && std::ranges::any_of(pieces, leadsFromText))
        return groups;
    // Copied before the loop, which sorts in place and so loses the order of the way.
    const XFALayoutNodeList way = isOnWay ? pieces : XFALayoutNodeList();
    for (auto first = pieces.begin(); first != pieces.end();) {
        const XFALayoutNodeImpl* const holder = findPlacedIn(**first);
        // A run is made of neighbours in one positioned container. Holders P, P, null, null, P
        // make runs of 2, 1, 1 and 1, and only the first is sorted.
        const auto end = std::find_if_not(std::next(first), pieces.end(),
            [&](const XFALayoutNode& piece) { return holder && findPlacedIn(*piece) == holder; });
        if (end - first > 1)
            ReadXFAPlacedPieces({first, end}, isFromRight, groups);
        first = end;
    }
    if (isOnWay)
        pieces = keepTextsBeside(pieces, way);
    return groups;
}

bool HasXFAWay(const XFALayoutNode& node)
{
    return PeekXFAPath(node->getFormNode(), {XFATag::traversal}) != nullptr;
}

void PDFTagger::closePageStructure()
{
    if (!isOn || driver_.getTargetVersion() < 160 || levels.empty())
        return;
    const CosObj page = levels.back().record->element;
    // The level is taken off below even for a page without an element, so that levels stays in
    // step with the pages.
    if (page) {
        attachChildElements(levels.back(), page, ReadingOrder::byPlace);
        if (documentElement)
            moveElement(documentElement, page);
    }
    popStructureContainer();
}

void PDFTagger::closeContainerStructure()
{
    if (levels.empty())
        return;
    const Level& level = levels.back();
    StructElemRecord& record = *level.record;
    if (!record.node || !record.element)
        return;
    const xqString role = GetXFAAssistRole(*record.node->getFormNode()).value_or(xqString());
    const bool isInRow = isInRowElement();
    // An empty container goes on only if it is or becomes a cell, since a row needs its empty
    // cells too.
    if (level.children.empty() && !isInRow && role != "TH"_xq && role != "TD"_xq)
        return;

    CosObj element = record.element;
    if (role == "LI"_xq) {
        element = elements_.make("LBody"_atom);
        PDSWrite.insertElementKid(record.element, lastKid, element);
    }
    attachChildElements(level, element, ReadingOrder::byTraversal);
    // The outer level may read texts between these buttons and then needs them to arrange the
    // group's kids anew.
    if (record.node->getFormNode()->getTag() == XFATag::exclGroup)
        record.buttons = level.children;
    // Comes before the cell is made, so that the cell takes in the table along with what was
    // separated from it.
    if (PDSRead.getStructElemType(element) == "Table"_atom)
        record.element = separateFromRows(element, elements_);
    if (isTableInCell(*record.node, role)) {
        const CosObj cell = elements_.make("TD"_atom);
        PDSWrite.insertElementKid(cell, lastKid, record.element);
        record.element = cell;
        applyCellRole(cell, *record.node);
    } else if (isInRow && role.isEmpty() && !isCell(element)) { // one that was kept is one already
        elements_.setType(element, "TD"_atom);
        applyCellRole(element, *record.node);
    }
}

bool PDFTagger::isInRowElement() const
{
    if (levels.size() < 2)
        return false;
    const StructElemRecord& outer = *levels[levels.size() - 2].record;
    if (!outer.node || !outer.element)
        return false;
    const XFATag tag = outer.node->getFormNode()->getTag();
    return tag != XFATag::pageArea && tag != XFATag::contentArea
        && PDSRead.getStructElemType(outer.element) == "TR"_atom;
}

void PDFTagger::attachChildElements(const Level& level, CosObj element, ReadingOrder order)
{
    if (level.children.size() == 1) {
        attachChild(element, level.children.front()->element);
        return;
    }
    if (level.children.empty() || !level.record->node)
        return;
    XFALayoutNodeImpl& container = *level.record->node;
    XFALayoutNodeList pieces = order == ReadingOrder::byPlace
        ? XFATraversalService::getGeometricChildren(container)
        : XFATraversalService::getOrderedChildren(container);
    // Pieces read by place are never taken as a way, even if some have a traversal.
    const bool isOnWay = order == ReadingOrder::byTraversal
        && (HasXFAWay(&container) || std::ranges::any_of(pieces, HasXFAWay));
    const XFAMixedGroups groups = ReadXFAPieces(pieces, lettersFromRight_ > 0, isOnWay);
    std::unordered_map<const XFALayoutNodeImpl*, CosObj> elements;
    for (const auto& child : level.children) {
        elements.emplace(child->node.get(), child->element);
        for (const auto& button : child->buttons)
            elements.emplace(button->node.get(), button->element);
    }
    for (const XFALayoutNode& piece : pieces) {
        const auto found = elements.find(piece.get());
        if (found == elements.end())
            continue;
        attachChild(element, found->second);
        // Attaching appends, so moving all contents of a mixed group in reading order sorts it.
        // Kids a, b with contents a, or, b become b, a, then b, a, or, and at last a, or, b.
        if (const auto mixed = groups.find(piece.get()); mixed != groups.end())
            for (const XFALayoutNode& inside : mixed->second)
                if (const auto own = elements.find(inside.get()); own != elements.end()) {
                    attachChild(found->second, own->second);
                    // Otherwise a text taken into the group would be moved out again when its own
                    // turn in pieces comes.
                    elements.erase(own);
                }
    }
}

// What can't be put there is left out, and the rest goes on.
void PDFTagger::attachChild(CosObj element, CosObj child)
{
    tryHost([&] {
        // An empty cell stays, as a row of three without its middle cell would have its third in
        // the second column.
        if (PDSRead.getStructElemKidCount(child) == 0 && !isCell(child))
            return;
        moveElement(element, child);
    });
}
