#pragma once

#include "pellumo/api/types.h"

class PDFRDriverBase;
struct xqExObjSwfData;

// What makes an annotation play media: when and how, and the files themselves.

CosObj NewRichMediaSettings(CosDoc document, const xqExObjSwfData& media);
// Files that the form only names are taken from the document's pictures; one that isn't there is
// logged and left out.
CosObj NewRichMediaContent(PDFRDriverBase& driver, const xqExObjSwfData& media);
