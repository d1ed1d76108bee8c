#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

class piDocumentContext;

// A form whose pages are drawn live has pages, fields and tags of its own only while it is open. A
// file gets its packets, and one page with a notice for viewers that can't draw it. The objects of
// the open document are put aside while the host writes it, and put back whatever comes of that.
// Signed signature fields go into the file, where their signatures are looked for.
void PutTransientObjectsAside(CosDoc objects, piDocumentContext& form);
void BringTransientObjectsBack(CosDoc objects); // nothing where none were put aside

// Other viewers show the notice, and people put comments on it. They and the document's layers go
// when live pages take its place, so they are kept for the files that are written.
void KeepCommentsOnNotice(PDDoc document); // before that
// What these comments say. The live form shows none of it.
std::vector<std::string> ListTextsOnNotice(PDDoc document);
void TellOfTextsOnNotice(PDDoc document);
// Where somebody has signed, all of it stays in the file as it is, also when others sign. To
// be called before anything of the document has changed.
void KeepSignedContent(PDDoc document);
void ForgetCommentsOnNotice(PDDoc document);
