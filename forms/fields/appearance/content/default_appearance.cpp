/*
 * Reads, repairs, writes and edits default appearance strings. Full reading goes through
 * ContentOpParser, which fills a TextAttributes; a string that it refuses is taken apart and
 * rebuilt operator by operator. Finding, resizing and renaming the font need no full parse: they
 * share one pass over the tokens that hands the operands of Tf to a callback, and all other bytes
 * stay as they were.
 */
#include "forms/fields/appearance/content/default_appearance.h"

#include "forms/fields/appearance/content/content_op_parser.h"
#include "forms/fields/appearance/content/content_scanner.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/base/text_attributes.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/limits.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

namespace {

// A value without a fraction is printed as an integer, so 786432, which is 12 in 16.16, gives
// "12". Others go through the host's conversion.
std::string numberText(Fixed value)
{
    if (value % fixedOne == 0)
        return std::to_string(value / fixedOne);
    char digits[32];
    PeluSupport.fixedToString(value, digits, sizeof digits, 4);
    return digits;
}

// The blank at the end lets the next operator be appended directly.
void writeNumber(std::string& text, Fixed value, const char* textOperator)
{
    text.append(numberText(value)).append(" ").append(textOperator).append(" ");
}

// No colour becomes white.
void writeColor(std::string& text, const ColorSpec& color, bool fill)
{
    // CMYK with every component zero is no ink at all, hence white.
    text += ColorToOperatorText(
        color.isSpace(ColorSpec::transparent) ? ColorSpec{ColorSpec::cmyk} : color, fill);
}

// `choose` picks one of the operands of each Tf, name and size, or none.
template <class Choose>
std::string replaceInFontOperators(
    std::string_view text, std::string_view replacement, Choose choose)
{
    std::string result;
    std::size_t copied = 0;
    std::string_view name, size;
    // After each token the last two move up, so at Tf `name` and `size` hold the two tokens before
    // it. A Tf with fewer than two tokens before it is passed over.
    for (ContentScanner scanner{text}; scanner.next();
         name = std::exchange(size, scanner.token())) {
        const std::string_view chosen
            = scanner.token() == "Tf" && !name.empty() ? choose(name, size) : std::string_view{};
        if (chosen.empty())
            continue;
        // The choice has to be a view into `text` itself, since its place is found from its
        // address; a copy would give a meaningless offset. In "/Helv 0 Tf" the chosen "0" starts
        // at 6: "/Helv " is copied, the replacement follows, and copying goes on at 7.
        const auto start = static_cast<std::size_t>(chosen.data() - text.data());
        result.append(text, copied, start - copied).append(replacement);
        copied = start + chosen.size();
    }
    // The rest after the last replacement. When nothing was chosen this is the whole string,
    // unchanged.
    return result.append(text, copied);
}

// "12,5" and "1e1", as some programs write it; automatic for what is no number.
Fixed readSize(std::string_view operand)
{
    std::string number{operand};
    // "12,5" becomes 12.5 and so 819200 in 16.16. A size below zero ends as 0, which means
    // automatic, and one above maxSize as maxSize.
    std::ranges::replace(number, ',', '.');
    const std::optional<double> size = readNumericText(number);
    return size ? static_cast<Fixed>(std::clamp(*size, 0.0, double{maxSize}) * fixedOne) : 0;
}

// What can be read of it, and the font that it names.
std::string mendDefaultAppearance(CosDoc document, std::string_view text)
{
    Atom font = Atom::none;
    Fixed size = 0;
    // Run only for what the callback notes; the returned string is dropped. Each Tf overwrites the
    // one before, so the last font and size win.
    replaceInFontOperators(text, {}, [&](std::string_view name, std::string_view operand) {
        font = ReadPDFName(name);
        size = readSize(operand);
        return std::string_view{};
    });
    std::string mended, operation;
    for (ContentScanner scanner{text}; scanner.next();) {
        (operation += scanner.token()) += ' ';
        // Operands gather until a token that starts with a letter, which is taken as their
        // operator. Operands left at the end without one are dropped.
        if (!isASCIILetter(scanner.token().front()))
            continue;
        TextAttributes attributes;
        const CosObj string = Cos.newString(
            document, false, operation.data(), static_cast<std::int32_t>(operation.size()));
        // Each operator is parsed alone, into attributes that are thrown away, so one that raises
        // an error costs only itself and not its neighbours. Tf is left out here because a single
        // one is written at the end.
        if (scanner.token() != "Tf"
            && !tryHost([&] { ContentOpParser{}.parseInto(string, attributes); }))
            mended += operation;
        operation.clear();
    }
    // What was kept ends in a blank, so the name can follow at once. For "0 g" without any Tf the
    // result is "0 g ", the name for Helvetica, and " 0 Tf".
    AppendPDFName(mended, font == Atom::none ? MapFontNameAlias("Helvetica"_atom) : font);
    return mended.append(" ").append(numberText(size)).append(" Tf");
}

}

TextAttributes DefaultTextAttributes()
{
    TextAttributes attributes;
    attributes.font = "Helvetica"_atom;
    return attributes;
}

void ParseDefaultAppearance(CosObj string, TextAttributes& attributes)
{
    // Done before anything can fail, so nothing of the caller's earlier attributes stays, even
    // when an error is raised. The font resource is none from here on unless the string sets it,
    // which the last check relies on.
    attributes = DefaultTextAttributes();
    if (Cos.getObjectType(string) != CosKind::string)
        raiseHostError(errBadParameter);
    ContentOpParser{}.parseInto(string, attributes);
    if (attributes.fontResource == Atom::none)
        raiseHostError(errNoDAFont);
}

CosObj CompleteDefaultAppearance(CosDoc document, CosObj string)
{
    // Stands in for an object that is no string; mending then adds the font.
    std::string text = "0 g";
    if (Cos.getObjectType(string) == CosKind::string) {
        std::int32_t length = 0;
        const char* bytes = Cos.getStringBytes(string, &length);
        text.assign(bytes, static_cast<std::size_t>(length));
        TextAttributes attributes;
        // A string that parses and names a font is given back as the same object. Only the others
        // are replaced by a new string.
        if (!tryHost([&] { ParseDefaultAppearance(string, attributes); }))
            return string;
    }
    text = mendDefaultAppearance(document, text);
    return Cos.newString(document, false, text.data(), static_cast<std::int32_t>(text.size()));
}

void NormalizeDAColors(TextAttributes& attributes)
{
    const ColorSpec black{};
    // Mode 0 only fills, 1 only strokes, 2 does both and 3 paints nothing, so 3 loses both
    // colours.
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
    // Checked before anything is changed, so on false both arguments are as they were. Quadding
    // isn't written into the string, but a value beyond 2 is refused all the same. Modes above 3
    // would also clip.
    if (attributes.renderingMode > 3 || attributes.quadding > 2 || attributes.font == Atom::none
        || attributes.fontSize < 0)
        return false;
    NormalizeDAColors(attributes);
    if (attributes.fontResource == Atom::none)
        attributes.fontResource = MapFontNameAlias(attributes.font);

    AppendPDFName(text, attributes.fontResource);
    text += ' ';
    writeNumber(text, attributes.fontSize, "Tf");
    // From here on a parameter is written only when it differs from what PDF starts with: 100 for
    // the horizontal scaling, 0 for the others.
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
    // Fill is the initial mode and needs no Tr. Mode 1 gets just the stroke colour, mode 0 just
    // the fill colour, and 2 and 3 get both.
    if (attributes.renderingMode != 0) {
        text.append(std::to_string(attributes.renderingMode)).append(" Tr ");
        writeColor(text, attributes.strokeColor, false);
    }
    if (attributes.renderingMode != 1)
        writeColor(text, attributes.fillColor, true);
    return true;
}

Atom FindDAFont(std::string_view text)
{
    Atom font = Atom::none;
    replaceInFontOperators(text, {}, [&](std::string_view name, std::string_view) {
        font = ReadPDFName(name);
        return std::string_view{};
    });
    return font;
}

std::string SetDAFontSize(std::string_view text, Fixed size)
{
    char digits[31];
    PeluSupport.fixedToString(size, digits, sizeof digits, 4);
    return replaceInFontOperators(text, digits, [](std::string_view, std::string_view operand) {
        // An operand made only of signs, zeros and points is zero: "0", "0.0" and "-0" are
        // replaced, while "10" stays because of its 1. This holds for each Tf in the string.
        const bool isZero = operand.find_first_not_of("+-0.") == operand.npos;
        return isZero ? operand : std::string_view{};
    });
}

std::string RenameDAFont(std::string_view text, Atom from, Atom to)
{
    std::string name;
    AppendPDFName(name, to);
    return replaceInFontOperators(text, name, [&](std::string_view operand, std::string_view) {
        // Names are compared as atoms, but the operand is returned as it was spelled, so its whole
        // spelling gives way to the new name.
        return ReadPDFName(operand) == from ? operand : std::string_view{};
    });
}
