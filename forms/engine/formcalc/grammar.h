#pragma once

#include "forms/engine/formcalc/code.h"
#include "forms/engine/formcalc/lexer.h"

class ParserImpl;

// A piece of a script. Rows of operators and of steps are one piece each, so that long ones aren't
// deep.
struct CalcSyntax {
    enum class Kind : std::uint8_t {
        constant, // value
        variable, // of the top level
        local, // number
        parameter, // number
        chain, // parts joined by operators, from left to right
        unary, // operators, the last one first
        path, // parts[0] and the steps from it
        member, // a step: the value is "." and the name
        index, // a step: parts[0]
        method, // a step: likewise, parts are the arguments
        builtin, // parts are the arguments
        function, // likewise
        list, // parts, one after the other; number is the last line
        declare, // parts[0] starts anew with parts[1]
        assign, // parts[1] to parts[0]
        if_, // conditions and their lists by turns, then the else list if there is one
        while_, // condition, list
        for_, // variable, start, limit, step, list
        foreach, // variable, list, then the values
        break_,
        continue_,
    };

    Kind kind;
    bool countsDown = false;
    std::int32_t line = 0;
    std::vector<CalcSyntax*> parts = {};
    std::vector<CalcOp> operators = {};
    CalcValue value = {};
    std::uint32_t number = 0;
    // The variables of the body that can be seen in this piece alone.
    std::uint32_t firstLocal = 0;
    std::uint32_t endLocal = 0;
    union {
        CalcVariable* variable = nullptr;
        const CalcBuiltin* calledBuiltin;
        CalcFunctionSymbol* calledFunction;
    };
};

// The script itself or one of its functions.
struct CalcBody {
    CalcFunctionSymbol* function = nullptr; // null for the script
    std::vector<xqString> parameters;
    std::vector<xqString> locals;
    CalcSyntax* syntax = nullptr;
};

struct CalcScript {
    std::deque<CalcSyntax> pieces;
    std::deque<CalcBody> bodies; // the first is the script itself
    CalcDeclarations declared; // what isn't known from earlier scripts
};

struct CalcScriptOptions {
    bool acceptsUnknownFunctions = false;
    bool allowsRedeclaring = true;
    bool separateSurrogates = false;
};

// Throws the error as an xqCalcException when the text isn't a script.
CalcScript ReadFormCalcScript(std::string_view text, ParserImpl& engine,
    const CalcDeclarations& known, const CalcScriptOptions& options);
// Makes code of the script itself or of one of its functions.
std::unique_ptr<CalcCode> WriteFormCalcCode(
    const CalcBody& body, ParserImpl& engine, std::optional<std::uint16_t> debugScriptId);
