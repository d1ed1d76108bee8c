#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/traversal/traversal_service.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/table_rows.h"

#include <algorithm>
#include <iterator>
#include <limits>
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
    const auto end = std::find_if(kids.rbegin(), kids.rend(), isRow).base();
    if (first == kids.end() || (first == kids.begin() && end == kids.end()))
        return table;
    const CosObj around = elements.make("Sect"_atom);
    std::for_each(kids.begin(), first, [&](CosObj kid) { moveElement(around, kid); });
    if (first != kids.begin()) {
        std::int32_t place = firstKid;
        for (const CosObj row : takeHeads(around)) {
            PDSWrite.removeElementKid(PDSRead.getElementParent(row), row);
            PDSWrite.insertElementKid(table, place++, row);
        }
    }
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
    while (holder && holder->getFormNode()->getTag() == XFATag::area)
        holder = holder->getParent();
    const auto strategy = holder ? GetXFALayoutStrategy(*holder->getFormNode()) : std::nullopt;
    return strategy.value_or(XFALayoutStrategy::position) == XFALayoutStrategy::position ? holder
                                                                                         : nullptr;
}

bool isInLineWith(XFALayoutNodeImpl& piece, XFALayoutNodeImpl& other)
{
    const xqMeasurePoint place = piece.getAbsolutePosition(), from = other.getAbsolutePosition();
    const xqMeasurement least = std::min(piece.getHeight(), other.getHeight());
    return place.y - from.y < least / 2
        && (place.x >= from.x + other.getWidth() || from.x >= place.x + piece.getWidth());
}

using PiecePlace = XFALayoutNodeList::iterator;

bool isHeading(const XFALayoutNode& piece)
{
    XFANodeImpl& node = *piece->getFormNode();
    const XFANode font = PeekXFAPath(&node, {XFATag::font});
    return node.getTag() == XFATag::draw && font
        && font->getEnum<XFAWeight>(XFATag::weight) == XFAWeight::bold
        && !GetXFACellText(node).isEmpty();
}

bool hasOwnWords(XFANodeImpl& node)
{
    return node.getTag() == XFATag::exclGroup
        || (node.getTag() == XFATag::field && !GetNodeCaptionText(&node).isEmpty());
}

double inPoints(const xqMeasurement& length)
{
    return length.toUnits(MeasureUnit::point);
}

// Blocks such as "Seller" and "Buyer" stand beside each other, each with its fields below its
// heading. Puts them one after the other, and returns their end: that of the headings if there are
// none. Fields without captions are those of a table.
PiecePlace separateBlocks(PiecePlace first, PiecePlace end, PiecePlace last)
{
    if (std::distance(first, end) < 2 || !std::all_of(first, end, isHeading))
        return end;
    const auto leftOf = [](const XFALayoutNode& piece) { return piece->getAbsolutePosition().x; };
    std::vector<xqMeasurement> heads;
    std::transform(first, end, std::back_inserter(heads), leftOf);
    const xqMeasurement reach("15pt");
    // The nearest on the left, or else the first from there.
    const auto columnOf = [&](const XFALayoutNode& piece) {
        auto column = std::ranges::min_element(heads);
        for (auto head = heads.begin(); head != heads.end(); ++head)
            if (*column < *head && *head < leftOf(piece) + reach)
                column = head;
        return static_cast<std::size_t>(column - heads.begin());
    };
    std::vector<bool> hasFields(heads.size());
    int lines = 0;
    double bottom = std::numeric_limits<double>::lowest(), usualGap = 0;
    PiecePlace next = end;
    for (; next != last && findPlacedIn(**next) == findPlacedIn(**first); ++next) {
        XFANodeImpl& node = *(*next)->getFormNode();
        if (node.getTag() == XFATag::draw && GetXFACellText(node).isEmpty())
            continue;
        const std::size_t column = columnOf(*next);
        const xqMeasurement head = heads[column], left = leftOf(*next);
        const bool isAcross = std::ranges::any_of(heads, [&](const xqMeasurement& other) {
            return head < other && other < left + (*next)->getWidth();
        });
        if (isAcross || isHeading(*next))
            break;
        const double top = inPoints((*next)->getAbsolutePosition().y);
        const double height = inPoints((*next)->getHeight()), gap = top - bottom;
        if (gap >= 0 && ++lines == 2)
            usualGap = gap;
        else if (lines > 2 && gap > std::max(1.5 * usualGap, height / 2))
            break; // what stands further down is of neither
        bottom = std::max(bottom, top + height);
        const bool isBelow = left < head + reach && head < left + reach;
        if (!hasOwnWords(node) || (!hasFields[column] && !isBelow))
            return end;
        hasFields[column] = true;
    }
    if (std::ranges::find(hasFields, false) != hasFields.end())
        return end;
    std::stable_sort(first, next, [&](const XFALayoutNode& one, const XFALayoutNode& other) {
        return columnOf(one) < columnOf(other);
    });
    return next;
}

void readLines(PiecePlace first, PiecePlace last, bool isFromRight)
{
    for (PiecePlace end = first; first != last; first = end) {
        const XFALayoutNodeImpl* const holder = findPlacedIn(**first);
        end = std::find_if_not(std::next(first), last, [&](const XFALayoutNode& piece) {
            return holder && findPlacedIn(*piece) == holder && isInLineWith(*piece, **first);
        });
        std::stable_sort(first, end, [&](const XFALayoutNode& one, const XFALayoutNode& other) {
            const xqMeasurement left = one->getAbsolutePosition().x,
                                next = other->getAbsolutePosition().x;
            return isFromRight ? next < left : left < next;
        });
        const PiecePlace blocks = separateBlocks(first, end, last);
        for (PiecePlace block = first; blocks != end && block != blocks;) {
            const PiecePlace next = std::find_if(std::next(block), blocks, isHeading);
            readLines(block, next, isFromRight);
            block = next;
        }
        end = blocks;
    }
}

}

void ReadXFAPiecesByLines(XFALayoutNodeList& pieces, bool isFromRight)
{
    readLines(pieces.begin(), pieces.end(), isFromRight);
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
    if (level.children.empty() && !isInRow && role != "TH"_xq && role != "TD"_xq)
        return;

    CosObj element = record.element;
    if (role == "LI"_xq) {
        element = elements_.make("LBody"_atom);
        PDSWrite.insertElementKid(record.element, lastKid, element);
    }
    attachChildElements(level, element, ReadingOrder::byTraversal);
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
    if (order == ReadingOrder::byPlace
        || (!HasXFAWay(&container) && std::ranges::none_of(pieces, HasXFAWay)))
        ReadXFAPiecesByLines(pieces, lettersFromRight_ > 0);
    std::unordered_map<const XFALayoutNodeImpl*, CosObj> elements;
    for (const auto& child : level.children)
        elements.emplace(child->node.get(), child->element);
    for (const XFALayoutNode& piece : pieces)
        if (const auto found = elements.find(piece.get()); found != elements.end())
            attachChild(element, found->second);
}

// What can't be put there is left out, and the rest goes on.
void PDFTagger::attachChild(CosObj element, CosObj child)
{
    tryHost([&] {
        if (PDSRead.getStructElemKidCount(child) == 0 && !isCell(child))
            return;
        moveElement(element, child);
    });
}
