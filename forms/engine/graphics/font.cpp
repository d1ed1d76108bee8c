/*
 * Scales the metrics of a typeface from their reference size to the size of a font and keeps the
 * results for the font's getters. They are worked out in retarget, which the constructor calls
 * too, from the device, typeface and size stored just before. Snapping to whole pixels rests on
 * the pixel size that setResolution derives from the resolution.
 */
#include "forms/engine/graphics/font.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/graphics/graphics_error_ids.h"

#include <cmath>
#include <utility>

xqGfxDevInfo::xqGfxDevInfo(xqClassId driverClassId, std::int64_t resolution, Snap snapMode)
    : driverClassId_(driverClassId)
    , snapMode_(snapMode)
{
    setResolution(resolution);
}

void xqGfxDevInfo::setResolution(std::int64_t resolution)
{
    resolution_ = resolution;
    // An inch has 72000 parts here, so 96 pixels an inch give a pixel of 750, and 600 give one of
    // 120.
    pixelSize_ = resolution > 0
        ? xqMeasurement{MeasureUnit::inch, std::llround(72000.0 / static_cast<double>(resolution))}
        : xqMeasurement{};
}

xqMeasurement xqGfxDevInfo::snap(xqMeasurement length, bool keepsExact) const
{
    // For a length that keeps exact, nearestUnlessExact stays as it is, matches neither branch
    // below and leaves the length unrounded.
    const Snap mode
        = snapMode_ == Snap::nearestUnlessExact && !keepsExact ? Snap::nearest : snapMode_;
    if (mode == Snap::down)
        length.floorToMultiple(pixelSize_);
    else if (mode == Snap::nearest)
        length.roundToMultiple(pixelSize_);
    return length;
}

xqMeasurement xqGfxTypeface::getLineSpacing() const
{
    if (lineSpacing.getValue() > 0)
        return lineSpacing;
    return {size.getUnit(), std::llround(static_cast<double>(size.getValue()) * 27 / 20)};
}

xqMeasurement xqGfxTypeface::getCharWidth(char32_t character) const
{
    if (!widths)
        return defaultWidth;
    if (character < widths->narrow.size())
        return {widths->unit, widths->narrow[character]};
    // The candidate is the last range that begins at or before the character, one step back from
    // upper_bound. Without the test for begin that step would leave the map.
    auto range = widths->ranges.upper_bound(character);
    if (range != widths->ranges.begin() && character <= (--range)->second.last)
        return {widths->unit, range->second.width};
    return {widths->unit, widths->otherWidth};
}

xqGfxFont::xqGfxFont(const xqGfxDevInfo& device, std::shared_ptr<const xqGfxTypeface> typeface,
    const xqMeasurement& size)
{
    retarget(device, std::move(typeface), size);
}

void xqGfxFont::retarget(const xqGfxDevInfo& device, std::shared_ptr<const xqGfxTypeface> typeface,
    const xqMeasurement& size)
{
    if (!typeface)
        ThrowEngineError(GraphicsError::typefaceMissing);
    device_ = device;
    typeface_ = std::move(typeface);
    size_ = size;
    size_.convertTo(MeasureUnit::inch);
    ascent_ = scaled(typeface_->ascent);
    descent_ = scaled(typeface_->descent);
    lineSpacing_ = scaled(typeface_->getLineSpacing());
    // A hint of 2 lets nearestUnlessExact round this width; down and nearest snap it whatever the
    // hint.
    averageWidth_ = device_.snap(scaled(typeface_->defaultWidth), typeface_->pixelHint != 2);
}

// A typeface without a size gives no metrics.
xqMeasurement xqGfxFont::scaled(const xqMeasurement& metric) const
{
    if (!typeface_->hasScalableMetrics)
        return metric;
    const std::int64_t reference = typeface_->size.getValue();
    if (reference == 0)
        return {};
    return ScaleMeasurementByRatio(size_, metric.getValueIn(typeface_->size.getUnit()), reference);
}

xqMeasurement xqGfxFont::getLineHeight() const
{
    return lineSpacing_.getValue() > 0 ? lineSpacing_ : ScaleMeasurement(size_, 1.35);
}
