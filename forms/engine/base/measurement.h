#pragma once

#include "forms/engine/base/xq_string.h"

#include <compare>
#include <concepts>
#include <cstdint>

// The unit that a length is shown in. The low four bits tell its family, whose units share one
// step: a millionth of an inch (0), 1/25000 mm (1) or a thousandth of a point (3).
enum class MeasureUnit : std::uint32_t {
    microInch = 0, // inches as well, in finer steps
    centimetre = 1,
    inch = 3,
    millimetre = 17,
    point = 19,
    millipoint = 35,
    pica = 51,
    none = 255, // a plain number
};

// Steps of one family as steps of another, rounded half away from zero. Raises
// EngineError::unknownUnit for a target that is no unit.
std::int64_t ConvertMeasurementValue(MeasureUnit target, MeasureUnit source, std::int64_t value);
std::int64_t GetStepsPerInch(MeasureUnit unit);
// A number of units as steps, and back.
std::int64_t ToMeasurementSteps(MeasureUnit unit, double value);
double FromMeasurementSteps(std::int64_t steps, MeasureUnit unit);

// A length: a whole number of steps of its unit's family. Operators convert the right operand to
// the left one's family, and results keep the left one's unit: so lengths never drift by rounding.
class xqMeasurement {
public:
    constexpr xqMeasurement() = default; // 0 inches
    constexpr xqMeasurement(MeasureUnit unit, std::int64_t steps)
        : unit_(unit)
        , steps_(steps)
    {
    }
    // Reads what parse reads; 0 for other text.
    explicit xqMeasurement(const xqString& text, MeasureUnit defaultUnit = MeasureUnit::none,
        bool isReciprocal = false);
    // The number of units, rounded to whole steps.
    static xqMeasurement of(double value, MeasureUnit unit)
    {
        return {unit, ToMeasurementSteps(unit, value)};
    }

    MeasureUnit getUnit() const { return unit_; }
    std::int64_t getValue() const { return steps_; }
    std::int64_t getValueIn(MeasureUnit unit) const
    {
        return ConvertMeasurementValue(unit, unit_, steps_);
    }
    double toUnits(MeasureUnit unit) const { return FromMeasurementSteps(getValueIn(unit), unit); }
    std::int64_t getStepsPerInch() const { return ::GetStepsPerInch(unit_); }

    void set(MeasureUnit unit, std::int64_t steps) { *this = {unit, steps}; }
    void setRaw(std::int64_t value) { *this = {MeasureUnit::none, value}; }
    void convertTo(MeasureUnit unit) { *this = {unit, getValueIn(unit)}; }

    friend bool operator==(const xqMeasurement& a, const xqMeasurement& b)
    {
        return a.steps_ == b.getValueIn(a.unit_);
    }
    friend std::strong_ordering operator<=>(const xqMeasurement& a, const xqMeasurement& b)
    {
        return a.steps_ <=> b.getValueIn(a.unit_);
    }

    xqMeasurement& operator+=(const xqMeasurement& other);
    xqMeasurement& operator-=(const xqMeasurement& other);
    xqMeasurement& operator*=(std::int64_t factor);
    xqMeasurement& operator/=(std::int64_t divisor); // towards zero
    xqMeasurement& operator*=(std::floating_point auto) = delete; // ScaleMeasurement does that
    xqMeasurement& operator/=(std::floating_point auto) = delete;
    xqMeasurement operator-() const { return {unit_, -steps_}; }
    friend xqMeasurement operator+(xqMeasurement a, const xqMeasurement& b) { return a += b; }
    friend xqMeasurement operator-(xqMeasurement a, const xqMeasurement& b) { return a -= b; }
    friend xqMeasurement operator*(xqMeasurement a, std::integral auto factor)
    {
        return a *= factor;
    }
    friend xqMeasurement operator/(xqMeasurement a, std::integral auto divisor)
    {
        return a /= divisor;
    }
    void makeAbsolute() { steps_ = steps_ < 0 ? -steps_ : steps_; }

    // Onto the grid: down, or to the nearest line.
    void floorToMultiple(const xqMeasurement& grid);
    void roundToMultiple(const xqMeasurement& grid);

    // "1.5in", "10 mm", "2 picas"; "6/in" with a reciprocal meaning. A number alone has the default
    // unit, inches without one. False when the text isn't understood: then 0 or what could be read.
    bool parse(const xqString& text, MeasureUnit defaultUnit = MeasureUnit::none,
        bool isReciprocal = false);
    xqString format(std::int32_t maximumDecimals, bool isReciprocal = false) const;
    xqString toString() const { return format(8); }

private:
    MeasureUnit unit_ = MeasureUnit::inch;
    std::int64_t steps_ = 0;
};

// Rounded half away from zero.
xqMeasurement ScaleMeasurement(const xqMeasurement& length, double factor);
// Exact wherever the result is a whole number of steps. The denominator isn't 0.
xqMeasurement ScaleMeasurementByRatio(
    const xqMeasurement& length, std::int64_t numerator, std::int64_t denominator);
double MeasurementRatio(const xqMeasurement& a, const xqMeasurement& b);

// What the strict parser read.
struct MeasurementParseRecord {
    std::int64_t value = 0; // in steps, once the unit is known
    std::int64_t fraction = 0;
    std::int64_t fractionScale = 1; // 10 for each digit of the fraction
    MeasureUnit unit = MeasureUnit::none; // none for a percentage or an unknown unit
    bool isReciprocal = false;
    bool isPercent = false;
};
bool ParseMeasurementText(MeasurementParseRecord& record, const xqString& text,
    MeasureUnit defaultUnit, bool allowsNegative, bool isReciprocal, bool allowsPercent);
// A typed length as it is stored; well-formed text stays as it is.
xqString NormalizeMeasurementText(const xqString& text, bool allowsNegative);

// "in, inches" and the like.
xqString GetUnitNames(MeasureUnit unit);
MeasureUnit GetUnitCodeFromName(const xqString& name, MeasureUnit defaultUnit);
