#pragma once

#include "pellumo/api/types.h"

// FDF documents to XML files and back. What goes wrong with the XML is shown to the person in one
// alert; host errors pass on. A document that is returned is the caller's, who closes it.

// Entry 13 of the XFA table: writes the FDF's fields and annotations as XFDF. What stood at the
// path stays when it fails.
bool XFAExportAnnotsAsXFDF(FileSystem fileSystem, Path path, CosDoc data);

// Entry 14: the file's data as a new FDF; null when the file is missing or can't be converted.
CosDoc XFAConvertXMLFileToPDFTree(FileSystem fileSystem, Path path);
// The same with the annotations alone.
CosDoc ConvertXMLFileToPDFTreeForSubmit(FileSystem fileSystem, Path path);
