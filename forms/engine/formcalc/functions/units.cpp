/*
 * Takes a measurement text apart into its number, converted to the unit asked for, and the name of
 * its unit.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/base/measurement.h"
#include "forms/engine/formcalc/parser_impl.h"

namespace calc_functions {

CalcValue UnitValue(ParserImpl& engine, CalcArguments arguments)
{
    const xqMeasurement length(engine.toText(arguments[0]));
    // Without a second argument the number stays in the unit that the measurement itself has.
    const MeasureUnit unit = arguments.size() > 1
        ? GetUnitCodeFromName(engine.toText(arguments[1]), MeasureUnit::inch)
        : length.getUnit();
    return CalcValue::makeNumber(length.toUnits(unit));
}

CalcValue UnitType(ParserImpl& engine, CalcArguments arguments)
{
    const xqMeasurement length(engine.toText(arguments[0]));
    xqString names = GetUnitNames(length.getUnit());
    // Of the names separated by commas the first is used.
    return CalcValue::makeText(names.truncate(names.findChar(',').value_or(0)));
}

}
