#pragma once

#include "pellumo/api/types.h"

#include <string>

class piDocumentContext;
class XFAFormModelImpl;

// What was changed in a form since it was signed: for each signature its field's name, and a line
// for each field. The form is merged, and no script has run.
struct XFAChangesSinceSigned {
    // Although a signature locks these fields, or forbids all changes. What the document's own
    // fields show, too, and the PDF says to be locked, isn't there, since the viewer tells of
    // those.
    std::string forbidden;
    // What somebody had filled in before he signed it. He has not signed again.
    std::string replaced;
    // What was filled in once nobody was left to sign: one sentence.
    std::string late;
    bool isComplete = true; // or there are too many signatures
};
XFAChangesSinceSigned FindXFAChangesSinceSigned(piDocumentContext& context, XFAFormModelImpl& form);
