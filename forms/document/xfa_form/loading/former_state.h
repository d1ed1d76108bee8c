#pragma once

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/moved_rows.h"

#include <string>

// What replaces the values of a whole XFA form is one step of the document's undo list: the rows
// come back, too, and what stands in no data. To be made before the change. Nothing for a document
// without an open form, or that no window shows. A step within another is a part of that.
class XFAFormStep {
public:
    explicit XFAFormStep(PDDoc document);
    ~XFAFormStep();
    XFAFormStep(const XFAFormStep&) = delete;
    void record(); // once the form has the new values
    void recordParts(); // nothing when there were none

private:
    XFAFormStep* const outer_; // any
    const xqRef<piDocumentContext> form_; // a script may close the document
    const ViewDoc view_;
    std::string before_;
    XFAMovedRows rowsBefore_;
    bool hasParts_ = false;
};
