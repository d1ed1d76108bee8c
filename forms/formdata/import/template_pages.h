#pragma once

#include "pellumo/api/types.h"

// FDF that has `Pages` makes pages from templates and fills their fields. What fails raises a host
// error.

struct SpawnedPages {
    PDDoc document
        = nullptr; // null when a template could not be spawned; a new one is the caller's
    bool wasFetched = false; // a template came over the internet
};

// The document, which may be null, has the templates that name no file, and names start from it.
// With `intoDocument` it also gets the pages; else a new one does.
SpawnedPages SpawnFDFTemplatePages(PDDoc document, CosDoc data, bool intoDocument);

// Opens a window for a new document of these. Its values are set again there, so that scripts see
// them come.
ViewDoc ShowSpawnedDocument(PDDoc document);

// An entry of the "Forms" table
PDDoc SpawnFDFTemplatePagesEntry(PDDoc document, CosDoc data, bool intoDocument);
