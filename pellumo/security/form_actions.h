#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <utility>
#include <vector>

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

// The templates of an XFA form; none of another one.
std::vector<std::string> xfaDesignsOf(CosObj catalog);
// By the paths of what has any, such as "order.row.price", in the order of the template.
using XFAActions = std::vector<std::pair<std::string, FormActions>>;
XFAActions xfaActionsOf(CosObj catalog);

}
