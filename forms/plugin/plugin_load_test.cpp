#include "forms/fields/support/forms_state.h"
#include "forms/host/files/path.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/host_tables.h"
#include "forms/host/tables/notifications.h"
#include "forms/plugin/plugin.h"
#include "pellumo/api/errors.h"
#include "pellumo/core/plugin_loader.h"
#include "pellumo/testing/host_test.h"

#include <map>
#include <string>
#include <vector>

namespace {

// Stands in front of the host's Core.getTable while it lives, and can hide tables from the plug-in.
class TableRequests {
public:
    TableRequests()
        : before_(CoreTable::routines[Core.getTable.number])
    {
        asked.clear();
        newest.clear();
        original = reinterpret_cast<decltype(Core.getTable)::Routine>(before_);
        CoreTable::routines[Core.getTable.number] = reinterpret_cast<TableRoutine>(getTable);
    }
    ~TableRequests() { CoreTable::routines[Core.getTable.number] = before_; }
    TableRequests(const TableRequests&) = delete;
    TableRequests& operator=(const TableRequests&) = delete;

    // The host has the table at no later version; 0 hides it.
    static inline std::map<std::string, std::uint32_t> newest;
    static inline std::vector<std::string> asked; // "Cos 50000"

private:
    static HostTable getTable(Atom name, std::uint32_t version)
    {
        const char* text = Core.getAtomString(name);
        char request[64];
        std::snprintf(request, sizeof request, "%s %X", text, static_cast<unsigned>(version));
        asked.push_back(request);
        const auto limited = newest.find(text);
        return limited != newest.end() && version > limited->second ? nullptr
                                                                    : original(name, version);
    }

    static inline decltype(Core.getTable)::Routine original;
    TableRoutine before_;
};

class PluginLoadTest : public pellumo::HostTest {
protected:
    void TearDown() override { pellumo::connectTables(); }

    static bool setUp()
    {
        PluginSetupRecord record;
        record.core = CoreTable::routines;
        return PluginSetup(pluginHandshakeVersion, &record);
    }
};

}

TEST_F(PluginLoadTest, BothSidesAgreeOnTheOlderHandshake)
{
    for (const auto& [hostVersion, expected] :
        {std::pair{0x30000U, 0x20000U}, std::pair{0x10000U, 0x10000U}}) {
        std::uint32_t version = 0;
        PluginSetupProc setup = nullptr;
        const PluginEntryRecord entry;
        EXPECT_EQ(PeluPluginMain(hostVersion, &version, &setup, &entry), 1);
        EXPECT_EQ(version, expected);
        PluginSetupRecord record;
        record.version = version;
        record.core = CoreTable::routines;
        EXPECT_EQ(setup(version, &record), version == pluginHandshakeVersion);
    }
}

TEST_F(PluginLoadTest, TheLoadEndsWhereATableIsMissingOrTooOld)
{
    EXPECT_TRUE(setUp());
    TableRequests host;
    host.newest = {{"PeluSupport", 0x60000}};
    EXPECT_FALSE(setUp());
    host.newest = {{"PDSRead", 0x50000}};
    EXPECT_FALSE(setUp());
    host.newest = {};
    EXPECT_TRUE(setUp());
    host.newest = {{"PDFRPriv", 0}};
    EXPECT_FALSE(AcquireFurtherTables());

    host.newest = {{"InetAxes", 0}, {"Spell", 0}};
    host.asked.clear();
    EXPECT_TRUE(AcquireFurtherTables());
    EXPECT_FALSE(Spell);
    for (const std::string& request : host.asked)
        EXPECT_FALSE(request.starts_with("PeluSpider")) << request;

    host.newest = {{"ESHFT", 0}};
    ESHFTTable::routines = nullptr;
    EXPECT_FALSE(PluginInit());
    EXPECT_EQ(formsState, nullptr);
}

TEST_F(PluginLoadTest, VersionsThatTheHostCannotTellAreTriedFromTheNewest)
{
    EXPECT_TRUE(setUp());
    constexpr int getTableVersion = PeluSupport.getTableVersion.number;
    const TableRoutine before = PeluSupportTable::routines[getTableVersion];
    PeluSupportTable::routines[getTableVersion]
        = reinterpret_cast<TableRoutine>(+[](HostTable) -> std::uint32_t { return 0xFFFFFFFF; });

    TableRequests host;
    host.newest = {{"Cos", 0x40000}};
    EXPECT_EQ(AcquireHostTable("Cos", 0x40000).version, 0x40000U);
    EXPECT_EQ(host.asked,
        (std::vector<std::string>{
            "Cos 40000", "Cos 50001", "Cos 50000", "Cos 40005", "Cos 40000"}));
    EXPECT_EQ(AcquireHostTable("Cos", 0x50000).table, nullptr);
    // Newer than all known ones: taken as it came.
    EXPECT_EQ(AcquireHostTable("PDFRPriv", 0xA0000).version, 0x50001U);
    PeluSupportTable::routines[getTableVersion] = before;
}

TEST_F(PluginLoadTest, RunsInTheHostAndServesOtherPlugins)
{
    // Somebody else serves a table called "XFA".
    static const auto otherXFA = [](ExtensionID, std::uint32_t) { return CosTable::routines; };
    ASSERT_TRUE(PeluSupport.registerTableServer("XFA", otherXFA));

    ASSERT_EQ(pellumo::loadPlugin(PeluPluginMain), "");
    const auto find = [](const char* name, std::uint32_t version) {
        return Core.getTable(Core.atomFromString(name), version);
    };
    EXPECT_EQ(find("XFA", 2), CosTable::routines);
    EXPECT_EQ(find("$XFA", 2), XFATable::routines);
    EXPECT_EQ(find("$XFA", 1), XFATable::routines);
    EXPECT_EQ(find("$XFA", 3), nullptr);
    EXPECT_EQ(find("Forms", 0x10002), FormsTable::routines);
    EXPECT_EQ(find("PeluTextServices", 0x10001), nullptr);
    EXPECT_NE(find("PeluTextServices", 0x10000), nullptr);
    EXPECT_EQ(find("FormsPrivateHFT", 0x10000), FormsPrivateHFTTable::routines);

    EXPECT_EQ(tryHost([] { FormsPrivate.unsupported5(); }), errNotSupported);
    EXPECT_FALSE(XFA.setRenderingEnabled(nullptr, true));
    EXPECT_NE(
        Forms.addNotificationListener(FormsNotification::FieldWasAdded, nullptr, nullptr, nullptr),
        0xFFFFFFFF);
    EXPECT_NE(formsState, nullptr);

    // Saving goes through the plug-in and on to the host.
    const PDDoc document = CoreTool.newScratchDoc();
    CAS::Path file;
    file.makeTempFile(false);
    SaveParams params;
    params.flags = SaveParams::full;
    params.path = file.handle();
    PDModel.saveWithParams(document, &params);
    EXPECT_TRUE(file.isFile());
    file.removeFile();
    PDModel.closeDoc(document);

    pellumo::unloadPlugins();
    EXPECT_EQ(formsState, nullptr);
    EXPECT_EQ(AddFormsNotificationListener(FormsNotification::FieldWasAdded, nullptr), 0xFFFFFFFF);
}
