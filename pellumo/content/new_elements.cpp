/*
 * Makes paths, images, forms, shadings and patterns from the caller's data and writes them as
 * operators. NewElement::draw surrounds an element with q and Q and puts its clip first, then its
 * state, then what the subclass draws in the space of its matrix. The setters reach an element
 * through changed, which refuses those that were read and marks the contents around it as changed.
 * A path is one flat list in which each operator is followed by its coordinates; the loops over it
 * trust that form, so setPathData checks the whole list before storing it. Patterns draw nothing
 * and serve as colours of other elements.
 */
#include "pellumo/content/new_elements.h"

#include "pellumo/core/errors.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <memory>

namespace pellumo::content {

using namespace model;

namespace {

void writeMatrix(std::string& operators, const Matrix& m)
{
    // The identity would change nothing, so no cm is written for it.
    if (m != Matrix{})
        operators += writeNumbers({m.a, m.b, m.c, m.d, m.h, m.v}) + "cm\n";
}

// What is drawn with one Do, in the space that its matrix makes.
struct XObjectElement final : NewElement {
    // Images made from samples live in a document of their own, which goes with the element. For
    // objects that came from the caller it is null, and their document stays open.
    ~XObjectElement() override
    {
        if (ownDocument)
            cos::closeDocument(ownDocument);
    }
    void drawInside(ContentWriter& writer) const override
    {
        writeMatrix(writer.operators, matrix);
        writer.operators.append("/")
            .append(writer.resources.add("XObject"_atom, xObject))
            .append(" Do\n");
    }
    Box ownBox() const override
    {
        // PDF draws an image into the unit square, so the matrix alone gives its size: 200 0 0 100
        // 50 50 covers x from 50 to 250 and y from 50 to 150. For a form, formBox has already
        // applied the form's own matrix.
        return (isForm(xObject) ? formBox(xObject) : Box{0, 0, 1, 1}).transformed(matrix);
    }
    ElementKind kind() const override
    {
        return isForm(xObject) ? ElementKind::form : ElementKind::other;
    }
    CosObj object() const override { return xObject; }

    CosDoc ownDocument = nullptr;
    CosObj xObject = nullptr;
};

struct ShadingElement final : NewElement {
    void drawInside(ContentWriter& writer) const override
    {
        writeMatrix(writer.operators, matrix);
        writer.operators.append("/")
            .append(writer.resources.add("Shading"_atom, shading))
            .append(" sh\n");
    }
    // The sh operator paints all that the clip lets through, so the extent is unlimited here and
    // NewElement::box cuts it down to the clip.
    Box ownBox() const override { return Box::everything(); }
    ElementKind kind() const override { return ElementKind::shading; }
    CosObj object() const override { return shading; }

    CosObj shading = nullptr;
};

// It is a colour, and draws nothing by itself.
struct PatternElement final : Element {
    // As this is no NewElement, it writes not even q and Q, and the setters refuse it. DrawnState
    // gets at the pattern through object(), and its empty box adds nothing to that of a content.
    void draw(ContentWriter&) const override { }
    Box box() const override { return {}; }
    ElementKind kind() const override { return ElementKind::pattern; }
    CosObj object() const override { return pattern; }

    CosObj pattern = nullptr;
};

// Where the samples would be shown as their colour space has them by itself.
bool isDefaultDecode(const ImageAttributes& attributes, const ColorSpace& space)
{
    // Samples of an Indexed space are positions in its table, so 8 bits run from 0 to 255 by
    // default and 4 bits from 0 to 15. Elsewhere the range goes from 0 to 1.
    const Fixed highest = space.family == "Indexed"_atom
        ? fixedFromInt((1 << attributes.bitsPerComponent) - 1)
        : fixedOne;
    for (std::size_t i = 0; i < std::min<std::size_t>(space.componentCount(), 4); ++i)
        if (attributes.decode[2 * i] != 0 || attributes.decode[2 * i + 1] != highest)
            return false;
    return true;
}

// A setter calls this before it alters the element. Elements that were read, patterns and null end
// in the error, since none of them is a NewElement.
NewElement& changed(ContentElement element)
{
    auto* made = dynamic_cast<NewElement*>(element);
    if (!made)
        raiseError(errNotSupported, "elements that were read stay as they are");
    if (made->owner)
        made->owner->noteChange();
    return *made;
}

PathElement& changedPath(ContentElement element)
{
    auto* path = dynamic_cast<PathElement*>(&changed(element));
    if (!path)
        raiseError(errBadParameter, "the element is no path");
    return *path;
}

// Callers pass these numbers in setPathData and they are stored unchanged, so they can't be
// renumbered.
enum PathWord : std::int32_t { moveTo, lineTo, curveTo, rectangle = 5, closePath = 6 };

// How many coordinates follow; -1 for what is no operator.
std::int32_t coordinateCount(std::int32_t word)
{
    switch (word) {
    case moveTo:
    case lineTo:
        return 2;
    case curveTo:
        return 6;
    case rectangle:
        return 4;
    case closePath:
        return 0;
    default:
        return -1;
    }
}

}

NewElement::NewElement() = default;
NewElement::~NewElement() = default;

void NewElement::draw(ContentWriter& writer) const
{
    // Goes back to the state that the page starts with, so that nothing set for elements before
    // this one shows here.
    writer.enter(nullptr);
    std::string& operators = writer.operators;
    operators += "q\n";
    if (clip) {
        // The points of the clip are transformed one by one, because a cm for them would stay in
        // force for the state and the drawing that follow. The n then ends the path without
        // painting it; the clip lasts until Q.
        clip->writeSegments(operators, clip->matrix);
        operators += clip->operation & PathElement::fillsEvenOdd ? "W* n\n" : "W n\n";
    }
    if (state)
        state->write(writer);
    drawInside(writer);
    operators += "Q\n";
}

// Where the element and its clip don't meet, the result is inside out and so counts as empty.
Box NewElement::box() const
{
    Box shown = ownBox();
    if (clip)
        shown.limitTo(clip->ownBox());
    return shown;
}

void PathElement::writeSegments(std::string& operators, const Matrix& matrix) const
{
    const auto write = [&](Point point) {
        point = matrix.apply(point);
        operators += writeNumbers({point.x, point.y});
    };
    // The re operator makes only rectangles with sides along the axes, so a matrix that turns or
    // skews needs the corners one by one.
    const bool isUpright = matrix.b == 0 && matrix.c == 0;
    for (std::size_t at = 0; at < words.size();) {
        const std::int32_t word = words[at++];
        const auto number = [&](std::size_t i) { return Box::toDouble(words[at + i]); };
        if (word == rectangle) {
            const Point corner{number(0), number(1)}, size{number(2), number(3)};
            if (isUpright) {
                write(corner);
                // The corner is moved and scaled, the size only scaled. A rectangle 10 20 30 40
                // under the matrix 2 0 0 2 5 5 becomes 25 45 60 80 re.
                operators += writeNumbers({size.x * matrix.a, size.y * matrix.d}) + "re\n";
            } else {
                write(corner);
                operators += "m\n";
                for (const Point point : {Point{corner.x + size.x, corner.y},
                         {corner.x + size.x, corner.y + size.y}, {corner.x, corner.y + size.y}}) {
                    write(point);
                    operators += "l\n";
                }
                // Three lines and the h, which draws the fourth side, close the outline just as re
                // would.
                operators += "h\n";
            }
        } else {
            const std::int32_t count = coordinateCount(word);
            for (std::size_t i = 0; i < static_cast<std::size_t>(count); i += 2)
                write({number(i), number(i + 1)});
            operators += word == moveTo ? "m\n"
                : word == lineTo        ? "l\n"
                : word == curveTo       ? "c\n"
                                        : "h\n";
        }
        // An unknown word would give -1 here and send the position astray; setPathData lets none
        // into the list.
        at += static_cast<std::size_t>(coordinateCount(word));
    }
}

void PathElement::drawInside(ContentWriter& writer) const
{
    // A painting operator needs a path before it, so an empty one writes nothing.
    if (words.empty())
        return;
    writeMatrix(writer.operators, matrix); // which stretches the line, too
    // The matrix is already in force through the cm, so the points go out as they are; applying it
    // again would count it twice.
    writeSegments(writer.operators, {});
    const char* paint = "n\n";
    // If both ways of filling are asked for, even-odd wins. Without any bit set, n drops the path
    // unpainted.
    if (operation & fillsEvenOdd)
        paint = operation & strokes ? "B*\n" : "f*\n";
    else if (operation & fills)
        paint = operation & strokes ? "B\n" : "f\n";
    else if (operation & strokes)
        paint = "S\n";
    writer.operators += paint;
}

// The control points of curves are counted like the others. A curve stays within their hull, so
// the box may be larger than the curve but doesn't cut it off.
Box PathElement::ownBox() const
{
    Box extent;
    for (std::size_t at = 0; at < words.size();) {
        const std::int32_t word = words[at++];
        const auto count = static_cast<std::size_t>(coordinateCount(word));
        Point corner;
        for (std::size_t i = 0; i < count; i += 2) {
            Point point{Box::toDouble(words[at + i]), Box::toDouble(words[at + i + 1])};
            // The second pair of a rectangle is its size, so 10 20 30 40 adds the points 10 20 and
            // 40 60.
            if (word == rectangle && i == 2)
                point = {corner.x + point.x, corner.y + point.y};
            else
                corner = point;
            extent.add(point);
        }
        at += count;
    }
    // Must come before the transformation, which would turn the inside-out box of an empty path
    // into a huge one that no longer counts as empty.
    if (extent.isEmpty())
        return extent;
    extent = extent.transformed(matrix);
    const double half = operation & strokes && state ? state->lineWidth() / 2 : 0;
    return {extent.left - half, extent.bottom - half, extent.right + half, extent.top + half};
}

void setElementGState(ContentElement element, const GraphicsState* state)
{
    // Copies the record into a DrawnState, replacing any earlier one, so later changes to the
    // caller's record have no effect.
    changed(element).state.emplace(*state);
}

void setElementMatrix(ContentElement element, const FixedMatrix* matrix)
{
    changed(element).matrix = matrixFromFixed(*matrix);
}

// The element refers to the path itself, not to a copy, and keeps it alive. Its words and matrix
// are read anew whenever the element is drawn.
void setElementClip(ContentElement element, ContentElement path)
{
    changed(element).clip = hold(&changedPath(path));
}

ContentElement newPath()
{
    return new PathElement;
}

void addPathRect(ContentElement path, Fixed x, Fixed y, Fixed width, Fixed height)
{
    auto& words = changedPath(path).words;
    words.insert(words.end(), {rectangle, x, y, width, height});
}

void setPathData(ContentElement path, const std::int32_t* words, std::int32_t count)
{
    for (std::int32_t at = 0; at < count; at += 1 + coordinateCount(words[at])) {
        const std::int32_t coordinates = coordinateCount(words[at]);
        const bool canStart = words[at] == moveTo || words[at] == rectangle;
        // The rest counts the operator too, so it must exceed the coordinates: a curve at position
        // 3 needs a count of at least 10. The first operator has to set a starting point. The step
        // to the next operator is reached only after this check, so it never adds a -1.
        if (coordinates < 0 || coordinates >= count - at || (at == 0 && !canStart))
            raiseError(errBadParameter, "this is no path");
    }
    // Comes after the checks, so that bad data leaves the old path in place. A count of zero or
    // less empties it.
    changedPath(path).words.assign(words, words + std::max(count, 0));
}

void setPathPaintOp(ContentElement path, std::int32_t operation)
{
    changedPath(path).operation = operation;
}

ContentElement newImage(const ImageAttributes* attributes, const FixedMatrix* matrix,
    ContentColorSpace colorSpace, Atom filter, bool encoded, ByteStream data)
{
    const auto& space = *static_cast<ColorSpace*>(colorSpace);
    auto element = std::make_unique<XObjectElement>();
    // The document that the image will end up in isn't known yet, so it is built in its own;
    // Resources copies it over when the element is written.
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
    const CosObj spaceObject = space.toCos(document);
    // A space that a document describes belongs there and must be copied; one made by toCos is
    // already in this document.
    put("ColorSpace"_atom,
        space.object ? cos::copyObject(spaceObject, document, true) : spaceObject);
    if (filter != Atom::none)
        put("Filter"_atom, name(filter));
    // Decode holds a lowest and a highest value per component, six numbers for RGB, and is left
    // out where it would say what holds anyway.
    if (!isDefaultDecode(*attributes, space)) {
        const CosObj decode = cos::newArray(document, false, 8);
        for (std::size_t i = 0; i < 2 * std::min<std::size_t>(space.componentCount(), 4); ++i)
            cos::putArrayItem(decode, static_cast<std::int32_t>(i),
                cos::newFixed(document, false, attributes->decode[i]));
        put("Decode"_atom, decode);
    }
    // Data that is already encoded goes in as it is; plain data still has to pass through the
    // filter, as in newStreamOf.
    element->xObject = cos::newStream(document, true, data, 0, !encoded, dictionary, nullptr, -1);
    element->matrix = matrixFromFixed(*matrix);
    return element.release();
}

// Refers to the caller's object without copying it, so its document has to stay open as long as
// the element is used. Forms are made through here as well, and are told apart by their Subtype.
ContentElement newImageFromCosObj(CosObj image, const FixedMatrix* matrix)
{
    auto* element = new XObjectElement;
    element->xObject = image;
    element->matrix = matrixFromFixed(*matrix);
    return element;
}

// Changes the dictionary of the image itself, so the mask shows wherever that stream is drawn. Two
// images from newImage lie in different documents, in which case the mask is copied into that of
// the image.
void setImageSoftMask(ContentElement image, ContentElement mask)
{
    const CosObj stream = static_cast<Element*>(image)->object();
    const CosObj samples = static_cast<Element*>(mask)->object();
    if (!isKind(stream, CosKind::stream) || !isKind(samples, CosKind::stream))
        raiseError(errBadParameter, "an image was expected");
    const CosDoc document = cos::getObjectDoc(stream);
    cos::putDictEntry(stream, "SMask"_atom,
        cos::getObjectDoc(samples) == document ? samples
                                               : cos::copyObject(samples, document, true));
}

ContentElement newFormElement(CosObj form, CosObj resources, const FixedMatrix* matrix)
{
    // Resources that the form already has take precedence. The others are entered in the form
    // itself, not just in this element.
    if (isDictionary(resources) && !isDictionary(entryOf(form, "Resources"_atom)))
        cos::putDictEntry(form, "Resources"_atom, resources);
    return newImageFromCosObj(form, matrix);
}

ContentElement newPattern(CosObj stream)
{
    auto* element = new PatternElement;
    element->pattern = stream;
    return element;
}

// The matrix places the coordinates of the shading; how much of the page it covers is up to the
// clip from setElementClip.
ContentElement newShading(CosObj shading, const FixedMatrix* matrix)
{
    auto* element = new ShadingElement;
    element->shading = shading;
    element->matrix = matrixFromFixed(*matrix);
    return element;
}

}
