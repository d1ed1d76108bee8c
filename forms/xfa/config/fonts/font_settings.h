#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/engine/fonts/font_info.h"
#include "forms/xfa/dom/names/enums.h"

#include <map>
#include <optional>
#include <vector>

class XFAAppModelImpl;

// What a form's packets say of fonts. Texts are as they stand there, and empty where nothing does.

// A font that the output device holds. Its measures are those of a size of 1000 points.
struct XFADeviceFont {
    xqFontInfo description;
    XFACharEncoding textEncoding = XFACharEncoding::none;
    xqMeasurement ascent, descent, lineHeight;
    xqString charWidths; // "32:278 48-57:556pt"
    XFACharEncoding charWidthsEncoding = XFACharEncoding::none; // of the codes in charWidths
    bool hasFixedPitch = false;
    xqMeasurement defaultCharWidth;
};

// The output device. Its fonts and lists are those of the first `deviceInfo`.
struct XFADeviceInfo {
    std::map<xqString, xqString> options;
    std::multimap<xqString, xqString> rasterFallbacks; // ranges of characters, by typeface
    std::vector<xqString> supportedEncodings, supportedTechnologies;
    std::vector<XFADeviceFont> fonts;
};

// `present.common` of the configuration, with the `fontInfo` of its destination.
struct XFAFontConfiguration {
    struct DefaultTypeface {
        XFAWritingScript writingScript;
        xqString typeface;
    };
    // An `equate` has no range, and an `equateRange` no force.
    struct Equate {
        xqString from, to, force, unicodeRange;
    };

    xqString destination;
    xqString interactive, dynamicRender;
    xqString embed, subsetBelow;
    std::vector<xqString> neverEmbed, alwaysEmbed;
    std::vector<DefaultTypeface> defaultTypefaces;
    std::vector<Equate> map;
    std::vector<xqFontInfo> psMap;
};

struct XFAFontSettings {
    XFADeviceInfo device;
    std::optional<XFAFontConfiguration> configuration;
};

// Nothing for a form without a device model.
std::optional<XFAFontSettings> ReadXFAFontSettings(XFAAppModelImpl& appModel);
