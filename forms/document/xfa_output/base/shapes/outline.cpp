/*
 * Turns template nodes into records of how edges, corners and fills look, and answers questions
 * about those records. ReadXFABorderLook gathers a whole border with the help of the smaller
 * readers, so that later steps can change and compare edges and corners without going back to the
 * nodes. Places on the page play no part here.
 */
#include "forms/document/xfa_output/base/shapes/outline.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>

namespace {

constexpr std::size_t sideCount = 4;

XFARGB colourOf(XFANodeImpl& element, XFARGB missing)
{
    auto* colour = castObject<XFAColorImpl>(element.peekElement(XFATag::color));
    return colour ? colour->getRGB() : missing;
}

}

// Asking for a colour makes an edge without one differ even from itself, so four edges that have
// none don't pass for like ones.
bool XFAEdge::looksLike(const XFAEdge& other) const
{
    return presence == other.presence && thickness == other.thickness && colour
        && colour == other.colour && stroke == other.stroke && cap == other.cap;
}

XFAEdge ReadXFAEdge(XFANodeImpl* edge)
{
    if (!edge)
        return {.thickness = {MeasureUnit::point, 500},
            .colour = XFARGB(),
            .cap = XFACap::square}; // as the grammar has it
    return {.presence = edge->getEnum<XFAPresence>(XFATag::presence),
        .thickness = edge->getMeasurement(XFATag::thickness),
        .colour = colourOf(*edge, {}),
        .stroke = edge->getEnum<XFAStroke>(XFATag::stroke),
        .cap = edge->getEnum<XFACap>(XFATag::cap)};
}

std::optional<XFAFillShape> ReadXFAFill(XFANodeImpl& owner)
{
    XFANodeImpl* fill = owner.peekElement(XFATag::fill);
    if (!fill || fill->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
        return std::nullopt;
    // A visible fill without a colour is white, whereas edges and corners fall back to a default
    // XFARGB.
    return XFAFillShape{fill, fill->peekOneOfChild(), colourOf(*fill, {255, 255, 255})};
}

XFABorderLook ReadXFABorderLook(XFANodeImpl& node)
{
    XFABorderLook look{.fill = ReadXFAFill(node), .hand = node.getEnum<XFAHand>(XFATag::hand)};
    look.isOpenAtBreaks = node.getTag() == XFATag::border
        && node.getEnum<XFAOpenOrClose>(XFATag::break_) == XFAOpenOrClose::open;
    look.statesFill = node.peekElement(XFATag::fill);
    // Ends at the first index without an edge, so the length of the list tells how many are
    // stated; whoever draws has to make up the rest.
    for (std::size_t i = 0; i < sideCount; ++i) {
        XFANodeImpl* edge = node.peekElement(XFATag::edge, i);
        if (!edge)
            break;
        look.edges.push_back(ReadXFAEdge(edge));
    }
    for (std::size_t i = 0; i < sideCount; ++i) {
        XFANodeImpl* corner = node.peekElement(XFATag::corner, i);
        if (!corner)
            break;
        look.corners.push_back({.presence = corner->getEnum<XFAPresence>(XFATag::presence),
            .radius = corner->getMeasurement(XFATag::radius),
            .thickness = corner->getMeasurement(XFATag::thickness),
            .colour = colourOf(*corner, {}),
            .stroke = corner->getEnum<XFAStroke>(XFATag::stroke),
            .join = corner->getEnum<XFAJoin>(XFATag::join),
            .isInverted = corner->getFlag(XFATag::inverted)});
    }
    return look;
}

bool XFABorderLook::hasUniformBevelStroke() const
{
    std::optional<XFAStroke> shared;
    const auto differs = [&](XFAStroke stroke) {
        // The exchange stores this stroke and hands back the one before. The first has none before
        // it and is compared with itself; in raised, raised, lowered the third meets raised and
        // differs.
        return std::exchange(shared, stroke).value_or(stroke) != stroke;
    };
    for (const XFAEdge& edge : edges)
        if (edge.isVisible() && differs(edge.stroke))
            return false;
    for (const Corner& corner : corners)
        if (corner.presence == XFAPresence::visible && corner.radius.getValue() != 0
            && differs(corner.stroke))
            return false;
    // With nothing visible `shared` is still empty, and that is no bevel.
    return shared && IsBevelled(*shared);
}

bool XFABorderLook::isPlainFrame() const
{
    // An empty list passes, and front() is then not called, as it stands inside the predicate.
    return std::ranges::all_of(
               edges, [&](const XFAEdge& edge) { return edge.looksLike(edges.front()); })
        && std::ranges::all_of(
            corners, [](const Corner& corner) { return corner.radius.getValue() == 0; });
}

double XFAArcShape::getScaleX() const
{
    // The shorter radius is scaled and the longer keeps 1: radii of 10 and 20 give 0.5 here and 1
    // for y. The plain radii count, so the hand doesn't change the proportions.
    return plainRadiusX < plainRadiusY ? MeasurementRatio(plainRadiusX, plainRadiusY) : 1;
}

double XFAArcShape::getScaleY() const
{
    return plainRadiusY < plainRadiusX ? MeasurementRatio(plainRadiusY, plainRadiusX) : 1;
}
