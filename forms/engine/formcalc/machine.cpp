/*
 * Carries out the instructions of a script one by one, for values of every kind. execute() is the
 * loop: it lets runNumbers() go as far as plain numbers allow, does the one instruction that
 * stopped it, and starts over. Each function has a single set of slots, so call() puts the values
 * of a call that is still active aside in saved_ and leaveCall() brings them back; frames_ holds
 * the matching records, newest last. Errors and cancelling leave the loop as exceptions, which
 * run() turns into a result while endRun() restores the state. Debuggers are served from poll()
 * and beginLine().
 */
#include "forms/engine/formcalc/machine.h"

#include "forms/engine/formcalc/formcalc_error_ids.h"
#include "forms/engine/formcalc/number_conversions.h"
#include "forms/engine/formcalc/operations.h"
#include "forms/engine/formcalc/parser_impl.h"

#include <algorithm>
#include <iterator>

namespace {

// Calls inside each other, of all engines together; and the values that they put aside.
constexpr std::size_t maxCalls = 10000;
// This is 4194304 values. A function of 1000 slots that calls itself meets this limit after some
// 4200 calls, long before maxCalls.
constexpr std::size_t maxSaved = std::size_t{1} << 22;
std::size_t callCount = 0;

// How many jumps and calls pass before the host is asked whether to go on.
constexpr std::uint32_t pollInterval = 256;

// The values that a loop walks through.
struct CalcList final : xqObjImpl {
    std::vector<CalcValue> values;
    std::size_t next = 0;
};

// Values that a call leaves behind; variables are there for the next one.
void clearSlots(CalcCode& code)
{
    // Slots hold the parameters first, then the other locals, then working values. With 2
    // parameters, 5 locals and 9 slots, only slots 2 to 4 stay variables; the rest become empty.
    for (std::size_t i = 0; i < code.slotCount; ++i) {
        CalcValue& slot = code.slots[i];
        slot = i >= code.parameterCount && i < code.locals.size()
            ? CalcValue::makeVariable(slot.variable())
            : CalcValue();
    }
}

}

CalcValue Machine::run(CalcCode& script)
{
    struct Guard {
        ~Guard() { machine.endRun(); }
        Machine& machine;
    } guard{*this};
    line_ = reportedLine_ = 0;
    stepDepth_ = -1;
    try {
        poll();
        return execute(script);
    } catch (xqCalcException& exception) {
        return std::move(exception.value);
    } catch (const CalcCancelled&) {
        return {};
    }
}

void Machine::endRun()
{
    for (const Frame& frame : frames_) {
        // After an error there may be calls that never returned. If their count stayed, the next
        // script's first call would take the slots for used and put them aside.
        frame.function->code->activeCalls = 0;
        clearSlots(*frame.function->code);
    }
    callCount -= frames_.size();
    frames_.clear();
    saved_.clear();
    code_ = nullptr;
}

void Machine::poll()
{
    untilPoll_ = pollInterval;
    // The host comes first, so that a stop it asks for in onPoll() ends the script in this same
    // poll. The flag is cleared before the throw, or the next script would end at once.
    if (engine_.isDebugging())
        engine_.debugHost->onPoll();
    engine_.checkCancelled();
    if (std::exchange(isStopped_, false))
        throw xqCalcException(CalcValue::makeError(FormCalcError::stopped));
}

// Works on values of every kind.
CalcValue Machine::execute(CalcCode& script)
{
    const Instruction* next = script.instructions.data();
    code_ = &script;
    lineStart_ = next;
    // The offset counts from the instruction after the jump, because next has already moved on. i
    // still refers to the jump itself.
    const auto jump = [&](const Instruction& i) {
        next += i.number;
        if (--untilPoll_ == 0)
            poll();
    };
    for (;;) {
        next = runNumbers(next);
        // runNumbers() may have left because the count ran out. Its jump is done by then, so
        // nothing is repeated after the poll.
        if (untilPoll_ == 0)
            poll();
        const Instruction& i = *next++;
        switch (i.op) {
        case CalcOp::add:
        case CalcOp::sub:
        case CalcOp::mul:
        case CalcOp::div:
        case CalcOp::and_:
        case CalcOp::or_:
            *i.target = CalculateFormCalc(engine_, i.op, *i.left, *i.right);
            break;
        case CalcOp::addTo:
        case CalcOp::subTo:
        case CalcOp::mulTo:
        case CalcOp::divTo:
            computeInto(i);
            break;
        case CalcOp::eq:
        case CalcOp::ne:
        case CalcOp::gt:
        case CalcOp::ge:
        case CalcOp::lt:
        case CalcOp::le:
            *i.target = CalcValue::makeNumber(CompareFormCalc(engine_, i.op, *i.left, *i.right));
            break;
        case CalcOp::neg:
        case CalcOp::plus:
        case CalcOp::not_:
            *i.target = ApplyUnaryFormCalc(engine_, i.op, *i.left);
            break;

        case CalcOp::copy:
            *i.target = *i.left;
            break;
        case CalcOp::resolve:
            *i.target = engine_.resolveAccessor(*i.left);
            break;
        case CalcOp::toText:
            *i.target = i.left->holdsNumber() ? CalcValue::makeTextOf(i.left->number())
                                              : CalcValue::makeText(engine_.toText(*i.left));
            break;
        case CalcOp::discard:
            discard(*i.left);
            break;
        case CalcOp::bind:
        case CalcOp::assign:
            assign(i);
            break;
        case CalcOp::member:
            *i.target = MakeMember(engine_, *i.left, i.right->text());
            break;
        case CalcOp::index:
            *i.target = MakeIndexed(engine_, *i.left, *i.right);
            break;
        case CalcOp::method:
            *i.target = MakeMethodCall(
                engine_, {i.left, static_cast<std::size_t>(i.number)}, i.right->text());
            break;

        case CalcOp::jump:
            jump(i);
            break;
        case CalcOp::jumpIf:
            if ((engine_.toNumber(*i.left) != 0) == i.when)
                jump(i);
            break;
        case CalcOp::jumpEq:
        case CalcOp::jumpNe:
        case CalcOp::jumpGt:
        case CalcOp::jumpGe:
        case CalcOp::jumpLt:
        case CalcOp::jumpLe:
            if (CompareFormCalc(
                    engine_, otherForm(i.op, CalcOp::jumpEq, CalcOp::eq), *i.left, *i.right)
                == i.when)
                jump(i);
            break;
        case CalcOp::stepUp:
        case CalcOp::stepDown:
            if (step(i))
                jump(i);
            break;
        case CalcOp::foreach:
            listValues(i);
            break;
        case CalcOp::next:
            if (!nextValue(i))
                jump(i);
            break;
        case CalcOp::breakOut:
        case CalcOp::continueOut:
            next = leaveLoop(i.op);
            if (!next)
                return CalcValue::makeTextOf(0);
            break;

        case CalcOp::callBuiltin:
            *i.target = CallFormCalcBuiltin(
                engine_, *i.builtin, {i.right, static_cast<std::size_t>(i.number)});
            break;
        case CalcOp::callFunction:
            next = call(i, next);
            if (--untilPoll_ == 0)
                poll();
            break;
        case CalcOp::return_:
            // Outside of any call this ends the script. Inside, the value is moved out before
            // leaveCall() clears or refills the slot that may hold it.
            if (frames_.empty())
                return *i.left;
            next = leaveCall(std::move(*i.left));
            break;
        case CalcOp::line:
            beginLine(i);
            break;
        }
    }
}

void Machine::computeInto(const Instruction& i)
{
    const CalcValue value = MakeAssignable(engine_,
        CalculateFormCalc(engine_, otherForm(i.op, CalcOp::addTo, CalcOp::add), *i.left, *i.right));
    if (i.when)
        i.target->setVariable(value);
    else
        AssignFormCalc(engine_, *i.target, value);
}

// The variable of a loop: whether there is one more pass.
bool Machine::step(const Instruction& i)
{
    // The end value still counts: going down from 3 to 1 by 1, the variable gets 2 and 1 and the
    // loop goes on, then it gets 0, and 0 >= 1 is false. It keeps that 0 after the loop.
    const bool isUp = i.op == CalcOp::stepUp;
    i.target->setVariable(MakeAssignable(
        engine_, CalculateFormCalc(engine_, isUp ? CalcOp::add : CalcOp::sub, *i.target, *i.left)));
    return CompareFormCalc(engine_, isUp ? CalcOp::le : CalcOp::ge, *i.target, *i.right);
}

void Machine::discard(const CalcValue& value)
{
    // A statement whose value is not used still has to be resolved, so that an error in it shows
    // and ends the script.
    CalcValue resolved = engine_.resolveAccessor(value);
    if (resolved.isError() || resolved.isThrown())
        throw xqCalcException(std::move(resolved));
}

void Machine::assign(const Instruction& i)
{
    CalcValue value = MakeAssignable(engine_, *i.left);
    if (i.op == CalcOp::bind)
        i.target->setVariable(value);
    else
        AssignFormCalc(engine_, *i.target, value);
    if (i.right)
        *i.right = std::move(value);
}

void Machine::listValues(const Instruction& i)
{
    auto list = makeRef<CalcList>();
    // All values are gathered before the first pass, so what the loop does later neither lengthens
    // nor shortens the list.
    for (const CalcValue& value : std::span(i.left, static_cast<std::size_t>(i.number)))
        std::ranges::move(engine_.expandValues(value), std::back_inserter(list->values));
    *i.target = CalcValue::makeObject(list);
}

bool Machine::nextValue(const Instruction& i)
{
    // The cast is unchecked: i.left has to hold a list made by listValues(). An empty list ends
    // the loop before its first pass.
    auto& list = static_cast<CalcList&>(*i.left->object());
    if (list.next == list.values.size())
        return false;
    i.target->setVariable(MakeAssignable(engine_, list.values[list.next++]));
    return true;
}

const Instruction* Machine::call(const Instruction& i, const Instruction* next)
{
    CalcCode& code = *i.function->code;
    const auto count = static_cast<std::size_t>(i.number);
    if (count != code.parameterCount)
        throw xqCalcException();
    // Checked before anything changes, so a call that is refused leaves no frame and no saved
    // values behind. slotCount is added even if this call would put nothing aside.
    if (callCount >= maxCalls || saved_.size() + code.slotCount > maxSaved)
        throw xqCalcException(CalcValue::makeError(FormCalcError::notCalculable));

    CalcValue* arguments = i.right;
    const std::size_t firstSaved = saved_.size();
    if (code.activeCalls > 0) {
        CalcValue* slots = code.slots.get();
        saved_.insert(saved_.end(), slots, slots + code.slotCount);
        clearSlots(code);
        // The arguments of a direct recursion lie in the slots just cleared, so they are taken
        // from the copy: with firstSaved 20 and arguments from slot 3 on, from saved_[23]. When
        // another function calls, they are in its slots and stay valid.
        if (code_ == &code) // the arguments were put aside, too
            arguments = &saved_[firstSaved + static_cast<std::size_t>(arguments - slots)];
    }
    std::move(arguments, arguments + count, code.slots.get());
    frames_.push_back({i.function, code_, next, i.target, firstSaved});
    ++code.activeCalls;
    ++callCount;
    code_ = &code;
    lineStart_ = code.instructions.data();
    return lineStart_;
}

const Instruction* Machine::leaveCall(CalcValue result)
{
    const Frame frame = frames_.back();
    frames_.pop_back();
    --callCount;
    CalcCode& code = *frame.function->code;
    if (--code.activeCalls == 0) {
        clearSlots(code);
    } else {
        const auto saved = saved_.begin() + static_cast<std::ptrdiff_t>(frame.firstSaved);
        std::move(saved, saved_.end(), code.slots.get());
        saved_.erase(saved, saved_.end());
    }
    code_ = frame.caller;
    // Written only after the slots are back: in a direct recursion the target can lie in the same
    // slots, and restoring them would overwrite the result.
    if (frame.target)
        *frame.target = std::move(result);
    return frame.returnTo;
}

// A function that leaves a loop outside of itself ends, and so do its callers up to the loop. Null
// when there is none, which ends the script.
const Instruction* Machine::leaveLoop(CalcOp op)
{
    while (!frames_.empty()) {
        const Instruction* next = leaveCall(CalcValue::makeNumber(0));
        // leaveCall() gives the instruction after the call, so the call is one before it. It has
        // to lie in the half-open range of the loop; if the caller has no such loop, the caller is
        // left, too.
        const auto call = static_cast<std::size_t>(next - code_->instructions.data()) - 1;
        const auto loop = std::ranges::find_if(
            code_->loops, [call](const CalcLoop& l) { return l.begin <= call && call < l.end; });
        if (loop == code_->loops.end())
            continue;
        if (loop->result)
            *loop->result = CalcValue::makeTextOf(0);
        return code_->instructions.data()
            + (op == CalcOp::breakOut ? loop->end : loop->continueTarget);
    }
    return nullptr;
}

void Machine::beginLine(const Instruction& i)
{
    lineStart_ = &i;
    if (--untilPoll_ == 0 || isStopped_)
        poll();
    // A new line number forgets the last report, while a loop that stays on one line is reported
    // once.
    if (std::exchange(line_, i.number) != i.number)
        reportedLine_ = 0;
    const bool isStepEnd = stepDepth_ >= static_cast<std::int64_t>(frames_.size());
    if (!engine_.isDebugging() || reportedLine_ == i.number || !(i.when || isStepEnd))
        return;
    reportedLine_ = i.number;
    // Reset before the host is told, since it may set a new step mode from within onStatement().
    stepDepth_ = -1;
    engine_.debugHost->onStatement(i.scriptId, static_cast<std::uint32_t>(i.number));
    if (isStopped_)
        poll();
}

void Machine::setStepMode(FormCalcEngine::StepMode mode)
{
    // beginLine() compares this with the number of open calls. At depth 2, over stops at depth 2
    // or less and so passes what is called, into also stops at 3, and out waits for 1. Out at the
    // top level gives -1, which no depth reaches.
    const auto depth = static_cast<std::int64_t>(frames_.size());
    switch (mode) {
    case FormCalcEngine::StepMode::over:
        stepDepth_ = depth;
        break;
    case FormCalcEngine::StepMode::into:
        stepDepth_ = depth + 1;
        break;
    case FormCalcEngine::StepMode::out:
        stepDepth_ = depth - 1;
        break;
    case FormCalcEngine::StepMode::stop:
        isStopped_ = true;
        break;
    }
}

// A later call of the same function has put them aside.
const CalcValue* Machine::argumentsOf(std::size_t frame) const
{
    // With the calls f, g, f, the first f has its values where the last call saved them, and the
    // last f has them in the slots. The nearest later call counts, as each one saves the values of
    // the one before.
    const auto later = std::find_if(frames_.begin() + static_cast<std::ptrdiff_t>(frame) + 1,
        frames_.end(), [&](const Frame& f) { return f.function == frames_[frame].function; });
    return later == frames_.end() ? frames_[frame].function->code->slots.get()
                                  : &saved_[later->firstSaved];
}

xqString Machine::getCallStack() const
{
    const auto describe = [](const CalcValue& value) -> xqString {
        switch (value.kind()) {
        case CalcKind::null:
            return xqString::getEmpty();
        case CalcKind::text:
        case CalcKind::textVariable:
            return ConcatStrings(ConcatStrings("\""_xq, value.text()), "\"");
        case CalcKind::number:
            return xqString().assignDouble(value.number(), 8, true);
        case CalcKind::accessor:
            return value.accessor().name;
        default:
            return "?"_xq;
        }
    };
    xqString text = "[toplevel]"_xq;
    for (std::size_t i = 0; i < frames_.size(); ++i) {
        const CalcFunctionSymbol& function = *frames_[i].function;
        text.append("\n").append(function.name).append("(");
        const CalcValue* arguments = argumentsOf(i);
        for (std::size_t p = 0; p < function.code->parameterCount; ++p)
            text.append(p ? "," : "").append(describe(arguments[p]));
        text.append(")");
    }
    return text;
}

std::vector<FormCalcEngine::Variable> Machine::listVariables() const
{
    std::vector<FormCalcEngine::Variable> variables;
    std::vector<const CalcCode*> listed;
    // Of the functions that wait for another, the parameters can't be seen.
    const auto list = [&](const CalcCode& code, const Instruction* at, std::size_t first) {
        // The slots hold the values of the latest call alone, so a recursive function is listed
        // once, by its newest entry.
        if (std::ranges::count(listed, &code))
            return;
        listed.push_back(&code);
        const auto position = static_cast<std::size_t>(at - code.instructions.data());
        for (std::size_t i = first; i < code.locals.size(); ++i)
            if (code.locals[i].begin <= position && position < code.locals[i].end)
                variables.push_back({code.locals[i].name, code.slots[i]});
    };
    if (code_)
        list(*code_, lineStart_, 0);
    // returnTo - 1 is the call itself, which is where the caller stands; the instruction after it
    // may lie outside the scope of a variable.
    for (auto frame = frames_.rbegin(); frame != frames_.rend(); ++frame)
        list(*frame->caller, frame->returnTo - 1, frame->caller->parameterCount);
    return variables;
}
