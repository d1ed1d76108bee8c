#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <string_view>

// A field's type goes by several names: `FT` with the flags in files, and here one atom for each
// type: "Tx", "Button", "CheckBox", "RadioButton", "ComboBox", "ListBox", "Sig", "Barcode". The
// fields that the e-signature service places are text fields, told apart by their names: "ZqSig",
// "ZqSigBlock", "ZqInitial", "ZqTitle", "ZqCompany", "ZqName", "ZqEmail", "ZqDate".

// One of those above.
bool IsFieldType(Atom type);

// Atom::none when neither the dictionary nor a parent has a type.
Atom GetFieldTypeOfDict(CosObj dictionary);

// The same type, but "Tx" for the fields of the e-signature service.
Atom WithoutServiceTypes(Atom type);

// The name that `FT` has for the type.
Atom FieldTypeToFT(Atom type);

// The type that scripts know by this name; Atom::none for none.
Atom FieldTypeFromScriptName(std::string_view name);

// What people call the type. False, and no change, when there is no such type.
bool GetFieldTypeDisplayName(Atom type, HostText text);

// The size of a new widget: as the user last set one, or else the one that suits the type.
void GetDefaultWidgetSize(Atom type, Fixed& width, Fixed& height);

// The flags that a new field of the type starts with; of `flags` it keeps those that any type has.
std::uint32_t FlagsForNewField(Atom type, std::uint32_t flags = 0);
