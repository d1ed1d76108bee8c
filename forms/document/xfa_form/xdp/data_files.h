#pragma once

#include "forms/host/files/path.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "forms/xfa/dom/storage/packet_selection.h"

class piDocumentContext;

// The data of an open form as files. What stands at the path stays until the new file is whole.
// Each is false without data, and once the person has been told why there is no file. The encoding
// may be empty, for UTF-8.

// Packets that don't name "pdf" themselves name the document's file, relative to the reference.
bool ExportXDP(piDocumentContext& context, const CAS::Path& path, const CAS::Path& reference,
    const XDPPacketNames& packets, const xqString& encoding);
// The data alone, or what the form's stylesheet makes of them.
bool ExportDataXML(piDocumentContext& context, const CAS::Path& path, const xqString& encoding);
bool ExportDataXFD(piDocumentContext& context, const CAS::Path& path); // as an XML package
// All names and values, as a web page posts them; the escapes stand for bytes of the encoding.
bool ExportURLEncoded(piDocumentContext& context, const CAS::Path& path, const xqString& encoding);

// Puts the text in front of all that the root element has.
bool AddCommentToXMLFile(const CAS::Path& path, const xqString& text, const xqString& encoding);

// Relative to the reference, where the document's file is a local one; empty without a file.
xqString GetDocumentPathText(PDDoc document, const CAS::Path& reference);
XFANode GetExportedDataNode(
    const piDocumentContext& context); // the only record, or else all of them
