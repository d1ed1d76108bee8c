#pragma once

#include "forms/host/files/path.h"
#include "pellumo/api/types.h"

#include <map>
#include <string>
#include <unordered_set>

class ImportMisfits;
class XFAFormModelImpl;
class XFAImportReport;
class XFANodeImpl;

// A button, say: data that other programs write have all fields but these.
bool MayBeLeftOutOfXFAData(XFANodeImpl& field);
// Whether it stands in a row of which there may be none.
bool IsInOptionalXFARow(XFANodeImpl& field);
// FDF and XFDF may name no form, and leave out what is empty. Who writes there which texts are
// empty has all of them: where some of this form are missing, the data are of another version. They
// are named without the numbers of rows, each with whether it is empty.
bool LackTextsOf(PDDoc form, const std::map<std::u16string, bool>& texts);

// Whether the form calculates any of these totals from what is chosen in a list.
bool DependOnXFALists(XFAFormModelImpl& form, const std::unordered_set<const XFANodeImpl*>& totals);

// Reads the codes that data have brought into the open XFA form, as the form means them in which
// they were chosen. An XDP names that. What this form lacks is emptied, and named. The report tells
// whether the data have other prices than this form.
void ReadXFAChoices(
    PDDoc document, const CAS::Path& data, const XFAImportReport& report, ImportMisfits& misfits);
