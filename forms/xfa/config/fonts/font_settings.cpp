/*
 * Copies what the font code needs out of the device and configuration packets into plain
 * structures. ReadXFAFontSettings requires a device but not a configuration. readDevice collects
 * substitutions, encodings, options and fonts; readConfiguration finds the element of the chosen
 * destination and lets readDestination read embedding, default typefaces and the map from it.
 * Lookups go through findAll, which peeks and so creates no elements, though readDeviceFont may
 * set a missing encoding in the document.
 */
#include "forms/xfa/config/fonts/font_settings.h"

#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/tree/lists.h"

namespace {

using enum XFATag;

// Only what the packet holds.
std::vector<XFANode> findAll(XFANodeImpl& from, const xqString& expression)
{
    std::vector<XFANode> nodes;
    // Matches that aren't elements of this kind are left out, so the result can be shorter than
    // what the expression found.
    for (const XFATree& found :
        from.resolveNodes(expression, {.peekOnly = true, .nodesOnly = true})->snapshot())
        if (auto* element = castObject<XFANodeImpl>(found.get()))
            nodes.emplace_back(element);
    return nodes;
}

std::vector<xqString> textsOf(XFANodeImpl& from, const xqString& expression)
{
    std::vector<xqString> texts;
    for (const XFANode& element : findAll(from, expression))
        texts.push_back(GetXFANodeText(*element));
    return texts;
}

xqString textOf(XFANodeImpl& from, const xqString& expression)
{
    // The first match counts. No match and an empty element both give an empty string, so callers
    // can't tell them apart.
    const std::vector<xqString> texts = textsOf(from, expression);
    return texts.empty() ? xqString() : texts.front();
}

xqFontInfo describe(XFANodeImpl& element)
{
    // Weights other than bold and postures other than italic count as regular.
    return xqFontInfo(element.getText(typeface),
        element.getEnum<XFAWeight>(weight) == XFAWeight::bold,
        element.getEnum<XFAPosture>(posture) == XFAPosture::italic);
}

XFADeviceFont readDeviceFont(XFANodeImpl& element)
{
    // A font without an encoding is given Latin 1 in the document itself, under a guard as this
    // changes it. It has to happen before the encoding is read below.
    if (element.getEnum<XFACharEncoding>(textEncoding) == XFACharEncoding::none) {
        const DocumentChangeGuard guard(element);
        element.setEnum(XFACharEncoding::ISO_8859_1, textEncoding);
    }
    XFANodeImpl& sizes = *element.peekElementOrDefault(metrics);
    // Asked for without a default: an absent list becomes an empty string, on which
    // ReadDeviceFontWidths turns to the fixed pitch instead.
    XFANodeImpl* widths = sizes.peekElement(charWidths);
    // Two encodings are read: that of the font element is the one the font is driven in, that of
    // its metrics tells how the codes in charWidths are meant.
    return {.description = describe(element),
        .textEncoding = element.getEnum<XFACharEncoding>(textEncoding),
        .ascent = sizes.getMeasurement(ascent),
        .descent = sizes.getMeasurement(descent),
        .lineHeight = sizes.getMeasurement(lineHeight),
        .charWidths = widths ? GetXFANodeText(*widths) : xqString(),
        .charWidthsEncoding = sizes.getEnum<XFACharEncoding>(textEncoding),
        .hasFixedPitch = sizes.getEnum<XFAPitch>(pitch) == XFAPitch::fixed,
        .defaultCharWidth = sizes.getMeasurement(defaultCharWidth)};
}

XFADeviceInfo readDevice(XDCModelImpl& model)
{
    XFADeviceInfo device{.rasterFallbacks = model.collectRasterSubstitutionFonts(),
        .supportedEncodings = textsOf(model, "$.deviceInfo.supportedEncodings.#encoding[*]"_xq),
        .supportedTechnologies
        = textsOf(model, "$.deviceInfo.supportedTechnologies.#technology[*]"_xq)};
    // The values come from getDeviceOption and not from the elements at hand, so they are the ones
    // the model fixed at its first question, even if an element was changed since.
    for (const XFANode& element : model.collectDeviceInfo(option))
        device.options.emplace(element->getName(), model.getDeviceOption(element->getName()));
    for (const XFANode& element : model.collectDeviceInfo(font))
        device.fonts.push_back(readDeviceFont(*element));
    return device;
}

// The name comes from the form, and so is no part of an expression: that could call methods.
XFANodeImpl* findDestination(XFANodeImpl& from, const xqString& given)
{
    // Looks among the children of the start, then of its parent and so on, so the nearest match
    // wins. The search ends before the xfa element, whose children are whole packets.
    for (XFANodeImpl* scope = &from; scope && scope->getTag() != xfa; scope = scope->getParent())
        if (XFANodeImpl* found = scope->getChildByName(InternAtom(given)))
            return found;
    return nullptr;
}

std::optional<XFAFontConfiguration::Equate> readEquate(XFANodeImpl& element)
{
    // An entry may be an element that the configuration knows, which is told by its class, or a
    // generic value, which is told by its name. The generic one must state both from and to; a
    // known one may lack them and then gives what getAttribute returns.
    const bool isGeneric = element.getTag() == configurationValue;
    const xqAtom kind = isGeneric ? element.getName() : element.getClassName();
    const xqElementImpl* xml = element.getXMLElement();
    if (!xml || (kind != "equate"_xa && kind != "equateRange"_xa)
        || (isGeneric
            && !(xml->hasAttributeNS(""_xa, "from"_xa) && xml->hasAttributeNS(""_xa, "to"_xa))))
        return std::nullopt;
    XFAFontConfiguration::Equate entry{xml->getAttribute("from"_xa), xml->getAttribute("to"_xa)};
    // The two kinds differ in one attribute: force is read for equate and unicodeRange for
    // equateRange, and the other field keeps its default.
    if (kind == "equate"_xa)
        entry.force = xml->getAttribute("force"_xa);
    else
        entry.unicodeRange = xml->getAttribute("unicodeRange"_xa);
    return entry;
}

void readDestination(XFANodeImpl& element, XFAFontConfiguration& settings)
{
    settings.interactive = textOf(element, "$.interactive"_xq);
    settings.embed = textOf(element, "$.fontInfo.embed"_xq);
    settings.subsetBelow = textOf(element, "$.fontInfo.subsetBelow"_xq);
    settings.neverEmbed = textsOf(element, "$.fontInfo.neverEmbed[*]"_xq);
    settings.alwaysEmbed = textsOf(element, "$.fontInfo.alwaysEmbed[*]"_xq);
    // Elements with another tag can match the name as well. They have no writing script to read,
    // so their typeface is taken for any script.
    for (const XFANode& face : findAll(element, "$.fontInfo.defaultTypeface[*]"_xq))
        settings.defaultTypefaces.push_back(
            {face->getTag() == defaultTypeface ? face->getEnum<XFAWritingScript>(writingScript)
                                               : XFAWritingScript::any,
                GetXFANodeText(*face)});
    // The order of the document is kept, and children that are no valid entry are skipped without
    // an error.
    for (const XFANode& entries : findAll(element, "$.fontInfo.map"_xq))
        for (XFANodeImpl* child : entries->children())
            if (const auto entry = readEquate(*child))
                settings.map.push_back(*entry);
}

std::optional<XFAFontConfiguration> readConfiguration(XFANodeImpl& model)
{
    // Without a common element there are no settings at all, not even the psMap, which lies
    // outside it.
    const std::vector<XFANode> start = findAll(model, "$.present.common"_xq);
    if (start.empty())
        return std::nullopt;
    XFAFontConfiguration settings{.destination = textOf(model, "$.present.destination"_xq),
        .dynamicRender = textOf(model, "$.pellumo.pellumo7.dynamicRender"_xq)};
    // When the name matches no element, the fields of the destination keep their defaults and the
    // psMap is still read.
    if (XFANodeImpl* element = findDestination(*start.front(), settings.destination))
        readDestination(*element, settings);
    for (const XFANode& element : findAll(model, "$.psMap.#font[*]"_xq)) {
        // The reference is used only until the next turn, as another emplace_back may move the
        // entries.
        xqFontInfo& known = settings.psMap.emplace_back(describe(*element));
        known.setFontName(element->getText(psName));
        known.setGenericFamily(element->getEnum<GenericFamily>(genericFamily));
    }
    return settings;
}

}

std::optional<XFAFontSettings> ReadXFAFontSettings(XFAAppModelImpl& appModel)
{
    // No device means no settings, whatever the configuration says; with a device but no
    // configuration, that part alone is empty.
    XDCModelImpl* device = GetXDCModel(appModel);
    if (!device)
        return std::nullopt;
    XFAConfigurationModelImpl* configuration = GetXFAConfigurationModel(appModel);
    return XFAFontSettings{
        readDevice(*device), configuration ? readConfiguration(*configuration) : std::nullopt};
}
