#pragma once

#include "forms/document/xfa_form/document_context.h"

#include <string>

// What replaces the values of a whole XFA form is one step of the document's undo list: the rows
// come back, too, and what stands in no data. To be made before the change. Nothing for a document
// without an open form, or that no window shows.
class XFAFormStep {
public:
    explicit XFAFormStep(PDDoc document);
    void record(); // once the form has the new values

private:
    const xqRef<piDocumentContext> form_; // a script may close the document
    const ViewDoc view_;
    std::string before_;
};
