/*
 * Looks up fonts in the default resources of a form and makes the ones that are missing. AddDRFont
 * tells two sorts apart by MapFontAliasToBaseName: an alias gets a dictionary written entry by
 * entry, and another name is searched among the installed fonts, whose dictionary the host makes
 * and which is then copied into the document. GetOrAddDRFont puts a lookup before that. Most host
 * errors end as the null object; errors about a missing language are raised again, so that the
 * caller can tell them from an unknown font.
 */
#include "forms/fields/appearance/fonts/default_resources.h"

#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/fonts/cjk_font_dictionary.h"
#include "forms/fields/appearance/fonts/system_fonts.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <string_view>

namespace {

constexpr std::int32_t errNoEncoding = 0x030055; // in the low 24 bits

// What newFontFromSysFont is asked for.
enum CreateFlags : std::uint32_t {
    embedded = 0x81,
    subset = 0x100,
    notEmbedded = 0x84,
    // A mark, not a value for the host: it says that getSysFontCreateFlags has given no flags, and
    // NewFontDictFromSysFont replaces it before the call.
    noFlags = 0xFFFFFFFF,
};

void putName(CosObj dictionary, Atom key, Atom name)
{
    Cos.putDictEntry(dictionary, key, Cos.newName(Cos.getObjectDoc(dictionary), false, name));
}

// Carries the wanted name into the enumeration and the font found out of it.
struct WrittenNameSearch {
    Atom written;
    CosObj found;
};

bool findWrittenName(CosObj key, CosObj font, void* clientData)
{
    auto& search = *static_cast<WrittenNameSearch*>(clientData);
    // Compares the key as it would be written: the key "My Font" is found by "MyFont".
    if (GetWrittenName(Cos.getNameAtom(key)) == search.written)
        search.found = font;
    // True goes on to the next entry, so the first match ends the search.
    return IsNull(search.found);
}

CosObj newAliasFont(CosObj resources, Atom alias, Atom baseFont)
{
    const FontKind kind = GetFontAliasKind(alias);
    const CosObj font = Cos.newDictionary(Cos.getObjectDoc(resources), true, 6);
    putName(font, "Type"_atom, "Font"_atom);
    putName(font, "Name"_atom, alias);
    putName(font, "BaseFont"_atom, baseFont);
    // The other kinds are Chinese, Japanese and Korean, which need a composite font. The two left
    // out here become plain Type1 fonts below.
    if (kind != FontKind::latin && kind != FontKind::symbol) {
        AddCJKFontEntries(font, kind, baseFont);
        return font;
    }
    putName(font, "Subtype"_atom, "Type1"_atom);
    // A symbol font gets no Encoding, because its glyphs have to be found by the encoding built
    // into the font.
    if (kind == FontKind::latin)
        Cos.putDictEntry(
            font, "Encoding"_atom, GetOrAddDREncoding(resources, "PDFDocEncoding"_atom));
    return font;
}

// "WinCP1251+DejaVuSans": a code page, and the font to encode for it.
struct SysFontName {
    Atom font;
    Atom codePage = Atom::none;
};

SysFontName readSysFontName(Atom name)
{
    const std::string_view text = TextOfName(name);
    const std::size_t plus = text.rfind('+');
    if (!text.starts_with("WinCP") || plus == text.npos)
        return {name};
    // The parts are copied into strings because atomFromString takes a C string, and a view of the
    // part before the plus doesn't end with a zero.
    return {Core.atomFromString(std::string{text.substr(plus + 1)}.c_str()),
        Core.atomFromString(std::string{text.substr(0, plus)}.c_str())};
}

void setCodePage(CosObj font, CosObj resources, Atom codePage)
{
    // Both objects are fetched before the font is changed, so a host error here leaves the font as
    // it was. Either may be the null object and is then left out: "WinCP1254" has an encoding but
    // no map.
    const CosObj encoding = GetOrAddDREncoding(resources, codePage);
    const CosObj toUnicode = GetOrAddDRToUnicode(resources, codePage);
    if (!IsNull(toUnicode)) {
        constexpr std::int32_t italic = 64;
        const CosObj flags = Cos.getDictEntry(font, "Flags"_atom);
        const std::int32_t value
            = Cos.getObjectType(flags) == CosKind::integer ? Cos.getInteger(flags) : 0;
        Cos.putDictEntry(
            font, "Flags"_atom, Cos.newInteger(Cos.getObjectDoc(font), false, value & ~italic));
        Cos.putDictEntry(font, "ToUnicode"_atom, toUnicode);
    }
    if (!IsNull(encoding))
        Cos.putDictEntry(font, "Encoding"_atom, encoding);
}

// Makes a font from an installed one, or gives the null object if there is none or the host can't
// make it. The code page is applied last and in a tryHost whose result is ignored, so a failure
// there still leaves a font to return.
CosObj newInstalledFont(CosObj resources, Atom name, bool byAttributeName, bool noSubset)
{
    const SysFontName wanted = readSysFontName(name);
    const SysFont installed = FindSysFont({wanted.font, byAttributeName});
    if (!installed)
        return Cos.getNullObject();
    const CosObj font = NewFontDictFromSysFont(installed, Cos.getObjectDoc(resources), true,
        !noSubset, GetCodePageGlyphNames(wanted.codePage));
    if (IsNull(font))
        return font;
    CoreTool.prepareFont(PDModel.fontFromCosObj(font));
    // The full name, with the code page, so that it agrees with the key under which AddDRFont
    // files the font.
    putName(font, "Name"_atom, name);
    FontStyleRecord style;
    CoreTool.getSysFontStyle(installed, &style);
    ApplyFontStyleRecord(font, style);
    // The codes of a composite font are none of a code page.
    if (wanted.codePage != Atom::none && Cos.dictHasKey(font, "Widths"_atom))
        tryHost([&] { setCodePage(font, resources, wanted.codePage); });
    return font;
}

// Tells which errors AddDRFont raises again. Bits above the compared ones don't count: 0x01030053
// passes like 0x030053.
bool isLanguageError(std::int32_t error)
{
    return (error & 0xFFFFFF) == 0x030053 || (error & 0xFFFF) == 0x50 || (error & 0xFFFF) == 0x51
        || (error & 0xFFFF) == 0x52;
}

// Goes by the start of the ordering, so "Japan1" counts as Japanese. For an ordering that isn't
// listed the original error is kept.
std::int32_t languageErrorOf(Atom ordering, std::int32_t otherwise)
{
    const std::string_view name = TextOfName(ordering);
    return name.starts_with("Japan") ? errNoJapanese
        : name.starts_with("CNS")    ? errNoTraditionalChinese
        : name.starts_with("GB")     ? errNoSimplifiedChinese
        : name.starts_with("Korea")  ? errNoKorean
                                     : otherwise;
}

// The null object when the host fails.
CosObj copyOfNewFont(SysFont font, ContentEncoding encoding, std::uint32_t flags, CosDoc document)
{
    CosObj copy = nullptr;
    const std::int32_t error = tryHost([&] {
        // `made` lives only inside the lambda, so the copy has to be taken before it ends, and
        // after finishFont has completed the font.
        const HeldContent<ContentFont> made{
            PDFEditWrite.newFontFromSysFont(font, encoding, flags, nullptr)};
        PDFEditWrite.finishFont(made.get());
        copy = Cos.copyObject(PDFEditRead.getFontCosObj(made.get()), document, true);
    });
    return error ? Cos.getNullObject() : copy;
}

}

// Creates what is missing, so a call may change the document even if the caller just wants to look
// something up.
CosObj GetZazoFormDefaultResources(CosDoc document)
{
    PDModel.prepareFormAccess(PDModel.docFromCosDoc(document));
    CosObj form = GetOrCreateDictEntry(Cos.getDocRoot(document), formDictKey, true);
    CosObj resources = GetOrCreateDictEntry(form, "DR"_atom);
    // An interactive form must have a Fields array, so a form created just above needs one even
    // while it is empty.
    GetOrCreateArrayEntry(form, "Fields"_atom, true);
    return resources;
}

// Tries the exact key before the written forms. With both "MyFont" and "My Font" in the
// dictionary, "MyFont" thus finds its own font.
CosObj LookupDRFont(CosObj resources, Atom name)
{
    CosObj fonts = Cos.getDictEntry(resources, "Font"_atom);
    if (!IsDict(fonts))
        return Cos.getNullObject();
    if (CosObj font = Cos.getDictEntry(fonts, name); !IsNull(font))
        return font;
    // A default appearance has the name as it can be written.
    WrittenNameSearch search{name, Cos.getNullObject()};
    Cos.enumerateEntries(fonts, hostCallback<findWrittenName>(), &search);
    return search.found;
}

CosObj GetOrAddDRFont(CosObj resources, Atom name)
{
    CosObj font = LookupDRFont(resources, name);
    // LookupDRFont may return an object that is no dictionary. It counts as missing here, and a
    // new font is put under the name.
    return IsDict(font) ? font : AddDRFont(resources, name);
}

CosObj AddDRFont(CosObj resources, Atom name, bool byAttributeName, bool noSubset)
{
    // Stands outside the tryHost, so an error while the Font dictionary is fetched or created goes
    // straight to the caller.
    const CosObj fonts = GetOrCreateDictEntry(resources, "Font"_atom);
    const Atom baseFont = MapFontAliasToBaseName(name);
    CosObj font = nullptr;
    const std::int32_t error = tryHost([&] {
        // A name that the mapping changes is an alias. For any other the host's font tables have
        // to be there before newInstalledFont calls into them; without them the result is the null
        // object.
        font = baseFont != name ? newAliasFont(resources, name, baseFont)
            : PeluSupport.isTableAvailable(PDSysFontTable::routines)
                && PeluSupport.isTableAvailable(PDFEditWriteTable::routines)
                && PeluSupport.isTableAvailable(PDFEditReadTable::routines)
            ? newInstalledFont(resources, name, byAttributeName, noSubset)
            : Cos.getNullObject();
        if (!IsNull(font))
            Cos.putDictEntry(fonts, name, font);
    });
    // Applies to installed fonts alone: for an alias even these errors end as the null object.
    if (error && baseFont == name && isLanguageError(error))
        raiseHostError(error);
    return error ? Cos.getNullObject() : font;
}

// Makes the dictionary of an installed font in two attempts, first embedded if that is wanted and
// allowed, then by reference. A font with an ordering is a CID font: it gets a UTF-16 CMap instead
// of `glyphs` and goes straight to the second attempt. The result is the null object if that fails
// too.
CosObj NewFontDictFromSysFont(
    SysFont font, CosDoc document, bool embed, bool allowSubset, const GlyphNames& glyphs)
{
    const WaitCursor wait;
    const SysFontAttrs attrs = PDSysFont.getFontAttrs(font);
    const bool isCID = attrs.ordering != Atom::none;
    HeldContent<ContentEncoding> encoding;
    std::uint32_t createFlags = noFlags;
    if (isCID) {
        // An error other than errNoEncoding isn't final. The flags then stay at noFlags, and the
        // font is tried without an encoding below.
        const std::int32_t error = tryHost([&] {
            encoding = GetUTF16CMapForOrdering(attrs.ordering);
            createFlags = PDFEditWrite.getSysFontCreateFlags(font, encoding.get());
        });
        if ((error & 0xFFFFFF) == errNoEncoding)
            raiseHostError(languageErrorOf(attrs.ordering, error));
    } else if (std::ranges::any_of(glyphs, [](const char* glyph) { return glyph != nullptr; })) {
        // The names are laid over WinAnsiEncoding. If all are null, the encoding stays empty, and
        // copyOfNewFont passes a null one.
        encoding.reset(PDFEditWrite.newEncoding("WinAnsiEncoding"_atom, glyphs.data()));
    }

    CosObj dictionary = Cos.getNullObject();
    if (!isCID && embed && CanEmbedSysFont(font, EmbeddingUse::editing)) {
        const bool asSubset = allowSubset && CanSubsetSysFont(font);
        dictionary = copyOfNewFont(
            font, encoding.get(), embedded | (asSubset ? subset : CreateFlags{}), document);
    }
    // Reached when embedding wasn't tried and also when it failed. A CID font without flags gets
    // no encoding, even if the CMap was found, since the host gave no flags for using the two
    // together.
    if (IsNull(dictionary))
        dictionary = copyOfNewFont(font, createFlags == noFlags && isCID ? nullptr : encoding.get(),
            createFlags == noFlags ? notEmbedded : createFlags | notEmbedded, document);
    return dictionary;
}
