#pragma once

#include "forms/engine/text/display/line/run.h"
#include "forms/engine/text/legacy.h"

#include <optional>

// The vertical measures of a line, in thousandths of a point. Its height is the largest ascent,
// descent and gap together; in the oldest documents, that of its highest run.
class xqTextLineMetrics {
public:
    struct FontMetrics {
        std::int64_t ascent = 0;
        std::int64_t descent = 0;
        std::int64_t size = 0;
        std::int64_t gap = 0;
    };

    void clear(); // but for the legacy word and the total height

    void mergeAttr(const xqTextAttr* attr, xqTextOrientation orientation, bool firstLine);
    // Once all runs are merged, when `hasBaselineShift`.
    void mergeBaselineShift(const xqTextAttr* attr);
    // Nothing without a font, and for the attribute that was asked for last.
    std::optional<FontMetrics> getFontMetrics(const xqTextAttr* attr, bool raiseEm);
    void finalize();
    // Makes them those of one line that holds both texts. Both are finalized, and have no room for
    // ink yet.
    void mergePiece(const xqTextLineMetrics& other);

    // From the line's top; the middle is where vertical glyphs stand.
    std::int64_t getBaseline(bool middle = false) const;
    // Without the space before and after.
    std::int64_t getInnerHeight() const;
    // Makes room for ink above the line, unless its height is prescribed.
    bool acceptInkShift(const xqMeasurement& inkTop);
    bool isFixedHeight() const;

    xqTextLegacy legacy;
    std::int64_t ascent = 0;
    std::int64_t descent = 0;
    std::int64_t leading = 0;
    std::int64_t emHeight = 0;
    std::int64_t contentHeight = 0;
    std::int64_t explicitLineHeight = 0; // 0 for none
    std::int64_t spaceBefore = 0;
    std::int64_t spaceAfter = 0;
    std::int64_t totalHeight = 0;
    std::int64_t fixedHeight = 0;
    bool ignoresLineHeight = false;
    bool hasBaselineShift = false;

private:
    void mergeLineHeight(const xqTextAttr& attr, const FontMetrics& font, bool firstLine);

    const xqTextAttr* lastAttr_ = nullptr;
    xqTextOrientation lastOrientation_ = xqTextOrientation::none;
    bool isMergingShifts_ = false;
};

// How far down the attribute moves the baseline, with relative shifts taken of that size.
xqMeasurement ResolveBaselineShift(const xqTextAttr* attr, const xqMeasurement& size);
xqMeasurement ResolveBaselineShift(const xqTextAttr* attr); // of its own size
