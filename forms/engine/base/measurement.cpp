/*
 * Keeps lengths as whole numbers of small steps, and converts, calculates, parses and formats
 * them. The low bits of a unit's code name its family, and lengths of one family share the size of
 * their steps, so only a change of family needs calculating. Text goes through the strict
 * ParseMeasurementText first; xqMeasurement::parse falls back to a lenient reading when that finds
 * no number with a known unit. Integer results are calculated in 128 bits and then limited to 64.
 * Reciprocal lengths, such as "6/in", are stored as the length of one part.
 */
#include "forms/engine/base/measurement.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

// Lengths come from documents: wherever a value would be too large, it is the largest one instead.

namespace {

// Has room for the product of two lengths, so a result is limited after the calculation and can't
// overflow within it.
__extension__ using Wide = __int128;

constexpr std::int64_t largest = std::numeric_limits<std::int64_t>::max();

constexpr std::int64_t saturated(Wide value)
{
    // The limits are the same on both sides, leaving out the lowest 64-bit value, so a limited
    // result can always be negated.
    return static_cast<std::int64_t>(std::clamp<Wide>(value, -largest, largest));
}

// Half away from zero.
std::int64_t rounded(double value)
{
    if (std::isnan(value))
        return 0;
    // llround has no defined result for values that don't fit, so those, infinity included, get
    // the limit of their sign.
    return std::fabs(value) < 0x1p63 ? std::llround(value) : value < 0 ? -largest : largest;
}

constexpr std::int64_t multiplyByRatio(
    std::int64_t value, std::int64_t factor, std::int64_t divisor)
{
    // Doubling allows half a divisor to be added in whole numbers: 6 * 1 / 12 becomes (12 + 12) /
    // 24 = 1, and -6 gives -1. Factor and divisor must be positive, as the direction of rounding
    // is taken from value alone.
    const Wide doubled = Wide{value} * factor * 2;
    return saturated((doubled + (value < 0 ? -divisor : divisor)) / (divisor * 2));
}

[[noreturn]] void throwUnknownUnit(MeasureUnit unit)
{
    ThrowEngineMessage(xqMessage::collecting(EngineError::unknownUnit)
                           .addIntParam(static_cast<std::uint32_t>(unit)));
}

constexpr MeasureUnit orInch(MeasureUnit unit)
{
    // No unit means inches.
    return unit == MeasureUnit::none ? MeasureUnit::inch : unit;
}

constexpr std::uint32_t familyOf(MeasureUnit unit)
{
    return static_cast<std::uint32_t>(unit) & 15;
}

// 0 for a family that there isn't.
constexpr std::int64_t stepsPerInch(MeasureUnit unit)
{
    const std::uint32_t family = familyOf(unit);
    // Steps in an inch for each family, so 635000 stands for 2.54 cm of 250000 steps.
    return family == 0 ? 1000000 : family == 1 ? 635000 : family == 3 ? 72000 : 0;
}

struct Unit {
    MeasureUnit code;
    std::string_view symbol; // as the strict parser reads it
    std::int64_t steps;
    std::string_view names;
};
// Both inches have the same names but different steps: inch counts 72000 as the points do,
// microInch 1000000. The empty symbol keeps microInch from being found by its symbol. The steps
// must agree with stepsPerInch: 72000 / 12000 makes 6 picas to the inch.
constexpr Unit units[] = {
    {MeasureUnit::point, "pt", 1000, "pt, points"},
    {MeasureUnit::millimetre, "mm", 25000, "mm, millimeters"},
    {MeasureUnit::inch, "in", 72000, "in, inches"},
    {MeasureUnit::centimetre, "cm", 250000, "cm, centimeters"},
    {MeasureUnit::millipoint, "mp", 1, "mp, millipoints"},
    {MeasureUnit::pica, "pc", 12000, "pc, picas"},
    {MeasureUnit::microInch, "", 1000000, "in, inches"},
};

const Unit* findUnit(MeasureUnit code)
{
    const auto* unit = std::ranges::find(units, code, &Unit::code);
    return unit == std::end(units) ? nullptr : unit;
}

const Unit& getUnit(MeasureUnit code)
{
    if (const Unit* unit = findUnit(code))
        return *unit;
    throwUnknownUnit(code);
}

const Unit* findUnit(std::string_view symbol)
{
    // The whole symbol must match, in either case; "inch" isn't found here and is left to the
    // lenient reading.
    const auto* unit = std::ranges::find_if(units, [&](const Unit& candidate) {
        return !candidate.symbol.empty()
            && std::ranges::equal(
                candidate.symbol, symbol, {}, {}, [](char c) { return toASCIILower(c); });
    });
    return unit == std::end(units) ? nullptr : unit;
}

// A count of steps turned into the length of one of so many: "6/in" is a sixth of an inch.
double reciprocal(std::int64_t stepsPerUnit, std::int64_t value)
{
    // "6/in" comes as 6 * 72000 = 432000 steps, and 72000 * 72000 / 432000 = 12000 is a sixth of
    // an inch. The value must not be 0, which callers check first.
    const auto steps = static_cast<double>(stepsPerUnit);
    return steps * steps / static_cast<double>(value);
}

constexpr std::string_view numberCharacters = "-0123456789.";
constexpr std::string_view gaps = " ."; // between a number and its unit

}

std::int64_t ConvertMeasurementValue(MeasureUnit target, MeasureUnit source, std::int64_t value)
{
    // Within a family the steps are equal, so the value holds for both units, even for a family
    // that stepsPerInch doesn't know.
    if (familyOf(target) == familyOf(source))
        return value;
    const std::int64_t targetSteps = GetStepsPerInch(target);
    const std::int64_t sourceSteps = stepsPerInch(source);
    // An inch in points becomes 72000 * 635000 / 72000 = 635000 steps of the centimetre family. A
    // source of unknown family leaves the value as it is, while an unknown target has raised an
    // error above.
    return sourceSteps ? multiplyByRatio(value, targetSteps, sourceSteps) : value;
}

std::int64_t GetStepsPerInch(MeasureUnit unit)
{
    if (const std::int64_t steps = stepsPerInch(unit))
        return steps;
    throwUnknownUnit(unit);
}

std::int64_t ToMeasurementSteps(MeasureUnit unit, double value)
{
    // 1.5 cm are 1.5 * 250000 = 375000 steps. A unit that isn't in the table raises an error, none
    // included.
    return rounded(value * static_cast<double>(getUnit(unit).steps));
}

double FromMeasurementSteps(std::int64_t steps, MeasureUnit unit)
{
    return static_cast<double>(steps) / static_cast<double>(getUnit(unit).steps);
}

xqMeasurement::xqMeasurement(const xqString& text, MeasureUnit defaultUnit, bool isReciprocal)
{
    parse(text, defaultUnit, isReciprocal);
}

xqMeasurement& xqMeasurement::operator+=(const xqMeasurement& other)
{
    // The other length is converted to this one's unit, which the result keeps.
    steps_ = saturated(Wide{steps_} + other.getValueIn(unit_));
    return *this;
}

xqMeasurement& xqMeasurement::operator-=(const xqMeasurement& other)
{
    steps_ = saturated(Wide{steps_} - other.getValueIn(unit_));
    return *this;
}

xqMeasurement& xqMeasurement::operator*=(std::int64_t factor)
{
    steps_ = saturated(Wide{steps_} * factor);
    return *this;
}

xqMeasurement& xqMeasurement::operator/=(std::int64_t divisor)
{
    // Cuts off towards zero, unlike the rounding of conversions. The divisor must not be 0.
    steps_ = saturated(Wide{steps_} / divisor);
    return *this;
}

void xqMeasurement::floorToMultiple(const xqMeasurement& grid)
{
    const std::int64_t step = grid.steps_;
    const std::int64_t value = getValueIn(grid.unit_);
    // Without a grid, or on one of its lines, the length keeps its exact steps and isn't converted
    // there and back.
    if (step == 0 || value % step == 0)
        return;
    // Division cuts towards zero, which is too high for a negative length: -5 on a grid of 3 gives
    // -1, less 1 is -2, and so -6.
    const std::int64_t lines = value / step - ((value < 0) != (step < 0));
    steps_ = ConvertMeasurementValue(unit_, grid.unit_, saturated(Wide{lines} * step));
}

void xqMeasurement::roundToMultiple(const xqMeasurement& grid)
{
    // multiplyByRatio needs a positive divisor. 5 on a grid of 3 gives (10 + 3) / 6 = 2 lines, and
    // so 6.
    const std::int64_t step = std::abs(grid.steps_);
    const std::int64_t value = getValueIn(grid.unit_);
    if (step == 0 || value % step == 0)
        return;
    const std::int64_t lines = multiplyByRatio(value, 1, step);
    steps_ = ConvertMeasurementValue(unit_, grid.unit_, saturated(Wide{lines} * step));
}

// Reads what people write: "2 picas", "10 millimeters", "6/inch".
bool xqMeasurement::parse(const xqString& text, MeasureUnit defaultUnit, bool isReciprocal)
{
    MeasurementParseRecord record;
    // A strict success isn't enough: the parser also accepts numbers with a unit it doesn't know,
    // such as "2 picas", and then leaves record.unit as none.
    if (ParseMeasurementText(record, text, defaultUnit, true, isReciprocal, false)
        && record.unit != MeasureUnit::none) {
        set(record.unit, record.value);
        return true;
    }

    // The lenient reading takes the first run of number characters wherever it stands, and the
    // unit from what follows. It sets unit and steps even where it returns false, so a caller that
    // ignores the result still gets a length.
    const std::string_view all = text;
    const std::size_t start = all.find_first_of(numberCharacters);
    std::string_view number;
    std::string_view rest = all;
    if (start != std::string_view::npos) {
        const std::size_t end
            = std::min(all.find_first_not_of(numberCharacters, start), all.size());
        number = all.substr(start, end - start);
        rest = all.substr(end);
    }

    std::string name;
    bool isPerUnit = false;
    // Gaps before the name are skipped and one after it ends it. Six letters are enough to tell
    // "millip" from "millim".
    for (const char c : rest) {
        if (c == '/')
            isPerUnit = true;
        else if (gaps.find(c) == std::string_view::npos)
            name += toASCIILower(c);
        else if (!name.empty())
            break;
        if (name.size() == 6)
            break;
    }

    // A single letter doesn't count as a name: the default unit is used and the text still passes
    // as understood.
    const bool hasName = name.size() >= 2;
    std::optional<MeasureUnit> unit;
    if (hasName && name[0] == 'c')
        unit = MeasureUnit::centimetre;
    else if (hasName && name[0] == 'i')
        unit = isPerUnit ? MeasureUnit::microInch : MeasureUnit::inch;
    else if (hasName && name[0] == 'm')
        unit = name[1] == 'p' || (name.size() == 6 && name[5] == 'p') ? MeasureUnit::millipoint
                                                                      : MeasureUnit::millimetre;
    else if (hasName && name[0] == 'p')
        unit = name[1] == 'c' || name[1] == 'i' ? MeasureUnit::pica : MeasureUnit::point;
    // With no known unit in the text, the caller's wish decides and a slash is ignored.
    if (!unit)
        isPerUnit = isReciprocal;
    unit_ = unit.value_or(orInch(defaultUnit));
    bool isUnderstood = unit || !hasName;

    // The colons reach the lookup in the table; the member of the same name would hide it.
    const std::int64_t steps = ::getUnit(unit_).steps;
    const std::size_t point = std::min(number.find('.'), number.size());
    steps_ = 0;
    for (const char c : number.substr(0, point)) {
        if (!isASCIIDigit(c))
            continue;
        steps_ = saturated(Wide{steps_} * 10 + (c - '0') * steps);
        // Too many digits: the length stays at the largest value and the text is refused.
        if (steps_ == largest)
            return false;
    }
    // "2.25 picas" has 24000 steps before the point. Its digits add 2 * 12000 / 1 and 5 * 12000 /
    // 10, together 30000 tenths, which make 3000 steps and 27000 in all.
    std::int64_t tenths = 0; // of a step
    std::int64_t scale = 1;
    for (const char c : number.substr(point)) {
        // Once scale is past ten times the steps a digit would add 0, so stopping loses nothing
        // and keeps scale from overflowing. A second point is skipped like any other character
        // that isn't a digit.
        if (!isASCIIDigit(c) || scale > 10 * steps)
            continue;
        tenths += (c - '0') * steps / scale;
        scale *= 10;
    }
    steps_ = saturated(Wide{steps_} + (tenths + 5) / 10);

    // A minus counts wherever it stands in the number.
    if (number.find('-') != std::string_view::npos) {
        steps_ = -steps_;
    } else if (isPerUnit) {
        // Counted for each centimetre or pica.
        if (unit_ == MeasureUnit::point)
            steps_ /= 12;
        else if (unit_ == MeasureUnit::millimetre && !unit)
            steps_ /= 10;
        // There is no length of which 0 fit into a unit. The divisions above may also have brought
        // a small count down to 0.
        if (steps_ == 0)
            return false;
        // "6/inch" is counted in microInch: 1000000 * 1000000 / 6000000 gives 166666 steps. With
        // points as the default, 12 to the pica come here as 12000 / 12 = 1000 and give 1000
        // steps, one point.
        steps_ = static_cast<std::int64_t>(reciprocal(steps, steps_));
    }
    return isUnderstood;
}

xqString xqMeasurement::format(std::int32_t maximumDecimals, bool isReciprocal) const
{
    if (unit_ == MeasureUnit::none)
        return xqString(std::to_string(steps_));

    // Each case picks a power of ten that its unit divides into, so the rest can work on decimal
    // digits alone.
    std::int64_t value = steps_; // in units of 10 to the power of -decimals
    std::int32_t decimals = 0;
    std::string_view symbol;
    switch (unit_) {
    case MeasureUnit::microInch:
    case MeasureUnit::inch:
        value = getValueIn(MeasureUnit::microInch);
        decimals = 6;
        symbol = "in";
        break;
    case MeasureUnit::centimetre:
    case MeasureUnit::millimetre:
        // 250000 steps times 2/5 are 100000, hence five decimals for a centimetre; 25000 give
        // 10000, hence four for a millimetre.
        value = multiplyByRatio(steps_, 2, 5);
        decimals = unit_ == MeasureUnit::centimetre ? 5 : 4;
        symbol = unit_ == MeasureUnit::centimetre ? "cm" : "mm";
        break;
    case MeasureUnit::point:
        decimals = 3;
        symbol = "pt";
        break;
    case MeasureUnit::millipoint:
        symbol = "mp";
        break;
    case MeasureUnit::pica:
        value = multiplyByRatio(steps_, 1, 12);
        decimals = 3;
        symbol = "pc";
        break;
    default:
        throwUnknownUnit(unit_);
    }

    // Points are counted for each pica and millimetres for each centimetre, as parse reads them.
    // Millimetres need no calculation: 10000 is 1 mm with four decimals and 0.1 cm with five.
    if (isReciprocal) {
        if (unit_ == MeasureUnit::millipoint || unit_ == MeasureUnit::point) {
            value /= 12;
            symbol = "pc";
        } else if (unit_ == MeasureUnit::millimetre) {
            decimals = 5;
            symbol = "cm";
        }
        if (value != 0) {
            const auto scale = static_cast<std::int64_t>(std::pow(10, decimals));
            // Rounding to hundreds hides what parse cut off: 166666 steps give 6000024, which
            // becomes 6000000 and so "6/in".
            value = (static_cast<std::int64_t>(reciprocal(scale, value)) + 50) / 100 * 100;
        }
    }

    // Negated as unsigned, since the lowest 64-bit value has no positive counterpart.
    std::uint64_t digits = value < 0 ? -static_cast<std::uint64_t>(value) : value;
    maximumDecimals = std::max(maximumDecimals, 0);
    // Only the last digit to go is rounded, the ones before it are just cut. 0.1499 with one
    // decimal goes through 149 and 14 to 1, thus 0.1; rounding at each step would give 0.2.
    for (; decimals > maximumDecimals; --decimals)
        digits = (digits + (decimals == maximumDecimals + 1 ? 5 : 0)) / 10;
    std::string text = std::to_string(digits);
    if (decimals > 0) {
        const auto places = static_cast<std::size_t>(decimals);
        // Zeros in front leave a digit before the point: 5 with three places becomes "0005" and
        // then "0.005".
        if (text.size() <= places)
            text.insert(0, places + 1 - text.size(), '0');
        text.insert(text.size() - places, 1, '.');
        // Stands within the branch for decimals, so the zeros of a whole number such as 100 are
        // kept.
        text.erase(text.find_last_not_of('0') + 1);
        if (text.back() == '.')
            text.pop_back();
    }
    // A small negative length that was rounded to 0 gets no minus.
    if (value < 0 && digits != 0)
        text.insert(0, 1, '-');
    if (isReciprocal)
        text += '/';
    return xqString(text.append(symbol));
}

xqMeasurement ScaleMeasurement(const xqMeasurement& length, double factor)
{
    return {length.getUnit(), rounded(static_cast<double>(length.getValue()) * factor)};
}

xqMeasurement ScaleMeasurementByRatio(
    const xqMeasurement& length, std::int64_t numerator, std::int64_t denominator)
{
    // The ways in whole numbers are tried first, since they lose nothing; doubles are the last
    // resort. The denominator must not be 0.
    if (numerator % denominator == 0)
        return length * (numerator / denominator);
    if (length.getValue() % denominator == 0)
        return length / denominator * numerator;
    // Scaling 200 steps by 150/1000 fails above, but as 15/100 it gives 200 / 100 * 15 = 30
    // exactly. The loop ends because a numerator of 0 has returned already.
    while (numerator % 10 == 0 && denominator % 10 == 0) {
        numerator /= 10;
        denominator /= 10;
        if (length.getValue() % denominator == 0)
            return length / denominator * numerator;
    }
    return ScaleMeasurement(
        length, static_cast<double>(numerator) / static_cast<double>(denominator));
}

double MeasurementRatio(const xqMeasurement& a, const xqMeasurement& b)
{
    // Both values are in the unit of a. As it divides doubles, a b of 0 raises no error here.
    return static_cast<double>(a.getValue()) / static_cast<double>(b.getValueIn(a.getUnit()));
}

// Reads the whole text as one number with an optional sign, slash and unit or percent sign, and
// returns false at the first character out of place. The state says what may come next.
bool ParseMeasurementText(MeasurementParseRecord& record, const xqString& text,
    MeasureUnit defaultUnit, bool allowsNegative, bool isReciprocal, bool allowsPercent)
{
    // The order matters: "state <= integer" below means that no point has been read yet.
    enum { start, sign, integer, point, fraction, afterNumber, symbol, trailing } state = start;
    record = {.isReciprocal = isReciprocal};
    bool isNegative = false;
    bool hasSlash = false;
    std::string letters;
    for (const char c : text.view()) {
        const bool isAfterDigits = state == integer || state == fraction || state == afterNumber;
        if (c == ' ') {
            // Gaps may stand before the number, after its sign and around the unit, but not
            // between a point and its first digit.
            if (state == point)
                return false;
            state = state == integer || state == fraction ? afterNumber
                : state == symbol                         ? trailing
                                                          : state;
        } else if ((c == '+' || (c == '-' && allowsNegative)) && state == start) {
            isNegative = c == '-';
            state = sign;
        } else if (c == '.' && state <= integer) {
            state = state == integer ? fraction : point;
        } else if (isASCIIDigit(c) && state <= integer) {
            record.value = saturated(Wide{record.value} * 10 + (c - '0'));
            state = integer;
        } else if (isASCIIDigit(c) && (state == point || state == fraction)) {
            // Digits beyond this are accepted but dropped. They are worth less than a step, and
            // the product with the unit's steps stays within 64 bits.
            if (record.fractionScale <= 10000000) {
                record.fraction = record.fraction * 10 + (c - '0');
                record.fractionScale *= 10;
            }
            state = fraction;
        } else if (c == '/' && isAfterDigits && !hasSlash) {
            // A second slash is refused. The unit may be left out after it, and the default then
            // counts.
            record.isReciprocal = hasSlash = true;
            state = afterNumber;
        } else if (c == '%' && isAfterDigits && allowsPercent) {
            record.isPercent = true;
            state = trailing;
        } else if (toASCIILower(c) >= 'a' && toASCIILower(c) <= 'z'
            && (isAfterDigits || state == symbol)) {
            letters += c;
            state = symbol;
        } else {
            return false;
        }
    }
    // There must be a digit: "5." and ".5" pass, "." and "-" don't.
    if (state == start || state == sign || state == point)
        return false;

    // A percentage or an unknown symbol has no unit. The result is still true, with the number
    // left in value and fraction, so callers must look at record.unit.
    const Unit* unit = record.isPercent ? nullptr
        : letters.empty()               ? findUnit(orInch(defaultUnit))
                                        : findUnit(letters);
    if (unit) {
        record.unit = unit->code;
        // "1.5in" has the fraction 5 of 10: (5 + 5 * 72000) / 10 = 36000, added to 72000 makes
        // 108000 steps.
        const std::int64_t part
            = (record.fractionScale / 2 + record.fraction * unit->steps) / record.fractionScale;
        record.value = saturated(Wide{record.value} * unit->steps + (record.fraction ? part : 0));
        if (record.isReciprocal) {
            if (record.value == 0)
                return false;
            record.value = rounded(reciprocal(unit->steps, record.value));
        }
    }
    // The sign comes last, so negative numbers are rounded like positive ones.
    if (isNegative) {
        record.value = -record.value;
        record.fraction = -record.fraction;
    }
    return true;
}

xqString NormalizeMeasurementText(const xqString& text, bool allowsNegative)
{
    const std::string_view all = text;
    const std::size_t end = std::min(all.find_first_not_of(numberCharacters), all.size());
    const std::string_view number = all.substr(0, end);
    const std::size_t unit = std::min(all.find_first_not_of(gaps, end), all.size());
    const std::size_t unitEnd = std::min(all.find_first_of(gaps, unit), all.size());

    // Text counts as well formed when a number comes first and then a word of two characters or
    // more with a known first letter. The length is checked first, since all[unit] would lie past
    // the end when nothing follows the number.
    bool isStored = end > 0 && unitEnd - unit >= 2
        && std::string_view("cimp").find(toASCIILower(all[unit])) != std::string_view::npos;
    int points = 0;
    for (std::size_t i = 0; isStored && i < number.size(); ++i) {
        if (number[i] == '-' && !allowsNegative)
            return xqString::getZero();
        // A minus within the number, as in "5-3cm", has the text parsed and written anew.
        isStored = number[i] == '.' ? ++points < 3 : number[i] != '-' || i == 0;
    }
    return isStored ? text : xqMeasurement(text).toString();
}

xqString GetUnitNames(MeasureUnit unit)
{
    return xqString::borrow(getUnit(unit).names);
}

MeasureUnit GetUnitCodeFromName(const xqString& name, MeasureUnit defaultUnit)
{
    if (name.isEmpty())
        return orInch(defaultUnit);
    // Part of a name is enough, so the order decides: "points" is also found in "millipoints", and
    // point must be tried first.
    for (const MeasureUnit unit :
        {MeasureUnit::inch, MeasureUnit::centimetre, MeasureUnit::millimetre, MeasureUnit::point,
            MeasureUnit::millipoint, MeasureUnit::pica}) {
        if (GetUnitNames(unit).findNoCase(name))
            return unit;
    }
    return orInch(defaultUnit);
}
