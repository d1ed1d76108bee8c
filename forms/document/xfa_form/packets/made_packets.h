#pragma once

#include "forms/xfa/dom/model/app_model.h"
#include "pellumo/api/types.h"

// The packets of an XDP that are made for it. They stand nowhere, but belong to the document of the
// model's XML, and live as long as somebody holds them. The last two are null when there is nothing
// to make them of.

XFANode MakePDFReference(XFAAppModelImpl& appModel, const xqString& href);
// The document as it is now, in Base64. That stays in a private file, which goes with the packet.
XFANode MakeEmbeddedPDF(XFAAppModelImpl& appModel, PDDoc document);
XFANode MakeMetadataPacket(XFAAppModelImpl& appModel, PDDoc document);
XFANode MakeAnnotationsPacket(XFAAppModelImpl& appModel, PDDoc document);
