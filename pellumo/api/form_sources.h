#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/api/virezize.h"
#include "pellumo/api/web_link_priv.h"

// Entries for the places that a new form comes from: a file, paper, the web.

// The kinds of files that the host opens besides PDF, while the procedure answers true. What a
// filter points to stays the host's.
inline constexpr TableEntry<PeluViewTable, 50,
    void(bool (*proc)(const FileFilter* filter, void* clientData), void* clientData)>
    enumOpenFilters;

// The view is the active one then; a file that is open keeps the view it has. Null when it fails.
inline constexpr TableEntry<PeluViewTable, 187,
    ViewDoc(Path path, FileSystem fileSystem, HostText title, OpenDocParams* params)>
    openFileAsViewDoc;

// The scanner registers `done` as an idle procedure, with the request as its client data.
struct ScanRequest {
    IdleProc done = nullptr;
    std::uint64_t result = 0; // stays 0 when nothing was scanned
};
static_assert(sizeof(ScanRequest) == 16);
inline constexpr TableEntry<VirezizeTable, 1, void(ScanRequest* request)> scanDocument;

// In the person's own browser. All but the address may be null.
inline constexpr TableEntry<WebLinkPrivTable, 2,
    void(ViewDoc from, const char* address, std::int32_t reserved, const WebLinkParams* parameters)>
    openURLInBrowser;
