#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/text_handler.h"
#include "forms/host/resources/ui_language.h"

#include <algorithm>

namespace {

constexpr xqMeasurement points(double number)
{
    return {MeasureUnit::point, static_cast<std::int64_t>(number * 1000)};
}

bool isPositive(const xqMeasurement& length)
{
    return length.getValue() > 0;
}

}

// Every size that is tried lays the text out.
class PeluTextHandler::SizeFitting {
public:
    SizeFitting(PeluTextHandler& handler, const xqMeasureRect& box, const xqMeasurement& minSize,
        const xqMeasurement& maxSize)
        : handler_(handler)
        , display_(handler.getDisplay() ? *handler.getDisplay() : handler.createDisplay())
        , width_(box.x1())
        , height_(box.y1())
        , min_(isPositive(minSize) ? minSize : points(4))
        , max_(isPositive(maxSize)       ? maxSize
                  : handler.isMultiline_ ? MeasurementFromFixed(GetDefaultTextSizeForUILanguage())
                                         : points(144))
    {
        xqTextAttr common;
        handler.wholeText().getTextAttr(common);
        size_ = common.hasSize() ? common.getSize() : xqMeasurement();
        if (const xqFontInstance& font = common.getFontInstance(); font && isPositive(size_))
            gapPerSize_ = MeasurementRatio(font.getLineGap(), size_);
        if (const std::size_t cells = handler.stream_->getLineCharCount())
            max_ = std::min(max_, ScaleMeasurement(width_, 0.7 / static_cast<double>(cells)));
        max_ = std::max(max_, min_);
    }

    xqMeasurement fitSingleLine()
    {
        constexpr xqMeasurement pad = points(0.02);
        if (handler_.fitsFromMaximum_ || !isPositive(size_))
            applyWithinLimits(std::min(max_, height_));
        // Text grows with its size, but for rounding and what is the same at any size.
        for (int round = 0; round <= 32; ++round) {
            const xqMeasurement next = ScaleMeasurement(size_, getRatio(pad));
            if (round == 0 && next == size_)
                return size_;
            if (round > 0 && next < size_ + pad && next > size_ - pad)
                break;
            if (!applyWithinLimits(next))
                return size_;
        }
        if (!lineOverflows()) {
            for (int steps = 0; steps < mostSteps && !lineOverflows(); ++steps)
                if (!applyWithinLimits(size_ + pad))
                    return size_;
        }
        for (int steps = 0; steps < mostSteps && lineOverflows(); ++steps)
            if (!applyWithinLimits(size_ - pad))
                break;
        return size_;
    }

    xqMeasurement fitMultiline()
    {
        constexpr xqMeasurement pad = points(0.5);
        if (size_ == (isTooHigh() ? min_ : max_))
            return size_;
        max_ = std::max(std::min(max_, height_), min_);
        apply(min_);
        if (isTooHigh())
            return size_;
        apply(max_);
        if (!isTooHigh())
            return size_;

        xqMeasurement low = min_, high = IsUILanguageJapanese() ? points(11) : max_ + pad;
        for (int round = 0; round < 32 && high - low >= pad; ++round) {
            apply((low + high) / 2);
            const xqMeasureRect extent = display_.getTextRect(false);
            const bool isTooBig = extent.x1() > width_ || isTooHigh();
            (isTooBig ? high : low) = size_;
            if (!isTooBig && extent.y1() + pad > height_)
                break;
        }
        apply(low);
        return size_;
    }

private:
    static constexpr int mostSteps = 200; // an empty text never fills its box

    void apply(xqMeasurement size)
    {
        size.convertTo(MeasureUnit::point);
        if (std::exchange(size_, size) == size)
            return;
        xqTextAttr attr;
        attr.setSize(size);
        if (handler_.hasLineSpacing())
            attr.setMeasure(xqTextAttr::LineHeight, handler_.lineHeightFor(size));
        handler_.wholeText().setTextAttr(attr, true);
    }

    // False when a limit took its place.
    bool applyWithinLimits(const xqMeasurement& size)
    {
        apply(std::clamp(size, min_, max_));
        return size_ == size;
    }

    xqMeasurement lineGap() const { return ScaleMeasurement(size_, gapPerSize_); }

    bool isTooHigh() const { return display_.getTextRect(false).getHeight() + lineGap() > height_; }

    xqMeasurePoint measureLine() const
    {
        const bool ink
            = handler_.baseAttr_.getHorizontalAlign() != xqTextAttr::HorizontalAlign::right;
        const xqMeasureRect extent = GetDisplayExtent(display_, ink);
        return {extent.getWidth(), extent.y1() + lineGap() / 2};
    }

    bool lineOverflows() const
    {
        const auto [width, height] = measureLine();
        return width > width_ || height > height_;
    }

    // By which the line must grow to fill the box in one direction; 1 when it does.
    double getRatio(const xqMeasurement& pad) const
    {
        const auto [width, height] = measureLine();
        if (!isPositive(height))
            return 1;
        const bool fillsHeight = height <= height_ && height >= height_ - pad;
        const double byHeight = MeasurementRatio(height_, height);
        if (!isPositive(width))
            return fillsHeight ? 1 : byHeight;
        const bool fillsWidth = width <= width_ && width >= width_ - pad;
        return fillsHeight && fillsWidth ? 1 : std::min(byHeight, MeasurementRatio(width_, width));
    }

    PeluTextHandler& handler_;
    const xqTextDisplay& display_;
    const xqMeasurement width_, height_;
    xqMeasurement min_, max_;
    xqMeasurement size_; // that the text has
    double gapPerSize_ = 0;
};

xqMeasurement PeluTextHandler::fitFontSize(
    const xqMeasureRect& box, xqMeasurement minSize, xqMeasurement maxSize)
{
    xqMeasurement size;
    withoutOverflowCheck([&] {
        SizeFitting fitting(*this, box, minSize, maxSize);
        size = isMultiline_ ? fitting.fitMultiline() : fitting.fitSingleLine();
    });
    return size;
}
