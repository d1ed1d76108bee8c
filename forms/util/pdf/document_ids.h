#pragma once

#include "forms/host/files/path.h"

#include <string>

enum class DocIdPart {
    permanent = 0,
    changing = 1,
    ofLastCopy = 2, // the changing one that it got; empty while nobody has saved one
    ofFormerRevision = 3, // and those behind it: the changing ones before others added to its file
};
std::string GetDocIdBytes(PDDoc document, DocIdPart part);
// Some programs make the changing one from the second in which they save, and nothing else: all
// that a script writes with them in a row may have the same.
bool HasDocIdOfItsSecond(PDDoc document);

// Searches the documents on screen: `PeluView.enumViewDocs(hostCallback<MatchDocByPermanentId>(),
// &query)`.
struct DocIdQuery {
    std::string permanentId;
    CAS::Path found; // of the first document that has it
};
bool MatchDocByPermanentId(ViewDoc view, void* query);
