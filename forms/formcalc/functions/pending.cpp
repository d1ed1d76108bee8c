#include "forms/formcalc/functions/functions.h"

// What no function gives yet. Weak, so that a function takes its place as soon as it is there.

#define PENDING(name)                                                                              \
    [[gnu::weak]] CalcValue name(ParserImpl&, CalcArguments)                                       \
    {                                                                                              \
        throw xqCalcException();                                                                   \
    }

namespace calc_functions {

PENDING(Date)
PENDING(Date2Num)
PENDING(DateFmt)
PENDING(DateTimeFmt)
PENDING(IsoDate2Num)
PENDING(IsoTime2Num)
PENDING(LocalDateFmt)
PENDING(LocalTimeFmt)
PENDING(Num2Date)
PENDING(Num2GMTime)
PENDING(Num2Time)
PENDING(Time)
PENDING(Time2Num)
PENDING(TimeFmt)
PENDING(Format)
PENDING(NumFmt)
PENDING(Parse)

}
