#pragma once

#include "forms/host/files/path.h"

// The PDF form that XDP data carries or names.

struct FormOfXDP {
    CAS::Text reference; // a path or an address; empty when it names none
    CAS::Text frame; // of the browser
    // For an XDP of the online forms service: a temporary file with the form that was built from
    // it.
    CAS::Path builtFile;
};

// A form that it carries is written to `pdf`. What fails raises a host error.
FormOfXDP OpenXDPAsPDF(const CAS::Path& xdp, const CAS::Path& pdf);
