#pragma once

#include "forms/host/values/cab.h"

class CBarcodeField;
class CBarcodeWidget;

// What new barcode fields get.

struct BarcodeOptions {
    Atom symbology = Atom::none;
    std::int32_t compress = 0; // as CBarcodeField::setDataPrep takes it
    CAS::Cab renderParams = CAS::Cab::create();
};
BarcodeOptions ReadBarcodeOptions(CBarcodeWidget& widget);

// Without stored ones, those that suit the person's language.
BarcodeOptions ReadBarcodeDefaults();
void SaveBarcodeDefaults(const BarcodeOptions& options);

// Has the field calculate its value from all other fields, in the way that is the default.
void SetNewBarcodeFieldValueScript(CBarcodeField& field);
// The way in which this field does becomes the default.
void SaveBarcodeValueDefaults(CBarcodeField& field);

// Records in the document which version of the viewer the field's symbols need. That runs scripts.
void UpdateBarcodeNeedVersion(CBarcodeField& field);
