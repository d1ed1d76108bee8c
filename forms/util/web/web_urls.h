#pragma once

#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

// Where relative addresses in the document start; null when it doesn't say.
FormString GetDocumentBaseURI(PDDoc document);

// What a document may do with the web. The host decides, and asks the person where that is called
// for.

// Whether it may reach both; the second may be empty. True without a document. With
// `phoneHomeCheck` the host checks first whether the document may call home.
bool AreURLsAccessAllowed(
    PDDoc document, const CAS::Text& first, const CAS::Text& second, bool phoneHomeCheck);

// Whether it may go there in the middle of a transfer. Without a document the person is asked each
// time.
bool MayGoOnToURL(PDDoc document, const CAS::Text& url);

// Whether it may read that file of the person's.
bool MayReadFile(PDDoc document, const CAS::Text& path);

// Whether it may take data from there now; an empty address needs no leave. After false the host
// may still call the routine, a callback or null, when the person allows it later. With a
// destination the question is not the document's.
bool RequestURLAccess(PDDoc document, const CAS::Text& url, bool hasScripts,
    void (*allowedLater)(PDDoc), const CAS::Text& destination);
