#include "pellumo/content/elements.h"
#include "pellumo/core/errors.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <array>
#include <memory>
#include <optional>

// Elements and colour spaces that are made here, not read.

namespace pellumo::content {

using namespace model;

namespace {

// A counted reference.
template <class Object> class Held {
public:
    Held() = default;
    explicit Held(Object* object)
        : object_{object}
    {
        if (object_)
            ++object_->references;
    }
    Held(const Held& other)
        : Held{other.object_}
    {
    }
    Held& operator=(Held other)
    {
        std::swap(object_, other.object_);
        return *this;
    }
    ~Held()
    {
        if (object_ && --object_->references == 0)
            delete object_;
    }

    Object* operator->() const { return object_; }
    explicit operator bool() const { return object_ != nullptr; }

private:
    Object* object_ = nullptr;
};

std::size_t componentCount(Atom family)
{
    return family == "DeviceCMYK"_atom ? 4 : family == "DeviceRGB"_atom ? 3 : 1;
}

struct Color {
    Held<ColorSpace> space;
    std::array<double, 4> components{};

    explicit Color(const ContentColor& color)
        : space{static_cast<ColorSpace*>(color.space)}
    {
        for (std::size_t i = 0; i < components.size(); ++i)
            components[i] = Box::toDouble(color.components[i]);
    }

    // `deviceOperators` set the colour in gray, RGB and CMYK, the last two the space and the
    // colour.
    std::string write(const std::array<const char*, 5>& operators, Resources& resources) const
    {
        if (!space)
            return {};
        std::string text;
        const bool isIndexed = space->family == "Indexed"_atom;
        if (isIndexed) {
            const CosObj object = space->toCos(resources.document());
            text.append("/").append(resources.add("ColorSpace"_atom, object));
            text.append(" ").append(operators[3]).append("\n");
        }
        const std::size_t count = componentCount(space->family);
        for (std::size_t i = 0; i < count; ++i)
            text += writeNumbers({components[i]});
        return text.append(operators[isIndexed ? 4 : count == 1 ? 0 : count - 2]).append("\n");
    }
};

struct DrawnState {
    explicit DrawnState(const GraphicsState& state)
        : fill{state.fill}
        , stroke{state.stroke}
        , record{state}
    {
    }

    std::string write(Resources& resources) const
    {
        std::string text = fill.write({"g", "rg", "k", "cs", "scn"}, resources)
            + stroke.write({"G", "RG", "K", "CS", "SCN"}, resources);
        if (record.lineWidth)
            text += writeNumbers({Box::toDouble(record.lineWidth)}) + "w\n";
        if (record.miterLimit)
            text += writeNumbers({Box::toDouble(record.miterLimit)}) + "M\n";
        if (record.lineCap)
            text += std::to_string(record.lineCap) + " J\n";
        if (record.lineJoin)
            text += std::to_string(record.lineJoin) + " j\n";
        if (record.dash.count > 0) {
            text += "[ ";
            for (std::int32_t i = 0; i < std::min(record.dash.count, 11); ++i)
                text += writeNumbers({Box::toDouble(record.dash.lengths[i])});
            text += "] " + writeNumbers({Box::toDouble(record.dash.phase)}) + "d\n";
        }
        return text;
    }

    Color fill, stroke;
    GraphicsState record;
};

struct NewElement : Element {
    std::string draw(Resources& resources) const final
    {
        return "q\n" + (state ? state->write(resources) : "") + drawInside(resources) + "Q\n";
    }
    virtual std::string drawInside(Resources& resources) const = 0;

    std::optional<DrawnState> state;
};

struct PathElement final : NewElement {
    std::string drawInside(Resources&) const override
    {
        constexpr std::int32_t strokes = 1, fills = 2, fillsEvenOdd = 4;
        const char* paint = "n\n";
        if (operation & fillsEvenOdd)
            paint = operation & strokes ? "B*\n" : "f*\n";
        else if (operation & fills)
            paint = operation & strokes ? "B\n" : "f\n";
        else if (operation & strokes)
            paint = "S\n";
        return segments + paint;
    }
    Box box() const override { return extent; }

    std::string segments;
    Box extent;
    std::int32_t operation = 0;
};

struct ImageElement final : NewElement {
    ~ImageElement() override
    {
        if (ownDocument)
            cos::closeDocument(ownDocument);
    }
    std::string drawInside(Resources& resources) const override
    {
        return writeNumbers({matrix.a, matrix.b, matrix.c, matrix.d, matrix.h, matrix.v}) + "cm\n/"
            + resources.add("XObject"_atom, image) + " Do\n";
    }
    Box box() const override { return Box{0, 0, 1, 1}.transformed(matrix); }
    CosObj object() const override { return image; }

    CosDoc ownDocument = nullptr;
    CosObj image = nullptr;
    Matrix matrix;
};

// Where the samples would be shown as their colour space has them by itself.
bool isDefaultDecode(const ImageAttributes& attributes, const ColorSpace& space)
{
    const Fixed highest = space.family == "Indexed"_atom
        ? fixedFromInt((1 << attributes.bitsPerComponent) - 1)
        : fixedOne;
    for (std::size_t i = 0; i < componentCount(space.family); ++i)
        if (attributes.decode[2 * i] != 0 || attributes.decode[2 * i + 1] != highest)
            return false;
    return true;
}

}

CosObj ColorSpace::toCos(CosDoc document) const
{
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

ContentColorSpace newColorSpace(Atom family)
{
    if (family != "DeviceGray"_atom && family != "DeviceRGB"_atom && family != "DeviceCMYK"_atom)
        raiseError(errBadParameter, "only device colour spaces have no data");
    auto* space = new ColorSpace;
    space->family = family;
    return space;
}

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

void setElementGState(ContentElement element, const GraphicsState* state)
{
    auto* made = dynamic_cast<NewElement*>(element);
    if (!made)
        raiseError(errNotSupported, "elements that were read keep their graphics state");
    made->state.emplace(*state);
}

ContentElement newPath()
{
    return new PathElement;
}

void addPathRect(ContentElement path, Fixed x, Fixed y, Fixed width, Fixed height)
{
    auto& made = *static_cast<PathElement*>(path);
    const Point corner{Box::toDouble(x), Box::toDouble(y)};
    const Point size{Box::toDouble(width), Box::toDouble(height)};
    made.segments += writeNumbers({corner.x, corner.y, size.x, size.y}) + "re\n";
    made.extent.add(corner);
    made.extent.add(Point{corner.x + size.x, corner.y + size.y});
}

void setPathPaintOp(ContentElement path, std::int32_t operation)
{
    static_cast<PathElement*>(path)->operation = operation;
}

ContentElement newImage(const ImageAttributes* attributes, const FixedMatrix* matrix,
    ContentColorSpace colorSpace, Atom filter, bool encoded, ByteStream data)
{
    const auto& space = *static_cast<ColorSpace*>(colorSpace);
    auto element = std::make_unique<ImageElement>();
    const CosDoc document = element->ownDocument = cos::newDocument();
    const CosObj dictionary = cos::newDictionary(document, false, 8);
    const auto put = [&](Atom key, CosObj value) { cos::putDictEntry(dictionary, key, value); };
    const auto name = [&](Atom value) { return cos::newName(document, false, value); };
    const auto integer
        = [&](std::int32_t value) { return cos::newInteger(document, false, value); };
    put("Type"_atom, name("XObject"_atom));
    put("Subtype"_atom, name("Image"_atom));
    put("Width"_atom, integer(attributes->width));
    put("Height"_atom, integer(attributes->height));
    put("BitsPerComponent"_atom, integer(attributes->bitsPerComponent));
    put("ColorSpace"_atom, space.toCos(document));
    put("Filter"_atom, name(filter));
    if (!isDefaultDecode(*attributes, space)) {
        const CosObj decode = cos::newArray(document, false, 8);
        for (std::size_t i = 0; i < 2 * componentCount(space.family); ++i)
            cos::putArrayItem(decode, static_cast<std::int32_t>(i),
                cos::newFixed(document, false, attributes->decode[i]));
        put("Decode"_atom, decode);
    }
    element->image = cos::newStream(document, true, data, 0, !encoded, dictionary, nullptr, -1);
    element->matrix = matrixFromFixed(*matrix);
    return element.release();
}

ContentElement newImageFromCosObj(CosObj image, const FixedMatrix* matrix)
{
    auto* element = new ImageElement;
    element->image = image;
    element->matrix = matrixFromFixed(*matrix);
    return element;
}

}
