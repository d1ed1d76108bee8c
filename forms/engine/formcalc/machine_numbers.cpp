/*
 * Carries out the instructions whose operands are plain numbers, without the functions for values
 * of every kind. runNumbers() goes from handler to handler through a table until one meets
 * something it can't finish. It then returns with next at that instruction, whose target is still
 * untouched, so execute() in machine.cpp can do it from the start. The same way out serves when
 * the poll count reaches zero, but then the jump has already been decided and next stands behind
 * it or at its target.
 */
#include "forms/engine/formcalc/machine.h"
#include "forms/engine/formcalc/number_conversions.h"

#include <bit>
#include <cmath>
#include <iterator>

// Runs what works on numbers alone, and calls nothing for it, so that all it needs stays in
// registers. Gives the first instruction that takes more.
const Instruction* Machine::runNumbers(const Instruction* next)
{
    using Tag = CalcValue::Tag;

    // ORs the tags and compares once. A tag above Tag::numberText makes the result too large
    // whatever the others are. The tags up to it must not exceed it when ORed, which a change to
    // their values has to respect.
    const auto areNumbers = [](const auto*... values) {
        return (static_cast<unsigned>(values->tag_) | ...)
            <= static_cast<unsigned>(Tag::numberText);
    };
    const auto setNumber = [](CalcValue& target, double number) {
        // The fields are overwritten directly, which releases nothing, so a shared target is
        // refused. So is a result that isn't finite, such as that of 1 / 0. Either way nothing has
        // been written yet.
        if (target.isShared() || !std::isfinite(number)) [[unlikely]]
            return false;
        target.tag_ = Tag::number;
        target.variable_ = 0;
        target.payload_.number = number;
        return true;
    };
    // Adding to a variable again and again, a processor waits longest for the sum that it stored
    // last. Compared with what is expected there, it goes on with that at once.
    struct Stored {
        // Both fields start as the same value, since the bits of 0.0 are all zero.
        double number = 0;
        std::uint64_t bits = 0;
    };
    Stored lastSum;
    Stored lastStep;
    const auto readBack = [](const CalcValue& value, const Stored& expected) {
        // Both ways give the same number. A wrong guess, as when two variables take turns, costs
        // only the shortcut.
        return value.payload_.bits == expected.bits ? expected.number : value.number();
    };
    // The variable has the text of a number, and gets that of another.
    const auto setVariable = [](CalcValue& target, double number, Stored& stored) {
        if (!RoundToTextAtOnce(number)) [[unlikely]]
            return false;
        target.payload_.number = number;
        stored = {number, std::bit_cast<std::uint64_t>(number)};
        return true;
    };
    std::uint32_t untilPoll = untilPoll_;

    // Each handler goes to the next one itself, which spares the way over a common switch.
    static const void* const handlers[] = {&&add, &&sub, &&mul, &&div, &&eq, &&ne, &&gt, &&ge, &&lt,
        &&le, &&addTo, &&subTo, &&mulTo, &&divTo, &&jump, &&jumpEq, &&jumpNe, &&jumpGt, &&jumpGe,
        &&jumpLt, &&jumpLe, &&stepUp, //
        &&leave, &&leave, &&leave, &&leave, &&leave, &&leave, &&leave, &&leave, &&leave, &&leave,
        &&leave, &&leave, &&leave, &&leave, &&leave, &&leave, &&leave, &&leave, &&leave, &&leave,
        &&leave, &&leave, &&leave, &&leave};
    // This checks the number of entries only. Their order has to be that of CalcOp as well, for
    // GO_ON uses the op as the index without a test.
    static_assert(std::size(handlers) == calcOpCount);
#define GO_ON goto* handlers[static_cast<std::size_t>(next->op)]
// Offsets count from the following instruction, as in execute(). The poll count goes down whether
// or not the jump is made.
#define JUMP_IF(condition)                                                                         \
    ++next;                                                                                        \
    if (condition) [[likely]]                                                                      \
        next += i.number;                                                                          \
    if (--untilPoll == 0) [[unlikely]]                                                             \
        goto leave;                                                                                \
    GO_ON
// Also serves the comparisons, whose true or false becomes 1 or 0: 3 < 5 stores 1.
#define ARITHMETIC(name, operation)                                                                \
    name : {                                                                                       \
        const Instruction& i = *next;                                                              \
        if (!areNumbers(i.left, i.right)                                                           \
            || !setNumber(*i.target, i.left->number() operation i.right->number()))                \
            goto leave;                                                                            \
        ++next;                                                                                    \
        GO_ON;                                                                                     \
    }
#define ARITHMETIC_TO(name, operation)                                                             \
    name : {                                                                                       \
        const Instruction& i = *next;                                                              \
        if (!areNumbers(i.left, i.right, i.target)) [[unlikely]]                                   \
            goto leave;                                                                            \
        if (!setVariable(*i.target, readBack(*i.left, lastSum) operation i.right->number(),        \
                lastSum)) [[unlikely]]                                                             \
            goto leave;                                                                            \
        ++next;                                                                                    \
        GO_ON;                                                                                     \
    }
#define COMPARISON(name, operation)                                                                \
    name : {                                                                                       \
        const Instruction& i = *next;                                                              \
        if (!areNumbers(i.left, i.right)) [[unlikely]]                                             \
            goto leave;                                                                            \
        JUMP_IF((i.left->number() operation i.right->number()) == i.when);                         \
    }

    GO_ON;
    ARITHMETIC(add, +)
    ARITHMETIC(sub, -)
    ARITHMETIC(mul, *)
    ARITHMETIC(div, /)
    ARITHMETIC(eq, ==)
    ARITHMETIC(ne, !=)
    ARITHMETIC(gt, >)
    ARITHMETIC(ge, >=)
    ARITHMETIC(lt, <)
    ARITHMETIC(le, <=)
    ARITHMETIC_TO(addTo, +)
    ARITHMETIC_TO(subTo, -)
    ARITHMETIC_TO(mulTo, *)
    ARITHMETIC_TO(divTo, /)
    COMPARISON(jumpEq, ==)
    COMPARISON(jumpNe, !=)
    COMPARISON(jumpGt, >)
    COMPARISON(jumpGe, >=)
    COMPARISON(jumpLt, <)
    COMPARISON(jumpLe, <=)
jump : {
    const Instruction& i = *next;
    JUMP_IF(true);
}
stepUp : {
    const Instruction& i = *next;
    if (!areNumbers(i.left, i.right, i.target)) [[unlikely]]
        goto leave;
    if (!setVariable(*i.target, readBack(*i.target, lastStep) + i.left->number(), lastStep))
        [[unlikely]]
        goto leave;
    // Compares the number that was just stored, without reading the variable again. Going from 1
    // to 3 by 1, the loop jumps back with 2 and 3, and with 4 it goes on to what follows.
    JUMP_IF(lastStep.number <= i.right->number());
}
#undef GO_ON
#undef JUMP_IF
#undef ARITHMETIC
#undef ARITHMETIC_TO
#undef COMPARISON
leave:
    // The count lives in a local while this runs, so it has to be written back here, on the only
    // way out.
    untilPoll_ = untilPoll;
    return next;
}
