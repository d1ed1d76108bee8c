#pragma once

#include "forms/engine/graphics/clusters.h"
#include "forms/engine/text/display/draw/glyph_iterator.h"

class xqTextStream;

// Where each item of a line's map starts in the line's source text, and where the last one ends.
std::vector<std::size_t> FindTextStarts(const xqTextDispLine& line);

// At most one clip, for as long as it lives.
class xqTextDispClipGuard {
public:
    explicit xqTextDispClipGuard(xqGfxDriver& driver)
        : driver_(driver)
    {
    }
    xqTextDispClipGuard(const xqTextDispClipGuard&) = delete;
    ~xqTextDispClipGuard() { pop(); }

    void push(const xqMeasureRect& rect);
    void pop();

private:
    xqGfxDriver& driver_;
    bool isPushed_ = false;
};

// Gathers glyphs that the driver would put in their places by itself, and writes them in one call.
// It tells the driver where styles begin and end, and which text the glyphs stand for.
class xqTextDispRunWriter {
public:
    xqTextDispRunWriter(const xqTextDispLine& line, const xqTextDrawRequest& request);
    xqTextDispRunWriter(const xqTextDispRunWriter&) = delete;
    ~xqTextDispRunWriter();

    void addGlyph(const xqTextDrawState& state, xqTextDispGlyphInfo& info, float x, float y);
    void flush();
    // Before something else draws: the driver's clip is its own again, and its state unknown.
    void yieldDriver();
    void finish(); // ends the styles too

private:
    // The characters of the driver's text that a glyph stands for.
    struct TextRange {
        std::size_t start = 0;
        std::size_t count = 1;
        bool continuesCluster = false;
    };

    void prepareGlyph(const xqTextDrawState& state, xqTextDispGlyphInfo& info, float x, float y);
    TextRange findTextRange(const xqTextDispGlyphInfo& info);
    void recordCluster(const xqTextDispGlyphInfo& info, const TextRange& range);
    void recordRange(const TextRange& range);
    void advancePen(const xqTextDispGlyphInfo& info, float x, float y);
    bool beginBatch();
    bool applyState();
    void closeCluster();
    void trackStyles(const xqTextStream* leaf);

    const xqTextDispLine& line_;
    const xqTextDrawRequest& request_;
    xqGfxDriver& driver_;
    const std::int32_t textMode_;
    xqTextDispClipGuard clip_;
    xqTextDrawState state_;
    bool isStateDirty_ = true;
    const xqTextStream* styleLeaf_ = nullptr;
    bool isMark_ = false;
    std::vector<std::size_t> textStarts_; // of each map item, where the line's map is uneven

    // The batch.
    std::vector<std::uint32_t> codes_;
    bool isByGlyph_ = false;
    bool isRightToLeft_ = false;
    float originX_ = 0;
    float originY_ = 0;
    std::optional<std::pair<float, float>> pen_; // unless an advance was unknown
    TextRange text_{0, 0};
    xqGfxClusterList& clusters_;
    xqGfxCluster openCluster_;
    std::optional<std::size_t> lastCluster_;
    std::optional<std::size_t> lastItem_;
};
