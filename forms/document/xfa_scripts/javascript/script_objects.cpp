/*
 * Turns a script under a variables element into a library that other scripts reach through its
 * node's wrapper. Scanning decides whether a node is such a script and which names it declares.
 * Compiling then defines the functions on the wrapper and runs the text in the scope of the
 * surrounding container. Later reads, writes and calls are passed on to that scope, so compiling,
 * which sets it, must come before them.
 */
#include "forms/document/xfa_scripts/javascript/script_objects.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_scripts/events/script_events.h"
#include "forms/document/xfa_scripts/javascript/wrapper_members.h"
#include "forms/document/xfa_scripts/javascript/wrappers.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/as_extra.h"

namespace {

XFANodeImpl* containerOf(XFANodeImpl& script)
{
    XFANodeImpl* node = script.getParent();
    // A variables element is passed over even where it counts as a container, so the script runs
    // in the scope of what holds that element.
    while (node && (!node->isContainer() || node->getTag() == XFATag::variables))
        node = node->getParent();
    return node;
}

ScriptValue keyOf(ScriptObject wrapper, const char* name)
{
    return ESHFT.newStringValue(ESHFT.getObjectContext(wrapper), true, name);
}

}

std::unique_ptr<XFAScriptLibrary> ScanXFAScriptObject(XFAObjectImpl& object)
{
    auto* node = object.getTag() == XFATag::script ? castObject<XFANodeImpl>(&object) : nullptr;
    if (!node || GetXFATag(node->getParent()) != XFATag::variables || !node->getAppModel())
        return nullptr;
    auto library = std::make_unique<XFAScriptLibrary>();
    library->text = PeekXFAText(node);
    // A script with no container above it has no scope to run in and is no library. Compiling
    // relies on this when it dereferences containerOf.
    if (library->text.isEmpty() || !containerOf(*node))
        return nullptr;
    ScanXFAScriptDeclarations(*library);
    return library;
}

void CompileXFAScriptObject(ScriptObject wrapper)
{
    XFAScriptLibrary& library = *GetWrappedLibrary(wrapper);
    XFAAppModelImpl& appModel = *GetWrappedAppModel(wrapper);
    const ScriptContext context = ESHFT.getObjectContext(wrapper);
    for (const std::string& name : library.functions)
        ESHFT.defineMethod(wrapper, name.c_str(), CallXFAScriptMethod);
    // Set before the text runs: the script may reach itself through its own name, and such
    // accesses use the scope unchecked.
    library.scope = GetXFAScriptObject(context,
        *containerOf(static_cast<XFANodeImpl&>(*GetWrappedObject(wrapper))), appModel,
        XFAWrapperUse::scriptObject);
    ESHFT.keepObject(wrapper, library.scope, true);

    piDocumentContext* form = FindDocumentContextForModel(appModel);
    if (!form)
        return;
    if (const XFAScriptRun run(*form, true); run) {
        const ScriptObject event = NewHostScriptEvent(*form, XFAActivityCode::docReady);
        ASExtra.putCabAtom(
            static_cast<HostCab>(ESHFT.getPrivateData(event, "Event")), "asName", "Init"_atom);
        ESHFT.runScript(form->getDocument(), library.scope,
            NewFormStringFromXQString(library.text).data(), event, nullptr, true, true);
    }
}

bool IsXFAScriptObjectFunction(ScriptObject wrapper, std::string_view name)
{
    const XFAScriptLibrary* library = GetWrappedLibrary(wrapper);
    return library && library->functions.contains(name);
}

bool IsXFAScriptObjectVariable(ScriptObject wrapper, std::string_view name)
{
    const XFAScriptLibrary* library = GetWrappedLibrary(wrapper);
    // A name that is declared both ways counts as a function.
    return library && library->variables.contains(name) && !library->functions.contains(name);
}

bool GetXFAScriptObjectVariable(ScriptObject wrapper, const char* name, ScriptValue result)
{
    return ESHFT.getProperty(GetWrappedLibrary(wrapper)->scope, keyOf(wrapper, name), result);
}

bool SetXFAScriptObjectVariable(ScriptObject wrapper, const char* name, ScriptValue value)
{
    return ESHFT.setProperty(GetWrappedLibrary(wrapper)->scope, keyOf(wrapper, name), value);
}

bool CallXFAScriptObjectFunction(
    ScriptObject wrapper, const char* name, ScriptObject arguments, ScriptValue result)
{
    // Goes to the scope, because on the wrapper the same name is CallXFAScriptMethod, which would
    // come straight back here.
    return ESHFT.callMethod(GetWrappedLibrary(wrapper)->scope, name, arguments, result);
}
