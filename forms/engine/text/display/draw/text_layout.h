#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/engine/graphics/clusters.h"
#include "forms/engine/text/attr/text_attr.h"

#include <vector>

class xqGfxEnv;
class xqTextScroller;
class xqTextDispLine;
class xqTextPosnBase;
class xqTextSparseStream;

// Laid-out text as data: which glyphs of which font stand where, and what they stand for.

// Glyphs that follow each other by their own advances.
class xqTextGlyphRun : public xqTextRefCounted {
public:
    xqTextAttrRef attr; // may be null
    xqMeasurePoint displacement; // of its origin from where the run before ended
    xqMeasurePoint origin;
    std::vector<std::uint32_t> glyphs;
    bool holdsCharacters = false; // in place of glyph ids
    bool isRightToLeft = false;
    std::int32_t driverWord = 0; // its orientation
};

class xqTextLayoutLine : public xqTextRefCounted {
public:
    enum class Boundary { normal, hyphenated, beforeLastWord, forced, lineFeed, paragraph, text };
    enum class BreakState { forbidden, allowed, required }; // of a frame's end before it

    const xqString& getText() const { return text_; }
    std::size_t getCharCount() const { return charCount_; }
    void setText(const xqString& text);
    const std::vector<xqRef<xqTextGlyphRun>>& getRuns() const { return runs_; }
    std::size_t getGlyphCount() const { return glyphCount_; }
    void appendRun(xqRef<xqTextGlyphRun> run);
    void clear() { *this = {}; }

    xqGfxClusterList clusters; // whose glyphs count through all runs
    Boundary startKind = Boundary::normal;
    Boundary endKind = Boundary::normal;
    BreakState breakState = BreakState::allowed;
    std::uint32_t layoutValue = 0xFFFFFFFF; // its number in its paragraph
    xqMeasurement ascent;
    xqMeasurement descent;

private:
    xqString text_;
    std::size_t charCount_ = 0;
    std::vector<xqRef<xqTextGlyphRun>> runs_;
    std::size_t glyphCount_ = 0;
};

// Copies share their lines.
class xqTextLayout : public xqTextRefCounted {
public:
    virtual xqRef<xqTextLayout> clone() const { return new xqTextLayout(*this); }

    // From the line of one position to that of the other; null is the text's start or end. With
    // `characterMode`, runs hold characters where they can. False when `to` is on no line.
    bool build(xqTextSparseStream& stream, bool characterMode, const xqTextPosnBase* from = nullptr,
        const xqTextPosnBase* to = nullptr, xqTextScroller* scroller = nullptr,
        xqGfxEnv* env = nullptr);

    const std::vector<xqRef<xqTextLayoutLine>>& getLines() const { return lines_; }
    void appendLine(xqTextLayoutLine& line) { lines_.emplace_back(&line); }
    void appendLineCopy(const xqTextLayoutLine& line) { appendLine(*new xqTextLayoutLine(line)); }
    void clear() { lines_.clear(); }

private:
    std::vector<xqRef<xqTextLayoutLine>> lines_;
};

// Appends one line to the layout.
void RenderLineToLayout(const xqTextDispLine& line, xqTextLayout& layout, bool characterMode);
