#pragma once

#include "forms/fields/base/widget.h"
#include "forms/fields/support/type_defaults.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/values/text.h"

#include <optional>
#include <span>
#include <vector>

// The style stays as it is when the annotation is no widget of a field.
void ReadWidgetStyle(ViewDoc view, PDAnnot annotation, WidgetStyle& style);

// The style of the first of several widgets, and in what the others agree with it.
class CPropUtilsAppearance : public WidgetStyle {
public:
    struct Agreement {
        bool hasBorder = true;
        bool borderColor = true;
        bool borderStyle = true;
        bool borderWidth = true;
        bool hasFill = true;
        bool fillColor = true;
        bool textColor = true;
        bool font = true;
        bool size = true;
        bool nativeDigits = true;
        bool direction = true;
    };
    // The texts of the sizes on offer. The first is "as large as fits".
    static constexpr std::int32_t sizeList[] = {IDS_SIZE_AUTO, IDS_SIX, IDS_EIGHT, IDS_NINE,
        IDS_TEN, IDS_TENANDHALF, IDS_TWELVE, IDS_FOURTEEN, IDS_EIGHTEEN};

    CPropUtilsAppearance();

    // False without widgets, and after a host error; what was read until then stays.
    bool loadFromWidgets(ViewDoc view, std::span<const PDAnnot> widgets);
    bool loadTypeDefaults(Atom fieldType);
    bool isRightToLeft() const { return text.rightToLeftOptions & 1; }

    // Each ends by drawing the widget anew, which may run scripts.
    static void writeBorderColor(CWidget& widget, const ColorSpec& color);
    static void writeFillColor(CWidget& widget, const ColorSpec& color);
    static void writeTextColor(CWidget& widget, const ColorSpec& color);
    static void writeFont(CWidget& widget, Atom font);
    static void writeTextSize(CWidget& widget, Fixed size);
    static void writeBorderStyle(CWidget& widget, const BorderStyle& border);
    // Text at the edge where lines begin goes to the other one.
    static void writeDirection(CWidget& widget, bool rightToLeft);
    static void writeNativeDigits(CWidget& widget, char16_t zero);

    static int findSizeListEntry(Fixed size); // -1 when the list hasn't it
    static CAS::Text getSizeText(Fixed size); // that of the list, or else with one decimal
    // 0 for the automatic size; any other text gives 2 to 300 points.
    static Fixed parseSizeText(const CAS::Text& typed);

    std::vector<CAS::Text> digitSets;
    Agreement agreed;
};

// What is to change of a widget's rectangle, in page space. A width counts from the left edge and a
// height from the bottom, after those have moved, and they go before `right` and `top`.
struct RectEdit {
    std::optional<Fixed> left, bottom, right, top, width, height;
};
// A widget whose size changes is drawn anew, unless its author drew it.
void SetWidgetRect(CWidget& widget, const RectEdit& edit);
