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

// Searches the documents on screen: `PeluView.enumViewDocs(hostCallback<MatchDocByPermanentId>(),
// &query)`.
struct DocIdQuery {
    std::string permanentId;
    CAS::Path found; // of the first document that has it
};
bool MatchDocByPermanentId(ViewDoc view, void* query);
