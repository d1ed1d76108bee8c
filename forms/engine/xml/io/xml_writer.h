#pragma once

#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/base/xml_text.h"
#include "forms/engine/xml/document.h"

struct xqXMLSaveOptions {
    enum class Format { compact, breaksInTags, indented };

    Format format = Format::breaksInTags;
    std::size_t indentation = 3; // spaces a level
    XMLEscapes escapes;
    xqAtom templateNamespace; // in place of the one that a top-level "template" declares
    bool hasDeclaration = true;
    bool breaksBetweenTopLevel = false;
    bool closesEmptyElements = false; // "<a></a>" in place of "<a/>"
    bool usesApostrophes = false;
    bool writesMarked = false;
    bool writesKept = false; // of the marked ones, those to keep
    bool sortsNamespaces = false;
    bool removesIdSuffixes = false; // that made copied identifiers unique
};

// The whole document without a node. In the stream's character set.
void SaveXML(xqDocumentImpl& document, xqStreamFile& stream, const xqNodeImpl* node = nullptr,
    const xqXMLSaveOptions& options = {});
void SaveXMLToFile(xqDocumentImpl& document, const xqFileId& file, const xqString& encoding,
    const xqNodeImpl* node = nullptr, const xqXMLSaveOptions& options = {});
void WriteXMLDeclaration(xqStreamFile& stream, const xqXMLSaveOptions& options);
