/*
 * Chooses fonts and encodings for a writing script or a locale. scriptTypefaces_ holds two
 * typefaces for a script, the current one and the default; the setters change it, and both
 * searches for a script's font try it before they settle for the font engine's own choice.
 * Typefaces of a locale are filtered by availability and kept in localeTypefaces_. The encoding
 * methods work on supportedEncodings_, which addSupportedEncoding() fills, or on the global
 * encoding table.
 */
#include "forms/engine/fonts/font_service.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/fonts/font_error_ids.h"
#include "forms/engine/fonts/font_errors.h"
#include "forms/engine/locale/fallback_list.h"

#include <algorithm>

// The fonts and encodings of writing scripts and locales.

namespace {

// Both the current and the default typeface of these scripts after a reset. The names must match
// rows of the known fonts, as the comment there demands.
constexpr std::pair<std::int32_t, std::string_view> defaultScriptTypefaces[] = {
    {ScriptCode::roman, "Liberation Sans"},
    {ScriptCode::japanese, "Noto Serif CJK JP"},
    {ScriptCode::traditionalChinese, "Noto Sans CJK TC"},
    {ScriptCode::simplifiedChinese, "Noto Sans CJK SC"},
    {ScriptCode::korean, "Noto Sans CJK KR"},
    {ScriptCode::greek, "Liberation Sans"},
    {ScriptCode::cyrillic, "Liberation Sans"},
    {ScriptCode::centralEuropean, "Liberation Sans"},
    {ScriptCode::vietnamese, "Liberation Sans"},
    {ScriptCode::arabic, "Noto Sans Arabic"},
    {ScriptCode::hebrew, "Noto Sans Hebrew"},
    {ScriptCode::thai, "Noto Sans Thai"},
};

// Whether text of the script is written without embedding the font.
bool needsNoLicence(std::int32_t script)
{
    // The range test leans on the numeric order of the ScriptCode constants; simplifiedChinese is
    // tested separately.
    return (script >= ScriptCode::roman && script <= ScriptCode::korean)
        || script == ScriptCode::simplifiedChinese;
}

// Leaves by an exception although it is only a warning, so hostFontForScript() returns no font
// when it gets here.
[[noreturn]] void warnOfMissingFont(std::int32_t script)
{
    constexpr std::uint32_t warning = 1;
    // The message names the encoding of the script; without one there is no name to show, and the
    // error goes out without a message of its own.
    if (const xqFontEncoding* encoding = FindFontEncodingByScript(script))
        ThrowEngineMessage(xqMessage(FontError::noScriptSupport, encoding->name), warning);
    ThrowEngineError(0, warning);
}

}

// ScriptCode::none addresses all scripts at once: with an empty typeface it restores the defaults,
// otherwise it changes the current typeface of each entry and then keeps one for none itself.
void xqFontService::setScriptTypeface(std::int32_t scriptCode, const xqString& typeface)
{
    if (scriptCode == ScriptCode::none) {
        if (typeface.isEmpty())
            return resetScriptTypefaces();
        for (auto& [script, entry] : scriptTypefaces_)
            entry.current = typeface;
    }
    // try_emplace leaves an existing entry alone, so its byDefault survives and only current
    // changes. After japanese is set to "MS Mincho", "Noto Serif CJK JP" is still there as the
    // second choice.
    scriptTypefaces_.try_emplace(scriptCode, ScriptTypeface{typeface}).first->second.current
        = typeface;
}

void xqFontService::resetScriptTypefaces()
{
    // Clearing first also drops entries for scripts that have no default, among them the one for
    // none.
    scriptTypefaces_.clear();
    for (const auto& [script, typeface] : defaultScriptTypefaces)
        scriptTypefaces_[script] = {xqString::borrow(typeface), xqString::borrow(typeface)};
}

const std::vector<xqString>& xqFontService::getLocaleTypefaces(const xqString& locale)
{
    // The empty locale shares its stored result with "root".
    const xqString name = locale.isEmpty() ? "root"_xq : locale;
    if (const auto known = localeTypefaces_.find(name); known != localeTypefaces_.end())
        return known->second;
    std::vector<xqString> typefaces = xqLocaleFallbackList(name).getTypefaces();
    // The font map is applied to a temporary description, so availability is judged after mapping
    // while the list keeps the names as the locale gives them.
    std::erase_if(typefaces, [&](const xqString& typeface) {
        xqFontInfo wanted(typeface);
        applyFontMap(wanted);
        return !isFontAvailable(wanted);
    });
    return localeTypefaces_[name] = std::move(typefaces);
}

TpxRef<TpxFont> xqFontService::findEngineScriptFont(std::int32_t scriptCode) const
{
    if (!fontEngine_)
        return {};
    return AdoptTpx(
        WithFontEngine([&] { return Tpx().fontSet.FindScriptFont(fontEngine_, scriptCode); }));
}

// The user's typeface for the script wins over the engine's font, which is only the fallback.
// Without an encoding the script is unknown at first and is read from the font that the engine
// proposes.
TpxRef<TpxFont> xqFontService::hostFontForScript(const xqFontEncoding* encoding)
{
    std::int32_t script = encoding ? encoding->scriptCode : ScriptCode::none;
    const TpxRef font = findEngineScriptFont(script);
    if (font && script == ScriptCode::none)
        script = WithFontEngine([&] { return Tpx().fontDict.GetWritingScript(font); });
    const auto entry = scriptTypefaces_.find(script);
    // With no script or no entry for it there is no typeface to prefer.
    if (script == ScriptCode::none || entry == scriptTypefaces_.end())
        return font;
    if (TpxRef chosen = findHostFontInAnyTechnology(entry->second.current))
        return chosen;
    // Reached only when the current typeface was not found. The warning needs all three: a script
    // outside needsNoLicence(), a font without the permissions, and the flag.
    if (!needsNoLicence(script) && !hostFontPermits(font, true, true)
        && hasFlag(warnsOfMissingScripts))
        warnOfMissingFont(script);
    return font;
}

// Tries the current typeface, then the default one, then the engine's font for the script. The
// result is null when none of them covers the whole text.
xqFontItem* xqFontService::findScriptFontForText(
    std::int32_t scriptCode, const xqString& text, const xqFontEncoding* encoding)
{
    const auto covering
        = [&](xqFontItem* item) { return item && item->supportsText(text) ? item : nullptr; };
    const auto inTypeface = [&](const xqString& typeface) {
        const xqFontInfo wanted(typeface);
        // Fonts that are already open come first, in whatever style; the host is asked only when
        // lookups are allowed.
        xqFontItem* open = fontTable_.findAnyStyleCoveringText(wanted, text);
        return open || !allowsHostLookups()
            ? open
            : covering(findOrOpenFont(wanted, false, false, encoding));
    };
    xqFontItem* item = nullptr;
    if (const auto entry = scriptTypefaces_.find(scriptCode); entry != scriptTypefaces_.end()) {
        item = inTypeface(entry->second.current);
        // When both typefaces are the same, a second search could find nothing new.
        if (!item && entry->second.byDefault != entry->second.current)
            item = inTypeface(entry->second.byDefault);
    }
    if (!item && allowsHostLookups())
        item = covering(itemForHostFont(findEngineScriptFont(scriptCode), encoding));
    return item;
}

// Unknown and unlisted encodings are passed over silently, and adding one twice has no effect.
void xqFontService::addSupportedEncoding(FontEncodingId id)
{
    const xqFontEncoding* encoding = FindFontEncodingById(id);
    if (encoding && !encoding->notListed && !std::ranges::count(supportedEncodings_, encoding))
        supportedEncodings_.push_back(encoding);
}

const xqFontEncoding* xqFontService::findScriptEntry(const xqFontEncoding* encoding)
{
    if (!encoding)
        return nullptr;
    // The encoding itself is preferred and UTF-16 stands in for it, but only if it was added as
    // supported.
    for (const FontEncodingId id : {encoding->id, FontEncodingId::utf16})
        if (const auto entry = std::ranges::find(supportedEncodings_, id, &xqFontEncoding::id);
            entry != supportedEncodings_.end())
            return *entry;
    return nullptr;
}

const xqFontEncoding* xqFontService::findLocaleEncoding(xqLocaleId locale)
{
    return FindFontEncodingByCodeSet(GetLocaleCodePage(locale));
}

FontEncodingId xqFontService::encodingIdByName(const xqString& name)
{
    // Both spellings of "no encoding" are valid input, whereas a name missing from the table
    // throws.
    if (name.isEmpty() || name == "none")
        return FontEncodingId::unknown;
    for (const xqFontEncoding& encoding : GetFontEncodingTable())
        if (encoding.name == name)
            return encoding.id;
    ThrowEngineMessage(xqMessage(FontError::unknownEncoding, name));
}

bool xqFontService::isCJKFont(const xqFontItem& item)
{
    return IsCJKFontEncoding(item.getNativeEncodingId());
}
