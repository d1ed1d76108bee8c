#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_sys_font.h"
#include "pellumo/api/pdf_edit_write.h"

#include <functional>
#include <memory>

// The fonts installed on this machine, and PDF fonts made of them. Installed fonts are lent by the
// host, which never drops one.

// Holds an object of the host's content layer.
struct ContentObjectReleaser {
    void operator()(ContentObject object) const { PDFEditRead.releaseObject(object); }
};
template <class Handle>
using HeldContent = std::unique_ptr<std::remove_pointer_t<Handle>, ContentObjectReleaser>;

// What a font is embedded for.
enum class EmbeddingUse { viewing = 0, editing = 1 };

// As the licence of the font says; true when that can't be told.
bool CanEmbedSysFont(SysFont font, EmbeddingUse use);
bool IsSymbolicSysFont(SysFont font); // whether it is a symbolic one
bool CanSubsetSysFont(SysFont font); // a symbolic font is never cut down to some of its glyphs

// By PostScript name. When two fonts have it, an embeddable one comes first. Null when there is
// none.
SysFont FindEmbeddableSysFont(Atom name, EmbeddingUse use);

struct SysFontMatch {
    Atom name = Atom::none;
    bool byAttributeName = false; // the one in the font's attributes
    Atom type = Atom::none; // that is, any
};
SysFont FindSysFont(const SysFontMatch& wanted);

// A font for page contents; null when it can't be made. With `identity` its codes are glyphs of the
// font, which must then be free to embed. Its objects stand in the document, or in one of the
// host's when there is none. A simple font has WinAnsiEncoding unless another is named.
HeldContent<ContentFont> NewContentFontFromSysFont(SysFont font, bool identity, bool embed,
    CosDoc document, bool allowSubset, Atom baseEncoding = Atom::none);

// The Unicode CMap of a character collection such as Japan1; null for any other.
HeldContent<ContentEncoding> GetUTF16CMapForOrdering(Atom ordering);

// The names that people read: of the font alone, with its style, or one of them.
void GetSysFontLocalName(SysFont font, HostText text);
void FormatSysFontStyledName(SysFont font, HostText text);
void GetSysFontDisplayName(SysFont font, HostText text, bool plain);

// Until the visitor answers false, which is then the result. The text is lent.
bool EnumerateSysFontNames(const std::function<bool(Atom name, HostText displayName)>& visit);

// The descriptor of the font or, for a composite one, of its descendant; the null object for
// anything else.
CosObj GetFontDescriptor(CosObj font);

// Family, stretch and weight in the descriptors of font dictionaries. What is there stays.
void ApplyFontStyleRecord(CosObj font, const FontStyleRecord& style);
void CompleteFontStyleEntries(CosObj font); // the document doesn't count as changed
Atom GetFontFamilyAtom(CosObj font); // completes the entries first; Atom::none without a family
