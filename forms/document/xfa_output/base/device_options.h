#pragma once

#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/dom/model/log_messages.h"

#include <array>
#include <string_view>

// What the output device says of itself, read once for each driver.
struct XFADeviceOptions {
    explicit XFADeviceOptions(XDCModelImpl* device); // null says nothing

    // An object that isn't visible is output never, on interactive output alone, or always.
    enum class Support { never, interactively, always };
    struct {
        Support hiddenBoilerplate, hiddenField, invisibleBoilerplate, invisibleField,
            invisibleFieldBorder, invisibleFieldCaption;
    } supports{};

    bool rasterizeAll = false, rasterizeBoilerPlate = false;
    bool supportsDrawLine = true, linesAsRaster = false;
    bool supportsDrawArc = true, arcsAsRaster = false;
    bool supportsDrawText = true, textAsRaster = false;
    bool supportsDrawRectangle = true, rectanglesAsRaster = false;
    bool supportsDSC = false, useDSC = false;
    bool alwaysOutputFontSelect = false;
    bool enumerateFonts = false, enumerateColors = false;
    bool outputLinkedCKTextAsUnicode = false, outputLinkedJTextAsUnicode = false;
    bool outputEmbeddedCJKTextAsUnicode = false;
    bool strokeTypeMultiplier = false; // dashes grow with the line
    bool requiresRelativeCoordinates = false;
    std::int64_t defaultRasterResolution = 300;
    std::int64_t deviceRasterTextResolution = 300;
    std::int64_t deviceXResolution = 0, deviceYResolution = 0;
    std::int64_t resolution = 300; // of pictures

    // Pairs of texts; the first one for a text counts.
    using Replacements = std::vector<std::pair<xqString, xqString>>;
    Replacements replaceCharacters, barcode128InvocationCodes;

    xqString pageOffsetX, pageOffsetY;
};

// The dashes of each stroke, and the gaps between them. They are empty for a solid line, where the
// device says nothing, and for lengths of which no line can be made.
class XFALineStyles {
public:
    explicit XFALineStyles(XDCModelImpl* device);
    const std::vector<std::int32_t>& find(XFAStroke stroke) const;

private:
    std::map<xqString, std::vector<std::int32_t>> dashes_;
};

// In which steps a device wants each kind of length.
class XFADeviceUnits {
public:
    enum class Category {
        general,
        pageDimensions,
        linePlacement,
        lineDimensions,
        lineThickness,
        graphicPlacement,
        graphicDimensions,
        textPlacement,
        fontSize,
        arcPlacement,
        arcDimensions,
        rectanglePlacement,
        rectangleDimensions,
        color
    };
    struct Step {
        XFAUnit unit = XFAUnit::pt;
        double size = 1; // in that unit; one that isn't positive in the file is a point
    };
    struct Steps {
        Step horizontal, vertical;
        std::int32_t fractionDigits = 0;
        bool truncates = false;
    };

    // A category that nobody knows is told once as OutputError::unknownDeviceSetting, and ends the
    // reading.
    XFADeviceUnits(XDCModelImpl* device, XFALogMessengerImpl* messenger);
    const Steps& of(Category category) const { return steps_[static_cast<std::size_t>(category)]; }
    double toHorizontal(const xqMeasurement& length, Category category) const;
    double toVertical(const xqMeasurement& length, Category category) const;

private:
    std::array<Steps, 14> steps_;
};

// In steps of that many units.
double ToXFADeviceUnits(const xqMeasurement& length, XFAUnit unit, double size);
