#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <string_view>

namespace pellumo::security {

// What something in a form does by itself, or when somebody uses it: texts that are the same in two
// revisions of a file where they do the same, whichever program has written them.
struct FormActions {
    std::string calculation, others;

    void add(const FormActions& more);
    bool operator==(const FormActions&) const = default;
};

FormActions actionsOf(CosObj object); // a field, a widget, a link, a page or the catalog
std::string describeAction(CosObj action); // empty for none

// Programs have their own line ends and indentation. A line end itself may count, as behind a
// comment, and so may a blank.
std::string withoutLayout(std::string_view script);

}
