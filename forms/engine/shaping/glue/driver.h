#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

class OMRAWRSControl;
class xqMeasurement;
class xqTextDispFontCache;
class xqTextDispLine;
class xqTextDispLineBase;
class xqTextDispRun;
class xqTextDispWrapper;
class xqTextPosnBase;
namespace shaping {
class EditLog;
}

// Shapes the lines of one text context that are not simple text. A line is shaped, and then
// measured or placed before the next one is shaped. The control and the font table outlive it.
class OMRAWRS {
public:
    struct GlyphPart {
        std::size_t glyph = 0;
        unsigned percentage = 0; // of its width, from the left
    };

    OMRAWRS(OMRAWRSControl& control, xqTextDispFontCache& fontTable);
    OMRAWRS(const OMRAWRS&) = delete;
    ~OMRAWRS();

    xqTextDispWrapper* getRunFont(const xqTextDispRun& run) const;

    // Sets the line's width and trailing width, and makes no glyphs yet. There is a level for each
    // character: of a paragraph they were resolved with it, and else they are resolved here. Where
    // shaping justifies the line it sets the line's flag for that, and wants to be called again
    // with the column's width.
    void shapeLine(xqTextDispLineBase& line, std::span<std::uint8_t> levels, bool isOfParagraph,
        const xqMeasurement* justificationWidth);
    // These replace the glyphs, placements and clusters of the line that was shaped last. For
    // scratch and trial lines, in logical order:
    void measureLine(xqTextDispLineBase& line);
    // In visual order. The line gets an edit log, which it gives back through `releaseEditLog`.
    void placeLine(xqTextDispLine& line);
    // Resolves the levels of a paragraph that needs no widths.
    void resolveLevels(xqTextDispLineBase& line) const;
    void fillLevels(std::size_t count, bool rightToLeft, std::span<std::uint8_t> levels) const;

    // One caret stop to the right, or else to the left. 0 when there is none, and `moved` stays;
    // 1 at the end of the line's text.
    int moveCaret(const xqTextDispLine& line, const xqTextPosnBase& caret, bool forward,
        xqTextPosnBase& moved) const;
    // The percentage counts in reading order.
    GlyphPart characterToGlyph(
        const xqTextDispLine& line, std::size_t character, unsigned percentage) const;
    void releaseEditLog(shaping::EditLog* log) const; // may be null

private:
    struct State;

    State& getState();

    OMRAWRSControl& control_;
    xqTextDispFontCache& fontTable_;
    std::shared_ptr<State> state_; // made when a line is first shaped
};
