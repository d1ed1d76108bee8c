#pragma once

#include "forms/engine/xml/document.h"

// The documents that a schema or a WSDL file names, and those that they name, for one load.

inline constexpr std::size_t maxReferencedDocuments = 10000;
inline constexpr std::size_t maxReferenceDepth = 200;

// Up to its last separator; empty without one.
xqString GetFolderOfLocation(const xqString& location);
// One that begins with "/" stays on the server of the folder. "." and ".." are worked out.
xqString ResolveLocation(const xqString& location, const xqString& folder);

class ReferencedDocuments {
public:
    // Null for what is no XML, for what a document in that folder may not have read, and once too
    // many were asked for. What can't be opened raises.
    xqDocument load(const xqString& location, const xqString& referringFolder);

private:
    std::size_t count_ = 0;
};

// Null for what is no XML. It may name no entities of other files.
xqDocument LoadSelfContainedXML(xqStreamFile& stream);

struct QualifiedName {
    xqAtom prefix; // null without a colon
    xqAtom localName;
};
QualifiedName SplitQName(xqAtom name); // at the first colon
