#pragma once

#include "forms/host/files/path.h"

class ImportMisfits;
class XFAImportReport;

// Reads the codes that data have brought into the open XFA form, as the form means them in which
// they were chosen. An XDP names that. What this form lacks is emptied, and named. The report tells
// whether the data have other prices than this form.
void ReadXFAChoices(
    PDDoc document, const CAS::Path& data, const XFAImportReport& report, ImportMisfits& misfits);
