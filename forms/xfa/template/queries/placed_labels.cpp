#include "forms/xfa/template/queries/placed_labels.h"

#include "forms/engine/base/unicode.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/table_rows.h"
#include "forms/xfa/template/queries/taking_turns.h"

#include <algorithm>
#include <iterator>
#include <unicode/uchar.h>
#include <utility>
#include <vector>

namespace {

struct PlacedNode {
    XFANodeImpl* node;
    double start, end; // in points; from the right where people read from there

    bool isText() const { return node->getTag() == XFATag::draw; }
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

Range getHeights(XFANodeImpl& node, double top)
{
    top += getPoints(node, XFATag::y);
    return {top, top + getPoints(node, XFATag::h)};
}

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
    const auto letter = std::ranges::find_if(
        letters, [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
    if (letter == letters.end())
        return false;
    const UCharDirection direction = u_charDirection(static_cast<UChar32>(*letter));
    return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

// The box with what stands in its line, in the order in which people read that.
std::vector<PlacedNode> findLine(XFANodeImpl& box)
{
    std::vector<PlacedNode> line;
    XFANodeImpl& parent = *box.getParent();
    const bool isInGroup = parent.getTag() == XFATag::exclGroup;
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
            if (text.isEmpty()
                || (x < left && heights.bottom - heights.top > mostLines * (own.bottom - own.top)))
                return;
            isFromRight |= isReadFromRight(text);
        }
        line.push_back({&node, x, x + getPoints(node, XFATag::w)});
    };
    const auto addAll = [&](XFANodeImpl& node) {
        if (node.getTag() != XFATag::exclGroup || !isPlaced(node))
            add(node, 0, 0);
        else if (TakesRoomInXFATable(node))
            for (XFANodeImpl* const button : node.children())
                add(*button, getPoints(node, XFATag::x), getPoints(node, XFATag::y));
    };
    // For each box of a large form, all others would be read.
    constexpr int most = 300;
    addAll(start);
    for (const auto next : {&XFANodeImpl::getPreviousSibling, &XFANodeImpl::getNextSibling}) {
        XFANodeImpl* node = (start.*next)();
        for (int i = 0; i < most && node; ++i, node = (node->*next)())
            addAll(*node);
    }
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

}

xqString GetNameAtPlace(XFANodeImpl& box)
{
    XFANodeImpl* around = box.getParent();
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
    bool areAllBefore = true, areAllBehind = true;
    double before = 0, behind = 0; // the room between boxes and words
    for (auto one = line.begin(); one != line.end(); ++one)
        if (one->isBox() && !hasCaptionBehind(one)) {
            areAllBefore &= hasWordsBefore(one);
            areAllBehind &= hasWordsBehind(one);
            if (areAllBefore && areAllBehind) {
                before += getVisibleGap(*(one - 1), *one);
                behind += (one + 1)->start - one->end;
            }
        }
    if (areAllBefore && areAllBehind) { // as "Photo [ ] enclosed"
        constexpr double clearly = 2;
        const xqString first = GetXFACellText(*line.front().node);
        areAllBehind = behind * clearly < before || first.view().ends_with('?');
        areAllBefore = !areAllBehind && before * clearly < behind;
    }
    if (areAllBefore && !areAllBehind)
        return GetXFACellText(*(own - 1)->node);
    if (!areAllBehind)
        return {};
    std::vector<XFANodeImpl*> nodes;
    std::ranges::transform(line, std::back_inserter(nodes), &PlacedNode::node);
    return GetNameByTurns(nodes, box).value_or(GetXFACellText(*(own + 1)->node));
}
