#pragma once

#include "pellumo/api/types.h"

bool InitBarcodeKeyMaster(); // false ends the plug-in's start
void ReleaseBarcodeKeyMaster();
void RegisterBarcodeScriptGlue();

// Lets the document's scripts say which version of the viewer its barcodes need.
void RequireViewerVersionForBarcodes(PDDoc document, const char* version);
