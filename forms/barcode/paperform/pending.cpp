/*
 * Gives barcode fields a grey box in place of a symbol, and refuses to encode data. The appearance
 * of a widget is made by drawing that box into a form of the widget's size.
 */
#include "forms/barcode/paperform/barcode_support.h"

#include "forms/appearance/content/content_writer.h"
#include "forms/barcode/paperform/pmd_barcode.h"
#include "forms/barcode/plugins/symbol_encoder.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/values/text.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"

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
    // Saving and restoring the state keeps the grey from colouring what is drawn later.
    writer.saveState();
    writer.rectangle(writer.getBBox());
    // 0 is black and 1 is white, so this is a light grey.
    writer.setFillGray(fixedOne * 3 / 4);
    writer.fill();
    writer.restoreState();
}

CosObj PMDBarcode::renderWidgetAppearance(PDAnnot annotation, HostText, int, CAS::Text* error)
{
    // The error is set although an appearance is returned, so a caller has to look at both. It may
    // be null.
    if (error)
        error->setFromScriptCode(IDS_ERLBL_MISSENCODER);
    const FixedRect rect = PDModel.getAnnotRect(annotation);
    ContentWriter writer;
    // The box starts at the origin: a widget from (10, 20) to (110, 40) gives a box 100 wide and
    // 20 high.
    writer.setBBox({0, rect.top - rect.bottom, rect.right - rect.left, 0});
    drawIntoAppearance(nullptr, writer, {}, nullptr);
    return writer.makeFormXObject(Cos.getObjectDoc(PDModel.getAnnotCosObj(annotation)), 0);
}

EncodedSymbol EncodeSymbol(const PMPGenParamSet&, std::string_view)
{
    // Raised whatever the parameters are, so callers need to catch it.
    throw PaperMetaData::Exception{PaperMetaData::Exception::noEncoder};
}
