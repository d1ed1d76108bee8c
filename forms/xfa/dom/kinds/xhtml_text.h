#pragma once

#include "forms/engine/xml/document.h"

// The text below the node, with a line feed between paragraphs. Raw, its white space is as the XML
// has it.
xqString GetXHTMLPlainText(const xqNodeImpl* root, bool isRaw);
