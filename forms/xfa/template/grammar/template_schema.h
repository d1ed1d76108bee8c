#pragma once

#include "forms/xfa/dom/schema/schema.h"

xqAtom GetXFATemplateNamespaceURI(); // of the newest version

// The grammar of templates, with that of SVG below "renderAs".
const XFASchema& GetTemplateSchema();
