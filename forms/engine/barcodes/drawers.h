#pragma once

#include "forms/engine/barcodes/barcode.h"
#include "forms/engine/graphics/env.h"
#include "forms/engine/text/attr/text_attr.h"

#include <array>
#include <optional>
#include <string_view>

// A symbology feeds a drawer its bars and spaces from left to right. Without an environment the
// drawer only measures, so that the measured size is always the drawn one.

inline xqMeasurement Inches(double length)
{
    return xqMeasurement::of(length, MeasureUnit::inch);
}
inline xqMeasurement Millimetres(double length)
{
    return xqMeasurement::of(length, MeasureUnit::millimetre);
}

class xqBcDraw1D {
public:
    virtual ~xqBcDraw1D() = default;

    xqMeasurement getWidth() const { return cursor_; }
    virtual xqMeasurement getHeight() const { return reachedBottom_; }
    xqBcSize getSize() const { return {getWidth(), getHeight()}; }

protected:
    xqBcDraw1D(const xqBarcode& barcode, xqGfxEnv* env);

    void drawBar(const xqMeasurement& width, const xqMeasurement& top, const xqMeasurement& bottom);
    void advance(const xqMeasurement& width) { cursor_ += width; }

    bool isDrawing() const { return env_; }
    bool printsText() const { return env_ && barcode_.getTextFlags() != xqBcTextFlags::none; }
    // The alignment is about the origin.
    void drawLabel(std::u32string_view text, xqTextAttr::HorizontalAlign alignment,
        const xqMeasurePoint& origin, std::uint32_t flags);
    void drawDisplayAt(xqTextDisplay& display, const xqMeasurePoint& origin, std::uint32_t flags);

private:
    xqGfxDriver& getDriver();

    const xqBarcode& barcode_;
    xqGfxEnv* env_;
    xqGfxLineAttr lineAttr_; // outlives the drawing
    std::optional<xqGfxDrawing> drawing_;
    xqMeasurement cursor_;
    xqMeasurement reachedBottom_;
};

class xqBcDrawWidth : public xqBcDraw1D {
public:
    xqBcDrawWidth(const xqBcVarWidth& barcode, xqGfxEnv* env, const xqMeasurement& totalWidth);
    xqMeasurement getHeight() const override { return totalHeight_; }

    void addBar(std::size_t widthClass);
    void addSpace(std::size_t widthClass) { advance(barcode_.getSpaceWidth(widthClass)); }
    // A bar, a space and so on. Each digit is a width class plus one.
    void addElements(std::string_view widths);
    void drawText(std::uint32_t flags);

private:
    struct Span {
        xqMeasurement from;
        xqMeasurement to;
    };

    const xqBcVarWidth& barcode_;
    xqMeasurement totalHeight_;
    Span ordinaryBars_;
    Span zoneBars_;
    Span textZone_;
    xqMeasurement textY_;
};

class xqBcDrawHeight : public xqBcDraw1D {
public:
    // The kinds of bars in most four-state codes.
    enum FourState { full, ascender, descender, tracker };
    static FourState fourStateOf(bool reachesUp, bool reachesDown)
    {
        return reachesUp ? (reachesDown ? full : ascender) : (reachesDown ? descender : tracker);
    }

    // Without a total width the text starts at the left edge.
    xqBcDrawHeight(
        const xqBcVarHeight& barcode, xqGfxEnv* env, std::optional<xqMeasurement> totalWidth);
    xqMeasurement getHeight() const override { return totalHeight_; }
    xqMeasurement getCentreLine() const;

    void addBar(std::size_t kind); // which stands on the bottom line
    void addBarAt(const xqMeasurement& top, const xqMeasurement& bottom);
    void addFourStateBar(FourState kind);
    void addSpace() { advance(barcode_.getSpaceWidth()); }
    void drawText(std::uint32_t flags);
    void drawDisplay(std::uint32_t flags);

private:
    xqMeasurePoint getTextOrigin() const;

    const xqBcVarHeight& barcode_;
    std::optional<xqMeasurement> totalWidth_;
    xqMeasurement bottomLine_;
    xqMeasurement textY_;
    xqMeasurement totalHeight_;
};

// These print their digits whatever the text flags are.
class xqBcDrawEanUpc : public xqBcDraw1D {
public:
    xqBcDrawEanUpc(const xqBcVarWidth& barcode, xqGfxEnv* env, const xqMeasurement& totalWidth);
    xqMeasurement getHeight() const override;

    enum class First { bar, space };
    enum class Length { digit, guard };
    // Each digit is a number of modules.
    void addElements(First first, std::string_view widths, Length length);
    void markGuard(std::size_t mark) { marks_[mark - 1] = getWidth(); } // 1 to 4
    virtual void drawText(std::uint32_t flags) = 0;

protected:
    void drawTextRange(std::size_t first, std::size_t end, const xqMeasurement& x,
        xqTextAttr::HorizontalAlign alignment, std::uint32_t flags);
    // Two groups of so many digits, each between its guards.
    void drawHalves(std::size_t first, std::size_t digits, std::uint32_t flags);

    const xqMeasurement rightEdge;

private:
    const xqBcVarWidth& barcode_;
    xqMeasurement shortBarBottom_;
    std::array<xqMeasurement, 4> marks_;
};

class xqBcDrawWidthEan final : public xqBcDrawEanUpc {
public:
    using xqBcDrawEanUpc::xqBcDrawEanUpc;
    void drawText(std::uint32_t flags) override;
};

class xqBcDrawWidthEan8 final : public xqBcDrawEanUpc {
public:
    using xqBcDrawEanUpc::xqBcDrawEanUpc;
    void drawText(std::uint32_t flags) override { drawHalves(0, 4, flags); }
};

class xqBcDrawWidthUpc final : public xqBcDrawEanUpc {
public:
    using xqBcDrawEanUpc::xqBcDrawEanUpc;
    void drawText(std::uint32_t flags) override;
};
