#pragma once

#include <cstdint>

namespace os {
struct Bundle;
}

// This plug-in's code and what it ships beside it.
const os::Bundle& PluginBundle();

// By which the host finds the plug-in's dialogs and strings.
std::uint32_t GetPluginResourceMap();
