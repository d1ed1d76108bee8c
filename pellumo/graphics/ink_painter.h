#pragma once

#include "pellumo/graphics/painting_library.h"
#include "pellumo/graphics/port/ink.h"

#include <map>

namespace pellumo::graphics {

enum class InkDevice { screen, paper, cell };

// Paints on Cairo contexts, a unit of the port on one of theirs. A font that can't be read costs
// its own text alone.
class InkPainter : PaintingLibrary {
public:
    explicit InkPainter(InkDevice device);
    ~InkPainter();
    InkPainter(const InkPainter&) = delete;

    void paint(cairo_t* context, const Ink& ink);

private:
    struct Font;

    void paintOpaque(const Ink& ink);
    void addPath(const Path& path, bool isThinLine = false);
    void transform(const TOQMatrix& matrix);
    void setPaint(const InkStyle& style);
    void setSource(cairo_pattern_t* pattern, const TOQMatrix& matrix);
    void stroke(const Ink& ink);
    void paintPicture(const Ink& ink);
    void paintText(const Ink& ink);
    Font& fontOf(TpxFont font);

    cairo_t* to_ = nullptr;
    const InkDevice device_;
    std::map<TpxFont, Font> fonts_;
};

}
