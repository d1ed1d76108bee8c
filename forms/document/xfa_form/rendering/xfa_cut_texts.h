#pragma once

#include "forms/host/values/text.h"
#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/types.h"

#include <functional>
#include <vector>

class piDocumentContext;
struct XFAOwnValue;

// The fields that would grow with their text, if the pages of the form weren't fixed: its author
// has made them, or somebody has signed them; and lists with selected items out of sight.
std::vector<XFAOwnValue> FindXFATextsCutByPages(piDocumentContext& form);
// What the fields on paper show, with their names.
void VisitXFATextsOnPaper(piDocumentContext& form,
    const std::function<void(const CAS::Text& name, const CAS::Text& text)>& visit);

// Those of a form whose pages are laid out. Nothing is laid out for this.
std::vector<XFAOwnValue> FindXFATextsCutByLayout(piDocumentContext& form);

// The texts beside them that end below their boxes, as they may with another font.
std::vector<CAS::Text> FindXFALabelsCutByLayout(piDocumentContext& form);

// Those that are gray boxes on the page.
std::vector<CAS::Text> FindXFABarcodesWithoutRoom(piDocumentContext& form);

// Whether the page shows only a part of the text in the field. Nobody reads passwords there.
bool IsXFATextCut(XFALayoutNodeImpl& field);
