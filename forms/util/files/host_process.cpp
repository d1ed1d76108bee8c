/*
 * Tells what program the plug-in runs in and finds files that belong to either. What is drawn from
 * the main bundle's identifier and keys is worked out at the first call and kept, since it stays
 * the same while the process runs.
 */
#include "forms/util/files/host_process.h"

#include "forms/host/resources/embedded_resources.h"
#include "forms/host/resources/plugin_bundle.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "system/bundle.h"
#include "system/folders.h"
#include "system/user_cancel.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <strings.h>

namespace {

constexpr const char* browserPluginHosts[] = {
    "com.apple.WebKit.PluginHost", "com.apple.WebKit.PluginProcess", "org.mozilla.plugincontainer"};

CAS::Path pathOf(const std::filesystem::path& file)
{
    CAS::Path path;
    path.fromString(file.c_str(), CAS::PathSyntax::platform);
    return path;
}

}

bool IsBrowserPluginHost()
{
    static const bool isOne = std::any_of(
        std::begin(browserPluginHosts), std::end(browserPluginHosts), [](const char* identifier) {
            return strcasecmp(os::mainBundle().identifier.c_str(), identifier) == 0;
        });
    return isOne;
}

std::string GetHostVersionText()
{
    std::int16_t major = 0;
    std::uint16_t minor = 0;
    PeluView.getProductVersion(&major, &minor);
    // The minor number packs two: its high byte is the second part, its low byte the third. Major
    // 11 with minor 0x0016 gives "11.0.22".
    return FormatString("%d.%d.%d", major, minor >> 8, minor & 0xFF);
}

bool LacksPDFViewerVersion()
{
    static const bool lacksIt = !os::mainBundle().numbers.contains("PDFViewerVersion");
    return lacksIt;
}

bool CheckUserCancel()
{
    return os::checkUserCancel();
}

CAS::Path GetPluginExecutablePath()
{
    const std::filesystem::path& executable = PluginBundle().executable;
    std::error_code error;
    // Fails for a file that is no link, and then the path itself is used. A relative target counts
    // from the link's folder; an absolute one replaces that folder when joined.
    const std::filesystem::path target = std::filesystem::read_symlink(executable, error);
    return pathOf(error ? executable : executable.parent_path() / target);
}

CAS::Path FindSupportFile(const char* name)
{
    // The preferences come first, so a file there wins over one of the same name beside the
    // program.
    for (const auto& folder :
        {os::preferencesFolder(), os::mainBundle().executable.parent_path()}) {
        // With an error code, a failed look-up counts as no file instead of throwing.
        std::error_code error;
        if (std::filesystem::exists(folder / name, error))
            return pathOf(folder / name);
    }
    return {};
}

ByteStream OpenResourceStream(const char* name)
{
    const void* bytes = nullptr;
    std::uint32_t size = 0;
    return GetEmbeddedIcon(name, &bytes, &size) ? PeluSupport.openMemoryReadStream(bytes, size)
                                                : nullptr;
}
