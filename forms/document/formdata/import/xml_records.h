#pragma once

#include "forms/document/datafiles/data_files.h"

#include "forms/engine/xml/document.h"

#include <optional>
#include <vector>

// "Create Spreadsheet" and "Export Responses" write the data of many forms into one XML file.
struct XMLRecord {
    xqElement data;
    xqString name; // of the file that it comes from
};
std::vector<XMLRecord> ListXMLRecords(const xqElementImpl* root); // none in any other file
// The same for all XML with the data of several people. Databases write those for an XFA form
// beside each other, without names: they are "#1" and so on.
std::vector<XMLRecord> ListXMLAnswers(const xqElementImpl* root);

// Which of them a form is to take, the person decides. The file itself where it isn't of that kind,
// a new one with the chosen data alone, or nothing when he cancels.
std::optional<DataFile> ChooseXMLRecord(const CAS::Path& path);
