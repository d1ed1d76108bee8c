/*
 * Draws the arrows and the thumb of a scroll bar into new form XObjects. Each public function
 * makes a PartWriter, whose constructor already paints the shaded face and its two frames, then
 * strokes an arrow or a grip on top, and ends with finish. The shading is an axial pattern through
 * three colours, built from nested Cos dictionaries. What is stroked after the constructor
 * inherits its graphics state, so the order of the calls decides colours and line styles.
 */
#include "forms/fields/textedit/scrollbar/appearances.h"

#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/content/geometry.h"
#include "pellumo/api/cos.h"

#include <array>

namespace {

// From one side of a rectangle through its middle to the other.
struct Gradient {
    enum Direction { rightwards, downwards };

    Direction direction;
    std::array<ColorSpec, 3> colors;
};

// The maker is called with the document, false and one item, so the Cos constructors fit as they
// are; one with another signature needs a lambda, as for items that are already objects.
template <class Make, class Item>
CosObj newArray(CosDoc document, Make make, std::initializer_list<Item> items)
{
    const CosObj array = Cos.newArray(document, false, static_cast<std::int32_t>(items.size()));
    for (std::int32_t index = 0; const Item item : items)
        Cos.putArrayItem(array, index++, make(document, false, item));
    return array;
}

CosObj newDictionary(CosDoc document, std::initializer_list<std::pair<Atom, CosObj>> entries)
{
    const CosObj dictionary
        = Cos.newDictionary(document, false, static_cast<std::int32_t>(entries.size()));
    for (const auto& [key, value] : entries)
        Cos.putDictEntry(dictionary, key, value);
    return dictionary;
}

// An exponent of 1 makes the blend linear: between 0.2 and 0.6 a component is 0.4 halfway. Exactly
// three components are written for each end, so both colours must be RGB, as the shading's
// DeviceRGB requires.
CosObj BuildExponentialFunction(CosDoc document, const ColorSpec& start, const ColorSpec& end)
{
    const auto numbers = [&](const ColorSpec& color) {
        return newArray(document, Cos.newFixed,
            {color.components[0], color.components[1], color.components[2]});
    };
    return newDictionary(document,
        {{"FunctionType"_atom, Cos.newInteger(document, false, 2)},
            {"Domain"_atom, newArray(document, Cos.newInteger, {0, 1})},
            {"N"_atom, Cos.newFixed(document, false, fixedOne)}, {"C0"_atom, numbers(start)},
            {"C1"_atom, numbers(end)}});
}

CosObj BuildAxialShadingPattern(CosDoc document, const FixedRect& rect, const Gradient& gradient)
{
    const auto& [first, middle, last] = gradient.colors;
    // A stitching function joins the two blends at 0.5, and Encode stretches each half to the full
    // 0 to 1 of its own blend. For example, 0.75 lies in the second half and becomes 0.5 there,
    // which is midway between the middle and the last colour.
    const CosObj function = newDictionary(document,
        {{"FunctionType"_atom, Cos.newInteger(document, false, 3)},
            {"Domain"_atom, newArray(document, Cos.newInteger, {0, 1})},
            {"Encode"_atom, newArray(document, Cos.newInteger, {0, 1, 0, 1})},
            {"Bounds"_atom, newArray(document, Cos.newFixed, {fixedOne / 2})},
            {"Functions"_atom,
                newArray(document, [](CosDoc, bool, CosObj half) { return half; },
                    {BuildExponentialFunction(document, first, middle),
                        BuildExponentialFunction(document, middle, last)})}});
    // The axis starts at the top left corner. As y grows upwards here, downwards means towards
    // rect.bottom, the smaller value.
    const FixedPoint end = gradient.direction == Gradient::rightwards
        ? FixedPoint{rect.right, rect.top}
        : FixedPoint{rect.left, rect.bottom};
    // Nothing is painted beyond the ends of the axis, so the rectangle given here has to be the
    // one that is filled.
    const CosObj shading = newDictionary(document,
        {{"ShadingType"_atom, Cos.newInteger(document, false, 2)},
            {"ColorSpace"_atom, Cos.newName(document, false, "DeviceRGB"_atom)},
            {"Coords"_atom, newArray(document, Cos.newFixed, {rect.left, rect.top, end.x, end.y})},
            {"Extend"_atom, newArray(document, Cos.newBoolean, {false, false})},
            {"Function"_atom, function}});
    return newDictionary(document,
        {{"PatternType"_atom, Cos.newInteger(document, false, 2)}, {"Shading"_atom, shading}});
}

// A shaded face in a dark frame and a light one, which is the colour of lines afterwards.
class PartWriter : public ContentWriter {
public:
    PartWriter(const FixedRect& rect, CosDoc document, Atom pattern, const Gradient& gradient,
        const ColorSpec& frame, const ColorSpec& dark)
        : face(rect)
        , rect_(rect)
        , document_(document)
    {
        // A stroke is centred on its path. With the default line width of 1, the inset of a half
        // keeps the outer frame inside the rectangle: for a side at 0 the path is at 0.5 and the
        // line covers 0 to 1. The inner frame, one further in, covers 1 to 2 and so touches it.
        InsetFixedRect(face, fixedOne / 2, fixedOne / 2);
        // Undone by restoreState in finish; what is drawn between the two shares this state.
        saveState();
        addPattern(Atom::none, pattern, BuildAxialShadingPattern(document, face, gradient));
        setFillColorSpace("Pattern"_atom);
        setFillColorN(pattern, {});
        rectangle(face);
        fill();
        setLineJoin(1);
        FixedRect inner = face;
        InsetFixedRect(inner, fixedOne, fixedOne);
        for (const auto& [outline, color] : {std::pair{face, dark}, {inner, frame}}) {
            setStrokeColor(color);
            rectangle(outline);
            stroke();
        }
    }

    // Must come last and once, since it closes the state that the constructor saved. The box is
    // the full rectangle and not the face, because the outer frame reaches half a point beyond the
    // face.
    CosObj finish(int rotation)
    {
        restoreState();
        setBBox(rect_);
        return makeFormXObject(document_, rotation);
    }

    FixedRect face;

private:
    FixedRect rect_;
    CosDoc document_;
};

}

CosObj MakeArrowAppearance(const FixedRect& rect, const ColorSpec& frame, const ColorSpec& light,
    const ColorSpec& dark, int rotation, bool isStart, CosDoc document)
{
    // The light side ends up at the top of the screen.
    const bool startsLight = rotation == 0 || rotation == 270;
    // For a quarter turn the colours run along x instead of y, since that is the axis that becomes
    // vertical. At 270, for instance, they go from light at the left to dark at the right.
    const Gradient gradient{rotation % 180 == 0 ? Gradient::downwards : Gradient::rightwards,
        {startsLight ? light : dark, dark, startsLight ? dark : light}};
    PartWriter writer{rect, document, "Ax2"_atom, gradient, frame, dark};
    // Set only now, so that the frames keep their thin lines and round joins. Join 0 is a mitre,
    // which gives the arrow a sharp tip.
    writer.setLineWidth(2 * fixedOne);
    writer.setLineJoin(0);
    const FixedRect& face = writer.face;
    // A face of 16 by 16 gives dx 4 and dy 6, so the arrow is 8 wide and 4 high in the middle.
    // Dividing before multiplying keeps a tall face from overflowing.
    const Fixed dx = widthOf(face) / 4, dy = heightOf(face) / 8 * 3;
    const Fixed low = face.bottom + dy, high = face.top - dy;
    writer.moveTo(face.left + dx, isStart ? low : high);
    // The tip is the middle point: above the two ends for the start arrow, below them for the
    // other.
    writer.lineTo(face.left + widthOf(face) / 2, isStart ? high : low);
    writer.lineTo(face.right - dx, isStart ? low : high);
    writer.stroke();
    return writer.finish(rotation);
}

CosObj MakeThumbAppearance(const FixedRect& rect, const ColorSpec& frame, const ColorSpec& dark,
    int rotation, bool isSmall, CosDoc document)
{
    PartWriter writer{
        rect, document, "Ax1"_atom, {Gradient::rightwards, {dark, frame, dark}}, frame, dark};
    const FixedRect& face = writer.face;
    // Strokes four lines across the middle third of the face, two points apart and going down. The
    // start is the height of the first one over the centre: 4 gives lines at 4, 2, 0 and -2. The
    // shift moves them sideways.
    const auto drawGrip = [&](const ColorSpec& color, int shift, int start) {
        const Fixed margin = widthOf(face) / 3;
        writer.setStrokeColor(color);
        for (int line = 0; line < 4; ++line) {
            const Fixed y = face.top - heightOf(face) / 2 + fixedFromInt(start - 2 * line);
            writer.moveTo(face.left + margin + fixedFromInt(shift), y);
            writer.lineTo(face.right - margin + fixedFromInt(shift), y);
            writer.stroke();
        }
    };
    if (!isSmall) {
        constexpr ColorSpec gripLight{ColorSpec::gray, {fixedOne / 16 * 15}};
        // The dark lines are at 3, 1, -1 and -3. Light ones starting at 4 lie directly above them,
        // and those starting at 2 directly below, so the rotation chooses on which side of each
        // dark line the highlight is.
        const bool isLightFirst = rotation == 0 || rotation == 90;
        if (isLightFirst)
            drawGrip(gripLight, 0, 4);
        drawGrip(dark, rotation == 0 || rotation == 270 ? 1 : -1, 3);
        if (!isLightFirst)
            drawGrip(gripLight, 0, 2);
    }
    return writer.finish(rotation);
}
