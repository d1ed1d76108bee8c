/*
 * Turns the places of an outline into moves, lines and curves that a device can fill or stroke.
 * The traces share one walk around the box, with y growing downwards: GetXFAArrival and
 * GetXFADeparture give its directions at a corner, MoveXFAPoint steps along them, and
 * quarterCircle bends from one into the other, so arcs need no case for each corner. TraceXFAFill
 * works out its corners from the box it is given, while the other two read places that must
 * already be in the outline.
 */
#include "forms/document/xfa_output/base/shapes/paths.h"

namespace {

// By which the control points of a quarter circle lie off its ends, in radii.
constexpr double quarterReach = 0.5523;

// This is the order of the walk, not that of the enumeration. Arcs run from the arriving end to
// the leaving one, so another order would join the wrong ends.
constexpr XFACornerPlace cornersInOrder[] = {XFACornerPlace::bottomLeft,
    XFACornerPlace::bottomRight, XFACornerPlace::topRight, XFACornerPlace::topLeft};

// A path has to begin with a move; deciding that here spares the loops a case for their first
// corner.
XFAPathPiece lineTo(const XFAPath& path, const xqMeasurePoint& end)
{
    return {path.empty() ? XFAPathPiece::Kind::move : XFAPathPiece::Kind::line, end};
}

XFAPathPiece quarterCircle(const xqMeasurePoint& start, const xqMeasurePoint& end,
    const xqMeasurement& radius, XFAWalkDirection first, XFAWalkDirection last)
{
    // From 0,40 to 10,50 with a radius of 10 the reach is 5.523: first downwards and last to the
    // right give control points at 0,45.523 and 4.477,50.
    const xqMeasurement reach = ScaleMeasurement(radius, quarterReach);
    return {XFAPathPiece::Kind::curve, end, MoveXFAPoint(start, first, reach),
        MoveXFAPoint(end, last, -reach)};
}

XFAPathPiece arcOf(const XFAOutlineCorner& corner, XFACornerPlace place)
{
    const auto [in, out] = std::pair(GetXFAArrival(place), GetXFADeparture(place));
    // An inverted corner has the same ends but bends the other way, so it sets out in the leaving
    // direction and comes in along the arriving one.
    return quarterCircle(corner.pieces[0].to, corner.pieces[1].from, corner.arcRadius,
        corner.isInverted ? out : in, corner.isInverted ? in : out);
}

}

XFAWalkDirection GetXFAArrival(XFACornerPlace place)
{
    constexpr XFAWalkDirection arrivals[] = {{-1, 0}, {0, -1}, {1, 0}, {0, 1}};
    return arrivals[static_cast<std::size_t>(place)];
}

XFAWalkDirection GetXFADeparture(XFACornerPlace place)
{
    // Corners are numbered clockwise and the walk runs the other way, so the next one is three
    // further, modulo 4. From bottomLeft, which is 3, it is (3 + 3) % 4 = 2, bottomRight, and one
    // arrives there by {1, 0}.
    return GetXFAArrival(static_cast<XFACornerPlace>((static_cast<int>(place) + 3) % 4));
}

xqMeasurePoint MoveXFAPoint(
    const xqMeasurePoint& point, XFAWalkDirection by, const xqMeasurement& distance)
{
    return {point.x + distance * by.x, point.y + distance * by.y};
}

XFAPath TraceXFAFill(
    const XFAOutline& outline, const xqMeasurePoint& topLeft, const xqMeasurePoint& bottomRight)
{
    XFAPath path;
    for (const XFACornerPlace place : cornersInOrder) {
        const XFAOutlineCorner& corner = outline.at(place);
        const xqMeasurement& radius = corner.radius;
        const auto [in, out] = std::pair(GetXFAArrival(place), GetXFADeparture(place));
        const bool isLeft = place == XFACornerPlace::topLeft || place == XFACornerPlace::bottomLeft;
        const bool isTop = place == XFACornerPlace::topLeft || place == XFACornerPlace::topRight;
        const xqMeasurePoint point{
            isLeft ? topLeft.x : bottomRight.x, isTop ? topLeft.y : bottomRight.y};
        // For a radius of 0 this is the corner of the box itself, and the only point that it
        // needs.
        const xqMeasurePoint start = MoveXFAPoint(point, in, -radius);
        path.push_back(lineTo(path, start));
        if (radius.getValue() == 0)
            continue;
        const xqMeasurePoint end = MoveXFAPoint(point, out, radius);
        if (corner.join == XFAJoin::square) {
            // With a radius of 10 at the bottom left corner 0,50 the path goes 0,40, then 0,50,
            // then 10,50; inverted, the middle point is 10,40 and a square is cut out.
            path.push_back(
                lineTo(path, corner.isInverted ? MoveXFAPoint(start, out, radius) : point));
            path.push_back(lineTo(path, end));
        } else {
            path.push_back(quarterCircle(
                start, end, radius, corner.isInverted ? out : in, corner.isInverted ? in : out));
        }
    }
    return path;
}

XFAPath TraceXFARoundFrame(const XFAOutline& outline)
{
    XFAPath path;
    for (const XFACornerPlace place : cornersInOrder) {
        const XFAOutlineCorner& corner = outline.at(place);
        if (corner.radius.getValue() != 0) {
            path.push_back(lineTo(path, corner.pieces[0].to));
            path.push_back(arcOf(corner, place));
            continue;
        }
        // Its edges cross there: they reach further, for lines that end at them.
        const bool isLeft = place == XFACornerPlace::topLeft || place == XFACornerPlace::bottomLeft;
        const bool isTop = place == XFACornerPlace::topLeft || place == XFACornerPlace::topRight;
        path.push_back(lineTo(path,
            {outline.at(isLeft ? XFASide::left : XFASide::right).start.x,
                outline.at(isTop ? XFASide::top : XFASide::bottom).start.y}));
    }
    return path;
}

XFAPath TraceXFACorner(const XFAOutline& outline, XFACornerPlace place)
{
    using Kind = XFAPathPiece::Kind;
    const XFAOutlineCorner& corner = outline.at(place);
    const auto& [first, second] = corner.pieces;
    XFAPath path{{Kind::move, first.from}};
    if (corner.join == XFAJoin::square) {
        path.push_back({Kind::line, first.to});
        // The two lines needn't touch at their ends: with a thickness of 2 and an even hand the
        // first ends at 0,51 and the second begins at -1,50, so each is a stroke of its own.
        path.push_back({Kind::move, second.from});
        path.push_back({Kind::line, second.to});
        return path;
    }
    // Short pieces along the edges, where it has them, and the arc between.
    if (first.from != first.to)
        path.push_back({Kind::line, first.to});
    path.push_back(arcOf(corner, place));
    if (second.from != second.to)
        path.push_back({Kind::line, second.to});
    return path;
}
