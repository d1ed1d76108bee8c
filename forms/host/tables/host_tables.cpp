#include "forms/host/tables/host_tables.h"

#include "pellumo/api/access.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/comments.h"
#include "pellumo/api/core.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/doravizur_urovar.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/ewh_priv.h"
#include "pellumo/api/feat_hft.h"
#include "pellumo/api/inet_axes.h"
#include "pellumo/api/macintosh.h"
#include "pellumo/api/page_pde_content.h"
#include "pellumo/api/pd3d.h"
#include "pellumo/api/pd_metadata.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pd_sys_font.h"
#include "pellumo/api/pdf_consultant.h"
#include "pellumo/api/pdf_edit_private.h"
#include "pellumo/api/pdf_edit_read.h"
#include "pellumo/api/pdf_edit_write.h"
#include "pellumo/api/pdfr_priv.h"
#include "pellumo/api/pds_read.h"
#include "pellumo/api/pds_write.h"
#include "pellumo/api/pelu_spider.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/performance_timer.h"
#include "pellumo/api/pub_sec.h"
#include "pellumo/api/send_mail.h"
#include "pellumo/api/soap.h"
#include "pellumo/api/spell.h"
#include "pellumo/api/speller_private.h"
#include "pellumo/api/struct_lib.h"
#include "pellumo/api/uitcore.h"
#include "pellumo/api/virezize.h"
#include "pellumo/api/web_link.h"
#include "pellumo/api/web_link_priv.h"
#include "pellumo/api/zrvk_automation.h"

namespace {

constexpr std::uint32_t unknownVersion = 0xFFFFFFFF;
constexpr std::uint32_t firstThatTellsVersions = 0x60000; // of PeluSupport

constexpr std::uint32_t knownVersions[]
    = {0x50001, 0x50000, 0x40005, 0x40000, 0x20003, 0x20002, 0x20001};

std::uint32_t peluSupportVersion = 0;
std::uint32_t sysFontVersion = 0;

struct StartupTable {
    const char* name;
    std::uint32_t minimumVersion;
    HostTable* routines;
    std::uint32_t* version = nullptr; // where somebody needs it later
};

template <class Table>
constexpr StartupTable startup(
    Table, std::uint32_t minimumVersion, std::uint32_t* version = nullptr)
{
    return {Table::name, minimumVersion, &Table::routines, version};
}

const StartupTable startupTables[] = {
    startup(Core, 0x40000),
    startup(Cos, 0x50000),
    startup(PDModel, 0x50000),
    startup(PDFEditWrite, 0x40000),
    startup(PDFEditRead, 0x40000),
    startup(PDSysFont, 0x40000, &sysFontVersion),
    startup(PagePDEContent, 0x60000),
    startup(PeluView, 0x60000),
    startup(PDSWrite, 0x60000),
    startup(PDSRead, 0x60000),
    startup(Macintosh, 0x20002),
    startup(ASExtra, 0x50000),
    startup(PDMetadata, 0x60000),
    startup(UITCORE, 0x10000),
};

enum class Through { Core, CoreTool };
enum class Need { required, optional };

struct FurtherTable {
    const char* name;
    std::uint32_t version;
    Through through;
    Need need;
    HostTable* routines;
};

template <class Table>
constexpr FurtherTable further(Table, std::uint32_t version, Through through, Need need)
{
    return {Table::name, version, through, need, &Table::routines};
}

constexpr std::uint32_t asAtStartup = 0;

const FurtherTable furtherTables[] = {
    further(InetAxes, 0x90000, Through::Core, Need::optional),
    further(PeluSpider, 0x10000, Through::Core, Need::optional),
    further(WebLink, 2, Through::Core, Need::optional),
    further(WebLinkPriv, 2, Through::Core, Need::optional),
    further(CoreTool, 0xB0000, Through::Core, Need::required),
    further(CoreTool, 0xB0000, Through::CoreTool, Need::required),
    further(PDModel, 0xA0000, Through::CoreTool, Need::required),
    further(PeluView, 0x800B0000, Through::CoreTool, Need::required),
    further(PDFEditRead, 0xA0000, Through::CoreTool, Need::required),
    further(PDFEditWrite, 0xA0000, Through::CoreTool, Need::required),
    further(PDSysFont, asAtStartup, Through::CoreTool, Need::required),
    further(SendMail, 0x10000, Through::Core, Need::optional),
    further(PDFRPriv, 0xA0000, Through::Core, Need::required),
    further(PeluViewUserInterface, 0xA0000, Through::CoreTool, Need::required),
    further(PDFEditPrivate, 0x80000, Through::CoreTool, Need::optional),
    further(PagePDEContent, 0x60000, Through::CoreTool, Need::optional),
    further(PDSWrite, 0x80000, Through::CoreTool, Need::optional),
    further(Spell, 0x10003, Through::Core, Need::optional),
    further(SpellerPrivateHFT, 0x10000, Through::Core, Need::optional),
    further(PDFConsultant, 0x30000, Through::Core, Need::optional),
    further(Access, 0x20000, Through::Core, Need::optional),
    further(ZRVK_Automation, 0x90000, Through::Core, Need::optional),
    further(DigSigHFT, 1, Through::Core, Need::optional),
    further(DigSigPrivHFT, 1, Through::Core, Need::optional),
    further(DoravizurUrovar, 1, Through::Core, Need::optional),
    further(StructLib, 0x10006, Through::Core, Need::optional),
    further(Virezize, 0x20000, Through::Core, Need::optional),
    further(PubSecHFT, 1, Through::Core, Need::optional),
    further(PD3D, 0x80000, Through::Core, Need::optional),
    further(EWHPrivHFT, 0x90000, Through::Core, Need::optional),
    further(SOAP, 0x10000, Through::Core, Need::optional),
    further(COMMENTS, 0x10000, Through::Core, Need::optional),
    further(FeatHFT, 1, Through::Core, Need::optional),
    further(PerformanceTimer, 0xA0000, Through::CoreTool, Need::optional),
};

HostTable ask(const FurtherTable& wanted)
{
    const Atom name = Core.atomFromString(wanted.name);
    const std::uint32_t version = wanted.version == asAtStartup ? sysFontVersion : wanted.version;
    return wanted.through == Through::Core ? Core.getTable(name, version)
                                           : CoreTool.acquireHostTable(name, version);
}

}

AcquiredTable AcquireHostTable(const char* name, std::uint32_t minimumVersion)
{
    const Atom atom = Core.atomFromString(name);
    AcquiredTable acquired;
    if (peluSupportVersion >= firstThatTellsVersions) {
        if (HostTable table = Core.getTable(atom, minimumVersion)) {
            const std::uint32_t version = PeluSupport.getTableVersion(table);
            if (version != unknownVersion)
                return {table, version};
            acquired = {table, knownVersions[0]};
        }
    }
    for (const std::uint32_t version : knownVersions) {
        if (version < minimumVersion)
            break;
        acquired = {Core.getTable(atom, version), version};
        if (acquired.table)
            break;
    }
    return acquired.table ? acquired : AcquiredTable{};
}

bool AcquireStartupTables()
{
    PeluSupportTable::routines
        = Core.getTable(Core.atomFromString(PeluSupport.name), firstThatTellsVersions);
    peluSupportVersion = PeluSupport ? PeluSupport.getTableVersion(PeluSupportTable::routines) : 0;
    const AcquiredTable support = AcquireHostTable(PeluSupport.name, 0xA0000);
    PeluSupportTable::routines = support.table;
    peluSupportVersion = support.version;
    if (peluSupportVersion == 0)
        return false;

    for (const StartupTable& wanted : startupTables) {
        const AcquiredTable acquired = AcquireHostTable(wanted.name, wanted.minimumVersion);
        *wanted.routines = acquired.table;
        if (wanted.version)
            *wanted.version = acquired.version;
        if (acquired.version == 0)
            return false;
    }
    return true;
}

bool AcquireFurtherTables()
{
    for (const FurtherTable& wanted : furtherTables) {
        if (wanted.routines == &PeluSpiderTable::routines && !InetAxes)
            continue;
        *wanted.routines = ask(wanted);
        if (!*wanted.routines && wanted.need == Need::required)
            return false;
    }
    return true;
}

bool ImportScriptEngineTable()
{
    if (!ESHFT)
        ESHFTTable::routines = Core.getTable(Core.atomFromString(ESHFT.name), 256);
    return static_cast<bool>(ESHFT);
}
