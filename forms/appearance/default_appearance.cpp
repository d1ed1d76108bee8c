#include "forms/appearance/default_appearance.h"

#include "forms/appearance/default_resources.h"
#include "forms/fields/text_attributes.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pelu_support.h"

#include <string_view>

namespace {

std::string numberText(Fixed value)
{
    if (value % fixedOne == 0)
        return std::to_string(value / fixedOne);
    char digits[32];
    PeluSupport.fixedToString(value, digits, sizeof digits, 4);
    return digits;
}

void writeNumber(std::string& text, Fixed value, const char* textOperator)
{
    text.append(numberText(value)).append(" ").append(textOperator).append(" ");
}

void writeName(std::string& text, std::string_view name)
{
    static constexpr char hexDigits[] = "0123456789ABCDEF";
    text += '/';
    for (const char c : name) {
        const auto byte = static_cast<unsigned char>(c);
        if (byte <= 0x20 || byte >= 0x7F)
            continue;
        if (std::string_view{"%()<>[]{}/#"}.find(c) == std::string_view::npos)
            text += c;
        else
            text.append({'#', hexDigits[byte >> 4], hexDigits[byte & 15]});
    }
}

void writeColor(std::string& text, const ColorSpec& color, bool stroke)
{
    const int count = color.space == ColorSpec::gray ? 1 : color.space == ColorSpec::rgb ? 3 : 4;
    for (int i = 0; i < count; ++i)
        text.append(numberText(color.components[i])).append(" ");
    text.append(count == 1 ? (stroke ? "G" : "g")
            : count == 3   ? (stroke ? "RG" : "rg")
                           : (stroke ? "K" : "k"));
    text += ' ';
}

}

void NormalizeDAColors(TextAttributes& attributes)
{
    const ColorSpec black{};
    if (attributes.renderingMode == 1 || attributes.renderingMode == 3)
        attributes.fillColor = black;
    if (attributes.renderingMode == 0 || attributes.renderingMode == 3)
        attributes.strokeColor = black;
    for (ColorSpec* color : {&attributes.strokeColor, &attributes.fillColor})
        if (color->isSpace(ColorSpec::rgb) && !color->components[0] && !color->components[1]
            && !color->components[2])
            *color = black;
}

bool WriteDefaultAppearance(TextAttributes& attributes, std::string& text)
{
    if (attributes.renderingMode > 3 || attributes.quadding > 2 || attributes.font == Atom::none
        || attributes.fontSize < 0)
        return false;
    NormalizeDAColors(attributes);
    if (attributes.fontResource == Atom::none)
        attributes.fontResource = MapFontNameAlias(attributes.font);

    writeName(text, Core.getAtomString(attributes.fontResource));
    text += ' ';
    writeNumber(text, attributes.fontSize, "Tf");
    if (attributes.characterSpacing)
        writeNumber(text, attributes.characterSpacing, "Tc");
    if (attributes.wordSpacing)
        writeNumber(text, attributes.wordSpacing, "Tw");
    if (attributes.horizontalScaling != fixedFromInt(100))
        writeNumber(text, attributes.horizontalScaling, "Tz");
    if (attributes.leading)
        writeNumber(text, attributes.leading, "TL");
    if (attributes.rise)
        writeNumber(text, attributes.rise, "Ts");
    if (attributes.renderingMode != 0) {
        text.append(std::to_string(attributes.renderingMode)).append(" Tr ");
        writeColor(text, attributes.strokeColor, true);
    }
    if (attributes.renderingMode != 1)
        writeColor(text, attributes.fillColor, false);
    return true;
}
