/*
 * Takes a request to the host's font engine and brings back an item that is open in the service's
 * table. The font is searched by name, checked against an encoding, given an embedding mode, and
 * then opened by addHostFont, which also records names and maps for later requests. Null or an
 * empty reference means that a step found nothing usable, and callers go on to other choices. The
 * service's flags steer each stage, so the same font may be accepted or refused under different
 * settings.
 */
#include "forms/engine/fonts/font_service.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/fonts/font_errors.h"

#include <algorithm>

// How fonts of the host's font engine become items.

namespace {

struct Technology {
    TpxTechnology code;
    std::string_view name;
};

// In the order in which they are tried.
constexpr Technology technologies[] = {{TpxTechnology::trueType, "TrueType"},
    {TpxTechnology::cid, "CID"}, {TpxTechnology::type1, "Type1"}, {TpxTechnology::atc, "ATC"}};

// Both properties must agree: a bold font does not satisfy a plain request, nor a bold italic one
// a bold request.
bool hasStyleOf(TpxFont font, const xqFontInfo& request)
{
    const std::uint32_t style = GetEngineFontStyle(font);
    return bool(style & tpxBold) == request.isBold()
        && bool(style & tpxItalic) == request.isItalic();
}

}

TpxRef<TpxFont> xqFontService::findHostFontInAnyTechnology(
    const xqString& fontName, const xqFontInfo* style) const
{
    if (!fontEngine_)
        return {};
    return WithFontEngine([&] {
        for (const Technology& technology : technologies) {
            TpxRef font
                = AdoptTpx(Tpx().fontSet.FindFont(fontEngine_, fontName.c_str(), technology.code));
            // A font of the right name but the wrong style does not end the search, since a later
            // technology may have a better one. Without a style the first hit is taken.
            if (font && (!style || hasStyleOf(font, *style)))
                return font;
        }
        return TpxRef<TpxFont>();
    });
}

TpxRef<TpxFont> xqFontService::findHostFontByName(const xqFontInfo& request, bool relaxed)
{
    const xqString& typeface = request.getTypeface();
    // A typeface that a relaxed search has missed is not searched again, not even strictly.
    if (!fontEngine_ || missingHostNames_.contains(typeface))
        return {};
    xqString fontName = request.getFontName();
    // A request without a PostScript name borrows the one registered for its typeface and style,
    // if there is one.
    if (const xqFontInfo* known = fontName.isEmpty() ? findRegisteredFont(request) : nullptr)
        fontName = known->getFontName();
    // The style is compared just for bold or italic requests. A plain one may name a font such as
    // DejaVuSans-Bold by its PostScript name, and must get it although the font is bold.
    const bool isStyled = request.isBold() || request.isItalic();
    if (TpxRef font = findHostFontInAnyTechnology(
            fontName.isEmpty() ? typeface : fontName, isStyled ? &request : nullptr))
        return font;

    constexpr std::int32_t anyWeight = 0;
    struct Attempt {
        std::int32_t weight;
        bool isItalic;
    };
    // A strict search stops after the first attempt. A relaxed bold italic request tries weight
    // 700 in italic, then any weight in italic, then any weight in upright. The slant is thus
    // given up last, after the weight.
    const Attempt attempts[] = {{request.isBold() ? 700 : 400, request.isItalic()},
        {anyWeight, request.isItalic()}, {anyWeight, !request.isItalic()}};
    for (const Attempt& attempt : std::span(attempts).first(relaxed ? 3 : 1)) {
        TpxRef font = WithFontEngine([&] {
            // The family member serves just to learn a PostScript name; the font is then fetched
            // by that name, in the usual order of technologies.
            const TpxRef member = AdoptTpx(Tpx().fontSet.FindFamilyFont(
                fontEngine_, typeface.c_str(), attempt.weight, attempt.isItalic));
            return member ? findHostFontInAnyTechnology(Tpx().fontDict.GetFontName(member))
                          : member;
        });
        if (font)
            return font;
    }
    // Without a typeface the font was asked for by its PostScript name, and others may be there.
    if (relaxed && !typeface.isEmpty())
        missingHostNames_.insert(typeface);
    return {};
}

std::uint32_t xqFontService::getSupportOptions() const
{
    return (hasFlag(writesPDF) ? onlyNativeCJK | unicodeNeedsPrinting : 0U)
        | (hasFlag(editable) ? unicodeNeedsEditing : FontSupportOptions{});
}

// Tries the requested encoding first. If the font cannot be driven in it, otherEncodings decides
// between giving up and letting itemFromHostFont pick an encoding that suits the font.
xqFontItem* xqFontService::hostFontLookup(
    const xqFontInfo& request, bool relaxed, bool otherEncodings, const xqFontEncoding* encoding)
{
    if (!allowsHostLookups())
        return nullptr;
    const TpxRef font = findHostFontByName(request, relaxed);
    if (!font)
        return nullptr;
    if (FontSupportsEncoding(font, encoding, getSupportOptions()))
        if (const xqFontEncoding* supported = findScriptEntry(encoding))
            return itemFromHostFont(request, font, supported, false);
    return otherEncodings ? itemFromHostFont(request, font, nullptr, false) : nullptr;
}

xqFontItem* xqFontService::itemFromHostFont(const xqFontInfo& request, TpxFont font,
    const xqFontEncoding* encoding, bool keepRequestedNames)
{
    if (!allowsHostLookups())
        return nullptr;
    const xqFontEncoding* supported
        = findScriptEntry(encoding ? encoding : encodingForHostFont(font));
    if (!FontSupportsEncoding(font, supported, getSupportOptions()))
        return nullptr;
    // No mode means that the font can be neither embedded, rasterized nor referenced under the
    // present settings, so no item is made.
    const std::optional<EmbedMode> mode = decideEmbedding(font, request);
    return mode ? addHostFont(request, font, supported->id, *mode, keepRequestedNames) : nullptr;
}

// Opens the font without asking for host permission or encoding support; callers that need those
// checks go through itemFromHostFont.
xqFontItem* xqFontService::addHostFont(const xqFontInfo& request, TpxFont font,
    FontEncodingId encodingId, EmbedMode mode, bool keepRequestedNames, bool checkGlyphWidths)
{
    using enum FontEncodingId;
    const auto isOpenIn = [&](FontEncodingId id) {
        return fontTable_.findFont(
            request.getTypefaceKey(), request.isBold(), request.isItalic(), id);
    };
    // Both would be written with one font resource, which has one encoding.
    const bool isSecondRoman = (encodingId == latin1 || encodingId == macRoman)
        && (isOpenIn(latin1) || isOpenIn(macRoman));
    if (!font || (hasFlag(editable) && isSecondRoman))
        return nullptr;

    std::unique_ptr<xqFontItem> made;
    // Running into a limit counts as not getting the font; other exceptions pass on to the caller.
    try {
        made = std::make_unique<xqFontItem>(
            request, this, font, encodingId, mode, checkGlyphWidths, keepRequestedNames);
    } catch (const xqExFull&) {
        return nullptr;
    }
    // The table may return an older item that has this place, so everything below works with its
    // answer and not with the one just made.
    xqFontItem& item = fontTable_.addFont(std::move(made));
    if (!keepRequestedNames)
        registerFont(item);
    // When the font goes by another typeface than the request, a map leads the next such request
    // to this item.
    if (!request.getTypeface().isEmpty() && request.getTypefaceKey() != item.getTypefaceKey())
        addFontMap(request.getStyleKey(), item.getStyleKey(), true, true);
    if (mode == EmbedMode::rasterized)
        addRasterFallbackMaps(request);
    return &item;
}

xqFontItem* xqFontService::itemForHostFont(TpxFont font, const xqFontEncoding* encoding)
{
    if (!font)
        return nullptr;
    // The names are read from the font itself, so a font that is already open is found again and
    // not opened twice.
    const xqFontInfo description(font);
    xqFontItem* open = exactLookup(description, encoding);
    return open ? open : itemFromHostFont(description, font, encoding, false);
}

// Matches the platform's character set by the encoding's name or by its converter's. Failing that,
// the first supported encoding serves, and null is left for an empty list.
const xqFontEncoding* xqFontService::findPlatformEncoding() const
{
    const std::string own = GetLatin1Converter().getCharsetName();
    for (const xqFontEncoding* encoding : supportedEncodings_)
        if (encoding->name == own
            || (encoding->converter && encoding->converter->getCharsetName() == own))
            return encoding;
    return supportedEncodings_.empty() ? nullptr : supportedEncodings_.front();
}

const xqFontEncoding* xqFontService::encodingForHostFont(TpxFont font)
{
    if (!font)
        return findPlatformEncoding();
    return WithFontEngine([&]() -> const xqFontEncoding* {
        // Pi fonts are settled before the code pages are read, so neither the pages nor
        // symbolicAsUnicode can change their answer.
        if (IsPiFont(font))
            return FindFontEncodingById(FontEncodingId::utf16);
        const std::vector<TpxCodePage> pages = GetFontCodePages(font);
        // A font that reports no code pages at all is treated like one that reports a symbolic
        // page.
        bool isSymbolic = pages.empty();
        const xqFontEncoding* answer = nullptr;
        // Each supported page overwrites the answer, so the last one wins. A page with the
        // symbolic bit gives no answer, even if it is marked as whole too.
        for (const TpxCodePage& page : pages) {
            if (page.support & TpxCodePage::symbolic) {
                isSymbolic = true;
            } else if (page.support & (TpxCodePage::whole | TpxCodePage::partial)) {
                // A Japanese page does not settle the encoding by itself, so there the font is
                // asked instead of the code page.
                const xqFontEncoding* supported
                    = findScriptEntry(page.script == ScriptCode::japanese
                            ? GetJapaneseFontEncoding(font)
                            : FindFontEncodingByCodePage(page.codePage));
                // utf16 is accepted just when the font permits it for the kind of output being
                // written.
                if (supported
                    && (supported->id != FontEncodingId::utf16
                        || hostFontPermits(font, hasFlag(writesPDF), hasFlag(editable))))
                    answer = supported;
            }
        }
        // A font with very many glyphs has more than its symbols.
        if (isSymbolic && (!answer || Tpx().fontDict.GetNumGlyphs(font) <= 4096))
            return FindFontEncodingById(
                hasFlag(symbolicAsUnicode) ? FontEncodingId::utf16 : FontEncodingId::fontSpecific);
        // This is null when the font has ordinary code pages but none with a supported encoding.
        return answer;
    });
}

// The result is empty when the font cannot be used. The order of the tests matters: a technology
// that may not be embedded is settled before the name lists are looked at, so a name to be always
// embedded does not help there.
std::optional<EmbedMode> xqFontService::decideEmbedding(TpxFont font, const xqFontInfo& request)
{
    const TpxTechnology technology
        = WithFontEngine([&] { return Tpx().fontDict.GetFontTechnology(font); });
    if (!std::ranges::count(technologies, technology, &Technology::code))
        return std::nullopt;
    if (!std::ranges::count(embedTechnologies_, technology)) {
        if (hasFlag(rasterizing))
            return EmbedMode::rasterized;
        return hasFlag(fontLinking) ? std::optional(EmbedMode::referenced) : std::nullopt;
    }
    const auto isIn = [&](const std::unordered_set<xqString>& names) {
        // Either the typeface or the PostScript name is enough to be on a list.
        return names.contains(request.getTypeface()) || names.contains(request.getFontName());
    };
    // One list counts at a time: the exceptions to embedding when that is the default, and the
    // exceptions to referencing when it is not.
    if (hasFlag(embedByDefault) ? isIn(neverEmbedNames_) : !isIn(alwaysEmbedNames_))
        return EmbedMode::referenced;
    // Any threshold other than zero gives a subset here, whatever its size; utf16 fonts are subset
    // even at zero.
    return subsetThreshold_ != 0
            || GetFontEncodingId(encodingForHostFont(font)) == FontEncodingId::utf16
        ? EmbedMode::subset
        : EmbedMode::whole;
}

void xqFontService::allowEmbedTechnology(const xqString& name)
{
    // An unknown name adds nothing and raises no error. A repeated one is stored twice, which does
    // not matter as the list is just checked for presence.
    for (const Technology& technology : technologies)
        if (name == technology.name)
            embedTechnologies_.push_back(technology.code);
}
