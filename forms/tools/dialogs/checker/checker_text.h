#pragma once

#include "forms/engine/base/xq_string.h"
#include "pellumo/api/cos.h"

#include <cstdarg>
#include <span>

class xqStreamFile;

// The pieces of the checker's lines. None ends a line, and a closed stream gets nothing.

void WriteCheckerText(xqStreamFile& stream, std::string_view text);
void WriteObjectId(xqStreamFile& stream, CosObj object);
void WriteFixedRect(xqStreamFile& stream, const FixedRect& rect, std::string_view label);
void WriteMatrixOffset(xqStreamFile& stream, const FixedMatrix& matrix);

// The length of the text, which is cut to fit; -1 without a buffer or a format.
std::int32_t FormatCheckerText(std::span<char> buffer, const char* format, std::va_list arguments);

// The text of a string or name; empty for anything else.
xqString CosKeyText(CosObj object);
std::string_view AtomText(Atom atom); // empty for Atom::none

// The checker is for damaged files: these take an object of the wrong kind for a missing one.

bool IsCosKind(CosObj object, CosKind kind);
CosObj GetEntryOrNull(CosObj dictionaryOrStream, Atom key);
std::int32_t GetLengthOrZero(CosObj array);
bool GetDictEntryIfPresent(CosObj dictionary, Atom key, CosObj& value);
// The name at that index of the entry, which is a name or an array of names; Atom::none when there
// is none.
Atom GetDictNameAt(CosObj dictionary, Atom key, std::int32_t index);
// An array's item; anything else is its own item 0.
CosObj GetItemOrSelf(CosObj object, std::int32_t index);
