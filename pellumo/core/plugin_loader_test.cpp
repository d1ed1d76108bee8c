#include "pellumo/core/plugin_loader.h"

#include "pellumo/core/atoms.h"
#include "pellumo/testing/host_test.h"

namespace pellumo {
namespace {

class PluginLoaderTest : public HostTest { };

// A plug-in that notes its steps and fails at one of them.
std::string steps;
std::string failing;

template <char step> bool take()
{
    steps += step;
    if (failing == "!" && step == 'i')
        raiseError(errMissingLibrary);
    return failing.find(step) == std::string::npos;
}

bool shake(std::uint32_t version, PluginHandshakeRecord* record)
{
    record->name = internAtom("Tiny");
    record->exportTables = take<'e'>;
    record->importAndRegister = take<'m'>;
    record->init = take<'i'>;
    record->unload = take<'u'>;
    return version == pluginHandshakeVersion && take<'h'>();
}

bool setUp(std::uint32_t, PluginSetupRecord* record)
{
    EXPECT_EQ(record->version, pluginHandshakeVersion);
    EXPECT_TRUE(record->extension);
    EXPECT_EQ(record->core, findTable("Core", 0x40000));
    record->handshake = shake;
    return take<'s'>();
}

std::int32_t enter(std::uint32_t hostVersion, std::uint32_t* version, PluginSetupProc* setup,
    const PluginEntryRecord* record)
{
    EXPECT_TRUE(record->pluginBundle->resourceMap);
    *version = failing == "version" ? 0x10000 : hostVersion;
    *setup = setUp;
    return 1;
}

TEST_F(PluginLoaderTest, EachStepFollowsTheLastAndSaysWhenItFails)
{
    for (auto [fails, expectedSteps, reason] : std::initializer_list<std::array<const char*, 3>>{
             {"", "shemiu", ""},
             {"version", "", "it speaks another version of the handshake"},
             {"s", "s", "the setup failed"},
             {"h", "shu", "the handshake failed"},
             {"e", "sheu", "the export of tables failed"},
             {"m", "shemu", "the import of tables failed"},
             {"i", "shemiu", "the initialisation failed"},
             {"!", "shemiu", "the initialisation ended with host error 0x40000007"},
         }) {
        steps.clear();
        failing = fails;
        EXPECT_EQ(loadPlugin(enter), reason);
        unloadPlugins();
        EXPECT_EQ(steps, expectedSteps) << fails;
    }
    EXPECT_NE(loadPlugin(std::filesystem::path{"/no/such/plugin.so"}), "");
}

}
}
