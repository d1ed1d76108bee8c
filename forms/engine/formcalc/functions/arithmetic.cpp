/*
 * Calculates the numeric functions of scripts. Abs, Ceil, Floor, Mod and Round work on single
 * numbers, while Avg, Count, Max, Min and Sum take their answer from one Totals that addUp fills.
 * When addUp gives nothing, Count makes 0 of it and the other four make null. Required arguments
 * are read by index without a look at how many there are, so the caller must have passed them.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/formcalc/functions/arguments.h"
#include "forms/engine/formcalc/number_conversions.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// All that lists of numbers are asked for. Null counts as nothing.
struct Totals {
    double sum = 0;
    double count = 0;
    // The extremes start at the far ends of double, so the first number replaces both, and a group
    // without values changes nothing when it is merged.
    double largest = std::numeric_limits<double>::lowest();
    double smallest = std::numeric_limits<double>::max();

    // What an accessor or a list stands for is added up by itself first.
    void add(ParserImpl& engine, std::span<const CalcValue> arguments)
    {
        for (const CalcValue& argument : arguments) {
            if (argument.isAccessor() || argument.isObject()) {
                Totals totals;
                // Each value goes to the overload for a single one, so what the expansion yields
                // isn't expanded again.
                for (const CalcValue& value : engine.expandValues(argument))
                    totals.add(engine, value);
                add(totals);
            } else {
                add(engine, argument);
            }
        }
    }
    void add(ParserImpl& engine, const CalcValue& value)
    {
        if (value.isNull())
            return;
        const double number = engine.toNumber(value);
        add({number, 1, number, number});
    }
    void add(const Totals& other)
    {
        sum += other.sum;
        count += other.count;
        largest = std::max(largest, other.largest);
        smallest = std::min(smallest, other.smallest);
    }
};

// Nothing when every argument is null.
std::optional<Totals> addUp(ParserImpl& engine, CalcArguments arguments)
{
    // Serves just to learn whether there is anything to add. The sum goes over the arguments
    // themselves, because a flat list no longer shows which values form a group.
    std::vector<CalcValue> expanded;
    if (!ExpandArgAccessors(engine, arguments, expanded))
        return std::nullopt;
    Totals totals;
    totals.add(engine, arguments);
    return totals;
}

}

namespace calc_functions {

CalcValue Abs(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(std::fabs(engine.toNumber(arguments[0])));
}

CalcValue Ceil(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(std::ceil(engine.toNumber(arguments[0])));
}

CalcValue Floor(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(std::floor(engine.toNumber(arguments[0])));
}

CalcValue Mod(ParserImpl& engine, CalcArguments arguments)
{
    const double dividend = engine.toNumber(arguments[0]);
    const double divisor = engine.toNumber(arguments[1]);
    // fmod would give NaN here. For other divisors the result has the sign of the dividend:
    // Mod(-7, 3) is -1.
    if (divisor == 0)
        throw xqCalcException();
    return CalcValue::makeNumber(std::fmod(dividend, divisor));
}

// Without decimals, the result is a number; else it is a text with all of them.
CalcValue Round(ParserImpl& engine, CalcArguments arguments)
{
    const double number = engine.toNumber(arguments[0]);
    // Decimals that are left out are 0; 20 becomes 12, and -3 becomes 0.
    const std::int32_t decimals = std::clamp(integerArgument(engine, arguments, 1), 0, 12);
    const xqString rounded = FormatRounded(number, decimals);
    return decimals > 0 ? CalcValue::makeText(rounded)
                        : CalcValue::makeNumber(ParseNumber(rounded.view(), false));
}

CalcValue Avg(ParserImpl& engine, CalcArguments arguments)
{
    const auto totals = addUp(engine, arguments);
    // Null raises neither sum nor count, so Avg(1, null, 3) is 4 / 2 = 2.
    return totals ? CalcValue::makeNumber(totals->sum / totals->count) : CalcValue();
}

CalcValue Count(ParserImpl& engine, CalcArguments arguments)
{
    const auto totals = addUp(engine, arguments);
    return CalcValue::makeNumber(totals ? totals->count : 0);
}

CalcValue Max(ParserImpl& engine, CalcArguments arguments)
{
    const auto totals = addUp(engine, arguments);
    return totals ? CalcValue::makeNumber(totals->largest) : CalcValue();
}

CalcValue Min(ParserImpl& engine, CalcArguments arguments)
{
    const auto totals = addUp(engine, arguments);
    return totals ? CalcValue::makeNumber(totals->smallest) : CalcValue();
}

CalcValue Sum(ParserImpl& engine, CalcArguments arguments)
{
    const auto totals = addUp(engine, arguments);
    return totals ? CalcValue::makeNumber(totals->sum) : CalcValue();
}

}
