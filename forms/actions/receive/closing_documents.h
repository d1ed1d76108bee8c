#pragma once

#include "pellumo/api/types.h"

// A transfer outlasts the document that has started it, and handles of documents are used again.

// Holds a document until it begins to close, and null from then on.
class WatchedDocument {
public:
    explicit WatchedDocument(PDDoc document);
    ~WatchedDocument();
    WatchedDocument(const WatchedDocument&) = delete;
    WatchedDocument& operator=(const WatchedDocument&) = delete;

    PDDoc get() const;
    bool hasClosed() const { return hadDocument_ && !get(); }

    static void forget(PDDoc document); // which has closed

private:
    PDDoc document_;
    const bool hadDocument_;
};

// A document that has the handle of the one that closed last has been opened.
void ClearClosingDocument(PDDoc document);
