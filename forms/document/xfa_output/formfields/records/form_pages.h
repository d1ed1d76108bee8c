#pragma once

#include "pellumo/api/types.h"

#include <optional>
#include <vector>

// Which pages of a document its XFA form was written on, or is drawn on. The others are somebody
// else's, such as an enclosure that another program has appended: they stay when the form's are
// made anew. The document notes it, since such programs know nothing of the form.

struct NotedFormPages {
    std::vector<CosObj> pages; // in their order
    bool areAllThere = true; // somebody may have deleted some since
};
std::optional<NotedFormPages> ReadNotedFormPages(PDDoc document); // nothing without a note
bool HasNotedFormPages(PDDoc document);
// All pages of a document that notes none.
std::vector<CosObj> ListFormPages(PDDoc document);
std::vector<CosObj> ListPagesOfOthers(PDDoc document);
// How many of those stand in front of the form's.
std::int32_t CountPagesBeforeForm(PDDoc document);

void NoteFormPages(PDDoc document, const std::vector<CosObj>& pages);
CosObj NewFormPagesNote(CosDoc document, const std::vector<CosObj>& pages);
Atom GetFormPagesKey(); // of that piece
// Where the note stands, in the catalog's piece information; it is made when it is missing.
CosObj GetFormPagesPiece(PDDoc document);

// The page that stands for a form which no page shows says so itself: programs that join files
// leave out what the document notes.
void MarkNoticePage(CosObj page);
bool IsNoticePage(CosObj page);
