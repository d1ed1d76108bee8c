#pragma once

#include <cstdint>

namespace shaping {

enum class JustificationMethod : std::uint8_t {
    none, // nor are there tabs or alignment
    spacing,
    kashidasInEachWord,
    alternates,
    alignOnly,
    kashidas,
    stretchedForms,
    evenKashidas,
    evenStretchedForms,
};

enum class LineAlignment { left, right, centre, justified };

// A method in the low byte, and these.
namespace paragraphFormats {
inline constexpr int lastLineShift = 11;
inline constexpr int alignmentShift = 13;
inline constexpr std::uint32_t hangTrailing = 0x8000;
}

struct ParagraphSpacing {
    // In widths of a space.
    float wordSpaceMin = 0.8f;
    float wordSpaceDesired = 1;
    float wordSpaceMax = 1.33f;
    // In thousandths of that.
    float letterSpaceMin = 0;
    float trackingSetting = 0;
    float letterSpaceMax = 0;
    float glyphScaleMin = 1;
    float glyphScaleDesired = 1;
    float glyphScaleMax = 1;
    // The tracking, in widths of a space, with which ligatures stay.
    float ligatureTrackingMin = -0.2333f;
    float ligatureTrackingMax = 0.08f;
    bool trackingAbsolute = false; // the setting is in thousandths of the em

    bool keepsLigaturesAt(float tracking) const
    {
        return !(tracking < ligatureTrackingMin || tracking > ligatureTrackingMax);
    }
};

struct Paragraph {
    JustificationMethod method = JustificationMethod::none;
    LineAlignment alignment = LineAlignment::left;
    LineAlignment lastLineAlignment = LineAlignment::left; // also of a line with one word
    bool hangTrailing = false;
    bool rightToLeft = false;
    ParagraphSpacing spacing;
    float measure = 0; // 0 for none

    bool hasMethod() const { return method != JustificationMethod::none; }
};

}
