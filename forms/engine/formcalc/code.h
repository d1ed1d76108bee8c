#pragma once

#include "forms/engine/formcalc/builtins.h"

#include <deque>
#include <memory>
#include <unordered_map>

struct CalcFunctionSymbol;

enum class CalcOp : std::uint8_t {
    // These are quick for numbers.

    // target = left op right
    add,
    sub,
    mul,
    div,
    eq,
    ne,
    gt,
    ge,
    lt,
    le,
    // The same into a variable, which keeps its text; `when` for a variable that is bound anew.
    addTo,
    subTo,
    mulTo,
    divTo,
    // Jumps go `number` instructions on from the next one.
    jump,
    jumpEq, // when the comparison is as `when` says
    jumpNe,
    jumpGt,
    jumpGe,
    jumpLt,
    jumpLe,
    stepUp, // target += left; jumps unless that is above the right one

    // All others.

    stepDown,
    jumpIf, // when the left number isn't 0, or when it is: `when`
    foreach, // target = the values of `number` arguments from the left one on
    next, // target = the next value of the list on the left; jumps after the last one
    breakOut, // of the loop that called the function
    continueOut,

    and_,
    or_,
    // target = op left
    neg,
    plus,
    not_,
    copy,
    resolve, // accessors become their value
    toText, // what a loop gives for a pass
    discard, // no target: nobody needs the value, but errors count

    bind, // a variable starts anew with the left value; the right one, if any, becomes it, too
    assign, // the left value to a variable or, through it, to an object; likewise
    member, // target = the left one's child; the right one is "." and its name
    index, // target = left[right]
    method, // target = a call of a method; left: the object and the arguments; right: "." and the
    // name

    callBuiltin, // target = the function with `number` arguments from the right one on
    callFunction,
    return_, // the left value
    line, // for debuggers: the statement on line `number` begins; `when` it has a breakpoint
};
inline constexpr std::size_t calcOpCount = static_cast<std::size_t>(CalcOp::line) + 1;

// Rows of operators have other forms in the same order, such as those that jump.
constexpr CalcOp otherForm(CalcOp op, CalcOp first, CalcOp firstOther)
{
    return static_cast<CalcOp>(
        static_cast<int>(op) - static_cast<int>(first) + static_cast<int>(firstOther));
}

struct Instruction {
    CalcOp op;
    bool when = false;
    std::uint16_t scriptId = 0;
    std::int32_t number = 0;
    CalcValue* target = nullptr;
    union {
        CalcValue* left = nullptr;
        const CalcBuiltin* builtin;
        CalcFunctionSymbol* function;
    };
    CalcValue* right = nullptr;
};

static_assert(sizeof(Instruction) == 32);

// A variable's name, and where in the code it can be seen.
struct CalcLocal {
    xqString name;
    std::size_t begin = 0;
    std::size_t end = 0;
};

// A loop for those who leave it from a function that it calls.
struct CalcLoop {
    std::size_t begin;
    std::size_t end; // breaks go there
    std::size_t continueTarget;
    CalcValue* result; // null when nobody needs it
};

// The instructions of a script or a function, with all values that they work on. Instructions point
// at them directly: a function that is called while it runs has its slots put aside.
struct CalcCode {
    std::vector<Instruction> instructions;
    std::unique_ptr<CalcValue[]> slots; // parameters, variables, then intermediate values
    std::size_t slotCount = 0;
    std::size_t parameterCount = 0;
    std::deque<CalcValue> constants;
    std::vector<CalcLocal> locals; // of the first slots
    std::vector<CalcLoop> loops; // inner ones first
    std::uint32_t activeCalls = 0;
};

struct CalcFunctionSymbol {
    xqString name;
    std::unique_ptr<CalcCode> code;
};

struct CalcVariable {
    xqString name;
    CalcValue value;
};

// What a script declares at its top level. Functions find each other and the variables by these
// records, which stay where they are for as long as anything declared with them.
struct CalcDeclarations {
    std::unordered_map<xqString, std::unique_ptr<CalcVariable>> variables;
    std::unordered_map<xqString, std::unique_ptr<CalcFunctionSymbol>> functions;
};
