#pragma once

#include "forms/document/xfa_output/base/shapes/outline.h"

// A piece of a path on the page. It begins where the one before it ends.
struct XFAPathPiece {
    enum class Kind { move, line, curve };
    Kind kind = Kind::move;
    xqMeasurePoint end;
    xqMeasurePoint control1, control2; // of a curve
};
using XFAPath = std::vector<XFAPathPiece>;

// Around a box and through its corners, to be closed and filled.
XFAPath TraceXFAFill(
    const XFAOutline& outline, const xqMeasurePoint& topLeft, const xqMeasurePoint& bottomRight);
// Along the middle of the line, to be closed. All corners that there are must be round ones.
XFAPath TraceXFARoundFrame(const XFAOutline& outline);
// A corner that is drawn for itself.
XFAPath TraceXFACorner(const XFAOutline& outline, XFACornerPlace place);

// The walk around a box: down its left side, along the bottom, up the right side and back along the
// top. One arrives at each corner in one direction, and leaves it in the next.
struct XFAWalkDirection {
    int x, y;
};
XFAWalkDirection GetXFAArrival(XFACornerPlace place);
XFAWalkDirection GetXFADeparture(XFACornerPlace place);
xqMeasurePoint MoveXFAPoint(
    const xqMeasurePoint& point, XFAWalkDirection by, const xqMeasurement& distance);
