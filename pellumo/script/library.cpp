/*
 * Fills a new script context with the objects and functions that forms expect. `installIntrinsics`
 * comes first, because `installLibrary` and the hooks work through `callIntrinsic`. The library
 * then adds its native objects, runs its script files in order, and lets plug-ins add members
 * last. A file that fails ends the installation with an error.
 */
#include "pellumo/core/errors.h"
#include "pellumo/script/console.h"
#include "pellumo/script/engine.h"
#include "pellumo/script/limits.h"
#include "pellumo/support/support.h"
#include "system/bundle.h"
#include "system/locale.h"

#include <cstring>
#include <fstream>
#include <map>
#include <sstream>
#include <utility>

// What every scope starts with. Most of it is written in the language itself, and stands in
// resources/script-library/.

namespace pellumo::script {
namespace {

// Each builds on those before it.
constexpr const char* libraryFiles[]
    = {"names.js", "checks.js", "numbers.js", "printf.js", "dates.js", "masks.js"};

[[noreturn]] void raiseUnusable(ScriptContext context, const char* file)
{
    // A stopped context fails with any file, so the blame goes to the time used up and not to the
    // file.
    if (context->isStopped)
        pellumo::raiseError(support::registerErrorString(
            0, "Other scripts have taken too long, and left no time for its own. Try it again."));
    pellumo::raiseError(errMissingLibrary, file);
}

// Each file is one expression.
Value evaluateFile(ScriptContext context, const char* name, int firstLine)
{
    static auto& sources = *new std::map<std::string, std::u16string>;
    std::u16string& source = sources[name];
    // The text is read once and shared by all contexts. An empty one is read again next time, so a
    // file that was missing can still be found.
    if (source.empty()) {
        std::ostringstream text;
        text << std::ifstream{os::mainBundle().resources / "script-library" / name}.rdbuf();
        source = fromUTF8(text.str().c_str());
    }
    auto value = evaluate(context, source, nullptr, firstLine);
    // A missing file ends here too: its text is empty, and so its value is no object.
    if (!value || getValueType(&*value) != ScriptType::object)
        raiseUnusable(context, name);
    return *value;
}

HeldObject addGlobalObject(ScriptContext context, const char* name, const char* className)
{
    HeldObject object = newHostObject(context, className);
    setObjectClassName(context, object, className);
    Value key = textValue(context, name), value{context, object};
    setProperty(context->global, &key, &value);
    return object;
}

bool printLine(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue)
{
    const char* message = "";
    if (!takeArguments(
            object, name, arguments, {{"cMessage", ParameterType::string, false, true, &message}}))
        return false;
    const int line = callingLine(object->context);
    // Lines below `consoleFirstLine` are a form's, and `mayTell` limits those. A message over the
    // limit is dropped, and the script goes on as if it had been printed.
    if (line < consoleFirstLine && !mayTell(std::strlen(message)))
        return true;
    // Makes the default output word the message as a form's alert. The former value is put back
    // below, since printing can be nested.
    const bool before
        = std::exchange(isFormPrinting(), object->context->document && line < libraryFirstLine);
    printToConsole(message);
    isFormPrinting() = before;
    return true;
}

}

void installIntrinsics(ScriptContext context)
{
    context->intrinsics
        = std::get<HeldObject>(evaluateFile(context, "intrinsics.js", hostFirstLine).content)
              ->engine;
    // The context keeps a bare engine reference, which the collector does not see without this.
    js().JSValueProtect(context->engine, context->intrinsics);
}

void installLibrary(ScriptContext context)
{
    ScriptObject global = context->global;
    const HeldObject app = addGlobalObject(context, "app", "App");
    const HeldObject util = addGlobalObject(context, "util", "Util");
    addGlobalObject(context, "global", "Global");
    defineMethod(addGlobalObject(context, "console", "Console"), "println", printLine);
    defineAppMembers(app);
    // A context without a document has no Doc members in its global scope.
    if (context->document) {
        setObjectClassName(context, global, "Doc");
        defineDocMembers(global);
    }
    const Value locale = textValue(context, os::userLocale());
    // Each file is evaluated anew in this context; only its text is shared.
    for (const char* file : libraryFiles)
        if (!callIntrinsic(
                context, u"install", {evaluateFile(context, file, libraryFirstLine), locale}))
            raiseUnusable(context, file);

    addPluginMembers(global);
    addPluginMembers(app);
    addPluginMembers(util);
    // Plug-ins call methods of `app` in events that have more rights than a form's.
    finishObject(context, app);
    setPropertyFlag(global, "app", true);
    setPropertyOption(global, "app", true);
}

}
