#pragma once

#include "pellumo/api/core_tool.h"

// Pages that have to stay in the document as somebody has signed them can still be printed as they
// would be now.
struct PaperPages {
    PDDoc document;
    std::int32_t furtherPages; // behind the last one, of the same size
    // As PageContentProvider::draw: the page, or the n-th of those behind it. False for a page that
    // is printed as it is.
    bool (*draw)(PDPage page, std::int32_t further, TOQPortRecord* port, const FixedRect* part,
        void* clientData);
    // Where an annotation of a page that was drawn stands on paper, which may be where it is. False
    // for one that was drawn with the page.
    bool (*place)(PDAnnot annotation, FixedRect* rect, void* clientData);
    void* clientData;
};

// The record stays the caller's, and counts until null takes its place.
inline constexpr TableEntry<CoreToolTable, 59, void(const PaperPages* pages)> setPaperPages;
