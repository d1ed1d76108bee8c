#pragma once

#include "pellumo/api/types.h"

#include <string>

class piDocumentContext;

// Adds a page to a document without pages, for viewers that can't draw the form which the document
// holds: it says so, and that this one can. It is tagged, so it can also be heard. The form's
// document lends its fonts, to measure the text; without them the page stays empty.
void AddNoticePage(PDDoc document, PDDoc formDocument);

// All that people see on the first page, which may be such a one.
std::string ReadFirstPage(PDDoc document);
// What a text of such a page says besides the notice.
std::string WithoutNotice(std::string text);

// Where the form asks for written pages and is too new for that: its author can help it.
void TellWhyPagesAreNotWritten(piDocumentContext& form);

// The one of a file, which may stand between pages of others; the null object for none.
CosObj FindNoticePage(CosObj pages);
