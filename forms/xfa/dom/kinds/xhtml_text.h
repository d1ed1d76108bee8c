#pragma once

#include "forms/engine/xml/document.h"

// Raw, white space is as the XML has it. Typed, it is what the person sees: layout of the XML is
// one blank, and of a run that keeps blanks, which XHTML writes as no-break spaces, each counts.
enum class XHTMLSpaces { collapsed, raw, typed };
// The text below the node, with a line feed between paragraphs.
xqString GetXHTMLPlainText(const xqNodeImpl* root, XHTMLSpaces spaces);
