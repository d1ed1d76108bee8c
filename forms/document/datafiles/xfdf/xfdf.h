#pragma once

#include "forms/engine/xml/document.h"

// XFDF, the XML that carries the values of fields and the annotations of a document, to and from
// the XML form of PDF objects that the host writes and reads. The target is a document or an
// element. Errors are the engine's, and leave what was made until then.

inline xqAtom GetXFDFNamespace()
{
    return "http://ns.adobe.com/xfdf/"_xa;
}

// The source is the element of an FDF's catalog; the identifiers in its appearances are changed.
void ConvertFDFToXFDF(xqNodeImpl& source, xqNodeImpl& target);

// The digest of the form's lists, for which XFDF has no element; empty without one.
xqString FindListsInXFDF(const xqElementImpl& xfdf);

// An "xfdf" element gives a "PDF" element, and any element below it what it gives there.
void ConvertXFDFToFDF(xqNodeImpl& source, xqNodeImpl& target, bool skipsFields);
