#include "forms/document/xfa_output/base/shapes/gradients.h"
#include "forms/document/xfa_output/toq/toq_driver.h"
#include "forms/xfa/dom/queries/node_paths.h"

// A fill becomes the paint of the port: a colour, a gradient, or a cell that is repeated.

namespace {

TOQColour colourOf(XFARGB colour)
{
    return {static_cast<float>(colour.red) / 255, static_cast<float>(colour.green) / 255,
        static_cast<float>(colour.blue) / 255};
}

TOQRef<TOQPaintRecord> makeHatch(const XFAFillShape& fill)
{
    const bool isSideways = IsXFAHatchTurned(fill);
    constexpr float size = 9, middle = 5;
    struct Line {
        float x0, y0, x1, y1;
    };
    constexpr Line across{0, middle, size, middle}, down{middle, 0, middle, size};
    constexpr Line falling{0, 0, size, size}, rising{size, 0, 0, size};
    std::vector<Line> lines;
    using enum XFAPatternType;
    switch (fill.kind->getEnum<XFAPatternType>(XFATag::type)) {
    case horizontal:
        lines = {isSideways ? down : across};
        break;
    case vertical:
        lines = {isSideways ? across : down};
        break;
    case crossHatch:
        lines = {down, across};
        break;
    case diagonalLeft:
        lines = {isSideways ? rising : falling};
        break;
    case diagonalRight:
        lines = {isSideways ? falling : rising};
        break;
    case crossDiagonal:
        lines = {falling, rising};
        break;
    }

    const TOQInterfaces& toq = Toq();
    const TOQRef<TOQPortRecord> cell(toq.paint.NewDisplayListPort());
    const auto setColour = [&](XFARGB colour) {
        const TOQRef<TOQPaintRecord> paint(toq.paint.NewConstantServer(colourOf(colour)));
        toq.port.SetColorServer(cell.get(), paint.get());
    };
    toq.port.SetStrokeAdjust(cell.get(), true);
    toq.port.SetLineWidth(cell.get(), 0.5F);
    setColour(fill.colour);
    toq.port.NewPath(cell.get());
    toq.port.Rect(cell.get(), 0, 0, size, size);
    toq.port.Fill(cell.get());
    setColour(GetXFASecondColour(fill));
    for (const Line& line : lines) {
        toq.port.NewPath(cell.get());
        toq.port.MoveTo(cell.get(), line.x0, line.y0);
        toq.port.LineTo(cell.get(), line.x1, line.y1);
        toq.port.Stroke(cell.get());
    }
    return TOQRef<TOQPaintRecord>(toq.paint.NewPatternServer(cell.get(), size, size));
}

}

void TOQDriver::setFillPaint(const XFADrawingBox& area, const XFAFillShape& fill, float radius)
{
    const PathPoint from = at(area.getOrigin());
    const PathPoint to = at({area.x + area.width, area.y + area.height});
    const PathPoint middle{(from.x + to.x) / 2, (from.y + to.y) / 2};
    TOQShading shading{.from = colourOf(fill.colour), .to = {}};
    TOQRef<TOQPaintRecord> paint;
    switch (GetXFATag(fill.kind)) {
    case XFATag::stipple:
        setColour(
            GetXFAStippleColour(GetXFASecondColour(fill), fill.kind->getInteger(XFATag::rate)),
            true);
        return;
    case XFATag::linear: {
        shading.to = colourOf(GetXFASecondColour(fill));
        shading.x0 = shading.x1 = middle.x;
        shading.y0 = shading.y1 = middle.y;
        switch (RotateXFAGradient(fill.kind->getEnum<XFALinearType>(XFATag::type), getRotation())) {
        case XFALinearType::toRight:
            shading.x0 = from.x, shading.x1 = to.x;
            break;
        case XFALinearType::toLeft:
            shading.x0 = to.x, shading.x1 = from.x;
            break;
        case XFALinearType::toBottom:
            shading.y0 = from.y, shading.y1 = to.y;
            break;
        case XFALinearType::toTop:
            shading.y0 = to.y, shading.y1 = from.y;
            break;
        }
        paint.reset(Toq().paint.NewAxialShadingServer(shading));
        break;
    }
    case XFATag::radial:
        shading.to = colourOf(GetXFASecondColour(fill));
        if (fill.kind->getEnum<XFARadialType>(XFATag::type) == XFARadialType::toCenter)
            std::swap(shading.from, shading.to);
        shading.x0 = shading.x1 = middle.x;
        shading.y0 = shading.y1 = middle.y;
        shading.radius1 = radius + 0.5F; // or pixels of the rim would be left out
        paint.reset(Toq().paint.NewRadialShadingServer(shading));
        break;
    case XFATag::pattern:
        paint = makeHatch(fill);
        break;
    default:
        setColour(fill.colour, true);
        return;
    }
    Toq().port.SetColorServer(port_, paint.get());
}
