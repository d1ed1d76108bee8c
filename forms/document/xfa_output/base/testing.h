/*
 * Turns the calls of a rendering pass into plain text, so that a whole drawing can be compared as
 * one string. The overrides for pages, subforms, fields, draws and hyperlinks run DeviceDriver's
 * own step first and then write; those for shapes and images only write. Lines pass through
 * tell(), which appends them to told_ in the order of the calls, until take() hands the text over.
 */
#pragma once

#include "forms/document/xfa_output/base/device_driver.h"

#include <sstream>

// A device that writes down what it is told, a line each. Lengths are in points.
class WritingDriver : public DeviceDriver {
public:
    explicit WritingDriver(const RenderOptions& options = {}, XFAAppModelImpl* appModel = nullptr,
        XFALogMessenger messenger = {})
        : DeviceDriver(options, appModel, std::move(messenger), {})
    {
    }

    // Leaves told_ empty, so that each call gives only what was written since the one before.
    std::string take() { return std::exchange(told_, {}); }

    bool writesObjects = true; // where fields, draws and containers begin
    // Answers two questions at once: when it is true, polygons can be filled and lines have no
    // bevels of their own; when false, it is the other way round.
    bool fillsPolygons = false;

    bool drawHyperlink(const XFATextRun& run, bool isUntransformed) override
    {
        DeviceDriver::drawHyperlink(run, isUntransformed);
        const xqMeasurePoint& at = getTextPlace().origin;
        // A run with glyphs is shown by the text that textHook() stored last, one without glyphs
        // by its own. A rotation of 0 adds nothing to the line.
        tell("text ", show(at), " '", run.glyphs.empty() ? run.text.view() : source_.view(), "'",
            getRotation() ? " turned " + std::to_string(getRotation()) : "");
        return true;
    }
    void textHook(std::u32string_view text) override { source_ = xqString(text); }
    bool drawImage() override { return tell("image ", show(getBox())); }

protected:
    void beginPage(const XFARenderedPage& page) override
    {
        DeviceDriver::beginPage(page);
        tell("page ", page.number, " of ", page.count);
    }
    void beginSubform(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override
    {
        DeviceDriver::beginSubform(node, origin);
        tellObject("subform", node, origin);
    }
    void beginField(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override
    {
        DeviceDriver::beginField(node, origin);
        tellObject("field", node, origin);
    }
    void beginDraw(XFALayoutNodeImpl& node, const xqMeasurePoint& origin) override
    {
        DeviceDriver::beginDraw(node, origin);
        tellObject("draw", node, origin);
    }
    bool strokeLine(const XFALineShape& line) override
    {
        return tell("line ", show(line.from), " to ", show(line.to), show(line.edge));
    }
    bool fillArc(const XFAArcShape& arc, const XFAFillShape& fill) override
    {
        return tell("disc ", show(arc.centre), ' ', show(arc.radiusX), ' ', show(arc.radiusY),
            show(fill.colour));
    }
    bool strokeArc(const XFAArcShape& arc) override
    {
        // An invisible edge leaves no line, but counts as drawn all the same.
        if (!arc.edge.isVisible())
            return true;
        return tell("arc ", show(arc.centre), ' ', show(arc.radiusX), ' ', show(arc.radiusY),
            " from ", arc.startAngle, " by ", arc.sweepAngle, show(arc.edge));
    }
    bool fillPolygon(std::span<const xqMeasurePoint> points, const XFAEdge& edge) override
    {
        std::string text;
        for (const xqMeasurePoint& point : points)
            text += ' ' + show(point);
        // Of the edge only the colour is told, not the thickness.
        return tell("polygon", text, edge.colour ? show(*edge.colour) : "");
    }
    bool fillRectangle(const XFAOutline&, const XFAFillShape& fill) override
    {
        // The rectangle is the driver's current box; the outline isn't looked at.
        return tell("fill ", show(getBox()), show(fill.colour));
    }
    bool strokeSimpleRectangle(const XFAOutline& outline) override
    {
        // The first edge speaks for all of them here. A visible one around a box of 100 by 50
        // points at 10,20 gives "frame 10,20 100x50", then its width and colour.
        if (!outline.edges[0].isVisible())
            return true;
        const auto& [origin, width, height] = outline.plain;
        return tell("frame ", show(XFADrawingBox{origin.x, origin.y, width, height}),
            show(outline.edges[0]));
    }
    bool strokeRectangle(const XFAOutline& outline) override
    {
        // Every visible edge has a line of its own, so hidden ones show as lines that are missing.
        for (const XFAOutlineEdge& edge : outline.edges)
            if (edge.isVisible())
                tell("edge ", show(edge.start), " to ", show(edge.end), show(edge));
        for (const XFAOutlineCorner& corner : outline.corners) {
            // A corner with radius 0 is left out even when it is visible.
            if (corner.presence != XFAPresence::visible || corner.radius.getValue() == 0)
                continue;
            std::string text;
            for (const auto& piece : corner.pieces)
                text += ' ' + show(piece.from) + '-' + show(piece.to);
            if (corner.join == XFAJoin::round)
                text += " around " + show(corner.centre) + " by " + show(corner.arcRadius);
            tell("corner", text);
        }
        return true;
    }
    bool canFillPolygons() const override { return fillsPolygons; }
    bool usesLineBevels() const override { return !fillsPolygons; }

private:
    template <class... Parts> bool tell(const Parts&... parts)
    {
        // Builds the whole line first, then appends it with its line break. The result is true so
        // that an override can return it directly.
        std::ostringstream line;
        (line << ... << parts);
        told_ += line.str() + '\n';
        return true;
    }
    void tellObject(const char* kind, XFALayoutNodeImpl& node, const xqMeasurePoint& origin)
    {
        // Without the flag only this line is missing; the base class has begun the object before.
        if (writesObjects)
            tell(kind, ' ', node.getFormNode()->getName().view(), ' ', show(origin));
    }

    static std::string show(const xqMeasurement& length)
    {
        std::ostringstream text;
        // The stream's default format has six significant digits and no zeros at the end: 72
        // points give "72", a third of a point "0.333333".
        text << length.toUnits(MeasureUnit::point);
        return text.str();
    }
    static std::string show(const xqMeasurePoint& point)
    {
        return show(point.x) + ',' + show(point.y);
    }
    static std::string show(const XFADrawingBox& box)
    {
        return show(box.getOrigin()) + ' ' + show(box.width) + 'x' + show(box.height);
    }
    static std::string show(XFARGB colour)
    {
        // A default colour gives nothing. Others begin with a space, so that callers can append
        // them as they are.
        return colour == XFARGB() ? "" : " rgb " + std::string(colour.format().view());
    }
    static std::string show(const XFAEdge& edge)
    {
        // An edge of exactly this thickness goes without a width, which keeps the usual lines
        // short.
        return (edge.thickness == xqMeasurement(MeasureUnit::point, 500)
                       ? ""
                       : " width " + show(edge.thickness))
            + (edge.colour ? show(*edge.colour) : "");
    }

    std::string told_;
    xqString source_; // of the glyphs that come next
};
