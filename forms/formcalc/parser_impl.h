#pragma once

#include "forms/formcalc/builtins.h"
#include "forms/formcalc/hosts.h"

#include <memory>

// The engine behind a FormCalcEngine, as the functions of the language see it.
class ParserImpl {
public:
    ParserImpl();
    ~ParserImpl();

    // Errors and thrown values, also those that an accessor or an object gives, end the script.
    // Text that isn't a number is 0, null is 0 and the empty text.
    double toNumber(const CalcValue& value)
    {
        return value.holdsNumber() ? value.number() : convertToNumber(value);
    }
    xqString toText(const CalcValue& value);
    // The kind behind accessors and object references; variables without a text are null.
    CalcKind kindOf(const CalcValue& value);

    // All values that an accessor stands for. The method calls of one accessor run once, however
    // often its values are asked for.
    std::vector<CalcValue> resolveValues(const CalcValue& accessor);
    // The first of these values, or null; an error of the host is the value. Other values are their
    // own.
    CalcValue resolveAccessor(const CalcValue& value);
    // The object that an accessor stands for; null when there is none.
    xqObjRef resolveRefs(const CalcValue& accessor);

    // Compiles and runs another script that shares nothing with this one but the hosts. Its result,
    // or its error.
    CalcValue evaluate(const xqString& text);

    const xqString& localeName() const { return localeName_; }
    // Whether escapes of texts name whole characters, rather than halves of surrogate pairs.
    bool usesWholeCharacters() const { return compatMode_ & 1; }

    ScriptHostIF* scriptHost = nullptr;
    ProtocolHostIF* protocolHost = nullptr;
    MessageBoxHostIF* messageBoxHost = nullptr;
    DebugHostIF* debugHost = nullptr;

private:
    friend class FormCalcEngine;

    double convertToNumber(const CalcValue& value);

    xqString localeName_;
    std::uint32_t compatMode_ = 0;
};
