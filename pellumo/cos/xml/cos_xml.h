#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/core/tables.h"

#include <functional>
#include <string>
#include <string_view>

// The objects of an FDF as XML, one element an object:
//
//     <DICT DEFINE="1/0"><DICT KEY="FDF"><ARRAY KEY="Annots"><DICT DEFINE="2/0">
//         <NAME KEY="Subtype" VAL="Text"/><STRING KEY="Contents" ENCODING="ASCII">Hi</STRING>
//         <DICT KEY="IRT" REF="3/0"/> ...
//
// A name that XML can't hold has its bytes in KEYHEX or VALHEX as well.

namespace pellumo::cos {

// How deep elements may nest, in both directions: more than the deepest tree of fields needs.
inline constexpr std::size_t maxXMLDepth = 1000;

// The catalog's DICT is the root. Those who read it follow no reference outside of appearances, so
// fields and the parts of annotations are written out wherever they are used. Raises errBadForm for
// objects that nest too deep or unfold without end.
std::string writeXML(CosObj catalog);

// Reads a PDF element into a document that has no file; `read` gives the next bytes, none at the
// end. Raises errBadParameter, with the document as it was, for what is no such XML.
void parseXML(const std::function<std::string_view()>& read, CosDoc document);

void addXMLEntries(TableBuilder<CoreToolTable>& table);

}
