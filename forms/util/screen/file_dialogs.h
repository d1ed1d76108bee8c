#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"

#include <vector>

struct FileDialogRecord;

// What was chosen in the host's dialog; nothing when the user cancels.
std::vector<CAS::Path> RunOpenFileDialog(
    FileDialogRecord& record, std::int16_t* chosenFilter = nullptr);

// Asks for a picture; no path when the user cancels. The document, whose window owns the dialog,
// may be null.
CAS::Path ChooseImageFile(ViewDoc document);

// Dialogs for PDF files. They start at the initial path, when it holds one; the title and the label
// of the button may be empty for the host's own.

// What was chosen; nothing when the user cancels.
std::vector<CAS::Path> ChoosePDFFilesToOpen(const CAS::Path& initial, bool severalFiles,
    const CAS::Text& title, const CAS::Text& buttonLabel);

// False, and the path as it was, when the user cancels.
bool ChoosePDFFileToSave(CAS::Path& path, const CAS::Text& title, const CAS::Text& buttonLabel);

// Either dialog, starting in a folder and with a name, which may both be empty.
std::vector<CAS::Path> ShowPDFFileDialog(bool toOpen, const CAS::Path& folder,
    const CAS::Text& name, bool severalFiles, const CAS::Text& title, const CAS::Text& buttonLabel);
