#pragma once

#include "forms/host/files/path.h"

// The PDF form that XDP data carries or names. What fails raises a host error.

struct FormOfXDP {
    CAS::Text reference; // a path or an address; empty when it names none
    CAS::Text frame; // of the browser
    // For an XDP of the online forms service: a temporary file with the form that was built from
    // it.
    CAS::Path builtFile;
};

// A form that it carries is written to `pdf`, whole or not at all.
FormOfXDP OpenXDPAsPDF(const CAS::Path& xdp, const CAS::Path& pdf);

// Whether it has the very data that this form was saved with.
bool HasDataOfForm(const CAS::Path& xdp, PDDoc form);

// Only the reference, without any file being written. Empty for what is no XDP.
CAS::Text FindFormNamedInXDP(const CAS::Path& xdp);

// Entry 6 of the XFA table. The path stays the caller's. Without one, a form is written to a
// temporary file, which is the caller's then; without a place for it, none is written.
void XFAOpenXDPAsPDF(FileSystem fileSystem, Path path, HostText href, HostText target,
    FileSystem* pdfFileSystem, Path* pdf);

// Writes a new PDF of one page, which viewers replace by the form that the XDP describes.
void ImportXDPToPDF(const CAS::Path& xdp, const CAS::Path& pdf);
