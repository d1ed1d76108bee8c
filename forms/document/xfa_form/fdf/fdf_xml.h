#pragma once

#include "forms/engine/xml/document.h"
#include "pellumo/api/types.h"

// FDF documents to the engine's XML and back, through the host's XML form of PDF objects. An error
// of the engine is reported to the person and gives false or null; host errors pass on. A document
// that is returned is the caller's.

// The FDF's "F" may become Unicode on the way.
bool ConvertFDFToXML(xqDocument& document, CosDoc fdf);

// The element is the root of XFDF, of an XDP or of other XML data, or null.
CosDoc ConvertXFADataToFDF(xqElementImpl* element, bool annotsOnly);
// Null for a missing file as well. No other file is read, whatever this one refers to.
CosDoc ConvertXMLFileToFDF(FileSystem fileSystem, Path path, bool annotsOnly);
