/*
 * Finds the scripts in a document's name tree, catalog and actions, and runs them in an event of
 * the fitting name. Two records tell the rest of the program why a script runs: `acting` lists the
 * documents that act without the person, and `occasion` names the catalog action under way.
 * performDocAction sets both around an action, and runActionScript takes the event's name from
 * `occasion`. Scripts of the name tree run before the open action where both are run here, so that
 * it can call their functions. The editing functions at the end show a script to the person and
 * store the answer.
 */
#include "pellumo/core/errors.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <memory>
#include <vector>

// The scripts that stand in a document's actions.

namespace pellumo::script {
namespace {

using model::entryOf;

// While a document's own actions run.
struct Occasion {
    PDDoc document = nullptr;
    Atom name;
};
Occasion occasion;

// Used as a stack, in which a document may stand more than once when its actions nest.
std::vector<PDDoc> acting; // by themselves

class ActingByItself {
public:
    explicit ActingByItself(PDDoc document) { acting.push_back(document); }
    ~ActingByItself() { acting.pop_back(); }
    // A copy would take a second entry off the stack when it ends.
    ActingByItself(const ActingByItself&) = delete;
};

// The script may be a string or a stream; a stream is read with its filters undone. Callers take
// an empty text to mean that there is nothing to run.
std::u16string scriptOf(CosObj action)
{
    const CosObj script = entryOf(action, "JS"_atom);
    std::string bytes{model::bytesOf(script)};
    if (model::isKind(script, CosKind::stream))
        if (ByteStream stream = cos::openStreamData(script, CosData::decoded)) {
            bytes = readToEnd(stream);
            support::closeStream(stream);
        }
    return fromTextString(bytes);
}

// Nothing means that the person gave no answer; an empty text is an answer, and clears the script.
std::optional<std::u16string> askForScript(std::u16string_view script)
{
    const auto answer = ui::person().answerQuestion(
        {"JavaScript Editor", "Edit the script.", toUTF8(script), false});
    return answer ? std::optional{fromUTF8(answer->c_str())} : std::nullopt;
}

void runInDocEvent(PDDoc document, Atom name, const Script& script)
{
    ScriptContext context = contextOf(document);
    // Declared before the event, so the event is let go while the context is still entered.
    const Bracket bracket{context};
    const HeldObject event = newEvent(context, "Doc"_atom, name);
    setContextEvent(event, context->global);
    // While documents are only read, an uncaught error lands here and is dropped; otherwise runIn
    // shows it on the console.
    std::string untold; // of what only a window needs
    runIn(context, event, script, ReadingOnly::isOn ? &untold : nullptr);
}

template <class Find> void performDocAction(ViewDoc view, Atom name, Find&& findIn)
{
    const PDDoc document = view::getPDFDocument(view);
    // The outer occasion is kept because an action can set off another one. catchError holds back
    // what the action raises, so the line that restores it is reached.
    const Occasion outer = std::exchange(occasion, {document, name});
    const ActingByItself scope{document};
    catchError([&] {
        // The lookup is inside catchError too, so a damaged catalog can't leave the wrong occasion
        // behind.
        const CosObj catalog = cos::getDocRoot(model::getCosDoc(document));
        view::performAction(view, model::actionFromCosObj(findIn(catalog)));
    });
    occasion = outer;
}

// `name` is what the script sees as its event, and `trigger` is the key in the catalog's "AA"
// dictionary: "WillSave" stands under "WS".
void performTriggeredAction(ViewDoc view, Atom name, Atom trigger)
{
    performDocAction(view, name,
        [trigger](CosObj catalog) { return entryOf(entryOf(catalog, "AA"_atom), trigger); });
}

}

void runDocumentScript(PDDoc document, std::u16string_view script)
{
    // The script isn't marked as recurring, so its `let` and `const` stay for the scripts that
    // follow.
    if (!script.empty())
        runInDocEvent(document, "Open"_atom, {script});
}

void runDocumentScripts(PDDoc document)
{
    if (!isEngineEnabled())
        return;
    std::vector<std::u16string> scripts; // they may change the tree
    catchError([&] {
        const PDNameTree tree = model::getNameTree(document, "JavaScript"_atom);
        if (!model::isNameTreeValid(tree))
            return;
        const auto collect = [](CosObj, CosObj action, void* all) {
            // The inner catchError costs an unreadable action its own script and no other;
            // returning true goes on to the next entry. The lambda captures nothing because it is
            // passed as a plain function, so the list travels through the pointer.
            catchError([&] { static_cast<decltype(scripts)*>(all)->push_back(scriptOf(action)); });
            return true;
        };
        model::enumerateNameTree(tree, collect, &scripts);
    });
    if (scripts.empty())
        return;
    ScriptContext context = contextOf(document);
    // Keeps the context in use, so that isClosed can still be read after a script has closed the
    // document.
    const Bracket bracket{context};
    const ActingByItself scope{document};
    for (const std::u16string& script : scripts)
        if (!context->isClosed)
            runDocumentScript(document, script);
}

void defineDocumentFunctions(PDDoc document)
{
    const ReadingOnly guard;
    runDocumentScripts(document);
    // Just the script of the open action is run, not the action itself, so nothing else that it
    // would do happens.
    const CosObj action = entryOf(cos::getDocRoot(model::getCosDoc(document)), "OpenAction"_atom);
    if (isEngineEnabled())
        runDocumentScript(document, scriptOf(action));
}

void fillLists(PDDoc document)
{
    // Comes before the flag is set: scripts that run because the context is new don't yet have
    // leave to fill lists. The run below has it.
    contextOf(document); // which defines its functions
    ReadingOnly::mayFillLists = true;
    // Without catchError, a failure would leave the flag on for later scripts.
    catchError([&] { defineDocumentFunctions(document); });
    ReadingOnly::mayFillLists = false;
}

// Nothing is cleared first; the document's scripts simply run again.
void resetDocObjects(PDDoc document, void*)
{
    runDocumentScripts(document);
}

bool actsByItself(PDDoc document)
{
    return std::ranges::find(acting, document) != acting.end();
}

// True for the scripts of the name tree, which run with no occasion of this document, and for its
// open action. While its "WillSave" action runs, the document acts by itself but the occasion has
// another name, so this is false.
bool actsAsItOpens(PDDoc document)
{
    return actsByItself(document)
        && (occasion.document != document || occasion.name == "Open"_atom);
}

void performOpenAction(ViewDoc view)
{
    performDocAction(
        view, "Open"_atom, [](CosObj catalog) { return entryOf(catalog, "OpenAction"_atom); });
}

void performWillSaveAction(ViewDoc view)
{
    performTriggeredAction(view, "WillSave"_atom, "WS"_atom);
}

void performWillPrintAction(ViewDoc view)
{
    performTriggeredAction(view, "WillPrint"_atom, "WP"_atom);
}

void performDidPrintAction(ViewDoc view)
{
    performTriggeredAction(view, "DidPrint"_atom, "DP"_atom);
}

// An event that stands ready is used first. Otherwise the script gets an event of its own, named
// after the occasion if that is of this document, and "Exec" if not. All but the open action count
// as recurring, since a second run would declare their `let` and `const` again.
void runActionScript(PDDoc document, PDAction action)
{
    const std::u16string script = scriptOf(model::getActionCosObj(action));
    if (script.empty() || !isEngineEnabled())
        return;
    ScriptContext context = contextOf(document);
    if (ScriptObject event = preparedEvent(context))
        runIn(context, event, {.text = script, .recurs = true});
    else if (document != occasion.document)
        runInDocEvent(document, "Exec"_atom, {.text = script, .recurs = true});
    else
        runInDocEvent(
            document, occasion.name, {.text = script, .recurs = occasion.name != "Open"_atom});
}

void notifyActionsChanged(PDDoc document)
{
    model::setDocFlags(document, docModified); // scripts are read anew each time they run
}

// When the person gives no answer, `edited` isn't touched; otherwise it gets a copy that is the
// caller's.
bool editScriptInEditor(const char* script, char** edited, bool)
{
    const auto answer = askForScript(fromPDFText(script));
    if (answer)
        *edited = copyForCaller(toMarkedUTF16(*answer));
    return answer.has_value();
}

bool editActionScripts(std::span<const PDAction> actions)
{
    // The list must not be empty. The person sees the first action's script, and the answer
    // replaces the script of all of them.
    const auto answer = askForScript(scriptOf(model::getActionCosObj(actions.front())));
    if (!answer)
        return false;
    const HostText edited = text::newTextFromPlainString(toMarkedUTF16(*answer).c_str());
    std::int32_t length = 0;
    const std::unique_ptr<char, void (*)(void*)> bytes{
        text::copyTextPlainString(edited, &length), support::freeMemory};
    text::destroyText(edited);
    for (const PDAction action : actions) {
        // Each action gets a new string, made in the document that its dictionary belongs to.
        const CosObj dictionary = model::getActionCosObj(action);
        cos::putDictEntry(dictionary, "JS"_atom,
            cos::newString(cos::getObjectDoc(dictionary), false, bytes.get(), length));
    }
    return true;
}

}
