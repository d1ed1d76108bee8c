#include "pellumo/app/live_list.h"

#include "pellumo/api/font_engine.h"
#include "pellumo/fonts/engine/engine_font.h"
#include "pellumo/fonts/engine/interfaces.h"
#include "pellumo/graphics/draw_list.h"
#include "pellumo/graphics/port/ink.h"
#include "pellumo/text/encodings.h"
#include "pellumo/view/drawing.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <unicode/utf16.h>

namespace pellumo {
namespace {

constexpr std::int32_t barSize = 15; // in device units: its width, and the length of its arrows

std::string textOf(const graphics::Ink& ink)
{
    static const auto* const texts = static_cast<const TpxNewTextInterface*>(
        fonts::findFontEngineInterface(TpxNewTextInterface::name));
    const TpxTextContents& contents
        = *texts->GetContents(const_cast<TpxTextRecord*>(ink.letters.get()));
    std::u16string text;
    for (const TpxRunGlyph& glyph : std::span{contents.glyphs, contents.count})
        for (const char32_t character :
            fonts::EngineFont::of(contents.font).charactersOf(glyph.glyph))
            for (int i = 0; i < U16_LENGTH(character); ++i)
                text += U_IS_BMP(character) ? static_cast<char16_t>(character)
                    : i == 0                ? U16_LEAD(character)
                                            : U16_TRAIL(character);
    return encodeUnicode(text, 2);
}

// Blanks are painted or left out, as the justification has it.
std::string withoutBlanks(std::string text)
{
    std::erase_if(text, [](char c) { return c == ' '; });
    return text;
}

}

LiveList::LiveList(PageView pageView, const DeviceRect& field, bool dropsDown)
    : pageView_{pageView}
    , field_{field}
    , dropsDown_{dropsDown}
{
    if (dropsDown)
        before_ = readPieces();
}

std::vector<LiveList::Line> LiveList::readPieces() const
{
    view::invalidateRect(pageView_, nullptr);
    view::drawNow(pageView_);
    std::vector<Line> pieces;
    for (const graphics::DrawCall& call : view::drawnOn(pageView_)) {
        if (call.kind != graphics::DrawKind::ink || call.ink->what != graphics::Ink::text
            || call.visible.empty())
            continue;
        const DeviceRect& rect = call.rect;
        const std::int32_t x = (rect.left + rect.right) / 2, y = (rect.top + rect.bottom) / 2;
        const bool isInField = y >= field_.top && y <= field_.bottom;
        if (x < field_.left || x > field_.right || isInField == dropsDown_)
            continue;
        const std::string text = withoutBlanks(textOf(*call.ink));
        if (!text.empty() && std::ranges::count(before_, Line{text, rect}) == 0)
            pieces.push_back({text, rect});
    }
    return pieces;
}

std::vector<LiveList::Line> LiveList::readLines() const
{
    std::vector<Line> lines;
    for (const Line& piece : readPieces())
        if (!lines.empty() && std::abs(lines.back().rect.top - piece.rect.top) <= 2
            && std::abs(lines.back().rect.bottom - piece.rect.bottom) <= 2)
            lines.back().text += piece.text;
        else
            lines.push_back(piece);
    return lines;
}

std::optional<ShownList> LiveList::read(const std::vector<std::string>& entries) const
{
    const std::vector<Line> lines = readLines();
    if (lines.empty())
        return std::nullopt;
    // The first and the last one may be cut.
    std::int32_t height = 0;
    for (const Line& line : lines)
        height = std::max(height, line.rect.bottom - line.rect.top);
    const std::int32_t top = lines.front().rect.top, bottom = lines.back().rect.bottom;
    ShownList list;
    for (const Line& line : lines) {
        const auto entry = std::ranges::find(entries, line.text, withoutBlanks);
        if (entry == entries.end())
            return std::nullopt;
        const bool isCutAbove = line.rect.top == top && lines.size() > 1;
        const std::int32_t y
            = isCutAbove ? line.rect.bottom - height / 2 : line.rect.top + height / 2;
        if (y > top && y < bottom)
            list.rows.push_back({*entry, {(line.rect.left + line.rect.right) / 2, y}});
    }
    if (list.rows.size() < entries.size()) {
        const std::int32_t x = field_.right - barSize / 2;
        list.pageUp = {x, top + barSize + 2};
        list.pageDown = {x, bottom - barSize - 2};
        list.lineUp = {x, top + barSize / 2};
        list.lineDown = {x, bottom - barSize / 2};
    }
    return list;
}

}
