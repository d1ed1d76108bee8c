#pragma once

#include "forms/engine/xml/document.h"
#include "pellumo/api/types.h"

#include <string>

// The XFA form that a PDF file stores: an XDP in one stream, or in an array of pieces, which may be
// cut anywhere and have names between them.

// The null object for a document without one.
CosObj GetCatalogXFAEntry(CosDoc document);
// Its text; empty for a document without one. What can't be read whole raises the error of the host
// or the engine.
std::string ReadStoredXDP(CosDoc document);
// Null for a document without one. What can't be read or parsed whole raises the error of the host
// or the engine: a form that opened without its data would be saved without them.
xqDocument ParseStoredXDP(CosDoc document);

struct StoredForm {
    xqDocument xdp; // null when nothing could be parsed
    bool isUsable = false; // it has a template, and no packet twice
    bool hadOldData = false; // in an element of another name; they are where they belong now
};
// Errors of the engine are told to the person. A packet that is there twice, only when wanted.
StoredForm ReadCatalogXFA(CosDoc document, bool showsAlert, bool asksSignatures = true);
