#pragma once

#include "forms/engine/formcalc/code.h"
#include "forms/engine/formcalc/engine.h"

// Runs the code of one script after the other.
class Machine {
public:
    explicit Machine(ParserImpl& engine)
        : engine_(engine)
    {
    }

    // What the script gives, or the error that ended it; null when the host cancelled it.
    CalcValue run(CalcCode& script);
    // Ends the script when the host wants that.
    void poll();

    void setStepMode(FormCalcEngine::StepMode mode);
    xqString getCallStack() const;
    // What the running code sees, but for the variables of the top level.
    std::vector<FormCalcEngine::Variable> listVariables() const;

private:
    struct Frame {
        CalcFunctionSymbol* function;
        CalcCode* caller;
        const Instruction* returnTo;
        CalcValue* target;
        std::size_t firstSaved; // what the function's slots held before
    };

    CalcValue execute(CalcCode& script);
    const Instruction* runNumbers(const Instruction* next);
    void computeInto(const Instruction& instruction);
    bool step(const Instruction& instruction);
    void discard(const CalcValue& value);
    void assign(const Instruction& instruction);
    void listValues(const Instruction& instruction);
    bool nextValue(const Instruction& instruction);
    const Instruction* call(const Instruction& instruction, const Instruction* next);
    const Instruction* leaveCall(CalcValue result);
    const Instruction* leaveLoop(CalcOp op);
    void beginLine(const Instruction& instruction);
    void endRun();
    // The first parameter of the call with that number.
    const CalcValue* argumentsOf(std::size_t frame) const;

    ParserImpl& engine_;
    CalcCode* code_ = nullptr; // what is running
    std::vector<Frame> frames_;
    std::vector<CalcValue> saved_;
    std::uint32_t untilPoll_ = 0;

    // For debuggers.
    const Instruction* lineStart_ = nullptr; // in what is running
    std::int32_t line_ = 0;
    std::int32_t reportedLine_ = 0;
    std::int64_t stepDepth_ = -1;
    bool isStopped_ = false;
};
