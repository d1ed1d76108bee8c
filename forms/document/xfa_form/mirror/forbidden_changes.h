#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <unordered_set>

class XFAFormModelImpl;
class XFANodeImpl;

// What another program has written into the data of a form since it was signed, although that
// `locked` these fields, or forbids all changes: a line for each field. What the document's own
// fields show, too, isn't there, since the viewer tells of those. The form is merged, and no script
// has run.
std::string DescribeForbiddenXFAChanges(
    PDDoc document, XFAFormModelImpl& form, const std::unordered_set<const XFANodeImpl*>& locked);
