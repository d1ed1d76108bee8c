#pragma once

#include "pellumo/security/revision_form.h"

#include <string>
#include <string_view>

namespace pellumo::security {

// Comments read as if the page said so, where they write on it and not only in their windows, or
// lie on what it says. A line for each that only one of the two revisions has.
std::string describeOtherComments(PDDoc document, std::string_view signedFile,
    RevisionForm& signedForm, RevisionForm& presentForm);

}
