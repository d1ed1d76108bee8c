/*
 * Turns the strokes and fills of a form's shapes into elements of the PDF page. Each public way in
 * goes through the same steps: refuse a path that can't be drawn with a logged warning, make the
 * element, give it a graphics state, and place it in the driver's contents. The colour space and
 * the hatch patterns are made when first needed and kept by the painter, because the colours
 * handed around just point to them.
 */
#include "forms/document/xfa_output/pdf/drawing/painter.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/base/shapes/gradients.h"
#include "forms/document/xfa_output/pdf/drawing/gradients.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/engine/base/messages.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"

namespace {

constexpr std::int32_t warning = 3;

// The numbers are those of PDF's line cap style; whatever is neither round nor square ends flat.
std::int32_t capOf(XFACap cap)
{
    return cap == XFACap::round ? 1 : cap == XFACap::square ? 2 : 0;
}

// Null where nothing shines through. PDF/A has none of it.
HeldContent<ContentExtGState> opacityOf(const PDFRDriverBase& driver)
{
    // Stroke and fill get the same share, so one state serves both. The caller must hold the
    // result until the element has its state, which takes a bare pointer.
    const Fixed share = PDFRDriverBase::toFixed(driver.getOpacity());
    if (share >= fixedOne || driver.isPDFA())
        return nullptr;
    HeldContent<ContentExtGState> state{PDFEditWrite.newExtGState(driver.getCosDocument())};
    PDFEditWrite.setExtGStateStrokeOpacity(state.get(), share);
    PDFEditWrite.setExtGStateFillOpacity(state.get(), share);
    return state;
}

}

DashPattern PDFPainter::makeDashPattern(XFAStroke stroke, double thickness) const
{
    const bool isScaled = driver_.getDeviceOptions().strokeTypeMultiplier;
    DashPattern dash;
    // Scaled by a thickness of zero, all lengths would be 0, which is no valid dash pattern; an
    // empty one means a solid line.
    if (isScaled && !(thickness > 0))
        return dash;
    // Lengths count in line widths when scaled, otherwise in points: a length of 3 at a thickness
    // of 2 gives 6 or 3. Those beyond the room in the pattern are dropped.
    for (const std::int32_t length : driver_.getLineStyles().find(stroke))
        if (dash.count < static_cast<std::int32_t>(std::size(dash.lengths)))
            dash.lengths[dash.count++]
                = PDFRDriverBase::toFixed(length * (isScaled ? thickness : 1));
    return dash;
}

CosObj PDFPainter::makeDashArray(XFAStroke stroke, double thickness) const
{
    // Strokes such as lowered or etched get the null object, just like solid ones.
    const bool isDashed = stroke == XFAStroke::dashed || stroke == XFAStroke::dotted
        || stroke == XFAStroke::dashDot || stroke == XFAStroke::dashDotDot;
    const DashPattern dash = isDashed ? makeDashPattern(stroke, thickness) : DashPattern();
    if (dash.count == 0)
        return Cos.getNullObject();
    const CosDoc document = driver_.getCosDocument();
    const CosObj array = Cos.newArray(document, false, dash.count);
    for (std::int32_t i = 0; i < dash.count; ++i)
        Cos.putArrayItem(array, i, Cos.newFixed(document, false, dash.lengths[i]));
    return array;
}

ContentColor PDFPainter::colourOf(XFARGB colour)
{
    if (!rgb_)
        rgb_.reset(PDFEditWrite.newColorSpace("DeviceRGB"_atom));
    const auto part = [](std::uint8_t value) { return PDFRDriverBase::toFixed(value / 255.0); };
    return {.space = rgb_.get(),
        .components = {part(colour.red), part(colour.green), part(colour.blue)}};
}

ContentColor PDFPainter::hatchOf(const XFAFillShape& fill)
{
    // The page's top is part of the key because the pattern's matrix depends on it. The cell's
    // text covers the rest, so equal fills on pages of equal height share one pattern.
    const double pageTop = driver_.flipY(0);
    const std::string cell = DrawHatchCell(fill);
    HeldContent<ContentElement>& hatch = hatches_[{pageTop, cell}];
    if (!hatch)
        hatch.reset(PDFEditWrite.newPattern(NewHatchPattern(
            driver_.getCosDocument(), cell, pageTop, driver_.getCompression().isOn)));
    return {.pattern = hatch.get()};
}

void PDFPainter::stroke(
    const PDFPath& path, const XFAEdge& edge, const FixedMatrix& matrix, bool isLine)
{
    // An edge that can't be seen is no error, so this comes before the check that logs.
    if (!edge.isVisible() || edge.thickness <= xqMeasurement())
        return;
    if (!path.isDrawable())
        return driver_.log(xqMessage(OutputError::unsupportedLineStyle), warning);
    const double thickness = driver_.toPoints(edge.thickness);
    const HeldContent<ContentElement> element = path.makeElement(1, matrix);
    const auto opacity = opacityOf(driver_);
    // The width is at least the smallest fixed number, since a width of 0 has a meaning of its own
    // in PDF: the thinnest line of the device.
    const GraphicsState state{.stroke = colourOf(edge.colour.value_or(XFARGB())),
        .dash = makeDashPattern(edge.stroke, thickness),
        .lineWidth = std::max(1, PDFRDriverBase::toFixed(thickness)),
        .miterLimit = fixedFromInt(10),
        .lineCap = capOf(edge.cap),
        .extGState = opacity.get()};
    PDFEditWrite.setElementGState(element.get(), &state);
    driver_.contents.place(element.get(), isLine);
}

void PDFPainter::fill(const PDFPath& path, XFARGB colour, const FixedMatrix& matrix)
{
    fill(path, colourOf(colour), matrix);
}

void PDFPainter::fill(const PDFPath& path, const ContentColor& colour, const FixedMatrix& matrix)
{
    if (!path.isDrawable())
        return driver_.log(xqMessage(OutputError::cannotCreatePattern), warning);
    const HeldContent<ContentElement> element = path.makeElement(2, matrix);
    const auto opacity = opacityOf(driver_);
    const GraphicsState state{.fill = colour, .extGState = opacity.get()};
    PDFEditWrite.setElementGState(element.get(), &state);
    driver_.contents.place(element.get());
}

void PDFPainter::fill(
    const PDFPath& path, const XFAFillShape& shape, const Area& area, const FixedMatrix& matrix)
{
    // A stipple becomes one plain colour, mixed according to its rate, and a hatch becomes a
    // pattern colour. Both then need no more than the plain fill. Gradients go on below, and other
    // kinds use the shape's first colour.
    switch (GetXFATag(shape.kind)) {
    case XFATag::stipple:
        return fill(path,
            GetXFAStippleColour(GetXFASecondColour(shape), shape.kind->getInteger(XFATag::rate)),
            matrix);
    case XFATag::pattern:
        return fill(path, hatchOf(shape), matrix);
    case XFATag::linear:
    case XFATag::radial:
        break;
    default:
        return fill(path, shape.colour, matrix);
    }

    // Gradients don't pass through the plain fill, so the path is checked here again.
    if (!path.isDrawable())
        return driver_.log(xqMessage(OutputError::cannotCreatePattern), warning);
    const CosObj shading = NewShading(driver_.getCosDocument(), shape, area, driver_.getRotation());
    const HeldContent<ContentElement> element{PDFEditWrite.newShading(shading, &matrix)};
    // A shading is extended beyond its ends and has no outline, so the path has to clip it. Both
    // use the same matrix, which keeps the colours in place under the outline.
    const HeldContent<ContentElement> clip = path.makeElement(2, matrix);
    PDFEditWrite.setElementClip(element.get(), clip.get());
    // A shading brings its own colours, so it needs a state for its opacity alone.
    if (const auto opacity = opacityOf(driver_)) {
        const GraphicsState state{.extGState = opacity.get()};
        PDFEditWrite.setElementGState(element.get(), &state);
    }
    driver_.contents.place(element.get());
}
