/*
 * Runs FormCalc scripts against the form's object model and translates values, references and
 * errors between the two. The handler makes one XFAFormCalcParser when first needed; the parser
 * owns the engine and is also its host, so that during run the engine calls back into it to read,
 * assign and ask for a cancel. A script that another one starts goes through the same parser on a
 * cloned engine, and shares places_ and fatalError_ with the enclosing ones. Errors of the form
 * reach the engine as xqCalcException, and run turns the error that the engine ends with into an
 * exception for the caller.
 */
#include "forms/document/xfa_scripts/formcalc/formcalc_handler.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/formcalc/engine.h"
#include "forms/engine/formcalc/formcalc_error_ids.h"
#include "forms/engine/locale/fallback_list.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/xfa/data/nodes/data_node.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/som/resolver.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/form/nodes/instance_manager.h"

namespace {

using Kind = XFAScriptValue::Kind;
using Objects = std::span<const xqObjRef>;

// A boolean becomes 1 or 0, so that Concat(a[0].isNull, a[1].isNull) gives "11" when both are
// null. An error is thrown instead of returned, so calls belong inside reportingErrors. Kinds not
// named here, null among them, give the default CalcValue.
CalcValue toCalcValue(const XFAScriptValue& value)
{
    switch (value.getKind()) {
    case Kind::boolean:
        return CalcValue::makeNumber(value.getBoolean());
    case Kind::integer:
    case Kind::number:
        return CalcValue::makeNumber(value.getNumber());
    case Kind::string:
        return CalcValue::makeText(value.getString());
    case Kind::object:
        return CalcValue::makeObject(value.getObject());
    case Kind::error:
        throw value.getError();
    default:
        return {};
    }
}

// What is neither missing, text, number nor object ends as the empty value. That is how the
// emptyScript error, which run lets pass, becomes an empty result.
XFAScriptValue toScriptValue(const CalcValue& value)
{
    if (value.isMissing())
        return nullptr;
    if (value.isText())
        return value.text();
    if (value.kind() == CalcKind::number)
        return value.number();
    return value.isObject() ? XFAScriptValue(value.object()) : XFAScriptValue();
}

// To a property that can't be null, null is the empty text.
void assign(XFAObjectImpl& object, const xqString& property, const CalcValue& value)
{
    // Has to come before the first attempt to set the property, while the object still holds its
    // old value.
    KeepFormerXFAState(object, property.view());
    if (value.isMissing()) {
        try {
            object.setScriptProperty(property, nullptr);
            return;
        } catch (const xqExFull& error) {
            // Only a refusal of null itself leads on to the second attempt, with the empty text.
            // Any other failure goes to the caller, or the second attempt could hide it.
            if (error.getFirstMessageId() != XFAError::wrongArgumentType)
                throw;
        }
    }
    object.setScriptProperty(
        property, value.isMissing() ? xqString::getEmpty() : value.stored().text());
}

using Resolve = std::function<std::vector<SOMResult>(const xqString&)>;

constexpr std::string_view allOccurrences = "[*]";

// Whether it asks for all of some data. They say of nothing that it may come, so that any part of
// the path may be missing.
bool asksForAllData(const Resolve& resolve, std::string_view reference)
{
    if (reference.find(allOccurrences) == reference.npos)
        return false;
    std::vector<SOMResult> found;
    // Resolves ever longer beginnings of the path and keeps what the longest successful one found.
    // For "$record.item[*].price" it tries "$record", then "$record.item[*]"; if there is no item,
    // found still holds the record, and its being a data node makes the answer true. The whole
    // reference is not tried again, since resolve asks only after that gave nothing.
    for (auto end = FindNextSOMStep(reference, 0); end;
         end = FindNextSOMStep(reference, *end + 1)) {
        std::vector<SOMResult> next = resolve(xqString(reference.substr(0, *end)));
        if (next.empty())
            break;
        found = std::move(next);
    }
    return !found.empty() && XFADataNodeImpl::of(castObject<XFATreeImpl>(found.front().node.get()));
}

// Whether the reference asks for all rows of a table that has none now, or for what stands in such
// rows but in none of these. It must fit their template, or a misspelt name would go unnoticed as
// long as there is none.
bool asksForRowsToCome(const Resolve& resolve, std::string_view reference)
{
    // For "Row[*].a" the step "Row[*]" sets the flag and is cut to "Row", so that "_Row" is looked
    // up; if that manager counts 0 rows, "$.a" must resolve from its template. The flag stays set
    // for the later steps: with "Row[*].Item.x" there may be rows of which none has an Item, and
    // "Row[*]._Item" finds their managers.
    bool asksForAll = false;
    for (std::size_t start = 0; start < reference.size();) {
        const std::size_t end = FindNextSOMStep(reference, start).value_or(reference.size());
        std::string_view step = reference.substr(start, end - start);
        if (step.ends_with(allOccurrences)) {
            asksForAll = true;
            step.remove_suffix(allOccurrences.size());
        }
        if (asksForAll && !step.empty()) {
            // A step that begins with # or * has no name to put after the underscore, so all
            // instance managers at that place are tried.
            const xqString manager
                = xqString(reference.substr(0, start))
                      .append(step.find_first_of("#*") == 0 ? "#instanceManager[*]"
                                                            : "_" + std::string(step));
            for (const SOMResult& found : resolve(manager)) {
                auto* rows = castObject<XFAFormInstanceManagerImpl>(found.node.get());
                // When the reference ends with this step, nothing below the rows is asked for and
                // an empty table is enough.
                if (rows && rows->getCount() == 0
                    && (end == reference.size()
                        || !SOMResolver()
                                .resolveExpression(*rows->getTemplate(),
                                    xqString("$").append(reference.substr(end)))
                                .empty()))
                    return true;
            }
        }
        start = end + 1;
    }
    return asksForAllData(resolve, reference);
}

// A row refusal keeps its own message id, so that callers can tell it from scriptError. The rest
// become a scriptException that carries the line and kind.
[[noreturn]] void throwScriptError(const CalcValue& error)
{
    if (IsXFARowRefusal(error.messageId()))
        throw xqExFull(error.messageId(), error.text());
    const std::uint16_t code = error.code();
    XFAScriptHandler::scriptException exception;
    exception.appendMessages(MakeXFAError(XFAError::scriptError, {error.text()}), true);
    // A negative line would turn into a huge number in the unsigned field, so it is raised to 0.
    exception.line = static_cast<std::uint64_t>(std::max(0, error.line()));
    exception.kind = code == FormCalcError::isBuiltIn ? 100
        : code == FormCalcError::noSuchFunction       ? 101
        : code == FormCalcError::notInLoop            ? 10
                                                      : 8;
    throw exception;
}

}

// What FormCalc reaches of the form.
class XFAFormCalcParser final : ScriptHostIF, ProtocolHostIF, DebugHostIF {
public:
    // getProtocolHost is virtual, so the handler must be completely built by now. parser() sees to
    // that by making this object on first use; called from the constructor of the base handler,
    // the base version would answer with nullptr. A handler without a protocol host leaves the
    // parser to stand in for one.
    explicit XFAFormCalcParser(XFAFormCalcScriptHandler& handler)
        : handler_(handler)
        , appModel_(handler.appModel_)
    {
        engine.setScriptHost(this);
        engine.setProtocolHost(handler.getProtocolHost() ? handler.getProtocolHost() : this);
        engine.setDebugHost(this);
        // Adds 1 for v30Scripting and 2 for v32Scripting, so that both flags together give 3.
        engine.setCompatMode(appModel_.isCompatibilityFlagSet(XFACompatibilityFlag::v30Scripting)
            + 2u * appModel_.isCompatibilityFlagSet(XFACompatibilityFlag::v32Scripting));
    }

    enum class Mode : bool { check, run };
    XFAScriptValue run(
        const xqString& script, const xqString& locale, XFAScriptMonitor::ScriptId id, Mode mode);

    void nodeRemoved(XFANodeImpl& node);

    FormCalcEngine engine;
    FormCalcEngine* innermost = &engine; // a script that another one has started runs on a clone

private:
    bool isCancelled() override;
    xqObjRef resolveRefs(const xqString& name, Objects objects) override;
    std::vector<CalcValue> resolveValues(const xqString& name, Objects objects) override;
    std::optional<std::vector<CalcValue>> valuesOfList(const xqObjRef& object) override;
    void setObjectValue(const xqObjRef& object, const CalcValue& value) override;
    void assignAccessor(const xqString& name, Objects objects, const CalcValue& value) override;
    void onStatement(std::uint32_t id, std::uint32_t line) override;
    void onPoll() override;

    // Empty only for the rows of a table without any.
    std::vector<SOMResult> resolve(const xqString& name, Objects objects);
    [[noreturn]] void throwUnresolved(const xqString& name);
    XFAScriptValue readOwnValue(xqObjImpl* object); // null for one that has none
    template <class Access> auto reportingErrors(const Access& access);

    XFAFormCalcScriptHandler& handler_;
    XFAAppModelImpl& appModel_;
    // The node of each script that runs. When a script deletes its own, the rest of it runs where
    // that node stood.
    std::vector<XFANode> places_;
    std::optional<xqExFull> fatalError_; // ends the enclosing scripts too
};

// The callbacks that read or write the form do so inside this, which passes on the form's errors
// as xqCalcException. An internal error is also kept in fatalError_, so that run throws it
// unchanged and the enclosing scripts end with it.
template <class Access> auto XFAFormCalcParser::reportingErrors(const Access& access)
{
    try {
        return access();
    } catch (const xqExFull& error) {
        if (error.getFirstMessageId() == EngineError::internal)
            fatalError_ = error;
        throw xqCalcException(error);
    }
}

// Once fatalError_ is set the answer stays true and checkCancel is not asked again. Nested scripts
// rely on this: the inner engine stops, and the enclosing one stops when it next asks, even if
// checkCancel would by then say false.
bool XFAFormCalcParser::isCancelled()
{
    if (!fatalError_ && handler_.checkCancel())
        fatalError_ = xqExFull(XFAError::cancelled);
    return fatalError_.has_value();
}

// Besides raising the error it leaves a mark for referencesResolved(), which stays until the next
// run sets it back.
void XFAFormCalcParser::throwUnresolved(const xqString& name)
{
    handler_.referencesResolved_ = false;
    throw xqCalcException(CalcValue::makeError(xqMessage(FormCalcError::notFound, name)));
}

std::vector<SOMResult> XFAFormCalcParser::resolve(const xqString& name, Objects objects)
{
    XFANode context = appModel_.getContextNode();
    // A context node without a model has been taken out of the form, perhaps by this very script.
    // nodeRemoved has then moved the last place up to a parent, and names are resolved from there.
    if (!context->getModel())
        context = places_.back();
    // Serves for the reference and again for the lookups of asksForRowsToCome, so that these use
    // the same context, objects and dependency tracker.
    const auto find = [&](const xqString& reference) {
        return SOMResolver({.tracker = appModel_.dependencyTracker}, objects)
            .resolveExpression(*context, reference);
    };
    std::vector<SOMResult> results = find(name);
    if (results.empty() && !asksForRowsToCome(find, name.view()))
        throwUnresolved(name);
    return results;
}

// Must be called while the node still has its parent, since that is where the places move. The
// places of all enclosing scripts are looked at, and one deep inside the removed node moves too.
// If the script of field a in the first Row removes that row, its place goes from a to the parent
// of the row, and Row.a then finds the row that came second.
void XFAFormCalcParser::nodeRemoved(XFANodeImpl& node)
{
    for (XFANode& place : places_)
        if (place == &node || node.isAncestorOf(*place))
            place = node.getParent();
}

// Gives the first match alone, and a null reference if that is no object or if the table asked for
// has no rows.
xqObjRef XFAFormCalcParser::resolveRefs(const xqString& name, Objects objects)
{
    return reportingErrors([&] {
        const std::vector<SOMResult> found = resolve(name, objects);
        return xqObjRef(!found.empty() && found.front().value.getKind() == Kind::object
                ? found.front().value.getObject()
                : nullptr);
    });
}

// Gives one value for each match, so that Sum(a[*]) over 1 and 4 gets two values. A table without
// rows gives none, and no error.
std::vector<CalcValue> XFAFormCalcParser::resolveValues(const xqString& name, Objects objects)
{
    return reportingErrors([&] {
        std::vector<CalcValue> values;
        // What a method gives can be kept in a variable, and is read when its value is needed.
        const bool isCall = name.view().ends_with(')');
        for (const SOMResult& result : resolve(name, objects)) {
            XFAScriptValue value = result.value;
            // $.resolveNodes("a[*]") ends with a parenthesis, so the list itself goes into the
            // variable and valuesOfList reads it later. For plain a the value of the node is read
            // at once.
            if (value.getKind() == Kind::object && !isCall)
                value = readOwnValue(value.getObject());
            // An error among the values is thrown here, before the monitor hears of that value.
            values.push_back(toCalcValue(value));
            if (XFAScriptMonitor* monitor = handler_.getMonitor())
                monitor->valueResolved(name, value);
        }
        return values;
    });
}

// The value of an object is its property with the empty name, the same one that setObjectValue
// sets. An object without it, a failed reading and anything that is no XFAObjectImpl give null
// alike.
XFAScriptValue XFAFormCalcParser::readOwnValue(xqObjImpl* node)
{
    auto* object = castObject<XFAObjectImpl>(node);
    const auto own = object ? object->getScriptProperty(xqString::getEmpty(),
                         {.tracker = appModel_.dependencyTracker, .isQuiet = true})
                            : std::nullopt;
    return own && !own->isError() ? *own : nullptr;
}

// Nullopt says that the object is no list, whereas an empty list gives an empty vector; Count of a
// list without nodes is therefore 0.
std::optional<std::vector<CalcValue>> XFAFormCalcParser::valuesOfList(const xqObjRef& object)
{
    auto* list = castObject<XFAListImpl>(object.get());
    if (!list)
        return std::nullopt;
    return reportingErrors([&] {
        std::vector<CalcValue> values;
        for (std::size_t i = 0; i < list->getLength(); ++i)
            values.push_back(toCalcValue(readOwnValue(list->getItem(i))));
        return values;
    });
}

// Serves variables that hold an object: after r = Ref(b), the statement r = 7 sets the value of b
// itself. A target that is no XFAObjectImpl is passed over without an error.
void XFAFormCalcParser::setObjectValue(const xqObjRef& target, const CalcValue& value)
{
    if (auto* object = castObject<XFAObjectImpl>(target.get()))
        reportingErrors([&] { assign(*object, xqString::getEmpty(), value); });
}

// Assigns to each match, so that a[*] = null clears every a. For a table without rows there is no
// match, and the statement does nothing.
void XFAFormCalcParser::assignAccessor(
    const xqString& name, Objects objects, const CalcValue& value)
{
    reportingErrors([&] {
        for (const SOMResult& target : resolve(name, objects))
            if (auto* object = castObject<XFAObjectImpl>(target.node.get()))
                assign(*object, target.propertyName, value);
    });
}

void XFAFormCalcParser::onStatement(std::uint32_t id, std::uint32_t line)
{
    if (XFAScriptMonitor* monitor = handler_.getMonitor())
        monitor->debugNotify(id, line);
}

void XFAFormCalcParser::onPoll()
{
    if (XFAScriptMonitor* monitor = handler_.getMonitor())
        monitor->debugEvent();
}

// Both execute and checkSyntax come through here, and may do so while another script stands in the
// middle of a statement. Whatever is set up for this script has to be taken back in leave.
XFAScriptValue XFAFormCalcParser::run(
    const xqString& script, const xqString& locale, XFAScriptMonitor::ScriptId id, Mode mode)
{
    std::optional<FormCalcEngine> nested;
    // The script that is under way keeps its engine and its state, as the inner one gets a clone
    // that lives until this call returns.
    if (engine.isBusy())
        nested = engine.cloneEngine();
    FormCalcEngine& calculator = nested ? *nested : engine;
    FormCalcEngine* outer = std::exchange(innermost, &calculator);
    places_.emplace_back(appModel_.getContextNode());
    // Takes the entry back on every way out, exceptions included. Being declared after nested it
    // runs before the clone is destroyed, so innermost is not left pointing to it. Only the
    // outermost run clears fatalError_: a nested one leaves it set so that isCancelled ends the
    // enclosing script as well.
    const AtEnd leave([&] {
        places_.pop_back();
        innermost = outer;
        if (!nested)
            fatalError_.reset();
    });
    handler_.referencesResolved_ = true;
    handler_.lastOutput_ = xqString::getEmpty();

    calculator.setScriptText(script);
    calculator.setScriptId(id);
    // An empty locale changes nothing, and the engine stays with the one it has.
    if (!locale.isEmpty())
        calculator.setLocaleName({locale, appModel_.getFormLocales()});
    calculator.setDebugInfo(handler_.getMonitor());
    // A script that doesn't compile skips this block, and its error is then found in the result.
    // Checking and running thus report syntax errors by the same path.
    if (calculator.compile(false, mode == Mode::run, mode == Mode::check)) {
        if (mode == Mode::check)
            return {};
        if (XFAScriptMonitor* monitor = handler_.getMonitor())
            monitor->scriptRunning(id);
        calculator.run(false, true);
    }
    // Comes before the look at the result, so that a cancel keeps its own message id and isn't
    // reported as scriptError. It throws a copy, as leave can clear the member on the way out.
    if (fatalError_)
        throw xqExFull(*fatalError_);

    const CalcValue& result = calculator.getResult();
    if (result.isError() && result.messageId() != FormCalcError::emptyScript)
        throwScriptError(result);
    // What a script throws is no error here: the text is kept for getLastOutput and is returned as
    // the result too.
    if (result.isThrown())
        handler_.lastOutput_ = result.text();
    return toScriptValue(result);
}

XFAFormCalcScriptHandler::XFAFormCalcScriptHandler(
    XFAAppModelImpl& appModel, XFAScriptMonitor* monitor)
    : XFAScriptHandler(monitor)
    , appModel_(appModel)
{
}

XFAFormCalcScriptHandler::~XFAFormCalcScriptHandler() = default;

// getOption and nodeRemoved look at parser_ directly, so that they work without making a parser
// where none was needed yet.
XFAFormCalcParser& XFAFormCalcScriptHandler::parser()
{
    if (!parser_)
        parser_ = std::make_unique<XFAFormCalcParser>(*this);
    return *parser_;
}

// The copy shares the model and the monitor but starts without a parser, so a DupsMode set on this
// handler doesn't go along.
std::unique_ptr<XFAScriptHandler> XFAFormCalcScriptHandler::clone() const
{
    return std::make_unique<XFAFormCalcScriptHandler>(appModel_, getMonitor());
}

XFAScriptValue XFAFormCalcScriptHandler::execute(
    const xqString& script, const xqString& locale, XFAActivityCode activity)
{
    const XFAScriptMonitor::ScriptId id = getMonitor()
        ? getMonitor()->scriptStarting(*this, script, *appModel_.getContextNode(), activity)
        : XFAScriptMonitor::noScript;
    XFAScriptValue result;
    // The monitor hears of the end even when run throws, then with the result still empty.
    // Otherwise the return statement assigns to result and copies from it, so the value is still
    // there when tell reads it.
    const AtEnd tell([&] {
        if (getMonitor())
            getMonitor()->scriptEnded(id, result);
    });
    return result = parser().run(script, locale, id, XFAFormCalcParser::Mode::run);
}

// Compiles without running. A syntax error leaves as the scriptException of run, with its line.
void XFAFormCalcScriptHandler::checkSyntax(const xqString& script)
{
    parser().run(script, {}, XFAScriptMonitor::noScript, XFAFormCalcParser::Mode::check);
}

// A value that starts with 1 turns redeclaring on and any other turns it off. Names other than
// DupsMode are ignored.
void XFAFormCalcScriptHandler::setOption(const xqString& name, const xqString& value)
{
    if (name == "DupsMode")
        parser().engine.setAllowsRedeclaring(value.view().starts_with('1'));
}

// Gives "1" or "0", but the empty text for other names and as long as there is no parser.
xqString XFAFormCalcScriptHandler::getOption(const xqString& name) const
{
    if (name != "DupsMode" || !parser_)
        return xqString::getEmpty();
    return parser_->engine.allowsRedeclaring() ? xqString::getOne() : xqString::getZero();
}

void XFAFormCalcScriptHandler::nodeRemoved(XFANodeImpl& node)
{
    if (parser_)
        parser_->nodeRemoved(node);
}

// The command is an index into modes: 0 steps over, 1 and 3 both step into, 2 steps out and 4
// stops. From 5 on it returns false and changes nothing. It acts on the innermost script, the one
// that is running.
bool XFAFormCalcScriptHandler::debugCommand(std::uint32_t command)
{
    using enum FormCalcEngine::StepMode;
    constexpr FormCalcEngine::StepMode modes[] = {over, into, out, into, stop};
    if (command < std::size(modes))
        parser().innermost->setStepMode(modes[command]);
    return command < std::size(modes);
}

bool XFAFormCalcScriptHandler::setBreakpoint(
    XFAScriptMonitor::ScriptId id, std::uint32_t line, bool isOn)
{
    return parser().innermost->setBreakpoint(id, line, isOn);
}

std::optional<std::vector<xqString>> XFAFormCalcScriptHandler::getCallStack()
{
    std::vector<xqString> lines;
    const xqString text = parser().innermost->getCallStack();
    for (std::size_t position = 0; const auto line = text.nextToken("\n"_xq, position);)
        lines.push_back(*line);
    return lines;
}

// Lists the variables of the innermost script. One that holds an object is given as that object,
// without reading its value.
std::optional<std::vector<XFAScriptHandler::Variable>> XFAFormCalcScriptHandler::getVariables()
{
    std::vector<Variable> variables;
    for (const auto& [name, value] : parser().innermost->listVariables())
        variables.push_back({name, toScriptValue(value)});
    return variables;
}
