#pragma once

#include "forms/engine/base/atoms.h"

namespace XMPNamespace {

inline constexpr char xml[] = "http://www.w3.org/XML/1998/namespace";
inline constexpr char rdf[] = "http://www.w3.org/1999/02/22-rdf-syntax-ns#";
inline constexpr char meta[] = "adobe:ns:meta/";
inline constexpr char dublinCore[] = "http://purl.org/dc/elements/1.1/";
inline constexpr char basic[] = "http://ns.adobe.com/xap/1.0/";
inline constexpr char mediaManagement[] = "http://ns.adobe.com/xap/1.0/mm/";
inline constexpr char rights[] = "http://ns.adobe.com/xap/1.0/rights/";
inline constexpr char image[] = "http://ns.adobe.com/xap/1.0/g/img/";
inline constexpr char pdf[] = "http://ns.adobe.com/pdf/1.3/";
inline constexpr char pdfaId[] = "http://www.aiim.org/pdfa/ns/id/";
inline constexpr char promotedDesc[] = "http://ns.adobe.com/xfa/promoted-desc/";

}

// The prefixes under which namespaces are written, for the whole process. The standard ones are
// there from the start.

// The prefix that the namespace has from now on: one that it had before, or else the suggested one,
// with a number when that is taken. Throws XMP_Error for no namespace and for what is no prefix.
xqAtom RegisterXMPNamespace(std::string_view uri, std::string_view prefix);
xqAtom FindXMPPrefix(xqAtom uri); // no atom when it isn't registered

bool IsXMPName(std::string_view name); // of XML, without a colon
