#pragma once

#include "forms/host/resources/ui_string_ids.h"
#include "pellumo/api/types.h"

#include <cstdint>

// The fonts that a form knows by short names: "Helv" is Helvetica, "KaGo" a Japanese gothic. Those
// of Chinese, Japanese and Korean are in the table only where the host has fonts for the language.

enum class FontKind : std::uint32_t {
    none = 0,
    latin = 1,
    japanese = 2,
    traditionalChinese = 3,
    simplifiedChinese = 4,
    korean = 5,
    symbol = 12,
};

struct FontAliasRecord {
    Atom baseFont = Atom::none;
    Atom alias = Atom::none;
    FontKind kind = FontKind::none;
    UIStringId displayString{};
    const char* language = nullptr; // "ENU", "JPN", "CHT", "CHS" or "KOR"
};

void ReleaseFontAliasTable(); // it is built again when somebody asks

int GetFontAliasCount();
Atom GetFontAliasAt(int index); // Atom::none behind the last one

// "Helvetica" to "Helv" and back; a name that isn't known stays as it is.
Atom MapFontNameAlias(Atom baseFont);
Atom MapFontAliasToBaseName(Atom alias);
// Knows the fonts of every language, whether the host has them or not.
Atom MapBaseFontToStdAlias(Atom baseFont);

FontKind GetFontAliasKind(Atom alias);
const char* GetFontAliasLanguage(Atom name); // by either name; null for any other font
// The name that people read; false, and no change, when the alias isn't known.
bool GetFontAliasDisplayName(Atom alias, HostText text);

// By the names alone, without the table.
bool IsStandardFontAlias(Atom alias);
bool IsCJKFontAlias(Atom alias);

// Whether text can be set in a font of that name: one of the table or an installed one.
bool IsKnownFontName(Atom name);
