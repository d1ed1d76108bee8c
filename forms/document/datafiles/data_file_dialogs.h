#pragma once

#include "forms/document/datafiles/data_formats.h"

// The host's file dialogs, for form data. The view may be null. There is no path when the person
// cancels.

struct FormDataDialog {
    ViewDoc view = nullptr;
    bool toSave = false;
    std::int16_t title = 0; // a user-interface string; 0 for the host's own
    CAS::Path proposal; // to save to; without one, a name made from the document's
    bool isPlain = false; // asks for no form data
};

// Among the formats, it asks for a proposed name that is marked as that of data.
inline constexpr std::uint32_t formatWithNameSuffix = 0x10000;

// The formats on offer become the one that was chosen; formatUnknown when it is none of them.
CAS::Path RunFormDataFileDialog(const FormDataDialog& dialog, std::uint32_t& formats);
CAS::Path OpenFormDataDialog(ViewDoc view, std::uint32_t& formats);
CAS::Path SaveFormDataDialog(ViewDoc view, std::uint32_t& formats);

CAS::Path ChoosePDFFile();
CAS::Path ChooseAnyFile(ViewDoc view);

// Asks for a PDF or for anything that the host can make one of. Once a file is chosen, `converted`
// is closed and gives way to the new document, or to null for a PDF. Whether it was converted.
bool ChooseDocumentFile(const CAS::Path& start, CAS::Path& chosen, PDDoc& converted, bool flag);
