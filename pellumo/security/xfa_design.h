#pragma once

#include "pellumo/api/types.h"
#include "pellumo/security/form_actions.h"

#include <set>
#include <string>
#include <utility>
#include <vector>

namespace pellumo::security {

std::string xfaFormOf(CosObj catalog); // its XML; empty for another form
// Empty also where it can't be unpacked, and so never runs.
std::string runningXFAFormOf(CosObj catalog);

// What the author of an XFA form has made, and no answer: texts that are the same in two revisions
// of a file where the form is, whichever program has written them.
struct XFADesign {
    explicit XFADesign(const std::string& form); // its XML

    struct Part {
        FormActions actions;
        std::string choices, look;
    };
    // By their paths, such as "order.row.price", in the order of the template.
    std::vector<std::pair<std::string, Part>> parts;
    std::string locales, settings; // of the whole form
    std::set<std::string> imageFields; // by such paths

    // The lists, formats and languages that the form keeps since its scripts have changed them,
    // each with the path of its part.
    struct Kept {
        std::string path, text;
        bool isList;
        auto operator<=>(const Kept&) const = default;
    };
    std::set<Kept> kept;
};

}
