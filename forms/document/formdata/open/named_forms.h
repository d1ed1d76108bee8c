#pragma once

#include "forms/document/datafiles/data_files.h"
#include "forms/document/datafiles/data_formats.h"

// Finding and opening the form that a data file names.

inline constexpr std::uint32_t openedDataFormats
    = formatFDF | formatXFDF | formatXDP | formatXML | formatFormDesign;

// The path that the name leads to, from the data file on; none when no file is there.
CAS::Path FindNamedForm(
    const CAS::Text& name, const CAS::Path& dataFile, FileSystem fileSystem = nullptr);
// Tells the person that the form was not found, and lets him look for it. No path when he doesn't.
CAS::Path AskForNamedForm(const CAS::Text& name);

// Raises errUnreadableDoc when it doesn't open. Data may not name data, which could be itself.
ViewDoc OpenNamedForm(const CAS::Path& path);
// The same for a form that came inside the data, or as an answer. Its file stays until the
// plug-in is unloaded.
ViewDoc OpenExtractedForm(DataFile file);

// Raises errNotPermitted where the form's security lets nobody fill it in.
void RequireImportPermission(PDDoc form);

// Whether the person lets data from `source` have that address opened. The message may be empty.
bool MayOpenNamedAddress(
    const CAS::Text& address, const CAS::Text& source, const CAS::Text& message = {});
