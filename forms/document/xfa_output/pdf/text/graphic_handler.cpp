/*
 * Collects texts and glyphs instead of drawing them: text runs join into lines at the paragraph
 * breaks counted since the last run, and addFont keeps each font once.
 */
#include "forms/document/xfa_output/pdf/text/graphic_handler.h"

#include <algorithm>

void PDFRGraphicHandler::drawText(const xqMeasurePoint& position, const xqString& text,
    const xqFontInstance& font, const XFAFontAppearance&)
{
    addFont(font);
    const std::size_t breaks = std::exchange(pendingBreaks_, 0);
    if (breaks == 0 && !lines_.empty()) {
        lines_.back().text.append(text);
        return;
    }
    // The first break only ends the line, so two breaks leave one empty line before the new text.
    for (std::size_t i = 1; i < breaks; ++i)
        lines_.push_back({position, {}});
    lines_.push_back({position, text});
}

void PDFRGraphicHandler::drawChars(const xqMeasurePoint&, std::span<const std::uint32_t> glyphs,
    const xqFontInstance& font, const XFAFontAppearance&)
{
    addFont(font);
    glyphs_.insert(glyphs_.end(), glyphs.begin(), glyphs.end());
}

void PDFRGraphicHandler::addFont(const xqFontInstance& font)
{
    if (std::ranges::find(fonts_, font) == fonts_.end())
        fonts_.push_back(font);
}
