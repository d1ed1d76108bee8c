#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/xfa/template/properties/color.h"

#include <array>
#include <optional>
#include <vector>

// What a device reads of the shape that it is to draw. Places are on the page.

// The look of a line.
struct XFAEdge {
    XFAPresence presence = XFAPresence::visible;
    xqMeasurement thickness{MeasureUnit::point, 0};
    std::optional<XFARGB> colour; // none when nobody states one
    XFAStroke stroke = XFAStroke::solid;
    XFACap cap = XFACap::butt;

    bool isVisible() const { return presence == XFAPresence::visible; }
    // A colour that is missing equals none.
    bool looksLike(const XFAEdge& other) const;
};
// The look of an `edge` element; for null, the grammar's.
XFAEdge ReadXFAEdge(XFANodeImpl* edge);

struct XFALineShape {
    XFAEdge edge;
    xqMeasurePoint from, to;
    bool isRising = false;
};

// A part of an ellipse, in degrees, counter-clockwise from three o'clock.
struct XFAArcShape {
    XFAEdge edge;
    xqMeasurePoint origin; // top left
    xqMeasurement width, height;
    xqMeasurePoint centre, end;
    xqMeasurement radiusX, radiusY; // moved by the hand
    xqMeasurement plainRadiusX, plainRadiusY;
    double startAngle = 0, sweepAngle = 360, endAngle = 0;

    const xqMeasurement& getRadius() const { return radiusX < radiusY ? radiusY : radiusX; }
    // By which a circle of that radius becomes the ellipse.
    double getScaleX() const;
    double getScaleY() const;
};

// A fill: its kind is one of solid, linear, radial, pattern and stipple.
struct XFAFillShape {
    XFANode node; // `fill`, or a detached one
    XFANode kind; // may be null: solid
    XFARGB colour{255, 255, 255};
};

// Nothing for an object without one, and for one that isn't visible.
std::optional<XFAFillShape> ReadXFAFill(XFANodeImpl& owner);

// A `border` or `rectangle` as it is stated. Highlights change it before it is drawn.
struct XFABorderLook {
    struct Corner {
        XFAPresence presence = XFAPresence::visible;
        xqMeasurement radius{MeasureUnit::point, 0}, thickness{MeasureUnit::point, 0};
        std::optional<XFARGB> colour;
        XFAStroke stroke = XFAStroke::solid;
        XFAJoin join = XFAJoin::square;
        bool isInverted = false;
    };
    std::vector<XFAEdge> edges; // up to four; those that are missing are like their opposites
    std::vector<Corner> corners; // likewise
    std::optional<XFAFillShape> fill; // none, too, for one that isn't visible
    XFAHand hand = XFAHand::even;
    bool isOpenAtBreaks = false; // a `border` alone can be
    bool statesFill = false; // whether it is visible or not

    // All visible edges, and the corners between them, share one that is lowered, raised, etched or
    // embossed.
    bool hasUniformBevelStroke() const;
    // Four like edges and no round corner: as much as a PDF field can say of its border.
    bool isPlainFrame() const;
};
XFABorderLook ReadXFABorderLook(XFANodeImpl& node);

enum class XFASide { top, right, bottom, left };
enum class XFACornerPlace { topLeft, topRight, bottomRight, bottomLeft };

struct XFAOutlineEdge : XFAEdge {
    xqMeasurePoint start, end; // left to right, or downwards
};

// Nothing but its look for a radius of 0.
struct XFAOutlineCorner : XFABorderLook::Corner {
    // In the direction of one walk: down the left side, along the bottom, up the right side.
    struct Piece {
        xqMeasurePoint from, to;
    };
    std::array<Piece, 2> pieces; // of a round corner, where the arc begins and ends
    xqMeasurePoint centre; // of a round one
    xqMeasurement arcRadius; // moved by the hand
};

struct XFAOutline {
    std::array<XFAOutlineEdge, 4> edges; // by XFASide
    std::array<XFAOutlineCorner, 4> corners; // by XFACornerPlace

    // Four like edges, and no corners or four that go on like them: `plain` is along its middle.
    bool isSimple = false;
    struct {
        xqMeasurePoint origin;
        xqMeasurement width, height; // negative where the line is thicker than the box
    } plain;
    bool hasSquareFill = false; // no round and no inverted corner
    bool hasRoundFill = false; // no square and no inverted one
    bool hasUniformStroke = false;

    XFAOutlineEdge& at(XFASide side) { return edges[static_cast<std::size_t>(side)]; }
    const XFAOutlineEdge& at(XFASide side) const { return edges[static_cast<std::size_t>(side)]; }
    XFAOutlineCorner& at(XFACornerPlace place) { return corners[static_cast<std::size_t>(place)]; }
    const XFAOutlineCorner& at(XFACornerPlace place) const
    {
        return corners[static_cast<std::size_t>(place)];
    }
};
