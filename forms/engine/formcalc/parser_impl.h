#pragma once

#include "forms/engine/formcalc/code.h"
#include "forms/engine/formcalc/machine.h"
#include "forms/engine/locale/fallback_list.h"

// The host ended the script. It isn't an error: the script's result is null.
struct CalcCancelled { };

// The engine behind a FormCalcEngine, as the functions and the operators of the language see it.
class ParserImpl {
public:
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
    // For functions that take any number of values: what the argument stands for, and in place of a
    // list of objects, as some methods answer, the values of these.
    std::vector<CalcValue> expandValues(const CalcValue& argument);
    // The first that an accessor stands for, or null; an error of the host is the value. Other
    // values are their own.
    CalcValue resolveAccessor(const CalcValue& value);
    // The object that an accessor stands for; null when there is none.
    xqObjRef resolveRefs(const CalcValue& accessor);
    // The value of the object that is referred to; other values are their own.
    CalcValue objectValue(const CalcValue& value);
    void setObjectValue(const CalcValue& reference, const CalcValue& value);
    void assignAccessor(const CalcValue& accessor, const CalcValue& value);

    // Compiles and runs another script that shares nothing with this one but the hosts. Its result,
    // or its error.
    CalcValue evaluate(const xqString& text);

    // For what a function formats or reads when it names no other.
    const xqLocaleFallbackList& locale() const { return locale_; }
    // Whether escapes of texts name whole characters, rather than halves of surrogate pairs.
    bool usesWholeCharacters() const { return compatMode_ & 1; }
    // Whether a reference to an object without a value differs from null.
    bool comparesReferences() const { return compatMode_ & 2; }

    bool isDebugging() const { return debugInfo_ && debugHost; }

    // Values that are variables know their name by a number.
    std::uint32_t numberOfName(const xqString& name);
    const xqString& nameOf(const CalcValue& variable) const;
    // Throws CalcCancelled when the host wants the script to end.
    void checkCancelled();

    ScriptHostIF* scriptHost = nullptr;
    ProtocolHostIF* protocolHost = nullptr;
    MessageBoxHostIF* messageBoxHost = nullptr;
    DebugHostIF* debugHost = nullptr;

private:
    friend class FormCalcEngine;

    double convertToNumber(const CalcValue& value);
    // What stands behind accessors and object references, where one value is needed.
    CalcValue resolveSingle(const CalcValue& value);

    bool compile(bool keepDeclarations, bool keepCode, bool checkOnly);
    bool run(bool keepDeclarations, bool alreadyCompiled);
    void compileScript(bool keepDeclarations, bool keepCode, bool checkOnly);
    bool refuseWhenBusy();
    void setResult(const CalcValue& value);
    bool setBreakpoint(std::uint32_t scriptId, std::uint32_t line, bool isOn);
    std::vector<FormCalcEngine::Variable> listVariables() const;

    xqString script_ = xqString::getEmpty();
    std::uint32_t scriptId_ = 0;
    xqLocaleFallbackList locale_ = xqLocaleFallbackList().forValues();
    std::uint32_t compatMode_ = 0;
    bool allowsRedeclaring_ = true;
    bool debugInfo_ = false;
    bool isBusy_ = false;

    // What earlier scripts declared; the next one finds it unless the last one wasn't to keep it.
    CalcDeclarations declarations_;
    bool keepsDeclarations_ = true;
    std::unique_ptr<CalcCode> code_; // compiled and not yet run
    CalcValue result_;
    std::unordered_map<xqString, std::uint32_t> nameNumbers_;
    std::vector<xqString> names_; // by their numbers, which start at 1
    Machine machine_{*this};
};
