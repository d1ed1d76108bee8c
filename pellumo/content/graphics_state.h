#pragma once

#include "pellumo/content/content_writer.h"
#include "pellumo/content/elements.h"
#include "pellumo/fonts/counted.h"

#include <array>

// What an element that is made here is drawn with.

namespace pellumo::content {

using fonts::Counted;
using fonts::hold;

// A device space, an Indexed space over one, or whatever a document describes.
struct ColorSpace final : ContentColorSpaceRecord {
    Atom family = Atom::none;
    CosObj object = nullptr; // of a document; null for the first two kinds
    Atom base = Atom::none; // for Indexed, with what follows
    std::int32_t highestIndex = 0;
    std::string lookup;

    bool isDevice() const;
    std::size_t componentCount() const; // of a colour; not of a pattern's
    CosObj toCos(CosDoc document) const;
    const std::string& nameIn(Resources& resources) const;
};

struct ExtGState final : ContentExtGStateRecord {
    Fixed fillOpacity = fixedOne, strokeOpacity = fixedOne;
};

// A copy of the caller's record that holds what it refers to.
class DrawnState {
public:
    explicit DrawnState(const GraphicsState& state);

    void write(ContentWriter& writer) const;
    double lineWidth() const;

private:
    struct Color {
        Counted<ColorSpace> space;
        Counted<Element> pattern;
        std::array<double, 10> components{};

        explicit Color(const ContentColor& color);
        // `operators` set the colour in gray, RGB and CMYK, the last two the space and the colour.
        void write(ContentWriter& writer, const std::array<const char*, 5>& operators) const;
    };

    Color fill_, stroke_;
    Counted<ExtGState> opacity_;
    DashPattern dash_;
    Fixed lineWidth_, miterLimit_;
    std::int32_t lineCap_, lineJoin_;
};

ContentColorSpace newColorSpace(Atom family);
ContentColorSpace newColorSpaceFromCos(CosObj space);
ContentColorSpace newColorSpaceFromData(Atom family, const IndexedSpaceData* data);
ContentExtGState newExtGState(CosDoc document);
void setExtGStateFillOpacity(ContentExtGState state, Fixed opacity);
void setExtGStateStrokeOpacity(ContentExtGState state, Fixed opacity);

}
