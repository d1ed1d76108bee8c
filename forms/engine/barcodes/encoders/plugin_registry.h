#pragma once

#include "forms/engine/barcodes/encoders/plugin.h"

#include <list>
#include <optional>
#include <set>

class PMPHostEnv;

// The encoders in the environment's folder. No code is ever loaded from another place: the name of
// a symbology comes out of a document.
class PaperMetaPluginRegistry {
public:
    // Both must outlive it.
    PaperMetaPluginRegistry(const PMPHostEnv& environment, const PMPHostCallbacks& callbacks)
        : environment_(environment)
        , callbacks_(callbacks)
    {
    }
    virtual ~PaperMetaPluginRegistry() = default;

    // In any letter case. Null when there is none, or when the first one can't be used.
    const PaperMetaPlugin* findBySymbology(std::string_view symbology);

protected:
    struct Library {
        std::shared_ptr<void> handle; // closes it
        PMPEntryPoint entryPoint = nullptr;
    };
    virtual std::optional<Library> openLibrary(const std::string& path) const;

private:
    struct PaperMetaPluginEntry {
        Library library; // stays loaded, also when it is of no use
        std::string softwareName; // in lower case
        std::optional<PaperMetaPlugin> plugin;
    };

    void scanFolder();
    void loadByName(const std::string& name);
    void addLibrary(const std::string& path);

    const PMPHostEnv& environment_;
    const PMPHostCallbacks& callbacks_;
    std::list<PaperMetaPluginEntry> entries_;
    bool isScanned_ = false;
    std::set<std::string> triedNames_;
};
