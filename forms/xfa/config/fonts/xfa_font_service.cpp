/*
 * Carries the font settings read from a form's packets into the font engine's service, as flags,
 * encodings, embedding rules, default typefaces and typeface maps. The constructor applies the
 * device's capabilities first, then the configuration if there is one, and last the built-in
 * equivalents for Japanese typefaces. It reads the settings only while it runs, so a later change
 * to them needs a new service. The device's fonts aren't registered along the way:
 * registerDeviceFonts is there for a derived class to call.
 */
#include "forms/xfa/config/fonts/xfa_font_service.h"

#include "forms/xfa/config/fonts/device_fonts.h"
#include "forms/xfa/dom/values/attribute.h"

#include <cstdlib>

namespace {

constexpr const char* gothic = "Noto Sans CJK JP_Normal_Normal";
constexpr const char* mincho = "Noto Serif CJK JP_Normal_Normal";

std::int32_t scriptCodeOf(XFAWritingScript writingScript)
{
    using enum XFAWritingScript;
    using namespace ScriptCode;
    constexpr std::pair<XFAWritingScript, std::int32_t> codes[]
        = {{Roman, roman}, {EastEuropeanRoman, centralEuropean}, {Greek, greek},
            {Cyrillic, cyrillic}, {Japanese, japanese}, {TraditionalChinese, traditionalChinese},
            {SimplifiedChinese, simplifiedChinese}, {Korean, korean}, {Arabic, arabic},
            {Hebrew, hebrew}, {Thai, thai}, {Vietnamese, vietnamese}};
    // A script without a row here, such as `any`, falls through to ScriptCode::none, and its
    // typeface is then set under that code.
    for (const auto& [known, code] : codes)
        if (writingScript == known)
            return code;
    return ScriptCode::none;
}

XFACharEncoding encodingNamed(const xqString& keyword)
{
    // The value `none` serves only to find the enumeration. Case counts: "UTF-16" is a keyword,
    // while "utf-16" raises and so ends the constructor.
    return XFACharEncoding{
        XFAEnumImpl::fromName(enumTypeOf(valueOf(XFACharEncoding::none)), keyword)->getValue()};
}

// An option that the device doesn't state counts as off. The value must match exactly, so "true"
// switches nothing on, and "pdf" isn't the language "PDF".
bool hasOption(const XFADeviceInfo& device, const char* name, std::string_view value = "1")
{
    const auto option = device.options.find(name);
    return option != device.options.end() && option->second == value;
}

}

XFAFontService::XFAFontService(TpxFontSet fontEngine, const XFAFontSettings& settings)
    : xqFontService(fontEngine)
{
    applyDeviceCapabilities(settings.device);
    if (settings.configuration)
        applyConfiguration(*settings.configuration, settings.device);
    addStandardTypefaceEquivalents();
}

void XFAFontService::applyDeviceCapabilities(const XFADeviceInfo& device)
{
    setFlag(fontLinking, hasOption(device, "supportsFontLinking"));
    setFlag(rasterizing, hasOption(device, "supportsFontRasterizing"));
    setFlag(symbolicAsUnicode, hasOption(device, "forceSymbolicToUnicode"));
    setRasterFallbacks(device.rasterFallbacks);
    for (const xqString& encoding : device.supportedEncodings)
        addSupportedEncoding(MapXDCEncodingToEncodingId(encodingNamed(encoding)));
    for (const xqString& technology : device.supportedTechnologies)
        allowEmbedTechnology(technology);
}

void XFAFontService::applyConfiguration(
    const XFAFontConfiguration& configuration, const XFADeviceInfo& device)
{
    // Without a destination the whole configuration is passed over, its maps and `psMap` included.
    if (configuration.destination.isEmpty())
        return;
    setFlag(interactive, configuration.interactive == "1");
    // Must come before applyEmbeddingSettings, which reads writesPDF to decide whether the name
    // lists count.
    if (configuration.destination.compareNoCase("pdf") == 0) {
        setFlag(writesPDF, true);
        setFlag(editable, hasFlag(interactive) || configuration.dynamicRender == "required");
    }
    if (hasOption(device, "supportsFontEmbedding"))
        applyEmbeddingSettings(configuration, device);
    for (const auto& [writingScript, typeface] : configuration.defaultTypefaces)
        if (!typeface.isEmpty())
            setScriptTypeface(scriptCodeOf(writingScript), typeface);
    // Only "0" takes the force away. An `equateRange`, whose force is empty, is therefore forced
    // for the characters of its range.
    for (const auto& [from, to, force, unicodeRange] : configuration.map)
        addTypefaceMap(from, to, force != "0", unicodeRange);
    for (const xqFontInfo& font : configuration.psMap)
        xqFontService::registerFont(font);
}

void XFAFontService::applyEmbeddingSettings(
    const XFAFontConfiguration& configuration, const XFADeviceInfo& device)
{
    // A printer gets subsets of all fonts, whatever the form says.
    const bool isPDFDevice = hasOption(device, "language", "PDF");
    setFlag(embedByDefault, !isPDFDevice || configuration.embed == "1");
    // strtoul skips leading blanks and stops at the first character that is no digit: " 100%"
    // gives 100, and an empty text gives 0.
    if (hasOption(device, "supportsFontSubsetting"))
        setSubsetThreshold(isPDFDevice ? static_cast<std::uint32_t>(
                               std::strtoul(configuration.subsetBelow.c_str(), nullptr, 10))
                                       : 100);
    if (!hasFlag(writesPDF))
        return;
    for (const xqString& name : configuration.neverEmbed)
        if (!name.isEmpty())
            addNeverEmbedName(name);
    for (const xqString& name : configuration.alwaysEmbed)
        if (!name.isEmpty())
            addAlwaysEmbedName(name);
}

void XFAFontService::addCJKTypefaceEquivalences()
{
    constexpr const char* gothicFont = "NotoSansCJKjp-Regular_Normal_Normal";
    constexpr const char* minchoFont = "NotoSerifCJKjp-Regular_Normal_Normal";
    // Family names lead to a family name, and hyphenated font names to a hyphenated one. Without
    // force, a typeface that is there itself isn't replaced.
    for (const auto& [from, to] :
        {std::pair{"Noto Sans Japanese_*_*", gothic}, {"NotoSansJapanese-Regular_*_*", gothicFont},
            {"Noto Serif Japanese_*_*", mincho}, {"NotoSerifJapanese-Regular_*_*", minchoFont},
            {"Noto Sans JP_*_*", gothic}, {"NotoSansJP-Regular_*_*", gothicFont},
            {"Noto Serif JP_*_*", mincho}, {"NotoSerifJP-Regular_*_*", minchoFont}})
        addTypefaceMap(from, to, false);
}

void XFAFontService::addStandardTypefaceEquivalents()
{
    addCJKTypefaceEquivalences();
    for (const std::string weight : {"Thin", "Light", "Regular", "Medium", "Bold", "Black"}) {
        addTypefaceMap(xqString("Noto Sans CJK JP " + weight + "_*_*"), gothic, false);
        addTypefaceMap(xqString("Noto Serif CJK JP " + weight + "_*_*"), mincho, false);
    }
}

void XFAFontService::registerDeviceFonts(const XFADeviceInfo& device)
{
    // Takes a copy, because the default encoding is filled in without changing the device's own
    // record. A null from registerDeviceFont doesn't stop the loop.
    for (XFADeviceFont font : device.fonts) {
        if (font.textEncoding == XFACharEncoding::none)
            font.textEncoding = XFACharEncoding::ISO_8859_1;
        registerDeviceFont(font);
    }
}

bool XFAFontService::hasSubstitution(const xqString& requestKey) const
{
    return getSubstitutions().contains(requestKey);
}
