#pragma once

#include "forms/engine/formcalc/hosts.h"

#include <memory>

class ParserImpl;
class xqLocaleFallbackList;

// Compiles and runs FormCalc scripts, one after the other.
//
// Errors of scripts are results. Only errors of the engine itself (xqException) leave compile and
// run; the engine can be used again after them.
class FormCalcEngine {
public:
    FormCalcEngine();
    FormCalcEngine(FormCalcEngine&&) noexcept;
    FormCalcEngine& operator=(FormCalcEngine&&) noexcept;
    ~FormCalcEngine();

    void setScriptHost(ScriptHostIF* host);
    void setProtocolHost(ProtocolHostIF* host); // makes GET, PUT and POST known
    void setMessageBoxHost(MessageBoxHostIF* host); // makes MESSAGEBOX known
    void setDebugHost(DebugHostIF* host);
    // Bit 0: escapes name whole characters. Bit 1: values are compared as what they are, not as
    // what they refer to. Bits can only be added.
    void setCompatMode(std::uint32_t mode);
    // Whether "var" may name an existing variable of the top level again; it may at first.
    void setAllowsRedeclaring(bool isOn);
    bool allowsRedeclaring() const;

    void setScriptText(const xqString& text);
    void setScriptId(std::uint32_t id);
    // At first the user's own. One that is made of the name alone does, but doesn't know the
    // locales that the form defines; an empty name changes nothing.
    void setLocaleName(const xqLocaleFallbackList& locale);
    void setDebugInfo(bool isOn); // for breakpoints and steps; counts from the next compile on

    // False when the script has an error, which is the result then. Without keepCode, or when it is
    // only checked, nothing of the script is left; a check accepts functions that aren't known.
    bool compile(bool keepDeclarations, bool keepCode, bool checkOnly);
    // What the script declares at its top level stays for later scripts when asked to. False when
    // the script couldn't run.
    bool run(bool keepDeclarations, bool alreadyCompiled);
    // A text, null, an error, a thrown value or an object. Valid until the next compile or run.
    const CalcValue& getResult() const;

    bool isBusy() const;
    // Another engine with the same hosts and options, but without the declarations.
    FormCalcEngine cloneEngine() const;

    // For debuggers. False when no code stands on the line.
    bool setBreakpoint(std::uint32_t scriptId, std::uint32_t line, bool isOn);
    enum class StepMode { over, into, out, stop };
    void setStepMode(StepMode mode);
    xqString getCallStack() const;
    struct Variable {
        xqString name;
        CalcValue value;
    };
    std::vector<Variable> listVariables() const;

private:
    std::unique_ptr<ParserImpl> parser_;
};
