/*
 * Holds the colours, opacity and line settings of an element that is made here, and writes them as
 * operators. A DrawnState copies the caller's record and keeps counted references to its colour
 * spaces, patterns and opacity state. When the element is drawn, these are entered in the writer's
 * Resources, and the names they get there go into the operators. Settings equal to the defaults
 * are mostly left out, which relies on the element being drawn from the state that the page starts
 * with.
 */
#include "pellumo/content/graphics_state.h"

#include "pellumo/core/errors.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <memory>

namespace pellumo::content {

using namespace model;

bool ColorSpace::isDevice() const
{
    return family == "DeviceGray"_atom || family == "DeviceRGB"_atom || family == "DeviceCMYK"_atom;
}

// The result indexes the ten components of a colour, hence the limits: an N of 40 in a damaged
// profile counts as 10, and a missing one as 3. Families not listed here, such as Separation or
// Indexed, take one number.
std::size_t ColorSpace::componentCount() const
{
    constexpr std::int32_t most = 10;
    if (family == "DeviceCMYK"_atom)
        return 4;
    if (family == "DeviceRGB"_atom || family == "CalRGB"_atom || family == "Lab"_atom)
        return 3;
    if (family == "ICCBased"_atom)
        return static_cast<std::size_t>(
            std::clamp(integerOr(entryOf(itemOf(object, 1), "N"_atom), 3), 1, most));
    if (family == "DeviceN"_atom)
        return static_cast<std::size_t>(std::clamp(lengthOf(itemOf(object, 1)), 1, most));
    return 1;
}

CosObj ColorSpace::toCos(CosDoc document) const
{
    // This may belong to another document than the one asked for, so the caller has to copy it
    // where that matters, as newImage does.
    if (object)
        return object;
    const CosObj name = cos::newName(document, false, family);
    if (family != "Indexed"_atom)
        return name;
    const CosObj array = cos::newArray(document, false, 4);
    cos::putArrayItem(array, 0, name);
    cos::putArrayItem(array, 1, cos::newName(document, false, base));
    cos::putArrayItem(array, 2, cos::newInteger(document, false, highestIndex));
    cos::putArrayItem(array, 3,
        cos::newString(document, false, lookup.data(), static_cast<std::int32_t>(lookup.size())));
    return array;
}

// Indexed spaces made from equal data share one entry through the key. It can do without the
// family, as a space without an object that needs a name is Indexed. The lookup bytes come last
// because they may contain anything, blanks included.
const std::string& ColorSpace::nameIn(Resources& resources) const
{
    const std::string key
        = "space " + std::to_string(static_cast<int>(base)) + " " + std::to_string(highestIndex);
    return object
        ? resources.add("ColorSpace"_atom, object)
        : resources.add("ColorSpace"_atom, key + lookup, [&](CosDoc doc) { return toCos(doc); });
}

DrawnState::Color::Color(const ContentColor& color)
    : space{hold(static_cast<ColorSpace*>(color.space))}
    , pattern{hold(static_cast<Element*>(color.pattern))}
{
    for (std::size_t i = 0; i < components.size(); ++i)
        components[i] = Box::toDouble(color.components[i]);
}

void DrawnState::Color::write(
    ContentWriter& writer, const std::array<const char*, 5>& operators) const
{
    // With neither a space nor a pattern, the colour in force stays.
    if (!space && !pattern)
        return;
    std::string& text = writer.operators;
    const auto writeComponents = [&](std::size_t count) {
        for (std::size_t i = 0; i < count; ++i)
            text += writeNumbers({components[i]});
    };
    if (pattern) {
        // A stencil is painted in a colour of the space that goes with it.
        const CosObj stream = pattern->object();
        // A Pattern space for stencils is an array whose second item is the space of their colour.
        // Where that is missing, the pattern is written as one that brings its own colours.
        const CosObj stencilSpace = space ? itemOf(space->object, 1) : cos::getNullObject();
        const bool isStencil
            = integerOr(entryOf(stream, "PaintType"_atom), 1) == 2 && !isNull(stencilSpace);
        text.append("/").append(isStencil ? space->nameIn(writer.resources) : "Pattern");
        text.append(" ").append(operators[3]).append("\n");
        if (isStencil) {
            // Made just to count the components. The family is the name itself or the first item
            // of an array, as in newColorSpaceFromCos.
            ColorSpace base;
            base.object = stencilSpace;
            base.family = nameOf(
                isKind(stencilSpace, CosKind::array) ? itemOf(stencilSpace, 0) : stencilSpace);
            writeComponents(base.componentCount());
        }
        text.append("/").append(writer.resources.add("Pattern"_atom, stream)).append(" ");
        text.append(operators[4]).append("\n");
        return;
    }
    const std::size_t count = space->componentCount();
    if (!space->isDevice())
        text.append("/")
            .append(space->nameIn(writer.resources))
            .append(" ")
            .append(operators[3])
            .append("\n");
    writeComponents(count);
    // Device colours choose their operator by the number of components: 1 takes index 0, 3 takes 1
    // and 4 takes 2, so a red fill becomes 1 0 0 rg. Other spaces were selected above and use the
    // last operator.
    text.append(operators[!space->isDevice() ? 4 : count == 1 ? 0 : count - 2]).append("\n");
}

DrawnState::DrawnState(const GraphicsState& state)
    : fill_{state.fill}
    , stroke_{state.stroke}
    , opacity_{hold(static_cast<ExtGState*>(state.extGState))}
    , dash_{state.dash}
    , lineWidth_{state.lineWidth}
    , miterLimit_{state.miterLimit}
    , lineCap_{state.lineCap}
    , lineJoin_{state.lineJoin}
{
}

double DrawnState::lineWidth() const
{
    return Box::toDouble(lineWidth_);
}

void DrawnState::write(ContentWriter& writer) const
{
    std::string& text = writer.operators;
    // Full opacity is what the page starts with and needs no operator. Otherwise the two values
    // form the key, so elements of equal opacity share one dictionary: half for fills and full for
    // strokes gives "opacity 32768 65536".
    if (opacity_ && (opacity_->fillOpacity != fixedOne || opacity_->strokeOpacity != fixedOne)) {
        const Fixed fill = opacity_->fillOpacity, stroke = opacity_->strokeOpacity;
        const std::string key = "opacity " + std::to_string(fill) + " " + std::to_string(stroke);
        text.append("/")
            .append(writer.resources.add("ExtGState"_atom, key,
                [fill, stroke](CosDoc document) {
                    const CosObj state = cos::newDictionary(document, false, 2);
                    cos::putDictEntry(state, "ca"_atom, cos::newFixed(document, false, fill));
                    cos::putDictEntry(state, "CA"_atom, cos::newFixed(document, false, stroke));
                    return state;
                }))
            .append(" gs\n");
    }
    // PDF tells the operators for fills and strokes apart by case alone, so one routine serves
    // both.
    fill_.write(writer, {"g", "rg", "k", "cs", "scn"});
    stroke_.write(writer, {"G", "RG", "K", "CS", "SCN"});
    if (lineWidth_)
        text += writeNumbers({Box::toDouble(lineWidth_)}) + "w\n";
    if (miterLimit_)
        text += writeNumbers({Box::toDouble(miterLimit_)}) + "M\n";
    if (lineCap_)
        text += std::to_string(lineCap_) + " J\n";
    if (lineJoin_)
        text += std::to_string(lineJoin_) + " j\n";
    // No lengths mean a solid line, which is the default. Lengths of 3 and 2 with phase 0 give [ 3
    // 2 ] 0 d, and no more than eleven lengths are written.
    if (dash_.count > 0) {
        text += "[ ";
        for (std::int32_t i = 0; i < std::min(dash_.count, 11); ++i)
            text += writeNumbers({Box::toDouble(dash_.lengths[i])});
        text += "] " + writeNumbers({Box::toDouble(dash_.phase)}) + "d\n";
    }
}

ContentColorSpace newColorSpace(Atom family)
{
    // Made before the check because isDevice needs it; the unique_ptr owns it until the family is
    // accepted.
    auto space = std::make_unique<ColorSpace>();
    space->family = family;
    if (!space->isDevice())
        raiseError(errBadParameter, "only device colour spaces have no data");
    return space.release();
}

// Takes a name, or an array that starts with one, and refers to the object without copying it. A
// plain device name is recognised by its family, so its colours are still written with the short
// operators.
ContentColorSpace newColorSpaceFromCos(CosObj space)
{
    const Atom family = nameOf(isKind(space, CosKind::array) ? itemOf(space, 0) : space);
    if (family == Atom::none)
        raiseError(errBadParameter, "a colour space was expected");
    auto* made = new ColorSpace;
    made->family = family;
    made->object = space;
    return made;
}

// Copies the lookup bytes and keeps just the family of the base, so neither the data nor the base
// space has to outlive this call.
ContentColorSpace newColorSpaceFromData(Atom family, const IndexedSpaceData* data)
{
    if (family != "Indexed"_atom || !data->base)
        raiseError(errBadParameter, "only Indexed colour spaces are made of data");
    auto* space = new ColorSpace;
    space->family = family;
    space->base = static_cast<ColorSpace*>(data->base)->family;
    space->highestIndex = data->highestIndex;
    space->lookup.assign(
        reinterpret_cast<const char*>(data->lookup), static_cast<std::size_t>(data->lookupLength));
    return space;
}

// Needs no document, as the dictionary is made when an element is written, in the document that it
// is written to.
ContentExtGState newExtGState(CosDoc)
{
    return new ExtGState;
}

// Values are limited to the range from 0 to 1. Elements that hold this state refer to it rather
// than copy it, so they are written with the opacity it has by then.
void setExtGStateFillOpacity(ContentExtGState state, Fixed opacity)
{
    static_cast<ExtGState*>(state)->fillOpacity = std::clamp(opacity, 0, fixedOne);
}

void setExtGStateStrokeOpacity(ContentExtGState state, Fixed opacity)
{
    static_cast<ExtGState*>(state)->strokeOpacity = std::clamp(opacity, 0, fixedOne);
}

}
