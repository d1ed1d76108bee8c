#pragma once

#include "pellumo/security/revision_form.h"

#include <string>

namespace pellumo::security {

// Comments read as if the page said so, where they write on it and not only in their windows. A
// line for each of these that only one of the two revisions has.
std::string describeOtherComments(RevisionForm& signedForm, RevisionForm& presentForm);

}
