#pragma once

#include "forms/host/values/text.h"

class xqTextAttr;
class xqTextStream;

// Text of fields on the general pasteboard: as a string, as XHTML in the plug-in's own flavour, and
// as RTF for other programs. The readers answer false when there is nothing for them.

inline constexpr char ownPasteboardFlavour[] = "org.pellumo.cf-xfa";

bool PasteboardHasText(bool richAllowed);
// In place of the stream's text. The base attributes may be null.
bool ReadFormPasteboard(xqTextStream& stream, const xqTextAttr* base, bool plainPaste);
bool ReadPasteboardString(CAS::Text& text);

// Without `clearFirst`, flavours that aren't written stay.
void WriteFormPasteboard(xqTextStream& stream, bool clearFirst = true);
void WritePasteboardString(const CAS::Text& text, bool clearFirst = true);
