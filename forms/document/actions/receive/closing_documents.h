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

    PDDoc get() const { return document_; }
    bool hasClosed() const { return hadDocument_ && !get(); }

    static void forget(PDDoc document); // which has closed

private:
    mutable PDDoc document_;
    const bool hadDocument_;
};

// The handle of the document that was closing is free again, or that of another one.
void ClearClosingDocument(PDDoc document);
