/*
 * Runs the scripts of documents and of the console, with their events on a stack that getters,
 * native callers and error messages read. `runScript` and `runInEvent` pass a text and an event to
 * `runIn`, which pushes the event, executes the text, turns a thrown exception into a message and
 * takes the event off again. Most of what a script reads from an event comes through getters over
 * a cabinet that the event owns. `makeEventPrototype` has to come before the first event of an
 * open context, and `beginLostFunctions` and `endLostFunctions` come in pairs.
 */
#include "pellumo/api/ascii.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/script/console.h"
#include "pellumo/script/engine.h"
#include "pellumo/script/limits.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/alert_text.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/view/call_out.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <string>
#include <utility>

// While a script runs for an event, `event` is in its global scope. Events nest: what a script does
// can start another one.

namespace pellumo::script {
namespace {

// Compared after the event has been pushed: 64 events may stand on the stack, and the 65th is
// refused.
constexpr std::size_t deepestEvent = 64;

// Holds its event, so the object lasts as long as it is on the stack. The depth lets
// `preparedEvent` and `clearPendingException` tell an event pushed at the present run depth from
// one of another depth.
struct CurrentEvent {
    HeldObject event;
    int runDepth; // when it began
};
auto& events = *new std::vector<CurrentEvent>; // the innermost last
auto& lostFunctions = *new std::vector<bool>; // whether a script has asked for one, innermost last

// Functions and tables of a document are variables there, or members of its scope.
bool asksForLostFunction(const std::string& error)
{
    const auto says = [&](const char* text) { return error.find(text) != error.npos; };
    // Goes by the engine's own wording, so a change of that wording would end the recognition.
    // "ReferenceError: Can't find variable: f" and "TypeError: this.f is not a function" both
    // count.
    return error.starts_with("ReferenceError: Can't find variable")
        || (error.starts_with("TypeError: this.") && says("is not a function"))
        || says("undefined is not an object (evaluating 'this.");
}

// While one lives, scripts run also where those of documents are off.
class OnConsole {
public:
    // Keeps only the address, so the string must outlive this object.
    explicit OnConsole(const std::string& text) { script = &text; }
    ~OnConsole() { script = outer_; }
    OnConsole(const OnConsole&) = delete;
    OnConsole& operator=(const OnConsole&) = delete;

    static inline const std::string* script = nullptr;

private:
    // Initialized before the constructor's body replaces `script`, so nested consoles give back
    // the outer text in turn.
    const std::string* const outer_ = script;
};

bool mayRun()
{
    return isEngineEnabled() || OnConsole::script;
}

HostCab cabinetOf(ScriptObject event)
{
    return static_cast<HostCab>(getPrivateData(event, "Event"));
}

bool getEvent(ScriptObject, const char*, ScriptValue result)
{
    // Searches from the innermost event outwards and skips those of other contexts, so a
    // document's script is not shown the event of another document that started it.
    const auto innermost = std::find_if(events.rbegin(), events.rend(),
        [&](const CurrentEvent& current) { return current.event->context == result->context; });
    if (innermost != events.rend())
        setObjectResult(result, innermost->event);
    return true;
}

bool getNameOrType(ScriptObject event, const char* member, ScriptValue result)
{
    const char* key = std::strcmp(member, "name") == 0 ? "asName" : "asType";
    if (HostCab cabinet = cabinetOf(event))
        result->content = fromUTF8(atomName(text::getCabAtom(cabinet, key, Atom::none)));
    return true;
}

bool isAccepted(ScriptObject event)
{
    // Without a cabinet, or before anything has set the value, an event counts as accepted.
    return !cabinetOf(event) || text::getCabBool(cabinetOf(event), "bRetCode", true);
}

void setAccepted(ScriptObject event, bool accepted)
{
    if (HostCab cabinet = cabinetOf(event))
        text::putCabBool(cabinet, "bRetCode", accepted);
}

bool getSource(ScriptObject event, const char*, ScriptValue result)
{
    HostCab cabinet = cabinetOf(event);
    void* source = cabinet ? text::getCabPointer(cabinet, "esoSource", "ESObject") : nullptr;
    setObjectResult(result, static_cast<ScriptObject>(source));
    return true;
}

std::string textOf(ScriptObject event, const char* member)
{
    // A property that is missing or is not a string gives an empty text; numbers are not
    // converted.
    Value key = textValue(event->context, member), value{event->context};
    const bool isText
        = getProperty(event, &key, &value) && getValueType(&value) == ScriptType::string;
    return isText ? toUTF8(unitsOf(value)) : "";
}

// Such as "total, Calculate: ".
std::string describe(ScriptObject event)
{
    if (!event)
        return "";
    // A file name stands alone. Otherwise the target is named, or the type if there is no target:
    // type "Doc" and name "Open" give "Doc, Open: ".
    if (const std::string label = textOf(event, "fileName"); !label.empty())
        return label + ": ";
    const std::string target = textOf(event, "targetName");
    return (target.empty() ? textOf(event, "type") : target) + ", " + textOf(event, "name") + ": ";
}

std::string takePendingText()
{
    std::string text = "an exception that has no text";
    // The exception is taken out before it is turned into text, because that conversion can throw
    // as well. If it does, the text set above remains.
    if (const auto thrown = std::exchange(pendingException(), std::nullopt))
        catchError([&] { text = toUTF8(unitsOf(*thrown)); });
    // Drops what the conversion itself may have left, so the next script does not start with an
    // old exception.
    pendingException().reset();
    return text;
}

void tellObserver(ScriptObject event)
{
    HostCab cabinet = cabinetOf(event);
    // Only events of type "Field" are told, and only while an observer is set.
    if (!fieldEventObserver() || !cabinet
        || text::getCabAtom(cabinet, "asType", Atom::none) != "Field"_atom)
        return;
    const std::string name = textOf(event, "name");
    fieldEventObserver()({textOf(event, "targetName"), name, textOf(event, "value"),
        isAccepted(event), text::getCabBool(cabinet, "bModified", false),
        name == "Validate" || text::getCabBool(cabinet, "bWillCommit", false)});
}

// One program writes the dollar of its formats as "\\u24", which no engine takes.
std::u16string withWholeEscapes(std::u16string_view script)
{
    std::u16string whole{script};
    const auto isDigit = [](char16_t c) { return c < 128 && std::isxdigit(c); };
    for (std::size_t at = 0; (at = whole.find(u"\\u", at)) != whole.npos; at += 2)
        if (at + 4 < whole.size() && isDigit(whole[at + 2]) && isDigit(whole[at + 3])
            && (whole[at + 4] == u'"' || whole[at + 4] == u'\'')
            && (at == 0 || whole[at - 1] != u'\\'))
            whole.insert(at + 2, u"00");
    return whole;
}

// The engine remembers only some thousand scripts, and a form may have many more. Those that mean
// the same as the body of a function are kept as one.
std::optional<Value> execute(ScriptContext context, const Script& script)
{
    // A hooked object needs its own names in scope, which plain evaluation with it as `this` would
    // not give.
    if (script.thisObject && script.thisObject->isHooked)
        return evaluateInScope(script.thisObject, script.text);
    if (!script.recurs)
        return evaluate(context, script.text, script.thisObject, script.firstLine);
    const auto mentions
        = [&](const char16_t* word) { return script.text.find(word) != script.text.npos; };
    // These words mean something else in a function's body: a `var` would stay local and a
    // `return` would be allowed. The search is for mere letters, so "variable" also counts as
    // `var`; that only leads to the slower way below.
    constexpr const char16_t* scopeWords[]
        = {u"var", u"function", u"eval", u"arguments", u"return"};
    if (!script.hasResult && !script.thisObject && std::ranges::none_of(scopeWords, mentions))
        return callIntrinsic(
            context, u"runCompiled", {Value{context, std::u16string{script.text}}});
    // In a block, `let` and `const` belong to one run, so a repeated script does not declare them
    // twice. The line break keeps a comment at the script's end from swallowing the brace.
    return evaluate(
        context, std::u16string{u"{"}.append(script.text).append(u"\n}"), script.thisObject);
}

// The event is the current one while this lives.
class EventScope {
public:
    // An event that is already innermost is not pushed again, so one prepared by
    // `releaseScopeObject` stands there once, and outlives this scope.
    explicit EventScope(ScriptObject event)
    {
        if (event && event != getCurrentContext())
            releaseScopeObject(event);
    }
    ~EventScope() { endEventsAbove(depth_); }
    EventScope(const EventScope&) = delete;
    EventScope& operator=(const EventScope&) = delete;

private:
    // Taken before the constructor's body pushes, so the destructor goes back to the stack as it
    // was found.
    std::size_t depth_ = events.size();
};

}

void beginLostFunctions()
{
    // Opens a level on which `runIn` notes errors about missing functions, until
    // `endLostFunctions` closes it.
    lostFunctions.push_back(false);
}

bool endLostFunctions()
{
    // There must be an open level, since `back` of an empty vector is undefined.
    const bool wasAsked = lostFunctions.back();
    lostFunctions.pop_back();
    // What was asked inside was also asked during the outer level, so the answer is passed on.
    if (wasAsked && !lostFunctions.empty())
        lostFunctions.back() = true;
    return wasAsked;
}

void makeEventPrototype(ScriptContext context)
{
    ScriptObject prototype = context->eventPrototype = holdObject(newHostObject(context, "Event"));
    setObjectClassName(context, prototype, "Event");
    defineGetter(prototype, "name", getNameOrType);
    defineGetter(prototype, "type", getNameOrType);
    defineGetter(prototype, "source", getSource);
    defineGetter(prototype, "target", [](ScriptObject event, const char*, ScriptValue result) {
        setObjectResult(result, getThisObject(event, 0));
        return true;
    });
    defineGetter(prototype, "rc", [](ScriptObject event, const char*, ScriptValue result) {
        setBoolResult(result, isAccepted(event));
        return true;
    });
    defineSetter(prototype, "rc", [](ScriptObject event, const char*, ScriptValue value) {
        setAccepted(event, toBool(value));
        return true;
    });
    finishObject(context, prototype);
    // The getter looks at the stack on each read, so nothing has to be stored in the global scope
    // when events begin and end.
    defineGetter(context->global, "event", getEvent);
}

ScriptObject getEventPrototype(ScriptContext context)
{
    if (context->isClosed)
        pellumo::raiseError(errBadParameter);
    return context->eventPrototype;
}

ScriptObject newScopeObject(ScriptContext context, std::int32_t)
{
    HeldObject event = newHostObject(context, "Event");
    // An event made after its context has closed gets no prototype, and so has none of the
    // getters.
    if (!context->isClosed)
        js().JSObjectSetPrototype(context->engine, event->engine, context->eventPrototype->engine);
    setPrivateData(event, "Event", text::newCab());
    // The cabinet belongs to the event and goes with it; the pointer is cleared so that
    // `cabinetOf` finds nothing afterwards.
    setFinalizer(event, [](ScriptObject ended) {
        text::destroyCab(cabinetOf(ended));
        setPrivateData(ended, "Event", nullptr);
        return true;
    });
    return lend(std::move(event));
}

HeldObject newEvent(ScriptContext context, Atom type, Atom name)
{
    HeldObject event{newScopeObject(context, 0)};
    text::putCabAtom(cabinetOf(event), "asType", type);
    text::putCabAtom(cabinetOf(event), "asName", name);
    return event;
}

void releaseScopeObject(ScriptObject event)
{
    // Pushes the event and holds it. It stays until `endEventsAbove` or `clearPendingException`
    // takes it off.
    events.push_back({HeldObject{event}, Run::depth()});
}

void clearPendingException()
{
    pendingException().reset();
    // Also ends the innermost event if it was pushed at this run depth. One from another depth
    // stays.
    if (!events.empty() && events.back().runDepth == Run::depth())
        events.pop_back();
}

bool isAskedOfEntry()
{
    // Looks at the whole stack, so an event nested inside a Calculate still gives true. The two
    // mouse events count only if their target is a list box.
    return std::ranges::any_of(events, [](const CurrentEvent& each) {
        HostCab cabinet = cabinetOf(each.event);
        const Atom name = cabinet ? text::getCabAtom(cabinet, "asName", Atom::none) : Atom::none;
        // A list stores what was clicked once it is left.
        const ScriptObject field = name == "Mouse Up"_atom || name == "Mouse Exit"_atom
            ? getThisObject(each.event, 0)
            : nullptr;
        return name == "Keystroke"_atom || name == "Validate"_atom || name == "Calculate"_atom
            || name == "Format"_atom || (field && textOf(field, "type") == "listbox");
    });
}

std::size_t eventDepth()
{
    return events.size();
}

void endEventsAbove(std::size_t depth)
{
    // A loop, because scripts may have left several events above, and `clearPendingException` may
    // already have removed the last. A shorter stack is left as it is.
    while (events.size() > depth)
        events.pop_back();
}

ScriptObject getCurrentContext()
{
    return events.empty() ? nullptr : static_cast<ScriptObject>(events.back().event);
}

ScriptObject preparedEvent(ScriptContext context)
{
    ScriptObject event = getCurrentContext();
    // The event must belong to this context and have been pushed at the present run depth;
    // otherwise the caller gets null.
    return event && event->context == context && events.back().runDepth == Run::depth() ? event
                                                                                        : nullptr;
}

void setContextEvent(ScriptObject event, ScriptObject target)
{
    // A private property is hidden from scripts, yet keeps the target alive as long as the event.
    // A null target leaves an earlier one in place.
    if (target)
        js().JSObjectSetPrivateProperty(
            event->context->engine, event->engine, EngineString{u"target"}, target->engine);
}

ScriptObject getThisObject(ScriptObject event, std::int32_t)
{
    if (!cabinetOf(event))
        return nullptr;
    const JSValueRef target = js().JSObjectGetPrivateProperty(
        event->context->engine, event->engine, EngineString{u"target"});
    return target ? lend(objectOf(event->context, const_cast<JSObjectRef>(target))) : nullptr;
}

ScriptObject getCurrentTargetObject()
{
    ScriptObject event = getCurrentContext();
    ScriptObject target = getThisObject(event, 0);
    // An event without a target falls back to the global object of its context.
    return target || !event ? target : event->context->global;
}

std::optional<Value> runIn(
    ScriptContext context, ScriptObject event, const Script& script, std::string* thrown)
{
    const auto report = [&](const std::string& error) {
        // Noted before the early returns below, so a missing function is also remembered when the
        // caller collects the error itself.
        const bool isLost = !lostFunctions.empty() && asksForLostFunction(error);
        if (isLost)
            lostFunctions.back() = true;
        if (thrown) {
            *thrown = error;
            return;
        }
        if (isLost)
            return;
        // An observer that answers true has dealt with the error, and the console stays silent.
        if (uncaughtErrorObserver() && uncaughtErrorObserver()(error))
            return;
        const std::string line = describe(event) + error;
        // Outside the console, the same syntax error with the same label is told once per context;
        // otherwise a faulty script would repeat it at each event.
        if (OnConsole::script || !error.starts_with("SyntaxError")
            || context->toldSyntaxErrors.insert(line).second)
            consoleOutput()(line);
    };
    if (!mayRun() || context->isStopped) {
        if (thrown)
            *thrown = "scripts are off";
        return std::nullopt;
    }
    const Bracket bracket{context};
    const EventScope scope{event};
    if (events.size() > deepestEvent) {
        // Refuses the event, so its `rc` reads false, and does not run the script.
        setAccepted(event, false);
        report("events are nested too deeply");
        return std::nullopt;
    }
    Script readable = script;
    // Stands outside the branch so that the repaired text lasts until `execute` has finished.
    std::u16string whole;
    if (script.text.find(u"\\u") != script.text.npos)
        readable.text = whole = withWholeEscapes(script.text);
    std::optional<Value> result = execute(context, readable);
    if (!result) {
        // Fetched even if the context was stopped, because this also clears the pending exception.
        const std::string error = takePendingText();
        if (!context->isStopped)
            report(error);
    }
    // Comes while the event is still on the stack, and after failed scripts too.
    tellObserver(event);
    if (!context->isStopped) // else people keep what they have entered
        return result;
    if (thrown)
        *thrown = stopReason();
    return std::nullopt;
}

bool runScript(PDDoc document, ScriptObject thisObject, const char* script, ScriptObject event,
    ScriptValue result, bool reportErrors, bool isFieldEvent)
{
    if (!isEngineEnabled())
        return false;
    // The event's context is the document's, and is still there when a script has closed that.
    ScriptContext context = event && document ? event->context : contextOf(document);
    const std::u16string text = fromPDFText(script);
    // Given to `runIn` when errors are not wanted: it catches the message that would otherwise go
    // to the observer or the console.
    std::string unreported;
    auto outcome = runIn(context, event, {text, isFieldEvent, result != nullptr, thisObject},
        reportErrors ? nullptr : &unreported);
    if (outcome && result)
        result->content = std::move(outcome->content);
    // True means that the script ran to its end, even if its value is undefined.
    return outcome.has_value();
}

Outcome runInEvent(PDDoc document, const std::string& script, const char* type, const char* name)
{
    if (!mayRun())
        return {true, false, "scripts are off"};
    const view::CallScope calls;
    ScriptContext context = contextOf(document);
    const Bracket bracket{context};
    const HeldObject event = newEvent(context, internAtom(type), internAtom(name));
    const std::u16string text = fromUTF8(script.c_str());
    Outcome outcome;
    // Console scripts start at a line number of their own, by which `console.println` tells them
    // from those of a form.
    auto result = runIn(context, event,
        {.text = text, .firstLine = std::strcmp(type, "Console") == 0 ? consoleFirstLine : 1},
        &outcome.text);
    outcome.hasThrown = !result;
    outcome.isUndefined = result && getValueType(&*result) == ScriptType::undefined;
    // The scope inside `runIn` has ended by now, so the event is made current once more for the
    // conversion.
    const EventScope scope{event}; // a form's function may turn the result into text
    if (result && catchError([&] { outcome.text = toUTF8(unitsOf(*result)); }))
        return {true, false, takePendingText()};
    return outcome;
}

Outcome runInConsole(PDDoc document, const std::string& script)
{
    const OnConsole scope{script};
    return runInEvent(document, script, "Console", "Exec");
}

Outcome askForm(PDDoc document, const std::string& question)
{
    const StoppedFormAsked scope{contextOf(document)};
    return runInConsole(document, question);
}

std::string literalOf(const std::string& text)
{
    // `decodeURIComponent` joins the escaped bytes again, so the text has to be UTF-8; for other
    // bytes the literal would throw when it runs.
    std::string literal = "decodeURIComponent('";
    for (const char byte : text)
        literal += percentEscape(byte);
    return literal + "')";
}

std::string consoleScript()
{
    return OnConsole::script ? *OnConsole::script : std::string{};
}

std::function<void(const std::string&)>& consoleOutput()
{
    // Returned by reference so that callers can put another output in its place. It is never
    // destroyed, so it can still be called while the program exits.
    static auto& output = *new std::function<void(const std::string&)>{[](const std::string& line) {
        ui::tellPerson(
            isFormPrinting() ? ui::textOfAlert({.message = line, .isOfForm = true}) : line);
    }};
    return output;
}

bool& isFormPrinting()
{
    // `printLine` sets this around a form's message and then puts the former value back.
    static bool isPrinting = false;
    return isPrinting;
}

std::function<bool(const std::string&)>& uncaughtErrorObserver()
{
    static auto& observer = *new std::function<bool(const std::string&)>;
    return observer;
}

std::function<void(const FieldEventEnd&)>& fieldEventObserver()
{
    static auto& observer = *new std::function<void(const FieldEventEnd&)>;
    return observer;
}

void printToConsole(const char* text)
{
    consoleOutput()(toUTF8(fromUTF8(text)));
}

}
