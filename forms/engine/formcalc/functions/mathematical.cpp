/*
 * Gives scripts trigonometry, powers and logarithms, mostly by turning the arguments into numbers,
 * calling the standard function and wrapping its result. Angles are in radians except where a
 * function converts from or to degrees. Some functions refuse arguments outside their domain up
 * front; elsewhere the wrapping catches an infinite or NaN result. No state is kept between calls.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/formcalc/parser_impl.h"

#include <cmath>
#include <numbers>

using std::numbers::pi;

// What isn't finite becomes an error when it is made a value.
namespace calc_functions {

CalcValue ACos(ParserImpl& engine, CalcArguments arguments)
{
    const double cosine = engine.toNumber(arguments[0]);
    if (cosine < -1 || cosine > 1)
        throw xqCalcException();
    return CalcValue::makeNumber(std::acos(cosine));
}

CalcValue ASin(ParserImpl& engine, CalcArguments arguments)
{
    const double sine = engine.toNumber(arguments[0]);
    if (sine < -1 || sine > 1)
        throw xqCalcException();
    return CalcValue::makeNumber(std::asin(sine));
}

CalcValue ATan(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(std::atan(engine.toNumber(arguments[0])));
}

CalcValue ATan2(ParserImpl& engine, CalcArguments arguments)
{
    // Separate statements fix the order of conversion, which C++ leaves open among the arguments
    // of one call. So a bad y fails before a bad x.
    const double y = engine.toNumber(arguments[0]);
    const double x = engine.toNumber(arguments[1]);
    return CalcValue::makeNumber(std::atan2(y, x));
}

CalcValue Cos(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(std::cos(engine.toNumber(arguments[0])));
}

CalcValue Deg2Rad(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(engine.toNumber(arguments[0]) * pi / 180);
}

CalcValue Exp(ParserImpl& engine, CalcArguments arguments)
{
    // Above about 709.78 the result overflows to infinity and so becomes an error.
    return CalcValue::makeNumber(std::exp(engine.toNumber(arguments[0])));
}

CalcValue Log(ParserImpl& engine, CalcArguments arguments)
{
    const double number = engine.toNumber(arguments[0]);
    // Zero is refused too, as its logarithm would be minus infinity.
    if (number <= 0)
        throw xqCalcException();
    return CalcValue::makeNumber(std::log(number));
}

CalcValue Pi(ParserImpl&, CalcArguments)
{
    return CalcValue::makeNumber(pi);
}

CalcValue Pow(ParserImpl& engine, CalcArguments arguments)
{
    const double base = engine.toNumber(arguments[0]);
    const double exponent = engine.toNumber(arguments[1]);
    // There is no test in advance: a negative base with a fractional exponent gives NaN, and 0
    // with a negative exponent infinity, and both turn into errors.
    return CalcValue::makeNumber(std::pow(base, exponent));
}

CalcValue Rad2Deg(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(engine.toNumber(arguments[0]) * 180 / pi);
}

CalcValue Sin(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(std::sin(engine.toNumber(arguments[0])));
}

CalcValue Sqrt(ParserImpl& engine, CalcArguments arguments)
{
    const double number = engine.toNumber(arguments[0]);
    if (number < 0)
        throw xqCalcException();
    return CalcValue::makeNumber(std::sqrt(number));
}

CalcValue Tan(ParserImpl& engine, CalcArguments arguments)
{
    return CalcValue::makeNumber(std::tan(engine.toNumber(arguments[0])));
}

}
