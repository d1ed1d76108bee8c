/*
 * Gathers the text that forms and pages show, with its box and the part of it that stands on
 * filled bands. collect walks the tokens of one content stream and calls collectForm at each Do,
 * which calls collect for the form's own content. They share one Reading with the results, the
 * byte budget, the forms already seen and the decoders. A form's text is added once its content
 * ends, so it follows that of the forms it draws. textsOfCodes stands apart and asks a font for
 * the text of single bytes.
 */
#include "pellumo/fonts/shown_text.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/fonts/text_decoder.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <array>
#include <map>
#include <memory>
#include <set>

namespace pellumo::fonts {
namespace {

using cos::Token;
using model::entryOf;

// The last operands of a matrix, while content is read.
class MatrixOperands {
public:
    void push(const Token& token)
    {
        // The oldest number drops out and nothing is cleared between operators, so operands sit at
        // the end: after "10 20 100 15 re", d is 20 and v is 15.
        std::rotate(numbers_.begin(), numbers_.begin() + 1, numbers_.end());
        numbers_.back() = support::stringToFixed(std::string{token.text}.c_str());
    }
    FixedMatrix matrix() const
    {
        const auto& [a, b, c, d, h, v] = numbers_;
        return {a, b, c, d, h, v};
    }

private:
    std::array<Fixed, 6> numbers_{};
};

// Where lines of text stand on filled rectangles that don't fill the whole form.
class Bands {
public:
    // A rectangle of nine tenths of the box or more is taken for its background: in a box 20 high,
    // bands must be lower than 18. The subtraction is done in 64 bits, since two extreme
    // coordinates could overflow 32.
    explicit Bands(const FixedRect& box)
        : highest_{(std::int64_t{box.top} - box.bottom) * 9 / 10}
    {
    }

    void apply(const Token& token, const FixedMatrix& operands)
    {
        // Follows the height of the line: "0 700 Td" and then "0 -14 Td" after BT leave it at 686.
        // A rectangle waits in drawn_ until a fill makes it a band or n drops it. Its height may
        // be negative, so minmax puts the lower edge first.
        if (token.isKeyword("BT"))
            line_ = 0;
        else if (token.isKeyword("Td") || token.isKeyword("TD"))
            line_ += operands.v;
        else if (token.isKeyword("Tm"))
            line_ = operands.v;
        else if (token.isKeyword("re"))
            drawn_ = std::minmax<std::int64_t>({operands.d, std::int64_t{operands.d} + operands.v});
        else if (token.isKeyword("f") || token.isKeyword("F") || token.isKeyword("f*"))
            bands_.push_back(std::exchange(drawn_, {}));
        else if (token.isKeyword("n"))
            drawn_ = {};
    }
    bool holdLine() const
    {
        // Only rectangles filled before the text count, as apply sees the operators in the order
        // of the content. A line on the lower edge is inside, one on the upper edge is not.
        return std::ranges::any_of(bands_, [&](const auto& band) {
            const auto& [bottom, top] = band;
            return bottom <= line_ && line_ < top && top - bottom < highest_;
        });
    }

private:
    using Range = std::pair<std::int64_t, std::int64_t>; // as numbers of a file may be of any size
    std::int64_t highest_, line_ = 0;
    Range drawn_;
    std::vector<Range> bands_;
};

struct Reading {
    std::vector<ShownText> texts;
    std::size_t mostBytes = std::string::npos; // of content, from now on
    // A form is read once however often it is drawn, which also ends loops of forms that draw each
    // other.
    std::set<CosObj> seen = {};
    std::map<CosObj, std::shared_ptr<const TextDecoder>> fonts = {};
};

void collectForm(CosObj form, const FixedMatrix& place, int depth, Reading& reading);

void collect(const std::string& content, CosObj resources, FixedRect box, const FixedMatrix& place,
    int depth, Reading& reading)
{
    constexpr std::size_t mostStates = 1000;
    struct State {
        FixedMatrix place;
        std::shared_ptr<const TextDecoder> font;
    };
    // Q leaves the first state in place, so back() is valid throughout.
    std::vector<State> states{{place, nullptr}}; // the last one holds
    Atom name = Atom::none; // the last operand that is one
    MatrixOperands operands;
    std::u16string text, marked;
    Bands bands{box};
    // Needs a font in the current state, which both callers check first.
    const auto add = [&](const std::string& bytes) {
        const std::u16string shown = states.back().font->decode(bytes);
        text += shown;
        if (bands.holdLine())
            marked += shown;
    };
    cos::Lexer lexer{content};
    for (Token token = lexer.next(); token.kind != Token::Kind::end; token = lexer.next()) {
        if (token.kind == Token::Kind::keyword)
            bands.apply(token, operands.matrix());
        if (token.kind == Token::Kind::name)
            name = findAtom(cos::decodeName(token.text));
        else if (token.kind == Token::Kind::integer || token.kind == Token::Kind::real)
            operands.push(token);
        else if (token.isKeyword("q") && states.size() < mostStates)
            states.push_back(states.back());
        else if (token.isKeyword("Q") && states.size() > 1)
            states.pop_back();
        else if (token.isKeyword("cm")) {
            const FixedMatrix moved = operands.matrix();
            support::concatMatrix(&states.back().place, &states.back().place, &moved);
        } else if (token.isKeyword("Do"))
            collectForm(entryOf(entryOf(resources, "XObject"_atom), name), states.back().place,
                depth + 1, reading);
        else if (token.isKeyword("Tf")) {
            const CosObj font = entryOf(entryOf(resources, "Font"_atom), name);
            // A reference into the map, so the decoder made here is kept for later uses of the
            // font, in other forms too.
            std::shared_ptr<const TextDecoder>& decoder = reading.fonts[font];
            if (!decoder)
                decoder = std::make_shared<TextDecoder>(font);
            states.back().font = decoder;
        } else if (states.back().font && token.kind == Token::Kind::string)
            add(cos::decodeString(token.text));
        else if (states.back().font && token.kind == Token::Kind::hexString)
            add(cos::decodeHexString(token.text));
    }
    if (text.empty())
        return;
    // Uses the matrix the content began with, as any cm inside it moves what is drawn but not the
    // box.
    support::transformRect(&box, &place, &box);
    reading.texts.push_back({std::move(text), box, std::move(marked)});
}

void collectForm(CosObj form, const FixedMatrix& place, int depth, Reading& reading)
{
    constexpr int deepest = 16;
    // The insertion comes last because it marks the form as seen: one refused here for its depth
    // can still be read when drawn from a shallower place.
    if (depth > deepest || reading.mostBytes == 0
        || model::nameOf(entryOf(form, "Subtype"_atom)) == "Image"_atom
        || !reading.seen.insert(form).second)
        return;
    const std::string content = cos::decodedBytes(form);
    // min keeps the unsigned budget from wrapping. Content that overruns it is still read whole:
    // with 100 bytes left, a form of 300 is read and the next one refused.
    reading.mostBytes -= std::min(reading.mostBytes, content.size());
    collect(content, entryOf(form, "Resources"_atom), model::rectOr(entryOf(form, "BBox"_atom), {}),
        place, depth, reading);
}

}

std::vector<ShownText> textsShownBy(CosObj form)
{
    Reading reading;
    collectForm(form, {}, 0, reading);
    return std::move(reading.texts);
}

std::vector<ShownText> textsShownByPages(const std::vector<CosObj>& pages, std::size_t mostBytes)
{
    // One Reading serves all the pages, so a form drawn on several gives its text only for the
    // first.
    Reading reading{.texts = {}, .mostBytes = mostBytes};
    for (const CosObj page : pages) {
        if (reading.mostBytes == 0)
            break;
        const CosObj contents = entryOf(page, "Contents"_atom);
        std::string content = cos::decodedBytes(contents);
        // The line break keeps tokens of neighbouring streams apart: "12" and "0 Td" would
        // otherwise run together as "120 Td".
        for (std::int32_t i = 0; i < model::lengthOf(contents); ++i)
            content += cos::decodedBytes(model::itemOf(contents, i)) + '\n';
        reading.mostBytes -= std::min(reading.mostBytes, content.size());
        collect(content, model::inheritedEntry(page, "Resources"_atom), {}, {}, 0, reading);
    }
    return std::move(reading.texts);
}

std::vector<std::u16string> textsOfCodes(CosObj font)
{
    const TextDecoder decoder{font};
    std::vector<std::u16string> texts;
    for (int code = 0; code < 256; ++code) {
        const std::u16string text = decoder.decode(std::string(1, static_cast<char>(code)));
        // Codes without a known text keep an empty entry, so that the index in the list remains
        // the code.
        texts.push_back(text.find(TextDecoder::unknown) == text.npos ? text : u"");
    }
    return texts;
}

}
