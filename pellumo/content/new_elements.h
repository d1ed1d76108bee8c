/*
 * Declares elements that are built in memory, and the routines that make and change them through
 * handles. NewElement settles draw and box for its kinds and leaves drawInside and ownBox to them,
 * so a kind supplies its own operators and bounds while state, clip and matrix stay in the base.
 * PathElement is a kind of its own and also what a clip holds, which is why its name comes before
 * the base.
 */
#pragma once

#include "pellumo/content/graphics_state.h"

#include <optional>

// Elements that are made here, not read.

namespace pellumo::content {

struct PathElement;

struct NewElement : Element {
    NewElement();
    ~NewElement() override;

    void draw(ContentWriter& writer) const final;
    virtual void drawInside(ContentWriter& writer) const = 0;
    Box box() const final;
    virtual Box ownBox() const = 0;

    // Empty until a state is set, so no state can be told from a default one.
    std::optional<DrawnState> state;
    Counted<PathElement> clip;
    Matrix matrix;
};

struct PathElement final : NewElement {
    // Separate bits, so they can be joined: 1 | 2 = 3 both strokes and fills. 0 has none of them.
    enum Operation : std::int32_t { strokes = 1, fills = 2, fillsEvenOdd = 4 };

    void drawInside(ContentWriter& writer) const override;
    // The caller passes the matrix, which need not be the element's own.
    void writeSegments(std::string& operators, const Matrix& matrix) const;
    Box ownBox() const override;

    std::vector<std::int32_t> words; // as setPathData takes them
    std::int32_t operation = 0;
};

// The routines behind the entries of the same names.
void setElementGState(ContentElement element, const GraphicsState* state);
void setElementMatrix(ContentElement element, const FixedMatrix* matrix);
void setElementClip(ContentElement element, ContentElement path);
ContentElement newPath();
void addPathRect(ContentElement path, Fixed x, Fixed y, Fixed width, Fixed height);
void setPathData(ContentElement path, const std::int32_t* words, std::int32_t count);
void setPathPaintOp(ContentElement path, std::int32_t operation);
ContentElement newImage(const ImageAttributes* attributes, const FixedMatrix* matrix,
    ContentColorSpace colorSpace, Atom filter, bool encoded, ByteStream data);
ContentElement newImageFromCosObj(CosObj image, const FixedMatrix* matrix);
void setImageSoftMask(ContentElement image, ContentElement mask);
ContentElement newFormElement(CosObj form, CosObj resources, const FixedMatrix* matrix);
ContentElement newPattern(CosObj stream);
ContentElement newShading(CosObj shading, const FixedMatrix* matrix);
ContentElement newText();
void addText(ContentElement text, const std::uint8_t* bytes, std::int32_t length, ContentFont font,
    const GraphicsState* state, const TextState* textState, const FixedMatrix* matrix);
void setActualText(ContentElement text, const char* bytes, std::int32_t length);

}
