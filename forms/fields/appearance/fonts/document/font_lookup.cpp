/*
 * Resolves font requests for a document. resolveFont strips and maps the description, registers a
 * font for a known key, and hands the changed description to xqFontService for the actual lookup.
 * Text that needs another font goes through resolveFontForText and findLocaleFontForText, which
 * try ever more general candidates. Fonts added by key also get a record in fontResources_, from
 * which resolveFont later reads the encoding. Much of this depends on xfaMode_: in it, document
 * fonts and keys are left out of resolution, and registerDeviceFont ties device descriptions to
 * the standard aliases instead.
 */
#include "forms/fields/appearance/fonts/document/pelu_font_service.h"

#include "forms/engine/fonts/font_errors.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/document/font_scripts.h"
#include "forms/fields/appearance/fonts/document/host_objects.h"
#include "forms/fields/appearance/fonts/font_families.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/config/fonts/device_fonts.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pdf_edit_private.h"

#include <algorithm>

// What the document's service adds to resolution: the fonts that forms know by keys, and warnings.

namespace {

// The installed font that stands for a CJK key.
struct CJKKey {
    // Compared with the whole name of the atom, so "KaGo" matches and "KaGothic" doesn't.
    std::string_view key;
    std::int32_t script;
    FontEncodingId encodingId;
    const char* fontName;
};

// A key missing here counts as no CJK key: findKeyFont then looks for it in the document or the
// default resources instead of among the installed fonts.
constexpr CJKKey cjkKeys[] = {
    {"KaGo", ScriptCode::japanese, FontEncodingId::shiftJIS, "NotoSansCJKjp-Regular"},
    {"KaMi", ScriptCode::japanese, FontEncodingId::shiftJIS, "NotoSerifCJKjp-Regular"},
    {"MHei", ScriptCode::traditionalChinese, FontEncodingId::big5, "NotoSansCJKtc-Regular"},
    {"MSun", ScriptCode::traditionalChinese, FontEncodingId::big5, "NotoSerifCJKtc-Regular"},
    {"HyGo", ScriptCode::korean, FontEncodingId::ksc5601, "NotoSansCJKkr-Regular"},
    {"HySm", ScriptCode::korean, FontEncodingId::ksc5601, "NotoSerifCJKkr-Regular"},
    {"STSo", ScriptCode::simplifiedChinese, FontEncodingId::gbk, "NotoSerifCJKsc-Regular"},
};

const CJKKey* findCJKKey(Atom key)
{
    const auto found = std::ranges::find(cjkKeys, NameOfAtom(key).view(), &CJKKey::key);
    return found == std::end(cjkKeys) ? nullptr : found;
}

// Standard aliases come first, then the CJK table: "ZaDb" gives utf16, "Helv" latin1, "MSun" big5.
// For any other key the result is unknown, which makes addKeyFontItem give up.
FontEncodingId EncodingIdForFontKey(Atom key)
{
    if (IsStandardFontAlias(key))
        return key == "Symb"_atom ? FontEncodingId::fontSpecific
            : key == "ZaDb"_atom  ? FontEncodingId::utf16
                                  : FontEncodingId::latin1;
    const CJKKey* cjk = findCJKKey(key);
    return cjk ? cjk->encodingId : FontEncodingId::unknown;
}

xqString engineNameOf(TpxFont font)
{
    return xqString(
        std::string_view(WithFontEngine([&] { return Tpx().fontDict.GetFontName(font); })));
}

// "Arial,Bold" asks for Arial.
xqFontInfo withoutStyleWords(const xqFontInfo& request)
{
    // Only the typeface is cut. The style words aren't turned into flags, so the result is as bold
    // or italic as the request already was.
    xqFontInfo description = request;
    if (const auto comma = request.getTypeface().findChar(','))
        description.setTypeface(request.getTypeface().substring(0, *comma));
    return description;
}

// Family, bold and italic must all agree. A font without a FontFamily string in its descriptor
// never matches, which is why newFontDictionary writes that entry into the fonts it makes.
bool isDescribedAs(CosObj font, const xqFontInfo& request)
{
    const CosObj descriptor = GetFontDescriptor(font);
    const auto family = IsDict(descriptor)
        ? GetDictValueOfType(descriptor, "FontFamily"_atom, CosKind::string)
        : std::nullopt;
    const DescriptorStyle style = GetDescriptorStyle(descriptor);
    return family && request.getTypeface() == CAS::Text::fromCosObject(*family).utf8()
        && style.bold == request.isBold() && style.italic == request.isItalic();
}

// The standard fonts have few letters; these look like them. Null for any other.
const char* findTypefaceAlike(const xqFontInfo& font)
{
    // A prefix is enough, so "Times New Roman" and "Courier New" are matched as well as "Times"
    // and "Courier".
    for (const auto& [standard, full] :
        {std::pair{"Times", "Liberation Serif"}, {"Courier", "Liberation Mono"}})
        if (font.getTypeface().view().starts_with(standard))
            return full;
    return nullptr;
}

// Null when the typeface isn't installed or its font lacks something of the text, so callers can
// go on to their next candidate.
xqFontItem* installedFontWith(xqFontService& service, const char* typeface, const xqString& text,
    bool bold = false, bool italic = false)
{
    const xqFontInfo wanted(xqString::borrow(typeface), bold, italic);
    if (!service.isFontAvailable(wanted))
        return nullptr;
    // The qualified call goes straight to the base class. The override would map the name and look
    // for keys again, while here exactly this typeface is wanted.
    xqFontItem* item = service.xqFontService::resolveFont(
        wanted, FindFontEncodingById(FontEncodingId::utf16), {});
    return item->supportsText(text) ? item : nullptr;
}

// Null when no font has the text's first character.
xqFontItem* anyInstalledFontWith(xqFontService& service, const xqString& text)
{
    std::size_t start = 0;
    // The first character picks the font, but installedFontWith still tests the whole text. For
    // "aЖ" a font found by "a" is refused if it has no "Ж".
    const char32_t character = text.nextCodePoint(start);
    const TpxRef font = AdoptTpx(WithFontEngine(
        [&] { return Tpx().fontSet.FindCharacterFont(service.getFontEngine(), character); }));
    // The temporary description lives until the end of the whole expression, so the pointer to its
    // typeface stays valid during the call.
    return font ? installedFontWith(service, xqFontInfo(font.get()).getTypeface().c_str(), text)
                : nullptr;
}

}

xqFontItem* PeluFontService::resolveFont(
    const xqFontInfo& request, const xqFontEncoding* encoding, const xqString& locale)
{
    if (encoding && hasFlag(warnsOfMissingScripts))
        CheckScript(ScriptForEncoding(*encoding));
    xqFontInfo description = withoutStyleWords(request);
    description.setGenericFamily(GenericFamily::unknown);
    // Kept before prepareRequest, whose font map may change the typeface: the key is sought by the
    // name that was asked for, not by the mapped one.
    const xqString typeface = description.getTypeface();
    prepareRequest(description);

    if (xfaMode_) {
        if (typeface.compareNoCase("ZapfDingbats") == 0)
            description.setTypeface("ITC Zapf Dingbats"_xq);
    } else if (const Atom key
               = FontAliasForFamily(AtomOfName(typeface), request.isBold(), request.isItalic());
               key != Atom::none) {
        checkKeyScript(key);
        // Changes the description to the engine's font name when it adds an item, so it must
        // precede the base lookup at the end. It may also add the record whose encoding is read
        // below.
        registerKeyFont(description, key);
        // An encoding given by the caller wins over that of the key.
        if (!encoding)
            encoding = FindFontEncodingById(EncodingIdForFontKey(key));
    }

    // A font of the document is used in the encoding that it has there.
    if (encoding && encoding->scriptCode == ScriptCode::roman)
        if (const auto* resource = findResource(fontResources_, getResourceKey(description)))
            encoding = FindFontEncodingById(resource->encodingId);
    return xqFontService::resolveFont(description, encoding, locale);
}

// Tries the ordinary resolution, then in XFA mode any installed font for a single character. Only
// when both fail are missing scripts reported, so a text that could be shown causes no warning
// here.
xqFontItem* PeluFontService::resolveFontForText(const xqFontInfo& request, const xqString& text,
    bool keepRequestedNames, bool useFirstCharacter, const xqString& locale)
{
    xqFontItem* item = xqFontService::resolveFontForText(
        withoutStyleWords(request), text, keepRequestedNames, useFirstCharacter, locale);
    // The fonts that XFA names for a locale lack many alphabets. Else there would be a "?".
    if (!item && xfaMode_ && text.countCodePoints() == 1)
        item = anyInstalledFontWith(*this, text);
    // The loop has no step of its own: nextCodePoint moves the position past each character, also
    // past one that takes several units.
    if (!item && hasFlag(warnsOfMissingScripts))
        for (std::size_t position = 0; position < text.length();)
            CheckScript(ScriptForCharacter(text.nextCodePoint(position)));
    return item;
}

// Outside XFA mode the order is: a lookalike of a standard font, the font for the script of the
// host encoding, the same with Unicode, the base class's choice for the locale, DejaVu Sans, and
// last any font with the first character. The first one found ends the search, so moving a step
// changes which font users see.
xqFontItem* PeluFontService::findLocaleFontForText(
    const xqString& text, const xqFontInfo& request, const xqString& locale)
{
    if (const char* alike = xfaMode_ ? nullptr : findTypefaceAlike(request))
        if (xqFontItem* item = installedFontWith(*this, alike, text))
            return item;

    const std::int32_t script
        = xfaMode_ ? -1 : ASExtra.getEncodingScript(PDModel.getHostEncoding());
    const xqFontEncoding* own = FindFontEncodingByScript(script);
    const xqFontEncoding* entry = findScriptEntry(own);
    const bool isUnicode = GetFontEncodingId(entry) == FontEncodingId::utf16;
    // The entry may be the Unicode one although the host encoding has its own script. For a CJK
    // host encoding the script search is then skipped and the locale decides. With an entry of its
    // own, say big5, that is tried first and Unicode second.
    if (entry && !(isUnicode && IsCJKFontEncoding(own->id))) {
        xqFontItem* item = findScriptFontForText(script, text, entry);
        const xqFontEncoding* unicode
            = findScriptEntry(FindFontEncodingById(FontEncodingId::utf16));
        // If the first search was already made with the Unicode entry, a second one would only
        // repeat it.
        if (!item && !isUnicode && unicode)
            item = findScriptFontForText(script, text, unicode);
        if (item)
            return item;
    }
    xqFontItem* item = xqFontService::findLocaleFontForText(text, request, locale);
    if (item || xfaMode_)
        return item;
    // For the signs and alphabets that no locale names a font for.
    item = installedFontWith(*this, "DejaVu Sans", text);
    return item ? item : anyInstalledFontWith(*this, text);
}

xqFontInstance PeluFontService::findStandInFont(const xqFontInstance& font, char32_t character)
{
    const xqFontItem& own = *font.getFontInfo();
    const char* alike = findTypefaceAlike(own);
    xqFontItem* item = installedFontWith(*own.getService(), alike ? alike : "Liberation Sans",
        xqString().appendCodePoint(character), own.isBold(), own.isItalic());
    return item ? item->getScaledFontInstance(
               font.getSize(), true, font.getHorizontalScale(), font.getVerticalScale())
                : nullptr;
}

bool PeluFontService::hasFontFor(char32_t character)
{
    // The value put in here is provisional. For a new character the engine's answer replaces it at
    // once, and later calls read that answer without asking the engine, so it doesn't follow fonts
    // installed meanwhile.
    const auto [known, isNew] = isShown_.emplace(character, true);
    if (isNew)
        known->second = static_cast<bool>(AdoptTpx(WithFontEngine(
            [&] { return Tpx().fontSet.FindCharacterFont(getFontEngine(), character); })));
    return known->second;
}

// Null is an ordinary result here: findLocaleFontForText then leaves out the search by script.
const xqFontEncoding* PeluFontService::findScriptEntry(const xqFontEncoding* encoding)
{
    // An encoding whose script is missing doesn't fall back to Unicode.
    const xqFontEncoding* entry = xqFontService::findScriptEntry(encoding);
    return entry && IsScriptSupported(ScriptForEncoding(*entry)) ? entry : nullptr;
}

// Offers only composite fonts of the document. The name is tried first as a resource key; when
// nothing has it, the descriptors are compared with the request.
xqFontItem* PeluFontService::findHostFont(const xqFontInfo& request)
{
    if (xfaMode_)
        return nullptr;
    CosObj dictionary = findDocumentFont(AtomOfName(request.getTypeface()));
    if (IsNull(dictionary))
        dictionary = findDocumentType0Font(request);
    if (!IsCompositeFont(dictionary))
        return nullptr;
    const TpxRef font = EngineFontOfDictionary(dictionary);
    return font ? itemFromHostFont(xqFontInfo(font.get()), font, nullptr, false) : nullptr;
}

CosObj PeluFontService::findDocumentType0Font(const xqFontInfo& request) const
{
    struct Search {
        const xqFontInfo& request;
        CosObj found = Cos.getNullObject();
    } search{request};
    // Getting the default resources creates the form when it is missing, so even this const search
    // can change the document.
    const CosObj fonts = Cos.getDictEntry(GetZazoFormDefaultResources(cosDoc_), "Font"_atom);
    if (IsDict(fonts))
        Cos.enumerateEntries(fonts, hostCallback<[](CosObj, CosObj font, void* data) {
            auto& search = *static_cast<Search*>(data);
            tryHost([&] {
                if (isDescribedAs(font, search.request))
                    search.found = font;
            });
            // The enumeration goes on only while nothing has been found, so the first font that
            // matches wins.
            return IsNull(search.found);
        }>(),
            &search);
    return search.found;
}

void PeluFontService::checkKeyScript(Atom key) const
{
    if (const CJKKey* cjk = findCJKKey(key); cjk && hasFlag(warnsOfMissingScripts))
        CheckScript(cjk->script);
}

// Without the flag this only applies the font map. With it, a font that has no exact match is
// looked up just to check its scripts, and the font itself is dropped again.
void PeluFontService::prepareRequest(xqFontInfo& description)
{
    applyFontMap(description);
    if (exactLookup(description, nullptr) || !hasFlag(warnsOfMissingScripts))
        return;
    // Only engine errors are caught. Anything else that the script check raises reaches the caller
    // of resolveFont.
    try {
        if (const TpxRef font = findHostFontByName(description, false))
            checkFontScripts(font);
    } catch (const NEF_T_NMT::CNEFError&) { // resolution will come upon it again
    }
}

// Gives the engine font together with the dictionary to write it with. For a standard key the
// dictionary comes first, from the document or else the scratch resources, and the engine font is
// opened from it. For a CJK key the installed font comes first and the dictionary is made from it.
PeluFontService::KeyFont PeluFontService::findKeyFont(Atom key)
{
    const CJKKey* cjk = findCJKKey(key);
    if (!cjk) {
        CosObj dictionary = findDocumentFont(key);
        if (IsNull(dictionary))
            dictionary = GetOrAddDRFont(getScratchResources(), key);
        return {EngineFontOfDictionary(dictionary), dictionary};
    }
    KeyFont found{AdoptTpx(WithFontEngine([&] {
                      return Tpx().fontSet.FindFont(
                          getFontEngine(), cjk->fontName, TpxTechnology::cid);
                  })),
        Cos.getNullObject()};
    if (found.font)
        tryHost([&] {
            const HeldContent<SysFont> installed{PDFEditPrivate.sysFontFromEngineFont(found.font)};
            // Made without a target document, so the dictionary is copied into the scratch
            // document before the content font is let go at the end of this block.
            if (const auto made
                = NewContentFontFromSysFont(installed.get(), false, true, nullptr, true))
                found.dictionary = Cos.copyObject(
                    PDFEditRead.getFontCosObj(made.get()), getScratchCosDoc(), true);
        });
    // The font may come back with a null dictionary. addKeyFontItem refuses that, but
    // registerKeyFont still adds the item.
    return found;
}

// An item that is already open for the description is returned and the description stays as it
// was. Otherwise the description takes the engine's font name before the item is added.
xqFontItem* PeluFontService::registerKeyFont(xqFontInfo& description, Atom key)
{
    if (xqFontItem* open = getFontTable().findFontForRequest(description))
        return open;
    const auto [font, dictionary] = findKeyFont(key);
    if (!font)
        return nullptr;
    description.setFontName(engineNameOf(font));
    xqFontItem* item
        = addHostFont(description, font, EncodingIdForFontKey(key), EmbedMode::referenced, true);
    // fontResources_ can hold several records under one key, so without this test the same font
    // could be recorded twice.
    if (item && !findResourceFor(fontResources_, *item))
        addResource(*item, key, dictionary);
    return item;
}

// With byKey the key itself names the font, and the item only refers to it. Otherwise the
// description names the font and the key is just its resource name, and the item is added with
// EmbedMode::whole. The description is a copy because it is changed below.
xqFontItem* PeluFontService::addKeyFontItem(xqFontInfo description, Atom key, bool byKey)
{
    if (byKey)
        checkKeyScript(key);
    const auto [font, dictionary] = byKey ? findKeyFont(key) : makeFontResource(description, key);
    if (!font)
        return nullptr;
    if (byKey)
        description.setFontName(engineNameOf(font));
    const FontEncodingId encodingId = byKey
        ? EncodingIdForFontKey(key)
        : GetFontEncodingId(findScriptEntry(encodingForHostFont(font)));
    // Nothing has been registered up to here, so a refusal leaves the service's tables of items
    // and keys as they were.
    if (IsNull(dictionary) || encodingId == FontEncodingId::unknown)
        return nullptr;

    // Must come before the item is added and before keyFonts_ stores the description, so that both
    // have the same typeface and the key leads back to this very item.
    makeUniqueTypeface(description);
    xqFontItem* item = addHostFont(
        description, font, encodingId, byKey ? EmbedMode::referenced : EmbedMode::whole, true);
    if (item) {
        keyFonts_[key] = description;
        addResource(*item, key, dictionary);
    }
    return item;
}

// Handles only device fonts that correspond to a standard alias and returns null for the others.
// The item gets the metrics and widths of the device description instead of those of the font that
// is opened.
xqFontItem* PeluFontService::registerDeviceFont(const XFADeviceFont& device)
{
    xqFontInfo description = device.description;
    // The alias is known by the name "ZapfDingbats", but the description keeps the ITC name,
    // because resolveFont asks for that one in XFA mode.
    const Atom typeface = description.getTypeface().compareNoCase("ITC Zapf Dingbats") == 0
        ? "ZapfDingbats"_atom
        : AtomOfName(description.getTypeface());
    const bool isDingbats = typeface == "ZapfDingbats"_atom;
    const Atom key = FontAliasForFamily(typeface, description.isBold(), description.isItalic());
    if (key == Atom::none)
        return nullptr;

    CosObj dictionary = findDocumentFont(key);
    if (IsNull(dictionary)) {
        dictionary = GetOrAddDRFont(getScratchResources(), key);
        // Only a dictionary from the scratch resources is given this encoding. One found in the
        // document is used as it stands.
        if (IsDict(dictionary) && device.textEncoding == XFACharEncoding::ISO_8859_1)
            Cos.putDictEntry(dictionary, "Encoding"_atom,
                Cos.newName(Cos.getObjectDoc(dictionary), false, "WinAnsiEncoding"_atom));
    }
    const TpxRef font = EngineFontOfDictionary(dictionary);
    if (!font)
        return nullptr;
    if (isDingbats)
        description.setFontName(engineNameOf(font));
    else
        applyRegisteredFont(description);
    xqFontItem* item
        = addHostFont(description, font, EncodingIdForFontKey(key), EmbedMode::referenced, true);
    if (!item)
        return nullptr;

    // Device lengths are thousandths of an em given as points: an ascent of 750 pt becomes 0.75.
    const auto ems
        = [](const xqMeasurement& length) { return length.toUnits(MeasureUnit::point) / 1000; };
    // The last value is what the line height has beyond one em, so 1150 pt becomes 1.15 and is
    // passed as 0.15. Dingbats keep the metrics of their own font.
    if (!isDingbats)
        item->setMetrics(ems(device.ascent), ems(device.descent), ems(device.lineHeight) - 1);
    if (const auto widths = ReadDeviceFontWidths(device))
        item->presetWidths(*widths);
    if (!findResourceFor(fontResources_, *item))
        addResource(*item, key, dictionary);
    return item;
}
