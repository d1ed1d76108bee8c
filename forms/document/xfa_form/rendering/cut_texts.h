#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/types.h"

#include <vector>

class piDocumentContext;
struct XFAOwnValue;

// The fields that would grow with their text, if the pages of the form weren't fixed: its author
// has made them, or somebody has signed them.
std::vector<XFAOwnValue> FindXFATextsCutByPages(piDocumentContext& form);

// Names the fields of any form whose texts, amounts or dates its pages don't show whole, each once
// as long as the document is open: nobody can scroll them in other people's files and on paper.
enum class TextsOn { file, paper };
void TellOfCutTexts(PDDoc document, TextsOn target);

// Whether the page shows only a part of the text in the field. Nobody reads passwords there.
bool IsXFATextCut(XFALayoutNodeImpl& field);
