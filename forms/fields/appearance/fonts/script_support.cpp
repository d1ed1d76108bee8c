/*
 * Answers from the files on disk which writing scripts the host can handle.
 * IsScriptSupportInstalled sorts a script number into three groups: Chinese, Japanese and Korean
 * need CMaps and a font, the complex scripts need fonts, mapping tables and a framework, and the
 * rest need nothing. ScriptsWithMainFont goes the other way and matches the items of the CIDFont
 * folder to scripts. Most checks run inside tryHost, so that a host error reads as absence.
 */
#include "forms/fields/appearance/fonts/script_support.h"

#include "forms/host/files/path.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <span>

namespace {

using Names = std::span<const char* const>;

constexpr const char* japaneseCMaps[] = {"83pv-RKSJ-H", "90ms-RKSJ-H", "90ms-RKSJ-V",
    "90msp-RKSJ-H", "90msp-RKSJ-V", "90pv-RKSJ-H", "Add-RKSJ-H", "Add-RKSJ-V", "EUC-H", "EUC-V",
    "Ext-RKSJ-H", "Ext-RKSJ-V", "H", "UniJIS-UCS2-H", "UniJIS-UCS2-HW-H", "UniJIS-UCS2-HW-V",
    "UniJIS-UCS2-V", "UniJIS-UTF16-H", "UniJIS-UTF16-V", "Identity-H", "Identity-V", "V"};
constexpr const char* traditionalChineseCMaps[]
    = {"B5pc-H", "B5pc-V", "CNS-EUC-H", "CNS-EUC-V", "ETen-B5-H", "ETen-B5-V", "ETenms-B5-H",
        "ETenms-B5-V", "HKscs-B5-H", "HKscs-B5-V", "UniCNS-UCS2-H", "UniCNS-UCS2-V",
        "UniCNS-UTF16-H", "UniCNS-UTF16-V", "Identity-H", "Identity-V"};
constexpr const char* simplifiedChineseCMaps[] = {"GB-EUC-H", "GB-EUC-V", "GBK-EUC-H", "GBK-EUC-V",
    "GBK2K-H", "GBK2K-V", "GBKp-EUC-H", "GBKp-EUC-V", "GBpc-EUC-H", "GBpc-EUC-V", "UniGB-UCS2-H",
    "UniGB-UCS2-V", "UniGB-UTF16-H", "UniGB-UTF16-V", "Identity-H", "Identity-V"};
constexpr const char* koreanCMaps[] = {"KSC-EUC-H", "KSC-EUC-V", "KSCms-UHC-H", "KSCms-UHC-HW-H",
    "KSCms-UHC-HW-V", "KSCms-UHC-V", "KSCpc-EUC-H", "KSCpc-EUC-V", "UniKS-UCS2-H", "UniKS-UCS2-V",
    "UniKS-UTF16-H", "UniKS-UTF16-V", "Identity-H", "Identity-V"};

// The main font of each script comes first.
constexpr const char* japaneseFonts[] = {"NotoSansCJKjp-Regular.otf", "NotoSerifCJKjp-Regular.otf"};
constexpr const char* traditionalChineseFonts[]
    = {"NotoSansCJKtc-Regular.otf", "NotoSerifCJKtc-Regular.otf"};
constexpr const char* simplifiedChineseFonts[]
    = {"NotoSansCJKsc-Regular.otf", "NotoSerifCJKsc-Regular.otf"};
constexpr const char* koreanFonts[]
    = {"NotoSansCJKkr-Regular.otf", "NotoSerifCJKkr-Regular.otf", "NotoSansMonoCJKkr-Regular.otf"};

// Ties a script number to the files it takes. All of cmaps are needed, but one of fonts is enough.
// The first font also identifies the script in ScriptsWithMainFont, so its place matters: with the
// CMaps and only NotoSerifCJKjp-Regular.otf, script 1 counts as supported but isn't listed there.
constexpr struct CJKScript {
    std::int32_t code;
    Names cmaps;
    Names fonts;
} cjkScripts[] = {
    {1, japaneseCMaps, japaneseFonts},
    {2, traditionalChineseCMaps, traditionalChineseFonts},
    {25, simplifiedChineseCMaps, simplifiedChineseFonts},
    {3, koreanCMaps, koreanFonts},
};

// Arabic, Hebrew, Devanagari and Thai
constexpr std::int32_t complexScripts[] = {4, 5, 9, 21};
constexpr const char* complexScriptFonts[] = {"NotoSansArabic-Regular.ttf",
    "NotoSansHebrew-Regular.ttf", "NotoSansThai-Regular.ttf", "NotoSansDevanagari-Regular.ttf",
    "NotoNaskhArabic-Regular.ttf", "NotoSerifHebrew-Regular.ttf"};
constexpr const char* macMappings[] = {"ARABIC.TXT", "FARSI.TXT", "HEBREW.TXT", "THAI.TXT"};
constexpr const char* windowsMappings[] = {"CP874.TXT", "CP1255.TXT", "CP1256.TXT"};

enum : std::int32_t { ofApplication = 1, executableFolder = 0, resourceFolder = 13 };

CAS::Path itemIn(const CAS::Path& folder, const char* name)
{
    // Works on a copy, so that one folder can serve for a whole list of names.
    CAS::Path item = folder;
    item.appendName(name);
    return item;
}

bool exists(const CAS::Path& path)
{
    FileInfo info;
    // A successful query alone doesn't count as found; the exists flag has to be set as well.
    return path.getItemInfo(info) && info.exists;
}

bool hasFile(const CAS::Path& folder, const char* name)
{
    return exists(itemIn(folder, name));
}

bool AllFilesPresent(const CAS::Path& folder, Names names)
{
    return std::ranges::all_of(names, [&](const char* name) { return hasFile(folder, name); });
}

// No path when the host has no such folder.
CAS::Path resourcesNamed(const char* name)
{
    CAS::Path folder;
    if (folder.fromHostFolder(ofApplication, resourceFolder, false) == 0)
        folder.appendName(name);
    return folder;
}

bool AllCMapFilesPresent(Names names)
{
    bool present = false;
    tryHost([&] {
        const CAS::Path folder = resourcesNamed("CMap");
        // Without the hasPath test the names would be looked up against an empty path.
        present = folder.hasPath() && AllFilesPresent(folder, names);
    });
    return present;
}

bool AnyCIDFontFilePresent(Names names)
{
    bool present = false;
    tryHost([&] {
        const CAS::Path folder = resourcesNamed("CIDFont");
        present = folder.hasPath()
            && std::ranges::any_of(names, [&](const char* name) { return hasFile(folder, name); });
    });
    return present;
}

bool hasComplexScriptFonts()
{
    bool present = false;
    tryHost([&] {
        const CAS::Path folder = resourcesNamed("Font");
        // All six fonts are required whichever complex script was asked for: Thai fails without
        // the Hebrew files.
        present = folder.hasPath() && AllFilesPresent(folder, complexScriptFonts);
    });
    return present;
}

bool hasUnicodeMappings()
{
    CAS::Path resources;
    // Raises where the other checks answer false. No tryHost stands around it, so the error passes
    // on to the caller of IsScriptSupportInstalled.
    if (resources.fromHostFolder(ofApplication, resourceFolder, false) != 0)
        raiseHostError(errFailed);
    CAS::Path mappings{nullptr, resources.fileSystem()};
    mappings.fromPathValue("DIPath"_atom, "TypeSupport/Unicode/Mappings", resources.handle());
    // isFolder comes first, so that no table is looked for when the folder is absent. Both
    // subfolders must be complete: four tables in mac and three in win.
    return mappings.isFolder() && AllFilesPresent(itemIn(mappings, "mac"), macMappings)
        && AllFilesPresent(itemIn(mappings, "win"), windowsMappings);
}

bool hasBreakFinder()
{
    bool present = false;
    tryHost([&] {
        CAS::Path folder;
        // In a macOS bundle the executables lie in Contents/MacOS and the frameworks in
        // Contents/Frameworks, so the way leads through the parent. A framework is itself a
        // folder, hence isFolder.
        if (folder.fromHostFolder(ofApplication, executableFolder, false) == 0)
            present = itemIn(itemIn(folder.parent(), "Frameworks"), "pivklbreakfinder.framework")
                          .isFolder();
    });
    return present;
}

}

bool IsScriptSupportInstalled(std::int32_t script)
{
    // Script 25, for example, finds simplifiedChineseCMaps: all 16 of those files must be there,
    // and one of the two fonts.
    if (const auto cjk = std::ranges::find(cjkScripts, script, &CJKScript::code);
        cjk != std::end(cjkScripts))
        return AllCMapFilesPresent(cjk->cmaps) && AnyCIDFontFilePresent(cjk->fonts);
    // The checks stop at the first failure, so hasUnicodeMappings, which can raise, is reached
    // only when the fonts are there.
    if (std::ranges::find(complexScripts, script) != std::end(complexScripts))
        return hasComplexScriptFonts() && hasUnicodeMappings() && hasBreakFinder();
    return true;
}

std::vector<std::int32_t> ScriptsWithMainFont()
{
    std::vector<std::int32_t> scripts;
    tryHost([&] {
        const CAS::Path folder = resourcesNamed("CIDFont");
        const FileSystem fileSystem = folder.fileSystem();
        Path item = nullptr;
        const FolderItems items
            = PeluSupport.firstFolderItem(fileSystem, folder.handle(), nullptr, &item);
        if (!items)
            return;
        // The inner tryHost lets endFolderItems run even when reading an item fails. Scripts found
        // up to then are kept.
        tryHost([&] {
            do {
                // exchange hands the item over to the path and leaves null behind, so that item
                // doesn't go on naming a handle the path now owns.
                const std::string name = CAS::Path::own(std::exchange(item, nullptr), fileSystem)
                                             .toPathStringBuffered();
                const auto script = std::ranges::find_if(
                    cjkScripts, [&](const CJKScript& cjk) { return cjk.fonts.front() == name; });
                if (script != std::end(cjkScripts))
                    scripts.push_back(script->code);
            } while (PeluSupport.nextFolderItem(items, nullptr, &item));
        });
        PeluSupport.endFolderItems(items);
    });
    return scripts;
}
