#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What the host has installed for writing scripts, which are numbered as text encodings are.

// Whether every resource is there that text in the script takes. Roman and all scripts that take
// nothing special are always supported. Looks at the disk each time.
bool IsScriptSupportInstalled(std::int32_t script);

// The scripts of Chinese, Japanese and Korean for which the host has the main font, in the order in
// which it lists them.
std::vector<std::int32_t> ScriptsWithMainFont();
