#pragma once

#include "forms/xfa/layout/environment/layout_handler.h"

#include <vector>

// Draws nothing: writes down what the texts of an object are set in, for whoever makes a field of
// it.
class PDFRGraphicHandler final : public XFALayoutHandler {
public:
    using XFALayoutHandler::XFALayoutHandler;

    struct Line {
        xqMeasurePoint position; // of its first run
        xqString text;
    };
    const std::vector<Line>& getLines() const { return lines_; }
    const std::vector<std::uint32_t>& getGlyphs() const { return glyphs_; } // of all other runs
    // Each once, in the order in which they come.
    const std::vector<xqFontInstance>& getFonts() const { return fonts_; }

    void drawText(const xqMeasurePoint& position, const xqString& text, const xqFontInstance& font,
        const XFAFontAppearance&) override;
    void drawChars(const xqMeasurePoint&, std::span<const std::uint32_t> glyphs,
        const xqFontInstance& font, const XFAFontAppearance&) override;
    void drawRectangle(const xqMeasureRect&, XFANodeImpl&) override { }
    void drawLine(const xqMeasurePoint&, const xqMeasurePoint&, XFANodeImpl&) override { }
    void setClipRect(const xqMeasureRect&) override { }
    void beginParagraph() override { ++pendingBreaks_; }

private:
    void addFont(const xqFontInstance& font);

    std::vector<Line> lines_;
    std::size_t pendingBreaks_ = 0;
    std::vector<std::uint32_t> glyphs_;
    std::vector<xqFontInstance> fonts_;
};
