#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

bool StartBarcodeSupport(); // false ends the plug-in's start
void StopBarcodeSupport();

// Gives the Doc object "exportAsFDFStr", "exportAsXFDFStr", "exportAsTextStr" and "exportAsXFAStr",
// with which a barcode's script gets the form's data.
void RegisterDocExportMethods();

// Stores and runs the document's scripts that ask for a viewer of at least that version, such as
// "6.02"; a higher one that the document asks for stays. Scripts may delete any field. Their
// failures pass through.
void InstallPMDVersionScripts(
    PDDoc document, const CAS::Text& fieldName, std::string_view requiredVersion);
// Takes away the one script that is for this field alone, once no field has the name any more.
void RemovePMDFieldScript(PDDoc document, const CAS::Text& fieldName);
