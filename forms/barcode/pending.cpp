/*
 * Lets barcode support start without doing anything, and fills the place of a symbol with light
 * grey.
 */
#include "forms/barcode/barcode.h"

#include "forms/appearance/content_writer.h"
#include "forms/barcode/pmd_barcode.h"

// Barcode fields hold their value, but no symbol is drawn yet.

bool InitBarcodeKeyMaster()
{
    return true;
}
void ReleaseBarcodeKeyMaster() { }
void RegisterBarcodeScriptGlue() { }
void RequireViewerVersionForBarcodes(PDDoc, const char*) { }

void PMDBarcode::drawIntoAppearance(
    CosDoc, ContentWriter& writer, const XFABarcodeParams&, const PMPGenParamSet*)
{
    // The grey holds until the state is restored, so content written afterwards keeps its own
    // colour.
    writer.saveState();
    writer.rectangle(writer.getBBox());
    writer.setFillGray(fixedOne * 3 / 4);
    writer.fill();
    writer.restoreState();
}
