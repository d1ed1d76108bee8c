/*
 * Collects the parts sketched around a form field, with their texts and reading order, and finds
 * from them the line, flowing text or column heads that can name the field. The constructor takes
 * a page from a cache of one entry and looks up the field's place there as own_, from which the
 * searches start. Lines are gathered in reading order by comparing positions, flowing text in the
 * order of the form. An empty result means that this way gives no name, so that a caller can try
 * another.
 */
#include "forms/xfa/template/queries/surroundings.h"

#include "forms/engine/xml/change_count.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/naming_words.h"
#include "forms/xfa/template/queries/table_rows.h"
#include "forms/xfa/template/queries/taking_turns.h"
#include "system/reading/page_lines.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <utility>

namespace {

std::shared_ptr<const XFAReadPage> readAround(XFANodeImpl& field)
{
    auto page = std::make_shared<XFAReadPage>();
    page->parts = SketchAroundXFAField(field);
    std::int32_t fromRight = 0;
    for (const XFASketchedPart& part : page->parts) {
        // One entry for each part, so that one index serves both lists.
        page->texts.push_back(
            part.node->getTag() == XFATag::draw ? GetXFACellText(*part.node) : xqString());
        fromRight += os::lettersFromRight(std::string(page->texts.back().view()));
    }
    // The sum over all texts decides for the whole page; zero counts as from the left.
    page->isFromRight = fromRight > 0;
    page->reading = ReadXFASketch(page->parts, page->isFromRight);
    // Mirrors the page once the reading is made from the real places: left 20 and right 50 become
    // -50 and -20. Widths stay, and a smaller left then comes first in reading here too.
    if (page->isFromRight)
        for (XFASketchedPart& part : page->parts)
            part.left = -std::exchange(part.right, -part.left);
    return page;
}

// Each field is asked for several times.
std::shared_ptr<const XFAReadPage> findReadPage(XFANodeImpl& field)
{
    // All that the result depends on. A change to the nodes or the XML moves a count and so makes
    // the kept page stale.
    struct Key {
        const XFANodeImpl* place;
        bool isButton; // of a group, whose buttons are sketched one by one then
        std::uint64_t nodes, xml;
        bool operator==(const Key&) const = default;
    };
    // No real key has a null place, so the first call reads a page.
    static Key last{};
    static std::shared_ptr<const XFAReadPage> page;
    const XFANodeImpl* const place = FindXFASketchOfPage(field);
    // The parent is read without a check, so the field must have one.
    const Key key{place ? place : &field, field.getParent()->getTag() == XFATag::exclGroup,
        XFATreeImpl::getChangeCount(), GetXMLChangeCount()};
    if (key != last) {
        page = readAround(field);
        last = key;
    }
    return page;
}

}

// parts_ and reading_ refer into page_, which keeps them alive when the cache moves on to another
// page. A field that isn't in the sketch gets own_ == parts_.size(); then isThere() is false and
// nothing else may be called.
XFASurroundings::XFASurroundings(XFANodeImpl& own)
    : page_(findReadPage(own))
    , parts_(page_->parts)
    , reading_(*page_->reading)
    , isFromRight_(page_->isFromRight)
    , own_(static_cast<std::size_t>(
          std::ranges::find(parts_, &own, &XFASketchedPart::node) - parts_.begin()))
{
}

bool XFASurroundings::isAnswer(std::size_t i) const
{
    const std::size_t part = reading_.parts[i].labelled.value_or(i);
    return isBox(part) || parts_[part].node->getTag() == XFATag::exclGroup;
}

// The middle of one must lie within the height of the other. Both ways are tried, as a field from
// 0 to 60 has its middle at 30, outside a text from 0 to 10, whose middle at 5 is inside the
// field.
bool XFASurroundings::areInLine(const XFASketchedPart& one, const XFASketchedPart& other)
{
    const auto covers = [](const XFASketchedPart& high, const XFASketchedPart& low) {
        const double middle = (low.top + low.bottom) / 2;
        return high.top <= middle && middle <= high.bottom;
    };
    return covers(one, other) || covers(other, one);
}

XFASurroundings::Parts XFASurroundings::findLine()
{
    return parts_[own_].flow ? findFlow() : findLineOf(own_);
}

XFASurroundings::Parts XFASurroundings::findLineOf(std::size_t part) const
{
    const Parts& order = reading_.order;
    const auto own = std::ranges::find(order, part);
    // A part that the reading leaves out is a line by itself.
    if (own == order.end())
        return {part};
    // Only neighbours in reading order are compared. A next part further left ends the line, even
    // at the same height.
    const auto goesOn = [&](std::size_t one, std::size_t next) {
        return areInLine(parts_[one], parts_[next]) && parts_[one].left < parts_[next].left;
    };
    auto first = own, last = own;
    while (first != order.begin() && goesOn(first[-1], *first))
        --first;
    while (last + 1 != order.end() && goesOn(*last, last[1]))
        ++last;
    return {first, last + 1};
}

XFASurroundings::Parts XFASurroundings::findFlow()
{
    const auto isOther = [&](std::size_t i) { return parts_[i].flow != parts_[own_].flow; };
    // A text that starts a line but continues a sentence doesn't begin anything new.
    const auto begins = [&](std::size_t i) {
        return parts_[i].beginsAnew && SaysWhat(textOf(i)) && !BeginsInSentence(textOf(i));
    };
    std::size_t first = own_, end = own_ + 1;
    // The beginning text itself is included going back, but excluded going forward, where it
    // belongs to what follows.
    while (first > 0 && !begins(first) && !isOther(first - 1))
        --first;
    while (end < parts_.size() && !begins(end) && !isOther(end))
        ++end;
    Parts flow;
    for (std::size_t i = first; i < end; ++i)
        flow.push_back(i);
    return flow;
}

// Up to what has a name of its own, or a line, as a heading does. Empty where that is more than a
// sentence.
XFASurroundings::Parts XFASurroundings::cutFlow(const Parts& flow)
{
    constexpr std::size_t most = 30;
    const auto ends = [&](std::size_t i) {
        const bool isDraw = parts_[i].node->getTag() == XFATag::draw;
        return isDraw ? isAloneInLine(i) : !isNameless(i);
    };
    const auto own = std::ranges::find(flow, own_);
    // base() points behind the part found, so both ends are left out: with the field at 7 and a
    // named field at 5, the cut starts at 6.
    const auto first = std::find_if(std::make_reverse_iterator(own), flow.rend(), ends).base();
    const auto end = std::find_if(own + 1, flow.end(), ends);
    return end - first > std::ptrdiff_t{most} ? Parts() : Parts(first, end);
}

bool XFASurroundings::isAloneInLine(std::size_t i)
{
    return std::ranges::none_of(parts_, [&](const XFASketchedPart& part) {
        return &part != &parts_[i] && part.flow == parts_[i].flow && areInLine(part, parts_[i]);
    });
}

std::optional<xqString> XFASurroundings::getNameInFlow()
{
    if (!parts_[own_].flow)
        return {};
    std::vector<XFANodeImpl*> nodes;
    for (const std::size_t i : cutFlow(findFlow()))
        nodes.push_back(parts_[i].node);
    return GetNameByTurns(nodes, own());
}

xqString XFASurroundings::getNameByHeads(const Parts& line)
{
    // From here own, first and end are positions in the line, while line[i] is the place of a
    // part.
    const auto own = static_cast<std::size_t>(std::ranges::find(line, own_) - line.begin());
    const auto isAlike
        = [&](std::size_t i) { return isNameless(line[i]) && isBox(line[i]) == isBox(own_); };
    // The run of nameless fields of the same kind, boxes or not, around this one. A row needs two
    // of them.
    std::size_t first = own, end = own + 1;
    while (first > 0 && isAlike(first - 1))
        --first;
    while (end < line.size() && isAlike(end))
        ++end;
    // What has a label of its own stands in no table.
    const auto hasOwnLabel = [&](std::size_t i) {
        // The first field may have a label in its own line, since that can be the question for the
        // whole row.
        const std::optional<std::size_t> label = reading_.parts[line[i]].label;
        return label && (i > first || !areInLine(parts_[*label], parts_[line[i]]));
    };
    for (std::size_t i = first; i < end; ++i)
        if (end - first < 2 || hasOwnLabel(i))
            return {};
    const auto centerOf = [&](std::size_t i) { return (parts_[i].left + parts_[i].right) / 2; };
    double distance = std::numeric_limits<double>::max(); // of two columns
    for (std::size_t i = first + 1; i < end; ++i)
        distance = std::min(distance, std::abs(centerOf(line[i]) - centerOf(line[i - 1])));
    constexpr double sameLine = 13, sameStart = 1; // one head may have a line more
    // With centers at 100, 150 and 210 the distance is 50: a head may be up to 75 wide and its
    // center less than 25 off. Wider texts count only if they start where the field does.
    const auto isAbove = [&](std::size_t text, std::size_t field) {
        return std::abs(parts_[text].left - parts_[field].left) < sameStart
            || (parts_[text].right - parts_[text].left <= 1.5 * distance
                && std::abs(centerOf(text) - centerOf(field)) < distance / 2);
    };
    Parts heads;
    for (std::size_t i = first; i < end; ++i) {
        std::optional<std::size_t> head;
        // Takes the lowest text above the field, from all parts and not just this line.
        for (std::size_t k = 0; k < parts_.size(); ++k)
            if (parts_[k].top < parts_[line[i]].top && isAbove(k, line[i])
                && (!head || parts_[k].top > parts_[*head].top) && isText(k))
                head = k;
        // One missing head, one shared by neighbours, or one more than 13 higher or lower than the
        // first spoils the whole row, as the texts are then no row of heads.
        if (!head
            || (!heads.empty()
                && (heads.back() == *head
                    || std::abs(parts_[heads.front()].top - parts_[*head].top) > sameLine)))
            return {};
        heads.push_back(*head);
    }
    std::size_t behind = first; // the question, which a price may follow
    while (behind > 0 && isText(line[behind - 1]) && !SaysWhat(textOf(line[behind - 1])))
        --behind;
    // Empty if a field or the start of the line comes before such a text; the head then stands
    // alone.
    const xqString question
        = behind > 0 && isText(line[behind - 1]) ? textOf(line[behind - 1]) : xqString();
    // heads has one entry for each field of the run, in order, so own - first picks this field's.
    return JoinSpokenTexts(question, textOf(heads[own - first]));
}
