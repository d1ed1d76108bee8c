/*
 * Keeps what plug-ins register with the script engine and calls it when the host needs it. The
 * register functions fill one shared record with bare function pointers. The others read it to add
 * members to an object, prepare a context, make an object by its class name, or list and store
 * named scripts. Errors raised by member creators and global initializers are caught here, one
 * call at a time, while those of the other callbacks go on to the caller.
 */
#include "pellumo/script/registrations.h"

#include "pellumo/core/errors.h"
#include "pellumo/script/engine.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"

#include <algorithm>
#include <map>
#include <memory>

namespace pellumo::script {
namespace {

struct ScriptSource {
    ScriptSourceEnumerator enumerate;
    ScriptSourceStore store;
    void* data;
};

struct Registrations {
    std::multimap<std::string, ScriptMembersCreator> membersCreators;
    std::vector<ScriptGlobalInitializer> initializers;
    std::map<std::string, ScriptObjectCreator> objectCreators;
    std::map<std::string, ScriptSource> scriptSources;
    std::map<std::string, ScriptStringSource> stringSources;
};
// A reference to a record that is not destroyed at exit, so it stays usable while other static
// objects are being taken down.
Registrations& registered = *new Registrations;

ScriptObject newCosObject(
    ScriptContext context, const char* className, const ScriptCosObjRecord& record)
{
    ScriptObject object = newObjectOfClass(context, true, className, nullptr);
    if (!object)
        return nullptr;
    attachObjectData(object, record.document);
    // The script object owns this copy of the handle. The finalizer deletes it, and clears the
    // entry so that no stale pointer is left behind.
    setPrivateData(object, "CosObj", new CosObj{record.object});
    setFinalizer(object, [](ScriptObject ended) {
        delete static_cast<CosObj*>(getPrivateData(ended, "CosObj"));
        setPrivateData(ended, "CosObj", nullptr);
        return true;
    });
    return object;
}

}

void registerDocObjectCreator(ScriptMembersCreator creator, const char* className, std::int32_t)
{
    // One class can have several creators. They run in the order in which they were registered.
    registered.membersCreators.emplace(className, creator);
}

void registerGlobalInitializer(ScriptGlobalInitializer initializer, std::int32_t, std::int32_t)
{
    registered.initializers.push_back(initializer);
}

void registerObjectCreator(ScriptObjectCreator creator, const char* className)
{
    // Here a second registration for the same class replaces the first, as it does for script and
    // string sources.
    registered.objectCreators[className] = creator;
}

void registerScriptSource(
    ScriptSourceEnumerator enumerate, ScriptSourceStore store, const char* name, void* data)
{
    registered.scriptSources[name] = {enumerate, store, data};
}

void registerStringSource(const char* name, ScriptStringSource source, std::int32_t)
{
    registered.stringSources[name] = source;
}

void forgetRegistrations()
{
    registered = {};
}

void addPluginMembers(ScriptObject object)
{
    const auto [first, last] = registered.membersCreators.equal_range(object->hostClass->name);
    for (auto entry = first; entry != last; ++entry)
        catchError([&] { entry->second(object->context, object); });
}

void runGlobalInitializers(ScriptContext context)
{
    // Goes through a copy, since an initializer may register another one, and growing the vector
    // would invalidate the loop's iterators.
    for (const ScriptGlobalInitializer initializer : std::vector{registered.initializers})
        catchError([&] { initializer(context); });
    pendingException().reset();
}

ScriptObject newObjectFromCreator(ScriptContext context, const char* className, void* record)
{
    // These two names win over any creator registered for them, and their record must be a
    // ScriptCosObjRecord. An unknown class gives null.
    if (const std::string_view name = className; name == "Icon" || name == "CosObj")
        return newCosObject(context, className, *static_cast<ScriptCosObjRecord*>(record));
    const auto creator = registered.objectCreators.find(className);
    return creator == registered.objectCreators.end() ? nullptr : creator->second(context, record);
}

std::vector<NamedScript> listScripts(PDDoc document)
{
    std::vector<NamedScript> scripts;
    for (const auto& [sourceName, source] : registered.scriptSources) {
        const char* name = nullptr;
        const char* text = nullptr;
        PDAction action = nullptr;
        // Each source is asked until it answers false. Its texts are converted before the next
        // call, so its pointers need to last no longer than that.
        while (source.enumerate(&text, &name, &action, document, source.data))
            scripts.push_back({toUTF8(fromPDFText(name)), action, toUTF8(fromPDFText(text))});
    }
    return scripts;
}

bool storeScript(PDDoc document, const std::string& name, const std::string& script)
{
    const std::string nameText = toMarkedUTF16(fromUTF8(name.c_str()));
    const std::string scriptText = toMarkedUTF16(fromUTF8(script.c_str()));
    // Sources are tried in the order of their names until one accepts. The pointers are made anew
    // for each, because a source gets their addresses and could change them.
    return std::ranges::any_of(registered.scriptSources, [&](const auto& source) {
        const char* namePointer = nameText.c_str();
        const char* scriptPointer = scriptText.c_str();
        return source.second.store(&scriptPointer, &namePointer, document);
    });
}

std::optional<std::string> lookUpString(const std::string& source, const std::string& key)
{
    const auto found = registered.stringSources.find(source);
    // Made before the lookup and destroyed on every way out, whether or not the source has filled
    // it.
    const std::unique_ptr<HostTextRecord, void (*)(HostText)> text{
        newTextOf({}), text::destroyText};
    if (found == registered.stringSources.end() || !found->second(key.c_str(), text.get()))
        return std::nullopt;
    return utf8Of(text.get());
}

}
