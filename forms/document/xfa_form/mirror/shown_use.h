#pragma once

#include "forms/document/xfa_form/document_context.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/template/containers/container.h"

#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

// The widgets of a static form hear what scripts show, hide, lock and offer. Where the form is made
// anew, they are told what has become of that. To be made before.
class XFAShownUse {
public:
    explicit XFAShownUse(piDocumentContext& form);
    void follow() const;

private:
    using Use = std::pair<XFAPresence, XFAAccess>;
    static Use useOf(XFANodeImpl& field);

    const xqRef<piDocumentContext> form_;
    std::unordered_map<std::string, Use> before_; // by the fields' expressions
};

// For parts that were shown while nobody listened to them.
void ShowXFAWidgets(const std::vector<XFANode>& parts);

// Pages that stand in the file have no fields for hidden parts. Shows those that data are about to
// fill in, and that scripts may show, too.
void ShowXFAFieldsToFill(piDocumentContext& form, const std::vector<FormString>& names);

// Where the fields of a static form have been filled in, one by one, and no script has followed.
void ShowFilledXFAFields(piDocumentContext& form);

// Leaves the form as it is with its present data alone, without what scripts have made of it.
void BeginXFAFormAnew(piDocumentContext& form);
