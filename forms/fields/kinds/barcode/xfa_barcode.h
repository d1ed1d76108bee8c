#pragma once

#include "forms/engine/barcodes/encoders/gen_param_set.h"
#include "forms/engine/base/xq_string.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/util/strings/form_string.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <string>

class CTextWidget;

// The barcode that a field of an XFA form shows in the place of its text.
struct XFABarcode {
    XFABarcode() = default;
    XFABarcode(const XFABarcode&) = delete; // its parts point to each other
    XFABarcode& operator=(const XFABarcode&) = delete;

    XFABarcodeParams params;
    PMPGenParamSet options; // what the form says to the encoder itself
    std::string encodedData;
    std::string certificate;
};

// False when there is nothing to draw. Raises an error for text in an encoding of a language whose
// support isn't installed.
bool GetXFABarcodeParams(
    CTextWidget& widget, const XFANode& field, const FormString& value, XFABarcode& barcode);
