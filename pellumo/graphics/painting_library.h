#pragma once

#include <cairo-ft.h>
#include <cairo-pdf.h>
#include <functional>
#include <memory>
#include <poppler.h>
#include <string>

namespace pellumo::graphics {

// clang-format off
#define PAINTING_FUNCTIONS(F) \
    F(cairo_clip) F(cairo_close_path) F(cairo_create) F(cairo_curve_to) F(cairo_destroy) \
    F(cairo_fill) F(cairo_font_face_destroy) F(cairo_font_face_set_user_data) \
    F(cairo_font_options_create) F(cairo_font_options_destroy) \
    F(cairo_font_options_set_hint_metrics) F(cairo_font_options_set_hint_style) \
    F(cairo_ft_font_face_create_for_ft_face) F(cairo_get_matrix) F(cairo_image_surface_create) \
    F(cairo_image_surface_create_for_data) F(cairo_line_to) F(cairo_move_to) F(cairo_paint) \
    F(cairo_paint_with_alpha) F(cairo_pattern_add_color_stop_rgb) F(cairo_pattern_create_for_surface) \
    F(cairo_pattern_create_linear) F(cairo_pattern_create_radial) F(cairo_pattern_destroy) \
    F(cairo_pattern_set_extend) F(cairo_pattern_set_filter) F(cairo_pdf_surface_create_for_stream) \
    F(cairo_pdf_surface_set_size) F(cairo_pop_group_to_source) F(cairo_push_group) \
    F(cairo_recording_surface_create) F(cairo_rectangle) F(cairo_restore) F(cairo_save) \
    F(cairo_scale) F(cairo_set_dash) F(cairo_set_font_face) F(cairo_set_font_matrix) \
    F(cairo_set_font_options) F(cairo_set_font_size) F(cairo_set_line_cap) \
    F(cairo_set_line_width) F(cairo_set_matrix) F(cairo_set_operator) F(cairo_set_source) \
    F(cairo_set_source_rgb) F(cairo_show_glyphs) F(cairo_show_page) F(cairo_show_text) \
    F(cairo_show_text_glyphs) \
    F(cairo_stroke) F(cairo_surface_destroy) F(cairo_surface_finish) F(cairo_surface_set_mime_data) \
    F(cairo_surface_status) F(cairo_surface_write_to_png_stream) F(cairo_transform) \
    F(cairo_translate) \
    F(g_bytes_new) F(g_bytes_new_static) F(g_bytes_unref) F(g_free) F(g_object_unref) \
    F(poppler_document_get_n_pages) \
    F(poppler_document_get_page) F(poppler_document_new_from_bytes) F(poppler_page_get_size) \
    F(poppler_page_free_image_mapping) F(poppler_page_free_text_attributes) \
    F(poppler_page_get_image_mapping) F(poppler_page_get_text) \
    F(poppler_page_get_text_attributes) F(poppler_page_get_text_layout) F(poppler_page_render) \
    F(poppler_page_render_for_printing)
// clang-format on

// Cairo and poppler. Most runs want no picture, and would only wait for these libraries to load.
struct PaintingLibrary {
#define FUNCTION(name) decltype(&::name) name;
    PAINTING_FUNCTIONS(FUNCTION)
#undef FUNCTION
};

// Raises errMissingLibrary without them.
const PaintingLibrary& paintingLibrary();

// A page of a few lines can draw the same forms for years, or an image without end. So painting has
// a process of its own, which raises an error once it has had all the time that is left.
std::string paintApart(const std::function<std::string()>& paint);

// The bytes have to outlive it.
class PageFile {
public:
    explicit PageFile(const std::string& bytes);

    // Null when there is no such page.
    std::unique_ptr<PopplerPage, void (*)(void*)> getPage(std::int32_t index) const;

private:
    std::unique_ptr<PopplerDocument, void (*)(void*)> document_;
};

}
