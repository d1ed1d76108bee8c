#pragma once

#include "forms/document/datafiles/data_formats.h"

// Data files are named after the document that their data comes from. Of several formats the
// extension is that of the first among FDF, PDF, XFDF, text, XDP, XML and XFD; of none, "tmp".

// The extension replaces what follows the last period. A PDF gets no suffix.
void SetDataFileNameAndExtension(
    CAS::Text& name, std::uint32_t formats, const char* extension, bool addSuffix);
CAS::Text SuggestDataFileName(ViewDoc view, std::uint32_t formats);

// Without `fullName`, the last part alone. Empty when there is no name.
CAS::Text GetDocFileNameText(PDDoc document, bool fullName);
CAS::Text GetFileSpecNameText(CosObj fileSpecification, bool fullName, bool isUnicode);
CAS::Text GetURLLastComponent(std::string_view url); // without the query

// Each is a place in a new folder, which RemoveScratchFile removes with the file. The document may
// be null. Raises errFileOpen when there is no such place.
CAS::Path MakeTempDataFilePath(DataFormat format, const char* extension = nullptr);
CAS::Path MakeDocNamedTempPath(PDDoc document, DataFormat format, bool addSuffix);
CAS::Path MakeLocationNamedTempPath(PDDoc document, DataFormat format);
