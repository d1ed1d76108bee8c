/*
 * Clears the handle in the living watches once their document begins to close, and gives null to a
 * watch made while that close still runs. Watches are listed by address, each from its
 * construction to its destruction.
 */
#include "forms/document/actions/receive/closing_documents.h"

#include "forms/document/actions/form_actions.h"

#include <vector>

namespace {

std::vector<WatchedDocument*> watches;
PDDoc closingDocument = nullptr;

}

WatchedDocument::WatchedDocument(PDDoc document)
    : document_(document == closingDocument ? nullptr : document)
    , hadDocument_(document != nullptr)
{
    watches.push_back(this);
}

WatchedDocument::~WatchedDocument()
{
    std::erase(watches, this);
}

void WatchedDocument::forget(PDDoc document)
{
    for (WatchedDocument* watch : watches)
        if (watch->document_ == document)
            watch->document_ = nullptr;
}

void SetClosingDocument(PDDoc document)
{
    closingDocument = document;
    WatchedDocument::forget(document);
}

void ClearClosingDocument(PDDoc document)
{
    // Another document may have begun to close since, and its mark has to stay.
    if (closingDocument == document)
        closingDocument = nullptr;
}
