#pragma once

#include "forms/host/values/text.h"
#include "forms/plugin/plugin.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/host.h"
#include "pellumo/core/plugin_loader.h"
#include "pellumo/model/model.h"
#include "pellumo/support/support.h"
#include "pellumo/testing/surroundings.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/view.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <malloc.h>
#include <string>

// The viewer with its plug-in, and the files that are opened in it.

namespace pellumo {

// Memory that was freed stays with the process. Else a large form asks the system for it anew each
// time and a small one doesn't, and their ratio tells of nothing else.
inline void keepMemory()
{
    constexpr int most = 32 * 1024 * 1024;
    mallopt(M_MMAP_THRESHOLD, most);
    mallopt(M_TOP_PAD, most);
    mallopt(M_TRIM_THRESHOLD, 2'000'000'000);
}

inline void startViewer()
{
    [[maybe_unused]] static const bool started = [] {
        keepMemory();
        static const FreshUserFolders folders;
        startHost();
        if (!loadPlugin(PeluPluginMain).empty())
            std::abort();
        ui::person().answerAlert = [](const ui::Alert&) { return ui::AlertAnswer{}; };
        return true;
    }();
}

// Gone with all that is in it.
class TemporaryFolder {
public:
    TemporaryFolder()
    {
        std::string name = std::filesystem::temp_directory_path() / "bench-XXXXXX";
        path = mkdtemp(name.data());
    }
    ~TemporaryFolder() { std::filesystem::remove_all(path); }
    TemporaryFolder(const TemporaryFolder&) = delete;

    std::filesystem::path path;
};

// One for files that several runs of a bench use.
inline const std::filesystem::path& benchFolder()
{
    static const TemporaryFolder folder;
    return folder.path;
}

inline CAS::Text text(const std::string& utf8)
{
    CAS::Text made;
    made.setFromUTF8(utf8);
    return made;
}

inline ViewDoc showFile(const std::filesystem::path& file)
{
    const Path path = support::createPath(
        support::getDefaultFileSystem(), internAtom("POSIXPath"), file.c_str(), nullptr);
    const PDDoc document = model::openDocForWindow(path, nullptr, nullptr);
    support::releasePath(nullptr, path);
    return view::openDocWindow(document, nullptr);
}

}
