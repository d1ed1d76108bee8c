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
#include "pellumo/support/support.h"

#include <algorithm>
#include <array>
#include <vector>

namespace pellumo::security {
namespace {

using cos::Token;
using model::entryOf;

// A raised border and a round one have fewer lines. Letters can be drawn of such, too.
constexpr int mostLinesOfBorder = 16;

struct DrawnParts {
    int lines = 0, drawings = 0;
    bool hasLetters = false, hasDarkLetters = false;
};

// The colour of letters, while content is read.
class LetterColour {
public:
    // False for what is no operand.
    bool takeOperand(const Token& token)
    {
        if (token.kind == Token::Kind::integer || token.kind == Token::Kind::real)
            operands_.push_back(support::stringToFixed(std::string{token.text}.c_str()));
        return token.kind != Token::Kind::keyword;
    }
    void apply(const Token& token)
    {
        constexpr std::array<std::string_view, 5> colours{"g", "rg", "k", "sc", "scn"};
        if (token.text == "q" && states_.size() < mostStates)
            states_.push_back(states_.back());
        else if (token.text == "Q" && states_.size() > 1)
            states_.pop_back();
        else if (token.text == "Tr" && !operands_.empty())
            states_.back().isInvisible = operands_.back() == 3 * fixedOne;
        else if (std::ranges::find(colours, token.text) != colours.end() && !operands_.empty())
            states_.back().isPale = std::ranges::all_of(operands_, [&](Fixed part) {
                constexpr Fixed palest = fixedOne / 10;
                return operands_.size() == 4 ? part <= palest : part >= fixedOne - palest;
            });
        operands_.clear();
    }
    bool isDark() const { return !states_.back().isPale && !states_.back().isInvisible; }

private:
    static constexpr std::size_t mostStates = 1000;
    struct State {
        bool isPale = false, isInvisible = false;
    };
    std::vector<State> states_{{}};
    std::vector<Fixed> operands_;
};

// A few drawings that draw each other many times would take years: they are a picture.
bool isPicture(CosObj drawing, DrawnParts& parts, int depth)
{
    constexpr int deepest = 8, mostDrawings = 100;
    constexpr std::array<std::string_view, 4> strokes{"l", "c", "v", "y"},
        texts{"Tj", "TJ", "'", "\""};
    if (depth > deepest || !model::isKind(drawing, CosKind::stream))
        return false;
    if (++parts.drawings > mostDrawings)
        return true;
    std::string content = cos::storedBytes(drawing);
    cos::decodeStreamData(drawing, content);
    const CosObj drawings = entryOf(entryOf(drawing, "Resources"_atom), "XObject"_atom);
    Atom name = Atom::none;
    LetterColour colour;
    cos::Lexer lexer{content};
    for (Token token = lexer.next(); token.kind != Token::Kind::end; token = lexer.next()) {
        if (token.kind == Token::Kind::name)
            name = findAtom(cos::decodeName(token.text));
        if (colour.takeOperand(token))
            continue;
        colour.apply(token);
        if (std::ranges::find(texts, token.text) != texts.end()) {
            parts.hasLetters = true;
            parts.hasDarkLetters |= colour.isDark();
        }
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
    isPale = !hasPicture && parts.hasLetters && !parts.hasDarkLetters;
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
