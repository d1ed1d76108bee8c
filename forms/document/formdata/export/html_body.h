#pragma once

#include "pellumo/api/types.h"

#include <string>

// The fields of a form as a web server expects them: URL-encoded, or multipart/form-data as soon as
// one of them selects a file. What fails raises a host error; so does an empty required field.

struct HTMLBodyOptions {
    bool include = true; // else the listed fields are those that are left out
    bool includeEmpty = false;
    bool canonicalFormat = false;
    const char* extraPairs = nullptr; // "name.x=1&name.y=2", or the name of a button alone
    Atom encoding = Atom::none; // none is UTF-8: servers can't tell what a text was written in
};

// `fields` is an array of names, or anything else for all. What the file held is gone. Answers the
// content type of the body, with the boundary of a multipart one.
std::string WriteHTMLFormData(
    PDDoc document, CosObj fields, HostFile output, const HTMLBodyOptions& options);

// Entries of the "Forms" table
void ExportHTMLFormData(
    PDDoc document, CosObj fields, bool include, bool includeEmpty, HostFile output);
void ExportHTMLFormDataForFieldList(PDDoc document, CosObj fields, bool include, bool includeEmpty,
    HostFile output, const char* extraPairs);
