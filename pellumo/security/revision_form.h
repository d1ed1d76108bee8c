#pragma once

#include "pellumo/security/shown_look.h"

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
    // Whether a script or an action of the form may show and hide the field: one says its name.
    bool mayShowAndHide(const std::string& name);
    // Whether a page says what a template says, of which everybody may make pages.
    bool isMadeFromTemplate(CosObj page, ShownLooks& looksOfPage);

    std::vector<std::string> names; // in the order of the form
    std::unordered_map<std::string, CosObj> fields;
    std::vector<CosObj> pages;
    ShownLooks looks;

private:
    CosObj catalog_;
    std::string actions_; // what they say, once it is asked for
};

}
