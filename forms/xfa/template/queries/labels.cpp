#include "forms/xfa/template/queries/labels.h"

#include "forms/engine/base/unicode.h"
#include "forms/engine/base/words.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/table_rows.h"
#include "forms/xfa/template/queries/taking_turns.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <unicode/uchar.h>
#include <vector>

namespace {

using Cell = XFATableCell;

// "1." and "b)" only count the rows.
bool hasWord(const xqString& text)
{
    const std::u32string letters = UTF8ToUCS4(text.view());
    const auto isLetter = [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; };
    return std::ranges::adjacent_find(letters, [&](char32_t one, char32_t next) {
        return isLetter(one) && isLetter(next);
    }) != letters.end();
}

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

// "kg", "EUR" and "3 EUR" say how much, not of what.
bool isAmount(const xqString& text)
{
    const std::u32string all = UTF8ToUCS4(text.view());
    std::u32string letters;
    std::ranges::copy_if(all, std::back_inserter(letters),
        [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
    const auto isLower = [](char32_t c) { return u_islower(static_cast<UChar32>(c)) != 0; };
    const auto isUpper = [](char32_t c) { return u_isupper(static_cast<UChar32>(c)) != 0; };
    const bool hasDigit = std::ranges::any_of(
        all, [](char32_t c) { return u_isdigit(static_cast<UChar32>(c)) != 0; });
    return (letters.size() == 2 && std::ranges::all_of(letters, isLower))
        || (letters.size() == 3 && std::ranges::all_of(letters, isUpper))
        || (letters.size() < 4 && hasDigit);
}

bool saysWhat(const xqString& text)
{
    return hasWord(text) && !isAmount(text);
}

// As "(if any)" behind "Middle names".
bool isHint(const xqString& text)
{
    return text.view().starts_with('(');
}

xqString withHint(const xqString& words, const xqString& behind)
{
    return isHint(behind) ? xqString(words.view()).append(" ").append(behind) : words;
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
        } else if (text.isEmpty() && (isDraw || !mayBeWorkedOut) && saysWhat(shown)) {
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
        if (hasWord(text))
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
    const xqString text = GetXFACellText(*before->node);
    return text.isEmpty() ? xqString() : JoinSpokenTexts(text, caption);
}

// As "-" and "$".
bool isSign(const xqString& text)
{
    return std::ranges::none_of(UTF8ToUCS4(text.view()),
        [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) != 0; });
}

// Empty for one that is a sign alone, as that of a currency.
xqString getCaption(const XFANode& field)
{
    const xqString caption = GetNodeCaptionText(field).trimBlank();
    return isSign(caption) ? xqString() : caption;
}

bool isNameless(XFANodeImpl& node)
{
    return (node.getTag() == XFATag::field || node.getTag() == XFATag::exclGroup)
        && !hasOwnAssist(&node) && getCaption(&node).isEmpty();
}

// As "M" among "S", "M" and "L", or "I," in a sentence.
bool isCapital(const xqString& text)
{
    std::u32string letters = UTF8ToUCS4(text.view());
    std::erase_if(letters, [](char32_t c) { return u_ispunct(static_cast<UChar32>(c)) != 0; });
    return letters.size() == 1 && u_isupper(static_cast<UChar32>(letters.front())) != 0;
}

// "EUR" and "1." name a field only where nothing else can: right behind a box, or in a line that
// begins with a field.
bool saysLittle(const std::vector<XFARowPart>& before, const xqString& words, bool isBeforeText)
{
    using enum XFARowPart::Kind;
    const auto last = before.empty() ? text : before.back().kind;
    if (isCapital(words) || saysWhat(words) || (last == box && hasWord(words)))
        return false;
    return isBeforeText || (last != box && (last != field || before.front().kind == text));
}

// Of the nodes beside each other, the field may be called by another one than the text before it.
std::optional<xqString> getNameByTurns(
    const std::vector<XFANodeImpl*>& nodes, const XFANodeImpl& own)
{
    using enum XFARowPart::Kind;
    std::vector<XFARowPart> all, parts;
    bool isBehindField = false; // what nobody fills in there may be worked out of that
    for (XFANodeImpl* const node : nodes) {
        const bool isDraw = node->getTag() == XFATag::draw;
        const xqString words
            = isDraw || (!isBehindField && node != &own) ? GetXFACellText(*node) : xqString();
        if (isDraw ? !words.isEmpty() : hasWord(words)) {
            all.push_back({text, words});
        } else if (!isDraw) {
            const auto kind = !isNameless(*node) ? other : isCheckBox(*node) ? box : field;
            all.push_back({kind, {}, node == &own});
            isBehindField = true;
        }
    }
    for (std::size_t i = 0; i < all.size(); ++i)
        if (all[i].kind != text
            || !saysLittle(parts, all[i].text, i + 1 < all.size() && all[i + 1].kind == text))
            parts.push_back(all[i]);
    return GetNameByTurns(parts);
}

// One header may stand above all boxes of a question and the words behind them.
bool isAnswerBehind(const std::vector<Cell>& cells, const Cell& own, const xqString& header)
{
    const Cell& next = *(&own + 1);
    if (&own == &cells.back() || next.node->getTag() != XFATag::draw)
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
        return getNameOfCheckBox(cells, *own, caption);
    // What takes up the whole row is no value of its first column.
    const bool isGroup = field.getTag() == XFATag::exclGroup;
    const bool isWhole = isGroup || cells.size() == 1;
    const XFATableHeaders headers
        = GetXFATableHeaders(*row, own->column, isWhole ? own->end : own->column + 1);
    const xqString& header = isGroup && headers.column.isEmpty() ? headers.group : headers.column;
    std::vector<XFANodeImpl*> nodes;
    std::ranges::transform(cells, std::back_inserter(nodes), &Cell::node);
    if (!header.isEmpty()) {
        const std::optional<xqString> answer
            = isCheckBox(field) && isAnswerBehind(cells, *own, header)
            ? getNameByTurns(nodes, field)
            : std::nullopt;
        return answer ? *answer : JoinSpokenTexts(getRowHeader(cells, *own, true), header);
    }
    // Answers with a column each belong to all that the row says.
    if (isGroup && !GetXFATableHeaders(*row, own->column, own->column + 1).column.isEmpty())
        return getRowHeader(cells, *own, true);
    if (const std::optional<xqString> name = getNameByTurns(nodes, field))
        return *name;
    xqString text;
    auto before = own;
    while (before != cells.begin() && text.isEmpty())
        if (XFANodeImpl& node = *(--before)->node; node.getTag() == XFATag::draw)
            text = GetXFACellText(node);
    for (auto cell = before; (!saysWhat(text) || isHint(text)) && cell != cells.begin();) {
        if ((--cell)->node->getTag() != XFATag::draw)
            break;
        if (const xqString words = GetXFACellText(*cell->node); saysWhat(words) && !isHint(words))
            text = withHint(words, text);
    }
    // As "Name" below "Father", and again below "Mother".
    const auto saysIt = [&](const Cell& cell) { return GetXFACellText(*cell.node) == text; };
    if (hasWord(text) && std::ranges::count_if(cells, saysIt) > 1)
        return JoinSpokenTexts(
            text, GetXFATableHeaders(*row, before->column, before->column + 1).column);
    // A sign, as that of a currency, or a number says less than the question before it.
    if (!hasWord(text))
        if (const xqString question = getRowHeader(cells, *own, false);
            text.isEmpty() || hasWord(question))
            text = question;
    return text.isEmpty() ? headers.group : text;
}

XFANodeImpl* findNeighbour(XFANodeImpl& node, XFANodeImpl* (XFANodeImpl::*next)() const)
{
    XFANodeImpl* other = (node.*next)();
    while (other && (!other->isKindOf(classContainer) || !TakesRoomInXFATable(*other)))
        other = (other->*next)();
    return other;
}

bool beginsInSentence(const xqString& text)
{
    const std::u32string letters = UTF8ToUCS4(text.view());
    return !letters.empty() && u_islower(static_cast<UChar32>(letters.front())) != 0;
}

// What takes up a line alone, as a heading does, takes no turns with what is below it.
bool fillsLine(XFANodeImpl& node)
{
    const auto widthOf = [](XFANodeImpl& one) {
        return one.getMeasurement(XFATag::w).toUnits(MeasureUnit::point);
    };
    const double line = widthOf(*node.getParent());
    return line > 0 && widthOf(node) > 0.9 * line;
}

// The field and what stands on both sides of it, up to what has a name of its own. Empty where that
// is more than a sentence.
std::vector<XFANodeImpl*> getLineAround(XFANodeImpl& field)
{
    constexpr std::size_t most = 30;
    std::vector<XFANodeImpl*> line{&field};
    const auto addAll = [&](XFANodeImpl* (XFANodeImpl::*next)() const) {
        XFANodeImpl* node = findNeighbour(field, next);
        for (; line.size() <= most && node && !fillsLine(*node)
             && (node->getTag() == XFATag::draw || isNameless(*node));
             node = findNeighbour(*node, next))
            line.push_back(node);
    };
    addAll(&XFANodeImpl::getPreviousSibling);
    std::ranges::reverse(line);
    addAll(&XFANodeImpl::getNextSibling);
    return line.size() <= most ? line : std::vector<XFANodeImpl*>();
}

// Signs, units and numbers between the words and the field say less. The further parts of a date or
// number, as in "Born ___ / ___", have the name of the first one.
xqString getWordsBefore(XFANodeImpl& field)
{
    constexpr int most = 10;
    xqString nearest;
    XFANodeImpl* node = &field;
    for (int i = 0; i < most; ++i) {
        node = findNeighbour(*node, &XFANodeImpl::getPreviousSibling);
        if (node && node->getTag() == XFATag::draw) {
            const xqString text = GetXFACellText(*node);
            if (text.isEmpty() || GetPrintRelevance(node) == XFAPrintRelevance::printedOnly)
                break;
            if (saysWhat(text) && !isHint(text))
                return withHint(text, nearest);
            if (nearest.isEmpty())
                nearest = text;
        } else if (!node || nearest.isEmpty() || !isSign(nearest)) {
            break;
        } else if (const xqString caption = getCaption(node); !caption.isEmpty()) {
            return caption;
        }
    }
    // Of the field before it; but "in" and "to" go on with this one.
    const bool isUnit = node && hasWord(nearest) && isAmount(nearest) && !beginsInSentence(nearest);
    return isUnit || isSign(nearest) ? xqString() : nearest;
}

bool hasWordsBehind(XFANodeImpl& field)
{
    XFANodeImpl* const next = findNeighbour(field, &XFANodeImpl::getNextSibling);
    return isCheckBox(field) && next && !GetXFACellText(*next).isEmpty();
}

// The text before a check box may belong to another one, and that before several fields heads them
// all. In a sentence, only the next words may say what is asked for: "We need", a number, "chairs".
xqString getTextAround(XFANodeImpl& field)
{
    if (field.getParent()->getTag() != XFATag::subform)
        return {};
    using enum XFALayoutStrategy;
    const auto layout = field.getParent()->getEnum<XFALayoutStrategy>(XFATag::layout);
    if (layout != tb && layout != lrTb && layout != rlTb)
        return {};
    if (layout != tb)
        if (const std::optional<xqString> name = getNameByTurns(getLineAround(field), field))
            return *name;
    if (isCheckBox(field))
        return {};
    XFANodeImpl* const next = findNeighbour(field, &XFANodeImpl::getNextSibling);
    if (next && isNameless(*next) && !hasWordsBehind(*next))
        return {};
    xqString text = getWordsBefore(field);
    if (layout != tb && !text.isEmpty() && next && next->getTag() == XFATag::draw)
        if (const xqString behind = GetXFACellText(*next);
            hasWord(behind) && beginsInSentence(behind))
            text.append(" ... ").append(behind);
    return text;
}

}

xqString GetXFALabel(const XFANode& field)
{
    const bool isGroup = GetXFATag(field) == XFATag::exclGroup;
    if ((!isGroup && GetXFATag(field) != XFATag::field) || !field->getParent()
        || hasOwnAssist(field))
        return {};
    const xqString caption = getCaption(field);
    if (!caption.isEmpty()
        && (!isCheckBox(*field) || field->getParent()->getTag() == XFATag::exclGroup))
        return {};
    if (field->getParent()->getTag() == XFATag::exclGroup && !IsXFATableRow(*field->getParent()))
        return getNameOfButton(*field->getParent(), *field);
    const xqString inTable = getNameInTable(*field, caption);
    return inTable.isEmpty() && caption.isEmpty() ? getTextAround(*field) : inTable;
}
