#pragma once

#include "pellumo/api/font_engine_handles.h"
#include "pellumo/api/types.h"

#include <cstddef>
#include <cstdint>

// Toq, the host's graphics manager. CoreTool.getFrameworkProc finds each interface under its
// `name`.
//
// A port stands for what is painted on: a draw context, a page, or the cell of a pattern. Whoever
// lends one says how long it holds; what is painted stays. In it y grows downwards: texts stand
// upright, and the first row of a picture is on top. Paths, matrices and lengths are in its units.
//
// Paints, pictures and texts may be released as soon as they were set or drawn. What fails throws
// NEF_T_NMT::CNEFError.

struct TOQObjectRecord {
    virtual ~TOQObjectRecord() = default;
    int references = 1;
};
struct TOQPaintRecord : TOQObjectRecord { };
struct TOQImageRecord : TOQObjectRecord { };
struct TOQPortRecord : TOQObjectRecord { };

using TOQObject = TOQObjectRecord*;
using TOQPaint = TOQPaintRecord*;
using TOQImage = TOQImageRecord*;
using TOQPort = TOQPortRecord*;

struct TOQColour {
    float red = 0, green = 0, blue = 0; // 0 to 1
};

// x' = a x + c y + tx, y' = b x + d y + ty
struct TOQMatrix {
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
};

struct TOQBaseInterface {
    static constexpr char name[] = "TOQBaseInterface";

    void (*AddRef)(TOQObject object);
    void (*Release)(TOQObject object);
};

enum class TOQLineCap : std::int32_t { butt, round, square };
enum class TOQContent : std::int32_t { lineArt, images, text };

struct TOQPortInterface {
    static constexpr char name[] = "TOQPortInterface";

    // As long as the context lives. Its 0,0 is the corner of the area that the context covers. The
    // same port as PeluViewUserInterface.drawWithGraphicsPort lends.
    TOQPort (*FromDrawContext)(DrawContext context);

    void (*NewPath)(TOQPort port);
    void (*MoveTo)(TOQPort port, float x, float y);
    void (*LineTo)(TOQPort port, float x, float y);
    void (*CurveTo)(TOQPort port, float x1, float y1, float x2, float y2, float x, float y);
    void (*ClosePath)(TOQPort port);
    void (*Rect)(TOQPort port, float left, float top, float right, float bottom);
    // These two use the path up; clipping leaves it. A line of width 0 is none.
    void (*Fill)(TOQPort port);
    void (*Stroke)(TOQPort port);
    void (*Clip)(TOQPort port); // to what both the path and the clip before it cover
    void (*Image)(TOQPort port, TOQImage image, const TOQMatrix& matrix); // a unit is one pixel
    void (*Show)(TOQPort port, TpxText text); // its first glyph at 0,0

    void (*GSave)(TOQPort port);
    void (*GRestore)(TOQPort port);
    // These come before the matrix that holds already; setting one takes its place. That of a
    // page's port leads from its page space to the device.
    void (*Translate)(TOQPort port, float x, float y);
    void (*Scale)(TOQPort port, float x, float y);
    void (*Rotate)(TOQPort port, float degrees); // clockwise, as y grows downwards
    void (*SetMatrix)(TOQPort port, const TOQMatrix& matrix);
    TOQMatrix (*GetMatrix)(TOQPort port);
    void (*SetLineWidth)(TOQPort port, float width);
    void (*SetLineDash)(TOQPort port, const float* lengths, std::size_t count, float phase);
    void (*SetLineCap)(TOQPort port, TOQLineCap cap);
    void (*SetStrokeAdjust)(TOQPort port, bool isOn);
    void (*SetAlpha)(TOQPort port, float opacity);
    void (*SetColorServer)(TOQPort port, TOQPaint paint); // for fills, lines and texts
    void (*SetOptions)(TOQPort port, TOQContent content); // how its edges are smoothed
};

// Two colours, from one point, or circle, to the other.
struct TOQShading {
    TOQColour from, to;
    float x0 = 0, y0 = 0, radius0 = 0;
    float x1 = 0, y1 = 0, radius1 = 0;
};

struct TOQPaintInterface {
    static constexpr char name[] = "TOQPaintInterface";

    TOQPaint (*NewConstantServer)(const TOQColour& colour);
    TOQPaint (*NewAxialShadingServer)(const TOQShading& shading); // goes on at both ends
    TOQPaint (*NewRadialShadingServer)(const TOQShading& shading); // ends with the outer circle
    // What is painted on the port makes a cell of that size, which is repeated in all directions.
    TOQPort (*NewDisplayListPort)();
    TOQPaint (*NewPatternServer)(TOQPort cell, float width, float height);
};

struct TOQImageData {
    enum class Model : std::int32_t { gray, rgb, rgba, indexed }; // 8 bits a component, but for
    Model model = Model::rgb; // indexed ones, whose indices may have 1, 2 or 4, too
    std::int32_t width = 0, height = 0;
    std::int32_t bitsPerPixel = 24;
    std::size_t bytesPerRow = 0;
    const std::uint8_t* pixels = nullptr; // copied
    const std::uint8_t* palette = nullptr; // red, green, blue; an index beyond it is black
    std::size_t paletteCount = 0;
    const std::uint8_t* transparent = nullptr; // the samples of the colour that shows the ground
};

struct TOQImageInterface {
    static constexpr char name[] = "TOQImageInterface";

    TOQImage (*NewImage)(const TOQImageData& data);
};
