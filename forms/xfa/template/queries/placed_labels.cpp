/*
 * Names a check box in a positioned subform after the words beside it. What shares the height of
 * the box is gathered from its siblings and sorted in reading order. The boxes of that line then
 * decide together whether their words stand before or behind them, since one box alone often has
 * texts on both sides. Where neither side fits, a row of boxes is matched with the heads above its
 * columns. The line is built anew with each call.
 */
#include "forms/xfa/template/queries/placed_labels.h"

#include "forms/engine/base/unicode.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/table_rows.h"
#include "forms/xfa/template/queries/taking_turns.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <unicode/uchar.h>
#include <utility>
#include <vector>

namespace {

struct PlacedNode {
    XFANodeImpl* node;
    double start, end; // in points; from the right where people read from there

    bool isText() const { return node->getTag() == XFATag::draw; }
    // A check box with a caption or assist text of its own is no box here: it has no say in which
    // side the words are on, and it ends a row of boxes.
    bool isBox() const { return IsXFACheckBox(*node) && IsNamelessField(*node); }
};

constexpr double widestGap = 15; // between a box and its words

bool isPlaced(XFANodeImpl& around)
{
    return around.getEnum<XFALayoutStrategy>(XFATag::layout) == XFALayoutStrategy::position;
}

double getPoints(XFANodeImpl& node, XFATag side)
{
    return node.getMeasurement(side).toUnits(MeasureUnit::point);
}

struct Range {
    double top, bottom;
};

// Places inside a group are relative to it, so the caller hands in the top of the group, or 0
// without one.
Range getHeights(XFANodeImpl& node, double top)
{
    top += getPoints(node, XFATag::y);
    return {top, top + getPoints(node, XFATag::h)};
}

// It is enough that the middle of one lies within the other. A box from 100 to 110 is in line with
// a text from 90 to 120, but not with one from 108 to 118, which it merely touches: neither 105
// nor 113 is covered.
bool areInLine(const Range& one, const Range& other)
{
    const auto covers = [](const Range& high, const Range& low) {
        const double middle = (low.top + low.bottom) / 2;
        return high.top <= middle && middle <= high.bottom;
    };
    return covers(one, other) || covers(other, one);
}

bool isReadFromRight(const xqString& text)
{
    const std::u32string letters = UTF8ToUCS4(text.view());
    // The first letter decides; digits and signs before it are passed over, and a text without
    // letters counts as read from the left.
    const auto letter = std::ranges::find_if(
        letters, [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
    if (letter == letters.end())
        return false;
    const UCharDirection direction = u_charDirection(static_cast<UChar32>(*letter));
    return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

// The node and those that its author has put before and behind it. For each box of a large form,
// all others would be read.
std::vector<XFANodeImpl*> findNear(XFANodeImpl& start)
{
    // Counted for each direction, so a node in the middle of a large form gets up to 600 others.
    // They come backwards first and then forwards, which is why findLine sorts them.
    constexpr int most = 300;
    std::vector<XFANodeImpl*> nodes{&start};
    for (const auto next : {&XFANodeImpl::getPreviousSibling, &XFANodeImpl::getNextSibling}) {
        XFANodeImpl* node = (start.*next)();
        for (int i = 0; i < most && node; ++i, node = (node->*next)())
            nodes.push_back(node);
    }
    return nodes;
}

// The box with what stands in its line, in the order in which people read that.
std::vector<PlacedNode> findLine(XFANodeImpl& box)
{
    std::vector<PlacedNode> line;
    XFANodeImpl& parent = *box.getParent();
    const bool isInGroup = parent.getTag() == XFATag::exclGroup;
    // The texts around a grouped button are siblings of its group, not of the button, so the
    // search starts from the group, and the place of the button is moved by that of the group.
    XFANodeImpl& start = isInGroup ? parent : box;
    const double left = getPoints(box, XFATag::x) + (isInGroup ? getPoints(parent, XFATag::x) : 0);
    const Range own = getHeights(box, isInGroup ? getPoints(parent, XFATag::y) : 0);
    bool isFromRight = false;
    const auto add = [&](XFANodeImpl& node, double x, double y) {
        const XFATag tag = node.getTag();
        const bool isText = tag == XFATag::draw;
        if (!isText && tag != XFATag::field && tag != XFATag::subform && tag != XFATag::exclGroup)
            return;
        const Range heights = getHeights(node, y);
        if (!areInLine(heights, own) || !TakesRoomInXFATable(node))
            return;
        x += getPoints(node, XFATag::x);
        if (isText) {
            // What goes on over several lines heads them all.
            constexpr double mostLines = 2.5;
            const xqString text = GetXFACellText(node);
            // With a box 10 points high, a text to its left that is 30 high is left out, as the
            // limit is 25; one of 20 stays. To the right of the box, height does not matter.
            if (text.isEmpty()
                || (x < left && heights.bottom - heights.top > mostLines * (own.bottom - own.top)))
                return;
            // One text read from the right is enough to turn the whole line around.
            isFromRight |= isReadFromRight(text);
        }
        line.push_back({&node, x, x + getPoints(node, XFATag::w)});
    };
    const auto addAll = [&](XFANodeImpl& node) {
        // A positioned group is replaced by its children, so that its buttons stand among the
        // texts around it. Any other group stays a single node.
        if (node.getTag() != XFATag::exclGroup || !isPlaced(node))
            add(node, 0, 0);
        else if (TakesRoomInXFATable(node))
            for (XFANodeImpl* const button : node.children())
                add(*button, getPoints(node, XFATag::x), getPoints(node, XFATag::y));
    };
    for (XFANodeImpl* const node : findNear(start))
        addAll(*node);
    // Mirrors the line: 100 to 150 becomes -150 to -100. The rightmost node then sorts first,
    // start stays before end, and the gaps below are computed as for other lines.
    if (isFromRight)
        for (PlacedNode& one : line)
            one.start = -std::exchange(one.end, -one.start);
    std::ranges::stable_sort(line, {}, &PlacedNode::start);
    return line;
}

// The room between them that people see: most texts begin at the start of their own.
double getVisibleGap(const PlacedNode& text, const PlacedNode& box)
{
    constexpr double widthOfLetter = 5;
    const auto letters = static_cast<double>(UTF8ToUCS4(GetXFACellText(*text.node).view()).size());
    return box.start - std::min(text.end, text.start + letters * widthOfLetter);
}

// Where the middle of a node is, and its top, among those around its group.
struct Spot {
    double center, top;
};

// Unlike the line, these places are not mirrored; getNameByHeads compares distances, for which the
// direction makes no difference.
Spot getSpot(XFANodeImpl& node)
{
    Spot spot{
        getPoints(node, XFATag::x) + getPoints(node, XFATag::w) / 2, getPoints(node, XFATag::y)};
    if (XFANodeImpl& parent = *node.getParent(); parent.getTag() == XFATag::exclGroup) {
        spot.center += getPoints(parent, XFATag::x);
        spot.top += getPoints(parent, XFATag::y);
    }
    return spot;
}

// As "Food", in a row of boxes below "good", "fair" and "poor". The heads may stand above several
// such rows.
xqString getNameByHeads(const std::vector<PlacedNode>& line, std::size_t own)
{
    std::size_t first = own, end = own + 1;
    while (first > 0 && line[first - 1].isBox())
        --first;
    while (end < line.size() && line[end].isBox())
        ++end;
    // One box makes no row, and there would be no distance between columns to measure heads by.
    if (end - first < 2)
        return {};
    // The narrowest pair of columns sets the limits. With centers at 200, 240 and 290 it is 40, so
    // a head may be 60 wide, and its center has to be less than 20 from that of its box.
    double distance = std::numeric_limits<double>::max(); // of two columns
    for (std::size_t i = first + 1; i < end; ++i)
        distance = std::min(
            distance, std::abs(getSpot(*line[i].node).center - getSpot(*line[i - 1].node).center));
    XFANodeImpl& parent = *line[own].node->getParent();
    const std::vector<XFANodeImpl*> near
        = findNear(parent.getTag() == XFATag::exclGroup ? parent : *line[own].node);
    std::vector<XFANodeImpl*> heads;
    for (std::size_t i = first; i < end; ++i) {
        const Spot box = getSpot(*line[i].node);
        XFANodeImpl* head = nullptr;
        for (XFANodeImpl* const node : near) {
            if (node->getTag() != XFATag::draw || getPoints(*node, XFATag::w) > 1.5 * distance)
                continue;
            const Spot spot = getSpot(*node);
            // Of several texts above a box the lowest one wins, so that a title further up does
            // not replace the head of the column.
            if (spot.top < box.top && std::abs(spot.center - box.center) < distance / 2
                && (!head || spot.top > getSpot(*head).top) && !GetXFACellText(*node).isEmpty())
                head = node;
        }
        constexpr double sameLine = 3;
        // A single box without a head, a head shared by two neighbours or heads at different
        // heights make the whole row fail: then the texts above are no row of heads.
        if (!head
            || (!heads.empty()
                && (heads.back() == head
                    || std::abs(getSpot(*heads.front()).top - getSpot(*head).top) > sameLine)))
            return {};
        heads.push_back(head);
    }
    const xqString question = first > 0 && line[first - 1].isText()
        ? GetXFACellText(*line[first - 1].node)
        : xqString();
    // There is one head for each box from first on, in the same order, which makes own - first its
    // index.
    return JoinSpokenTexts(question, GetXFACellText(*heads[own - first]));
}

}

// The box must have no name of its own; then it is among those checked below, and the neighbours
// read at the end exist.
xqString GetNameAtPlace(XFANodeImpl& box)
{
    XFANodeImpl* around = box.getParent();
    // A button in a positioned group is judged by the subform around the group. In a group with
    // another layout it gets no name here.
    if (around->getTag() == XFATag::exclGroup && isPlaced(*around))
        around = around->getParent();
    if (!around || around->getTag() != XFATag::subform || !isPlaced(*around))
        return {};
    const std::vector<PlacedNode> line = findLine(box);
    const auto own = std::ranges::find(line, &box, &PlacedNode::node);
    if (own == line.end())
        return {};
    using Place = std::vector<PlacedNode>::const_iterator;
    const auto hasWordsBefore = [&](Place one) {
        return one != line.begin() && (one - 1)->isText() && one->start - (one - 1)->end < widestGap
            && HasWord(GetXFACellText(*(one - 1)->node));
    };
    const auto hasWordsBehind = [&](Place one) {
        return one + 1 != line.end() && (one + 1)->isText()
            && (one + 1)->start - one->end < widestGap && HasWord(GetXFACellText(*(one + 1)->node));
    };
    // As "Driver", which stands before a field for each of two people
    const auto hasCaptionBehind = [&](Place one) {
        // A text directly followed by something other than a text or a check box is taken as the
        // caption of that.
        const auto isCaption = [&](Place text) {
            return text + 1 != line.end() && !(text + 1)->isText()
                && !IsXFACheckBox(*(text + 1)->node);
        };
        if (!hasWordsBehind(one) || !isCaption(one + 1))
            return false;
        const xqString words = GetXFACellText(*(one + 1)->node);
        // Or as "Own car   [ ] Plate ___", where boxes of several lines stand below each other
        if (one != line.begin() && (one - 1)->isText() && !hasWordsBefore(one)
            && std::ranges::count_if(line, &PlacedNode::isBox) == 1
            && words.view().find(',') == std::string_view::npos) {
            const xqString before = GetXFACellText(*(one - 1)->node);
            return !before.view().ends_with('?') && !before.view().ends_with(':');
        }
        for (auto other = line.begin(); other != line.end(); ++other)
            if (other != one + 1 && other->isText() && isCaption(other)
                && (other == line.begin() || !(other - 1)->isBox())
                && GetXFACellText(*other->node) == words)
                return true;
        return false;
    };
    if (hasCaptionBehind(own))
        return {};
    // One box that lacks words on a side rules out that side for the whole line.
    bool areAllBefore = true, areAllBehind = true;
    double before = 0, behind = 0; // the room between boxes and words
    for (auto one = line.begin(); one != line.end(); ++one)
        if (one->isBox() && !hasCaptionBehind(one)) {
            areAllBefore &= hasWordsBefore(one);
            areAllBehind &= hasWordsBehind(one);
            // Both neighbours are known to exist here. The sums are used only if this held for all
            // the boxes counted, so a sum cut short does no harm.
            if (areAllBefore && areAllBehind) {
                before += getVisibleGap(*(one - 1), *one);
                behind += (one + 1)->start - one->end;
            }
        }
    if (areAllBefore && areAllBehind) { // as "Photo [ ] enclosed"
        constexpr double clearly = 2;
        const xqString first = GetXFACellText(*line.front().node);
        // One side has to be less than half as far away. With 30 before and 4 behind, the words
        // behind win; with 4 and 5 neither does, and the heads above are tried. A question at the
        // start leaves the answers behind the boxes.
        areAllBehind = behind * clearly < before || first.view().ends_with('?');
        areAllBefore = !areAllBehind && before * clearly < behind;
    }
    if (areAllBefore && !areAllBehind)
        return GetXFACellText(*(own - 1)->node);
    if (!areAllBehind)
        return getNameByHeads(line, static_cast<std::size_t>(own - line.begin()));
    std::vector<XFANodeImpl*> nodes;
    std::ranges::transform(line, std::back_inserter(nodes), &PlacedNode::node);
    // Where taking turns gives no result, the words right behind the box are its name.
    return GetNameByTurns(nodes, box).value_or(GetXFACellText(*(own + 1)->node));
}
