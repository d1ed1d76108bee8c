#include "forms/xfa/template/queries/table_rows.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/words.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/above/shown_texts.h"
#include "forms/xfa/template/containers/draw.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/model/template_references.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

using Cells = std::vector<XFATableCell>;

bool showsText(XFATag widget)
{
    using enum XFATag;
    return widget == none || widget == textEdit || widget == numericEdit || widget == dateTimeEdit
        || widget == choiceList || widget == defaultUi;
}

// Many authors don't say which row is the header. Then it is the first one, if it has texts alone.
bool isHeader(XFANodeImpl& row)
{
    return IsMarkedAsXFAHeader(row) || std::ranges::none_of(row.children(), [](XFANodeImpl* cell) {
        return cell->isContainer() && cell->getTag() != XFATag::draw && TakesRoomInXFATable(*cell)
            && !IsMarkedAsXFAHeader(*cell);
    });
}

bool hasText(const XFATableCell& cell)
{
    return !GetXFACellText(*cell.node).isEmpty();
}

bool isText(const XFATableCell& cell)
{
    return cell.node->getTag() == XFATag::draw && hasText(cell);
}

Cells getNextRow(XFANodeImpl& row)
{
    XFANodeImpl* next = row.getNextSibling();
    while (next && !IsXFATableRow(*next))
        next = next->getNextSibling();
    return next ? GetXFATableCells(*next) : Cells{};
}

// As "Basic" and "Plus", below "Sum insured" and again below "Excess".
bool isRepeated(const xqString& header, const Cells& cells)
{
    return std::ranges::count_if(cells, [&](const XFATableCell& cell) {
        return GetXFACellText(*cell.node).view() == header.view();
    }) > 1;
}

bool isField(const XFATableCell& cell)
{
    return cell.node->getTag() != XFATag::draw;
}

const XFATableCell* findCell(const Cells& cells, std::size_t column)
{
    const auto cell = std::ranges::find_if(
        cells, [&](const XFATableCell& one) { return one.column <= column && column < one.end; });
    return cell == cells.end() ? nullptr : &*cell;
}

// As "Parents", "Job", "Phone" above "Mother" with two fields, where other rows stood before. Where
// only one field is missing there, "sold out" may stand for it.
bool nameFieldsBelow(const Cells& cells, const Cells& below)
{
    const bool hasCorner = !hasText(cells.front());
    const auto isNamed = [&](const XFATableCell& field) {
        const XFATableCell* const name = findCell(cells, field.column);
        const xqString text = name ? GetXFACellText(*name->node) : xqString();
        return !text.isEmpty() && (hasCorner || (HasWord(text) && !isRepeated(text, cells)));
    };
    return std::ranges::count_if(below, isField) > (hasCorner ? 0 : 1)
        && std::ranges::all_of(
            below, [&](const XFATableCell& cell) { return !isField(cell) || isNamed(cell); });
}

// Further down, a row of texts may as well be one of the table's, and one text alone is the heading
// of a group of rows. But where the next row has no text of its own, or a group of choices below
// several texts, or fields below each, these say what that is for.
bool isHeaderFurtherDown(XFANodeImpl& row, const Cells& cells)
{
    if (std::ranges::count_if(cells, hasText) < 2)
        return false;
    if (IsMarkedAsXFAHeader(row))
        return true;
    const Cells below = getNextRow(row);
    const auto isBelowAnswers = [&](const XFATableCell& choices) {
        return choices.node->getTag() == XFATag::exclGroup
            && std::ranges::any_of(cells, [&](const XFATableCell& cell) {
                   return choices.column < cell.column && cell.column < choices.end
                       && hasText(cell);
               });
    };
    return std::ranges::any_of(below, isBelowAnswers) || std::ranges::none_of(below, isText)
        || nameFieldsBelow(cells, below);
}

bool haveSameColumns(const Cells& one, const Cells& other)
{
    return std::ranges::equal(one, other, [](const XFATableCell& cell, const XFATableCell& next) {
        return cell.column == next.column && cell.end == next.end && hasText(cell) == hasText(next);
    });
}

// As "Plums", "sold out" right below "Fruit", "Pieces", and above "Apples" with a field.
bool isFirstOfRows(XFANodeImpl& row, const Cells& cells, const Cells& heads)
{
    const Cells below = getNextRow(row);
    return !IsMarkedAsXFAHeader(row) && haveSameColumns(cells, heads)
        && std::ranges::all_of(cells, hasText) && !below.empty() && hasText(below.front())
        && std::ranges::none_of(cells, [&](const XFATableCell& cell) {
               return isRepeated(GetXFACellText(*cell.node), cells);
           });
}

// The row, or the node a hundred places above it if that is below the start.
XFANodeImpl& goNear(XFANodeImpl& row, XFANodeImpl& start)
{
    constexpr std::size_t most = 100;
    XFANodeImpl* node = &row;
    for (std::size_t i = 0; i < most && node != &start; ++i)
        node = node->getPreviousSibling();
    return *node;
}

// As "Local trips" over "From" and "To", before the fields for "Miles" and "Fare".
bool beginsOverSeveralColumns(const Cells& row, const Cells& others)
{
    return isText(row.front()) && row.front().end != toEndOfRow
        && row.front().end > row.front().column + 1
        && std::all_of(row.begin() + 1, row.end(), [&](const XFATableCell& cell) {
               const XFATableCell* const other = findCell(others, cell.column);
               return isField(cell) && other && isField(*other) && other->column == cell.column
                   && other->end == cell.end;
           });
}

// Whether it has the caption of each field right before it, where the others have fields: "Town"
// and "Phone" below "Name", "Born", "Job".
bool hasOwnCaptions(const Cells& row, const Cells& others)
{
    if (!row.empty() && beginsOverSeveralColumns(row, others))
        return false;
    for (std::size_t i = 0; i + 1 < row.size(); ++i) {
        const XFATableCell* const other = findCell(others, row[i].column);
        if (isText(row[i]) && isField(row[i + 1]) && (i == 0 || isField(row[i - 1])) && other
            && isField(*other) && SaysWhat(GetXFACellText(*row[i].node)))
            return true;
    }
    return false;
}

bool haveSameFields(const Cells& one, const Cells& other)
{
    return std::ranges::equal(one, other, [](const XFATableCell& cell, const XFATableCell& next) {
        return cell.column == next.column && cell.end == next.end && isField(cell) == isField(next);
    });
}

// Whether the heads above the first row are for this one, too. A table may hold a whole form, and
// what follows an empty row or one with captions of its own is another part of it.
bool isRowOfSamePart(XFANodeImpl& first, XFANodeImpl& row)
{
    const Cells fields = GetXFATableCells(first), own = GetXFATableCells(row);
    if (&first == &row || haveSameFields(own, fields))
        return true;
    if (hasOwnCaptions(own, fields))
        return false;
    for (XFANodeImpl* other = &goNear(row, first); other != &row; other = other->getNextSibling())
        if (other->isKindOf(classContainer) && IsXFATableRow(*other)) {
            const Cells cells = GetXFATableCells(*other);
            const bool isEmpty = std::ranges::none_of(
                cells, [](const XFATableCell& cell) { return isField(cell) || hasText(cell); });
            if ((isEmpty && !cells.empty()) || hasOwnCaptions(cells, fields)) // and not hidden
                return false;
        }
    return true;
}

// As the rows that the data repeat.
bool isOfSameDesign(XFANodeImpl& one, XFANodeImpl& other)
{
    auto* const user = castObject<XFAProtoableNodeImpl>(&one);
    auto* const otherUser = castObject<XFAProtoableNodeImpl>(&other);
    return user && otherUser && user->getProto() && user->getProto() == otherUser->getProto();
}

// Heads of several rows may stand together in a subform, which the next pages repeat.
bool holdsHeadersAlone(XFANodeImpl& group)
{
    bool hasRow = false;
    for (XFANodeImpl* row : group.children()) {
        if (!row->isKindOf(classContainer) || !TakesRoomInXFATable(*row))
            continue;
        if (!IsXFATableRow(*row) || !isHeader(*row))
            return false;
        hasRow = true;
    }
    return hasRow && group.getTag() == XFATag::subform;
}

// Of the rows from the first up to the last, or of all behind the first.
XFATableHeaders readRows(XFANodeImpl* first, XFANodeImpl* last, std::size_t column, std::size_t end)
{
    XFATableHeaders headers;
    bool isBelowRows = false, isNear = !last;
    Cells heads; // the last row of them
    std::optional<xqString> aboveHeads; // what the row above it says, if there is one
    XFANodeImpl* firstRow = nullptr; // below them
    for (XFANodeImpl* above = first; above && above != last; above = above->getNextSibling()) {
        if (!above->isKindOf(classContainer))
            continue;
        const bool isRow = IsXFATableRow(*above);
        if (!isRow && holdsHeadersAlone(*above)) {
            const XFATableHeaders inner = readRows(above->getFirstChild(), nullptr, column, end);
            if (!inner.column.isEmpty()) {
                headers.column = inner.column;
                isBelowRows = false;
                continue;
            }
        }
        if (!isRow || (last && isOfSameDesign(*above, *last)) || !isHeader(*above)) {
            isBelowRows |= isRow;
            if (isRow && !firstRow)
                firstRow = above;
            // For each field of a long table, all rows above it would be read.
            if (std::exchange(isNear, true))
                continue;
            if (XFANodeImpl& near = goNear(*last, *above); &near != above) {
                above = &near;
                isBelowRows = true;
                headers.group = {}; // there may be another since
            }
            continue;
        }
        const Cells cells = GetXFATableCells(*above);
        if (cells.empty()) // the row is hidden
            continue;
        const bool isOfGroup = cells.size() == 1;
        if (!isOfGroup) {
            // As "1 to 5 pm", where "8 to 12 am" stood before.
            const bool isSame = isBelowRows && aboveHeads && haveSameColumns(cells, heads);
            const bool isOther = isBelowRows && !isSame && isHeaderFurtherDown(*above, cells);
            if (isBelowRows ? !isOther && !isSame : isFirstOfRows(*above, cells, heads)) {
                isBelowRows = true;
                continue;
            }
            if (isOther)
                aboveHeads.reset();
            else if (!isSame && !heads.empty())
                aboveHeads = headers.column;
            if (isOther || isSame)
                headers.column = aboveHeads.value_or(xqString());
            isBelowRows = false;
            firstRow = nullptr;
            heads = cells;
        }
        xqString& header = isOfGroup ? headers.group : headers.column;
        for (const XFATableCell& cell : cells)
            if (cell.column <= column && column < cell.end
                && (end <= cell.end || &cell == &cells.back()))
                if (const xqString text = GetXFACellText(*cell.node); !text.isEmpty())
                    header = isRepeated(text, cells) || text.view().starts_with('(')
                        ? JoinSpokenTexts(header, text)
                        : text;
    }
    headers.areOfOthers = last && firstRow && !isRowOfSamePart(*firstRow, *last);
    if (headers.areOfOthers)
        headers.column = {};
    return headers;
}

// As in contracts, where "Name" and "Address" stand in small letters below their lines.
bool nameFieldsAbove(const Cells& words, const Cells& fields)
{
    return std::ranges::none_of(words, isField)
        && std::ranges::all_of(fields, [&](const XFATableCell& field) {
               const XFATableCell* const name = findCell(words, field.column);
               const xqString text = name ? GetXFACellText(*name->node) : xqString();
               return !isField(field)
                   || (name && name->column == field.column && name->end == field.end
                       && HasWord(text) && !text.view().ends_with(':'));
           });
}

// A table that begins with fields, and where rows of them and rows of words take turns, may be read
// both ways, unless it ends with words.
enum class WordsBelow { none, maybe, all };
WordsBelow findWordsBelow(XFANodeImpl& firstNode)
{
    constexpr int most = 100;
    Cells above;
    int rows = 0;
    for (XFANodeImpl* row = &firstNode; row; row = row->getNextSibling()) {
        if (!row->isKindOf(classContainer) || !TakesRoomInXFATable(*row))
            continue;
        const Cells cells = IsXFATableRow(*row) ? GetXFATableCells(*row) : Cells{};
        if (above.empty() && cells.size() == 1 && isText(cells.front())) {
            above = cells; // the table's heading
            continue;
        }
        const bool hasFields = std::ranges::any_of(cells, isField)
            && (rows > 0 || above.empty() || cells.size() > 1)
            && std::ranges::none_of(cells, [](const XFATableCell& cell) {
                   return hasText(cell) || (isField(cell) && !IsNamelessField(*cell.node));
               });
        if (rows == most || (rows % 2 == 0 ? !hasFields : !nameFieldsAbove(cells, above)))
            return WordsBelow::none;
        above = cells;
        ++rows;
    }
    return rows < 2 ? WordsBelow::none : rows % 2 == 0 ? WordsBelow::all : WordsBelow::maybe;
}

// What the layout puts above the table's rows there, or at the top of each further page.
enum class Leader { first, further };
XFANodeImpl* findLeader(XFANodeImpl& table, Leader which)
{
    using enum XFATag;
    const bool isFirst = which == Leader::first;
    for (const auto& [element, attribute] : {std::pair{isFirst ? bookend : overflow, leader},
             {break_, isFirst ? bookendLeader : overflowLeader}}) {
        XFANodeImpl* const property = table.peekElement(element);
        const std::vector<xqString> names
            = property ? SplitIntoWords(property->getText(attribute)) : std::vector<xqString>();
        if (names.empty())
            continue;
        XFANodeImpl& design = *property->getParent();
        try {
            if (XFANodeImpl* found = ResolveSubformReference(design, names.front(), design))
                return found;
        } catch (const xqExFull&) {
            // The layout tells what is wrong with it.
        }
    }
    return nullptr;
}

xqString readLeader(XFANodeImpl& table, Leader which, std::size_t column, std::size_t end)
{
    XFANodeImpl* const leader = IsXFATable(table) ? findLeader(table, which) : nullptr;
    if (!leader)
        return {};
    return (IsXFATableRow(*leader) ? readRows(leader, leader->getNextSibling(), column, end)
                                   : readRows(leader->getFirstChild(), nullptr, column, end))
        .column;
}

}

bool IsXFATable(XFANodeImpl& node)
{
    return node.getTag() == XFATag::subform
        && node.getEnum<XFALayoutStrategy>(XFATag::layout) == XFALayoutStrategy::table;
}

bool IsLaidOutAsXFARow(XFANodeImpl& node)
{
    const auto layout = node.getEnum<XFALayoutStrategy>(XFATag::layout);
    return layout == XFALayoutStrategy::row || layout == XFALayoutStrategy::rlRow;
}

bool IsXFATableRow(XFANodeImpl& node)
{
    const bool isGroupInTable
        = node.getTag() == XFATag::exclGroup && node.getParent() && IsXFATable(*node.getParent());
    return (node.getTag() == XFATag::subform || isGroupInTable) && IsLaidOutAsXFARow(node);
}

XFANodeImpl* GetTableOfXFARow(XFANodeImpl& row)
{
    XFANodeImpl* table = row.getParent();
    while (table && table->getTag() == XFATag::subformSet)
        table = table->getParent();
    return table && IsXFATable(*table) ? table : nullptr;
}

bool TakesRoomInXFATable(XFANodeImpl& cell)
{
    const XFAPresence presence = GetXFAEffectivePresence(cell);
    return presence == XFAPresence::visible || presence == XFAPresence::invisible;
}

std::vector<XFATableCell> GetXFATableCells(XFANodeImpl& row)
{
    Cells cells;
    std::size_t column = 0;
    for (XFANodeImpl* node : row.children()) {
        if (!node->isKindOf(classContainer) || !TakesRoomInXFATable(*node))
            continue;
        const std::size_t span = GetColumnSpan(*node);
        const std::size_t end = span == toEndOfRow ? toEndOfRow : column + span;
        cells.push_back({node, column, end});
        column = span == toEndOfRow ? column + 1 : end;
    }
    return cells;
}

bool IsMarkedAsXFAHeader(XFANodeImpl& node)
{
    XFANodeImpl* const assist = PeekXFAPath(&node, {XFATag::assist});
    return assist && assist->getText(XFATag::role) == "TH"_xq;
}

xqString GetXFACellText(XFANodeImpl& cell)
{
    if (auto* const draw = castObject<XFADrawImpl>(&cell)) {
        auto* const exData = castObject<XFAExDataImpl>(PeekXFAValueContent(cell));
        return (exData ? GetShownXFAText(cell, *exData) : draw->getRawValue()).trimBlank();
    }
    auto* const field = castObject<XFAFieldImpl>(&cell);
    if (!field || field->getEnum<XFAAccess>(XFATag::access) == XFAAccess::open)
        return {};
    return showsText(GetXFATag(PeekXFAChoice(&cell, XFATag::ui)))
        ? field->getFormattedValue().trimBlank()
        : xqString();
}

XFATableHeaders GetXFATableHeaders(XFANodeImpl& row, std::size_t first, std::size_t end)
{
    if (!GetTableOfXFARow(row))
        return {};
    // A group of rows may be a set or a table in the table, and stands below the same headers.
    XFANodeImpl& around = *row.getParent();
    if (const WordsBelow below = findWordsBelow(*around.getFirstChild());
        below != WordsBelow::none) {
        const Cells cells = getNextRow(row);
        const XFATableCell* const words
            = below == WordsBelow::all ? findCell(cells, first) : nullptr;
        return {words && end <= words->end ? GetXFACellText(*words->node) : xqString(), {}, true};
    }
    XFATableHeaders headers = readRows(around.getFirstChild(), &row, first, end);
    if (headers.areOfOthers)
        return headers;
    if (headers.column.isEmpty())
        headers.column = readLeader(around, Leader::first, first, end);
    if (headers.column.isEmpty()) {
        const XFATableHeaders further = GetXFATableHeaders(around, first, end);
        headers.column = further.column;
        if (headers.group.isEmpty())
            headers.group = further.group;
    }
    // Those may say that the table goes on, so the ones around it come first.
    if (headers.column.isEmpty())
        headers.column = readLeader(around, Leader::further, first, end);
    return headers;
}
