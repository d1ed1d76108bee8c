/*
 * Turns a device's configuration into plain values that can be looked up without going back to the
 * model: switches and resolutions, dash patterns by style name, and steps for converting lengths.
 * The three constructors do the reading, and a null model leaves their objects at the members'
 * defaults. Afterwards find answers with the dashes for a stroke, while toHorizontal and
 * toVertical divide a length by the step stored for its category. That division is done by
 * ToXFADeviceUnits, which readStep also uses to measure the step itself.
 */
#include "forms/document/xfa_output/base/device_options.h"

#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"

#include <algorithm>
#include <charconv>
#include <set>

namespace {

using Options = XFADeviceOptions;

// Ties an option's name to the member it sets, so that one loop in the constructor serves the
// whole table and a further switch needs only a row.
struct Flag {
    std::string_view name;
    bool Options::*member;
};
constexpr Flag flags[] = {{"rasterizeAll", &Options::rasterizeAll},
    {"rasterizeBoilerPlate", &Options::rasterizeBoilerPlate},
    {"supportsDrawLine", &Options::supportsDrawLine}, {"linesAsRaster", &Options::linesAsRaster},
    {"supportsDrawArc", &Options::supportsDrawArc}, {"arcsAsRaster", &Options::arcsAsRaster},
    {"supportsDrawText", &Options::supportsDrawText}, {"textAsRaster", &Options::textAsRaster},
    {"supportsDrawRectangle", &Options::supportsDrawRectangle},
    {"rectanglesAsRaster", &Options::rectanglesAsRaster}, {"supportsDSC", &Options::supportsDSC},
    {"useDSC", &Options::useDSC}, {"alwaysOutputFontSelect", &Options::alwaysOutputFontSelect},
    {"enumerateFonts", &Options::enumerateFonts}, {"enumerateColors", &Options::enumerateColors},
    {"outputLinkedCKTextAsUnicode", &Options::outputLinkedCKTextAsUnicode},
    {"outputLinkedJTextAsUnicode", &Options::outputLinkedJTextAsUnicode},
    {"outputEmbeddedCJKTextAsUnicode", &Options::outputEmbeddedCJKTextAsUnicode},
    {"strokeTypeMultiplier", &Options::strokeTypeMultiplier}};

using Supports = decltype(Options::supports);
struct Support {
    std::string_view name;
    Options::Support Supports::*member;
};
constexpr Support supportRows[]
    = {{"supportsHiddenBoilerPlateObjects", &Supports::hiddenBoilerplate},
        {"supportsHiddenFieldObjects", &Supports::hiddenField},
        {"supportsInvisibleBoilerPlateObjects", &Supports::invisibleBoilerplate},
        {"supportsInvisibleFieldObjects", &Supports::invisibleField},
        {"supportsInvisibleFieldBorderObjects", &Supports::invisibleFieldBorder},
        {"supportsInvisibleFieldCaptionObjects", &Supports::invisibleFieldCaption}};

// The number that it starts with, or 0.
std::int64_t leadingInteger(const xqString& text)
{
    std::string_view digits = text.view();
    // For text that is blank throughout, the search gives npos; the min turns that into the full
    // length and leaves an empty view.
    digits.remove_prefix(std::min(digits.find_first_not_of(" \t\r\n"), digits.size()));
    // from_chars accepts a minus sign but no plus.
    if (digits.starts_with('+'))
        digits.remove_prefix(1);
    std::int64_t value = 0;
    // The result code isn't needed: without digits, or with a number too large for 64 bits, value
    // keeps its 0. So "300dpi" gives 300 and "dpi" gives 0.
    std::from_chars(digits.data(), digits.data() + digits.size(), value);
    return value;
}

// The first character is the one that separates the others.
Options::Replacements readPairs(const xqString& text)
{
    Options::Replacements pairs;
    if (text.isEmpty())
        return pairs;
    const xqString separator(text.view().substr(0, 1));
    std::set<xqString> known;
    std::size_t position = 1;
    // With "/a/b/c" the slash separates, and the pairs are a with b, and c with an empty string,
    // because the last one has no partner.
    while (const auto from = text.nextToken(separator, position)) {
        const auto to = text.nextToken(separator, position);
        // The first pair for a source wins. The second token of a repeated one has been consumed
        // by now, which keeps the following pairs in step.
        if (known.insert(*from).second)
            pairs.emplace_back(*from, to.value_or(xqString::getEmpty()));
    }
    return pairs;
}

// A name's position is the index of its slot in steps_, so the order matters.
constexpr std::string_view categoryNames[]
    = {"general", "pageDimensions", "linePlacement", "lineDimensions", "lineThickness",
        "graphicPlacement", "graphicDimensions", "textPlacement", "fontSize", "arcPlacement",
        "arcDimensions", "rectanglePlacement", "rectangleDimensions", "color"};

XFADeviceUnits::Step readStep(const xqMeasurement& length)
{
    // Inches also serve for units that the switch doesn't name, such as pica; the length is then
    // converted to them.
    XFADeviceUnits::Step step{.unit = XFAUnit::in};
    switch (length.getUnit()) {
    case MeasureUnit::point:
        step.unit = XFAUnit::pt;
        break;
    case MeasureUnit::centimetre:
        step.unit = XFAUnit::cm;
        break;
    case MeasureUnit::millimetre:
        step.unit = XFAUnit::mm;
        break;
    case MeasureUnit::millipoint:
        step.unit = XFAUnit::mp;
        break;
    default:
        break;
    }
    step.size = ToXFADeviceUnits(length, step.unit, 1);
    // Later lengths are divided by this size, so zero or less falls back to the default step. A
    // length of 0.5 mm gives a size of 0.5 in mm, and 10 mm then come out as 20.
    return step.size > 0 ? step : XFADeviceUnits::Step();
}

}

XFADeviceOptions::XFADeviceOptions(XDCModelImpl* device)
{
    if (!device)
        return;
    // Any text but exactly 1 or 0 leaves the member's initial value.
    for (const auto& [name, member] : flags)
        if (const xqString text = device->getDeviceOptionText(name); text == "1"_xq)
            this->*member = true;
        else if (text == "0"_xq)
            this->*member = false;
    // Unlike the switches above, these don't keep an initial value: whatever isn't 1 or 2 becomes
    // never.
    for (const auto& [name, member] : supportRows) {
        const xqString text = device->getDeviceOptionText(name);
        supports.*member = text == "1"_xq ? Support::interactively
            : text == "2"_xq              ? Support::always
                                          : Support::never;
    }

    // The fallback is for empty text only; text without a leading number gives 0.
    const auto number = [&](std::string_view name, std::int64_t missing) {
        const xqString text = device->getDeviceOptionText(name);
        return text.isEmpty() ? missing : leadingInteger(text);
    };
    requiresRelativeCoordinates = number("requiresRelativeCoordinates", 0) != 0;
    // Read before the resolutions that fall back on it: with 600 here and no "resolution", that
    // becomes 600 too.
    defaultRasterResolution = number("defaultRasterResolution", defaultRasterResolution);
    deviceRasterTextResolution = number("deviceRasterTextResolution", defaultRasterResolution);
    deviceXResolution = number("deviceXResolution", 0);
    deviceYResolution = number("deviceYResolution", 0);
    resolution = number("resolution", defaultRasterResolution);

    replaceCharacters = readPairs(device->getDeviceOptionText("replaceCharacters"));
    barcode128InvocationCodes = readPairs(device->getDeviceOptionText("barcode128InvocationCodes"));
    pageOffsetX = device->getDeviceOptionText("pageOffsetX");
    pageOffsetY = device->getDeviceOptionText("pageOffsetY");
}

XFALineStyles::XFALineStyles(XDCModelImpl* device)
{
    if (!device)
        return;
    for (const XFANode& node : device->collectDeviceInfo(XFATag::lineStyle)) {
        auto* const style = castObject<XDCLineStyleImpl>(node.get());
        if (!style)
            continue;
        std::vector<std::int32_t> dashes;
        try {
            dashes = style->getPattern();
        } catch (const xqExFull&) {
            // No numbers: a line all the same.
        }
        // Needs at least one length above 0 and none below. 3 0 1 passes with one zero in three; 0
        // 0 fails, as does the empty list after an exception, since 0 < 0 is false.
        if (std::ranges::all_of(dashes, [](std::int32_t length) { return length >= 0; })
            && std::ranges::count(dashes, 0) < std::ssize(dashes))
            dashes_.insert_or_assign(xqString(style->getName()), std::move(dashes));
    }
}

const std::vector<std::int32_t>& XFALineStyles::find(XFAStroke stroke) const
{
    // Static because a reference to it is returned.
    static const std::vector<std::int32_t> solid;
    if (stroke == XFAStroke::solid)
        return solid;
    // The key is the enum's own text, so a style is found only if its name is spelled the same.
    const auto found = dashes_.find(XFAEnumImpl::of(stroke)->toString());
    return found == dashes_.end() ? solid : found->second;
}

XFADeviceUnits::XFADeviceUnits(XDCModelImpl* device, XFALogMessengerImpl* messenger)
{
    if (!device)
        return;
    for (const XFANode& node : device->collectDeviceInfo(XFATag::deviceUnits)) {
        const xqString name(node->getName());
        const auto known = std::ranges::find(categoryNames, name.view());
        if (known == std::end(categoryNames)) {
            if (messenger)
                messenger->sendMessage(xqRef(
                    new XFALogMessageImpl(xqMessage(OutputError::unknownDeviceSetting, name), 3)));
            return;
        }
        // Replaces the whole slot, so the later of two nodes for one category counts.
        steps_[known - std::begin(categoryNames)]
            = {.horizontal = readStep(node->getMeasurement(XFATag::hSize)),
                .vertical = readStep(node->getMeasurement(XFATag::vSize)),
                .fractionDigits = node->getInteger(XFATag::fracDigits),
                .truncates = node->getEnum<XFAFraction>(XFATag::fraction) == XFAFraction::trunc};
    }
}

double XFADeviceUnits::toHorizontal(const xqMeasurement& length, Category category) const
{
    const Step& step = of(category).horizontal;
    return ToXFADeviceUnits(length, step.unit, step.size);
}

double XFADeviceUnits::toVertical(const xqMeasurement& length, Category category) const
{
    const Step& step = of(category).vertical;
    return ToXFADeviceUnits(length, step.unit, step.size);
}

// Counts steps without rounding: one inch in points at size 0.5 is 72 / 0.5 = 144. The size must
// not be 0.
double ToXFADeviceUnits(const xqMeasurement& length, XFAUnit unit, double size)
{
    using enum MeasureUnit;
    constexpr std::pair<XFAUnit, MeasureUnit> units[]
        = {{XFAUnit::pt, point}, {XFAUnit::in, inch}, {XFAUnit::cm, centimetre},
            {XFAUnit::mm, millimetre}, {XFAUnit::mp, millipoint}, {XFAUnit::pc, pica}};
    for (const auto& [known, measureUnit] : units)
        if (known == unit)
            return length.toUnits(measureUnit) / size;
    return 0;
}
