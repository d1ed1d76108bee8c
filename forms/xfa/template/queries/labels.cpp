#include "forms/xfa/template/queries/labels.h"

#include "forms/engine/base/words.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/box_words.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/surrounding_labels.h"
#include "forms/xfa/template/queries/table_rows.h"
#include "forms/xfa/template/queries/taking_turns.h"
#include "forms/xfa/template/queries/twin_headings.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <vector>

namespace {

using Cell = XFATableCell;

// What stands right above the column, without what heads several ones.
std::string_view getLowestHeader(const xqString& header)
{
    const std::string_view whole = header.view();
    const std::size_t last = whole.rfind(". ");
    return last == whole.npos ? whole : whole.substr(last + 2);
}

// To save room, a table may have its columns twice: "Thing", "Number", "Thing", "Number". The
// things may be numbers alone.
const Cell& getFirstOfSameThing(const std::vector<Cell>& cells, const Cell& own)
{
    const Cell& first = cells.front();
    XFANodeImpl& row = *first.node->getParent();
    xqString header;
    for (const Cell* cell = &own; cell != &first; --cell) {
        if (cell == &own || cell->node->getTag() != XFATag::draw
            || GetXFACellText(*cell->node).isEmpty())
            continue;
        if (header.isEmpty())
            header = GetXFATableHeaders(row, first.column, first.column + 1).column;
        if (header.isEmpty())
            break;
        const xqString other = GetXFATableHeaders(row, cell->column, cell->column + 1).column;
        // One header may stand above them both.
        const xqString ofBoth = GetXFATableHeaders(row, first.column, cell->column + 1).column;
        if (getLowestHeader(other) == getLowestHeader(header)
            && getLowestHeader(ofBoth) != getLowestHeader(header))
            return *cell;
    }
    return first;
}

// As "for paper" behind the cell in "[ ] for paper", if nothing else is asked there. Below heads,
// what has another one is what the whole row is about: "Yes", "No" and "Question".
xqString getTextBehind(const std::vector<Cell>& cells, const Cell& own, bool isBelowHeads)
{
    XFANodeImpl& row = *own.node->getParent();
    const auto getHead = [&](const Cell& cell) {
        return GetXFATableHeaders(row, cell.column, cell.column + 1).column;
    };
    xqString text;
    bool mayBeWorkedOut = &own != cells.data(); // of the answers before it
    for (const Cell* cell = &own + 1; cell != cells.data() + cells.size(); ++cell) {
        const bool isDraw = cell->node->getTag() == XFATag::draw;
        const xqString shown = GetXFACellText(*cell->node);
        if (shown.isEmpty() && !isDraw) {
            if (!isBelowHeads || !text.isEmpty())
                return {};
            mayBeWorkedOut = true;
        } else if (text.isEmpty() && (isDraw || !mayBeWorkedOut) && SaysWhat(shown)) {
            text = shown;
            if (const xqString head = isDraw && isBelowHeads ? getHead(*cell) : xqString();
                !head.isEmpty() && head.view() != getHead(own).view())
                return text;
        }
    }
    return text;
}

// As the second box of "[ ] Choir [ ] Chess", below "Yes", "Club", "Yes", "Club".
bool beginsThingAgain(const std::vector<Cell>& cells, const Cell& own)
{
    const Cell& first = cells.front();
    if (&own == &first || first.node->getTag() == XFATag::draw)
        return false;
    XFANodeImpl& row = *own.node->getParent();
    const xqString head = GetXFATableHeaders(row, own.column, own.column + 1).column;
    return !head.isEmpty()
        && head.view() == GetXFATableHeaders(row, first.column, first.column + 1).column.view();
}

// What the cell's row is about, as its author says; else what the first words before it say, or
// those behind it if there are none. Behind an answer, what nobody fills in may be worked out of
// that.
xqString getRowHeader(const std::vector<Cell>& cells, const Cell& own, bool isBelowHeads)
{
    const Cell* const start = &getFirstOfSameThing(cells, own);
    for (const Cell* cell = start; cell != cells.data() + cells.size(); ++cell)
        if (cell != &own && IsMarkedAsXFAHeader(*cell->node))
            if (const xqString text = GetXFACellText(*cell->node); !text.isEmpty())
                return text;
    const auto getBehind = [&] {
        return own.node->getEnum<XFAAccess>(XFATag::access) == XFAAccess::open
                && (isBelowHeads || &own == cells.data())
            ? getTextBehind(cells, own, isBelowHeads)
            : xqString();
    };
    if (isBelowHeads && beginsThingAgain(cells, own))
        if (const xqString behind = getBehind(); !behind.isEmpty())
            return behind;
    xqString first;
    bool isBehindAnswer = false;
    for (const Cell* cell = start; cell != &own; ++cell) {
        const bool isDraw = cell->node->getTag() == XFATag::draw;
        const xqString text = isDraw || !isBehindAnswer ? GetXFACellText(*cell->node) : xqString();
        if (HasWord(text))
            return text;
        if (first.isEmpty())
            first = text;
        isBehindAnswer |= !isDraw && text.isEmpty();
    }
    const xqString behind = getBehind();
    return behind.isEmpty() ? first : behind;
}

// The node or, where boxes begin with it, the outermost of them that is no row or table.
XFANodeImpl& getBoxAround(XFANodeImpl& node)
{
    XFANodeImpl* box = &node;
    for (XFANodeImpl* around = node.getParent(); around && around->getTag() == XFATag::subform
         && !IsXFATableRow(*around) && !IsXFATable(*around);
         around = around->getParent()) {
        for (XFANodeImpl* before = box->getPreviousSibling(); before;
             before = before->getPreviousSibling())
            if (before->isKindOf(classContainer) && TakesRoomInXFATable(*before))
                return *box;
        box = around;
    }
    return *box;
}

// Many authors make a row of buttons by giving each the width of a column.
bool areInColumns(XFANodeImpl& group, const std::vector<Cell>& buttons, const Cell& place)
{
    if (IsLaidOutAsXFARow(group))
        return true;
    XFANodeImpl* const table = GetTableOfXFARow(*place.node->getParent());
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
    if (!row || !IsXFATableRow(*row))
        return {};
    const std::vector<Cell> cells = GetXFATableCells(*row), buttons = GetXFATableCells(group);
    const auto place = std::ranges::find(cells, &box, &Cell::node);
    const auto own = std::ranges::find(buttons, &button, &Cell::node);
    if (place == cells.end() || own == buttons.end() || !areInColumns(group, buttons, *place))
        return {};
    const std::size_t column = place->column + own->column;
    const xqString header = GetXFATableHeaders(*row, column, column + 1).column;
    const xqString ofGroup = GetXFATableHeaders(*row, place->column, place->end).column;
    return header.view() == ofGroup.view() ? xqString() : header;
}

// The answers to a question, or what there is of a thing, may be check boxes behind it.
xqString getNameOfCheckBox(const std::vector<Cell>& cells, const Cell& own, const xqString& caption)
{
    const Cell* before = &own;
    while (before != cells.data() && IsXFACheckBox(*before->node))
        --before;
    const xqString text = GetXFACellText(*before->node);
    return text.isEmpty() ? xqString() : JoinSpokenTexts(text, caption);
}

// As "Name" below "You", and again below "Your partner".
xqString getNameOfTwin(const std::vector<Cell>& cells, const Cell& own, const xqString& caption)
{
    if (std::ranges::none_of(cells, [&](const Cell& cell) {
            return &cell != &own && GetNamingCaption(cell.node) == caption;
        }))
        return {};
    const xqString header
        = GetXFATableHeaders(*own.node->getParent(), own.column, own.column + 1).column;
    return header.isEmpty() ? xqString() : JoinSpokenTexts(caption, header);
}

// One header may stand above all boxes of a question and the words behind them.
bool isAnswerBehind(const std::vector<Cell>& cells, const Cell& own, const xqString& header)
{
    if (&own == &cells.back())
        return false;
    const Cell& next = *(&own + 1);
    if (next.node->getTag() != XFATag::draw)
        return false;
    const xqString ofNext
        = GetXFATableHeaders(*own.node->getParent(), next.column, next.column + 1).column;
    return ofNext.isEmpty() || ofNext == header;
}

xqString getNameInTable(XFANodeImpl& field, const xqString& caption)
{
    XFANodeImpl& box = getBoxAround(field);
    XFANodeImpl* const row = box.getParent();
    if (!row || !IsXFATableRow(*row))
        return {};
    const std::vector<Cell> cells = GetXFATableCells(*row);
    const auto own = std::ranges::find(cells, &box, &Cell::node);
    if (own == cells.end())
        return {};
    if (!caption.isEmpty())
        return IsXFACheckBox(field) ? getNameOfCheckBox(cells, *own, caption)
                                    : getNameOfTwin(cells, *own, caption);
    // What takes up several columns is no value of the first one.
    const bool isGroup = field.getTag() == XFATag::exclGroup;
    const bool isWhole = isGroup || cells.size() == 1 || own->end > own->column + 1;
    const XFATableHeaders headers
        = GetXFATableHeaders(*row, own->column, isWhole ? own->end : own->column + 1);
    const xqString& header = isGroup && headers.column.isEmpty() ? headers.group : headers.column;
    std::vector<XFANodeImpl*> nodes;
    std::ranges::transform(cells, std::back_inserter(nodes), &Cell::node);
    if (!header.isEmpty()) {
        const std::optional<xqString> answer
            = IsXFACheckBox(field) && isAnswerBehind(cells, *own, header)
            ? GetNameByTurns(nodes, field)
            : std::nullopt;
        return answer ? *answer : JoinSpokenTexts(getRowHeader(cells, *own, true), header);
    }
    // Answers with a column each belong to all that the row says.
    if (isGroup && !GetXFATableHeaders(*row, own->column, own->column + 1).column.isEmpty())
        return getRowHeader(cells, *own, true);
    if (const std::optional<xqString> name = GetNameByTurns(nodes, field))
        return *name;
    xqString text;
    auto before = own;
    while (before != cells.begin() && text.isEmpty())
        if (XFANodeImpl& node = *(--before)->node; node.getTag() == XFATag::draw)
            text = GetXFACellText(node);
    for (auto cell = before; (!SaysWhat(text) || IsHint(text)) && cell != cells.begin();) {
        if ((--cell)->node->getTag() != XFATag::draw)
            break;
        if (const xqString words = GetXFACellText(*cell->node); SaysWhat(words) && !IsHint(words))
            text = JoinHint(words, text);
    }
    // As "Name" below "Father", and again below "Mother".
    const auto saysIt = [&](const Cell& cell) { return GetXFACellText(*cell.node) == text; };
    if (HasWord(text) && std::ranges::count_if(cells, saysIt) > 1)
        return JoinSpokenTexts(
            text, GetXFATableHeaders(*row, before->column, before->column + 1).column);
    // A sign, as that of a currency, or a number says less than the question before it.
    if (!HasWord(text))
        if (const xqString question = getRowHeader(cells, *own, false);
            text.isEmpty() || HasWord(question))
            text = question;
    return text.isEmpty() ? headers.group : text;
}

// As "Size | [ ] small [ ] large", where one cell holds all answers to the question before it.
xqString getQuestionOfCell(XFANodeImpl& cell)
{
    if (cell.getTag() != XFATag::subform || IsXFATableRow(cell))
        return {};
    for (XFANodeImpl* const first : cell.children())
        if (first->isKindOf(classContainer) && TakesRoomInXFATable(*first))
            return IsXFACheckBox(*first) ? getNameInTable(*first, {}) : xqString();
    return {};
}

// People who go from box to box hear nothing else, so each says what it answers.
xqString getNameOfAnswer(XFANodeImpl& box, const xqString& caption)
{
    if (!IsXFACheckBox(box) || IsXFATableRow(*box.getParent()))
        return {};
    const auto [answer, questionAround] = GetWordsOfBox(box, caption);
    if (answer.isEmpty())
        return {};
    xqString question = getQuestionOfCell(*box.getParent());
    if (question.isEmpty())
        question = questionAround;
    if (question.isEmpty())
        question = GetHeadingOfTwin(box, answer);
    return answer.view().starts_with(question.view()) ? answer : JoinSpokenTexts(question, answer);
}

}

xqString GetXFALabel(const XFANode& field)
{
    const bool isGroup = GetXFATag(field) == XFATag::exclGroup;
    if ((!isGroup && GetXFATag(field) != XFATag::field) || !field->getParent()
        || HasOwnAssist(field))
        return {};
    const xqString caption = GetNamingCaption(field);
    if (!caption.isEmpty() && field->getParent()->getTag() == XFATag::exclGroup)
        return {};
    if (field->getParent()->getTag() == XFATag::exclGroup && !IsXFATableRow(*field->getParent())) {
        const xqString inTable = getNameOfButton(*field->getParent(), *field);
        return inTable.isEmpty() ? GetWordsOfBox(*field, {}).answer : inTable;
    }
    if (const xqString answer = getNameOfAnswer(*field, caption); !answer.isEmpty())
        return answer;
    const xqString inTable = getNameInTable(*field, caption);
    if (!inTable.isEmpty() || IsXFACheckBox(*field) || IsXFATableRow(*field->getParent()))
        return inTable;
    const xqString words = caption.isEmpty() ? GetNameBySurroundings(*field) : caption;
    const xqString heading = words.isEmpty() ? words : GetHeadingOfTwin(*field, words);
    return heading.isEmpty() && !caption.isEmpty() ? heading : JoinSpokenTexts(heading, words);
}
