#include "pellumo/security/drawn_words.h"

#include "pellumo/api/numeric_text.h"
#include "pellumo/core/atoms.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/lookups.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"

#include <algorithm>
#include <array>

namespace pellumo::security {
namespace {

using cos::Token;
using model::entryOf;

// A raised border and a round one have fewer lines. Letters can be drawn of such, too.
constexpr int mostLinesOfBorder = 16;

struct DrawnParts {
    int lines = 0, drawings = 0;
};

// A few drawings that draw each other many times would take years: they are a picture.
bool isPicture(CosObj drawing, DrawnParts& parts, int depth)
{
    constexpr int deepest = 8, mostDrawings = 100;
    constexpr std::array<std::string_view, 4> strokes{"l", "c", "v", "y"};
    if (depth > deepest || !model::isKind(drawing, CosKind::stream))
        return false;
    if (++parts.drawings > mostDrawings)
        return true;
    std::string content = cos::storedBytes(drawing);
    cos::decodeStreamData(drawing, content);
    const CosObj drawings = entryOf(entryOf(drawing, "Resources"_atom), "XObject"_atom);
    Atom name = Atom::none;
    cos::Lexer lexer{content};
    for (Token token = lexer.next(); token.kind != Token::Kind::end; token = lexer.next()) {
        if (token.kind == Token::Kind::name)
            name = findAtom(cos::decodeName(token.text));
        if (token.kind != Token::Kind::keyword)
            continue;
        if (std::ranges::find(strokes, token.text) != strokes.end()
            && ++parts.lines > mostLinesOfBorder)
            return true;
        if (token.text == "BI" || token.text == "sh")
            return true;
        if (token.text == "Do")
            if (const CosObj part = entryOf(drawings, name);
                cos::hasName(part, "Subtype", "Image") || isPicture(part, parts, depth + 1))
                return true;
    }
    return false;
}

}

CosObj drawingOf(CosObj annotation)
{
    const CosObj drawing = entryOf(entryOf(annotation, "AP"_atom), "N"_atom);
    return model::isDictionary(drawing)
        ? entryOf(drawing, model::nameOf(entryOf(annotation, "AS"_atom)))
        : drawing;
}

DrawnWords::DrawnWords(CosObj annotation)
{
    const CosObj drawing = drawingOf(annotation);
    std::u16string letters;
    for (const fonts::ShownText& each : fonts::textsShownBy(drawing))
        letters += each.text;
    std::erase_if(letters, [](char16_t letter) { return letter <= u' ' || letter == u'\u00A0'; });
    text = script::toUTF8(letters);
    DrawnParts parts;
    hasPicture = isPicture(drawing, parts, 0);
}

namespace {

// Nothing for what has no digits, or has them apart.
std::string amountIn(const std::string& text, char decimalSign)
{
    const std::size_t first = text.find_first_of("-(0123456789"),
                      last = text.find_last_of(")0123456789");
    std::string amount;
    for (std::size_t i = first; i <= last && last != text.npos; ++i)
        if (text[i] == decimalSign)
            amount += '.';
        else if (text[i] != '.' && text[i] != ',' && text[i] != '\'')
            amount += text[i];
    return amount;
}

// What another program has drawn without the form's own format: 1222 for "EUR 1,222.00".
bool isFormattedFrom(const std::string& formatted, const std::string& plain)
{
    return readNumericText(plain)
        && (isSameValue(amountIn(formatted, '.'), plain)
            || isSameValue(amountIn(formatted, ','), plain));
}

}

bool DrawnWords::isSame(const DrawnWords& other) const
{
    return hasPicture == other.hasPicture
        && (isSameValue(text, other.text) || isFormattedFrom(text, other.text)
            || isFormattedFrom(other.text, text));
}

}
