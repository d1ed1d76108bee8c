/*
 * Reads and writes the look of new fields in one preferences section for each field type, such as
 * "Tx Properties". ReadTypeAppearanceDefaults builds a WidgetStyle from the stored keys and falls
 * back key by key on values that depend on the type. The Store functions write the value lists
 * that the readers' format strings describe, so both sides have to change together. Reading can
 * also write: readBorder stores the border it had to make up, even when StoreBorderDefault is what
 * called it.
 */
#include "forms/fields/support/type_defaults.h"

#include "forms/host/preferences/preferences.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <string_view>

namespace {

bool isMark(Atom type)
{
    return type == "CheckBox"_atom || type == "RadioButton"_atom;
}

ColorSpec gray(Fixed level)
{
    return {ColorSpec::gray, {level}};
}

ColorSpec readColor(Atom type, const char* key, const ColorSpec& fallback)
{
    // The first value says whether the colour is transparent; red, green and blue follow, from 0
    // to 65535. "N 65535 0 0" is opaque red, and components that a shorter value lacks read as 0.
    const StoredDefault stored{type, key, "bddd"};
    if (!stored)
        return fallback;
    const auto component
        = [&](int index) { return static_cast<std::uint16_t>(stored.get<std::int32_t>(index)); };
    return stored.get<bool>(0) ? ColorSpec{ColorSpec::transparent}
                               : RGB16ToColor({component(1), component(2), component(3)});
}

void writeBorder(Atom type, const BorderStyle& border)
{
    WritePref(TypeDefaultsSection(type).c_str(), "Border",
        {static_cast<std::int32_t>(border.style), border.width});
}

BorderStyle readBorder(Atom type)
{
    // A style outside the range from solid to underline is forced to the nearer end before it is
    // cast to unsigned, so a negative number becomes solid. The width isn't limited here.
    if (const StoredDefault stored{type, "Border", "dd"})
        return {static_cast<std::uint32_t>(std::clamp<std::int32_t>(
                    stored.get<std::int32_t>(0), BorderStyle::solid, BorderStyle::underline)),
            static_cast<std::int16_t>(stored.get<std::int32_t>(1))};
    const BorderStyle border{type == "RadioButton"_atom ? BorderStyle::inset : BorderStyle::solid};
    writeBorder(type, border);
    return border;
}

Atom readFont(Atom type)
{
    if (const StoredDefault stored{type, "TextFont", "s"})
        return AtomFromText(stored.get<FormString>(0));
    constexpr std::pair<std::string_view, const char*> byLanguage[] = {
        {"JPN", "HeiseiMin-W3-UniJIS-UCS2-H"},
        {"CHS", "STSong-Light-UniGB-UCS2-H"},
        {"CHT", "MSung-Light-UniCNS-UCS2-H"},
        {"KOR", "HYSMyeongJo-Medium-UniKS-UCS2-H"},
    };
    // The language outranks the type: under "JPN" even a CheckBox without a stored font gets the
    // HeiseiMin font and not ZapfDingbats.
    for (const auto& [language, font] : byLanguage)
        if (language == PeluView.getAppLanguage())
            return Core.atomFromString(font);
    if (type == "Button"_atom)
        return "Helvetica-Bold"_atom;
    return isMark(type) ? "ZapfDingbats"_atom : "Helvetica"_atom;
}

}

std::string TypeDefaultsSection(Atom type)
{
    return Core.getAtomString(type) + std::string{" Properties"};
}

StoredDefault::StoredDefault(Atom type, const char* key, const char* format)
    : values_{ReadPref(TypeDefaultsSection(type).c_str(), key, format)}
{
}

WidgetStyle ReadTypeAppearanceDefaults(Atom type)
{
    const ColorSpec none{ColorSpec::transparent};
    const bool isBare = type == "Tx"_atom || type == "Sig"_atom;
    WidgetStyle style;
    style.borderColor = readColor(type, "BorderColor", isMark(type) ? gray(0) : none);
    style.border = readBorder(type);
    // Levels are Fixed numbers in which fixedOne is white. 0xC0C0 is 49344 / 65536, about 0.753, a
    // light gray for buttons.
    style.fillColor = readColor(
        type, "BkgndColor", isBare ? none : gray(type == "Button"_atom ? 0xC0C0 : fixedOne));

    TextAttributes& text = style.text;
    text.fillColor = readColor(type, "TextColor", gray(0));
    text.font = readFont(type);
    // Without a stored size, marks and the bare types keep the size that a new TextAttributes has;
    // the other types get the one for the language of the user interface.
    if (const StoredDefault size{type, "TextSize", "x"})
        text.fontSize = PeluSupport.floatToFixed(size.get<double>(0));
    else if (!isMark(type) && !isBare)
        text.fontSize = GetDefaultTextSizeForUILanguage();
    if (const StoredDefault digits{type, "NativeDigits", "d"})
        text.nativeZeroDigit = static_cast<std::uint16_t>(digits.get<std::int32_t>(0));
    // An absent key reads as 0, so the options are always assigned, unlike the digits above, which
    // keep their initial value.
    text.rightToLeftOptions
        = static_cast<std::uint16_t>(StoredDefault{type, "APOptions", "d"}.get<std::int32_t>(0));
    return style;
}

void StoreColorDefault(Atom type, const char* key, const ColorSpec& color)
{
    // A colour without an RGB form is written with the components of an empty RGB16. For a
    // transparent one readColor never looks at them.
    const RGB16 rgb = ColorToRGB16(color).value_or(RGB16{});
    WritePref(TypeDefaultsSection(type).c_str(), key,
        {color.isSpace(ColorSpec::transparent), std::int32_t{rgb.red}, std::int32_t{rgb.green},
            std::int32_t{rgb.blue}});
}

void StoreBorderDefault(Atom type, const BorderStyle& border)
{
    // Read before anything is written, so that a part that isn't given can be filled in. With "3
    // 1" stored, keepStyle and width 2 give "3 2"; dashed with keepWidth then gives "1 2".
    const BorderStyle stored = readBorder(type);
    writeBorder(type,
        {border.style == BorderStyle::keepStyle ? stored.style : border.style,
            border.width > 0 ? border.width : stored.width});
}

void StoreTextSizeDefault(Atom type, Fixed size)
{
    // Stored as a real number of points: a Fixed of 786432 becomes 12.0, and reading turns it back
    // with floatToFixed.
    WritePref(
        TypeDefaultsSection(type).c_str(), "TextSize", {static_cast<double>(size) / fixedOne});
}

void StoreTextFontDefault(Atom type, Atom font)
{
    WritePref(TypeDefaultsSection(type).c_str(), "TextFont", {TextFromAtom(font)});
}

void StoreNativeDigitsDefault(Atom type, std::uint32_t zeroDigit)
{
    WritePref(
        TypeDefaultsSection(type).c_str(), "NativeDigits", {static_cast<std::int32_t>(zeroDigit)});
}

void StoreAPOptionsDefault(Atom type, std::uint32_t options)
{
    WritePref(TypeDefaultsSection(type).c_str(), "APOptions", {static_cast<std::int32_t>(options)});
}
