/*
 * Works out how large controls want to be and where they go. Sizes come from below: size() takes
 * the sides that were asked for and the rest from naturalSize(), for which a Box adds up its
 * children in a grid. Places go downwards: Box::place() builds that grid anew, cuts its rectangle
 * into cells and places the children, which may be boxes themselves. No grid is kept between the
 * two, so a changed label or a hidden child counts at the next placing.
 */
#include "pellumo/graphics/ui_font.h"
#include "pellumo/ui/controls/control.h"

#include <algorithm>
#include <numeric>

// Items have no coordinates of their own: rows and columns place them.

namespace pellumo::ui {
namespace {

constexpr std::int32_t dialogFontSize = -13;
constexpr std::int32_t widestText = 420; // without a width of its own

struct KindSize {
    std::string_view kind;
    DevicePoint size; // at least
    std::int32_t besideLabel = -1; // what a kind that fits its label needs more
};
constexpr KindSize kindSizes[] = {{"button", {80, 24}, 24}, {"tab", {60, 24}, 24},
    {"check", {20, 20}, 22}, {"radio", {20, 20}, 22}, {"edit", {200, 22}}, {"number", {72, 22}},
    {"popup", {180, 24}}, {"combo", {180, 24}}, {"list", {260, 140}}, {"table", {360, 160}},
    {"tree", {220, 400}}, {"colour", {36, 24}}, {"slider", {160, 20}}, {"progress", {260, 16}},
    {"picture", {32, 32}}};

struct Span {
    std::int32_t start;
    std::int32_t end;
};

// Where a length lies within the room. From 10, with a room of 100 and a length of 40, center
// gives 40 to 80, end 70 to 110 and fill 10 to 110.
Span aligned(Align align, std::int32_t start, std::int32_t room, std::int32_t length)
{
    if (align == Align::fill)
        return {start, start + room};
    start += align == Align::start ? 0 : (room - length) / (align == Align::center ? 2 : 1);
    return {start, start + length};
}

std::int32_t total(const std::vector<std::int32_t>& lengths, std::int32_t spacing)
{
    // Widths of 50, 60 and 70 with a spacing of 8 make 16 + 180 = 196. Without the test for empty,
    // the count less one would wrap around.
    return lengths.empty() ? 0
                           : std::accumulate(lengths.begin(), lengths.end(),
                               spacing * static_cast<std::int32_t>(lengths.size() - 1));
}

}

// Fills lines word by word. A wrapWidth of 0 breaks at line feeds alone; a word wider than it gets
// a line to itself and widens the result.
DevicePoint Control::measure(std::u16string_view text, std::int32_t wrapWidth) const
{
    const UIFont used = font ? font : graphics::findUIFont(dialogFontSize, 0);
    const graphics::TextSize blank = graphics::measure(used, u" ");
    DevicePoint size{0, blank.height};
    std::int32_t line = 0;
    // The end itself is a valid start, so an empty text is one line high and a line feed at the
    // end adds a line.
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find_first_of(u" \n", start), text.size());
        const std::int32_t word = graphics::measure(used, text.substr(start, end - start)).width;
        const bool startsLine = start == 0 || text[start - 1] == '\n';
        // With a width of 100 and a blank of 4, words of 60 and 40 need 104, so the second starts
        // a new line.
        if (start > 0 && (startsLine || (wrapWidth > 0 && line + blank.width + word > wrapWidth))) {
            size.y += blank.height;
            line = word;
        } else {
            line += startsLine ? word : blank.width + word;
        }
        size.x = std::max(size.x, line);
        start = end + 1;
    }
    return size;
}

DevicePoint Control::naturalSize() const
{
    // A wanted width becomes the wrapping width, so the height follows from it.
    if (kind == "static_text")
        return measure(label, wantedSize.x ? wantedSize.x : widestText);
    const auto known = std::ranges::find(kindSizes, kind, &KindSize::kind);
    if (known == std::end(kindSizes))
        return {};
    if (known->besideLabel < 0)
        return known->size;
    // A button whose label is 100 wide gets 124; with one of 30 it stays at 80.
    return {std::max(known->size.x, measure(label, 0).x + known->besideLabel), known->size.y};
}

DevicePoint Control::size() const
{
    if (wantedSize.x && wantedSize.y)
        return wantedSize;
    const DevicePoint natural = naturalSize();
    return {wantedSize.x ? wantedSize.x : natural.x, wantedSize.y ? wantedSize.y : natural.y};
}

struct Box::Grid {
    // The pointers hold the children while they are measured and placed.
    std::vector<std::pair<std::shared_ptr<Control>, DevicePoint>> cells;
    std::vector<std::int32_t> widths;
    std::vector<std::int32_t> heights;
};

Box::Grid Box::grid() const
{
    Grid grid;
    // Walks a copy, so a change to the children can't upset the loop. Those that are hidden,
    // pinned or going take no cell, and later ones move up.
    for (const auto& child : std::vector{children})
        if (child->visible && !child->pinned && !child->going)
            grid.cells.emplace_back(child, child->size());
    // Fewer children than columns leave no empty columns, nor spacing for them. Five children in
    // two columns make two widths and three heights, and the fifth stands in column 0 of the third
    // row.
    grid.widths.resize(columns ? std::min(columns, grid.cells.size()) : grid.cells.size());
    for (std::size_t i = 0; i < grid.cells.size(); ++i) {
        const std::size_t column = i % grid.widths.size();
        if (column == 0)
            grid.heights.push_back(0);
        grid.widths[column] = std::max(grid.widths[column], grid.cells[i].second.x);
        grid.heights.back() = std::max(grid.heights.back(), grid.cells[i].second.y);
    }
    return grid;
}

DevicePoint Box::naturalSize() const
{
    const Grid cells = grid();
    // The margins are four thicknesses, not the corners of a rectangle.
    return {margins.left + total(cells.widths, spacing.x) + margins.right,
        margins.top + total(cells.heights, spacing.y) + margins.bottom};
}

void Box::place(const DeviceRect& rect)
{
    frame = rect;
    auto [cells, widths, heights] = grid();
    // A single column or row has all the room that there is.
    if (widths.size() == 1)
        widths[0] = std::max(widths[0], rect.right - rect.left - margins.left - margins.right);
    // Stretches but never shrinks: content larger than the rectangle runs over its edge.
    if (heights.size() == 1)
        heights[0] = std::max(heights[0], rect.bottom - rect.top - margins.top - margins.bottom);

    DevicePoint corner{rect.left + margins.left, rect.top + margins.top};
    for (std::size_t i = 0; i < cells.size(); ++i) {
        const auto& [child, size] = cells[i];
        const std::int32_t width = widths[i % widths.size()];
        const std::int32_t height = heights[i / widths.size()];
        // Align::start counts as having no wish, so a child can't ask for it against another
        // default of its box.
        const auto wish = [](Align own, Align all) { return own == Align::start ? all : own; };
        const Span x = aligned(wish(child->horizontal, childHorizontal), corner.x, width, size.x);
        const Span y = aligned(wish(child->vertical, childVertical), corner.y, height, size.y);
        child->place({x.start, y.start, x.end, y.end});
        corner.x += width + spacing.x;
        // Behind the last column the corner returns to the left margin and goes down by the height
        // of the finished row.
        if ((i + 1) % widths.size() == 0)
            corner = {rect.left + margins.left, corner.y + height + spacing.y};
    }
}

}
