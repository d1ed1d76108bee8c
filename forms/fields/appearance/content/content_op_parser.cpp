/*
 * Reads a content string token by token and carries what its operators say into a TextAttributes.
 * Operands gather in operands_ until an operator word arrives; apply then looks the word up in a
 * table, and the handler found there takes its operands and stores them. Since operands come off
 * the back of operands_, a handler has to ask for them in the reverse of their written order.
 * Errors are raised to the caller from wherever they occur, and attributes set before that point
 * keep their new values.
 */
#include "forms/fields/appearance/content/content_op_parser.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/limits.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <string_view>

namespace {

// Closes the stream on every way out.
class OpenContent {
public:
    explicit OpenContent(CosObj string)
    {
        std::int32_t length = 0;
        const char* bytes = Cos.getStringBytes(string, &length);
        stream_ = PeluSupport.openMemoryReadStream(bytes, static_cast<std::uint32_t>(length));
    }
    ~OpenContent() { PeluSupport.closeStream(stream_); }
    // A copy would close the same stream a second time.
    OpenContent(const OpenContent&) = delete;
    OpenContent& operator=(const OpenContent&) = delete;

    operator ByteStream() const { return stream_; }

private:
    ByteStream stream_;
};

}

// A plain function pointer keeps the table in apply constant, so the handlers must be lambdas
// without captures.
struct ContentOpParser::Operator {
    std::string_view name;
    void (*apply)(ContentOpParser& parser, TextAttributes& attributes);
};

void ContentOpParser::parseInto(CosObj string, TextAttributes& attributes)
{
    // An earlier parse may have ended with operands left over, by an error or because no operator
    // followed them.
    operands_.clear();
    const OpenContent content{string};
    ContentToken token;
    for (;;) {
        PDModel.readContentToken(content, &token);
        switch (token.type) {
        case ContentToken::end:
            return;
        case ContentToken::integer:
            operands_.push_back(token.number);
            break;
        case ContentToken::real:
            // Both kinds of number come from the same token field. The Real wrapper is what later
            // tells 2.0 from 2, which matters to Tr.
            operands_.push_back(Real{token.number});
            break;
        case ContentToken::string:
            operands_.push_back(Other{});
            break;
        case ContentToken::bracket: // so the items of an array are operands themselves
            break;
        case ContentToken::keyword: {
            const std::string_view word = token.bytes;
            if (word == "<<") {
                // word looks into the token's bytes, and skipDictionary reads on into the same
                // token, so word must not be used after this call. The whole dictionary then
                // counts as one operand.
                skipDictionary(content, token);
                operands_.push_back(Other{});
            } else if (word == "true" || word == "false" || word == "null") {
                operands_.push_back(Other{});
            } else if (word.starts_with('/')) {
                // Without the slash, so that /Helv becomes the atom Helv.
                operands_.push_back(Core.atomFromString(token.bytes + 1));
            } else {
                apply(token.bytes, attributes);
            }
            break;
        }
        }
    }
}

// To its end, with all that it holds.
void ContentOpParser::skipDictionary(ByteStream content, ContentToken& token)
{
    // The opening << has been read already, so depth starts at 1. In << /A [1 2] /B << /C 3 >> >>
    // the array is one value, the inner dictionary takes depth to 2, and the two closings bring it
    // to 0.
    bool isKey = true;
    int arrays = 0;
    for (std::int64_t depth = 1; depth > 0;) {
        PDModel.readContentToken(content, &token);
        if (token.type == ContentToken::end)
            return;
        if (token.type == ContentToken::bracket)
            arrays += *token.bytes == '[' ? 1 : -1;
        const std::string_view word = token.type == ContentToken::keyword ? token.bytes : "";
        // Inside an array nothing is a key, and dictionaries there do not count towards depth. The
        // last closing bracket brings arrays back to 0 and goes on from here as the value that the
        // array is.
        if (arrays > 0)
            continue;
        // A >> stands where a key could stand and passes this test, because it comes as a keyword
        // too.
        if (isKey && word.empty())
            raiseHostError(dictionaryKeyIsNoName);
        if (word == ">>")
            --depth;
        else if (word == "<<" && !isKey)
            ++depth;
        // A dictionary that begins or ends is followed by a key, like every value.
        isKey = word == ">>" || !isKey;
    }
}

// With no operand left the result is Other, so callers notice a missing operand by the same type
// check as a wrong one.
ContentOpParser::Operand ContentOpParser::take()
{
    if (operands_.empty())
        return Other{};
    const Operand operand = operands_.back();
    operands_.pop_back();
    return operand;
}

Fixed ContentOpParser::takeNumber()
{
    const Operand operand = take();
    if (const auto* real = std::get_if<Real>(&operand))
        return real->value;
    const auto* integer = std::get_if<std::int32_t>(&operand);
    if (!integer)
        raiseHostError(noNumber);
    constexpr std::int32_t largest = 0x7FFF;
    // Integers outside -32767 to 32767 go to the ends of the Fixed range instead of through
    // fixedFromInt: 40000 gives the largest Fixed, -40000 the smallest.
    if (*integer > largest)
        return std::numeric_limits<Fixed>::max();
    return *integer < -largest ? std::numeric_limits<Fixed>::min() : fixedFromInt(*integer);
}

void ContentOpParser::takeColor(ColorSpec& color, ColorSpec::Space space, int count)
{
    // Filled from the last component down: 1 0 0.5 rg sets components[2] to 0.5 first and
    // components[0] to 1 last. The local copy keeps the caller's colour whole if an operand turns
    // out to be no number.
    ColorSpec taken{space};
    while (count-- > 0)
        taken.components[count] = takeNumber();
    color = taken;
}

void ContentOpParser::takeComponents(ColorSpec& color)
{
    // These operators do not tell how many components they have, so every waiting operand counts,
    // also those an earlier operator left. The colour keeps its space.
    std::size_t count = operands_.size();
    if (count != 1 && count != 3 && count != 4) {
        operands_.clear();
        raiseHostError(wrongComponentCount);
    }
    while (count-- > 0)
        color.components[count] = takeNumber();
}

void ContentOpParser::apply(const char* name, TextAttributes& attributes)
{
    using Parser = ContentOpParser;
    using Look = TextAttributes;
    // Static, so that the handlers can use it without capturing it.
    static constexpr auto sizeOf
        = [](Fixed number) { return limited(number, fixedFromInt(maxSize)); };
    // For operators that are known but set nothing here. Dropping the operands keeps them from a
    // later operator; [3 2] 0 d would otherwise leave three numbers behind.
    constexpr auto ignore = [](Parser& parser, Look&) { parser.operands_.clear(); };
    static constexpr Operator operators[] = {
        {"g", [](Parser& p, Look& look) { p.takeColor(look.fillColor, ColorSpec::gray, 1); }},
        {"G", [](Parser& p, Look& look) { p.takeColor(look.strokeColor, ColorSpec::gray, 1); }},
        {"rg", [](Parser& p, Look& look) { p.takeColor(look.fillColor, ColorSpec::rgb, 3); }},
        {"RG", [](Parser& p, Look& look) { p.takeColor(look.strokeColor, ColorSpec::rgb, 3); }},
        {"k", [](Parser& p, Look& look) { p.takeColor(look.fillColor, ColorSpec::cmyk, 4); }},
        {"K", [](Parser& p, Look& look) { p.takeColor(look.strokeColor, ColorSpec::cmyk, 4); }},
        {"sc", [](Parser& p, Look& look) { p.takeComponents(look.fillColor); }},
        {"SC", [](Parser& p, Look& look) { p.takeComponents(look.strokeColor); }},
        {"Tc", [](Parser& p, Look& look) { look.characterSpacing = sizeOf(p.takeNumber()); }},
        {"Tw", [](Parser& p, Look& look) { look.wordSpacing = sizeOf(p.takeNumber()); }},
        {"Tz", [](Parser& p, Look& look) { look.horizontalScaling = sizeOf(p.takeNumber()); }},
        {"TL", [](Parser& p, Look& look) { look.leading = sizeOf(p.takeNumber()); }},
        {"Ts", [](Parser& p, Look& look) { look.rise = sizeOf(p.takeNumber()); }},
        {"TD",
            [](Parser& p, Look& look) {
                // The vertical move is the last operand, and the leading is its negative: 0 -14 TD
                // gives a leading of 14. The horizontal move is taken just to remove it.
                look.leading = -sizeOf(p.takeNumber());
                p.takeNumber();
            }},
        {"Tf",
            [](Parser& p, Look& look) {
                look.fontSize = sizeOf(p.takeNumber());
                const Operand font = p.take();
                if (!std::holds_alternative<Atom>(font))
                    raiseHostError(errBadParameter);
                look.fontResource = std::get<Atom>(font);
            }},
        {"Tm",
            [](Parser& p, Look& look) {
                FixedMatrix& m = look.matrix;
                // The operands are written as a b c d h v, hence the reversed list.
                for (Fixed* number : {&m.v, &m.h, &m.d, &m.c, &m.b, &m.a})
                    *number = p.takeNumber();
            }},
        {"Tr",
            [](Parser& p, Look& look) {
                // Needs an integer operand: 2 Tr is accepted, 2.0 Tr raises the error.
                const Operand mode = p.take();
                if (!std::holds_alternative<std::int32_t>(mode))
                    raiseHostError(errBadParameter);
                look.renderingMode = static_cast<std::uint16_t>(std::get<std::int32_t>(mode));
            }},
        {"\"",
            [](Parser& p, Look& look) {
                // The string comes off first, then the character spacing, then the word spacing: 2
                // 1 (x) " sets word spacing 2 and character spacing 1.
                p.take();
                look.characterSpacing = sizeOf(p.takeNumber());
                look.wordSpacing = sizeOf(p.takeNumber());
            }},
        {"cs", ignore},
        {"CS", ignore},
        {"d", ignore},
        {"gs", ignore},
        {"i", ignore},
        {"j", ignore},
        {"J", ignore},
        {"M", ignore},
        {"ri", ignore},
        {"scn", ignore},
        {"SCN", ignore},
        {"Td", ignore},
        {"Tj", ignore},
        {"TJ", ignore},
        {"T*", ignore},
        {"w", ignore},
        {"'", ignore},
        {"BMC", ignore},
        {"BDC", ignore},
        {"EMC", ignore},
        {"MP", ignore},
        {"DP", ignore},
    };
    const auto found = std::find_if(std::begin(operators), std::end(operators),
        [&](const Operator& known) { return known.name == name; });
    // Names outside the table, such as BT, q or re, end the parse with an error rather than being
    // passed over.
    if (found == std::end(operators)) {
        operands_.clear();
        raiseHostError(unknownOperator);
    }
    found->apply(*this, attributes);
}
