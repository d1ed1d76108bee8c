#pragma once

#include "pellumo/security/hiding_scripts.h"
#include "pellumo/security/shown_look.h"

#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace pellumo::security {

// What a revision of a file shows, found by names and object numbers, which later ones keep.
class RevisionForm {
public:
    RevisionForm(CosDoc document, ShownLooks::Fonts fonts);

    CosObj findField(const std::string& name) const; // null for none
    bool mayShowAndHide(const std::string& name); // by a script or an action
    // Whether a page says what a template says, of which everybody may make pages.
    bool isMadeFromTemplate(CosObj page, ShownLooks& looksOfPage);

    std::vector<std::string> names; // in the order of the form
    std::unordered_map<std::string, CosObj> fields;
    std::vector<CosObj> pages;
    ShownLooks looks;

private:
    CosObj catalog_;
    std::optional<HidingScripts> hidingScripts_; // once they are asked for
};

}
