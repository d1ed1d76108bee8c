#pragma once

#include "pellumo/api/pdf_edit_read.h"
#include "pellumo/api/table.h"

#include <cstddef>

// The fonts installed on this machine.

enum class FontProgram : std::uint32_t {
    unknown = 0,
    type1 = 1,
    trueType = 6,
    cff = 7,
    cidCff = 8
};

struct SysFontAttrs {
    enum Flags : std::uint32_t { symbolic = 4 }; // as in font descriptors
    enum Permission : std::uint32_t {
        mayNotEmbed = 1,
        mayNotEmbedForEditing = 2, // only for viewing and printing
    };

    Atom name = Atom::none;
    Atom type = Atom::none; // Type1, TrueType or Type0
    std::uint32_t flags = 0;
    Atom postScriptName = Atom::none;
    Atom ordering = Atom::none; // of the CJK collection that a CID font covers
    std::uint32_t permission = 0;
    FontProgram program = FontProgram::unknown;
    std::byte reserved[64] = {};
};
static_assert(offsetof(SysFontAttrs, type) == 2 && sizeof(SysFontAttrs) == 84);

// What the operating system says of an installed font.
struct PlatformFontInfo {
    std::int32_t textEncoding
        = 0; // the legacy encoding of its script: 0 Roman, 1 Japanese, 2, 3, 25
};

#define PELU_TABLE PDSysFont
#include "pellumo/api/declare_table.h"
