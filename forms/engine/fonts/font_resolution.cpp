/*
 * Turns a request into an item by trying ever looser matches. The request is first rewritten by
 * the font maps, then looked for among the open fonts and on the host, and only then replaced by a
 * substitute. resolveFont goes by encoding and raises an error when nothing is left, while
 * resolveFontForText goes by whether an item covers the text, and may answer null. Results of the
 * first path are written back into the maps, so a later request can skip the search. Work on
 * copies of a request, because the maps and the host lookup for text change what they are given.
 */
#include "forms/engine/fonts/font_service.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/fonts/font_error_ids.h"
#include "forms/engine/fonts/font_errors.h"

// From a request to an item. The order of the fallbacks decides what a form's text looks like.

namespace {

bool covers(xqFontItem* item, const xqString& text)
{
    return item && item->supportsText(text);
}

char32_t firstCharacter(const xqString& text)
{
    std::size_t position = 0;
    return text.nextCodePoint(position);
}

}

xqFontInstance xqFontService::createFontInstance(const xqFontInfo& request,
    const xqMeasurement& size, FontEncodingId encodingId, const xqString& locale)
{
    return createScaledFontInstance(request, size, encodingId, locale, 1, 1);
}

xqFontInstance xqFontService::createScaledFontInstance(const xqFontInfo& request,
    const xqMeasurement& size, FontEncodingId encodingId, const xqString& locale,
    double horizontalScale, double verticalScale)
{
    // The result is used without a test for null, because resolveFont throws instead of answering
    // null; an override has to keep to that.
    return resolveFont(request, FindFontEncodingById(encodingId), locale)
        ->getScaledFontInstance(size, true, horizontalScale, verticalScale);
}

xqFontItem* xqFontService::exactLookup(const xqFontInfo& request, const xqFontEncoding* encoding)
{
    // A request without a typeface is known by its font name alone, so the registered font of that
    // name stands in for it. If none is registered, the request is looked up as it is.
    const xqFontInfo* named = request.getTypeface().isEmpty()
        ? findRegisteredFontByName(request.getFontName())
        : nullptr;
    const xqFontInfo& probe = named ? *named : request;
    if (xqFontItem* item = fontTable_.findFontForRequest(probe, encoding))
        return item;
    // The second try takes the supported encoding that serves this one, such as UTF-16, so an open
    // Unicode item can answer for an encoding that has no item of its own.
    return fontTable_.findFontForRequest(probe, findScriptEntry(encoding));
}

bool xqFontService::isFontAvailable(const xqFontInfo& request)
{
    // The open fonts are asked first, in any encoding. The host is asked for the exact style only,
    // so a typeface that it has in another style counts as missing.
    return exactLookup(request, nullptr)
        || (allowsHostLookups() && findHostFontByName(request, false));
}

xqFontItem* xqFontService::findOrOpenFont(
    const xqFontInfo& request, bool relaxed, bool otherEncodings, const xqFontEncoding* encoding)
{
    xqFontItem* open = exactLookup(request, encoding);
    return open ? open : hostFontLookup(request, relaxed, otherEncodings, encoding);
}

xqFontItem* xqFontService::resolveFont(
    const xqFontInfo& request, const xqFontEncoding* encoding, const xqString& locale)
{
    // The original request is still needed below, because the record of the map is found by the
    // typeface from before the change.
    xqFontInfo wanted = request;
    if (xqFontItem* remembered = applyFontMap(wanted, encoding))
        return remembered;

    // From narrow to wide: this encoding, open or on the host, then any encoding that is open
    // already, and last the host's font in other encodings. An open item thus wins over opening
    // another one.
    xqFontItem* item = findOrOpenFont(wanted, false, false, encoding);
    if (!item)
        item = exactLookup(wanted, nullptr);
    if (!item)
        item = hostFontLookup(wanted, false, true, encoding);
    if (item) {
        rememberMapResult(request, *item, encoding);
        return item;
    }

    const xqString& requestKey = wanted.getStyleKey();
    item = findSubstitute(wanted, encoding, locale);
    if (!item)
        ThrowEngineMessage(xqMessage(FontError::noFont, requestKey));
    // A map of the empty typeface would catch every font that is asked for by its PostScript name.
    if (!mapSuppressesSubstitution(request) && addSubstitution(requestKey, item->getStyleKey())
        && !wanted.getTypeface().isEmpty()) {
        // From now on the map answers for the missing font without going through the substitutes.
        addTypefaceMap(requestKey, item->getStyleKey(), true);
        rememberMapResult(request, *item, encoding);
    }
    return item;
}

xqFontItem* xqFontService::findSubstitute(
    const xqFontInfo& request, const xqFontEncoding* encoding, const xqString& locale)
{
    // The same typeface in another style comes before any other typeface: first on the host, then
    // among the open fonts, here with no text to cover.
    if (xqFontItem* item = hostFontLookup(request, true, true, encoding))
        return item;
    if (xqFontItem* item = fontTable_.findAnyStyleCoveringText(request, {}))
        return item;
    if (xqFontItem* item = findHostFont(request))
        return item;
    // The family steers the choice of a default font. When the request doesn't tell it, the first
    // font registered for the typeface does; front() is there because a list gets its first font
    // as it is made.
    GenericFamily family = request.getGenericFamily();
    if (const auto known = registeredFonts_.find(request.getTypefaceKey());
        family == GenericFamily::unknown && known != registeredFonts_.end())
        family = known->second.front().getGenericFamily();
    return defaultFontSearch(encoding, request.isBold(), request.isItalic(), family, locale);
}

xqFontItem* xqFontService::defaultFontSearch(const xqFontEncoding* encoding, bool bold, bool italic,
    GenericFamily family, const xqString& locale)
{
    // A script's typeface goes first only if it was changed from its default. Otherwise the
    // typefaces of the locale decide.
    const auto script = scriptTypefaces_.find(encoding ? encoding->scriptCode : ScriptCode::none);
    if (script != scriptTypefaces_.end()
        && script->second.current.compareNoCase(script->second.byDefault) != 0)
        if (xqFontItem* item = candidateLookup(
                xqFontInfo(script->second.current, bold, italic), encoding, true, true))
            return item;

    const std::vector<xqString>& typefaces = getLocaleTypefaces(locale);
    // The passes are the outer loop, so a later typeface in the right family and style beats an
    // earlier one that fits only loosely. Family and style are held to first, then the family
    // alone, then neither.
    for (const auto& [anyFamily, anyStyle] : {std::pair{false, false}, {false, true}, {true, true}})
        for (const xqString& typeface : typefaces)
            if (xqFontItem* item = candidateLookup(
                    xqFontInfo(typeface, bold, italic, family), encoding, anyFamily, anyStyle))
                return item;

    // Left for late, because it may raise a warning about the script. After it any open font will
    // do, and null means that the table has none.
    if (xqFontItem* item = itemForHostFont(hostFontForScript(encoding), encoding))
        return item;
    return fontTable_.getFirstFont();
}

xqFontItem* xqFontService::candidateLookup(
    const xqFontInfo& request, const xqFontEncoding* encoding, bool anyFamily, bool anyStyle)
{
    xqFontInfo wanted = request;
    if (anyStyle)
        wanted.setStyle(false, false);
    if (anyFamily)
        wanted.setGenericFamily(GenericFamily::unknown);
    xqFontItem* item = applyFontMap(wanted, encoding);
    // Tested after the map, so it is the mapped typeface that must be registered with a font name.
    // Failing that drops even an item that the map remembered.
    if (!anyFamily && !isRegisteredByName(wanted))
        return nullptr;
    if (!item)
        item = exactLookup(wanted, nullptr);
    return item ? item : hostFontLookup(wanted, anyStyle, true, encoding);
}

xqFontItem* xqFontService::resolveFontForText(const xqFontInfo& request, const xqString& text,
    bool keepRequestedNames, bool useFirstCharacter, const xqString& locale)
{
    xqFontInfo wanted = request;
    // The remembered item is ignored, since it may lack the text. Without the first character,
    // maps with ranges don't take part.
    applyFontMap(wanted, nullptr, useFirstCharacter ? firstCharacter(text) : 0);
    if (text.isEmpty())
        return resolveFont(wanted, nullptr, {});
    for (const auto& [id, item] : fontTable_.getEncodings(wanted))
        if (item->supportsText(text))
            return item.get();
    // This may change the style of wanted to one that the host has, and the steps below then go by
    // that style.
    if (xqFontItem* item = findHostFontForText(wanted, text, keepRequestedNames))
        return item;

    xqFontItem* fallback = findLocaleFontForText(text, wanted, locale);
    if (!fallback)
        fallback = fontTable_.findAnyStyleCoveringText(wanted, text);
    // A fallback in the wrong style is only a hint at the typeface. That typeface is tried again
    // in the style wanted, and the fallback stays if the result is missing or lacks the text.
    if (!fallback
        || (fallback->isBold() == wanted.isBold() && fallback->isItalic() == wanted.isItalic()))
        return fallback;
    wanted.setTypeface(fallback->getTypeface(), fallback->getTypefaceKey());
    // The name belongs to the typeface that was just replaced.
    wanted.setFontName({});
    xqFontItem* styled = findOrOpenFont(wanted, false, false, fallback->getEncoding());
    return covers(styled, text) ? styled : fallback;
}

// The typeface itself in the encodings that aren't open yet. When the host has it in another style
// only, the request takes that.
xqFontItem* xqFontService::findHostFontForText(
    xqFontInfo& request, const xqString& text, bool keepRequestedNames)
{
    if (!allowsHostLookups())
        return nullptr;
    const xqFontTable::Encodings& open = fontTable_.getEncodings(request);
    TpxRef font = findHostFontByName(request, false);
    if (!font) {
        font = findHostFontByName(request, true);
        if (!font)
            return nullptr;
        const std::uint32_t style = WithFontEngine([&] { return GetEngineFontStyle(font); });
        request.setStyle(style & tpxBold, style & tpxItalic);
        // The caller has gone through the open encodings of the first style only, so an open item
        // in the new style is tested before another is made.
        if (xqFontItem* item = exactLookup(request, nullptr); covers(item, text))
            return item;
    }
    // With nothing open yet, the font is first tried without a given encoding; after that the
    // supported ones follow in their order.
    if (open.empty())
        if (xqFontItem* item = itemFromHostFont(request, font, nullptr, false); covers(item, text))
            return item;
    for (const xqFontEncoding* encoding : supportedEncodings_)
        if (!open.contains(encoding->id))
            if (xqFontItem* item = itemFromHostFont(request, font, encoding, keepRequestedNames);
                covers(item, text))
                return item;
    return nullptr;
}

xqFontItem* xqFontService::findLocaleFontForText(
    const xqString& text, const xqFontInfo& request, const xqString& locale)
{
    struct Pass {
        bool bold, italic;
        GenericFamily family;
        bool relaxed, otherThanUnicode, onlyRegistered;
    };
    const GenericFamily family = request.getGenericFamily();
    // A bold request gets three passes: bold in its family, plain in its family, then plain in any
    // family. A plain one skips the second. Only the last pass tries typefaces that aren't
    // registered.
    std::vector<Pass> passes{{request.isBold(), request.isItalic(), family, false, false, true}};
    if (request.isBold() || request.isItalic())
        passes.push_back({false, false, family, true, true, true});
    passes.push_back({false, false, GenericFamily::unknown, true, false, false});

    const xqFontEncoding* utf16 = FindFontEncodingById(FontEncodingId::utf16);
    std::vector<xqString> typefaces = getLocaleTypefaces(locale);
    for (const Pass& pass : passes) {
        std::vector<xqString> left;
        for (const xqString& typeface : typefaces) {
            xqFontInfo wanted(typeface, pass.bold, pass.italic, pass.family);
            xqFontItem* item = applyFontMap(wanted, nullptr, firstCharacter(text));
            if (covers(item, text))
                return item;
            // Forgets an item that came from the map, or a typeface skipped below as unregistered
            // would be struck off instead of kept for a later pass.
            item = nullptr;
            if (!pass.onlyRegistered || findRegisteredFont(wanted)) {
                item = findOrOpenFont(wanted, pass.relaxed, true, nullptr);
                if (!covers(item, text))
                    item = findOrOpenFont(wanted, pass.relaxed, pass.otherThanUnicode, utf16);
                if (covers(item, text))
                    return item;
            }
            // What lacks the text even in Unicode needn't be asked again.
            if (!item)
                left.push_back(typeface);
        }
        typefaces = std::move(left);
    }
    return nullptr;
}

xqFontItem* xqFontService::resolveFontForCharacter(const xqFontInfo& request, char32_t character,
    bool keepRequestedNames, const xqString& typeface, const xqString& locale)
{
    if (character == 0)
        return resolveFont(request, nullptr, {});
    // Built anew without a font name, so the lookup goes by typeface, style and family.
    const xqFontInfo wanted(typeface.isEmpty() ? request.getTypeface() : typeface, request.isBold(),
        request.isItalic(), request.getGenericFamily());
    return resolveFontForText(
        wanted, xqString().appendCodePoint(character), keepRequestedNames, true, locale);
}

xqFontInstance xqFontService::fontInstanceForCharacter(const xqFontInstance& instance,
    std::optional<char32_t> character, const xqString& locale, const xqString& typeface)
{
    if (!character)
        return instance;
    const xqFontItem* font = instance ? instance.getFontInfo() : nullptr;
    xqFontItem* item = font
        ? resolveFontForCharacter(*font, *character, font->keepsRequestedNames(), typeface, locale)
        : nullptr;
    // Also reached with an empty instance, whose size and scales are therefore never asked for.
    if (!item)
        return nullptr;
    return item->getScaledFontInstance(
        instance.getSize(), true, instance.getHorizontalScale(), instance.getVerticalScale());
}

xqFontInstance xqFontService::getDefaultFontInstance()
{
    // A failed search leaves null and is repeated at the next call, so a font opened meanwhile can
    // still be found.
    if (!defaultFont_)
        defaultFont_ = defaultFontSearch(nullptr, false, false, GenericFamily::unknown, {});
    // The size is in thousandths of a point: 10000 is 10 points.
    return defaultFont_ ? defaultFont_->getFontInstance({MeasureUnit::point, 10000}) : nullptr;
}

xqFontInstance xqFontService::getSymbolFontInstance(const xqMeasurement& size)
{
    // Unlike the default font, a failure is remembered too: the optional then holds null, and the
    // search isn't repeated.
    if (!symbolFont_) {
        xqFontItem* found = nullptr;
        for (const auto& [name, encoding] :
            {std::pair{"ZapfDingbats", FontEncodingId::fontSpecific},
                {tpxPiFontName, FontEncodingId::utf16}}) {
            const xqFontInfo wanted({}, name, false, false);
            // Asked first, because createFontInstance would otherwise fall back on a substitute.
            // The size only serves to get at the item; each call makes its own instance from it
            // below.
            if (!found && isFontAvailable(wanted))
                found = createFontInstance(wanted, size, encoding).getFontInfo();
        }
        symbolFont_ = found;
    }
    return *symbolFont_ ? (*symbolFont_)->getFontInstance(size) : nullptr;
}
