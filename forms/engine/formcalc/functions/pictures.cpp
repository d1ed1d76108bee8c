/*
 * Formats and reads values by pictures and hands out the number pictures of locales. Formatting
 * and parsing share one helper that fetches picture and value as texts, runs the picture code in
 * the engine's locale and turns its exceptions into script errors.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/formcalc/functions/arguments.h"
#include "forms/engine/locale/picture.h"
#include "forms/engine/locale/plain_digits.h"

namespace {

// Formats or reads the second argument by the picture in the first one. Null is a value of its own
// to pictures.
template <class Use>
xqString usePicture(ParserImpl& engine, CalcArguments arguments, bool isNull, Use use)
{
    const xqString picture = engine.toText(arguments[0]);
    const xqString value = engine.toText(arguments[1]);
    try {
        // A default xqString is null, which differs from an empty text here.
        return use(engine.locale(), isNull ? xqString() : value, picture).text;
    } catch (xqExFull& exception) {
        throw xqCalcException(exception);
    }
}

}

namespace calc_functions {

CalcValue Format(ParserImpl& engine, CalcArguments arguments)
{
    const bool isNull = engine.kindOf(arguments[1]) == CalcKind::null;
    const xqString text = usePicture(engine, arguments, isNull,
        [](const auto&... given) { return xqPicture::format(given...); });
    // As that of Num2Date: a date is stored, and calculated with.
    const xqString picture = engine.toText(arguments[0]);
    const bool isMoment = xqPicture::isDate(picture) || xqPicture::isTime(picture);
    // A locale is named in brackets before the brace, as in date(ar_SA){YYYY}, where position 4 is
    // less than 11. Without brackets find gives npos, which is not less. The digits of a locale
    // named that way stay as they are.
    const bool namesLocale = picture.view().find('(') < picture.view().find('{');
    return CalcValue::makeText(
        isMoment && !namesLocale ? ToPlainDigits(text, engine.locale()) : text);
}

CalcValue Parse(ParserImpl& engine, CalcArguments arguments)
{
    const bool isNull = arguments[1].isNull();
    const xqString value = usePicture(
        engine, arguments, isNull, [](const auto&... given) { return xqPicture::parse(given...); });
    // A null text means that the picture read null, and scripts then get null instead of an empty
    // text.
    return value.isNull() ? CalcValue() : CalcValue::makeText(value);
}

CalcValue NumFmt(ParserImpl& engine, CalcArguments arguments)
{
    const std::int32_t style = integerArgument(engine, arguments, 0);
    const xqLocaleFallbackList locale = localeArgument(engine, arguments, 1);
    return CalcValue::makeText(locale.getNumberPicture(
        static_cast<NumberStyle>(style), {.hasGroups = true, .isExactPrecision = true}));
}

}
