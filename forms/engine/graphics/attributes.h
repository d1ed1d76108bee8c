/*
 * Describes how lines, fills and texts are drawn, as values that are set up first and then given
 * to a driver. The common base holds the pattern, the percentage and both colours; the final
 * classes add their own fields, a class id and an equality. Copies take the values, but not the
 * list of drivers that use the original.
 */
#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/engine/graphics/colour.h"
#include "forms/engine/graphics/device_object.h"

#include <cstdint>

// Whose text or frame an attribute is for. Attributes of two owners may be equal.
class xqGfxContext : public xqObj {
public:
    xqClassId getClassId() const override { return 0; }
};

// How something is drawn: in two colours, a pattern, and how much of it.
class xqGfxAttr : public xqGfxDevObj {
public:
    static constexpr std::int32_t solidPattern = 425;

    std::int32_t getPattern() const { return pattern_; }
    void setPattern(std::int32_t pattern) { pattern_ = pattern; }
    std::int64_t getPercent() const { return percent_; }
    // Cut to the range from 0 to the present scale, so a new scale has to be set first:
    // setPercent(150) at a scale of 100 keeps 100, which setPercentScale(200) then turns into 200.
    void setPercent(std::int64_t percent);
    std::int64_t getPercentScale() const { return percentScale_; }
    // The share stays the same. A scale below 1 is ignored without an error, unlike in
    // xqGfxColour::setScale.
    void setPercentScale(std::int64_t scale); // nothing below 1
    const xqGfxColour& getColour() const { return colour_; }
    void setColour(const xqGfxColour& colour) { colour_ = colour; }
    const xqGfxColour& getBackColour() const { return backColour_; }
    void setBackColour(const xqGfxColour& colour) { backColour_ = colour; }
    const xqGfxContext* getContext() const { return context_; }
    void setContext(const xqGfxContext* context) { context_ = context; } // not owned

protected:
    xqGfxAttr() = default; // solid, black on white
    xqGfxAttr(std::int32_t pattern, std::int64_t percent, const xqGfxColour& colour,
        const xqGfxColour& backColour);
    // Knows nothing of the derived classes' fields, so their operator== has to compare these as
    // well.
    bool equals(const xqGfxAttr& other) const;

private:
    std::int32_t pattern_ = solidPattern;
    std::int64_t percentScale_ = 100;
    std::int64_t percent_ = 100;
    xqGfxColour colour_;
    xqGfxColour backColour_ = GetStockColour(ColourKind::white);
    const xqGfxContext* context_ = nullptr;
};

class xqGfxLineAttr final : public xqGfxAttr {
public:
    static constexpr xqClassId classId = 17416;

    xqGfxLineAttr() = default;
    xqClassId getClassId() const override { return classId; }
    friend bool operator==(const xqGfxLineAttr& a, const xqGfxLineAttr& b);

    // A hundredth of an inch, at 72000 steps to the inch.
    xqMeasurement width{MeasureUnit::inch, 720};
    // Drivers map 0, 1 and 2 to edges of theirs.
    std::int32_t lineStyleA = 2;
    std::int32_t lineStyleB = 2;
};

class xqGfxFillAttr final : public xqGfxAttr {
public:
    static constexpr xqClassId classId = 17417;

    xqGfxFillAttr() = default;
    xqGfxFillAttr(std::int32_t pattern, std::int64_t percent, const xqGfxColour& colour,
        const xqGfxColour& backColour)
        : xqGfxAttr(pattern, percent, colour, backColour)
    {
    }
    xqClassId getClassId() const override { return classId; }
    friend bool operator==(const xqGfxFillAttr& a, const xqGfxFillAttr& b) { return a.equals(b); }
};
// The same object at each call.
const xqGfxFillAttr& GetDefaultFillAttr(); // white

class xqGfxTextAttr final : public xqGfxAttr {
public:
    static constexpr xqClassId classId = 17415;

    xqGfxTextAttr() = default;
    xqClassId getClassId() const override { return classId; }
    friend bool operator==(const xqGfxTextAttr& a, const xqGfxTextAttr& b);

    // DecodeTextLineCode reads 1 as a single line that isn't drawn.
    std::int32_t textOptionA = 1;
    std::int32_t textOptionB = 1;
    std::int32_t textOptionC = 1;
    // Equality only asks whether it is set, so an attribute from xqGfxAttrPool may carry another
    // owner's context.
    const xqGfxContext* textContext = nullptr; // not owned
};

// The lines at a text, as a text option holds them.
struct TextLines {
    // 1 or 2 when lines are drawn; the count is then 2 to 15.
    std::int32_t mode = 0;
    std::int32_t count = 1;
    bool isDrawn = false;
};
TextLines DecodeTextLineCode(std::uint32_t code);
