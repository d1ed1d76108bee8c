#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// Entries 2 to 5 and 11 of the XFA table: the data of a document's form go to a file and come from
// one. A document without an XFA form gives the values of its fields, and takes nothing here.

// While one exists, data are written for whom the form is submitted to: with passwords, which stay
// out otherwise, and without the folders in which the form lies.
class ExportsForSubmission {
public:
    ExportsForSubmission();
    ~ExportsForSubmission();
    ExportsForSubmission(const ExportsForSubmission&) = delete;
};

bool XFAExportFormDataEx(FileSystem fileSystem, Path path, PDDoc document, std::int32_t format,
    const char* const* packets, const char* encoding);
bool XFAExportFormData(FileSystem fileSystem, Path path, PDDoc document, std::int32_t format);
// What is wrong with the file raises a host error with its own words, and leaves the form as it
// was.
bool XFAImportFormData(FileSystem fileSystem, Path path, PDDoc document);
bool XFAImportFormDataHeadless(FileSystem fileSystem, Path path, PDDoc document); // asks nobody
// An XDP with a template takes the place of the whole form.
bool XFALoadFormDataFile(FileSystem fileSystem, Path path, PDDoc document);
