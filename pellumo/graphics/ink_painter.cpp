/*
 * Paints recorded inks, which are paths, strokes, pictures and runs of text, onto a Cairo context
 * for the screen, for paper or for the cell of a pattern. paint sets clips and opacity around each
 * ink and restores the context after it, so the methods it calls may change matrix, source and
 * font without undoing that. Paths are added in the coordinates of the context, while pens,
 * pictures and letters follow the matrix of the ink's style. Fonts are opened once per painter and
 * kept until it goes.
 */
#include "pellumo/graphics/ink_painter.h"

#include "pellumo/fonts/engine/engine_font.h"
#include "pellumo/fonts/engine/interfaces.h"
#include "pellumo/graphics/ink_text.h"

#include <array>
#include <cmath>
#include <memory>
#include <span>
#include <unordered_map>

#include <ft2build.h>
#include FT_FREETYPE_H
#include <openssl/sha.h>
#include <unicode/utf8.h>

namespace pellumo::graphics {

// Cairo keeps fonts for a while after their last use, and the program with them.
struct InkPainter::Font {
    // Members are destroyed in reverse order, so the face closes before the source it was opened
    // from.
    struct Program {
        fonts::Counted<fonts::InstalledFont> source;
        fonts::Face face;
    };

    cairo_font_face_t* face = nullptr; // null when the font can't be read
    FT_Face program = nullptr;
    std::unordered_map<TpxGlyphID, bool> readable; // one that isn't would end all painting

    bool canRead(TpxGlyphID glyph)
    {
        const auto [known, isNew] = readable.try_emplace(glyph);
        // A load without scaling needs no size set on the face, and its result is kept for the
        // next time the glyph comes up.
        if (isNew)
            known->second = FT_Load_Glyph(program, glyph, FT_LOAD_NO_SCALE) == 0;
        return known->second;
    }
};

namespace {

// Equal for equal pictures.
using PictureId = std::array<unsigned char, SHA256_DIGEST_LENGTH>;
// Hashes the pixels, then mixes the width into the first bytes. The same sixteen pixels as 2 by 8
// and as 4 by 4 hash alike, but the widths 2 and 4 leave different first bytes.
PictureId idOf(const PictureRecord& picture)
{
    PictureId id;
    SHA256(reinterpret_cast<const unsigned char*>(picture.pixels.data()),
        picture.pixels.size() * sizeof(std::uint32_t), id.data());
    // The same pixels in rows of another length are another picture.
    for (std::size_t i = 0; i < sizeof picture.width; ++i)
        id[i] ^= static_cast<unsigned char>(picture.width >> (8 * i));
    return id;
}

}

InkPainter::InkPainter(InkDevice device)
    : PaintingLibrary(paintingLibrary())
    , device_{device}
{
}

InkPainter::~InkPainter()
{
    // This gives up the painter's own reference, and Cairo may keep a face longer. Fonts that
    // could not be opened have none.
    for (const auto& [font, opened] : fonts_)
        if (opened.face)
            cairo_font_face_destroy(opened.face);
}

void InkPainter::paint(cairo_t* context, const Ink& ink)
{
    to_ = context;
    cairo_save(to_);
    const InkStyle& style = ink.style;
    // Each clip narrows the one before, so only what lies inside all of them is painted.
    for (const Kept<Path>& clip : style.clips) {
        addPath(*clip);
        cairo_clip(to_);
    }
    const bool isGroup = style.alpha < 1;
    // The methods that draw know nothing of opacity: the ink is painted in full onto a layer of
    // its own, which is then laid down with the alpha.
    if (isGroup)
        cairo_push_group(to_);
    paintOpaque(ink);
    if (isGroup) {
        cairo_pop_group_to_source(to_);
        cairo_paint_with_alpha(to_, style.alpha);
    }
    cairo_restore(to_);
}

void InkPainter::paintOpaque(const Ink& ink)
{
    if (ink.what == Ink::picture)
        return paintPicture(ink);
    setPaint(ink.style);
    if (ink.what == Ink::stroke)
        return stroke(ink);
    if (ink.what == Ink::text)
        return paintText(ink);
    addPath(ink.path);
    cairo_fill(to_);
}

void InkPainter::addPath(const Path& path, bool isThinLine)
{
    // A line one pixel wide covers whole pixels only when its centre is at a half: 10.7 becomes
    // 10.5, and the line fills 10 to 11.
    const auto at = [isThinLine](float place) {
        return isThinLine ? std::floor(place) + 0.5 : double{place};
    };
    for (const auto& [what, points] : path)
        switch (what) {
        case PathStep::move:
            cairo_move_to(to_, at(points[0].x), at(points[0].y));
            break;
        case PathStep::line:
            cairo_line_to(to_, at(points[0].x), at(points[0].y));
            break;
        case PathStep::curve:
            cairo_curve_to(to_, at(points[0].x), at(points[0].y), at(points[1].x), at(points[1].y),
                at(points[2].x), at(points[2].y));
            break;
        case PathStep::close:
            cairo_close_path(to_);
            break;
        }
}

void InkPainter::transform(const TOQMatrix& m)
{
    const cairo_matrix_t matrix{m.a, m.b, m.c, m.d, m.tx, m.ty};
    cairo_transform(to_, &matrix);
}

void InkPainter::setPaint(const InkStyle& style)
{
    static const PaintRecord black;
    const PaintRecord& paint = style.paint ? *style.paint : black;
    const auto& [from, to, x0, y0, radius0, x1, y1, radius1] = paint.shading;
    if (paint.kind == PaintRecord::constant) {
        cairo_set_source_rgb(to_, from.red, from.green, from.blue);
        return;
    }
    cairo_pattern_t* pattern = nullptr;
    if (paint.kind == PaintRecord::cell) {
        const cairo_rectangle_t extents{0, 0, paint.width, paint.height};
        cairo_surface_t* const surface
            = cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, &extents);
        cairo_t* const cell = cairo_create(surface);
        // A cell gets a painter of its own, with neither the pixel fitting of the screen nor the
        // extra picture data of paper. The recording is then repeated as a tile of the given width
        // and height.
        InkPainter painter{InkDevice::cell};
        for (const Kept<Ink>& ink : paint.inks)
            painter.paint(cell, *ink);
        cairo_destroy(cell);
        pattern = cairo_pattern_create_for_surface(surface);
        cairo_surface_destroy(surface);
        cairo_pattern_set_extend(pattern, CAIRO_EXTEND_REPEAT);
    } else {
        const bool isAxial = paint.kind == PaintRecord::axial;
        pattern = isAxial ? cairo_pattern_create_linear(x0, y0, x1, y1)
                          : cairo_pattern_create_radial(x0, y0, radius0, x1, y1, radius1);
        cairo_pattern_add_color_stop_rgb(pattern, 0, from.red, from.green, from.blue);
        cairo_pattern_add_color_stop_rgb(pattern, 1, to.red, to.green, to.blue);
        // Along an axis the end colours run on beyond both ends; beyond the circles of a radial
        // shading nothing is painted.
        cairo_pattern_set_extend(pattern, isAxial ? CAIRO_EXTEND_PAD : CAIRO_EXTEND_NONE);
    }
    setSource(pattern, style.paintMatrix);
}

// Cairo fixes a pattern to the matrix in force when it becomes the source, so the matrix is
// applied just for that call and then put back. Takes over the caller's reference to the pattern.
void InkPainter::setSource(cairo_pattern_t* pattern, const TOQMatrix& matrix)
{
    cairo_matrix_t before;
    cairo_get_matrix(to_, &before);
    transform(matrix);
    cairo_set_source(to_, pattern);
    cairo_pattern_destroy(pattern);
    cairo_set_matrix(to_, &before);
}

void InkPainter::stroke(const Ink& ink)
{
    const InkStyle& style = ink.style;
    const TOQMatrix& m = style.matrix;
    // The square root of the area factor: a matrix that doubles both axes gives 2. A width of 0.4
    // then makes 0.8 pixels, counts as thin on the screen and is drawn with width 1 / 2, which is
    // one pixel.
    const double scale = std::sqrt(std::abs(double{m.a} * m.d - double{m.b} * m.c));
    // Thin lines are a pixel wide, and all look alike wherever they lie.
    const bool isThin
        = device_ == InkDevice::screen && style.strokeAdjust && style.lineWidth * scale <= 1;
    // The points are placed before the matrix changes, so it shapes only the pen and the dashes.
    addPath(ink.path, isThin);
    transform(m);
    const std::vector<double> dashes(style.dashes.begin(), style.dashes.end());
    cairo_set_dash(to_, dashes.data(), static_cast<int>(dashes.size()), style.dashPhase);
    cairo_set_line_width(to_, isThin ? 1 / scale : style.lineWidth);
    constexpr cairo_line_cap_t caps[]
        = {CAIRO_LINE_CAP_BUTT, CAIRO_LINE_CAP_ROUND, CAIRO_LINE_CAP_SQUARE};
    // The value of the cap is the index here, so the order of the table must match it.
    cairo_set_line_cap(to_, caps[static_cast<std::size_t>(style.cap)]);
    cairo_stroke(to_);
}

void InkPainter::paintPicture(const Ink& ink)
{
    const PictureRecord& picture = *ink.image;
    transform(ink.style.matrix);
    // Cairo only reads the pixels.
    cairo_surface_t* const surface = cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(const_cast<std::uint32_t*>(picture.pixels.data())),
        CAIRO_FORMAT_ARGB32, picture.width, picture.height, picture.width * 4);
    if (device_ == InkDevice::paper) {
        // Each page has its own copy of a letterhead; the file needs one.
        auto id = std::make_unique<PictureId>(idOf(picture));
        // Cairo owns the data only when the call succeeds, and its callback deletes it then;
        // otherwise the unique_ptr still does. The same goes for the owner below.
        if (cairo_surface_set_mime_data(
                surface, CAIRO_MIME_TYPE_UNIQUE_ID, id->data(), id->size(),
                [](void* data) { delete static_cast<PictureId*>(data); }, id.get())
            == CAIRO_STATUS_SUCCESS)
            id.release();
        // Its owner outlives what Cairo keeps of it.
        auto owner = std::make_unique<Kept<PictureRecord>>(ink.image);
        if (!picture.jpeg.empty()
            && cairo_surface_set_mime_data(
                   surface, CAIRO_MIME_TYPE_JPEG,
                   reinterpret_cast<const unsigned char*>(picture.jpeg.data()), picture.jpeg.size(),
                   [](void* data) { delete static_cast<Kept<PictureRecord>*>(data); }, owner.get())
                == CAIRO_STATUS_SUCCESS)
            owner.release();
    }
    cairo_pattern_t* const pattern = cairo_pattern_create_for_surface(surface);
    cairo_surface_destroy(surface);
    if (device_ == InkDevice::screen)
        cairo_pattern_set_extend(pattern, CAIRO_EXTEND_PAD); // no edge fades out
    // Much enlarged pixels stay square.
    const TOQMatrix& m = ink.style.matrix;
    // These are the lengths of the sides of one pixel after the matrix, and either of them
    // reaching 4 is enough.
    if (std::hypot(m.a, m.b) >= 4 || std::hypot(m.c, m.d) >= 4)
        cairo_pattern_set_filter(pattern, CAIRO_FILTER_NEAREST);
    setSource(pattern, {});
    cairo_rectangle(to_, 0, 0, picture.width, picture.height);
    cairo_fill(to_);
}

auto InkPainter::fontOf(TpxFont font) -> Font&
{
    // The entry is made before the font is opened, so one that fails stays in the map without a
    // face and is not tried again.
    const auto [known, isNew] = fonts_.try_emplace(font);
    if (!isNew)
        return known->second;
    auto program = std::make_unique<Font::Program>();
    program->source = fonts::hold(&fonts::EngineFont::of(font).source());
    program->face = program->source->open();
    if (!program->face)
        return known->second;
    FT_Face const face = program->face.get();
    cairo_font_face_t* const opened = cairo_ft_font_face_create_for_ft_face(face, 0);
    static const cairo_user_data_key_t key{};
    if (cairo_font_face_set_user_data(opened, &key, program.get(),
            [](void* data) { delete static_cast<Font::Program*>(data); })
        != CAIRO_STATUS_SUCCESS)
        return known->second;
    // From here the program lives as long as the Cairo face, which may outlast this painter.
    program.release();
    known->second.face = opened;
    known->second.program = face;
    return known->second;
}

void InkPainter::paintText(const Ink& ink)
{
    static const auto* const texts = static_cast<const TpxNewTextInterface*>(
        fonts::findFontEngineInterface(TpxNewTextInterface::name));
    const TpxTextContents& text
        = *texts->GetContents(const_cast<TpxTextRecord*>(ink.letters.get()));
    Font& font = fontOf(text.font);
    if (!font.face)
        return;
    std::vector<std::u32string> meanings; // on paper, by which they are found in the file
    if (device_ == InkDevice::paper)
        meanings = readGlyphs(ink);
    std::vector<cairo_glyph_t> glyphs;
    std::vector<std::u32string> said;
    for (std::size_t i = 0; i < text.count; ++i) {
        const TpxRunGlyph& glyph = text.glyphs[i];
        // A skipped glyph is left out of both lists, which keeps them in step for the clusters
        // below.
        if (!font.canRead(glyph.glyph))
            continue;
        // The shift of the text matrix goes into the positions, since the font matrix below only
        // shapes the letters.
        glyphs.push_back({glyph.glyph, glyph.x + text.matrix.tx, glyph.y + text.matrix.ty});
        if (device_ == InkDevice::paper)
            said.push_back(std::move(meanings[i]));
    }
    transform(ink.style.matrix);
    const cairo_matrix_t letter{text.matrix.a, text.matrix.b, text.matrix.c, text.matrix.d, 0, 0};
    cairo_set_font_face(to_, font.face);
    cairo_set_font_matrix(to_, &letter);
    cairo_font_options_t* const options = cairo_font_options_create();
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    cairo_set_font_options(to_, options);
    cairo_font_options_destroy(options);
    if (device_ != InkDevice::paper)
        return cairo_show_glyphs(to_, glyphs.data(), static_cast<int>(glyphs.size()));

    std::string characters;
    std::vector<cairo_text_cluster_t> clusters;
    for (const std::u32string& meaning : said) {
        const std::size_t start = characters.size();
        for (const char32_t character : meaning) {
            char bytes[U8_MAX_LENGTH];
            std::size_t size = 0;
            U8_APPEND_UNSAFE(bytes, size, character);
            characters.append(bytes, size);
        }
        // Each cluster joins the bytes of one meaning to one glyph: a glyph that stands for "fi"
        // gives 2 bytes, and one for "é" also 2. An empty meaning gives 0 bytes and still counts
        // its glyph, so the sums match the totals passed below.
        clusters.push_back({static_cast<int>(characters.size() - start), 1});
    }
    cairo_show_text_glyphs(to_, characters.data(), static_cast<int>(characters.size()),
        glyphs.data(), static_cast<int>(glyphs.size()), clusters.data(),
        static_cast<int>(clusters.size()), cairo_text_cluster_flags_t{});
}

}
