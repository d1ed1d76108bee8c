#pragma once

#include "forms/engine/shaping/types.h"

#include <string_view>
#include <vector>

namespace shaping {

// A font that has all of them supports the script. Empty for one that can't be told so.
std::u32string_view GetScriptTestCharacters(ScriptCode script);
// PostScript names, the best first.
std::vector<std::string_view> GetDefaultFontCandidates(ScriptCode script, bool prefersSansSerif);

}
