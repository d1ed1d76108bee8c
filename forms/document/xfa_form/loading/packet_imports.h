#pragma once

class piDocumentContext;

// What an XDP brings for the document beside its form, which must be open in a window. Neither
// counts as a change of the document. False when there is nothing, or when the document's security
// is against it.
bool ImportPacketAnnotations(piDocumentContext& form);
bool ImportPacketMetadata(piDocumentContext& form);
