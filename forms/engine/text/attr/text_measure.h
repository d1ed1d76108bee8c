#pragma once

#include "forms/engine/base/measurement.h"

class xqFontInstance;

// A length that is absolute or follows the font.
struct xqTextMeasure {
    enum class Kind : std::int32_t { absolute, em, percent, invalid = -1 };
    static constexpr Kind anyKind = Kind::invalid;

    constexpr xqTextMeasure() = default; // zero
    constexpr xqTextMeasure(const xqMeasurement& length)
        : length(length)
    {
    }
    constexpr xqTextMeasure(Kind kind, double ratio, bool followsScale = true)
        : kind(kind)
        , ratio(ratio)
        , followsScale(followsScale)
    {
    }
    // Is of the invalid kind when the text doesn't read.
    explicit xqTextMeasure(const xqString& text, Kind allowedKind = anyKind,
        MeasureUnit defaultUnit = MeasureUnit::none, bool allowsNegative = true);
    static constexpr xqTextMeasure unset() { return xqMeasurement(MeasureUnit::point, -1); }

    // "12pt", "1.5em", "50%". A number alone is of the allowed kind, and no length without a
    // default unit. Nothing changes when the text doesn't read.
    bool parse(const xqString& text, Kind allowedKind = anyKind,
        MeasureUnit defaultUnit = MeasureUnit::none, bool allowsNegative = true);

    bool isRelative() const { return kind == Kind::em || kind == Kind::percent; }
    bool isZero() const { return isRelative() ? ratio == 0 : length.getValue() == 0; }
    bool isNegative() const { return isRelative() ? ratio < 0 : length.getValue() < 0; }
    bool equals(const xqTextMeasure& other) const;
    friend bool operator==(const xqTextMeasure& a, const xqTextMeasure& b) { return a.equals(b); }

    Kind kind = Kind::absolute;
    xqMeasurement length;
    double ratio = 0; // 50% is 0.5
    bool followsScale = true; // the font's horizontal one
};

// A percentage is one of the width of the font's space.
xqMeasurement ResolveTextMeasure(const xqTextMeasure& measure, const xqFontInstance& font);
xqString FormatTextMeasure(const xqTextMeasure& measure, std::int32_t precision);

xqString FormatPercent(double ratio);
bool ParsePercent(const xqString& text, double& ratio, bool allowNegative);

// A baseline shift. What is positive lowers the text; in markup it raises it, so reading and
// writing turn the sign unless it is to be kept.
struct xqTextValue {
    enum class Kind { baseline, percent, length, subscript, superscript };

    constexpr xqTextValue() = default;
    constexpr xqTextValue(const xqMeasurement& length)
        : kind(Kind::length)
        , length(length)
    {
    }

    void parseBaselineShift(const xqString& text, bool keepSign = false);
    xqString formatBaselineShift(bool keepSign = false) const;
    // The shifted position. Each level of subscript or superscript makes `reducedSize` smaller.
    xqMeasurement resolveBaselineShift(const xqMeasurement& base, const xqMeasurement& fontSize,
        xqMeasurement* reducedSize = nullptr) const;

    bool isZero() const;
    bool isDownward() const;
    bool equals(const xqTextValue& other) const; // all zeros are equal
    friend bool operator==(const xqTextValue& a, const xqTextValue& b) { return a.equals(b); }

    Kind kind = Kind::baseline;
    xqMeasurement length;
    double ratio = 0; // of the font size
    std::uint64_t level = 0;
};
