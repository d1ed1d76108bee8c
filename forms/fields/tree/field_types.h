#pragma once

#include "forms/util/strings/form_string.h"

#include <memory>

class CPDField;
class CPDFieldTree;

// The field tree makes the object of each field by one of these, which stand beside the classes of
// the types. The field is in the tree, and may be looked up there, from fieldRegistered on.
using NewField
    = std::unique_ptr<CPDField>(CPDFieldTree& tree, CosObj dictionary, const FormString& fullName);

NewField NewTextField;
NewField NewBarcodeField;
NewField NewSignatureField;
NewField NewButtonField;
NewField NewRadioField;
NewField NewCheckBoxField;
NewField NewComboField;
NewField NewListBoxField;
