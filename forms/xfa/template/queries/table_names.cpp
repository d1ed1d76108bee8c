#include "forms/xfa/template/queries/table_names.h"

#include "forms/engine/base/unicode.h"
#include "forms/engine/base/words.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/draw.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>
#include <functional>
#include <unicode/uchar.h>
#include <utility>
#include <vector>

namespace {

struct Cell {
    XFANodeImpl* node;
    std::size_t column, end;
};

bool isSubformWith(XFANodeImpl& node, XFALayoutStrategy layout)
{
    return node.getTag() == XFATag::subform
        && node.getEnum<XFALayoutStrategy>(XFATag::layout) == layout;
}

bool isLaidOutAsRow(XFANodeImpl& node)
{
    const auto layout = node.getEnum<XFALayoutStrategy>(XFATag::layout);
    return layout == XFALayoutStrategy::row || layout == XFALayoutStrategy::rlRow;
}

bool isRow(XFANodeImpl& node)
{
    const bool isGroupInTable = node.getTag() == XFATag::exclGroup && node.getParent()
        && isSubformWith(*node.getParent(), XFALayoutStrategy::table);
    return (node.getTag() == XFATag::subform || isGroupInTable) && isLaidOutAsRow(node);
}

bool takesRoom(XFANodeImpl& cell)
{
    const XFAPresence presence = GetXFAEffectivePresence(cell);
    return presence == XFAPresence::visible || presence == XFAPresence::invisible;
}

std::vector<Cell> getCells(XFANodeImpl& row)
{
    std::vector<Cell> cells;
    std::size_t column = 0;
    for (XFANodeImpl* node : row.children()) {
        if (!node->isKindOf(classContainer) || !takesRoom(*node))
            continue;
        const std::size_t span = GetColumnSpan(*node);
        const std::size_t end = span == toEndOfRow ? toEndOfRow : column + span;
        cells.push_back({node, column, end});
        column = span == toEndOfRow ? column + 1 : end;
    }
    return cells;
}

xqString textOf(XFANodeImpl& cell)
{
    auto* const draw = castObject<XFADrawImpl>(&cell);
    return draw ? draw->getRawValue().trimBlank() : xqString();
}

bool isMarkedAsHeader(XFANodeImpl& node)
{
    XFANodeImpl* const assist = PeekXFAPath(&node, {XFATag::assist});
    return assist && assist->getText(XFATag::role) == "TH"_xq;
}

// Many authors don't say which row is the header. Then it is the first one, if it has texts alone.
bool isHeader(XFANodeImpl& row, const std::vector<Cell>& cells)
{
    return isMarkedAsHeader(row) || std::ranges::all_of(cells, [](const Cell& cell) {
        return cell.node->getTag() == XFATag::draw;
    });
}

// Further down, a row of texts may as well be one of the table's, and one text alone is the heading
// of a group of rows. But where the next row has no text of its own, or a group of choices below
// several texts, these say what that is for.
bool isHeaderFurtherDown(XFANodeImpl& row, const std::vector<Cell>& cells)
{
    const auto hasText = [](const Cell& cell) { return !textOf(*cell.node).isEmpty(); };
    if (std::ranges::count_if(cells, hasText) < 2)
        return false;
    if (isMarkedAsHeader(row))
        return true;
    XFANodeImpl* next = row.getNextSibling();
    while (next && !isRow(*next))
        next = next->getNextSibling();
    const std::vector<Cell> below = next ? getCells(*next) : std::vector<Cell>{};
    const auto isBelowAnswers = [&](const Cell& choices) {
        return choices.node->getTag() == XFATag::exclGroup
            && std::ranges::any_of(cells, [&](const Cell& cell) {
                   return choices.column < cell.column && cell.column < choices.end
                       && hasText(cell);
               });
    };
    return std::ranges::any_of(below, isBelowAnswers)
        || std::ranges::none_of(
            below, [](const Cell& cell) { return cell.node->getTag() == XFATag::draw; });
}

XFANodeImpl* getTableOf(XFANodeImpl& row)
{
    XFANodeImpl* table = row.getParent();
    while (table && table->getTag() == XFATag::subformSet)
        table = table->getParent();
    return table && isSubformWith(*table, XFALayoutStrategy::table) ? table : nullptr;
}

// As "Basic" and "Plus", below "Sum insured" and again below "Excess".
bool isRepeated(const xqString& header, const std::vector<Cell>& cells)
{
    return std::ranges::count_if(cells, [&](const Cell& cell) {
        return textOf(*cell.node).view() == header.view();
    }) > 1;
}

struct Headers {
    xqString column, group;
};

// What stands above all columns from the first up to the end, and the heading of the group of rows.
// Such a group may be a table in the table, and stands below the same headers.
Headers getHeaders(XFANodeImpl& row, std::size_t first, std::size_t end)
{
    XFANodeImpl* const table = getTableOf(row);
    if (!table)
        return {};
    // A form that is laid out as a table has headers further down. For each field of a long one,
    // all rows above it would be read.
    constexpr std::size_t longest = 100;
    const bool isLong = table->getChildAt(longest);
    Headers headers;
    bool isBelowRows = false;
    for (XFANodeImpl* above : table->children()) {
        if (above == &row)
            break;
        if (!isRow(*above)) {
            if (isLong && isSubformWith(*above, XFALayoutStrategy::table))
                break;
            continue;
        }
        const std::vector<Cell> cells = getCells(*above);
        if (!isHeader(*above, cells)) {
            if (isLong) {
                // There may be another group since.
                if (cells.size() > 1)
                    headers.group = {};
                break;
            }
            isBelowRows = true;
            continue;
        }
        const bool isOfGroup = cells.size() == 1;
        if (!isOfGroup) {
            if (isBelowRows && !isHeaderFurtherDown(*above, cells))
                continue;
            if (std::exchange(isBelowRows, false))
                headers.column = {};
        }
        xqString& header = isOfGroup ? headers.group : headers.column;
        for (const Cell& cell : cells)
            if (cell.column <= first && first < cell.end
                && (end <= cell.end || &cell == &cells.back()))
                if (const xqString text = textOf(*cell.node); !text.isEmpty())
                    header = isRepeated(text, cells) ? JoinSpokenTexts(header, text) : text;
    }
    if (headers.column.isEmpty()) {
        const Headers around = getHeaders(*table, first, end);
        headers.column = around.column;
        if (headers.group.isEmpty())
            headers.group = around.group;
    }
    return headers;
}

// "1." and "b)" only count the rows.
bool hasWord(const xqString& text)
{
    const std::u32string letters = UTF8ToUCS4(text.view());
    const auto isLetter = [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; };
    return std::ranges::adjacent_find(letters, [&](char32_t one, char32_t next) {
        return isLetter(one) && isLetter(next);
    }) != letters.end();
}

// What the cell's row is about, as its author says; else what the first words before it say.
xqString getRowHeader(const std::vector<Cell>& cells, const Cell& own)
{
    for (const Cell& cell : cells)
        if (&cell != &own && isMarkedAsHeader(*cell.node))
            if (const xqString text = textOf(*cell.node); !text.isEmpty())
                return text;
    xqString first;
    for (const Cell* cell = cells.data(); cell != &own; ++cell) {
        const xqString text = textOf(*cell->node);
        if (hasWord(text))
            return text;
        if (first.isEmpty())
            first = text;
    }
    return first;
}

// The node or, where boxes begin with it, the outermost of them that is no row or table.
XFANodeImpl& getBoxAround(XFANodeImpl& node)
{
    XFANodeImpl* box = &node;
    for (XFANodeImpl* around = node.getParent(); around && around->getTag() == XFATag::subform
         && !isRow(*around) && !isSubformWith(*around, XFALayoutStrategy::table);
         around = around->getParent()) {
        for (XFANodeImpl* before = box->getPreviousSibling(); before;
             before = before->getPreviousSibling())
            if (before->isKindOf(classContainer) && takesRoom(*before))
                return *box;
        box = around;
    }
    return *box;
}

// Many authors make a row of buttons by giving each the width of a column.
bool areInColumns(XFANodeImpl& group, const std::vector<Cell>& buttons, const Cell& place)
{
    if (isLaidOutAsRow(group))
        return true;
    XFANodeImpl* const table = getTableOf(*place.node->getParent());
    const std::size_t end = place.end == toEndOfRow && table
        ? SplitIntoWords(table->getText(XFATag::columnWidths)).size()
        : place.end;
    const auto layout = group.getEnum<XFALayoutStrategy>(XFATag::layout);
    const auto isBeside = [](const Cell& left, const Cell& right) {
        return left.node->getMeasurement(XFATag::x) < right.node->getMeasurement(XFATag::x);
    };
    return place.column + buttons.size() == end
        && (layout == XFALayoutStrategy::lrTb
            || (layout == XFALayoutStrategy::position
                && std::ranges::adjacent_find(buttons, std::not_fn(isBeside)) == buttons.end()));
}

// The buttons of a group may stand in a column each, below their answers.
xqString getNameOfButton(XFANodeImpl& group, XFANodeImpl& button)
{
    XFANodeImpl& box = getBoxAround(group);
    XFANodeImpl* const row = box.getParent();
    if (!row || !isRow(*row))
        return {};
    const std::vector<Cell> cells = getCells(*row), buttons = getCells(group);
    const auto place = std::ranges::find(cells, &box, &Cell::node);
    const auto own = std::ranges::find(buttons, &button, &Cell::node);
    if (place == cells.end() || own == buttons.end() || !areInColumns(group, buttons, *place))
        return {};
    const std::size_t column = place->column + own->column;
    const xqString header = getHeaders(*row, column, column + 1).column;
    const xqString ofGroup = getHeaders(*row, place->column, place->end).column;
    return header.view() == ofGroup.view() ? xqString() : header;
}

bool hasOwnAssist(const XFANode& field)
{
    const XFANode assist = PeekXFAPath(field, {XFATag::assist});
    XFANodeImpl* const speak = PeekXFAPath(assist, {XFATag::speak});
    return !GetAssistText(assist, XFATag::toolTip).value_or(xqString()).trimBlank().isEmpty()
        || !GetAssistText(assist, XFATag::speak).value_or(xqString()).trimBlank().isEmpty()
        || (speak
            && (speak->getFlag(XFATag::disable)
                || speak->getEnum<XFASpeakPriority>(XFATag::priority) == XFASpeakPriority::name));
}

bool isCheckBox(XFANodeImpl& node)
{
    return node.getTag() == XFATag::field
        && GetXFATag(PeekXFAChoice(&node, XFATag::ui)) == XFATag::checkButton;
}

// The answers to a question, or what there is of a thing, may be check boxes behind it.
xqString getNameOfCheckBox(const std::vector<Cell>& cells, const Cell& own, const xqString& caption)
{
    const Cell* before = &own;
    while (before != cells.data() && isCheckBox(*before->node))
        --before;
    const xqString text = textOf(*before->node);
    return text.isEmpty() ? xqString() : JoinSpokenTexts(text, caption);
}

}

xqString GetXFANameInTable(const XFANode& field)
{
    const bool isGroup = GetXFATag(field) == XFATag::exclGroup;
    if ((!isGroup && GetXFATag(field) != XFATag::field) || !field->getParent()
        || hasOwnAssist(field))
        return {};
    const xqString caption = GetNodeCaptionText(field).trimBlank();
    if (!caption.isEmpty()
        && (!isCheckBox(*field) || field->getParent()->getTag() == XFATag::exclGroup))
        return {};
    if (field->getParent()->getTag() == XFATag::exclGroup && !isRow(*field->getParent()))
        return getNameOfButton(*field->getParent(), *field);
    XFANodeImpl& box = getBoxAround(*field);
    XFANodeImpl* const row = box.getParent();
    if (!row || !isRow(*row))
        return {};
    const std::vector<Cell> cells = getCells(*row);
    const auto own = std::ranges::find(cells, &box, &Cell::node);
    if (own == cells.end())
        return {};
    if (!caption.isEmpty())
        return getNameOfCheckBox(cells, *own, caption);
    // What takes up the whole row is no value of its first column.
    const bool isWhole = isGroup || cells.size() == 1;
    const Headers headers = getHeaders(*row, own->column, isWhole ? own->end : own->column + 1);
    const xqString& header = isGroup && headers.column.isEmpty() ? headers.group : headers.column;
    if (!header.isEmpty())
        return JoinSpokenTexts(getRowHeader(cells, *own), header);
    for (auto before = own; before != cells.begin();)
        if (const xqString text = textOf(*(--before)->node); !text.isEmpty())
            return text;
    return headers.group;
}
