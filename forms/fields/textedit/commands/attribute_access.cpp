/*
 * Reads and writes attributes of the selected text through an interactive context, and turns font
 * sizes into text and back. The writers pass their values to setAttribute, and the readers go
 * through ReadAttribute, where a failed read becomes an empty optional; each caller then maps that
 * to its own answer, such as off, Atom::none or 0. Nothing is kept between calls.
 */
#include "forms/fields/textedit/commands/attribute_access.h"

#include "forms/util/values/color_spec.h"
#include "pellumo/api/core.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

bool isLine(TextAttributeId id)
{
    // The kinds of line must stay next to each other in the enumeration. They carry a code, where
    // other attributes that are switched on and off carry a flag.
    return id >= TextAttributeId::lineThrough && id <= TextAttributeId::overline;
}

}

std::optional<TextAttributeValue> ReadAttribute(PLTSInteractiveContext& context, TextAttributeId id)
{
    TextAttributeValue value;
    return context.getAttribute(id, value) ? std::optional{value} : std::nullopt;
}

bool IsAttributeOn(PLTSInteractiveContext& context, TextAttributeId id)
{
    const auto value = ReadAttribute(context, id);
    return value && (isLine(id) ? value->code != 0 : value->flag != 0);
}

bool HasAttributeCode(PLTSInteractiveContext& context, TextAttributeId id, std::int8_t code)
{
    const auto value = ReadAttribute(context, id);
    return value && value->code == code;
}

void ToggleAttribute(PLTSInteractiveContext& context, TextAttributeId id)
{
    if (!isLine(id)) {
        const auto value = ReadAttribute(context, id);
        return context.setAttribute(id, {.flag = value && !value->flag});
    }
    // A line of any kind counts as on, so toggling a double underline removes it instead of making
    // it single.
    const std::int8_t single = id == TextAttributeId::lineThrough ? 1 : 2;
    context.setAttribute(id, {.code = IsAttributeOn(context, id) ? std::int8_t{0} : single});
}

Atom ReadTypeface(PLTSInteractiveContext& context)
{
    const auto value = ReadAttribute(context, TextAttributeId::typeface);
    return value ? CAS::Text::own(value->typeface).toAtom() : Atom::none;
}

void WriteTypeface(PLTSInteractiveContext& context, Atom typeface)
{
    if (typeface == Atom::none)
        return;
    const CAS::Text name = CAS::Text::fromBytes(Core.getAtomString(typeface));
    // Only the handle is passed, so name has to live until the call is over.
    context.setAttribute(TextAttributeId::typeface, {.typeface = name.handle()});
}

std::optional<HostColor> ReadTextColor(PLTSInteractiveContext& context)
{
    const auto value = ReadAttribute(context, TextAttributeId::color);
    if (!value)
        return std::nullopt;
    return HostColor{ColorSpec::rgb, {value->color.red, value->color.green, value->color.blue}};
}

void WriteTextColor(PLTSInteractiveContext& context, const HostColor& color)
{
    if (color.space == ColorSpec::transparent)
        return;
    ColorSpec spec{static_cast<ColorSpec::Space>(color.space)};
    std::ranges::copy(color.components, spec.components);
    // Text colours are written as RGB whatever space they come in, which lets ReadTextColor label
    // what it reads as RGB.
    spec.convertToSpace(ColorSpec::rgb);
    const Fixed* const rgb = spec.components;
    context.setAttribute(
        TextAttributeId::color, {.color = {ColorSpec::rgb, rgb[0], rgb[1], rgb[2]}});
}

double ReadFontSize(PLTSInteractiveContext& context)
{
    const auto value = ReadAttribute(context, TextAttributeId::size);
    return value ? value->size : 0;
}

CAS::Text FormatFontSize(double size)
{
    char digits[64] = {};
    if (size != 0) {
        // Whole sizes get no decimals and others two: 12 gives "12" and 12.5 gives "12.50".
        // std::to_chars writes no terminator, so the last byte of the zeroed buffer is held back.
        std::to_chars(digits, std::end(digits) - 1, size, std::chars_format::fixed,
            std::floor(size) == size ? 0 : 2);
    }
    return CAS::Text::fromBytes(digits);
}

double ParseFontSize(const CAS::Text& text)
{
    constexpr double smallest = 4, largest = 300;
    const std::string bytes = text.utf8();
    // std::from_chars takes neither leading blanks nor a plus sign. Without the minimum, a text of
    // nothing else would give npos as its start.
    const std::size_t start = std::min(bytes.find_first_not_of(" \t+"), bytes.size());
    double size = 0;
    // When there is no number, size keeps its 0. Reading stops at the first character that doesn't
    // fit, so "12,5" gives 12.
    std::from_chars(bytes.data() + start, bytes.data() + bytes.size(), size);
    // The limits hold for whatever was read, so 2 becomes 4 and 500 becomes 300. "inf" does parse,
    // which is why it has to be turned into 0 here.
    return size == 0 || !std::isfinite(size) ? 0 : std::clamp(size, smallest, largest);
}
