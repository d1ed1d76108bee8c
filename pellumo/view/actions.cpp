/*
 * Carries out the actions of a document and keeps the handlers that do it. performAction follows a
 * chain through its "Next" entries and gives each action to the newest handler of its type; named
 * actions go on to performCommand. One registry serves both performing and editing, and the
 * built-in handlers enter it by the same registerActionHandler as those of plug-ins. Handlers run
 * within a CallScope, so a document that one of them closes lives on until the outermost scope
 * ends.
 */
#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/script.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/action_editors.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/commands.h"
#include "pellumo/view/destinations.h"
#include "pellumo/view/input.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <cstring>
#include <ctime>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

// What a ViewActionHandler points to. The procedures and the title are copies; clientData is
// handed back to the procedures as it came and stays the business of whoever registered it.
struct ViewActionHandlerRecord {
    ViewActionProcs procs;
    void* clientData;
    std::string title;
};

namespace pellumo::view {

using model::entryOf;
using model::isKind;

namespace {

// Handles stay valid when another handler takes the type over: the new one may call the old one.
std::map<Atom, std::vector<std::unique_ptr<ViewActionHandlerRecord>>>& handlers()
{
    // Made at the first call, so that a handler can be registered at any time, even while other
    // statics are being set up.
    static std::map<Atom, std::vector<std::unique_ptr<ViewActionHandlerRecord>>> registered;
    return registered;
}

void goToDestination(ViewDoc document, CosObj destination)
{
    // A destination that is not found leaves the view where it is.
    if (const auto target = findDestination(getPDFDocument(document), destination))
        goToPage(getPageView(document), target->page);
}

void performGoTo(void*, PDAction action, ViewDoc document)
{
    goToDestination(document, entryOf(model::getActionCosObj(action), "D"_atom));
}

// Whoever has pressed a button for it waits for something to happen.
void tellOfMissing(const char* what)
{
    if (isHandlingInput())
        ui::showNote(std::string{"This program can't "} + what);
}

void performNamed(void*, PDAction action, ViewDoc document)
{
    const CosObj name = entryOf(model::getActionCosObj(action), "N"_atom);
    if (!isKind(name, CosKind::name))
        return;
    const std::string command = atomName(cos::getNameAtom(name));
    // The command is tried first. Of the names that performCommand does not know, only "Find" gets
    // a note; the others pass in silence.
    if (!performCommand(document, command) && command == "Find")
        tellOfMissing("open a window to search the document.");
}

void performJavaScript(void*, PDAction action, ViewDoc document)
{
    script::runActionScript(getPDFDocument(document), action);
}

bool editJavaScript(void*, ViewDoc, PDAction* actions, std::int32_t count)
{
    return count > 0 && script::editActionScripts({actions, actions + count});
}

void performURI(void*, PDAction action, ViewDoc)
{
    const CosObj address = entryOf(model::getActionCosObj(action), "URI"_atom);
    if (!isKind(address, CosKind::string))
        return;
    // The text belongs to this function, which frees it as soon as the UTF-8 copy is made.
    HostText text = text::newTextFromPlainString(cos::getStringBytes(address, nullptr));
    const std::string url = ui::toUTF8(text);
    text::destroyText(text);
    if (!url.empty())
        ui::person().openURL(url);
}

// Targets given by name are fields, which only a forms plug-in knows; it puts its own handler here.
void performHide(void*, PDAction action, ViewDoc)
{
    const CosObj dictionary = model::getActionCosObj(action);
    const CosObj hide = entryOf(dictionary, "H"_atom);
    // Hiding is the default: a missing "H", or one that is no boolean, counts as true, and only an
    // explicit false shows the target.
    const bool hides = !isKind(hide, CosKind::boolean) || cos::getBoolean(hide);
    const auto change = [hides](CosObj target) {
        if (!isKind(target, CosKind::dictionary))
            return;
        PDAnnot annotation = model::annotFromCosObj(target);
        // Only the hidden bit changes; the other flags go back as they were read.
        const std::uint32_t flags = model::getAnnotFlags(annotation);
        model::setAnnotFlags(annotation, hides ? flags | annotHidden : flags & ~annotHidden);
    };
    // One target or an array of them. Whatever is no dictionary, such as a name in a string, is
    // passed over by the lambda.
    const CosObj target = entryOf(dictionary, "T"_atom);
    if (isKind(target, CosKind::array))
        for (std::int32_t i = 0; i < cos::getArrayLength(target); ++i)
            change(cos::getArrayItem(target, i));
    else
        change(target);
}

// A registered handler comes before the notes below, so a plug-in that handles "Launch" or "GoToR"
// takes their place. A handler without a perform procedure does nothing, and so does a type that
// is neither handled nor listed here.
void performOne(ViewDoc document, CosObj object)
{
    PDAction action = model::actionFromCosObj(object);
    if (!isKind(object, CosKind::dictionary)) { // a destination stands for the way to it
        goToDestination(document, object);
    } else if (ViewActionHandler handler = getActionHandlerByType(model::getActionType(action))) {
        if (handler->procs.perform)
            handler->procs.perform(handler->clientData, action, document);
    } else if (const Atom type = model::getActionType(action);
               type == internAtom("GoToR") || type == internAtom("GoToE")) {
        tellOfMissing("lead from a form to another document.");
    } else if (type == internAtom("Launch")) {
        tellOfMissing("start other programs or open their files.");
    }
}

void performChain(ViewDoc document, CosObj first)
{
    // A thousand resets of a large form take no more than some bytes each.
    constexpr std::clock_t longest = std::clock_t{20} * CLOCKS_PER_SEC;
    const std::clock_t start = std::clock();
    // Actions may lead back to each other. In a chain from A to B and back to A, the second A is
    // found here and skipped, which ends the loop.
    std::set<CosObj> done;
    // A stack instead of recursion, so that a long chain does not use up the call stack.
    std::vector ahead{first};
    while (!ahead.empty()) {
        const CosObj action = ahead.back();
        ahead.pop_back();
        if (!done.insert(action).second)
            continue;
        // Looked at between actions only: one that is running is never cut short, but nothing
        // after it starts once the time is up.
        if (std::clock() - start > longest) {
            constexpr std::int32_t warningIcon = 2;
            ui::person().answerAlert(
                {.message = "What this form does takes too long. The rest of it was left out.",
                    .icon = warningIcon,
                    .buttons = {"OK"}});
            return;
        }
        // What follows is read first: the action may change the form it stands in.
        const CosObj next = entryOf(action, "Next"_atom);
        // An array goes on the stack from its end, so that its first action is taken off first.
        // For "Next" [B C], C is pushed, then B; B and all that follows from it run before C.
        if (isKind(next, CosKind::dictionary))
            ahead.push_back(next);
        else if (isKind(next, CosKind::array))
            for (std::int32_t i = cos::getArrayLength(next); i-- > 0;)
                ahead.push_back(cos::getArrayItem(next, i));
        performOne(document, action);
    }
}

}

// Pages count from 0. In a document of five pages last is 4, and "NextPage" on page 4 gives min(5,
// 4), so the view stays there. The answer says that the name is known, not that the command has
// succeeded.
bool performCommand(ViewDoc document, const std::string& name)
{
    PageView pageView = getPageView(document);
    const std::int32_t page = getCurrentPageNum(pageView);
    const std::int32_t last = model::getPageCount(getPDFDocument(document)) - 1;
    if (name == "FirstPage")
        goToPage(pageView, 0);
    else if (name == "LastPage")
        goToPage(pageView, last);
    else if (name == "NextPage")
        goToPage(pageView, std::min(page + 1, last));
    else if (name == "PrevPage")
        goToPage(pageView, std::max(page - 1, 0));
    else if (name == "Close")
        closeForForm(document);
    else if (name == "Print")
        ui::reportErrors([&] {
            PrintParams params;
            requestPrint(document, params);
        });
    else if (name == "SaveAs")
        saveDocAs(document);
    else
        return false;
    return true;
}

// The new record goes to the end of the list for its type and thereby takes the type over. Earlier
// ones stay in place, as do the handles to them.
void registerActionHandler(
    const ViewActionProcs* procs, void* clientData, const char* type, const char* title)
{
    auto record = std::make_unique<ViewActionHandlerRecord>();
    // The size that the caller states bounds the copy. A shorter structure leaves the remaining
    // procedures at their initial values, and of a longer one the surplus is cut off.
    std::memcpy(&record->procs, procs, std::min<std::size_t>(procs->size, sizeof record->procs));
    record->clientData = clientData;
    record->title = title ? title : type;
    handlers()[internAtom(type)].push_back(std::move(record));
}

ViewActionHandler getActionHandlerByType(Atom type)
{
    const auto found = handlers().find(type);
    // back() needs no check: a type gets its list together with its first record, and no record is
    // ever removed.
    return found == handlers().end() ? nullptr : found->second.back().get();
}

const ViewActionProcs* getActionHandlerProcs(ViewActionHandler handler)
{
    return handler ? &handler->procs : nullptr;
}

// Only the newest handler of a type counts: when it has no editor the type is left out, even if an
// earlier handler has one.
std::vector<Atom> editableActionTypes()
{
    std::vector<Atom> types;
    for (const auto& [type, records] : handlers())
        if (records.back()->procs.editProperties)
            types.push_back(type);
    // The map is ordered by atom, which means nothing to a reader, hence the sorting by title.
    std::ranges::sort(types, {}, titleOfActionType);
    return types;
}

std::string titleOfActionType(Atom type)
{
    const ViewActionHandler handler = getActionHandlerByType(type);
    return handler ? handler->title : type == Atom::none ? "Unknown action" : atomName(type);
}

bool editActions(ViewDoc document, Atom type, std::span<PDAction> actions)
{
    const ViewActionHandler handler = getActionHandlerByType(type);
    if (!handler || !handler->procs.editProperties)
        return false;
    // The editor may close the document; the scope keeps it alive until the editor has returned.
    // Unlike callOut, this does not catch host errors: they go on to the caller.
    CallScope scope;
    return handler->procs.editProperties(
        handler->clientData, document, actions.data(), static_cast<std::int32_t>(actions.size()));
}

void performAction(ViewDoc document, PDAction action)
{
    if (!document || !model::isActionValid(action))
        return;
    // Spans the whole chain, so that the actions after one that closes the document still have a
    // document to work on.
    CallScope scope;
    performChain(document, model::getActionCosObj(action));
}

// Has to run before plug-ins register theirs: the latest handler wins, and these would otherwise
// cover them.
void registerOwnActions()
{
    // Built-in handlers need no client data, so all are registered with null; those without an
    // editor do not show up among the editable types.
    const auto add = [](const char* type, const char* title, auto perform,
                         decltype(ViewActionProcs::editProperties) edit = nullptr) {
        ViewActionProcs procs;
        procs.editProperties = edit;
        procs.perform = perform;
        registerActionHandler(&procs, nullptr, type, title);
    };
    add("GoTo", "Go to a page view", performGoTo);
    add("Named", "Execute a menu item", performNamed);
    add("URI", "Open a web link", performURI);
    add("JavaScript", "Run a JavaScript", performJavaScript, editJavaScript);
    add("Hide", "Show/hide a field", performHide);
}

}
