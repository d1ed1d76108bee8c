#pragma once

#include <vector>

struct BezierSegment {
    struct Point {
        double x, y; // downwards
    };
    Point start, control1, control2, end;
};

// A part of a circle, counter-clockwise, in segments of a quarter at most.
std::vector<BezierSegment> ArcToBezierSegments(
    double x, double y, double radius, double startDegrees, double endDegrees);
// In radians.
BezierSegment ArcSegmentToBezier(
    double x, double y, double radius, double middleAngle, double halfAngle);
