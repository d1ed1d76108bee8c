#pragma once

#include "pellumo/api/eshft.h"

#include <optional>
#include <string>
#include <vector>

// What the host can ask of the sources that plug-ins have registered. Texts are UTF-8.

namespace pellumo::script {

struct NamedScript {
    std::string name; // begins with that of its source and a colon
    PDAction action;
    std::string text; // of one that stands in no action
};
std::vector<NamedScript> listScripts(PDDoc document);
// False when no source knows the name.
bool storeScript(PDDoc document, const std::string& name, const std::string& script);

std::optional<std::string> lookUpString(const std::string& source, const std::string& key);

}
