/*
 * Estimates where the parts of a form stand around a field, without laying out the form. Sketcher
 * looks for a group small enough to be sketched whole; failing that, it starts with the field and
 * goes outwards, adding near siblings at each container until there are enough parts. Both ways
 * build Blocks from the inside out: a leaf gives its size and its part, and arrange() puts blocks
 * into their container and shifts their parts along. The count of sketched leaves is kept in the
 * Sketcher and isn't reset, so one object serves for one sketch.
 */
#include "forms/xfa/template/queries/sketch.h"

#include "forms/engine/base/words.h"
#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/nameless_fields.h"
#include "forms/xfa/template/queries/table_rows.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>
#include <deque>
#include <limits>
#include <utility>

namespace {

using enum XFALayoutStrategy;

// Gives 0 both for a length of zero and for an attribute that such a node can't have, so callers
// may ask any node for any side.
double getSide(XFANodeImpl& node, XFATag side)
{
    return node.isValidAttribute(side) ? node.getMeasurement(side).toUnits(MeasureUnit::point) : 0;
}

double getSize(XFANodeImpl& node, XFATag size, XFATag least)
{
    // A result of 0 means that neither is given, and sketchLeaf() then makes a guess.
    const double fixed = getSide(node, size);
    return fixed > 0 ? fixed : getSide(node, least);
}

bool isGroupOfSketch(XFANodeImpl& node)
{
    const XFATag tag = node.getTag();
    return tag == XFATag::subform || tag == XFATag::subformSet || tag == XFATag::area;
}

bool isLeafOfSketch(XFANodeImpl& node)
{
    const XFATag tag = node.getTag();
    return tag == XFATag::draw || tag == XFATag::field || tag == XFATag::exclGroup;
}

// What stands in a set stands in the subform around that.
XFALayoutStrategy getLayoutOf(XFANodeImpl& container)
{
    XFANodeImpl* around = &container;
    // Sets may stand in sets, so this climbs until something else is reached. What has no layout
    // of its own, as an area, places its children by their x and y.
    while (around->getTag() == XFATag::subformSet && around->getParent())
        around = around->getParent();
    const bool hasLayout
        = around->getTag() == XFATag::subform || around->getTag() == XFATag::exclGroup;
    return hasLayout ? around->getEnum<XFALayoutStrategy>(XFATag::layout) : position;
}

bool hasLines(XFANodeImpl& container)
{
    const XFALayoutStrategy layout = getLayoutOf(container);
    return layout == lrTb || layout == rlTb;
}

// Where a subform has no width of its own, its lines are as long as those around it.
double getLengthOfLines(XFANodeImpl& container)
{
    constexpr int most = 10;
    XFANodeImpl* around = &container;
    // Without a width within ten containers the line is endless, so that nothing wraps.
    for (int i = 0; i < most && around && around->isContainer(); ++i, around = around->getParent())
        if (const double width = getSide(*around, XFATag::w); width > 0)
            return width;
    return std::numeric_limits<double>::infinity();
}

std::vector<double> getColumnWidths(XFANodeImpl& row)
{
    std::vector<double> widths;
    // A row outside a table gives no widths, and arrange() then leaves the cells as wide as they
    // are.
    if (XFANodeImpl* const table = GetTableOfXFARow(row))
        for (const xqString& word : SplitIntoWords(table->getText(XFATag::columnWidths)))
            widths.push_back(xqMeasurement(word).toUnits(MeasureUnit::point));
    return widths;
}

// Data repeat it.
bool isFurtherRow(XFANodeImpl& one, XFANodeImpl& other)
{
    // Rows are told by the prototype they share. Two subforms without one aren't taken for
    // repetitions, however alike they look.
    auto* const user = castObject<XFAProtoableNodeImpl>(&one);
    auto* const otherUser = castObject<XFAProtoableNodeImpl>(&other);
    return one.getTag() == XFATag::subform && user && otherUser && user->getProto()
        && user->getProto() == otherUser->getProto();
}

// A piece that is already arranged. Its parts count from its own top left corner, and it may be
// larger than they are, as something invisible takes room without giving a part.
struct Block {
    XFANodeImpl* node = nullptr;
    std::vector<XFASketchedPart> parts;
    double width = 0, height = 0;
};

class Sketcher {
public:
    // The node must have a parent, whose tag is read here at once.
    explicit Sketcher(XFANodeImpl& own)
        : own_(own)
        , isButton_(own.getParent()->getTag() == XFATag::exclGroup)
    {
    }

    // The largest part of the form that can be read at once, up to a page; null where that is less
    // than stands near the field, as in a long list.
    XFANodeImpl* findPage() const
    {
        constexpr double heightOfPage = 400;
        XFANodeImpl* page = nullptr;
        std::size_t count = 0;
        for (XFANodeImpl* around = own_.getParent();
             around && (isGroupOfSketch(*around) || around->getTag() == XFATag::exclGroup);
             around = around->getParent()) {
            // Each container is counted anew with its whole content. If the inner one has 12
            // leaves and the next has 900, the result is null, as 12 is less than enough; with 35
            // in the inner one, that is the page.
            std::size_t left = mostPartsOfPage;
            if (!hasAtMost(*around, left))
                return count < enough ? nullptr : page;
            page = around;
            count = mostPartsOfPage - left;
            // A container of such a height is a page by itself, however few leaves it has, so the
            // search goes no further out.
            if (getSide(*page, XFATag::h) > heightOfPage)
                break;
        }
        return page;
    }

    std::vector<XFASketchedPart> sketchAround()
    {
        if (XFANodeImpl* const page = findPage()) {
            mostParts_ = mostPartsOfPage;
            return sketch(*page).parts;
        }
        // Each round turns the block and its near siblings into one block whose node is their
        // container, so the next round looks beside that container. The sketch ends below a table
        // row, which leaves the field with its own cell.
        Block block = sketchLeaf(own_);
        for (XFANodeImpl* around = own_.getParent();
             around && around->isContainer() && around->getTag() != XFATag::pageArea
             && !IsXFATableRow(*around) && block.parts.size() < enough;
             around = around->getParent())
            block = arrange(*around, findNear(std::move(block)));
        return std::move(block.parts);
    }

private:
    // The first bounds a page, the second tells when a sketch that grows from the field has enough
    // to stop going outwards.
    static constexpr std::size_t mostPartsOfPage = 500, enough = 20;

    static bool hasAtMost(XFANodeImpl& container, std::size_t& left)
    {
        // The count is shared by the whole recursion, and a group of buttons counts as one leaf.
        // Starting with 500, the 501st leaf finds 0 and ends it. After a true result, what is
        // missing from the count is the number of leaves, which findPage() relies on.
        for (XFANodeImpl* const child : container.children())
            if (child->isContainer()
                && (isLeafOfSketch(*child) ? left-- == 0 : !hasAtMost(*child, left)))
                return false;
        return true;
    }

    Block sketchLeaf(XFANodeImpl& node)
    {
        constexpr double heightOfLine = 12, widthOfLetter = 5, widthOfField = 60;
        Block block{&node, {}, getSize(node, XFATag::w, XFATag::minW),
            getSize(node, XFATag::h, XFATag::minH)};
        // The buttons are arranged from the corner of their group and stay in its part, so the
        // group is one part to all that is around it. It grows where its buttons need more room
        // than it states.
        Block buttons;
        if (node.getTag() == XFATag::exclGroup) {
            std::deque<Block> all;
            for (XFANodeImpl* const button : node.children())
                if (button->getTag() == XFATag::field && takesRoom(*button))
                    all.push_back(sketchLeaf(*button));
            buttons = arrange(node, std::move(all));
            block.width = std::max(block.width, buttons.width);
            block.height = std::max(block.height, buttons.height);
        }
        // Guesses for what states no width: a text of 20 letters gets 100 points, a check box 12
        // and any other field 60.
        if (block.width == 0)
            block.width = node.getTag() == XFATag::draw
                ? widthOfLetter * static_cast<double>(GetXFACellText(node).length())
                : IsXFACheckBox(node) ? heightOfLine
                                      : widthOfField;
        if (block.height == 0)
            block.height = heightOfLine;
        // What isn't seen on screen gives no part, but the block keeps its size, so that what
        // comes behind it stays in its place.
        if (node.getEnum<XFAPresence>(XFATag::presence) == XFAPresence::visible
            && GetPrintRelevance(&node) != XFAPrintRelevance::printedOnly) {
            block.parts.push_back({&node, 0, 0, block.width, block.height});
            block.parts.front().buttons = std::move(buttons.parts);
        }
        // Buttons come through here as well and so count on their own besides their group.
        ++count_;
        return block;
    }

    Block sketch(XFANodeImpl& node)
    {
        // For a button, its group is opened like a subform, so that the other buttons become parts
        // of their own instead of one part that hides them.
        if (isLeafOfSketch(node) && !(isButton_ && node.getTag() == XFATag::exclGroup))
            return sketchLeaf(node);
        std::deque<Block> blocks;
        for (XFANodeImpl* const child : node.children())
            if (takesRoom(*child) && count_ < mostParts_)
                blocks.push_back(sketch(*child));
        return arrange(node, std::move(blocks));
    }

    static bool takesRoom(XFANodeImpl& node)
    {
        if (!isLeafOfSketch(node) && !isGroupOfSketch(node))
            return false;
        // Sets and areas are let through before presence is asked for. Of the others, something
        // invisible still takes its room, while any other presence but visible takes none.
        if (node.getTag() == XFATag::subformSet || node.getTag() == XFATag::area)
            return true;
        const auto presence = node.getEnum<XFAPresence>(XFATag::presence);
        return presence == XFAPresence::visible || presence == XFAPresence::invisible;
    }

    // The block with those that its author has put before and behind it, the nearest first.
    std::deque<Block> findNear(Block block)
    {
        constexpr int mostBlocks = 300; // on either side
        XFANodeImpl& node = *block.node;
        const bool isPlaced = getLayoutOf(*node.getParent()) == position;
        // With a field at 300 that is 12 high, a sibling is near if it starts above 362 and either
        // starts below 100 or reaches below it. Where children aren't placed by y, all tops are 0,
        // so that nearness doesn't depend on the distance and just the limits on the number hold.
        const double top = isPlaced ? getSide(node, XFATag::y) : 0, bottom = top + block.height;
        const auto isNear = [&](XFANodeImpl& other) {
            constexpr double above = 200, below = 50;
            if (!takesRoom(other) || isFurtherRow(node, other))
                return false;
            const double start = isPlaced ? getSide(other, XFATag::y) : 0;
            return start < bottom + below
                && (start > top - above || start + getSide(other, XFATag::h) > top - above);
        };
        std::deque<Block> blocks;
        // The block is moved from here on. Its height has been read before, and its node lives in
        // the form and not in the block.
        blocks.push_back(std::move(block));
        XFANodeImpl *before = &node, *behind = &node;
        // One step back and one forward in turn, so that the farthest are left out when the count
        // runs out. Adding at the front and at the back keeps the order of the form. A side that
        // has come to its end stays null and isn't tried again.
        for (int i = 0; i < mostBlocks && (before || behind) && count_ < mostParts_; ++i) {
            if (before && (before = before->getPreviousSibling()) && isNear(*before))
                blocks.push_front(sketch(*before));
            if (behind && (behind = behind->getNextSibling()) && isNear(*behind))
                blocks.push_back(sketch(*behind));
        }
        return blocks;
    }

    static Block arrange(XFANodeImpl& container, std::deque<Block> blocks)
    {
        // There are four ways to place blocks: at their own x and y, side by side in lines that
        // wrap, side by side in a row that doesn't, and one below the other. For rlTb and rlRow, x
        // still grows in the order of the children.
        const XFALayoutStrategy layout = getLayoutOf(container);
        const bool isInLines = hasLines(container);
        const double length = isInLines ? getLengthOfLines(container) : 0;
        const bool isRow = layout == row || layout == rlRow;
        const std::vector<double> columns
            = isRow ? getColumnWidths(container) : std::vector<double>();
        Block all{&container, {}};
        XFANodeImpl* const margin = container.peekElement(XFATag::margin);
        const double leftInset = margin ? getSide(*margin, XFATag::leftInset) : 0,
                     topInset = margin ? getSide(*margin, XFATag::topInset) : 0;
        double x = 0, y = 0, heightOfLine = 0;
        std::size_t column = 0;
        for (Block& block : blocks) {
            if (isRow) {
                // A cell takes as many columns as it spans, and the next begins behind them. With
                // columns of 50, 70 and 80, a first cell that spans two gets 120 and the second
                // gets 80. Cells beyond the last column get no width from the table.
                const std::size_t end
                    = std::min(column + GetColumnSpan(*block.node), columns.size());
                double width = 0;
                for (; column < end; ++column)
                    width += columns[column];
                if (width > 0)
                    setWidth(block, width);
            }
            constexpr double rounding = 1;
            // The first block of a line stays there even if it is too wide, since wrapping it
            // would just leave an empty line. With a length of 200, blocks of 120 and 81 still
            // share a line, thanks to the point allowed for rounding, but 120 and 82 don't.
            if (isInLines && x > 0 && x + block.width > length + rounding) {
                x = 0;
                // The next line starts below the tallest block of this one, and its own height is
                // counted from 0 again.
                y += std::exchange(heightOfLine, 0);
            }
            // This overwrites what the last round has added to x and y, so earlier siblings don't
            // push the block.
            if (layout == position) {
                x = getSide(*block.node, XFATag::x);
                y = getSide(*block.node, XFATag::y);
            }
            add(all, block, leftInset + x, topInset + y);
            all.width = std::max(all.width, leftInset + x + block.width);
            all.height = std::max(all.height, topInset + y + block.height);
            heightOfLine = std::max(heightOfLine, block.height);
            if (isInLines || isRow)
                x += block.width;
            else
                y += block.height;
        }
        // The stated size is a lower bound here: what is larger inside makes the container larger
        // and isn't cut.
        all.width = std::max(all.width, getSize(container, XFATag::w, XFATag::minW));
        all.height = std::max(all.height, getSize(container, XFATag::h, XFATag::minH));
        return all;
    }

    static void setWidth(Block& block, double width)
    {
        // The part of a leaf starts at 0, so its right side equals its width. The parts within a
        // subform keep their places, and just the block takes the width of the column.
        block.width = width;
        if (isLeafOfSketch(*block.node) && block.parts.size() == 1)
            block.parts.front().right = width;
    }

    static void add(Block& all, const Block& block, double x, double y)
    {
        const bool isInTable = IsXFATableRow(*all.node);
        const bool isLine = hasLines(*all.node);
        // A block joins the lines if it is a single part or flows in lines itself. A subform with
        // several parts one below the other doesn't, as its parts aren't read along the line.
        const bool isOfLines = isLine && (block.parts.size() == 1 || hasLines(*block.node));
        for (XFASketchedPart part : block.parts) {
            part.left += x;
            part.right += x;
            part.top += y;
            part.bottom += y;
            part.isInTable |= isInTable;
            // Blocks are added from the inside out, so the flow moves outwards one container at a
            // time, as long as each is in lines. Where the chain breaks, the part keeps the inner
            // container and later ones leave it alone.
            if (isOfLines && (!part.flow || part.flow == block.node)) {
                part.flow = all.node;
                part.beginsAnew |= block.parts.size() > 1 && part.node == block.parts.front().node
                    && part.node->getTag() == XFATag::draw;
            }
            all.parts.push_back(part);
        }
    }

    XFANodeImpl& own_;
    bool isButton_; // of a group, whose other buttons stand around it
    // The limit of 60 is for a sketch that grows from the field; sketchAround() raises it for a
    // page.
    std::size_t count_ = 0, mostParts_ = 60;
};

}

std::vector<XFASketchedPart> SketchAroundXFAField(XFANodeImpl& field)
{
    return Sketcher(field).sketchAround();
}

// Goes through the same search as the sketch does, so both agree on the page, but it counts leaves
// and sketches nothing.
XFANodeImpl* FindXFASketchOfPage(XFANodeImpl& field)
{
    return Sketcher(field).findPage();
}
