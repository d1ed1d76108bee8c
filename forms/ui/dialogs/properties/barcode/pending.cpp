/*
 * Answers for barcode fields without settings: reads give fixed options, saves and updates do
 * nothing, and both panels are null.
 */
#include "forms/ui/dialogs/properties/barcode/barcode_defaults.h"
#include "forms/ui/dialogs/properties/panels.h"

#include "forms/host/tables/atoms.h"

// Barcode fields have no settings yet.

BarcodeOptions ReadBarcodeOptions(CBarcodeWidget&)
{
    return {};
}
BarcodeOptions ReadBarcodeDefaults()
{
    // Unlike the options read from a widget, the defaults name a symbology, so a new field starts
    // with one.
    return {"PDF417"_atom};
}
void SaveBarcodeDefaults(const BarcodeOptions&) { }
void SetNewBarcodeFieldValueScript(CBarcodeField&) { }
void SaveBarcodeValueDefaults(CBarcodeField&) { }
void UpdateBarcodeNeedVersion(CBarcodeField&) { }
std::unique_ptr<CFieldPropertyPanel> NewBarcodeOptionsPanel()
{
    return nullptr;
}
std::unique_ptr<CFieldPropertyPanel> NewBarcodeValuePanel()
{
    return nullptr;
}
