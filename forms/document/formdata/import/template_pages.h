#pragma once

#include "forms/document/datafiles/fdf_files.h"

// FDF that has `Pages` makes pages from templates and fills their fields. What fails raises a host
// error.

bool HasTemplatePages(CosObj fdfDict);

struct SpawnedPages {
    // Null when a template could not be spawned. A new one is the caller's.
    PDDoc document = nullptr;
    bool wasFetched = false; // a template came over the internet
};

// The document, which may be null, has the templates that name no file. Names start from it, or
// else from the data's own file. With `intoDocument` it also gets the pages; else a new one does.
SpawnedPages SpawnFDFTemplatePages(
    PDDoc document, CosDoc data, bool intoDocument, const CAS::Path& dataFile = {});

// The values of a form that is reset for them to come again, once its scripts see them. Null for a
// document without a form.
OwnedFDF TakeValuesOut(PDDoc document);
// Opens a window for a new document of these pages, and sets its values again there.
ViewDoc ShowSpawnedDocument(PDDoc document);

// An entry of the "Forms" table
PDDoc SpawnFDFTemplatePagesEntry(PDDoc document, CosDoc data, bool intoDocument);
