/*
 * Turns the fonts in the document's default resources into font items of the service. Collecting
 * fills pendingDocumentFonts_ with pairs of key and font, and registering takes them off its back
 * one by one, in a single loop or one step per idle call. Each font is copied to the scratch
 * document, described, given a typeface that isn't taken, and added with an encoding it supports.
 * The key is then tied to that description and a resource is cached for the item. When nothing is
 * pending, finishDocumentFonts marks the work done and stops the idle calls.
 */
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/locale/char_converter.h"
#include "forms/fields/above/xfa_template.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/document/host_objects.h"
#include "forms/fields/appearance/fonts/form_fonts.h"
#include "forms/fields/appearance/fonts/measured_font.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/files/file_mode.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/names/compatibility_flags.h"
#include "pellumo/api/framework_error.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

// How the fonts of the form's default resources become items.

namespace {

constexpr std::uint32_t doNotWait = 4;
constexpr std::int32_t errNotArrivedYet = 0x0A0013; // in the low 24 bits

// Every key gets a copy of its font, and a small file can have one font under any number of keys.
// Text in the fonts beyond these limits falls back.
constexpr std::size_t maxDocumentFonts = 1000;
// 268435456 bytes, for the copies of one service together.
constexpr std::int64_t maxCopiedProgramBytes = 256 << 20;

// Adds up the lengths of the streams under the three keys. A font without a descriptor or an
// embedded program counts as 0.
std::int64_t storedProgramSize(CosObj font)
{
    const CosObj descriptor = GetFontDescriptor(font);
    std::int64_t size = 0;
    if (IsDict(descriptor))
        for (const Atom key : {"FontFile"_atom, "FontFile2"_atom, "FontFile3"_atom})
            if (const auto program = GetDictValueOfType(descriptor, key, CosKind::stream))
                size += Cos.getStreamLength(*program);
    return size;
}

bool TemplateUsesCompositeFonts(PDDoc document)
{
    return HasTemplateFlag(document, XFACompatibilityFlag::patchW2693910);
}

HostFile fileOf(CosDoc cosDoc)
{
    const PDDoc document = PDModel.docFromCosDoc(cosDoc);
    return document ? PDModel.getDocFile(document) : nullptr;
}

// "ArialISO-8859-2"
bool HasISO8859Suffix(Atom key)
{
    // The last ten characters must begin with ISO-8859, which leaves two for the part number. In
    // the example, 15 characters less 10 leave "ISO-8859-2" from position 5. The suffix alone has
    // length 10 and doesn't count, as a font name must come before it.
    const xqString name = NameOfAtom(key);
    return name.length() > 10 && name.view().substr(name.length() - 10).starts_with("ISO-8859");
}

xqString StripSubsetPrefix(const xqString& name)
{
    return name.substring(GetSubsetTagPrefix(AtomOfName(name)).size());
}

// A dictionary of differences is judged by its base encoding. A missing or unknown name counts as
// macRoman, so a result is always given.
FontEncodingId encodingOf(CosObj font)
{
    CosObj encoding = Cos.getDictEntry(font, "Encoding"_atom);
    if (IsDict(encoding))
        encoding = Cos.getDictEntry(encoding, "BaseEncoding"_atom);
    const Atom name
        = Cos.getObjectType(encoding) == CosKind::name ? Cos.getNameAtom(encoding) : Atom::none;
    return name == "WinAnsiEncoding"_atom ? FontEncodingId::latin1
        : name == "Identity-H"_atom       ? FontEncodingId::utf16
                                          : FontEncodingId::macRoman;
}

// Gives the item the widths written in the font dictionary, in place of those of the font program.
// Items whose encoding isn't one of the three tested below are left alone, as the host's table has
// 256 entries, one for each single-byte code.
void presetWidthsOfDictionary(xqFontItem& item, CosObj font)
{
    using enum FontEncodingId;
    // The character set has these, but MacRomanEncoding has not.
    constexpr std::uint8_t notInMacRomanEncoding[] = {0xAD, 0xB0, 0xB2, 0xB3, 0xB6, 0xB7, 0xB8,
        0xB9, 0xBA, 0xBD, 0xC3, 0xC5, 0xC6, 0xD7, 0xDB, 0xF0};
    const FontEncodingId id = item.getEncodingId();
    std::int16_t widths[256];
    if ((id != latin1 && id != fontSpecific && id != macRoman)
        || tryHost([&] { PDModel.getFontWidths(PDModel.fontFromCosObj(font), widths); }))
        return;
    // With differences, or on another base, the dictionary's codes are not the item's.
    const MeasuredFont& written = MeasuredFont::get(PDModel.fontFromCosObj(font));
    // Null means that the item's codes can index the dictionary's widths directly.
    const xqCharConverter* converter
        = id != fontSpecific && written.encoding().codeMap ? item.getConverter() : nullptr;
    std::vector<xqCodeWidth> table;
    for (std::uint64_t code = 0; code < 256; ++code) {
        if (id == macRoman && std::ranges::count(notInMacRomanEncoding, code))
            continue;
        std::uint8_t own = static_cast<std::uint8_t>(code);
        // Goes from the item's code to the character, and from there to the dictionary's code. If
        // é is 0xE9 in the item but 0x8E in the dictionary, the entry for 0xE9 gets widths[0x8E].
        // Codes below the space stand for themselves.
        if (converter && code >= ' ') {
            const auto character = static_cast<char16_t>(
                converter->toUCS4(std::string(1, static_cast<char>(own)))[0]);
            // Gets no entry, since the dictionary has no width to offer for this character.
            if (!written.hasCodeFor(character))
                continue;
            own = static_cast<std::uint8_t>(EncodeCharForFont(written.encoding(), character)[0]);
        }
        table.push_back({code, static_cast<double>(widths[own])});
    }
    item.presetWidths(table);
}

}

void PeluFontService::registerDocumentFontsNow()
{
    // Idle calls may have collected the list and registered some of it already. Then just the rest
    // is left to do here.
    if (pendingDocumentFonts_.empty())
        collectDocumentFonts(false);
    while (!pendingDocumentFonts_.empty())
        registerLastDocumentFont(false);
    finishDocumentFonts();
}

// One call does one step, either collecting or registering a single font, so that the host soon
// gets control back. If the file hasn't arrived far enough, it returns with nothing finished and
// the next idle call tries again.
void PeluFontService::registerDocumentFontsOnIdle(void* data)
{
    auto& service = *static_cast<PeluFontService*>(data);
    if (!service.pendingDocumentFonts_.empty())
        service.registerLastDocumentFont(true);
    else if (!service.collectDocumentFonts(true))
        return;
    if (service.pendingDocumentFonts_.empty())
        service.finishDocumentFonts();
}

void PeluFontService::finishDocumentFonts()
{
    documentFontsDone_ = true;
    // The function and the pointer must be the same pair that initialize registered.
    PeluView.unregisterIdleProc(hostCallback<registerDocumentFontsOnIdle>(), this);
}

// False when the file hasn't arrived that far.
bool PeluFontService::collectDocumentFonts(bool withoutWaiting)
{
    const FileModeGuard mode(withoutWaiting ? fileOf(cosDoc_) : nullptr, doNotWait);
    const DocFlagsGuard unchanged(PDModel.docFromCosDoc(cosDoc_));
    const std::int32_t error = tryHost([&] {
        const CosObj fonts = Cos.getDictEntry(GetZazoFormDefaultResources(cosDoc_), "Font"_atom);
        if (!IsDict(fonts))
            return;
        Cos.enumerateEntries(fonts, hostCallback<[](CosObj key, CosObj font, void* data) {
            auto& pending = *static_cast<std::vector<std::pair<Atom, CosObj>>*>(data);
            pending.emplace_back(Cos.getNameAtom(key), font);
            // False ends the enumeration once the entry just added is the 1000th.
            return pending.size() < maxDocumentFonts;
        }>(),
            &pendingDocumentFonts_);
    });
    // The top byte is masked off before comparing: 0x400A0013 becomes 0x0A0013 and matches. Any
    // other error counts as collected, since trying again wouldn't help, and what was found until
    // then is still registered.
    return (error & 0xFFFFFF) != errNotArrivedYet;
}

// Whatever is wrong with a font costs that font alone.
void PeluFontService::registerLastDocumentFont(bool withoutWaiting)
{
    const auto [key, font] = pendingDocumentFonts_.back();
    // Taken off before the attempt, so that a font that fails isn't tried again and the loop over
    // the pending fonts comes to an end.
    pendingDocumentFonts_.pop_back();
    const FileModeGuard mode(withoutWaiting ? fileOf(cosDoc_) : nullptr, doNotWait);
    try {
        tryHost([&] { registerDocumentFont(key, font); });
    } catch (const xqExFull&) {
    } catch (const NEF_T_NMT::CNEFError&) {
    }
}

void PeluFontService::registerDocumentFont(Atom key, CosObj font)
{
    const bool admitsComposite = TemplateUsesCompositeFonts(PDModel.docFromCosDoc(cosDoc_));
    // The key is tested as it stands in the document, before copyToScratch can shorten it.
    if (IsStandardFontAlias(key) || HasISO8859Suffix(key) || !PDModel.fontFromCosObj(font))
        return;
    // A composite font needs both the template's flag and a host that finds it usable.
    if (IsCompositeFont(font)
        && !(admitsComposite && PDModel.isFontUsable(PDModel.fontFromCosObj(font))))
        return;
    // Changes key and font, so from here on they may differ from the document's entry. A refused
    // font comes back as the null object, which gives no engine font and ends at the next test.
    const CosObj copy = copyToScratch(key, font);
    const TpxRef engineFont = EngineFontOfDictionary(copy);
    if (!engineFont)
        return;

    xqFontInfo description = describeDocumentFont(key, copy, engineFont);
    // Looks at the description as it is at the time of each call, so it can be asked again after
    // the description has changed.
    const auto isTaken = [&] { return getFontTable().findFontForRequest(description); };
    // In XFA mode a clash is settled by naming the item after its key, otherwise by a number after
    // the typeface. If the new name is taken too, the font is dropped.
    const bool goesByKey = xfaMode_ && isTaken();
    if (goesByKey)
        description = xqFontInfo(
            NameOfAtom(key), NameOfAtom(key), description.isBold(), description.isItalic());
    else if (isTaken())
        makeUniqueTypeface(description);
    const FontEncodingId encodingId = encodingOf(copy);
    xqFontItem* item = isTaken() ? nullptr : registerFontItem(description, engineFont, encodingId);
    if (!item)
        return;

    keyFonts_[key] = description;
    // Fonts written with Identity-H get a resource of their own kind, in a separate cache. In both
    // caches a resource that is already there for the item is kept.
    if (encodingId == FontEncodingId::utf16 && admitsComposite && !goesByKey) {
        if (!findResourceFor(identityFontResources_, *item, true))
            identityFontResources_.emplace(getResourceKey(*item, true),
                ResourceCacheItem{key, HeldObject(font), HeldObject(copy), FontEncodingId::identity,
                    embeddedProgramOf(*item),
                    HeldContent<ContentFont>(PDFEditWrite.newFontFromCosObj(font))});
    } else if (!findResourceFor(fontResources_, *item)) {
        addResource(*item, key, font, copy);
    }
    if (useFontWidths_)
        presetWidthsOfDictionary(*item, copy);
}

// The null object for a font that isn't to be registered. The key loses its subset tag, and the
// document's font becomes the null object when new text may not be set in its program.
CosObj PeluFontService::copyToScratch(Atom& key, CosObj& font)
{
    const std::string tag = GetSubsetTagPrefix(key);
    if (const Atom bare = tag.empty() ? Atom::none : StripAtomPrefix(key, tag);
        bare != Atom::none) {
        // Remembers which bare key stands for the tagged one, even if the font is refused below.
        fontKeyAliases_[key] = bare;
        key = bare;
        if (!IsDict(LookupDRFont(getScratchResources(), key)))
            return Cos.getNullObject();
    }
    const std::int64_t size = storedProgramSize(font);
    // A font that would exceed the limit is left out without raising the total, so a smaller one
    // after it can still fit.
    if (copiedProgramBytes_ + size > maxCopiedProgramBytes)
        return Cos.getNullObject();
    copiedProgramBytes_ += size;
    const CosObj copy = Cos.copyObject(font, getScratchCosDoc(), true);
    // Asked of the document's font while the variable still holds it. The copy stays without its
    // program, so its name and widths can still be used.
    if (hasForbiddenProgram(font)) {
        RemoveEmbeddedFontProgram(copy);
        font = Cos.getNullObject();
    }
    if (!tag.empty())
        StripFontNamePrefix(tag, copy);
    addScratchFontResource(copy, key);
    return copy;
}

// In XFA mode a font already registered under the key's name decides typeface and style. Otherwise
// the dictionary is asked first and the engine fills the gaps.
xqFontInfo PeluFontService::describeDocumentFont(Atom key, CosObj copy, TpxFont font)
{
    const xqString fontName
        = StripSubsetPrefix(xqString(std::string_view(Tpx().fontDict.GetFontName(font))));
    const xqFontInfo* known = xfaMode_ ? findRegisteredFontByName(NameOfAtom(key)) : nullptr;
    if (known && !known->getTypeface().isEmpty())
        return {known->getTypeface(), fontName, known->isBold(), known->isItalic()};

    const Atom family = GetFontFamilyAtom(copy);
    const std::uint32_t style = Tpx().fontDict.GetStyle(font);
    const DescriptorStyle described
        = GetDescriptorStyle(Cos.getDictEntry(copy, "FontDescriptor"_atom));
    // A value in the descriptor wins even when it is false: FontWeight 400 makes the font not
    // bold, though the engine's style says bold.
    return {family != Atom::none ? NameOfAtom(family) : GetEngineFamilyName(font), fontName,
        described.bold.value_or(style & tpxBold), described.italic.value_or(style & tpxItalic)};
}

// Tries Arial1 to Arial20 for Arial. The description changes only when a free name is found, so
// the numbers don't pile up, and if none is free the caller still sees the typeface as taken.
void PeluFontService::makeUniqueTypeface(xqFontInfo& description)
{
    for (int number = 1; number <= 20; ++number) {
        const xqString candidate = ConcatStrings(description.getTypeface(), std::to_string(number));
        if (!getFontTable().findFontByTypeface(
                candidate, description.isBold(), description.isItalic(), FontEncodingId::unknown))
            return description.setTypeface(candidate);
    }
}

// Tries the wanted encoding, then the one found for the font itself. The item can therefore have
// another encoding than id, which is why presetWidthsOfDictionary asks the item. Null means that
// neither worked.
xqFontItem* PeluFontService::registerFontItem(
    const xqFontInfo& description, TpxFont font, FontEncodingId id)
{
    if (FontSupportsEncoding(font, FindFontEncodingById(id),
            onlyNativeCJK | unicodeNeedsPrinting | unicodeNeedsEditing))
        if (xqFontItem* item = addHostFont(description, font, id, EmbedMode::whole, true))
            return item;
    const xqFontEncoding* own = encodingForHostFont(font);
    return own && own->id != id ? addHostFont(description, font, own->id, EmbedMode::whole, true)
                                : nullptr;
}

// An exception while asking counts as a refusal.
bool PeluFontService::canEmbedDocumentFont(CosObj font) const
{
    try {
        return hostFontPermits(EngineFontOfDictionary(font), true, !needsRendering_);
    } catch (const xqExFull&) {
        return false;
    }
}

// False for a font without an embedded program, as there is nothing to take out of its copy.
bool PeluFontService::hasForbiddenProgram(CosObj font) const
{
    return IsDict(font) && IsFontProgramEmbedded(font) && !canEmbedDocumentFont(font);
}
