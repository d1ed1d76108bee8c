#pragma once

#include "pellumo/api/plugin.h"

#include <filesystem>
#include <string>

namespace pellumo {

// Takes a plug-in through its whole start. The answer is empty when it runs, else one line that
// says which step failed; what the plug-in registered before that stays.
std::string loadPlugin(PluginMainProc entryPoint);
std::string loadPlugin(const std::filesystem::path& module);

// Tells everybody that the host quits, then unloads what was loaded, the last first.
void unloadPlugins();

}
