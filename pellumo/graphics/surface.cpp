/*
 * Keeps draw calls in the order of painting, each with the pieces of it that nothing opaque covers
 * yet. draw clips a call, then lets it cut away what it hides or cancel an earlier inversion; cut,
 * copy and asImage take parts of the list elsewhere. Lines that are drawn again are only noted at
 * first, by their index in calls_, and the ones they cover are removed later. So whatever removes
 * calls must run removeSameLines first, or those indexes would point at other calls.
 */
#include "pellumo/graphics/surface.h"

#include <iterator>
#include <unordered_map>

namespace pellumo::graphics {
namespace {

DeviceRect inkOf(const DrawCall& call)
{
    // An edge whose offset points outwards grows by one whole unit.
    if (call.kind == DrawKind::appearance)
        return {call.rect.left - (call.offsets.left < 0), call.rect.top - (call.offsets.top < 0),
            call.rect.right + (call.offsets.right > 0),
            call.rect.bottom + (call.offsets.bottom > 0)};
    if (call.kind != DrawKind::line && call.kind != DrawKind::handles)
        return call.rect;
    const std::int32_t margin
        = call.kind == DrawKind::line ? std::max(call.width, 1) : handleRadius;
    // A line runs between two corners of rect in any direction, so right may be less than left.
    const auto [left, right] = std::minmax(call.rect.left, call.rect.right);
    const auto [top, bottom] = std::minmax(call.rect.top, call.rect.bottom);
    return {left - margin, top - margin, right + margin, bottom + margin};
}

bool isOpaque(const DrawCall& call)
{
    // A layer at full opacity hides all that is under it, even where the layer itself has drawn
    // nothing.
    return call.kind == DrawKind::page || call.kind == DrawKind::fill
        || (call.layer && call.opacity >= fixedOne);
}

bool isLine(const DrawCall& call)
{
    return call.kind == DrawKind::line || call.kind == DrawKind::frame;
}

// Equal edges give equal places, but different lines may share one by chance, and colour and width
// don't count. It only narrows the search; isCoveredBy decides.
std::size_t placeOf(const DrawCall& line)
{
    std::size_t place = 0;
    for (const std::int32_t edge :
        {line.rect.left, line.rect.top, line.rect.right, line.rect.bottom})
        place = place * 0x9E3779B97F4A7C15 + static_cast<std::uint32_t>(edge);
    return place;
}

bool isSeenIn(const DrawCall& call, const DeviceRect& rect)
{
    return std::ranges::any_of(
        call.visible, [&](const DeviceRect& piece) { return meet(piece, rect); });
}

// Whether it is the same line once more.
bool isCoveredBy(const DrawCall& line, const DrawCall& again, const DeviceRect& area)
{
    return line.kind == again.kind && line.rect == again.rect && line.color == again.color
        && line.width == again.width && line.dashes == again.dashes
        && std::ranges::all_of(
            line.visible, [&](const DeviceRect& piece) { return contains(area, piece); });
}

void addUnlessEmpty(std::vector<DeviceRect>& pieces, const DeviceRect& piece)
{
    if (!isEmpty(piece))
        pieces.push_back(piece);
}

// Splits each piece into up to four that don't overlap: strips of full width above and below the
// hole, and what is left and right of it. {0, 0, 10, 10} without {4, 4, 6, 6} gives {0, 0, 10, 4},
// {0, 4, 4, 6}, {6, 4, 10, 6} and {0, 6, 10, 10}.
std::vector<DeviceRect> without(const std::vector<DeviceRect>& pieces, const DeviceRect& rect)
{
    std::vector<DeviceRect> rest;
    for (const DeviceRect& piece : pieces) {
        const DeviceRect hole = intersection(piece, rect);
        if (isEmpty(hole)) {
            rest.push_back(piece);
            continue;
        }
        addUnlessEmpty(rest, {piece.left, piece.top, piece.right, hole.top});
        addUnlessEmpty(rest, {piece.left, hole.top, hole.left, hole.bottom});
        addUnlessEmpty(rest, {hole.right, hole.top, piece.right, hole.bottom});
        addUnlessEmpty(rest, {piece.left, hole.bottom, piece.right, piece.bottom});
    }
    return rest;
}

}

void Surface::draw(DrawCall call, const DeviceRect& clip)
{
    const DeviceRect area = intersection(inkOf(call), intersection(clip, bounds_));
    addUnlessEmpty(call.visible, area);
    // Has to come before the push: the call must not erase itself, and noteSameLine takes
    // calls_.size() for the index that the line will get.
    if (isOpaque(call))
        erase(area);
    else if (isLine(call))
        noteSameLine(call, area);
    if (call.kind != DrawKind::invert || isEmpty(area) || !cancelsInversion(call))
        calls_.push_back(std::move(call));
}

// The marks of a text are thousands of short lines, nearly all of them new. The others wait for a
// search for all of them: a page may have thousands of fields in one place.
void Surface::noteSameLine(const DrawCall& call, const DeviceRect& area)
{
    constexpr std::size_t few = 1000;
    // A search goes through all calls, so it waits for a number of repeats that grows with them:
    // more than 3000 for 4000 calls. It must come before the index is noted, as it shortens
    // calls_.
    if (sameLines_.size() > few + calls_.size() / 2)
        removeSameLines();
    if (!linePlaces_.insert(placeOf(call)).second)
        sameLines_.push_back({calls_.size(), area});
    // Places of lines that are gone pile up here. The new set gets this line's place by hand,
    // because the line isn't in calls_ yet.
    if (linePlaces_.size() > few + 2 * calls_.size()) {
        linePlaces_ = {placeOf(call)};
        noteLines(calls_);
    }
}

// Const, as the surface shows the same afterwards, though calls_ and sameLines_ change.
void Surface::removeSameLines() const
{
    if (sameLines_.empty())
        return;
    std::unordered_map<std::size_t, std::vector<LineAgain>> again;
    for (const LineAgain& each : sameLines_)
        again[placeOf(calls_[each.index])].push_back(each);
    std::vector<bool> isGone(calls_.size());
    // Looks at the repeats behind i, the latest first. A repeat may cover this line and be gone
    // itself: its pieces then lie in the area of a later one, which so covers this line as well.
    for (std::size_t i = 0; i < calls_.size(); ++i)
        if (const auto found = isLine(calls_[i]) ? again.find(placeOf(calls_[i])) : again.end();
            found != again.end())
            for (auto each = found->second.rbegin();
                 !isGone[i] && each != found->second.rend() && each->index > i; ++each)
                isGone[i] = isCoveredBy(calls_[i], calls_[each->index], each->area);
    std::size_t index = 0;
    std::erase_if(calls_, [&](const DrawCall&) { return isGone[index++]; });
    sameLines_.clear();
}

void Surface::noteLines(const DrawList& calls)
{
    for (const DrawCall& call : calls)
        if (isLine(call))
            linePlaces_.insert(placeOf(call));
}

// The order of inversions doesn't matter, but that of anything else between them does.
bool Surface::cancelsInversion(const DrawCall& call)
{
    removeSameLines();
    // Walks back past other inversions and past calls that don't show in the rect. An inversion
    // with the very same pieces is removed and draw leaves out the new one, since two of them undo
    // each other.
    for (auto earlier = calls_.rbegin(); earlier != calls_.rend(); ++earlier) {
        if (earlier->kind != DrawKind::invert) {
            if (isSeenIn(*earlier, call.rect))
                break;
        } else if (earlier->visible == call.visible) {
            // The base of a reverse iterator is one behind its element, so that of the next one is
            // the element itself.
            calls_.erase(std::next(earlier).base());
            return true;
        }
    }
    return false;
}

void Surface::erase(const DeviceRect& rect)
{
    removeSameLines();
    for (DrawCall& call : calls_)
        if (isSeenIn(call, rect))
            call.visible = without(call.visible, rect);
    // Also drops calls that were clipped away entirely when they were drawn.
    std::erase_if(calls_, [](const DrawCall& call) { return call.visible.empty(); });
}

void Surface::forgetOutside(const DeviceRect& rect)
{
    removeSameLines();
    // Calls that reach into the rect keep their pieces outside it, too.
    std::erase_if(calls_, [&](const DrawCall& call) { return !isSeenIn(call, rect); });
}

DrawList Surface::cut(const DeviceRect& part, std::int32_t dx, std::int32_t dy) const
{
    DrawList copies;
    for (const DrawCall& call : calls()) {
        if (!isSeenIn(call, part))
            continue;
        DrawCall& copy = copies.emplace_back(call);
        // The rect moves as a whole and only visible is cut, so what is drawn keeps its size and
        // shape.
        copy.rect = moved(call.rect, dx, dy);
        copy.visible.clear();
        for (const DeviceRect& piece : call.visible)
            addUnlessEmpty(copy.visible, moved(intersection(piece, part), dx, dy));
    }
    return copies;
}

void Surface::copy(
    const Surface& source, const DeviceRect& part, const DeviceRect& target, const DeviceRect& clip)
{
    const std::int32_t dx = target.left - part.left, dy = target.top - part.top;
    // In places of this surface: what the source has of the part, moved, then cut to target, clip
    // and bounds. For a part {0, 0, 50, 50} and a target {100, 0, 150, 50}, dx is 100.
    const DeviceRect area = intersection(moved(intersection(part, source.bounds_), dx, dy),
        intersection(target, intersection(clip, bounds_)));
    // Cut before the area is erased, because source may be this very surface.
    DrawList copies = source.cut(moved(area, -dx, -dy), dx, dy);
    erase(area);
    // Without this, a line drawn later wouldn't be noticed as a repeat of one of the copies.
    noteLines(copies);
    std::ranges::move(copies, std::back_inserter(calls_));
}

DrawCall Surface::asImage(const DeviceRect& part, const DeviceRect& target, Fixed opacity) const
{
    // The layer counts from the corner of part. It is a copy, so later drawing on this surface
    // doesn't change the image.
    return {.kind = DrawKind::image,
        .rect = target,
        .layer = std::make_shared<DrawList>(cut(part, -part.left, -part.top)),
        .opacity = opacity};
}

}
