#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

// What a test program finds around it.

namespace pellumo {

// Folders of the user that are empty at first and gone at the end, so that no test sees what an
// earlier run or the developer himself has stored.
class FreshUserFolders {
public:
    FreshUserFolders()
    {
        std::string name = std::filesystem::temp_directory_path() / "pellumo-test-XXXXXX";
        folder_ = mkdtemp(name.data());
        for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
            setenv(variable, (folder_ / variable).c_str(), true);
    }
    ~FreshUserFolders()
    {
        std::error_code error;
        std::filesystem::remove_all(folder_, error);
    }
    FreshUserFolders(const FreshUserFolders&) = delete;
    FreshUserFolders& operator=(const FreshUserFolders&) = delete;

private:
    std::filesystem::path folder_;
};

}

// The leak checker stumbles over the script engine's threads unless it leaves their thread-local
// storage alone, and the engine never frees a few bytes of its own.
extern "C" {
[[gnu::used]] inline const char* __asan_default_options()
{
    return "intercept_tls_get_addr=0";
}
[[gnu::used]] inline const char* __lsan_default_options()
{
    return "print_suppressions=0";
}
[[gnu::used]] inline const char* __lsan_default_suppressions()
{
    return "leak:libjavascriptcoregtk";
}
}
