#pragma once

#include "forms/engine/text/display/draw/line_drawing.h"
#include "forms/engine/text/display/line/line_metrics.h"

// One stroke under, over or through the text of a line.
struct xqTextDecorationSegment {
    float x0 = 0;
    float x1 = 0;
    xqMeasurement y;
    xqMeasurement thickness;
};

using xqTextDecorationSegments = std::vector<xqTextDecorationSegment>; // by x0, then x1

// Gives its index. One that is to be unique is left out when another has its range.
std::size_t InsertDecorationSegment(
    xqTextDecorationSegments& segments, const xqTextDecorationSegment& segment, bool unique);

// Follows the glyphs of a line from left to right, and makes the strokes of one kind.
class xqTextDecoration {
public:
    struct Glyph {
        const xqTextAttr* attr = nullptr;
        float left = 0;
        float right = 0;
        bool isWhiteSpace = false;
        bool isUndecorated = false;
        bool isVertical = false;
    };

    virtual ~xqTextDecoration() = default;

    void update(const Glyph& glyph);
    // These end the stroke that is open. The second is for where the font changes.
    void flush(bool includeTrailing);
    void flushLineThrough();
    void finishLine(bool includeTrailing) { flush(includeTrailing); }

protected:
    enum class Kind { overline, underline, lineThrough };
    // In descents for an underline and else in ascents, downwards from the baseline.
    struct Geometry {
        double thickness;
        double firstOffset;
        double secondOffset = 0;
    };

    xqTextDecoration(Kind kind, const xqTextDispLine& line, const xqTextDrawRequest& request,
        xqTextDecorationSegments& segments);

    virtual std::uint32_t getCode(const xqTextAttr& attr) const = 0;
    virtual Geometry getGeometry(bool isDouble) const = 0;

private:
    Kind kind_;
    xqMeasurement lineBaseline_;
    xqTextDecorationSegments& segments_;
    int lineCount_ = 0; // of the stroke that is open
    xqMeasurement baseline_;
    float start_ = 0;
    float end_ = 0;
    float endWithSpaces_ = 0;
    xqTextLineMetrics metrics_;
};

class xqTextUnderline final : public xqTextDecoration {
public:
    xqTextUnderline(const xqTextDispLine& line, const xqTextDrawRequest& request,
        xqTextDecorationSegments& segments)
        : xqTextDecoration(Kind::underline, line, request, segments)
    {
    }

private:
    std::uint32_t getCode(const xqTextAttr& attr) const override { return attr.getUnderline(); }
    Geometry getGeometry(bool isDouble) const override
    {
        return isDouble ? Geometry{0.08, 0.4, 0.9} : Geometry{0.16, 0.4};
    }
};

class xqTextLineThrough final : public xqTextDecoration {
public:
    xqTextLineThrough(const xqTextDispLine& line, const xqTextDrawRequest& request,
        xqTextDecorationSegments& segments)
        : xqTextDecoration(Kind::lineThrough, line, request, segments)
    {
    }

private:
    std::uint32_t getCode(const xqTextAttr& attr) const override { return attr.getLineThrough(); }
    Geometry getGeometry(bool isDouble) const override
    {
        return isDouble ? Geometry{0.03, -0.36, -0.44} : Geometry{0.04, -0.4};
    }
};

class xqTextOverline final : public xqTextDecoration {
public:
    xqTextOverline(const xqTextDispLine& line, const xqTextDrawRequest& request,
        xqTextDecorationSegments& segments)
        : xqTextDecoration(Kind::overline, line, request, segments)
    {
    }

private:
    std::uint32_t getCode(const xqTextAttr& attr) const override { return attr.getOverline(); }
    Geometry getGeometry(bool isDouble) const override
    {
        return isDouble ? Geometry{0.03, -1.1, -1.18} : Geometry{0.04, -1.1};
    }
};
