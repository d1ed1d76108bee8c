#include "forms/barcode/barcode.h"

// Barcode fields hold their value, but no symbol is drawn yet.

bool InitBarcodeKeyMaster()
{
    return true;
}
void ReleaseBarcodeKeyMaster() { }
void RegisterBarcodeScriptGlue() { }
void RequireViewerVersionForBarcodes(PDDoc, const char*) { }
