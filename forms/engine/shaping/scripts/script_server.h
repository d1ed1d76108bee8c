#pragma once

#include "forms/engine/shaping/scripts/script.h"

#include <vector>

namespace shaping {

class FenlixFont;

// The script objects of one engine, made when they are first asked for.
class WRScriptServer {
public:
    explicit WRScriptServer(FenlixImpl& engine)
        : engine_(engine)
    {
    }

    // A code without a class of its own gets a plain WRScript.
    WRScript& getScript(ScriptCode code)
    {
        WRScriptList& list = listOf(code);
        return list.current ? *list.current : makeFirstScript(code);
    }
    WRScript& getScriptForChar(char32_t code);
    WRScript& processScriptCode(LanguageCode language);
    // The model of the script that the font was made for. It becomes the one that `getScript`
    // gives.
    WRScript& selectIndicScriptVersion(WRScript& script, FenlixFont& font);

    // The script that each character of the engine is shaped with.
    void ItemizeScripts(std::vector<ScriptCode>& resolved);

private:
    struct WRScriptList {
        std::vector<std::unique_ptr<WRScript>> variants;
        WRScript* current = nullptr;
    };

    WRScriptList& listOf(ScriptCode code)
    {
        const auto index = static_cast<std::size_t>(static_cast<int>(code) + 2);
        return scriptCache_[index < scriptCache_.size() ? index : 0];
    }
    WRScript& makeFirstScript(ScriptCode code);

    FenlixImpl& engine_;
    std::array<WRScriptList, 92> scriptCache_; // from ScriptCode::root on
};

}
