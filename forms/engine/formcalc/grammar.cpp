/*
 * Reads the text of a script into a tree of pieces. Grammar is a recursive descent parser: its
 * read methods take one construct each, consume tokens through peek, accept and expect, and link
 * the pieces that make creates. Names are resolved while reading, into parameters, numbered
 * locals, shared variables or host accessors, so a declaration counts from where it stands. New
 * variables and functions go into the script being built and not into the known declarations, so a
 * script that fails leaves those as they were. Errors end the reading with an exception.
 */
#include "forms/engine/formcalc/grammar.h"

#include "forms/engine/base/messages.h"
#include "forms/engine/formcalc/formcalc_error_ids.h"
#include "forms/engine/formcalc/number_conversions.h"
#include "forms/engine/formcalc/parser_impl.h"

#include <algorithm>

namespace {

using Kind = CalcSyntax::Kind;

// Brackets and blocks inside each other. Readers of scripts call themselves for each.
constexpr int maxDepth = 500;
// From one object to the next. Each step writes the whole name anew.
constexpr std::size_t maxSteps = 500;

// A higher strength binds tighter, from 0 for or to 5 for times and divide.
struct BinaryOperator {
    CalcOp op;
    int strength;
};

std::optional<BinaryOperator> binaryOperatorOf(CalcToken token)
{
    switch (token) {
    case CalcToken::or_:
        return {{CalcOp::or_, 0}};
    case CalcToken::and_:
        return {{CalcOp::and_, 1}};
    case CalcToken::eq:
        return {{CalcOp::eq, 2}};
    case CalcToken::ne:
        return {{CalcOp::ne, 2}};
    case CalcToken::gt:
        return {{CalcOp::gt, 3}};
    case CalcToken::ge:
        return {{CalcOp::ge, 3}};
    case CalcToken::lt:
        return {{CalcOp::lt, 3}};
    case CalcToken::le:
        return {{CalcOp::le, 3}};
    case CalcToken::plus:
        return {{CalcOp::add, 4}};
    case CalcToken::minus:
        return {{CalcOp::sub, 4}};
    case CalcToken::times:
        return {{CalcOp::mul, 5}};
    case CalcToken::divide:
        return {{CalcOp::div, 5}};
    default:
        return std::nullopt;
    }
}

// Expressions follow each other without a separator, so this decides whether a list goes on. Plus
// and minus count just at the start of an expression; after a value readValue has already taken
// them as operators.
bool startsExpression(CalcToken token)
{
    switch (token) {
    case CalcToken::var:
    case CalcToken::func:
    case CalcToken::identifier:
    case CalcToken::break_:
    case CalcToken::continue_:
    case CalcToken::do_:
    case CalcToken::foreach:
    case CalcToken::for_:
    case CalcToken::while_:
    case CalcToken::if_:
    case CalcToken::not_:
    case CalcToken::null:
    case CalcToken::string:
    case CalcToken::integer:
    case CalcToken::real:
    case CalcToken::plus:
    case CalcToken::minus:
    case CalcToken::open:
        return true;
    default:
        return false;
    }
}

bool endsArgument(CalcToken token)
{
    return token == CalcToken::close || token == CalcToken::comma;
}

// Reads the script from left to right, one token ahead at most: errors tell where reading stood.
class Grammar {
public:
    Grammar(std::string_view text, ParserImpl& engine, const CalcDeclarations& known,
        const CalcScriptOptions& options)
        : lexer_(text)
        , engine_(engine)
        , known_(known)
        , options_(options)
    {
    }

    CalcScript readScript()
    {
        if (peek() == CalcToken::endOfScript)
            throw xqCalcException(CalcValue::makeError(
                xqMessage(FormCalcError::emptyScript).getText(), 0, FormCalcError::emptyScript));
        // The script's own body comes first and those of its functions follow. body_ and the links
        // between pieces are plain pointers into script_, so its containers must keep their
        // elements in place as they grow.
        body_ = &script_.bodies.emplace_back();
        body_->syntax = readList();
        // The list ends at the first token that can't start an expression; here that has to be the
        // end of the script.
        expect(CalcToken::endOfScript);
        return std::move(script_);
    }

private:
    using Scope = std::unordered_map<xqString, std::uint32_t>;

    [[noreturn]] void fail(std::uint16_t messageId, std::string_view text)
    {
        xqMessage message = xqMessage::collecting(messageId);
        message.addParam(text).addIntParam(lexer_.line()).addIntParam(lexer_.column() - 1);
        throw xqCalcException(CalcValue::makeError(message.getText(), lexer_.line(), messageId));
    }
    [[noreturn]] void fail(std::uint16_t messageId = FormCalcError::syntax)
    {
        fail(messageId, lexer_.text());
    }

    // lexer_ describes the token read last, so after an accept its text, number and line hold
    // until the next peek. Callers copy the text before they look further.
    CalcToken peek()
    {
        if (!next_)
            next_ = lexer_.yylex();
        return *next_;
    }
    bool accept(CalcToken token)
    {
        const bool isNext = peek() == token;
        if (isNext)
            next_.reset();
        return isNext;
    }
    void expect(CalcToken token)
    {
        if (!accept(token))
            fail();
    }
    xqString expectName()
    {
        expect(CalcToken::identifier);
        return xqString(lexer_.text());
    }

    // The line is that of the token read last, which may already be the one behind the construct.
    CalcSyntax* make(Kind kind, std::vector<CalcSyntax*> parts = {})
    {
        return &script_.pieces.emplace_back(
            CalcSyntax{.kind = kind, .line = lexer_.line(), .parts = std::move(parts)});
    }
    CalcSyntax* makeConstant(CalcValue value)
    {
        CalcSyntax* constant = make(Kind::constant);
        constant->value = std::move(value);
        return constant;
    }

    std::uint32_t countLocals() const { return static_cast<std::uint32_t>(body_->locals.size()); }
    // Gives the number of the scope's first variable.
    std::uint32_t openScope()
    {
        scopes_.emplace_back();
        return countLocals();
    }
    // The piece gets the locals from firstLocal up to but not including endLocal. They stay in
    // body_->locals, so no number is used twice in a body: with one variable in an outer block and
    // one in an inner block after it, the outer range is 0 to 2 and the inner 1 to 2.
    void closeScope(CalcSyntax* piece, std::uint32_t firstLocal)
    {
        scopes_.pop_back();
        piece->firstLocal = firstLocal;
        piece->endLocal = countLocals();
    }

    CalcSyntax* readList();
    CalcSyntax* readBlock();
    CalcSyntax* readExpression();
    CalcSyntax* readDo();
    CalcSyntax* readDeclaration();
    CalcSyntax* readFunction();
    void readParameter();
    CalcSyntax* readForeach();
    CalcSyntax* readFor();
    CalcSyntax* readWhile();
    CalcSyntax* readIf();
    CalcSyntax* readJump(Kind kind);
    CalcSyntax* readAssignmentOrValue();
    CalcSyntax* readValue(int strength = 0, CalcSyntax* first = nullptr);
    CalcSyntax* readUnary();
    CalcSyntax* readPrimary();
    CalcSyntax* readAccessor(const xqString& name);
    CalcSyntax* readStep();
    std::vector<CalcSyntax*> readArguments();
    CalcSyntax* makeCall(const xqString& name, std::vector<CalcSyntax*> arguments);
    CalcSyntax* readDeclaredName();
    CalcSyntax* findName(const xqString& name);
    CalcVariable* findVariable(const xqString& name) const;
    CalcFunctionSymbol* findFunction(const xqString& name) const;

    LexerImpl lexer_;
    ParserImpl& engine_;
    const CalcDeclarations& known_;
    CalcScriptOptions options_;
    // A token looked at but not taken yet.
    std::optional<CalcToken> next_;

    CalcScript script_;
    // The body of the script, or that of the function being read.
    CalcBody* body_ = nullptr;
    std::vector<Scope> scopes_; // none at the top level of the script
    int depth_ = 0;
    // Set by a loop and not cleared again.
    bool hadLoop_ = false;
};

template <class Record>
Record* findIn(
    const std::unordered_map<xqString, std::unique_ptr<Record>>& records, const xqString& name)
{
    const auto found = records.find(name);
    return found == records.end() ? nullptr : found->second.get();
}

// Declarations of this script are asked first, then those known before it. Either way the record
// itself is returned, so scripts share the variable and its value.
CalcVariable* Grammar::findVariable(const xqString& name) const
{
    CalcVariable* declared = findIn(script_.declared.variables, name);
    return declared ? declared : findIn(known_.variables, name);
}

CalcFunctionSymbol* Grammar::findFunction(const xqString& name) const
{
    CalcFunctionSymbol* declared = findIn(script_.declared.functions, name);
    return declared ? declared : findIn(known_.functions, name);
}

CalcSyntax* Grammar::readList()
{
    if (++depth_ > maxDepth)
        fail();
    CalcSyntax* list = make(Kind::list);
    do {
        // This puts the lexer on the expression's first token, whose line then replaces the later
        // one that make may have set.
        peek();
        const std::int32_t line = lexer_.line();
        list->parts.push_back(readExpression());
        list->parts.back()->line = line;
    } while (startsExpression(peek()));
    // The line on which the list ended, that of the token after it.
    list->number = static_cast<std::uint32_t>(lexer_.line());
    --depth_;
    return list;
}

// A list with variables of its own.
CalcSyntax* Grammar::readBlock()
{
    const std::uint32_t firstLocal = openScope();
    CalcSyntax* list = readList();
    closeScope(list, firstLocal);
    return list;
}

CalcSyntax* Grammar::readExpression()
{
    switch (peek()) {
    case CalcToken::var:
        return readDeclaration();
    case CalcToken::func:
        return readFunction();
    case CalcToken::do_:
        return readDo();
    case CalcToken::foreach:
        return readForeach();
    case CalcToken::for_:
        return readFor();
    case CalcToken::while_:
        return readWhile();
    case CalcToken::if_:
        return readIf();
    case CalcToken::break_:
        return readJump(Kind::break_);
    case CalcToken::continue_:
        return readJump(Kind::continue_);
    default:
        return readAssignmentOrValue();
    }
}

CalcSyntax* Grammar::readDo()
{
    accept(CalcToken::do_);
    CalcSyntax* block = readBlock();
    expect(CalcToken::end);
    return block;
}

CalcSyntax* Grammar::readDeclaration()
{
    accept(CalcToken::var);
    // The name counts from here on, so the value already sees the new variable and not an outer
    // one of that name.
    CalcSyntax* variable = readDeclaredName();
    CalcSyntax* value = accept(CalcToken::assign)
        ? readValue()
        : makeConstant(CalcValue::makeText(xqString::getEmpty()));
    return make(Kind::declare, {variable, value});
}

// A variable of the current scope.
CalcSyntax* Grammar::readDeclaredName()
{
    const xqString name = expectName();
    if (std::ranges::count(body_->parameters, name))
        fail(FormCalcError::nameInUse);
    // Inside a scope the variable is a numbered local. Its name may be used again in an inner
    // scope, where it hides the outer one, but not twice in the same scope.
    if (!scopes_.empty()) {
        if (!scopes_.back().emplace(name, countLocals()).second)
            fail(FormCalcError::nameInUse);
        CalcSyntax* local = make(Kind::local);
        local->number = countLocals();
        body_->locals.push_back(name);
        return local;
    }
    CalcSyntax* piece = make(Kind::variable);
    piece->variable = findVariable(name);
    // At the top level a name that is found may be declared again when the options allow it or
    // when its value is an object; the old record is then kept.
    if (!piece->variable) {
        auto variable = std::make_unique<CalcVariable>(
            CalcVariable{name, CalcValue::makeVariable(engine_.numberOfName(name))});
        piece->variable = variable.get();
        script_.declared.variables.emplace(name, std::move(variable));
    } else if (!options_.allowsRedeclaring && !piece->variable->value.isObject()) {
        fail(FormCalcError::nameInUse);
    }
    return piece;
}

CalcSyntax* Grammar::readFunction()
{
    accept(CalcToken::func);
    // Functions can't be nested. This test comes before the one for blocks, as a function's body
    // is a block itself and would get that error.
    if (body_->function)
        fail();
    if (!scopes_.empty())
        fail(FormCalcError::functionInBlock);
    const xqString name = expectName();
    if (FindFormCalcBuiltin(engine_, name))
        fail(FormCalcError::isBuiltIn);
    CalcFunctionSymbol* function = findFunction(name);
    if (!function) {
        auto symbol = std::make_unique<CalcFunctionSymbol>(CalcFunctionSymbol{name});
        function = symbol.get();
        // Entered before the body is read, so the function can call itself.
        script_.declared.functions.emplace(name, std::move(symbol));
    } else if (!options_.allowsRedeclaring) {
        fail(FormCalcError::functionExists);
    }

    // The function gets a body of its own for parameters and locals, and the script's comes back
    // at the end. No scope is open here, so locals of the script can't be reached from the
    // function.
    CalcBody* script = std::exchange(body_, &script_.bodies.emplace_back());
    body_->function = function;
    expect(CalcToken::open);
    if (!endsArgument(peek()))
        readParameter();
    while (accept(CalcToken::comma))
        readParameter();
    expect(CalcToken::close);
    expect(CalcToken::do_);
    body_->syntax = readBlock();
    expect(CalcToken::endfunc);
    body_ = script;
    // As an expression the declaration is worth 0.
    return makeConstant(CalcValue::makeNumber(0));
}

void Grammar::readParameter()
{
    const xqString name = expectName();
    const CalcVariable* variable = findVariable(name);
    // A parameter may share its name with a variable that holds an object, but not with another
    // one. Two parameters may have the same name; findName then takes the later.
    if (variable && !variable->value.isObject())
        fail(FormCalcError::nameInUse);
    body_->parameters.push_back(name);
}

CalcSyntax* Grammar::readForeach()
{
    accept(CalcToken::foreach);
    hadLoop_ = true;
    CalcSyntax* loop = make(Kind::foreach);
    const std::uint32_t firstLocal = openScope();
    // The variable comes first, then the body, then the values. The values stand before the body
    // in the text, so a null holds its place until then.
    loop->parts = {readDeclaredName(), nullptr};
    expect(CalcToken::in);
    expect(CalcToken::open);
    if (endsArgument(peek()))
        fail(FormCalcError::loopWithoutValues);
    std::ranges::copy(readArguments(), std::back_inserter(loop->parts));
    expect(CalcToken::do_);
    // A plain list, as the body shares the scope that holds the loop's variable.
    loop->parts[1] = readList();
    expect(CalcToken::endfor);
    closeScope(loop, firstLocal);
    return loop;
}

CalcSyntax* Grammar::readFor()
{
    accept(CalcToken::for_);
    hadLoop_ = true;
    CalcSyntax* loop = make(Kind::for_);
    const std::uint32_t firstLocal = openScope();
    // The parts are variable, start, end, step and body, and the step is 1 when left out. The
    // variable is local even at the top level of the script, as the loop has opened a scope.
    loop->parts.push_back(readDeclaredName());
    expect(CalcToken::assign);
    loop->parts.push_back(readValue());
    loop->countsDown = accept(CalcToken::downto);
    if (!loop->countsDown)
        expect(CalcToken::upto);
    loop->parts.push_back(readValue());
    loop->parts.push_back(
        accept(CalcToken::step) ? readValue() : makeConstant(CalcValue::makeNumber(1)));
    expect(CalcToken::do_);
    loop->parts.push_back(readList());
    expect(CalcToken::endfor);
    closeScope(loop, firstLocal);
    return loop;
}

CalcSyntax* Grammar::readWhile()
{
    accept(CalcToken::while_);
    hadLoop_ = true;
    CalcSyntax* loop = make(Kind::while_);
    expect(CalcToken::open);
    loop->parts.push_back(readValue());
    expect(CalcToken::close);
    expect(CalcToken::do_);
    loop->parts.push_back(readBlock());
    expect(CalcToken::endwhile);
    return loop;
}

// One value in brackets is a condition; none or several are the arguments of the function IF.
CalcSyntax* Grammar::readIf()
{
    accept(CalcToken::if_);
    expect(CalcToken::open);
    std::vector<CalcSyntax*> arguments;
    if (!endsArgument(peek()))
        arguments.push_back(readValue());
    const bool isCondition = !arguments.empty() && peek() == CalcToken::close;
    while (accept(CalcToken::comma))
        arguments.push_back(readValue());
    expect(CalcToken::close);
    // Goes on as a value, so operators may follow, as in if(a, b, c) + 1.
    if (!isCondition)
        return readValue(0, makeCall("IF"_xq, std::move(arguments)));
    expect(CalcToken::then);

    // Conditions and blocks alternate, and a single block at the end is that of else: if, elseif
    // and else together make five parts.
    CalcSyntax* choice = make(Kind::if_, std::move(arguments));
    choice->parts.push_back(readBlock());
    while (accept(CalcToken::elseif)) {
        expect(CalcToken::open);
        choice->parts.push_back(readValue());
        expect(CalcToken::close);
        expect(CalcToken::then);
        choice->parts.push_back(readBlock());
    }
    if (accept(CalcToken::else_))
        choice->parts.push_back(readBlock());
    expect(CalcToken::endif);
    return choice;
}

// Outside of loops these are accepted once the script had one.
CalcSyntax* Grammar::readJump(Kind kind)
{
    accept(kind == Kind::break_ ? CalcToken::break_ : CalcToken::continue_);
    if (!hadLoop_)
        fail(FormCalcError::notInLoop);
    return make(kind);
}

CalcSyntax* Grammar::readAssignmentOrValue()
{
    // One token ahead isn't enough to tell a call, an assignment and a plain value apart. So the
    // name is taken first, and what was read is handed to readValue as its first operand.
    if (!accept(CalcToken::identifier))
        return readValue();
    const xqString name(lexer_.text());
    if (accept(CalcToken::open))
        return readValue(0, makeCall(name, readArguments()));
    CalcSyntax* accessor = readAccessor(name);
    return accept(CalcToken::assign) ? make(Kind::assign, {accessor, readValue()})
                                     : readValue(0, accessor);
}

// Operators of at least that strength. Equally strong ones make one piece.
CalcSyntax* Grammar::readValue(int strength, CalcSyntax* first)
{
    // In 1 - 2 - 3 * 4 each minus reads its right side with strength 5, which stops before the
    // next minus but takes 3 * 4 whole. Both have strength 4, so one chain holds the parts 1, 2
    // and 3 * 4 with two operators. Long sums thus don't nest.
    CalcSyntax* value = first ? first : readUnary();
    // Starts at a strength that no operator has, so a chain in brackets is wrapped and not
    // extended: (1 - 2) - 3 keeps its inner piece.
    int valueStrength = -1;
    while (const auto next = binaryOperatorOf(peek())) {
        if (next->strength < strength)
            break;
        accept(peek());
        CalcSyntax* right = readValue(next->strength + 1);
        if (valueStrength != next->strength)
            value = make(Kind::chain, {value});
        valueStrength = next->strength;
        value->operators.push_back(next->op);
        value->parts.push_back(right);
    }
    return value;
}

CalcSyntax* Grammar::readUnary()
{
    // Kept in the order read, the outermost first. They bind tighter than the binary operators, so
    // -a + b negates just a.
    std::vector<CalcOp> operators;
    for (;;) {
        if (accept(CalcToken::minus))
            operators.push_back(CalcOp::neg);
        else if (accept(CalcToken::plus))
            operators.push_back(CalcOp::plus);
        else if (accept(CalcToken::not_))
            operators.push_back(CalcOp::not_);
        else
            break;
    }
    // Brackets, arguments and indexes all come through here, so counting here limits how deep they
    // nest. The prefix operators above are read in a loop and cost no depth.
    if (++depth_ > maxDepth)
        fail();
    CalcSyntax* value = readPrimary();
    --depth_;
    if (!operators.empty()) {
        value = make(Kind::unary, {value});
        value->operators = std::move(operators);
    }
    return value;
}

CalcSyntax* Grammar::readPrimary()
{
    if (accept(CalcToken::null))
        return makeConstant({});
    if (accept(CalcToken::integer) || accept(CalcToken::real))
        return makeConstant(CalcValue::makeNumber(lexer_.number()));
    if (accept(CalcToken::string)) {
        const auto text = DecodeStringLiteral(lexer_.text(), options_.separateSurrogates);
        return text ? makeConstant(CalcValue::makeText(*text))
                    : (fail(FormCalcError::invalidText), nullptr);
    }
    if (accept(CalcToken::open)) {
        CalcSyntax* value = readValue();
        expect(CalcToken::close);
        return value;
    }
    // Inside an expression if is the function; the form with then can't be an operand.
    if (accept(CalcToken::if_)) {
        expect(CalcToken::open);
        return makeCall("IF"_xq, readArguments());
    }
    // What fits nothing above ends here with a syntax error unless it is a name.
    const xqString name = expectName();
    return accept(CalcToken::open) ? makeCall(name, readArguments()) : readAccessor(name);
}

// Up to the closing bracket. In front of the first comma there may be nothing.
std::vector<CalcSyntax*> Grammar::readArguments()
{
    std::vector<CalcSyntax*> arguments;
    // So (,a) gives the single argument a, while (a,) fails for lack of a value.
    if (!endsArgument(peek()))
        arguments.push_back(readValue());
    while (accept(CalcToken::comma))
        arguments.push_back(readValue());
    expect(CalcToken::close);
    return arguments;
}

CalcSyntax* Grammar::makeCall(const xqString& name, std::vector<CalcSyntax*> arguments)
{
    const CalcBuiltin* builtin = FindFormCalcBuiltin(engine_, name);
    CalcFunctionSymbol* function = builtin ? nullptr : findFunction(name);
    if (!builtin && !function) {
        // Accepted unknown calls become null, and their arguments, though already read, drop out
        // of the tree.
        if (!options_.acceptsUnknownFunctions)
            fail(FormCalcError::noSuchFunction, name);
        return makeConstant({});
    }
    CalcSyntax* call = make(builtin ? Kind::builtin : Kind::function, std::move(arguments));
    if (builtin)
        call->calledBuiltin = builtin;
    else
        call->calledFunction = function;
    return call;
}

CalcSyntax* Grammar::readAccessor(const xqString& name)
{
    CalcSyntax* base = findName(name);
    std::vector<CalcSyntax*> parts{base};
    while (CalcSyntax* step = readStep()) {
        // parts also holds the base, so 500 steps pass and the next one fails.
        if (parts.size() > maxSteps)
            fail();
        parts.push_back(step);
    }
    return parts.size() == 1 ? base : make(Kind::path, std::move(parts));
}

CalcSyntax* Grammar::readStep()
{
    CalcSyntax* step = nullptr;
    switch (peek()) {
    case CalcToken::dotStar:
        accept(CalcToken::dotStar);
        step = make(Kind::member);
        step->value = CalcValue::makeText(".*"_xq);
        return step;
    case CalcToken::openIndex:
        accept(CalcToken::openIndex);
        if (accept(CalcToken::times)) {
            step = make(Kind::member);
            step->value = CalcValue::makeText("[*]"_xq);
        } else {
            step = make(Kind::index, {readValue()});
        }
        expect(CalcToken::closeIndex);
        return step;
    case CalcToken::dot:
    case CalcToken::dotDot:
    case CalcToken::dotHash: {
        accept(peek());
        // The separator's text has to be copied before expectName moves the lexer on. So a..b
        // gives the step "..b".
        xqString text(lexer_.text());
        text.append(expectName());
        const bool isCall = accept(CalcToken::open);
        step = make(isCall ? Kind::method : Kind::member);
        step->value = CalcValue::makeText(text);
        if (isCall)
            step->parts = readArguments();
        return step;
    }
    default:
        // Nothing was taken, so the token is left to the caller and the accessor ends.
        return nullptr;
    }
}

// Parameters, then variables from the inside out. Other names belong to the host.
CalcSyntax* Grammar::findName(const xqString& name)
{
    const auto& parameters = body_->parameters;
    const auto parameter = std::find(parameters.rbegin(), parameters.rend(), name);
    if (parameter != parameters.rend()) {
        CalcSyntax* piece = make(Kind::parameter);
        // With three parameters and a match on the last, the distance to rend is 3 and the number
        // 2.
        piece->number = static_cast<std::uint32_t>(parameters.rend() - parameter) - 1;
        return piece;
    }
    for (auto scope = scopes_.rbegin(); scope != scopes_.rend(); ++scope) {
        if (const auto found = scope->find(name); found != scope->end()) {
            CalcSyntax* piece = make(Kind::local);
            piece->number = found->second;
            return piece;
        }
    }
    if (CalcVariable* variable = findVariable(name)) {
        CalcSyntax* piece = make(Kind::variable);
        piece->variable = variable;
        return piece;
    }
    return makeConstant(CalcValue::makeAccessor(name));
}

}

CalcScript ReadFormCalcScript(std::string_view text, ParserImpl& engine,
    const CalcDeclarations& known, const CalcScriptOptions& options)
{
    // The script points to the records in known that it uses, so these must live as long as it
    // does.
    return Grammar(text, engine, known, options).readScript();
}
