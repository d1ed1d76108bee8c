#pragma once

#include "forms/engine/xml/element.h"
#include "pellumo/api/types.h"

// The extra data of annotations, whose XFDF only other plug-ins know.

// Entries 53 and 54 of the XFA table, for the export and the import. False for no procedure.
using ExDataXFDFProc = bool (*)(HostText input, HostText output);
bool RegisterExDataToXFDFProc(ExDataXFDFProc procedure);
bool RegisterXFDFToExDataProc(ExDataXFDFProc procedure);

// Both offer the XML of the whole annotation to the registered procedures in turn, until one
// accepts, and append the first node of what that makes of the holder of `exData`. An error of the
// engine is shown to the person and costs the extra data alone.
void ConvertExDataToXFDF(const xqElementImpl& exData, xqNodeImpl& target);
void ConvertXFDFToExData(const xqElementImpl& exData, xqNodeImpl& target);
