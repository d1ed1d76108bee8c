/*
 * Keeps one list of bundles, found by the path of their code and made when first asked for, and a
 * store of resource contents read on first use. bundleOf turns an address into such a path and
 * falls back to mainBundle. The numbers of resource maps are places in the list, so bundles may
 * only be added at its end.
 */
#include "system/bundle.h"

#include <dlfcn.h>

#include <cinttypes>
#include <cstdio>
#include <deque>
#include <fstream>
#include <iterator>
#include <optional>

namespace os {
namespace {

namespace fs = std::filesystem;

fs::path findResourcesFolder(const fs::path& executable)
{
    std::error_code error;
    for (fs::path folder = fs::weakly_canonical(executable, error).parent_path();;
         folder = folder.parent_path()) {
        // Code at "/a/b/name" tries "/a/b/resources", "/a/resources" and "/resources". The root is
        // its own parent, which ends the search.
        if (fs::path found = folder / "resources"; fs::is_directory(found, error))
            return found;
        if (folder == folder.parent_path())
            return {};
    }
}

// Both never move what they hold.
std::deque<Bundle>& bundles()
{
    // Never destroyed, so the references handed out still hold while static objects are torn down.
    static auto& all = *new std::deque<Bundle>;
    return all;
}

Bundle& bundleAt(const fs::path& executable)
{
    for (Bundle& bundle : bundles())
        if (bundle.executable == executable)
            return bundle;
    return bundles().emplace_back(
        Bundle{executable.stem(), executable, findResourcesFolder(executable), {}});
}

std::optional<std::string> readFile(const fs::path& path)
{
    if (std::error_code error; !fs::is_regular_file(path, error))
        return std::nullopt;
    std::ifstream file{path, std::ios::binary};
    if (!file)
        return std::nullopt;
    return std::string{std::istreambuf_iterator<char>{file}, {}};
}

}

Bundle& mainBundle()
{
    static Bundle& bundle = [&]() -> Bundle& {
        std::error_code error;
        return bundleAt(fs::read_symlink("/proc/self/exe", error));
    }();
    return bundle;
}

const Bundle& bundleOf(const void* address)
{
    // The dynamic linker knows modules by the names they were opened with, which mean nothing once
    // the working folder has changed; the kernel knows their files.
    std::ifstream mappings{"/proc/self/maps"};
    std::string line;
    while (std::getline(mappings, line)) {
        std::uintptr_t start = 0, end = 0;
        int pathAt = 0;
        // In "1000-3000 r-xp 0 08:01 7 /lib/x.so" only the two addresses count for sscanf, not the
        // skipped fields or the place of the path, so 2 is a full match. The end is outside: 2fff
        // belongs to the module, 3000 doesn't. Mappings such as [heap] fail the test for a slash.
        if (std::sscanf(
                line.c_str(), "%" SCNxPTR "-%" SCNxPTR " %*s %*s %*s %*s %n", &start, &end, &pathAt)
                == 2
            && start <= reinterpret_cast<std::uintptr_t>(address)
            && reinterpret_cast<std::uintptr_t>(address) < end && line[pathAt] == '/')
            return bundleAt(line.substr(pathAt));
    }
    return mainBundle();
}

const std::string* findResource(const Bundle& bundle, std::string_view name)
{
    static auto& contents = *new std::map<fs::path, std::optional<std::string>>;
    if (bundle.resources.empty())
        return nullptr;
    const fs::path path = bundle.resources / name;
    auto found = contents.find(path);
    // A file that couldn't be read is stored as nothing, so it isn't tried again even if it
    // appears later.
    if (found == contents.end())
        found = contents.emplace(path, readFile(path)).first;
    return found->second ? &*found->second : nullptr;
}

void* loadFramework(const fs::path& folder)
{
    return dlopen((folder / folder.stem()).c_str(), RTLD_NOW | RTLD_LOCAL);
}

std::shared_ptr<void> loadModule(const fs::path& file)
{
    void* module = dlopen(fs::absolute(file).c_str(), RTLD_NOW | RTLD_LOCAL);
    return module ? std::shared_ptr<void>{module, dlclose} : nullptr;
}

void* findFunction(void* framework, const char* name)
{
    return dlsym(framework, name);
}

std::uint32_t openResourceMap(const Bundle& bundle)
{
    // Counts from 1, so 0 belongs to no bundle.
    std::uint32_t number = 1;
    for (const Bundle& other : bundles()) {
        if (&other == &bundle)
            break;
        ++number;
    }
    return number;
}

const Bundle* bundleOfResourceMap(std::uint32_t map)
{
    return map >= 1 && map <= bundles().size() ? &bundles()[map - 1] : nullptr;
}

}
