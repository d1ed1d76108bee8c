/*
 * Compiles and runs the scripts of an engine, and finds the values behind accessors and objects
 * for them. compile leaves code for one run, run hands it to the machine and drops it afterwards,
 * and result_ takes the value or the error. Accessors go to the script host, and without one they
 * have no values. isBusy_ keeps a second script out of the same engine, so evaluate makes another
 * engine with the same hosts, and nestedRuns counts the runs of all engines together.
 */
#include "forms/engine/formcalc/parser_impl.h"

#include "forms/engine/base/messages.h"
#include "forms/engine/formcalc/formcalc_error_ids.h"
#include "forms/engine/formcalc/grammar.h"
#include "forms/engine/formcalc/number_conversions.h"

#include <utility>

namespace {

// Scripts that run because another one evaluates a text, or because a host runs a script for it.
// Each takes a good deal of the stack.
constexpr int maxNestedRuns = 200;
// A member wouldn't do, as evaluate makes a new engine each time and the count would start at 0
// again.
int nestedRuns = 0;

// How many references may lead from one to the next.
constexpr int maxReferences = 100;

// Working on longer texts takes so much time that the host is asked each time whether to go on.
constexpr std::size_t maxQuickText = 1 << 16;

// Sets a value for as long as it lives.
template <class Value> class Scoped {
public:
    Scoped(Value& variable, Value value)
        : variable_(variable)
        , before_(std::exchange(variable, value))
    {
    }
    // Also when an exception ends the block, so that an engine doesn't stay busy after an error.
    ~Scoped() { variable_ = before_; }
    Scoped(const Scoped&) = delete;

private:
    Value& variable_;
    Value before_;
};

}

std::uint32_t ParserImpl::numberOfName(const xqString& name)
{
    // Numbers start at 1, because 0 means that a value belongs to no variable. The name with
    // number n is names_[n - 1], so both containers must grow together.
    const auto [entry, isNew]
        = nameNumbers_.try_emplace(name, static_cast<std::uint32_t>(names_.size() + 1));
    if (isNew)
        names_.push_back(name);
    return entry->second;
}

const xqString& ParserImpl::nameOf(const CalcValue& variable) const
{
    return variable.variable() ? names_[variable.variable() - 1] : xqString::getEmpty();
}

// Ends the script by an exception of its own kind, which resolveAccessor doesn't turn into an
// error value. compile and setResult catch it and leave an empty result.
void ParserImpl::checkCancelled()
{
    if (scriptHost && scriptHost->isCancelled())
        throw CalcCancelled();
}

std::vector<CalcValue> ParserImpl::resolveValues(const CalcValue& value)
{
    if (!scriptHost)
        return {};
    CalcAccessor& accessor = value.accessor();
    // A method may change something, so it isn't called again when the same accessor is resolved
    // twice.
    if (accessor.callValues)
        return *accessor.callValues;
    std::vector<CalcValue> values = scriptHost->resolveValues(accessor.name, accessor.objects);
    // Before the values are kept, so that those of a cancelled call are not.
    checkCancelled();
    // Names without a call are looked up each time, as what they stand for may have changed since.
    if (accessor.name.containsChar('('))
        accessor.callValues = values;
    return values;
}

std::vector<CalcValue> ParserImpl::expandValues(const CalcValue& argument)
{
    const std::vector<CalcValue> values
        = argument.isAccessor() ? resolveValues(argument) : std::vector{argument};
    std::vector<CalcValue> expanded;
    for (const CalcValue& value : values) {
        // A list is replaced by its items, and an empty one adds nothing. Other objects stay as
        // they are, and so do lists within the list.
        auto items = value.object() && scriptHost ? scriptHost->valuesOfList(value.object())
                                                  : std::nullopt;
        if (items)
            std::ranges::move(*items, std::back_inserter(expanded));
        else
            expanded.push_back(value);
    }
    return expanded;
}

CalcValue ParserImpl::resolveAccessor(const CalcValue& value)
{
    CalcValue resolved = value;
    try {
        for (int i = 0; resolved.isAccessor(); ++i) {
            std::vector<CalcValue> values = resolveValues(resolved);
            // References in a circle end here: 100 steps are allowed, and the next one is an
            // error.
            if (i == maxReferences)
                throw xqCalcException();
            resolved = values.empty() ? CalcValue() : std::move(values.front());
        }
    } catch (xqCalcException& exception) {
        // Callers get the error as a value and must check for it. A cancelled script isn't caught
        // here.
        return std::move(exception.value);
    }
    return resolved;
}

xqObjRef ParserImpl::resolveRefs(const CalcValue& value)
{
    if (!scriptHost)
        return nullptr;
    xqObjRef object = scriptHost->resolveRefs(value.accessor().name, value.accessor().objects);
    checkCancelled();
    return object;
}

CalcValue ParserImpl::objectValue(const CalcValue& value)
{
    if (!value.isObject())
        return value;
    // The object is the only entry of the list, so "#0" means the object itself.
    if (value.object())
        return resolveAccessor(CalcValue::makeAccessor("#0"_xq, {value.object()}));
    // A reference to nothing is an error when a variable holds it, and otherwise just no value.
    const xqString& name = nameOf(value);
    return name.isEmpty() ? CalcValue()
                          : CalcValue::makeError(xqMessage(FormCalcError::notAnObject, name));
}

void ParserImpl::setObjectValue(const CalcValue& reference, const CalcValue& value)
{
    if (!scriptHost)
        return;
    scriptHost->setObjectValue(reference.object(), value);
    checkCancelled();
}

void ParserImpl::assignAccessor(const CalcValue& value, const CalcValue& assigned)
{
    if (!scriptHost)
        return;
    CalcAccessor& accessor = value.accessor();
    scriptHost->assignAccessor(accessor.name, accessor.objects, assigned);
    checkCancelled();
    // Reading the accessor afterwards gives the assigned value and doesn't call the methods again.
    if (accessor.name.containsChar('(')) // the methods ran just now
        accessor.callValues = {assigned};
}

CalcValue ParserImpl::resolveSingle(const CalcValue& value)
{
    CalcValue single = value;
    // An accessor may lead to an object, and its value to the next one, so both kinds are followed
    // in turn.
    for (int i = 0; single.isAccessor() || single.isObject(); ++i) {
        if (i == maxReferences)
            throw xqCalcException();
        // Read before the next line replaces the accessor.
        const bool isWildcard = single.isAccessor() && single.accessor().name.containsChar('*');
        single = single.isAccessor() ? resolveAccessor(single) : objectValue(single);
        // An error that was found is thrown below with its own message, in place of this general
        // one.
        if (isWildcard && !single.isError())
            throw xqCalcException();
    }
    if (single.isError() || single.isThrown())
        throw xqCalcException(std::move(single));
    if (single.isText() && !single.holdsNumber() && single.text().length() > maxQuickText)
        checkCancelled();
    return single;
}

double ParserImpl::convertToNumber(const CalcValue& value)
{
    const CalcValue single = resolveSingle(value);
    // Null, missing values and texts that aren't numbers count as 0. Errors don't get this far, as
    // resolveSingle throws them.
    return single.holdsNumber() ? single.number()
        : single.isText()       ? ParseNumber(single.text(), false)
                                : 0;
}

xqString ParserImpl::toText(const CalcValue& value)
{
    const CalcValue single = resolveSingle(value);
    // Asks for the kind and not for holdsNumber, so that a text that also holds a number is given
    // back as it was written.
    if (single.kind() == CalcKind::number)
        return FormatNumber(single.number());
    return single.isText() ? single.text() : xqString::getEmpty();
}

CalcKind ParserImpl::kindOf(const CalcValue& value)
{
    CalcValue resolved = value;
    // Unlike resolveSingle, this doesn't throw at the limit: the kind of whatever has been reached
    // is returned.
    for (int i = 0; i < maxReferences && (resolved.isAccessor() || resolved.isObject()); ++i)
        resolved = resolved.isAccessor() ? resolveAccessor(resolved) : objectValue(resolved);
    return resolved.isMissing() ? CalcKind::null : resolved.kind();
}

CalcValue ParserImpl::evaluate(const xqString& text)
{
    // It starts without declarations, so the text doesn't see the variables of the script that
    // evaluates it.
    ParserImpl nested;
    nested.messageBoxHost = messageBoxHost;
    nested.scriptHost = scriptHost;
    nested.protocolHost = protocolHost;
    nested.script_ = text;
    if (nested.compile(false, true, false))
        nested.run(false, true);
    // The nested engine has caught its own cancellation and just has an empty result. Asking again
    // ends this script as well.
    checkCancelled();
    return nested.result_;
}

bool ParserImpl::refuseWhenBusy()
{
    if (isBusy_)
        result_ = CalcValue::makeError(FormCalcError::alreadyRunning);
    return isBusy_;
}

bool ParserImpl::compile(bool keepDeclarations, bool keepCode, bool checkOnly)
{
    if (refuseWhenBusy())
        return false;
    const Scoped busy(isBusy_, true);
    // Dropped first, so that no older code can run after a failure.
    code_.reset();
    result_ = {};
    try {
        compileScript(keepDeclarations, keepCode, checkOnly);
        return true;
    } catch (xqCalcException& exception) {
        result_ = std::move(exception.value);
    } catch (const CalcCancelled&) {
    }
    // After an error result_ holds it; after a cancellation result_ is empty.
    return false;
}

// Nothing that earlier scripts left is touched before the whole script is known to be right.
void ParserImpl::compileScript(bool keepDeclarations, bool keepCode, bool checkOnly)
{
    static const CalcDeclarations none;
    // Names from earlier scripts are known only if the last one was told to keep its declarations.
    CalcScript script
        = ReadFormCalcScript(script_, *this, keepsDeclarations_ ? declarations_ : none,
            {.acceptsUnknownFunctions = checkOnly,
                .allowsRedeclaring = allowsRedeclaring_,
                .separateSurrogates = usesWholeCharacters()});
    if (checkOnly || !keepCode)
        return;

    const auto debugId
        = debugInfo_ ? std::optional(static_cast<std::uint16_t>(scriptId_)) : std::nullopt;
    // Writing code may fail, too, so all of it is finished before the members below change.
    std::vector<std::unique_ptr<CalcCode>> codes;
    for (const CalcBody& body : script.bodies)
        codes.push_back(WriteFormCalcCode(body, *this, debugId));

    // The old flag decides whether earlier declarations stay, and the new one is kept for the
    // script that follows.
    if (!std::exchange(keepsDeclarations_, keepDeclarations))
        declarations_ = {};
    declarations_.variables.merge(script.declared.variables);
    declarations_.functions.merge(script.declared.functions);
    // The first body is the script itself, and each other one belongs to a function. Bodies and
    // codes have the same order, so the index connects them.
    code_ = std::move(codes.front());
    for (std::size_t i = 1; i < codes.size(); ++i)
        script.bodies[i].function->code = std::move(codes[i]);
}

bool ParserImpl::run(bool keepDeclarations, bool alreadyCompiled)
{
    if (refuseWhenBusy() || (!alreadyCompiled && !compile(keepDeclarations, true, false)) || !code_)
        return false;
    // Code serves for one run only. It is dropped on every way out from here, even when the run is
    // refused for being nested too deeply.
    struct Disposal {
        ~Disposal() { code.reset(); }
        std::unique_ptr<CalcCode>& code;
    } disposal{code_};
    // Needed when the code was compiled earlier, perhaps with another choice.
    keepsDeclarations_ = keepDeclarations;
    if (nestedRuns >= maxNestedRuns) {
        result_ = CalcValue::makeError(FormCalcError::notCalculable);
        // This counts as a run whose result is the error.
        return true;
    }
    const Scoped busy(isBusy_, true);
    const Scoped nested(nestedRuns, nestedRuns + 1);
    // Still within the scope of busy, because finding the value of the result may call the host,
    // which could try to start a script here.
    setResult(machine_.run(*code_));
    return true;
}

void ParserImpl::setResult(const CalcValue& value)
{
    try {
        // The result is kept as a plain value, so that reading it later doesn't ask the host
        // again.
        result_ = objectValue(resolveAccessor(value)).stored();
    } catch (const CalcCancelled&) {
        result_ = {};
    }
}

bool ParserImpl::setBreakpoint(std::uint32_t scriptId, std::uint32_t line, bool isOn)
{
    bool isFound = false;
    const auto setIn = [&](CalcCode& code) {
        for (Instruction& i : code.instructions) {
            // The id is cut to 16 bits, as compileScript does when it writes the code. The search
            // doesn't stop at the first match, since a line may occur more than once.
            if (i.op == CalcOp::line && i.scriptId == static_cast<std::uint16_t>(scriptId)
                && static_cast<std::uint32_t>(i.number) == line) {
                i.when = isOn;
                isFound = true;
            }
        }
    };
    // The script's own code exists only from compiling to the end of its run; functions that were
    // kept have theirs for longer.
    if (code_)
        setIn(*code_);
    for (const auto& [name, function] : declarations_.functions)
        setIn(*function->code);
    return isFound;
}

std::vector<FormCalcEngine::Variable> ParserImpl::listVariables() const
{
    std::vector<FormCalcEngine::Variable> variables = machine_.listVariables();
    // Declared variables are listed only while the engine is at work.
    if (isBusy_)
        for (const auto& [name, variable] : declarations_.variables)
            variables.push_back({name, variable->value});
    return variables;
}
