/*
 * Finds the built-in functions of the script language and calls them. FindFormCalcBuiltin() looks
 * a name up in constant tables, some of which count only while the engine has the matching host.
 * CallFormCalcBuiltin() then checks the number of arguments, refuses errors, resolves accessors
 * and calls the function, as the table row prescribes. Functions over lists have no arguments
 * resolved for them and can use ExpandArgAccessors() instead.
 */
#include "forms/engine/formcalc/builtins.h"

#include "forms/engine/formcalc/functions/functions.h"
#include "forms/engine/formcalc/parser_impl.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <limits>

namespace {

using namespace calc_functions;

// Name, function, least and most arguments, how many of them are resolved.
constexpr auto builtins = std::to_array<CalcBuiltin>({
    {"ABS", Abs, 1, 1},
    {"AVG", Avg, 0, anyArguments, 0},
    {"CEIL", Ceil, 1, 1},
    {"COUNT", Count, 0, anyArguments, 0},
    {"FLOOR", Floor, 1, 1},
    {"MAX", Max, 0, anyArguments, 0},
    {"MIN", Min, 0, anyArguments, 0},
    {"MOD", Mod, 2, 2},
    {"ROUND", Round, 1, 2},
    {"SUM", Sum, 0, anyArguments, 0},
    {"DATE", Date, 0, 0},
    {"DATE2NUM", Date2Num, 1, 3},
    {"DATEFMT", DateFmt, 0, 2},
    {"DATETIMEFMT", DateTimeFmt, 0, 2},
    {"ISODATE2NUM", IsoDate2Num, 1, 1},
    {"ISOTIME2NUM", IsoTime2Num, 1, 1},
    {"LOCALDATEFMT", LocalDateFmt, 0, 2},
    {"LOCALTIMEFMT", LocalTimeFmt, 0, 2},
    {"NUM2DATE", Num2Date, 1, 3},
    {"NUM2GMTIME", Num2GMTime, 1, 3},
    {"NUM2TIME", Num2Time, 1, 3},
    {"TIME", Time, 0, 0},
    {"TIME2NUM", Time2Num, 1, 3},
    {"TIMEFMT", TimeFmt, 0, 2},
    {"APR", Apr, 3, 3},
    {"CTERM", CTerm, 3, 3},
    {"FV", FV, 3, 3},
    {"IPMT", IPmt, 5, 5},
    {"NPV", NPV, 1},
    {"PMT", Pmt, 3, 3},
    {"PPMT", PPmt, 5, 5},
    {"PV", PV, 3, 3},
    {"RATE", Rate, 3, 3},
    {"TERM", Term, 3, 3},
    {"CHOOSE", Choose, 2, anyArguments, 1},
    {"EXISTS", Exists, 1, 1, 0, false},
    {"HASVALUE", HasValue, 1, 1, 0},
    {"IF", If, 2, 3, 1},
    {"ONEOF", OneOf, 2, anyArguments, 0},
    {"THROW", Throw, 0, 1, 0},
    {"WITHIN", Within, 3, 3, 1},
    {"EVAL", Eval, 1, 1, 0},
    {"REF", Ref, 1, 1, 0},
    {"ACOS", ACos, 1, 1},
    {"ASIN", ASin, 1, 1},
    {"ATAN", ATan, 1, 1},
    {"ATAN2", ATan2, 2, 2},
    {"COS", Cos, 1, 1},
    {"DEG2RAD", Deg2Rad, 1, 1},
    {"EXP", Exp, 1, 1},
    {"LOG", Log, 1, 1},
    {"PI", Pi, 0, 0},
    {"POW", Pow, 2, 2},
    {"RAD2DEG", Rad2Deg, 1, 1},
    {"SIN", Sin, 1, 1},
    {"SQRT", Sqrt, 1, 1},
    {"TAN", Tan, 1, 1},
    {"AT", At, 2, 2},
    {"CONCAT", Concat, 0, anyArguments, 0},
    {"FORMAT", Format, 2, 2, 1},
    {"LEFT", Left, 2, 2},
    {"LEN", Len, 1, 1},
    {"LOWER", Lower, 1, 2},
    {"LTRIM", LTrim, 1, 1},
    {"NUMFMT", NumFmt, 0, 2},
    {"PARSE", Parse, 2, 2, 1},
    {"REPLACE", Replace, 2, 3, 2},
    {"RIGHT", Right, 2, 2},
    {"RTRIM", RTrim, 1, 1},
    {"SPACE", Space, 1, 1},
    {"STR", Str, 1, 3},
    {"STUFF", Stuff, 3, 4, 3},
    {"SUBSTR", Substr, 3, 3},
    {"UUID", Uuid, 0, 1},
    {"UPPER", Upper, 1, 2},
    {"WORDNUM", WordNum, 1, 3},
    {"ENCODE", Encode, 2, 2},
    {"DECODE", Decode, 2, 2},
    {"UNITVALUE", UnitValue, 1, 2},
    {"UNITTYPE", UnitType, 1, 1},
});
// to_array() takes the size from the rows, so a row lost or added by accident stops the build.
// Change the number along with the table.
static_assert(builtins.size() == 80);

// Kept out of the main table because it can be found only while the engine has a message box host.
constexpr CalcBuiltin messageBox{"MESSAGEBOX", MessageBox, 2, 3};
constexpr auto protocolBuiltins = std::to_array<CalcBuiltin>({
    {"GET", Get, 1, 1},
    {"PUT", Put, 2, 3},
    {"POST", Post, 2, 5},
});

}

const CalcBuiltin* FindFormCalcBuiltin(const ParserImpl& engine, std::string_view name)
{
    const auto isCalled = [name](const CalcBuiltin& builtin) {
        // Only the script's spelling is raised to capitals, and only the letters a to z: "Sum"
        // matches "SUM", but a table name with a small letter could not be found.
        return std::ranges::equal(builtin.name, name, {}, {}, [](char letter) {
            return letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 'a' + 'A') : letter;
        });
    };
    const auto findIn = [&](std::span<const CalcBuiltin> table) {
        const auto found = std::ranges::find_if(table, isCalled);
        // The pointer leads into a constant table, so it stays valid after the call.
        return found == table.end() ? nullptr : &*found;
    };
    if (const CalcBuiltin* builtin = findIn(builtins))
        return builtin;
    if (engine.messageBoxHost && isCalled(messageBox))
        return &messageBox;
    return engine.protocolHost ? findIn(protocolBuiltins) : nullptr;
}

namespace {

void CheckArgErrors(CalcArguments arguments)
{
    // Two passes, not one: an error is found before a thrown value even when it stands behind it.
    // For (thrown, error) the error ends the script.
    for (const auto isRaised : {&CalcValue::isError, &CalcValue::isThrown})
        if (const auto found = std::ranges::find_if(arguments, isRaised); found != arguments.end())
            throw xqCalcException(*found);
}

// False when one of them is null.
bool ResolveArgAccessors(ParserImpl& engine, CalcArguments arguments)
{
    // Replaces accessors in the caller's own arguments. It stops at the first null, so later
    // accessors are not evaluated.
    for (CalcValue& argument : arguments) {
        if (argument.isAccessor()) {
            auto values = engine.resolveValues(argument);
            argument = values.empty() ? CalcValue() : std::move(values.front());
        }
        if (argument.isNull())
            return false;
    }
    return true;
}

}

CalcValue CallFormCalcBuiltin(
    ParserImpl& engine, const CalcBuiltin& builtin, CalcArguments arguments)
{
    // The value anyArguments means no upper limit and must not be compared as a count.
    if (arguments.size() < builtin.minimum
        || (builtin.maximum != anyArguments && arguments.size() > builtin.maximum))
        throw xqCalcException();
    // Comes before the arguments are resolved, so an error among them wins over a null: MOD(null,
    // error) ends the script and does not become null.
    if (builtin.refusesErrors)
        CheckArgErrors(arguments);
    try {
        // IF resolves one argument, so only its condition is evaluated here and the branches reach
        // the function untouched. ABS has the default and resolves all it gets. The outer min() is
        // needed because first() must not be asked for more than the span holds.
        const auto resolved = arguments.first(std::min<std::size_t>(
            builtin.resolved == anyArguments ? arguments.size() : builtin.resolved,
            arguments.size()));
        if (!ResolveArgAccessors(engine, resolved))
            return {};
        return builtin.function(engine, arguments);
    } catch (const xqCalcException& exception) {
        // Covers exceptions from resolving accessors as well as from the function itself.
        if (exception.value.isNull())
            return {};
        throw;
    }
}

// Works from the left and stops at the first value that isn't null; what follows it remains
// unexpanded. The caller's span may point into the storage afterwards, so the storage must outlive
// it.
bool ExpandArgAccessors(
    ParserImpl& engine, CalcArguments& arguments, std::vector<CalcValue>& storage)
{
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        if (arguments[i].isAccessor() || arguments[i].isObject()) {
            std::vector<CalcValue> values;
            try {
                values = engine.expandValues(arguments[i]);
            } catch (xqCalcException& exception) {
                // A failed expansion becomes an ordinary argument value, so the function can
                // decide what to do with it.
                values = {std::move(exception.value)};
            }
            if (values.size() < 2) {
                arguments[i] = values.empty() ? CalcValue() : std::move(values.front());
            } else {
                // Say the arguments are an accessor with the values 1 and 2, then 5: the storage
                // becomes 1, 2, 5 and the loop goes on at the 1. The new list is complete before
                // it replaces the storage, because the arguments may already lie there from an
                // earlier expansion.
                std::vector<CalcValue> expanded(arguments.begin(), arguments.begin() + i);
                std::ranges::move(values, std::back_inserter(expanded));
                expanded.insert(expanded.end(), arguments.begin() + i + 1, arguments.end());
                storage = std::move(expanded);
                arguments = storage;
            }
        }
        if (!arguments[i].isNull())
            return true;
    }
    return false;
}

std::int32_t ToInteger(double number) noexcept
{
    // Values between -2147483649 and 2147483648, both excluded, fit after cutting: -2147483648.5
    // becomes -2147483648. Converting others would be undefined, and NaN fails both comparisons,
    // so it gives the lowest integer too.
    constexpr double limit = 2147483648.0;
    return number > -limit - 1 && number < limit ? static_cast<std::int32_t>(number)
                                                 : std::numeric_limits<std::int32_t>::min();
}
