#include "pellumo/core/plugin_loader.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/core/notifications.h"
#include "pellumo/core/tables.h"
#include "pellumo/model/model.h"
#include "pellumo/net/net.h"
#include "pellumo/script/script.h"
#include "pellumo/security/security.h"
#include "pellumo/tracker/panel.h"
#include "pellumo/ui/authoring/authoring_handlers.h"
#include "pellumo/ui/hands.h"
#include "pellumo/ui/host_commands.h"
#include "pellumo/view/comments_in_data.h"
#include "pellumo/view/view.h"
#include "system/bundle.h"

#include <cstdio>
#include <deque>
#include <dlfcn.h>

struct ExtensionIDRecord {
    Bundle bundle;
    PluginHandshakeRecord procs;
};

namespace pellumo {
namespace {

std::deque<ExtensionIDRecord> plugins; // a deque: they are known by their addresses

Bundle describe(const os::Bundle& bundle)
{
    return {bundle.resources.c_str(), os::openResourceMap(bundle)};
}

// Runs one step of the start. What ended it when it failed, else an empty text.
template <class Step> std::string attempt(const char* name, Step&& step)
{
    bool succeeded = false;
    const std::int32_t code = catchError([&] { succeeded = step(); });
    if (code) {
        char reason[64];
        std::snprintf(reason, sizeof reason, "%s ended with host error 0x%08X", name,
            static_cast<unsigned>(code));
        return reason;
    }
    return succeeded ? std::string{} : std::string{name} + " failed";
}

}

std::string loadPlugin(PluginMainProc entryPoint)
{
    static const Bundle host = describe(os::mainBundle());
    ExtensionIDRecord& plugin = plugins.emplace_back();
    plugin.bundle = describe(os::bundleOf(reinterpret_cast<const void*>(entryPoint)));

    PluginEntryRecord entry;
    entry.pluginBundle = &plugin.bundle;
    entry.hostBundle = &host;
    std::uint32_t version = 0;
    PluginSetupProc setup = nullptr;
    PluginSetupRecord record;
    record.extension = &plugin;
    record.core = findTable("Core", 0);
    PluginHandshakeRecord& procs = plugin.procs;

    const auto start = [&] {
        if (std::string failure = attempt("the entry point",
                [&] {
                    return entryPoint(pluginHandshakeVersion, &version, &setup, &entry) && setup;
                });
            !failure.empty())
            return failure;
        if (version != pluginHandshakeVersion)
            return std::string{"it speaks another version of the handshake"};
        if (std::string failure
            = attempt("the setup", [&] { return setup(version, &record) && record.handshake; });
            !failure.empty())
            return failure;
        if (std::string failure
            = attempt("the handshake", [&] { return record.handshake(version, &procs); });
            !failure.empty())
            return failure;
        for (const auto& [name, step] : {std::pair{"the export of tables", procs.exportTables},
                 std::pair{"the import of tables", procs.importAndRegister},
                 std::pair{"the initialisation", procs.init}})
            if (std::string failure = attempt(name, [&] { return !step || step(); });
                !failure.empty())
                return failure;
        return std::string{};
    };
    std::string failure = start();
    if (failure.empty()) {
        script::announceToPlugins();
        net::announceToPlugins();
        security::announceToPlugins();
        ui::startCommandHandlers();
        view::exchangeCommentsWithData();
        view::announceOpenDocs(&plugin);
    }
    return failure;
}

std::string loadPlugin(const std::filesystem::path& module)
{
    void* library = dlopen(module.c_str(), RTLD_LAZY | RTLD_LOCAL);
    if (!library)
        return dlerror();
    void* entryPoint = dlsym(library, "PeluPluginMain");
    if (!entryPoint)
        return "it exports no PeluPluginMain";
    return loadPlugin(reinterpret_cast<PluginMainProc>(entryPoint));
}

void unloadPlugins()
{
    tracker::endTracker();
    hostNotifications().send(HostNotification::willEndHost);
    ui::closeAllWindows();
    ui::endAuthoringHandlers();
    hostNotifications().send(HostNotification::willUnloadPlugins);
    script::releasePlugins();
    net::releasePlugins();
    ui::releaseCommandHandlers();
    while (!plugins.empty()) {
        if (const auto unload = plugins.back().procs.unload)
            catchError([&] { unload(); });
        plugins.pop_back();
    }
    model::destroyActionHandlers(); // plug-ins gave them away for good
}

}
