/*
 * Finds the encoder for a symbology among the libraries in the environment's plug-in folder. The
 * first request loads the ".pmp" items found there; a name that is still unknown is then tried
 * once as a library file of its own. Both ways end in addLibrary, which appends an entry for a
 * library that opens, with a usable plugin or without. Entries are kept until the registry goes,
 * so returned pointers hold that long.
 */
#include "forms/engine/barcodes/encoders/plugin_registry.h"

#include "forms/engine/barcodes/encoders/host_env.h"
#include "forms/host/files/folder_walker.h"
#include "forms/host/files/path.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/ascii.h"
#include "system/bundle.h"

#include <algorithm>

namespace {

// The paths of the files and folders with this extension, those in sub-folders too.
std::vector<std::string> listItems(const std::string& folderName, std::string_view extension)
{
    CAS::Path folder;
    folder.fromPathValue("POSIXPath"_atom, folderName.c_str());
    std::vector<std::string> paths;
    if (!folder.isFolder())
        return paths;
    CAS::FolderWalker walker;
    for (bool more = walker.start(folder.fileSystem(), folder.handle()); more;
         more = walker.next()) {
        const CAS::Path item{walker.currentItem(), folder.fileSystem()};
        std::string path = item.getNameAsText(CAS::PathName::posix).utf8();
        if (std::filesystem::path{path}.extension() == extension
            && (item.isFile() || item.isFolder()))
            paths.push_back(std::move(path));
    }
    return paths;
}

}

const PaperMetaPlugin* PaperMetaPluginRegistry::findBySymbology(std::string_view symbology)
{
    scanFolder();
    const std::string name = toASCIILower(std::string{symbology});
    const auto find
        = [&, key = toASCIILower(pmpSoftwareNamePrefix + name + pmpSoftwareNameSuffix)] {
              return std::ranges::find(entries_, key, &PaperMetaPluginEntry::softwareName);
          };
    // An entry without a plugin counts as found too: loadByName is then not tried, and the answer
    // is null.
    if (find() == entries_.end())
        loadByName(name);
    const auto entry = find();
    return entry != entries_.end() && entry->plugin ? &*entry->plugin : nullptr;
}

void PaperMetaPluginRegistry::scanFolder()
{
    if (isScanned_)
        return;
    if (const std::string folder = environment_.getPluginFolder(); !folder.empty())
        for (const std::string& path : listItems(folder, ".pmp"))
            addLibrary(path);
    isScanned_ = true;
}

void PaperMetaPluginRegistry::loadByName(const std::string& name)
{
    // With letters and digits only, the name can't hold a slash or a dot and lead out of the
    // folder; "abc1" gives "libabc1pmp.so". A name already in triedNames_ is not loaded a second
    // time.
    if (name.empty() || name.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789") != name.npos
        || !triedNames_.insert(name).second)
        return;
    if (const std::string folder = environment_.getPluginFolder(); !folder.empty())
        addLibrary(folder + "/lib" + name + "pmp.so");
}

void PaperMetaPluginRegistry::addLibrary(const std::string& path)
{
    std::optional<Library> library = openLibrary(path);
    if (!library)
        return;
    // The entry takes the library before its entry point is called, so the library stays loaded
    // whichever way this method is left.
    PaperMetaPluginEntry& entry = entries_.emplace_back();
    entry.library = std::move(*library);
    constexpr std::int32_t noResources = -1;
    PMPFunctionTable table{};
    if (entry.library.entryPoint(pmpInterfaceVersion, noResources, &table) != 1)
        return;
    try {
        // The name is read before the plugin is initialized, so an encoder that then fails is
        // still found by name.
        entry.softwareName = toASCIILower(PaperMetaPlugin::readText(table.getSoftwareName));
        if (table.getState() != pmpStateUnusable)
            entry.plugin.emplace(table, callbacks_);
    } catch (const PaperMetaPluginException&) {
    }
}

auto PaperMetaPluginRegistry::openLibrary(const std::string& path) const -> std::optional<Library>
{
    std::shared_ptr<void> module = os::loadModule(path);
    void* entryPoint = module ? os::findFunction(module.get(), pmpEntryPointName) : nullptr;
    // Without an entry point, the only handle goes out of scope on this return, which closes the
    // library.
    if (!entryPoint)
        return std::nullopt;
    return Library{std::move(module), reinterpret_cast<PMPEntryPoint>(entryPoint)};
}
