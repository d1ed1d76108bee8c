/*
 * Turns the syntax tree of a script or function body into a flat list of instructions that point
 * directly at the values they work on. Control descends the tree recursively: each piece either
 * names the place where its value already stands, writes its value to a given target, or is
 * written only for its effects. Intermediate values are handed out like a stack from one array, by
 * a counter that goes back once a piece is done. Jumps are emitted first and get their distance
 * when their destination is known. Constant parts are worked out while writing.
 */
#include "forms/engine/formcalc/grammar.h"
#include "forms/engine/formcalc/operations.h"
#include "forms/engine/formcalc/parser_impl.h"

#include <algorithm>

namespace {

using Kind = CalcSyntax::Kind;
using Pieces = std::span<CalcSyntax* const>;

// Relies on the order of CalcOp: add to div must stay its first four members.
bool isArithmetic(CalcOp op)
{
    return op <= CalcOp::div;
}
// Likewise, eq to le must stay one unbroken row in CalcOp.
bool isComparison(CalcOp op)
{
    return op >= CalcOp::eq && op <= CalcOp::le;
}

// Whether the value is a number, a text or null for certain, so that looking at it does nothing.
bool isPlain(const CalcSyntax& piece)
{
    switch (piece.kind) {
    case Kind::constant:
        return !piece.value.isAccessor() && !piece.value.isError();
    case Kind::chain:
    case Kind::unary:
    // Loops give the text that toText made or the number 0, so nothing is left to resolve.
    case Kind::while_:
    case Kind::for_:
    case Kind::foreach:
    // Control leaves before anybody could look at a value here.
    case Kind::break_:
    case Kind::continue_:
        return true;
    case Kind::declare:
    case Kind::assign:
        return isPlain(*piece.parts[1]);
    case Kind::list:
        return isPlain(*piece.parts.back());
    // The parts alternate between conditions and values, and an odd one at the end is the else
    // value. With 5 parts, those at 1, 3 and 4 are looked at. With an even count nothing remains
    // after the loop, and the value is then the number 0.
    case Kind::if_: {
        Pieces parts = piece.parts;
        for (; parts.size() > 1; parts = parts.subspan(2))
            if (!isPlain(*parts[1]))
                return false;
        return parts.empty() || isPlain(*parts[0]);
    }
    default:
        return false;
    }
}

// Whether the value stands somewhere already.
bool isInPlace(const CalcSyntax& piece)
{
    return piece.kind == Kind::constant || piece.kind == Kind::variable || piece.kind == Kind::local
        || piece.kind == Kind::parameter;
}

// Room for the intermediate values: no piece has more than three of its own, and the expressions of
// a list use the same ones.
std::size_t countSlots(const CalcSyntax& piece)
{
    // An upper bound, not the exact need. A constant takes 3, a chain of two constants 3 + 3 + 3 =
    // 9, and a list of two such chains max(9, 9) + 3 = 12. Whoever makes a write method take more
    // slots of its own has to raise the 3, because newSlot() doesn't check the end of the array.
    std::size_t count = 0;
    for (const CalcSyntax* part : piece.parts) {
        const std::size_t needed = countSlots(*part);
        count = piece.kind == Kind::list ? std::max(count, needed) : count + needed;
    }
    return count + 3;
}

class CodeWriter {
public:
    // The slots are allocated once and in full, since instructions keep pointers to them and the
    // array could not grow later. Parameters come first, then the variables, then one slot for the
    // result of the whole body, then the intermediate values. With 2 parameters and 3 variables,
    // the variables are slots 2 to 4 and the result is slot 5.
    CodeWriter(const CalcBody& body, ParserImpl& engine, std::optional<std::uint16_t> debugScriptId)
        : engine_(engine)
        , debugScriptId_(debugScriptId)
        , code_(std::make_unique<CalcCode>())
        , firstLocal_(body.parameters.size())
        , nextSlot_(firstLocal_ + body.locals.size())
    {
        code_->slots = std::make_unique<CalcValue[]>(nextSlot_ + 1 + countSlots(*body.syntax));
        code_->parameterCount = firstLocal_;
        for (const xqString& parameter : body.parameters)
            code_->locals.push_back({parameter});
        for (const xqString& variable : body.locals) {
            // The size of `locals` is also the index of the slot, because each parameter and
            // variable before this one has added one entry.
            code_->slots[code_->locals.size()]
                = CalcValue::makeVariable(engine.numberOfName(variable));
            code_->locals.push_back({variable});
        }
    }

    // Can be called only once, as it gives the code away. Parameters can be seen from the first
    // instruction to the last, so their end is set after the return; their begin stays 0.
    std::unique_ptr<CalcCode> write(const CalcSyntax& syntax)
    {
        CalcValue* result = newSlot();
        writeValue(syntax, result);
        emit({.op = CalcOp::return_, .left = result});
        for (std::size_t i = 0; i < firstLocal_; ++i)
            code_->locals[i].end = position();
        return std::move(code_);
    }

private:
    // Stands for a loop while its body is being written. `breaks` and `continues` are the
    // positions of jumps whose destinations endLoop() fills in.
    struct Loop {
        std::size_t begin;
        CalcValue* result; // null when nobody needs it
        std::vector<std::size_t> breaks;
        std::vector<std::size_t> continues;
    };
    struct Operands {
        CalcValue* left;
        CalcValue* right;
    };

    std::size_t position() const { return code_->instructions.size(); }
    std::size_t emit(const Instruction& instruction)
    {
        code_->instructions.push_back(instruction);
        return position() - 1;
    }
    // The distance counts from the instruction after the jump: from 4 to 9 it is 4, and from 9
    // back to 3 it is -7. For jumps back the unsigned difference wraps around, and the cast to a
    // signed type makes it negative again.
    void setJump(std::size_t jump, std::size_t target)
    {
        code_->instructions[jump].number
            = static_cast<std::int32_t>(static_cast<std::int64_t>(target - jump) - 1);
    }
    void setJumps(const std::vector<std::size_t>& jumps, std::size_t target)
    {
        for (const std::size_t jump : jumps)
            setJump(jump, target);
    }

    // Slots are given back by setting nextSlot_ to an earlier value, so slotCount keeps the
    // highest count ever in use, parameters and variables included.
    CalcValue* newSlot()
    {
        CalcValue* slot = &code_->slots[nextSlot_++];
        code_->slotCount = std::max(code_->slotCount, nextSlot_);
        return slot;
    }
    // A deque doesn't move its elements when it grows at the end, so pointers in earlier
    // instructions stay valid. A vector would break them.
    CalcValue* constant(const CalcValue& value) { return &code_->constants.emplace_back(value); }

    // Writes nothing unless there is a script id for the debugger. Pieces that follow each other
    // on the same line share one instruction, as line_ remembers the last one marked.
    void markLine(std::int32_t line)
    {
        if (debugScriptId_ && std::exchange(line_, line) != line)
            emit({.op = CalcOp::line, .scriptId = *debugScriptId_, .number = line});
    }
    void endScope(const CalcSyntax& scope, std::size_t begin);

    // What can be worked out now.
    std::optional<CalcValue> findConstant(const CalcSyntax& piece);

    // Where the value stands.
    CalcValue* writeOperand(const CalcSyntax& piece);
    void writeValue(const CalcSyntax& piece, CalcValue* target);
    // For values that nobody uses: what they refer to is resolved, and errors count.
    void writeUnused(const CalcSyntax& piece);
    // Either of both: the value is used when there is a target.
    void writeEither(const CalcSyntax& piece, CalcValue* target)
    {
        target ? writeValue(piece, target) : writeUnused(piece);
    }
    CalcValue* writeArguments(Pieces arguments);
    // All of the chain but its last operator.
    Operands writeOperands(const CalcSyntax& chain);
    CalcValue* writePath(const CalcSyntax& path, CalcValue* target);
    void writeCall(const CalcSyntax& call, CalcValue* target);

    // Their targets may be null.
    void writeList(const CalcSyntax& list, CalcValue* target);
    void writeAssignment(const CalcSyntax& assignment, CalcValue* target);
    void writeIf(const CalcSyntax& choice, CalcValue* target);
    void writeWhile(const CalcSyntax& loop, CalcValue* target);
    void writeFor(const CalcSyntax& loop, CalcValue* target);
    void writeForeach(const CalcSyntax& loop, CalcValue* target);

    // A jump for when the condition is so.
    std::size_t writeCondition(const CalcSyntax& condition, bool when);
    void beginLoop(CalcValue* target);
    void writePass(const CalcSyntax& list);
    void endLoop(std::size_t continueTarget);
    void writeLoopExit(const CalcSyntax& piece);

    ParserImpl& engine_;
    std::optional<std::uint16_t> debugScriptId_;
    std::unique_ptr<CalcCode> code_;
    std::size_t firstLocal_;
    std::size_t nextSlot_;
    std::vector<Loop> loops_;
    std::int32_t line_ = 0;
};

// Must be called after the scope's last instruction, and for inner scopes before outer ones: an
// end that is already set shows that an inner scope has claimed the variable. The scope counts
// variables without the parameters, hence the offset firstLocal_.
void CodeWriter::endScope(const CalcSyntax& scope, std::size_t begin)
{
    for (std::size_t i = scope.firstLocal; i < scope.endLocal; ++i) {
        CalcLocal& variable = code_->locals[firstLocal_ + i];
        if (variable.end == 0) { // else it belongs to a scope inside this one
            variable.begin = begin;
            variable.end = position();
        }
    }
}

// A constant is given back even when it is an accessor or an error, so callers that can't use
// those must check. Unary operators are only applied to plain constants; on others they are left
// to run time.
std::optional<CalcValue> CodeWriter::findConstant(const CalcSyntax& piece)
{
    if (piece.kind == Kind::constant)
        return piece.value;
    if (piece.kind != Kind::unary || piece.parts[0]->kind != Kind::constant
        || !isPlain(*piece.parts[0]))
        return std::nullopt;
    CalcValue value = piece.parts[0]->value;
    // The operator nearest to the operand is the last one in the list and has to be applied first.
    for (auto op = piece.operators.rbegin(); op != piece.operators.rend(); ++op)
        value = ApplyUnaryFormCalc(engine_, *op, value);
    return value;
}

// Variables, locals and parameters are not copied: the caller gets the place itself and must not
// use it for intermediate results. Anything else that isn't constant goes to a slot that stays
// taken until the caller resets nextSlot_.
CalcValue* CodeWriter::writeOperand(const CalcSyntax& piece)
{
    if (const auto value = findConstant(piece)) {
        markLine(piece.line);
        return constant(*value);
    }
    switch (piece.kind) {
    case Kind::variable:
        return &piece.variable->value;
    case Kind::local:
        return &code_->slots[firstLocal_ + piece.number];
    case Kind::parameter:
        return &code_->slots[piece.number];
    case Kind::path:
        return writePath(piece, nullptr);
    default:
        CalcValue* target = newSlot();
        writeValue(piece, target);
        return target;
    }
}

// Slots taken while the value is written are free again afterwards, while the target belongs to
// the caller. It may be null only for the kinds that writeUnused() passes on without one: lists,
// declarations, assignments, conditions, loops and loop exits.
void CodeWriter::writeValue(const CalcSyntax& piece, CalcValue* target)
{
    const std::size_t firstFree = nextSlot_;
    switch (piece.kind) {
    case Kind::chain: {
        const auto [left, right] = writeOperands(piece);
        emit({.op = piece.operators.back(), .target = target, .left = left, .right = right});
        break;
    }
    case Kind::unary:
        if (findConstant(piece)) {
            emit({.op = CalcOp::copy, .target = target, .left = writeOperand(piece)});
            break;
        }
        // Only the innermost operator reads the operand; the others work on the target in place.
        // For operators {neg, not_} this gives target = not_ operand, then target = neg target.
        for (auto op = piece.operators.rbegin(); op != piece.operators.rend(); ++op) {
            const bool isFirst = op == piece.operators.rbegin();
            CalcValue* operand = isFirst ? writeOperand(*piece.parts[0]) : target;
            emit({.op = *op, .target = target, .left = operand});
        }
        break;
    case Kind::path:
        // A path that is constant as a whole, or has no further steps, stands elsewhere and still
        // has to be copied.
        if (CalcValue* value = writePath(piece, target); value != target)
            emit({.op = CalcOp::copy, .target = target, .left = value});
        break;
    case Kind::builtin:
    case Kind::function:
        writeCall(piece, target);
        break;
    case Kind::list:
        writeList(piece, target);
        break;
    case Kind::declare:
    case Kind::assign:
        writeAssignment(piece, target);
        break;
    case Kind::if_:
        writeIf(piece, target);
        break;
    case Kind::while_:
        writeWhile(piece, target);
        break;
    case Kind::for_:
        writeFor(piece, target);
        break;
    case Kind::foreach:
        writeForeach(piece, target);
        break;
    case Kind::break_:
    case Kind::continue_:
        writeLoopExit(piece);
        break;
    default:
        emit({.op = CalcOp::copy, .target = target, .left = writeOperand(piece)});
    }
    nextSlot_ = firstFree;
}

// Variables and plain constants need no instruction at all. A parameter does, because it may hold
// something that still has to be resolved, and so does a constant that is an accessor or an error.
// For chains and unary operators, running the operators is enough, and their result is left in a
// slot that is freed at once.
void CodeWriter::writeUnused(const CalcSyntax& piece)
{
    const std::size_t firstFree = nextSlot_;
    switch (piece.kind) {
    case Kind::variable:
    case Kind::local:
        break;
    case Kind::constant:
        if (isPlain(piece))
            break;
        [[fallthrough]];
    case Kind::parameter:
    case Kind::path:
    case Kind::builtin:
    case Kind::function:
        emit({.op = CalcOp::discard, .left = writeOperand(piece)});
        break;
    case Kind::chain:
    case Kind::unary:
        writeOperand(piece);
        break;
    default:
        writeValue(piece, nullptr);
    }
    nextSlot_ = firstFree;
}

// The arguments' places stand one behind the other.
CalcValue* CodeWriter::writeArguments(Pieces arguments)
{
    // Each argument takes its slot before its own intermediate values, and writeValue() gives
    // those back, so the next argument lands right behind. Without arguments this is merely the
    // next free slot, which nobody reads.
    CalcValue* first = &code_->slots[nextSlot_];
    for (const CalcSyntax* argument : arguments)
        writeValue(*argument, newSlot());
    return first;
}

// The last operator is left to the caller, who can give it another target or form:
// writeAssignment() merges it with the variable, writeCondition() with the jump. For a + b - c
// this emits sum = a + b and returns sum and c. The slots stay taken, so that the caller's
// instruction still finds its operands.
CodeWriter::Operands CodeWriter::writeOperands(const CalcSyntax& chain)
{
    CalcValue* sum = newSlot();
    CalcValue* left = writeOperand(*chain.parts[0]);
    const std::size_t firstFree = nextSlot_;
    for (std::size_t i = 0;; ++i) {
        CalcValue* right = writeOperand(*chain.parts[i + 1]);
        if (i + 1 == chain.operators.size())
            return {left, right};
        emit({.op = chain.operators[i], .target = sum, .left = left, .right = right});
        left = sum;
        nextSlot_ = firstFree;
    }
}

// What doesn't change is put together now. Without a target it may stand anywhere.
CalcValue* CodeWriter::writePath(const CalcSyntax& path, CalcValue* target)
{
    // As long as the base is constant, members and constant indexes are added to it without any
    // instruction. The first method, or the first index that is not a plain constant, ends this,
    // and `next` then tells where the instructions have to start.
    std::optional<CalcValue> known = findConstant(*path.parts[0]);
    std::size_t next = 1;
    for (; known && next < path.parts.size(); ++next) {
        const CalcSyntax& step = *path.parts[next];
        const auto index = step.kind == Kind::index ? findConstant(*step.parts[0]) : std::nullopt;
        if (step.kind == Kind::member)
            known = MakeMember(engine_, *known, step.value.text());
        else if (index && !index->isAccessor() && !index->isError())
            known = MakeIndexed(engine_, *known, *index);
        else
            break;
    }
    CalcValue* base = known ? constant(*known) : writeOperand(*path.parts[0]);
    if (next == path.parts.size())
        return base;

    if (!target)
        target = newSlot();
    const std::size_t firstFree = nextSlot_;
    // Each step reads the result of the one before from the target and overwrites it, so a path of
    // any length needs one slot for its result.
    for (; next < path.parts.size(); ++next) {
        const CalcSyntax& step = *path.parts[next];
        if (step.kind == Kind::index) {
            CalcValue* index = writeOperand(*step.parts[0]);
            emit({.op = CalcOp::index, .target = target, .left = base, .right = index});
        } else {
            CalcValue* member = constant(step.value);
            if (step.kind == Kind::method) {
                // The object is copied to the slot directly before the arguments, as the method
                // instruction finds them all in one row from its left operand on. Its `number`
                // counts the object too: 3 for a call with two arguments.
                CalcValue* called = newSlot();
                emit({.op = CalcOp::copy, .target = called, .left = base});
                writeArguments(step.parts);
                base = called;
            }
            emit({.op = step.kind == Kind::method ? CalcOp::method : CalcOp::member,
                .number = static_cast<std::int32_t>(step.parts.size()) + 1,
                .target = target,
                .left = base,
                .right = member});
        }
        base = target;
        nextSlot_ = firstFree;
    }
    return target;
}

void CodeWriter::writeCall(const CalcSyntax& call, CalcValue* target)
{
    // Marked before the arguments, which may contain calls on lines of their own.
    markLine(call.line);
    CalcValue* arguments = writeArguments(call.parts);
    Instruction instruction{.op = CalcOp::callBuiltin,
        .number = static_cast<std::int32_t>(call.parts.size()),
        .target = target,
        .right = arguments};
    if (call.kind == Kind::builtin) {
        instruction.builtin = call.calledBuiltin;
    } else {
        instruction.op = CalcOp::callFunction;
        instruction.function = call.calledFunction;
    }
    emit(instruction);
}

// The list must have at least one part. Only the last one gives the value; the others are written
// for their effects.
void CodeWriter::writeList(const CalcSyntax& list, CalcValue* target)
{
    const std::size_t begin = position();
    for (const CalcSyntax* part : Pieces(list.parts).first(list.parts.size() - 1)) {
        markLine(part->line);
        writeUnused(*part);
    }
    const CalcSyntax& last = *list.parts.back();
    markLine(last.line);
    writeEither(last, target);
    // With a single part, the value is passed on as it is, so that a reference stays a reference.
    // The result of several parts is resolved in place, unless it is plain already.
    if (target && list.parts.size() > 1 && !isPlain(last))
        emit({.op = CalcOp::resolve, .target = target, .left = target});
    markLine(static_cast<std::int32_t>(list.number));
    endScope(list, begin);
}

// When nobody needs the value and its last operator is arithmetic, that operator writes straight
// into the variable: x = a * b becomes one mulTo instead of mul and assign. Otherwise the target,
// if there is one, receives the value as well, through the right operand.
void CodeWriter::writeAssignment(const CalcSyntax& assignment, CalcValue* target)
{
    const CalcSyntax& variable = *assignment.parts[0];
    const CalcSyntax& value = *assignment.parts[1];
    const bool isDeclaration = assignment.kind == Kind::declare;
    CalcValue* assigned = writeOperand(variable);
    if (!target && value.kind == Kind::chain && isArithmetic(value.operators.back())
        && (variable.kind == Kind::variable || variable.kind == Kind::local)) {
        const auto [left, right] = writeOperands(value);
        emit({.op = otherForm(value.operators.back(), CalcOp::add, CalcOp::addTo),
            .when = isDeclaration,
            .target = assigned,
            .left = left,
            .right = right});
        return;
    }
    if (variable.kind == Kind::parameter) { // what it refers to can be changed, but not itself
        CalcValue* parameter = std::exchange(assigned, newSlot());
        emit({.op = CalcOp::copy, .target = assigned, .left = parameter});
    }
    emit({.op = isDeclaration ? CalcOp::bind : CalcOp::assign,
        .target = assigned,
        .left = writeOperand(value),
        .right = target});
}

// A comparison at the end of the condition becomes part of the jump: for a < b, lt turns into
// jumpLt, and `when` says which outcome jumps. The caller must set the destination with the
// returned position. Freeing the slots before the jump is emitted does no harm, as nothing is
// written to them in between.
std::size_t CodeWriter::writeCondition(const CalcSyntax& condition, bool when)
{
    const std::size_t firstFree = nextSlot_;
    Instruction jump{.op = CalcOp::jumpIf, .when = when};
    if (condition.kind == Kind::chain && isComparison(condition.operators.back())) {
        const auto [left, right] = writeOperands(condition);
        jump.op = otherForm(condition.operators.back(), CalcOp::eq, CalcOp::jumpEq);
        jump.left = left;
        jump.right = right;
    } else {
        jump.left = writeOperand(condition);
    }
    nextSlot_ = firstFree;
    return emit(jump);
}

void CodeWriter::writeIf(const CalcSyntax& choice, CalcValue* target)
{
    std::vector<std::size_t> exits;
    Pieces parts = choice.parts;
    for (; parts.size() > 1; parts = parts.subspan(2)) {
        const std::size_t skip = writeCondition(*parts[0], false);
        writeEither(*parts[1], target);
        // The jump to the end is only needed when something follows that must be skipped: another
        // branch, or the copy of 0 that stands in for a missing else. A lone branch without a
        // target simply runs on.
        if (parts.size() > 2 || target)
            exits.push_back(emit({.op = CalcOp::jump}));
        setJump(skip, position());
    }
    if (!parts.empty())
        writeEither(*parts[0], target);
    else if (target)
        emit({.op = CalcOp::copy, .target = target, .left = constant(CalcValue::makeNumber(0))});
    setJumps(exits, position());
}

// The 0 is the value of a loop that makes no pass. It is written before the loop begins, so that
// later passes don't reset it.
void CodeWriter::beginLoop(CalcValue* target)
{
    if (target)
        emit({.op = CalcOp::copy, .target = target, .left = constant(CalcValue::makeNumber(0))});
    loops_.push_back({position(), target});
}

// The loop's value is the text of its last pass.
void CodeWriter::writePass(const CalcSyntax& list)
{
    // Without a result, a list that isn't plain still goes through toText, so that its value is
    // looked at on each pass. The value is built in a slot of its own and reaches the result only
    // when the list has run to its end.
    CalcValue* result = loops_.back().result;
    if (!result && isPlain(list))
        return writeUnused(list);
    const std::size_t firstFree = nextSlot_;
    CalcValue* value = newSlot();
    writeValue(list, value);
    emit({.op = CalcOp::toText, .target = result ? result : value, .left = value});
    nextSlot_ = firstFree;
}

// To be called when the whole loop has been emitted, since breaks go to the current position.
// Inner loops get here before outer ones, which gives the order that CalcCode::loops promises.
void CodeWriter::endLoop(std::size_t continueTarget)
{
    const Loop& loop = loops_.back();
    setJumps(loop.breaks, position());
    setJumps(loop.continues, continueTarget);
    code_->loops.push_back({loop.begin, position(), continueTarget, loop.result});
    loops_.pop_back();
}

void CodeWriter::writeLoopExit(const CalcSyntax& piece)
{
    const bool isBreak = piece.kind == Kind::break_;
    // No loop surrounds the piece in this body, so it means the loop that called the function,
    // which is known only at run time.
    if (loops_.empty()) {
        emit({.op = isBreak ? CalcOp::breakOut : CalcOp::continueOut});
        return;
    }
    Loop& loop = loops_.back();
    if (loop.result)
        emit({.op = CalcOp::copy,
            .target = loop.result,
            .left = constant(CalcValue::makeTextOf(0))});
    (isBreak ? loop.breaks : loop.continues).push_back(emit({.op = CalcOp::jump}));
}

// The condition stands behind the pass, and the first jump leads to it. Each further pass then
// costs a single jump, the conditional one back to the start. Continues go to the condition as
// well.
void CodeWriter::writeWhile(const CalcSyntax& loop, CalcValue* target)
{
    beginLoop(target);
    const std::size_t start = emit({.op = CalcOp::jump});
    const std::size_t pass = position();
    writePass(*loop.parts[1]);
    const std::size_t condition = position();
    setJump(start, condition);
    markLine(loop.line);
    setJump(writeCondition(*loop.parts[0], true), pass);
    endLoop(condition);
}

// The parts are the variable, its start, the limit, the step and the list. The start is worked out
// once, before the loop begins; limit and step are read again after each pass, so changes that the
// list makes to them count.
void CodeWriter::writeFor(const CalcSyntax& loop, CalcValue* target)
{
    const CalcSyntax& limit = *loop.parts[2];
    const CalcSyntax& step = *loop.parts[3];
    const CalcOp compare = loop.countsDown ? CalcOp::jumpGe : CalcOp::jumpLe;
    const std::size_t begin = position();
    CalcValue* variable = writeOperand(*loop.parts[0]);
    emit({.op = CalcOp::bind, .target = variable, .left = writeOperand(*loop.parts[1])});
    beginLoop(target);

    std::size_t next = 0;
    // Limit and step need no instructions to work them out, so one instruction can step, compare
    // and jump. From 1 to 3 by 1, the test in front lets 1 through, stepUp goes back with 2 and 3,
    // and at 4 it runs on to the end.
    if (isInPlace(limit) && isInPlace(step)) {
        CalcValue* limitValue = writeOperand(limit);
        CalcValue* stepValue = writeOperand(step);
        const std::size_t skip
            = emit({.op = compare, .when = false, .left = variable, .right = limitValue});
        const std::size_t pass = position();
        writePass(*loop.parts[4]);
        next = position();
        markLine(loop.line);
        setJump(emit({.op = loop.countsDown ? CalcOp::stepDown : CalcOp::stepUp,
                    .target = variable,
                    .left = stepValue,
                    .right = limitValue}),
            pass);
        setJump(skip, position());
    } else {
        // Here limit or step must be calculated anew for each pass. The first jump skips the step,
        // so the start value is compared with the limit before anything is added to it.
        const std::size_t start = emit({.op = CalcOp::jump});
        const std::size_t pass = position();
        writePass(*loop.parts[4]);
        next = position();
        markLine(loop.line);
        emit({.op = loop.countsDown ? CalcOp::subTo : CalcOp::addTo,
            .when = true,
            .target = variable,
            .left = variable,
            .right = writeOperand(step)});
        setJump(start, position());
        CalcValue* limitValue = writeOperand(limit);
        setJump(emit({.op = compare, .when = true, .left = variable, .right = limitValue}), pass);
    }
    endLoop(next);
    endScope(loop, begin);
}

// The listed values are worked out once, before the first pass. Their slot stays taken while the
// list is written, so nothing in the loop can overwrite what `next` reads from it.
void CodeWriter::writeForeach(const CalcSyntax& loop, CalcValue* target)
{
    const std::size_t begin = position();
    CalcValue* values = newSlot();
    const Pieces listed = Pieces(loop.parts).subspan(2);
    emit({.op = CalcOp::foreach,
        .number = static_cast<std::int32_t>(listed.size()),
        .target = values,
        .left = writeArguments(listed)});
    beginLoop(target);
    // Each pass starts with `next`, which leaves the loop when no value remains, so an empty list
    // makes no pass. Continues come back here too.
    const std::size_t next = position();
    markLine(loop.line);
    const std::size_t end
        = emit({.op = CalcOp::next, .target = writeOperand(*loop.parts[0]), .left = values});
    writePass(*loop.parts[1]);
    setJump(emit({.op = CalcOp::jump}), next);
    setJump(end, position());
    endLoop(next);
    endScope(loop, begin);
}

}

// The code points into the records of the variables and functions that it uses, so these must live
// at least as long as the code. Without a script id it contains no line instructions.
std::unique_ptr<CalcCode> WriteFormCalcCode(
    const CalcBody& body, ParserImpl& engine, std::optional<std::uint16_t> debugScriptId)
{
    return CodeWriter(body, engine, debugScriptId).write(*body.syntax);
}
