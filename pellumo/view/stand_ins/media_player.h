#pragma once

#include "pellumo/api/types.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// Plays media in annotations. The program can't; tests switch it on.

namespace pellumo::view {

// Installs PD3D; before plug-ins are loaded. A click on a "RichMedia" annotation activates it.
void switchOnMediaPlayer();

struct MediaStage {
    std::vector<PDAnnot> active;
    bool hasPlayer = true;
    std::vector<std::string> requests;
    // To a request; nothing for a call that fails.
    std::function<std::optional<std::string>(const std::string& request)> answer;
    int contextClicks = 0;
};
MediaStage& mediaStage();

}
