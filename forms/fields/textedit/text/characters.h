#pragma once

#include "forms/engine/text/model/stream.h"
#include "forms/fields/textedit/editor/text_attributes.h"
#include "forms/host/values/text.h"

// Counting and changing the characters of a text. A character index counts code points and
// paragraph breaks, and no objects.

inline xqString XQStringFromText(HostText text)
{
    return xqString(CAS::Text::fromTextHandle(text).utf8());
}

xqTextPosn PositionAtCharIndex(xqTextStream& stream, std::size_t index); // at most its end
std::size_t CharIndexOf(const xqTextPosnBase& position);
CharAtCaret ReadCharAtCaret(xqTextPosnBase position);
void TruncateAtCharIndex(xqTextStream& stream, std::size_t index);
void TruncateToChars(xqString& text, std::size_t count);

// "0" to "9" become the digits from that zero on; a zero of 0 leaves them.
void SubstituteDigits(xqString& text, char32_t zero);
void SubstituteStreamDigits(xqTextStream& stream, char32_t zero);

bool ContainsThai(const xqString& text);
bool StartsRightToLeft(xqTextStream& stream, std::size_t start = 0); // a line, by its first letter
std::size_t FindLineStart(xqTextStream& stream, std::size_t index);
std::size_t FindLineEnd(xqTextStream& stream, std::size_t start); // behind its line feed

// For pasted text. CR, LF and CR LF are one break each, or else one space.
void NormalizeStream(xqTextStream& stream, bool keepParagraphs, bool tabsToSpaces);
// Without breaks, those at either end go: a copied cell of a spreadsheet has one.
void NormalizeTextBreaks(CAS::Text& text, bool keepReturns, bool tabsToSpaces); // breaks are CR
