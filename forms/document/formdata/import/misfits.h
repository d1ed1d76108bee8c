#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <vector>

class CPDField;

// Whoever has asked for data himself is also told when the form has no place for some of them.
enum class ImportedBy : bool { script, person };

// What a form doesn't take of the data that come in.
class ImportMisfits {
public:
    // The field has refused the value, was too short for all of it, or is locked by a signature.
    void addRefused(CPDField& field, const FormString& value);
    // There is no field of that name for a value.
    void addLost() { hasLost_ = true; }

    // Names what was refused. Silent where everything has found its place. The view may be null.
    void tell(ViewDoc view, ImportedBy by) const;

private:
    std::vector<XFAOwnValue> refused_;
    bool hasLost_ = false;
};
