#pragma once

bool StartBarcodeSupport(); // false ends the plug-in's start
void StopBarcodeSupport();

// Gives the Doc object "exportAsFDFStr", "exportAsXFDFStr", "exportAsTextStr" and "exportAsXFAStr",
// with which a barcode's script gets the form's data.
void RegisterDocExportMethods();
