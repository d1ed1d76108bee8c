#pragma once

#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/xml/document.h"

#include <memory>
#include <optional>

struct XMLLoadOptions {
    bool appliesStylesheet = false; // of an "xml-stylesheet" instruction; what it makes is loaded
    bool readsParameterEntities = false;
    // External entities and stylesheets are read from local files only where this is set, or the
    // document itself comes from one.
    bool allowsLocalFiles = false;
    bool refusesReferences = false; // none of them is read, from wherever the document comes
};

// Malformed XML raises XMLError::malformed with the parser's text, code, line and column.
xqDocument LoadXML(xqStreamFile& stream, const XMLLoadOptions& options = {});
xqDocument LoadXMLFile(const xqFileId& file, const XMLLoadOptions& options = {});
// The nodes of a piece of XML, in a new element "dummy" of the document.
xqElement ParseXMLFragment(
    xqDocumentImpl& document, xqStreamFile& stream, const XMLLoadOptions& options = {});

// Reads a document only as far as somebody asks for its elements.
class XMLProgressiveLoader {
public:
    explicit XMLProgressiveLoader(
        std::shared_ptr<xqStreamFile> stream, const XMLLoadOptions& options = {});
    ~XMLProgressiveLoader();

    const xqDocument& getDocument() const { return document_; }
    struct Loaded {
        xqElement element; // its content may still be missing
        std::size_t depth;
    };
    std::optional<Loaded> nextLoadedElement(); // nothing at the end

private:
    xqDocument document_;
    std::unique_ptr<class xqDOMParser> parser_;
};

bool IsLocalFile(const xqStreamFile& stream);
// Whether XML may have the file read that it refers to: a local one only from another, and an
// address where its protocol allows it, which the flags are for.
bool MayReadReference(const xqFileId& file, bool isFromLocalFile, std::uint32_t flags = 0);
// Set by the host: addresses that don't exist are refused before anybody tries to open them.
extern bool strictExternalEntities;
