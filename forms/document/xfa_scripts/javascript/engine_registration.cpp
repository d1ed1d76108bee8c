/*
 * Introduces forms to the script engine: it defines `xfa` and two constant values on the global
 * object of a script context, and lists the JavaScript of a form. RegisterXFAScripting merely asks
 * to be told when the engine is ready, and that notification then registers the callbacks that do
 * the work. A listing is pulled one script per call, with the rest waiting in a queue that the
 * calls share.
 */
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_scripts/javascript/escript_handler.h"
#include "forms/document/xfa_scripts/javascript/wrapper_members.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"

#include <deque>

namespace {

constexpr const char* engineIsReady = "EScript:JS";
constexpr double scriptingVersion = 3.5;

struct ListedScript {
    FormString text;
    FormString label;
};
// While a listing runs: the one that was handed out last, and those to come.
auto& listing = *new std::deque<ListedScript>;

xqString withCarriageReturns(std::string_view text)
{
    std::string converted;
    // append hands back the string, so the byte itself follows in either case: "a\nb" becomes
    // "a\r\nb".
    for (const char byte : text)
        converted.append(byte == '\n' ? "\r" : "") += byte;
    return xqString(converted);
}

// A missing holder, a holder without a script and a script in another language add nothing to the
// queue, so callers pass on what they find unchecked.
void listScript(XFANodeImpl& owner, XFANodeImpl* holder, const xqString& activity)
{
    XFANodeImpl* script = nullptr;
    if (holder)
        script = holder->getTag() == XFATag::event ? holder->peekOneOfChild()
                                                   : holder->peekElement(XFATag::script);
    if (GetXFATag(script) == XFATag::script
        && script->getText(XFATag::contentType) == "application/x-javascript")
        listing.push_back({NewFormStringFromXQString(withCarriageReturns(PeekXFAText(script))),
            NewFormStringFromXQString(MakeXFAScriptLabel(owner, activity))});
}

// A node's own scripts come before those of the containers in it. Containers other than fields and
// subforms add none of their own, but are still searched.
void listScripts(XFANodeImpl& node)
{
    const bool isField = node.getTag() == XFATag::field;
    if (isField) {
        listScript(node, node.peekElement(XFATag::calculate), "calculate"_xq);
        listScript(node, node.peekElement(XFATag::validate), "validate"_xq);
    }
    if (isField || node.getTag() == XFATag::subform)
        for (XFANodeImpl* child : node.children())
            if (child->getTag() == XFATag::event)
                listScript(node, child, child->getText(XFATag::activity));
    for (XFANodeImpl* child : node.children())
        if (child->isContainer())
            listScripts(*child);
}

// The caller gets bare pointers into the front entry, which therefore stays in the queue until the
// next call. With two scripts, the first call fills the queue and gives one, the second drops it
// and gives the other, and the third drops that and returns false.
bool EnumerateXFAScripts(const char** script, const char** name, PDAction*, PDDoc document, void*)
{
    if (!listing.empty())
        listing.pop_front();
    else if (const piDocumentContext* form = FindDocumentContext(document))
        if (const XFANode model = form->getFormModel())
            guardCallback([&] { listScripts(*model); });
    if (listing.empty())
        return false;
    *script = listing.front().text.data();
    *name = listing.front().label.data();
    return true;
}

void defineHidden(ScriptObject object, const char* name, ScriptGetter getter)
{
    ESHFT.defineGetter(object, name, getter);
    ESHFT.setPropertyAttributes(object, name, false);
}

bool InitXFAGlobals(ScriptContext context)
{
    const ScriptObject global = ESHFT.getGlobalObject(context);
    defineHidden(global, "xfa_installed", [](ScriptObject, const char*, ScriptValue result) {
        ESHFT.setBoolResult(result, true);
        return true;
    });
    defineHidden(global, "xfa_version", [](ScriptObject, const char*, ScriptValue result) {
        ESHFT.setNumberResult(result, scriptingVersion);
        return true;
    });
    // The scope may be older than the form. It is undefined while there is none.
    if (ESHFT.getObjectDoc(global))
        defineHidden(global, "xfa", GetXFARootProperty);
    return true;
}

void OnEngineReady(void*, void*)
{
    // Names the same callback and data as the registration did. It goes first, so that a later
    // announcement doesn't register the callbacks again.
    PeluView.unregisterNamedNotification(engineIsReady, hostCallback<OnEngineReady>(), nullptr);
    ESHFT.registerGlobalInitializer(hostCallback<InitXFAGlobals>(), 0, 0);
    ESHFT.registerScriptSource(hostCallback<EnumerateXFAScripts>(),
        hostCallback<[](const char**, const char**, PDDoc) { return false; }>(), "XFA", nullptr);
}

}

void RegisterXFAScripting()
{
    if (ESHFT)
        PeluView.registerNamedNotification(engineIsReady, hostCallback<OnEngineReady>(), nullptr);
}
