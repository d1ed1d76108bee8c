/*
 * Finds installed fonts, decides whether they may be embedded, makes content fonts from them and
 * produces their names for display. Searches and listings go through enumerateFonts, whose
 * callback gets its state by pointer and returns false to stop. A font found that way can be
 * checked for permission and then handed to NewContentFontFromSysFont. A second group of functions
 * works on font dictionaries already in a document: it finds the descriptor, fills in missing
 * style entries and reads the family.
 */
#include "forms/fields/appearance/fonts/system_fonts.h"

#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <string>
#include <string_view>

namespace {

bool hasSysFontTable()
{
    return PeluSupport.isTableAvailable(PDSysFontTable::routines);
}

// State that FindSysFont shares with its callback. found stays null when nothing matches.
struct Search {
    SysFontMatch wanted;
    SysFont found = nullptr;
};

bool MatchSysFontCallback(SysFont font, void* data)
{
    auto& search = *static_cast<Search*>(data);
    const SysFontMatch& wanted = search.wanted;
    // Attributes are read from the font's file, so they come last.
    if (!wanted.byAttributeName && PDSysFont.getFontName(font) != wanted.name)
        return true;
    // A search by plain name with no type skips this block and takes the first font of that name.
    if (wanted.byAttributeName || wanted.type != Atom::none) {
        const SysFontAttrs attrs = PDSysFont.getFontAttrs(font);
        if ((wanted.byAttributeName && attrs.postScriptName != wanted.name)
            || (wanted.type != Atom::none && attrs.type != wanted.type))
            return true;
    }
    search.found = font;
    return false;
}

// The codes of the font are its glyphs, and no character collection knows them.
void setIdentityCollection(CosObj font)
{
    const CosObj descendant = Cos.getArrayItem(Cos.getDictEntry(font, "DescendantFonts"_atom), 0);
    const CosObj info = Cos.getDictEntry(descendant, "CIDSystemInfo"_atom);
    const CosDoc document = Cos.getObjectDoc(font);
    // The byte counts are given by hand and have to follow the strings: Adobe has 5, Identity has
    // 8.
    Cos.putDictEntry(info, "Registry"_atom, Cos.newString(document, false, "Adobe", 5));
    Cos.putDictEntry(info, "Ordering"_atom, Cos.newString(document, false, "Identity", 8));
    Cos.putDictEntry(info, "Supplement"_atom, Cos.newInteger(document, false, 0));
}

}

bool CanEmbedSysFont(SysFont font, EmbeddingUse use)
{
    // Without the table no permission can be read, and the answer is yes.
    if (!hasSysFontTable())
        return true;
    const std::uint32_t permission = PDSysFont.getFontAttrs(font).permission;
    if (permission & SysFontAttrs::mayNotEmbed)
        return false;
    // A font with just the mayNotEmbedForEditing bit is refused for editing and accepted for other
    // uses.
    return !(permission & SysFontAttrs::mayNotEmbedForEditing) || use != EmbeddingUse::editing;
}

bool IsSymbolicSysFont(SysFont font)
{
    return (PDSysFont.getFontAttrs(font).flags & SysFontAttrs::symbolic) != 0;
}

bool CanSubsetSysFont(SysFont font)
{
    const FontProgram program = PDSysFont.getFontAttrs(font).program;
    // What fails here can still be embedded whole, as NewContentFontFromSysFont does.
    return !IsSymbolicSysFont(font)
        && (program == FontProgram::trueType || program == FontProgram::cff
            || program == FontProgram::cidCff);
}

SysFont FindSysFont(const SysFontMatch& wanted)
{
    Search search{wanted};
    PDSysFont.enumerateFonts(hostCallback<MatchSysFontCallback>(), &search);
    return search.found;
}

// When the first font of the name may not be embedded, tries the other of Type1 and TrueType. If
// that doesn't help, the first is returned all the same, so a result is no proof of permission.
// Null means that no font has the name.
SysFont FindEmbeddableSysFont(Atom name, EmbeddingUse use)
{
    const SysFont first = FindSysFont({name});
    if (!first || CanEmbedSysFont(first, use))
        return first;
    const Atom type = PDSysFont.getFontAttrs(first).type;
    if (type != "Type1"_atom && type != "TrueType"_atom)
        return first;
    const Atom otherType = type == "Type1"_atom ? "TrueType"_atom : "Type1"_atom;
    const SysFont second = FindSysFont({name, false, otherType});
    return second && CanEmbedSysFont(second, use) ? second : first;
}

// Builds the font in one of three ways: with Identity-H codes, with the UTF-16 CMap of the font's
// character collection, or with an optional base encoding. The result is empty after a host error,
// and also when the host answers cannot for Identity-H.
HeldContent<ContentFont> NewContentFontFromSysFont(
    SysFont font, bool identity, bool embed, CosDoc document, bool allowSubset, Atom baseEncoding)
{
    // The values combine bits: embedded and notEmbedded both contain withToUnicode, and
    // embeddedSubset is embedded plus 0x100.
    enum : std::uint32_t {
        embedWhenUsed = 0x12,
        withToUnicode = 0x80,
        notEmbedded = 0x84,
        embedded = 0x81,
        embeddedSubset = 0x181,
        cannot = 0xFFFFFFFF,
    };
    HeldContent<ContentFont> made;
    const std::int32_t error = tryHost([&] {
        const SysFontAttrs attrs = PDSysFont.getFontAttrs(font);
        HeldContent<ContentEncoding> encoding;
        const auto make = [&](std::uint32_t flags) {
            made.reset(PDFEditWrite.newFontFromSysFont(font, encoding.get(), flags, document));
        };
        if (identity) {
            // Any permission bit refuses here, even one that CanEmbedSysFont would let pass for
            // the use at hand.
            if (attrs.permission != 0)
                raiseHostError(errFailed);
            encoding.reset(PDFEditWrite.newEncodingFromCMap("Identity-H"_atom));
            const std::uint32_t flags = PDFEditWrite.getSysFontCreateFlags(font, encoding.get());
            if (flags == cannot)
                return;
            make(flags | (embed ? embedWhenUsed : withToUnicode));
            // Only the font that isn't embedded is finished here; with embed it goes back without
            // finishFont.
            if (!embed)
                PDFEditWrite.finishFont(made.get());
            // Has a tryHost of its own, so that a failure to change the dictionary doesn't reach
            // the outer one and discard the font just made.
            tryHost([&] { setIdentityCollection(PDFEditRead.getFontCosObj(made.get())); });
            return;
        }
        if (attrs.ordering != Atom::none) {
            // The collection decides here; embed, allowSubset and baseEncoding have no effect on
            // this path.
            encoding = GetUTF16CMapForOrdering(attrs.ordering);
            make(PDFEditWrite.getSysFontCreateFlags(font, encoding.get()) | withToUnicode);
        } else {
            if (baseEncoding != Atom::none)
                encoding.reset(PDFEditWrite.newEncoding(baseEncoding, nullptr));
            // With permission 0, embed and allowSubset, a non-symbolic TrueType font gets 0x181
            // and a symbolic one 0x81. Any permission bit leads to 0x84.
            make(attrs.permission != 0 || !embed            ? notEmbedded
                    : allowSubset && CanSubsetSysFont(font) ? embeddedSubset
                                                            : embedded);
        }
        PDFEditWrite.finishFont(made.get());
    });
    // The error may come from finishFont, when made already holds a font.
    if (error)
        made.reset();
    return made;
}

HeldContent<ContentEncoding> GetUTF16CMapForOrdering(Atom ordering)
{
    const char* text = Core.getAtomString(ordering);
    // Building a string_view from a null pointer is undefined, hence the empty text.
    const std::string_view name = text ? text : "";
    // Prefixes are enough, as the orderings carry a number at the end, such as Japan1 or Korea1.
    // One that fits none of them leaves the atom none.
    const Atom cmap = name.starts_with("Japan") ? "UniJIS-UTF16-H"_atom
        : name.starts_with("CNS")               ? "UniCNS-UTF16-H"_atom
        : name.starts_with("GB")                ? "UniGB-UTF16-H"_atom
        : name.starts_with("Korea")             ? "UniKS-UTF16-H"_atom
                                                : Atom::none;
    return HeldContent<ContentEncoding>{PDFEditWrite.newEncodingFromCMap(cmap)};
}

void GetSysFontLocalName(SysFont font, HostText text)
{
    // Emptied first, so that a font without platform info leaves no earlier name behind.
    ASExtra.makeTextEmpty(text);
    PlatformFontInfo* info = PDSysFont.getPlatformFontInfo(font);
    if (!info)
        return;
    CoreTool.getSysFontLocalName(font, text);
    PDSysFont.releasePlatformFontInfo(info);
}

void FormatSysFontStyledName(SysFont font, HostText text)
{
    constexpr std::int32_t patterns[]
        = {IDS_FONTNAME_NORMAL, IDS_FONTNAME_BOLD, IDS_FONTNAME_ITALIC, IDS_FONTNAME_BOLDITALIC};
    const std::int32_t style = CoreTool.getSysFontStyleKind(font);
    // Style kinds 0 to 3 index the patterns; a value outside, such as -1 or 4, takes the normal
    // one.
    CAS::Text styled = MakeUIStringText(patterns[style >= 0 && style <= 3 ? style : 0]);
    CAS::Text name;
    GetSysFontLocalName(font, name.handle());
    // text keeps what it held before when either part is empty. EnumerateSysFontNames therefore
    // passes a fresh text and takes an empty one as no name.
    if (styled.isEmpty() || name.isEmpty())
        return;
    styled.replaceCString("%s", name);
    ASExtra.copyText(text, styled.handle());
}

void GetSysFontDisplayName(SysFont font, HostText text, bool plain)
{
    PlatformFontInfo* info = PDSysFont.getPlatformFontInfo(font);
    if (!info)
        return;
    // The plain name empties text when there is none, while the styled one leaves it as it was.
    if (plain)
        GetSysFontLocalName(font, text);
    else
        FormatSysFontStyledName(font, text);
    PDSysFont.releasePlatformFontInfo(info);
}

bool EnumerateSysFontNames(const std::function<bool(Atom name, HostText displayName)>& visit)
{
    struct Pass {
        const std::function<bool(Atom, HostText)>& visit;
        bool goesOn = true;
    } pass{visit};
    if (hasSysFontTable())
        PDSysFont.enumerateFonts(hostCallback<[](SysFont font, void* data) {
            CAS::Text name;
            FormatSysFontStyledName(font, name.handle());
            auto& pass = *static_cast<Pass*>(data);
            // A font without a name is passed over and doesn't stop the listing. name ends with
            // this call, so visit must not keep the handle.
            pass.goesOn = name.isEmpty() || pass.visit(PDSysFont.getFontName(font), name.handle());
            return pass.goesOn;
        }>(),
            &pass);
    return pass.goesOn;
}

CosObj GetFontDescriptor(CosObj font)
{
    const PDFont known = IsDict(font) ? PDModel.fontFromCosObj(font) : nullptr;
    if (!known)
        return Cos.getNullObject();
    // A Type0 font has no descriptor of its own; its descendant carries it.
    if (PDModel.getFontType(known) == "Type0"_atom) {
        const CosObj descendants = Cos.getDictEntry(font, "DescendantFonts"_atom);
        font = IsArray(descendants) ? Cos.getArrayItem(descendants, 0) : Cos.getNullObject();
    }
    return IsDict(font) ? Cos.getDictEntry(font, "FontDescriptor"_atom) : Cos.getNullObject();
}

void ApplyFontStyleRecord(CosObj font, const FontStyleRecord& style)
{
    const CosObj descriptor = GetFontDescriptor(font);
    if (IsNull(descriptor))
        return;
    const CosDoc document = Cos.getObjectDoc(font);
    // Entries already present win. make runs only for a missing one, so no object is created in
    // vain.
    const auto putMissing = [&](Atom key, auto make) {
        if (IsNull(Cos.getDictEntry(descriptor, key)))
            Cos.putDictEntry(descriptor, key, make());
    };
    if (style.family != Atom::none)
        putMissing("FontFamily"_atom, [&] {
            CAS::Text family = CAS::Text::fromUTF8(Core.getAtomString(style.family));
            // PDF text strings may be UTF-16, in which zero bytes occur, so the length has to be
            // passed along.
            const std::string_view bytes = family.getBytes(CAS::TextFormat::pdf);
            return Cos.newString(
                document, false, bytes.data(), static_cast<std::int32_t>(bytes.size()));
        });
    if (style.stretch != Atom::none)
        putMissing("FontStretch"_atom, [&] { return Cos.newName(document, false, style.stretch); });
    // Weights outside the range, such as 0 or 1000, are left out.
    if (style.weight >= 100 && style.weight <= 900)
        putMissing(
            "FontWeight"_atom, [&] { return Cos.newInteger(document, false, style.weight); });
}

void CompleteFontStyleEntries(CosObj font)
{
    const CosDoc document = Cos.getObjectDoc(font);
    const PDDoc owner = PDModel.docFromCosDoc(document);
    // Declared ahead of the steps that work on the font, and destroyed after contentFont because
    // locals go in reverse order.
    const DocFlagsGuard unchanged{owner};
    const HeldContent<ContentFont> contentFont{PDFEditWrite.newFontFromCosObj(font)};
    CoreTool.prepareFont(PDModel.fontFromCosObj(font));
    FontStyleRecord style;
    CoreTool.getContentFontStyle(contentFont.get(), &style, 1);
    ApplyFontStyleRecord(font, style);
}

// Asking can change the document: if the descriptor has no FontFamily, CompleteFontStyleEntries
// writes what it can find out and the entry is read again. The second read sees it because
// ApplyFontStyleRecord reaches the same descriptor through GetFontDescriptor. A host error on the
// way, or a missing descriptor, gives Atom::none.
Atom GetFontFamilyAtom(CosObj font)
{
    Atom family = Atom::none;
    tryHost([&] {
        const CosObj descriptor = GetFontDescriptor(font);
        if (IsNull(descriptor))
            return;
        CosObj entry = Cos.getDictEntry(descriptor, "FontFamily"_atom);
        if (IsNull(entry)) {
            CompleteFontStyleEntries(font);
            entry = Cos.getDictEntry(descriptor, "FontFamily"_atom);
        }
        const CosKind kind = Cos.getObjectType(entry);
        // A name already holds an atom, while a string has to be decoded to UTF-8 first. Other
        // kinds leave family none.
        if (kind == CosKind::name)
            family = Cos.getNameAtom(entry);
        else if (kind == CosKind::string)
            family = Core.atomFromString(CAS::Text::fromCosObject(entry).utf8().c_str());
    });
    return family;
}
