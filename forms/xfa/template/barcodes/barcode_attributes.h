#pragma once

#include "forms/engine/barcodes/barcode_factory.h"
#include "forms/engine/barcodes/encoders/gen_param_set.h"
#include "forms/xfa/dom/node/node.h"

// What a `barcode` element says of its symbol.

// For a linear one of these data. Lengths that the element doesn't state are 0.
xqBarcodeRequest ReadXFABarcode(XFANodeImpl& barcode, const xqString& data);
// False where the symbol would say something else than the value, and so isn't drawn. What the
// engine doesn't draw is left to who does.
bool CanXFABarcodeHold(XFANodeImpl& barcode, const xqString& value);
// How much wider a wide bar is than a narrow one, from "3:1" or "2.5"; 3 for what can't be read.
double ParseWideNarrowRatio(const xqString& text);
std::uint32_t GetXFABarcodeCount(XFANodeImpl& barcode, XFATag tag); // 0 for no whole number

// The type, as encoders call it.
xqString GetXFASymbology(XFANodeImpl& barcode);
// For the encoder of a two-dimensional one: the attributes that it states, then what its `extras`
// hold, each by its name. Lengths are in inches.
PMPGenParamSet CollectXFABarcodeParameters(XFANodeImpl& barcode);
PMPGenParamSet::Value MakeAttributeParameter(XFAAttributeImpl& value);
// Nothing for what is no content, or can't be read.
std::optional<PMPGenParamSet::Value> MakeContentParameter(XFANodeImpl& node);
