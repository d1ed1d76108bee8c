#pragma once

#include "forms/engine/graphics/dev_info.h"
#include "forms/engine/graphics/device_object.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>

// Widths of characters, in one unit.
struct CharWidthTable {
    std::array<std::int64_t, 256> narrow{};
    struct Range {
        char32_t last;
        std::int64_t width;
    };
    std::map<char32_t, Range> ranges; // by their first character
    std::int64_t otherWidth = 0; // from U+0100 on, outside the ranges
    MeasureUnit unit = MeasureUnit::inch;
};

// A face at a reference size.
class xqGfxTypeface : public xqGfxDevObj {
public:
    static constexpr xqClassId classId = 17412;

    xqClassId getClassId() const override { return classId; }

    virtual xqMeasurement getLineSpacing() const; // 1.35 times the size when none is given
    virtual xqMeasurement getCharWidth(char32_t character) const;

    xqString name;
    std::int32_t weight = 400;
    std::int32_t pixelHint = 1; // 2: average widths are whole device units
    bool hasScalableMetrics = false; // the metrics are those of `size`, and grow with the font
    xqMeasurement size{MeasureUnit::inch, 10000};
    xqMeasurement ascent{MeasureUnit::inch, 8000};
    xqMeasurement descent{MeasureUnit::inch, 2000};
    xqMeasurement defaultWidth{MeasureUnit::inch, 8000};
    xqMeasurement lineSpacing; // 0 or less for none
    std::optional<CharWidthTable> widths;
};

// A typeface at a size, measured for a device.
class xqGfxFont : public xqGfxDevObj {
public:
    static constexpr xqClassId classId = 17413;

    // Raises GraphicsError::typefaceMissing without a typeface.
    xqGfxFont(const xqGfxDevInfo& device, std::shared_ptr<const xqGfxTypeface> typeface,
        const xqMeasurement& size);
    xqClassId getClassId() const override { return classId; }
    // Nothing has changed when it raises GraphicsError::typefaceMissing.
    void retarget(const xqGfxDevInfo& device, std::shared_ptr<const xqGfxTypeface> typeface,
        const xqMeasurement& size);

    const xqGfxDevInfo& getDevInfo() const { return device_; }
    const xqMeasurement& getSize() const { return size_; }
    const xqMeasurement& getAscent() const { return ascent_; }
    const xqMeasurement& getDescent() const { return descent_; }
    const xqMeasurement& getAverageWidth() const { return averageWidth_; }
    virtual xqMeasurement getLineHeight() const;

private:
    xqMeasurement scaled(const xqMeasurement& metric) const;

    xqGfxDevInfo device_;
    std::shared_ptr<const xqGfxTypeface> typeface_;
    xqMeasurement size_;
    xqMeasurement ascent_;
    xqMeasurement descent_;
    xqMeasurement averageWidth_;
    xqMeasurement lineSpacing_;
};
