#pragma once

#include "forms/engine/xml/element.h"
#include "forms/xfa/dom/model/app_model.h"

#include <string>
#include <unordered_set>

// Whether XML can be meant for a form: something right in the record bears a name that the form's
// template or its present data know. What is empty can be, and a web page never is.
bool MayBeDataOfForm(XFAAppModelImpl& form, const xqElementImpl& record);

// Whether a script or reference of the template may read data of that name.
class XFADataReaders {
public:
    explicit XFADataReaders(XFAAppModelImpl& form);
    bool mayRead(const xqString& name) const;
    bool mayReadOtherRecords() const; // than that of which the fields are
    bool hasGlobalFields() const { return hasGlobalFields_; } // whose data may stand anywhere

private:
    std::unordered_set<std::string> words_;
    std::unordered_set<std::string> ofForm_; // what scripts mean by these, unless they read data
    bool hasGlobalFields_ = false;
};
