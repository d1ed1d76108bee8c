#pragma once

#include "forms/engine/base/xq_string.h"

inline constexpr char xhtmlNamespace[] = "http://www.w3.org/1999/xhtml";

enum class XMLTextContext { content, quotedAttribute, apostropheAttribute };

// What else becomes a reference, and what never does.
struct XMLEscapes {
    xqString references; // these characters
    char32_t low = 0; // and those from here on,
    char32_t high = 0; // up to there; 0 leaves the bound out
    xqString kept;
};

// The text as it stands in an XML file. Characters that XML doesn't allow are left out.
xqString EscapeXMLText(
    const xqString& text, XMLTextContext context, const XMLEscapes& escapes = {});
void AppendXMLCharRef(xqString& text, char32_t codePoint);
bool IsXMLChar(char32_t codePoint) noexcept;

// The text as a rich text of XHTML, one paragraph for each line. Tabs and runs of spaces are marked
// up, since XML readers would lose them.
xqString PlainTextToXHTML(const xqString& text, bool withDeclaration);
