/*
 * Reads CSS declarations into a TextStyle and writes a TextStyle as CSS. applyCSS cuts the text at
 * semicolons, then at the first colon, and hands name and value to applyDeclaration, which picks
 * the parser. Parsers of numbers and colours return nothing for what they can't read, and the
 * attribute then keeps its former value. Declarations are applied in their order, so a later one
 * wins. For the way back, difference strips what a base already says, and toCSS writes what a
 * style holds.
 */
#include "pellumo/ui/text_style.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/limits.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>

namespace pellumo::ui {
namespace {

constexpr std::string_view whiteSpace = " \t\r\n";

std::string_view trim(std::string_view text)
{
    const std::size_t start = text.find_first_not_of(whiteSpace);
    return start == text.npos ? std::string_view{}
                              : text.substr(start, text.find_last_not_of(whiteSpace) - start + 1);
}

// The parts between separators that stand in no quotes; empty parts are left out.
std::vector<std::string_view> split(std::string_view text, std::string_view separators)
{
    // The parts are views into the text and must not outlive it. Quotes stay on them.
    std::vector<std::string_view> parts;
    char quote = 0;
    std::size_t start = 0;
    // One step past the end closes the last part, even inside a quote that never ends. Cut at
    // semicolons, 'a;b';c gives 'a;b' and c.
    for (std::size_t i = 0; i <= text.size(); ++i) {
        if (i < text.size() && quote) {
            if (text[i] == quote)
                quote = 0;
        } else if (i < text.size() && (text[i] == '\'' || text[i] == '"')) {
            quote = text[i];
        } else if (i == text.size() || separators.find(text[i]) != separators.npos) {
            if (const auto part = trim(text.substr(start, i - start)); !part.empty())
                parts.push_back(part);
            start = i + 1;
        }
    }
    return parts;
}

// A number and what follows it.
std::optional<std::pair<double, std::string_view>> parseNumber(std::string_view text)
{
    if (text.starts_with('+'))
        text.remove_prefix(1);
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // from_chars also reads "inf" and "nan", which are no sizes; a family called Nancy would begin
    // with one.
    if (error != std::errc{} || !std::isfinite(number))
        return std::nullopt;
    return std::pair{number, text.substr(static_cast<std::size_t>(end - text.data()))};
}

std::optional<double> parseLength(std::string_view text)
{
    const auto number = parseNumber(text);
    if (!number)
        return std::nullopt;
    const auto [value, unit] = *number;
    // The unit is required: 16px gives 12 points, a bare 16 nothing. That lets applyFont tell a
    // size from a weight such as 700.
    for (const auto& [name, points] : std::initializer_list<std::pair<std::string_view, double>>{
             {"pt", 1}, {"in", 72}, {"cm", 72 / 2.54}, {"mm", 72 / 25.4}, {"pc", 12}, {"px", 0.75}})
        if (unit == name)
            return std::clamp<double>(value * points, -maxSize, maxSize);
    return std::nullopt;
}

std::optional<std::int32_t> parseWeight(std::string_view text)
{
    if (text == "normal")
        return 400;
    if (text == "bold")
        return 700;
    const auto number = parseNumber(text);
    // A remainder, as in "700x", refuses the whole. Fractions are cut off below: 550.5 gives 550.
    if (!number || !number->second.empty() || number->first < 100 || number->first > 900)
        return std::nullopt;
    return static_cast<std::int32_t>(number->first);
}

// "#rrggbb" or "rgb(r, g, b)".
std::optional<std::array<double, 3>> parseColor(const std::string& text)
{
    unsigned red = 0, green = 0, blue = 0;
    // The blanks in the pattern match none or several. "rgb" has to be in lower case, as
    // applyDeclaration makes it.
    if (std::sscanf(text.c_str(), "#%2x%2x%2x", &red, &green, &blue) != 3
        && std::sscanf(text.c_str(), "rgb(%u ,%u ,%u )", &red, &green, &blue) != 3)
        return std::nullopt;
    const auto part = [](unsigned value) { return std::min(value, 255U) / 255.0; };
    return std::array{part(red), part(green), part(blue)};
}

std::vector<std::string> parseFamilies(std::string_view text)
{
    std::vector<std::string> families;
    for (std::string_view family : split(text, ",")) {
        // A lone quote mark is left as it is: there is no second one to cut off, and size() - 2
        // would wrap round.
        if (family.size() >= 2 && (family.front() == '\'' || family.front() == '"'))
            family = family.substr(1, family.size() - 2);
        families.emplace_back(family);
    }
    return families;
}

// The parts come in any order; the words that are nothing else name the family.
void applyFont(TextStyle& style, std::string_view text)
{
    std::string families;
    // Size is tried before weight: 12pt/14pt gives 12, from the part before the slash, and 700,
    // without a unit, goes on to the weight. "normal" may mean several attributes and changes
    // none. Times New Roman ends up as one family, since its words are joined again before
    // parseFamilies.
    for (const std::string_view word : split(text, whiteSpace)) {
        const std::string lower = toASCIILower(word);
        if (lower == "italic" || lower == "oblique")
            style.posture = "italic";
        else if (lower == "normal")
            continue;
        else if (const auto size = parseLength(lower.substr(0, lower.find('/'))))
            style.size = size;
        else if (const auto weight = parseWeight(lower))
            style.weight = weight;
        else
            families += (families.empty() ? "" : " ") + std::string{word};
    }
    if (!families.empty())
        style.families = parseFamilies(families);
}

void applyVerticalAlign(TextStyle& style, const std::string& value)
{
    const auto shift = parseLength(value);
    // Both are set each time, so that a new value undoes an inherited one: -3pt gives sub and not
    // super, baseline neither.
    style.superscript = value == "super" || (shift && *shift > 0);
    style.subscript = value == "sub" || (shift && *shift < 0);
}

void applyDeclaration(TextStyle& style, const std::string& name, std::string_view text)
{
    // Keywords match in any case, but families and stretch are taken from `text`, which keeps
    // their capitals.
    const std::string value = toASCIILower(text);
    if (name == "font")
        applyFont(style, text);
    else if (name == "font-family")
        style.families = parseFamilies(text);
    else if (name == "font-size")
        style.size = parseLength(value) ? parseLength(value) : style.size;
    else if (name == "font-style")
        style.posture = value == "normal" ? "normal" : "italic";
    else if (name == "font-weight")
        style.weight = parseWeight(value) ? parseWeight(value) : style.weight;
    else if (name == "font-stretch")
        style.stretch = std::string{text};
    else if (name == "color")
        style.color = parseColor(value) ? parseColor(value) : style.color;
    else if (name == "text-align")
        style.alignment = value;
    else if (name == "text-decoration") {
        // As both are set, "none" removes inherited lines.
        style.underline = value.find("underline") != value.npos;
        style.strikethrough = value.find("line-through") != value.npos;
    } else if (name == "vertical-align")
        applyVerticalAlign(style, value);
}

std::string formatNumber(double number)
{
    char text[32];
    // to_chars writes the shortest form, with a point whatever the locale: 12.0 gives 12, and
    // 10.456 gives 10.46.
    const auto end = std::to_chars(text, text + sizeof text, std::round(number * 100) / 100).ptr;
    return {text, end};
}

}

void applyCSS(TextStyle& style, std::string_view declarations)
{
    for (const std::string_view declaration : split(declarations, ";"))
        if (const std::size_t colon = declaration.find(':'); colon != declaration.npos)
            applyDeclaration(style, toASCIILower(trim(declaration.substr(0, colon))),
                trim(declaration.substr(colon + 1)));
}

TextStyle difference(const TextStyle& style, const TextStyle& base)
{
    TextStyle different = style;
    const auto forget = [&](auto member) {
        // An attribute that only the base has is empty here as well, and so looks like an equal
        // one.
        if (style.*member == base.*member)
            different.*member = {};
    };
    // A new attribute of TextStyle needs a line here, or it would count as different even when
    // equal.
    forget(&TextStyle::alignment);
    forget(&TextStyle::families);
    forget(&TextStyle::size);
    forget(&TextStyle::posture);
    forget(&TextStyle::weight);
    forget(&TextStyle::stretch);
    forget(&TextStyle::color);
    forget(&TextStyle::underline);
    forget(&TextStyle::strikethrough);
    forget(&TextStyle::superscript);
    forget(&TextStyle::subscript);
    return different;
}

std::string toCSS(const TextStyle& style)
{
    std::string css;
    const auto declare = [&](const char* name, const std::string& value) {
        css += (css.empty() ? "" : ";") + std::string{name} + ":" + value;
    };
    if (!style.families.empty()) {
        std::string names;
        // Names with a blank get quotes, which parseFamilies takes off again.
        for (const std::string& family : style.families)
            names += (names.empty() ? "" : ",")
                + (family.find(' ') == family.npos ? family : "'" + family + "'");
        declare("font-family", names);
    }
    if (style.size)
        declare("font-size", formatNumber(*style.size) + "pt");
    if (style.posture)
        declare("font-style", *style.posture);
    if (style.weight)
        declare("font-weight", std::to_string(*style.weight));
    if (style.stretch)
        declare("font-stretch", *style.stretch);
    if (style.color) {
        // Room for #, six digits and the ending zero; the clamp keeps a part to two digits. 0.5
        // gives 127.5, rounded to 128 and written as 80.
        char color[8];
        const auto part = [](double value) {
            return static_cast<unsigned>(std::lround(std::clamp(value, 0.0, 1.0) * 255));
        };
        std::snprintf(color, sizeof color, "#%02X%02X%02X", part((*style.color)[0]),
            part((*style.color)[1]), part((*style.color)[2]));
        declare("color", color);
    }
    // One declaration carries both attributes. False is not the same as not said: it can be
    // written as "none", which ends an inherited line.
    if (style.underline || style.strikethrough) {
        std::string lines = style.underline.value_or(false) ? "underline" : "";
        if (style.strikethrough.value_or(false))
            lines += lines.empty() ? "line-through" : " line-through";
        declare("text-decoration", lines.empty() ? "none" : lines);
    }
    // Superscript wins if both are set. A false without a true beside it becomes baseline, which
    // undoes an inherited shift.
    if (style.superscript.value_or(false))
        declare("vertical-align", "super");
    else if (style.subscript.value_or(false))
        declare("vertical-align", "sub");
    else if (style.superscript || style.subscript)
        declare("vertical-align", "baseline");
    return css;
}

}
