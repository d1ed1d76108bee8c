/*
 * Keeps a script context for each document that needs one, and one without a document, from the
 * first use until the engine has let go of their objects. contextOf makes contexts on demand,
 * closeContext merely marks them closed, and tidyUp frees them once no bracket is open and no
 * script runs. Brackets form a stack, and what native code is lent inside one is taken back at its
 * end. Documents whose foreign scripts passed the limit are noted apart from the contexts.
 */
#include "pellumo/script/engine.h"
#include "pellumo/script/limits.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <deque>

namespace pellumo::script {
namespace {

// A closed context stays here until the engine has collected all its objects.
std::list<ScriptContextRecord>& contexts()
{
    // Never deleted, so no context is destroyed while the program exits. A list keeps its records
    // in place, and ScriptContext points to them.
    static auto& all = *new std::list<ScriptContextRecord>;
    return all;
}

struct OpenBracket {
    HeldContext context;
    // How many things were lent when the bracket opened: with 5 then and 8 now, its end takes back
    // the last 3.
    std::size_t lentBefore;
};
auto& brackets = *new std::vector<OpenBracket>;
// What was lent outside all brackets stays until a context closes.
auto& lent = *new std::deque<std::variant<HeldObject, Value, std::string>>;

bool hasClosedContexts = false;
// By a script of another language; such a document may have no context yet.
auto& stoppedDocuments = *new std::vector<PDDoc>;

bool isStopped(PDDoc document)
{
    return std::ranges::count(stoppedDocuments, document) > 0;
}

void takeBackLent(std::size_t keep)
{
    while (lent.size() > keep)
        lent.pop_back();
}

void releaseEngineContext(ScriptContextRecord& context)
{
    // Unprotecting needs the engine's context, so it comes before the release. The null left
    // behind tells tidyUp that the context is released.
    if (context.intrinsics)
        js().JSValueUnprotect(context.engine, context.intrinsics);
    js().JSGlobalContextRelease(std::exchange(context.engine, nullptr));
}

void finalizeAll(ScriptContextRecord& context)
{
    // A finalizer may release any object, and those of scripts are gone then.
    std::vector<ScriptObject> due;
    for (ScriptObjectRecord& object : context.objects)
        if (object.finalizer && object.hostClass)
            due.push_back(&object);
    for (ScriptObject object : due)
        finalize(*object);
}

// Finalizers call the engine, so they wait until no script runs.
void tidyUp()
{
    static bool isTidying = false;
    // The exchange stands last, so the flag is set only when tidying really begins. It stops a
    // finalizer that opens and ends a bracket from starting all this again.
    if (!brackets.empty() || Run::depth() > 0 || std::exchange(isTidying, true))
        return;
    finalizeCollectedObjects();
    // Reset before the loop, so that a context still in use, or one closed by a finalizer
    // meanwhile, can ask for another round.
    if (std::exchange(hasClosedContexts, false)) {
        for (ScriptContextRecord& context : contexts())
            if (context.isClosed && context.engine) {
                // Finalizers call the engine, so they run before its context is released.
                finalizeAll(context);
                if (context.uses == 0)
                    releaseEngineContext(context);
                else
                    hasClosedContexts = true;
            }
        // A released record stays as long as it has objects.
        contexts().remove_if(
            [](const auto& context) { return !context.engine && context.objects.empty(); });
    }
    isTidying = false;
}

void endBracketsAbove(std::size_t depth)
{
    while (brackets.size() > depth) {
        takeBackLent(brackets.back().lentBefore);
        brackets.pop_back();
    }
    tidyUp();
}

ScriptContext findContext(PDDoc document)
{
    // Closed contexts have a null document too, and without the first condition they would be
    // taken for the one without a document.
    const auto found = std::ranges::find_if(contexts(),
        [&](const auto& context) { return !context.isClosed && context.document == document; });
    return found == contexts().end() ? nullptr : &*found;
}

ScriptContext newContext(PDDoc document)
{
    const JSGlobalContextRef engine
        = js().JSGlobalContextCreateInGroup(engineGroup(), hostObjectClass());
    // Listed before it is set up, so that a search for this document during the setup finds it and
    // makes no second one.
    ScriptContext context = &contexts().emplace_back();
    context->engine = engine;
    context->document = document;
    context->global = adoptGlobalObject(context, document ? "Doc" : "Global");

    // Takes back what the setup lends, and keeps tidyUp away until the context is complete.
    const Bracket bracket{context};
    installIntrinsics(context);
    makeEventPrototype(context);
    installLibrary(context);
    runGlobalInitializers(context);
    // Keeps a stop that came during the setup, and adds one from before the context existed.
    context->isStopped |= isStopped(document);
    return context;
}

void close(ScriptContext context)
{
    context->isClosed = true;
    context->document = nullptr;
    markDead(context->global);
    if (context->eventPrototype)
        releaseObject(context->eventPrototype);
    hasClosedContexts = true;
    // Inside a bracket, callers may still hold lent pointers, so these and the pending exception
    // stay.
    if (brackets.empty()) {
        pendingException().reset();
        takeBackLent(0);
    }
}

}

JSContextGroupRef engineGroup()
{
    // The watch is set on the group before any context is made in it.
    static const JSContextGroupRef group = [] {
        const JSContextGroupRef made = js().JSContextGroupCreate();
        watchScripts(made);
        return made;
    }();
    return group;
}

ScriptContext contextOf(PDDoc document)
{
    // The context without a document always comes first, and plug-ins hear of it once. It is
    // listed by then, so a plug-in that asks for a context in reply doesn't set off the notice
    // again.
    if (!findContext(nullptr)) {
        ScriptsLoadedData data{.context = newContext(nullptr)};
        view::sendNamedNotification("Escript:ScriptsLoaded", &data);
    }
    if (ScriptContext known = findContext(document))
        return known;
    ScriptContext made = newContext(document);
    if (document && !view::findViewDoc(document))
        defineDocumentFunctions(document);
    return made;
}

// False means that no watch was begun, so endForeignScript may follow only a true. No context is
// made for the question.
bool beginForeignScript(PDDoc document)
{
    ScriptContext context = findContext(document);
    if (isStopped(document) || (context && context->isStopped) || StoppedFormAsked::isOn)
        return false;
    beginWatch(document);
    return true;
}

void endForeignScript(PDDoc document)
{
    // Asked before the watch ends. The document is noted even without a context, and newContext
    // reads the note later.
    if (isOverLimit() && document && !isStopped(document)) {
        stoppedDocuments.push_back(document);
        if (ScriptContext context = findContext(document))
            context->isStopped = true;
    }
    endWatch();
}

bool isScriptOverLimit()
{
    return isOverLimit();
}

void closeContext(PDDoc document)
{
    // Else a later document with the same handle would count as stopped.
    std::erase(stoppedDocuments, document);
    // Objects of other contexts can refer to the document as well, so every context is searched.
    for (ScriptContextRecord& context : contexts())
        for (ScriptObjectRecord& object : context.objects)
            if (object.document == document) {
                object.document = nullptr;
                if (getPrivateData(&object, "CosObj"))
                    markDead(&object);
            }
    if (ScriptContext context = findContext(document))
        close(context);
    tidyUp();
}

void announceToPlugins()
{
    view::sendNamedNotification("EScript:JS", nullptr);
}

void releasePlugins()
{
    for (ScriptContextRecord& context : contexts())
        if (!context.isClosed)
            close(&context);
    // Finalizers run here, while the registrations are still in place, provided no bracket or run
    // is open.
    tidyUp();
    forgetRegistrations();
}

void useContext(ScriptContext context)
{
    ++context->uses;
}

void leaveContext(ScriptContext context)
{
    --context->uses;
}

Bracket::Bracket(ScriptContext context)
    : depth_(brackets.size())
{
    enterContext(context);
}

// Cuts the stack back to where it was, which also ends brackets that were entered inside and never
// left.
Bracket::~Bracket()
{
    endBracketsAbove(depth_);
}

ScriptObject lend(HeldObject object)
{
    return std::get<HeldObject>(lent.emplace_back(std::move(object)));
}

ScriptValue lend(Value value)
{
    // A deque leaves its elements in place when it grows at the end, so pointers lent earlier stay
    // valid.
    return &std::get<Value>(lent.emplace_back(std::move(value)));
}

const char* lend(std::string text)
{
    return std::get<std::string>(lent.emplace_back(std::move(text))).c_str();
}

void enterContext(ScriptContext context)
{
    brackets.push_back({HeldContext{context}, lent.size()});
}

void exitContext(ScriptContext context)
{
    // Only the innermost bracket can be left this way; a call for another context does nothing.
    if (!brackets.empty() && brackets.back().context == context)
        endBracketsAbove(brackets.size() - 1);
}

// A context ends with its document, in closeContext, or in releasePlugins.
void releaseContext(ScriptContext) { }

ScriptContext getWorkContext()
{
    return contextOf(nullptr);
}

ScriptObject getGlobalObject(ScriptContext context)
{
    return context->global;
}

ScriptObject getDocObject(PDDoc document)
{
    return document ? contextOf(document)->global : nullptr;
}

void collectGarbage(ScriptContext context)
{
    js().JSGarbageCollect(context->engine);
    // The finalizers of what was just collected are still due. During a run they go on waiting.
    tidyUp();
}

}
