#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <string_view>
#include <vector>

namespace pellumo::security {

// Which fields a form's own scripts and actions may show and hide, by what these say. A script that
// only reads a field can't. Where it isn't clear, they may.
class HidingScripts {
public:
    explicit HidingScripts(CosObj catalog);

    bool mayHide(const std::string& fieldName) const;

private:
    void addActionsOf(CosObj object);
    void addScript(std::string_view script);
    void addXFAScripts(std::string_view design);
    void keepHiding();

    std::vector<std::string> parts_; // functions, and what stands outside of them
    bool mayHideAny_ = false;
};

}
