/*
 * Records what callers paint through tables of functions, without drawing a pixel. Path calls add
 * points that the port's matrix has already transformed; painting calls copy the port's current
 * style into an `Ink`, work out the area it may touch and hand it to the port's sink. A cell
 * port's sink gathers the inks in the port, from where a pattern paint takes them. Painting with
 * numbers out of range is dropped silently, whereas bad ports, paints and pictures raise an error.
 * `findGraphicsInterface` gives out the tables by name.
 */
#include "pellumo/graphics/port/port.h"

#include "pellumo/api/framework_error.h"
#include "pellumo/api/picture_file.h"
#include "pellumo/fonts/counted.h"
#include "pellumo/fonts/engine/engine_font.h"
#include "pellumo/fonts/engine/interfaces.h"
#include "pellumo/graphics/photos.h"
#include "pellumo/graphics/rects.h"
#include "pellumo/support/memory.h"
#include "pellumo/view/drawing.h"

#include <cmath>
#include <limits>
#include <span>
#include <utility>

namespace pellumo::graphics {
namespace {

// Cairo has 23 bits before the point. Pictures are limited, too.
constexpr float farthest = 1 << 22;
constexpr std::int32_t largestPicture = 32767;
// Compared with the size of the em in units of the port, after both the text's matrix and the
// port's.
constexpr float largestLetter = 16384;
constexpr std::size_t deepest = 1000; // states that are saved at one time
constexpr float mostDashes = 100'000; // along one path; more of them are a plain line

struct GraphicsError final : NEFErrorInterface {
    explicit GraphicsError(const char* message)
        : message{message}
    {
    }
    const char* GetErrorMessage() const override { return message; }
    const char* GetComponent() const override { return "Toq"; }
    std::int32_t GetID() const override { return 0; }
    void* GetErrorInfo() const override { return nullptr; }

    // The text isn't copied, so it has to outlive the error, as the string literals passed here
    // do.
    const char* message;
};

[[noreturn]] void raiseGraphicsError(const char* message)
{
    throw NEF_T_NMT::CNEFError{std::make_shared<GraphicsError>(message)};
}

template <class Record, class Base> Kept<Record> keep(Base* object)
{
    if (!object)
        return nullptr;
    // The hold hands its pointer over to a shared one that ends with `Uncount`, so the object's
    // count goes down once, when the last copy of the result is gone. The cast isn't checked: the
    // object must really be a `Record`.
    return {static_cast<Record*>(fonts::hold(object).release()), fonts::Uncount{}};
}

PortRecord& portOf(TOQPort port)
{
    if (!port)
        raiseGraphicsError("there is no such port");
    return *static_cast<PortRecord*>(port);
}

// `first` comes before `then`.
TOQMatrix multiply(const TOQMatrix& first, const TOQMatrix& then)
{
    // Points are rows, multiplied from the left. Doubling and then moving by 10 gives a = 2 and tx
    // = 10, so x = 3 lands at 16; the other way round it would land at 26.
    return {first.a * then.a + first.b * then.c, first.a * then.b + first.b * then.d,
        first.c * then.a + first.d * then.c, first.c * then.b + first.d * then.d,
        first.tx * then.a + first.ty * then.c + then.tx,
        first.tx * then.b + first.ty * then.d + then.ty};
}

InkPoint apply(const TOQMatrix& matrix, float x, float y)
{
    return {matrix.a * x + matrix.c * y + matrix.tx, matrix.b * x + matrix.d * y + matrix.ty};
}

bool isWithinReach(std::initializer_list<float> numbers)
{
    for (const float number : numbers)
        if (!(std::abs(number) <= farthest)) // which no NaN is
            return false;
    return true;
}

// Something is left of what it is applied to, also after rounding.
bool isUsable(const TOQMatrix& m)
{
    constexpr double smallest = 1e-6;
    // The determinant divided by both lengths is the sine of the angle between the axes, so the
    // last test is about their direction and not their size. An even scale of 0.001 passes, while
    // {1, 0, 1, 0, 0, 0}, with both axes along x, fails.
    const double across = std::hypot(m.a, m.b), down = std::hypot(m.c, m.d);
    return isWithinReach({m.a, m.b, m.c, m.d, m.tx, m.ty}) && across > smallest && down > smallest
        && std::abs(double{m.a} * m.d - double{m.b} * m.c) > smallest * across * down;
}

float largestScale(const TOQMatrix& matrix)
{
    return std::max(std::hypot(matrix.a, matrix.b), std::hypot(matrix.c, matrix.d));
}

struct Extent {
    // The sides start inside out so that the first point sets all four. Without a point they stay
    // so, left beyond right.
    float left = farthest, top = farthest, right = -farthest, bottom = -farthest;

    void add(const InkPoint& point)
    {
        left = std::min(left, point.x), right = std::max(right, point.x);
        top = std::min(top, point.y), bottom = std::max(bottom, point.y);
    }
    void add(const TOQMatrix& matrix, const TpxBox& box)
    {
        // All four corners count, since after a turn any of them may be the outermost.
        for (const float x : {box.x0, box.x1})
            for (const float y : {box.y0, box.y1})
                add(apply(matrix, x, y));
    }
    DeviceRect grownBy(float margin) const
    {
        // The clamp comes before the cast because converting a float that doesn't fit the integer
        // is undefined.
        const auto whole = [](float value) {
            return static_cast<std::int32_t>(std::clamp(value, -farthest, farthest));
        };
        // Rounded outwards, so 1.2 to 3.1 becomes 1 to 4 and no touched unit is cut off.
        return {whole(std::floor(left - margin)), whole(std::floor(top - margin)),
            whole(std::ceil(right + margin)), whole(std::ceil(bottom + margin))};
    }
};

std::size_t pointCount(const PathStep& step)
{
    // The other points of a step stay zero. Counting them would stretch each extent to the origin.
    return step.what == PathStep::close ? 0 : step.what == PathStep::curve ? 3 : 1;
}

Extent extentOf(const Path& path)
{
    Extent extent;
    for (const PathStep& step : path)
        for (const InkPoint& point : std::span{step.points, pointCount(step)})
            extent.add(point);
    return extent;
}

bool isWithinReach(const Path& path)
{
    for (const PathStep& step : path)
        for (const InkPoint& point : std::span{step.points, pointCount(step)})
            if (!isWithinReach({point.x, point.y}))
                return false;
    return true;
}

void addStep(TOQPort handle, PathStep::What what, std::initializer_list<InkPoint> points)
{
    PortRecord& port = portOf(handle);
    PathStep& step = port.path.emplace_back(PathStep{what, {}});
    std::size_t i = 0;
    // Points are transformed as they arrive, so a later change of the matrix leaves them where
    // they are, and one path may mix several matrices.
    for (const auto [x, y] : points)
        step.points[i++] = apply(port.style.matrix, x, y);
}

void addInk(PortRecord& port, Ink ink, const DeviceRect& area)
{
    // A constant colour has no place, so its matrix doesn't matter. A gradient or a cell under a
    // collapsed matrix can't be laid out, and then nothing is painted.
    const PaintRecord* const paint = ink.style.paint.get();
    if (paint && paint->kind != PaintRecord::constant && !isUsable(ink.style.paintMatrix))
        return;
    ink.area = area;
    // This narrows the area by the bounds of each clip alone. The exact clips stay in the ink's
    // style for whoever draws it.
    for (const Kept<Path>& clip : ink.style.clips)
        ink.area = intersection(ink.area, extentOf(*clip).grownBy(0));
    if (!isEmpty(ink.area))
        port.sink(std::make_shared<const Ink>(std::move(ink)));
}

void fill(TOQPort handle)
{
    PortRecord& port = portOf(handle);
    // The path leaves the port before the tests, so painting ends it even when nothing is
    // recorded. `clip` differs: it leaves the path in place.
    Path path = std::exchange(port.path, {});
    if (path.empty() || !isWithinReach(path))
        return;
    const DeviceRect area = extentOf(path).grownBy(0);
    addInk(port, {Ink::fill, port.style, std::move(path)}, area);
}

void stroke(TOQPort handle)
{
    PortRecord& port = portOf(handle);
    Path path = std::exchange(port.path, {});
    const InkStyle& style = port.style;
    // The width in units of the port: 2 at a scale of 3 is 6. The negated test below also turns
    // away a NaN.
    const float scale = largestScale(style.matrix), reach = style.lineWidth * scale;
    if (path.empty() || !isWithinReach(path) || !isUsable(style.matrix) || !(reach > 0)
        || reach > farthest)
        return;
    constexpr float longestMitre = 10; // of the width of the line
    // Measured here because the next step moves the path away.
    const Extent extent = extentOf(path);
    Ink ink{Ink::stroke, style, std::move(path)};
    float period = 0;
    for (const float dash : style.dashes)
        period += dash * scale;
    // Half the outline of the bounds, times the number of steps, is a rough guess at the path's
    // length. For bounds of 600 by 800, 10 steps and a period of 0.1 it is 14,000, more than
    // 100,000 periods, which are 10,000, so the line becomes plain. Only the ink's copy of the
    // style loses its dashes; the port keeps them for the next line.
    const float length = extent.right - extent.left + extent.bottom - extent.top;
    if (length * static_cast<float>(ink.path.size()) > mostDashes * period)
        ink.style.dashes.clear();
    // A sharp corner may reach half the width times the mitre limit: a width of 6 grows the area
    // by 1 + 3 * 10 = 31 on each side.
    addInk(port, std::move(ink), extent.grownBy(1 + reach / 2 * longestMitre));
}

void clip(TOQPort handle)
{
    // The path is copied and stays in the port, so it can be filled or stroked next. Clips only
    // add up; as part of the style they go away again with `GRestore`.
    PortRecord& port = portOf(handle);
    // What can't be told hides nothing.
    if (isWithinReach(port.path))
        port.style.clips.push_back(std::make_shared<const Path>(port.path));
}

void drawImage(TOQPort handle, TOQImage image, const TOQMatrix& matrix)
{
    PortRecord& port = portOf(handle);
    const auto picture = keep<PictureRecord>(image);
    Ink ink{Ink::picture, port.style};
    ink.image = picture;
    // The picture's own matrix comes first, then the port's. One pixel is one unit before both.
    ink.style.matrix = multiply(matrix, port.style.matrix);
    if (!picture || !isUsable(ink.style.matrix))
        return;
    Extent extent;
    extent.add(ink.style.matrix,
        {0, 0, static_cast<float>(picture->width), static_cast<float>(picture->height)});
    addInk(port, std::move(ink), extent.grownBy(1));
}

const TpxTextContents& contentsOf(TpxText text)
{
    // Looked up once, with the first text, and then kept.
    static const auto* texts = static_cast<const TpxNewTextInterface*>(
        fonts::findFontEngineInterface(TpxNewTextInterface::name));
    return *texts->GetContents(text);
}

void show(TOQPort handle, TpxText text)
{
    PortRecord& port = portOf(handle);
    if (!text)
        return;
    const TpxTextContents& contents = contentsOf(text);
    const TpxMatrix& own = contents.matrix;
    // Leads from the em to the units that the port's matrix starts from; `letter` goes on to those
    // of the port.
    const TOQMatrix em{own.a, own.b, own.c, own.d, own.tx, own.ty};
    const TOQMatrix letter = multiply(em, port.style.matrix);
    if (contents.count == 0 || !isUsable(em) || !isUsable(port.style.matrix) || !isUsable(letter)
        || largestScale(letter) > largestLetter)
        return;
    // Thousandths of the em, growing upwards; some fonts say too little.
    const TpxBox box = fonts::EngineFont::of(contents.font).fontBox();
    // The signs change because y grows downwards here, and the sides are widened to a least size.
    // A box from -100, -200 to 1200, 900 becomes -0.5, -1 to 1.5, 0.5.
    const TpxBox reach{std::min(box.x0 / 1000, -0.5F), -std::max(box.y1 / 1000, 1.0F),
        std::max(box.x1 / 1000, 1.5F), -std::min(box.y0 / 1000, -0.5F)};
    Extent extent;
    for (const TpxRunGlyph& glyph : std::span{contents.glyphs, contents.count}) {
        // One glyph out of reach drops the whole text, not just itself.
        if (!isWithinReach({glyph.x, glyph.y}))
            return;
        TOQMatrix placed = letter;
        // A glyph's place goes through the port's matrix alone, not the em's. That matrix's own
        // shift is taken off again as `letter` has it already: with a scale of 2 and a shift of
        // 100, a glyph at 20 goes to 140 and adds 40.
        const InkPoint place = apply(port.style.matrix, glyph.x, glyph.y);
        placed.tx += place.x - port.style.matrix.tx;
        placed.ty += place.y - port.style.matrix.ty;
        extent.add(placed, reach);
    }
    Ink ink{Ink::text, port.style};
    ink.letters = keep<TpxTextRecord>(text);
    addInk(port, std::move(ink), extent.grownBy(1));
}

void rotate(TOQPort port, float degrees)
{
    // Right angles are exact.
    const int quarters = static_cast<int>(std::lround(std::fmod(degrees, 360) / 90));
    const bool isRight = std::fmod(degrees, 90) == 0;
    constexpr float sines[] = {0, 1, 0, -1};
    const double angle = degrees * 3.14159265358979323846 / 180;
    // For -90 degrees `quarters` is -1, and -1 & 3 is 3: the sine is -1 and the cosine sines[0],
    // which is 0. std::cos would leave a tiny rest, and the edges would no longer be straight.
    const float sine = isRight ? sines[quarters & 3] : static_cast<float>(std::sin(angle));
    const float cosine = isRight ? sines[(quarters + 1) & 3] : static_cast<float>(std::cos(angle));
    TOQMatrix& matrix = portOf(port).style.matrix;
    // The turn goes before the matrix held so far, so it is about the port's current origin.
    // `Translate` and `Scale` work alike.
    matrix = multiply({cosine, sine, -sine, cosine, 0, 0}, matrix);
}

void setLineDash(TOQPort port, const float* lengths, std::size_t count, float phase)
{
    InkStyle& style = portOf(port).style;
    style.dashes.assign(lengths, lengths + count);
    style.dashPhase = phase;
    bool leadsOn = isWithinReach({phase});
    float sum = 0;
    for (const float length : style.dashes) {
        leadsOn = leadsOn && length >= 0 && length <= farthest;
        sum += length;
    }
    // One bad length or phase, or lengths that add up to 0, make the line plain. The negated test
    // also catches a sum that is NaN.
    if (!leadsOn || !(sum > 0))
        style.dashes.clear();
}

TOQBaseInterface base{
    .AddRef = [](TOQObject object) { ++object->references; },
    .Release =
        [](TOQObject object) {
            // Null is let through. The count goes down by the same `Uncount` that `keep` gives its
            // pointers.
            if (object)
                fonts::Uncount{}(object);
        },
};

TOQPortInterface ports{
    .FromDrawContext = [](DrawContext context) -> TOQPort {
        TOQPort port = view::graphicsPortOf(context);
        // The call raises and doesn't return; the comma only gives this branch the type of a port.
        return port ? port : (raiseGraphicsError("there is no such context"), nullptr);
    },
    .NewPath = [](TOQPort port) { portOf(port).path.clear(); },
    .MoveTo =
        [](TOQPort port, float x, float y) {
            addStep(port, PathStep::move, {{x, y}});
        },
    .LineTo =
        [](TOQPort port, float x, float y) {
            addStep(port, PathStep::line, {{x, y}});
        },
    .CurveTo =
        [](TOQPort port, float x1, float y1, float x2, float y2, float x, float y) {
            addStep(port, PathStep::curve, {{x1, y1}, {x2, y2}, {x, y}});
        },
    .ClosePath = [](TOQPort port) { addStep(port, PathStep::close, {}); },
    .Rect =
        [](TOQPort port, float left, float top, float right, float bottom) {
            // Each corner is transformed by itself, so under a turned matrix this is a turned
            // rectangle. It joins the path that is there and doesn't start a new one.
            addStep(port, PathStep::move, {{left, top}});
            addStep(port, PathStep::line, {{right, top}});
            addStep(port, PathStep::line, {{right, bottom}});
            addStep(port, PathStep::line, {{left, bottom}});
            addStep(port, PathStep::close, {});
        },
    .Fill = fill,
    .Stroke = stroke,
    .Clip = clip,
    .Image = drawImage,
    .Show = show,
    .GSave =
        [](TOQPort handle) {
            PortRecord& port = portOf(handle);
            if (port.saved.size() >= deepest)
                raiseGraphicsError("too many states are saved");
            // The style holds matrix, clips, paint and line settings. The path isn't part of it,
            // so it outlasts a restore unchanged.
            port.saved.push_back(port.style);
        },
    .GRestore =
        [](TOQPort handle) {
            PortRecord& port = portOf(handle);
            // A restore without a save changes nothing and raises no error.
            if (port.saved.empty())
                return;
            port.style = std::move(port.saved.back());
            port.saved.pop_back();
        },
    .Translate =
        [](TOQPort port, float x, float y) {
            TOQMatrix& matrix = portOf(port).style.matrix;
            // The shift is in current units: after a scale of 2, a shift of 5 moves the origin by
            // 10 units of the port.
            matrix = multiply({1, 0, 0, 1, x, y}, matrix);
        },
    .Scale =
        [](TOQPort port, float x, float y) {
            TOQMatrix& matrix = portOf(port).style.matrix;
            matrix = multiply({x, 0, 0, y, 0, 0}, matrix);
        },
    .Rotate = rotate,
    .SetMatrix = [](TOQPort port, const TOQMatrix& matrix) { portOf(port).style.matrix = matrix; },
    .GetMatrix = [](TOQPort port) { return portOf(port).style.matrix; },
    .SetLineWidth = [](TOQPort port, float width) { portOf(port).style.lineWidth = width; },
    .SetLineDash = setLineDash,
    .SetLineCap = [](TOQPort port, TOQLineCap cap) { portOf(port).style.cap = cap; },
    .SetStrokeAdjust = [](TOQPort port, bool isOn) { portOf(port).style.strokeAdjust = isOn; },
    .SetAlpha
    = [](TOQPort port,
          float opacity) { portOf(port).style.alpha = opacity >= 0 ? std::min(opacity, 1.0F) : 0; },
    .SetColorServer =
        [](TOQPort port, TOQPaint paint) {
            InkStyle& style = portOf(port).style;
            style.paint = keep<PaintRecord>(paint);
            // Gradients and cells stay where they were when the paint was set, even if the matrix
            // changes before something is painted.
            style.paintMatrix = style.matrix;
        },
    .SetOptions = [](TOQPort, TOQContent) {}, // all edges are smoothed alike
};

TOQPaint newPaint(PaintRecord::Kind kind, const TOQShading& shading)
{
    const auto isColour = [](const TOQColour& colour) {
        return isWithinReach({colour.red, colour.green, colour.blue});
    };
    // Tested before the paint is made, so raising leaves no object behind. Radii may not be
    // negative; colours are only kept within reach here, not between 0 and 1.
    if (!isColour(shading.from) || !isColour(shading.to)
        || !isWithinReach({shading.x0, shading.y0, shading.x1, shading.y1})
        || !(shading.radius0 >= 0 && shading.radius0 <= farthest)
        || !(shading.radius1 >= 0 && shading.radius1 <= farthest))
        raiseGraphicsError("no paint has such numbers");
    auto* const paint = new PaintRecord;
    paint->kind = kind;
    paint->shading = shading;
    return paint;
}

TOQPort newCellPort()
{
    auto* const port = new PortRecord{{}};
    // The sink belongs to the port and so holds a bare pointer to it. A counted one would have the
    // port keep itself alive.
    port->sink = [port](Kept<Ink> ink) { port->cell.push_back(std::move(ink)); };
    return port;
}

TOQPaint newCellPaint(TOQPort cell, float width, float height)
{
    if (!(width > 0 && width <= largestPicture && height > 0 && height <= largestPicture))
        raiseGraphicsError("no cell has that size");
    auto* const paint = new PaintRecord;
    paint->kind = PaintRecord::cell;
    // The list is copied as it is now, sharing the inks. What is painted on the cell's port later
    // doesn't reach this paint.
    paint->inks = portOf(cell).cell;
    paint->width = width;
    paint->height = height;
    return paint;
}

TOQPaintInterface paints{
    .NewConstantServer
    = [](const TOQColour& colour) { return newPaint(PaintRecord::constant, {.from = colour}); },
    .NewAxialShadingServer
    = [](const TOQShading& shading) { return newPaint(PaintRecord::axial, shading); },
    .NewRadialShadingServer
    = [](const TOQShading& shading) { return newPaint(PaintRecord::radial, shading); },
    .NewDisplayListPort = newCellPort,
    .NewPatternServer = newCellPaint,
};

struct Sample {
    // From 0 to 255, with the colours not yet multiplied by alpha.
    std::uint32_t red = 0, green = 0, blue = 0, alpha = 255;
};

Sample readSample(const TOQImageData& data, const std::uint8_t* row, std::size_t x)
{
    using enum TOQImageData::Model;
    const auto bits = static_cast<std::size_t>(data.bitsPerPixel);
    // For pixels smaller than a byte this is the byte that holds the pixel: with 2 bits, x = 5 is
    // in byte 10 / 8 = 1.
    const std::uint8_t* const at = row + x * bits / 8;
    const auto isClear = [&](std::initializer_list<std::uint32_t> samples) {
        // The transparent colour is compared with the raw samples, for a palette with the index
        // and not its colour. It must have one number for grey and indexed pixels and three for
        // rgb.
        return data.transparent && std::equal(samples.begin(), samples.end(), data.transparent);
    };
    switch (data.model) {
    case gray:
        return {at[0], at[0], at[0], isClear({at[0]}) ? 0U : 255U};
    case rgb:
        return {at[0], at[1], at[2], isClear({at[0], at[1], at[2]}) ? 0U : 255U};
    case rgba:
        return {at[0], at[1], at[2], at[3]};
    case indexed:
        break;
    }
    // The first pixel has the highest bits. With 2 bits and x = 5 the shift is 8 - 2 - 10 % 8 = 4,
    // and the mask of 3 leaves the second pair of the byte.
    const std::uint32_t index = (at[0] >> (8 - bits - x * bits % 8)) & ((1U << bits) - 1);
    Sample sample{.alpha = isClear({index}) ? 0U : 255U};
    // An index beyond the palette stays black, and nothing is read past the palette's end.
    if (index < data.paletteCount) {
        const std::uint8_t* const colour = data.palette + std::size_t{index} * 3;
        sample.red = colour[0], sample.green = colour[1], sample.blue = colour[2];
    }
    return sample;
}

TOQImage newImage(const TOQImageData& data)
{
    using enum TOQImageData::Model;
    const auto fits = [&](std::initializer_list<int> sizes) {
        return std::ranges::find(sizes, data.bitsPerPixel) != sizes.end();
    };
    const auto width = static_cast<std::size_t>(data.width);
    // The order matters: `width` was cast before the sign was known, and is used only in the last
    // test, after the sizes are proved. A row of 10 pixels with 1 bit needs (10 + 7) / 8 = 2
    // bytes; longer rows may have padding.
    if (data.width <= 0 || data.width > largestPicture || data.height <= 0
        || data.height > largestPicture || !data.pixels
        || !(data.model == gray      ? fits({8})
                : data.model == rgb  ? fits({24, 32})
                : data.model == rgba ? fits({32})
                                     : fits({1, 2, 4, 8}))
        || data.bytesPerRow < (width * static_cast<std::size_t>(data.bitsPerPixel) + 7) / 8)
        raiseGraphicsError("no picture has such pixels");
    // Owned until it is returned, so that it goes away if there is no memory for its pixels.
    auto picture = std::make_unique<PictureRecord>();
    picture->width = data.width;
    picture->height = data.height;
    picture->pixels.reserve(width * static_cast<std::size_t>(data.height));
    for (std::int32_t y = 0; y < data.height; ++y)
        for (std::size_t x = 0; x < width; ++x) {
            const auto [red, green, blue, alpha]
                = readSample(data, data.pixels + static_cast<std::size_t>(y) * data.bytesPerRow, x);
            // Adding 127 rounds to the nearest: 200 at an alpha of 128 is 25,727 / 255, so 100. An
            // alpha of 255 leaves the colour as it is, and 0 makes it 0, as multiplied colours
            // need.
            const auto part = [alpha](std::uint32_t value) { return (value * alpha + 127) / 255; };
            picture->pixels.push_back(
                alpha << 24 | part(red) << 16 | part(green) << 8 | part(blue));
        }
    return picture.release();
}

TOQImageInterface images{.NewImage = newImage};

TOQPictureFileInterface pictureFiles{
    .SetJPEG
    = [](TOQImage picture, const char* bytes,
          std::size_t size) { static_cast<PictureRecord*>(picture)->jpeg.assign(bytes, size); },
    .TurnUpright = [](const char* bytes, std::size_t size, std::size_t* newSize) -> char* {
        const std::string turned = turnUpright({bytes, size});
        *newSize = turned.size();
        // An empty result becomes null, with the size already set to 0; otherwise the caller gets
        // a copy, as `turned` ends here.
        return turned.empty() ? nullptr : copyForCaller(turned);
    },
};

}

void* findGraphicsInterface(std::string_view name)
{
    // The array is built anew with each call, but the tables it points to last as long as the
    // program, so a caller may keep the result. An unknown name gives null.
    const std::pair<std::string_view, void*> interfaces[]
        = {{base.name, &base}, {ports.name, &ports}, {paints.name, &paints}, {images.name, &images},
            {pictureFiles.name, &pictureFiles}};
    for (const auto& [itsName, routines] : interfaces)
        if (itsName == name)
            return routines;
    return nullptr;
}

}
