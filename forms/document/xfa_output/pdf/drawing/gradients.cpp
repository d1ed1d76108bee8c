/*
 * Turns the gradient and hatch fills of a form into PDF objects to paint with. NewShading writes a
 * function between two colours and lays its axis, or its two circles, over the area of the object.
 * Hatches take two steps: DrawHatchCell gives the operators of one tile as text, and
 * NewHatchPattern puts that text into a stream that repeats across the page. The text already
 * holds both colours and the object's turn, so the second step needs to know nothing of the fill.
 */
#include "forms/document/xfa_output/pdf/drawing/gradients.h"

#include "forms/document/xfa_output/base/shapes/gradients.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/pelu_support.h"

#include <charconv>

namespace {

void putNumbers(CosObj dictionary, Atom key, std::initializer_list<double> numbers)
{
    const CosObj array = GetOrCreateArrayEntry(dictionary, key);
    std::int32_t index = 0;
    for (const double number : numbers)
        Cos.putArrayItem(array, index++,
            Cos.newReal(Cos.getObjectDoc(dictionary), false, static_cast<float>(number)));
}

// PDF counts colour parts from 0 to 1: 51 becomes 0.2.
void putColour(CosObj dictionary, Atom key, XFARGB colour)
{
    putNumbers(dictionary, key, {colour.red / 255.0, colour.green / 255.0, colour.blue / 255.0});
}

// The fixed format avoids exponents, which PDF numbers may not have: 128 becomes 0.502. to_chars
// writes no final zero, so its end pointer bounds the text. The space after each number parts it
// from the next or from the operator.
std::string writeColour(XFARGB colour)
{
    std::string text;
    for (const std::uint8_t part : {colour.red, colour.green, colour.blue}) {
        char digits[8];
        text.append(digits,
            std::to_chars(digits, std::end(digits), part / 255.0, std::chars_format::fixed, 3).ptr);
        text += ' ';
    }
    return text;
}

}

CosObj NewShading(
    CosDoc document, const XFAFillShape& fill, const PDFPainter::Area& area, std::int32_t rotation)
{
    const auto putInteger = [&](CosObj dictionary, Atom key, std::int32_t value) {
        Cos.putDictEntry(dictionary, key, Cos.newInteger(document, false, value));
    };
    // An exponent of 1 makes the colour change evenly: half way, a part that goes from 0 to 1 is
    // 0.5.
    const CosObj function = Cos.newDictionary(document, true, 5);
    putInteger(function, "FunctionType"_atom, 2);
    putInteger(function, "N"_atom, 1);
    putNumbers(function, "Domain"_atom, {0, 1});
    putColour(function, "C0"_atom, fill.colour);
    putColour(function, "C1"_atom, GetXFASecondColour(fill));

    const auto& [left, bottom] = area.leftBottom;
    const auto& [right, top] = area.rightTop;
    const double x = (left + right) / 2, y = (bottom + top) / 2;
    const CosObj shading = Cos.newDictionary(document, true, 5);
    const bool isRound = GetXFATag(fill.kind) == XFATag::radial;
    putInteger(shading, "ShadingType"_atom, isRound ? 3 : 2);
    Cos.putDictEntry(shading, "ColorSpace"_atom, Cos.newName(document, false, "DeviceRGB"_atom));
    Cos.putDictEntry(shading, "Function"_atom, function);
    const auto putPlaces
        = [&](std::initializer_list<double> places) { putNumbers(shading, "Coords"_atom, places); };
    // The first circle takes the fill's own colour and the last one the second colour. So toCenter
    // shrinks from the full radius to 0, and toEdge grows from 0.
    if (isRound) {
        if (fill.kind->getEnum<XFARadialType>(XFATag::type) == XFARadialType::toCenter)
            putPlaces({x, y, area.radius, x, y, 0});
        else
            putPlaces({x, y, 0, x, y, area.radius});
    } else {
        // The axis runs along the sides of the page's area, so the object's turn is first worked
        // into the direction. For an area from 10, 20 to 50, 60, toRight gives 10 40 50 40.
        switch (RotateXFAGradient(fill.kind->getEnum<XFALinearType>(XFATag::type), rotation)) {
        case XFALinearType::toRight:
            putPlaces({left, y, right, y});
            break;
        case XFALinearType::toLeft:
            putPlaces({right, y, left, y});
            break;
        // PDF's y grows upwards, so downwards means from the greater y to the smaller: 30 60 30 20
        // for the same area.
        case XFALinearType::toBottom:
            putPlaces({x, top, x, bottom});
            break;
        case XFALinearType::toTop:
            putPlaces({x, bottom, x, top});
            break;
        }
    }
    // Rounded places leave nothing unpainted at the rim.
    const CosObj extend = GetOrCreateArrayEntry(shading, "Extend"_atom);
    // The first item extends the colour before the start, the second beyond the end.
    for (std::int32_t end = 0; end < 2; ++end)
        Cos.putArrayItem(extend, end, Cos.newBoolean(document, false, true));
    return shading;
}

std::string DrawHatchCell(const XFAFillShape& fill)
{
    constexpr const char *across = "0 5 m 9 5 l S ", *down = "5 0 m 5 9 l S ",
                         *falling = "0 0 m 9 9 l S ", *rising = "9 0 m 0 9 l S ";
    // The pattern's matrix follows the page and not the object, so a turned object gets other
    // lines instead. The two crossed kinds look the same either way.
    const bool isTurned = IsXFAHatchTurned(fill);
    std::string lines;
    using enum XFAPatternType;
    switch (fill.kind->getEnum<XFAPatternType>(XFATag::type)) {
    case horizontal:
        lines = isTurned ? down : across;
        break;
    case vertical:
        lines = isTurned ? across : down;
        break;
    case crossHatch:
        lines = std::string(down) + across;
        break;
    case diagonalLeft:
        lines = isTurned ? rising : falling;
        break;
    case diagonalRight:
        lines = isTurned ? falling : rising;
        break;
    case crossDiagonal:
        lines = std::string(falling) + rising;
        break;
    }
    // The ground must come before the lines, or it would cover them. A horizontal hatch of blue on
    // 255,240,0 reads 1.000 0.941 0.000 rg, the square, then 0.000 0.000 1.000 RG 0.5 w 0 5 m 9 5
    // l S.
    return writeColour(fill.colour) + "rg 0 0 m 9 0 l 9 9 l 0 9 l h f "
        + writeColour(GetXFASecondColour(fill)) + "RG 0.5 w " + lines;
}

CosObj NewHatchPattern(CosDoc document, const std::string& cell, double pageTop, bool isCompressed)
{
    const CosObj attributes = Cos.newDictionary(document, false, 8);
    if (isCompressed)
        Cos.putArrayItem(GetOrCreateArrayEntry(attributes, "Filter"_atom), 0,
            Cos.newName(document, false, "FlateDecode"_atom));
    Cos.putDictEntry(attributes, "Type"_atom, Cos.newName(document, false, "Pattern"_atom));
    // The steps equal the sides of the cell, so tiles meet without gap or overlap. PaintType 1
    // says that the cell brings its own colours.
    for (const auto& [key, value] : {std::pair{"PatternType"_atom, 1}, {"PaintType"_atom, 1},
             {"TilingType"_atom, 2}, {"XStep"_atom, 9}, {"YStep"_atom, 9}})
        Cos.putDictEntry(attributes, key, Cos.newInteger(document, false, value));
    PutRectEntry(attributes, "BBox"_atom, {0, fixedFromInt(9), fixedFromInt(9), 0});
    // Turns the cell's downward y into the page's upward one: with a page top of 792, a line at 5
    // in the first cell lies at 787.
    PutMatrixEntry(attributes, "Matrix"_atom,
        {fixedOne, 0, 0, -fixedOne, 0, PeluSupport.floatToFixed(pageTop)});
    // A tiling pattern needs this entry even though the operators of a cell name no resource.
    GetOrCreateDictEntry(attributes, "Resources"_atom);

    // The destructor closes the stream once newStream is done with it, and also if that throws.
    struct Source {
        ByteStream stream;
        ~Source() { PeluSupport.closeStream(stream); }
    } const source{
        PeluSupport.openMemoryReadStream(cell.data(), static_cast<std::uint32_t>(cell.size()))};
    return Cos.newStream(document, true, source.stream, 0, true, attributes, Cos.getNullObject(),
        static_cast<std::int64_t>(cell.size()));
}
