/*
 * Rewrites the contents of pages and forms so that the colour of a text tells which mark it stands
 * in. findTaggedMarks gathers the numbers that the tags name, by page or form, which is the shape
 * that colourMarks takes as `tagged`; colourMarks drops the colours of the contents and puts in
 * those of colourOfMark, or fresh ones. The colours lie in ranges that don't meet: marks of pages,
 * pagination, unmarked texts, marks in forms. isColourOfMark relies on these borders to tell them
 * apart again.
 */
#include "pellumo/graphics/marked_texts.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <string_view>
#include <vector>

namespace pellumo::graphics {
namespace {

using cos::Token;

constexpr std::uint32_t ofForm = 0x800000; // the first colour of marks in forms
static_assert(colourOfPagination < firstUnmarkedColour);

bool isColourOperator(std::string_view name)
{
    constexpr std::array<std::string_view, 12> operators{
        "g", "G", "rg", "RG", "k", "K", "cs", "CS", "sc", "SC", "scn", "SCN"};
    return std::ranges::find(operators, name) != operators.end();
}

// Also what a form shows, which may have no marks of its own.
bool showsText(std::string_view name)
{
    return name == "Do" || name == "Tj" || name == "TJ" || name == "'" || name == "\"";
}

// Sets the fill and the stroke together, as text may be drawn with either. Five decimals bring
// each part back after rounding: 4 / 255 is written as 0.01569.
std::string setColour(std::uint32_t colour)
{
    const auto part = [&](int shift) { return static_cast<double>(colour >> shift & 0xFF) / 255; };
    char text[96];
    const double red = part(16), green = part(8), blue = part(0);
    std::snprintf(text, sizeof text, " %.5f %.5f %.5f rg %.5f %.5f %.5f RG ", red, green, blue, red,
        green, blue);
    return text;
}

}

std::uint32_t colourOfMark(CosObj form, std::int32_t number)
{
    // Few pages have forms with marks of their own, and none so many that two would meet.
    constexpr std::uint32_t marksOfForm = 4096;
    // Counting from 1 keeps mark 0 off colour 0. In a form, object 12 and mark 3 give 12 * 4096 +
    // 4 = 0xC004, and so 0x80C004. On a page, mark 3 gives 4, and numbers too high for the range
    // share the last colour below that of pagination.
    const auto mark = static_cast<std::uint32_t>(number) + 1;
    return form ? ofForm | ((form->number * marksOfForm + mark) & (ofForm - 1))
                : std::min(mark, colourOfPagination - 1);
}

bool isColourOfMark(std::uint32_t colour)
{
    return colour > 0 && (colour < firstUnmarkedColour || colour >= ofForm);
}

std::unordered_map<CosObj, Marks> findTaggedMarks(CosDoc document)
{
    std::unordered_map<CosObj, Marks> marks;
    std::unordered_set<CosObj> passed;
    struct Kid {
        CosObj object = nullptr, page = nullptr;
    };
    // Each entry carries the page that it inherits, for kids without a `Pg` of their own.
    std::vector<Kid> waiting{
        {model::entryOf(cos::getDocRoot(document), "StructTreeRoot"_atom), nullptr}};
    while (!waiting.empty()) {
        auto [kid, page] = waiting.back();
        waiting.pop_back();
        if (model::isKind(kid, CosKind::integer)) {
            marks[page].insert(cos::getInteger(kid));
            continue;
        }
        // A kid that leads back to one above it would otherwise keep the walk going for ever.
        if (!passed.insert(kid).second)
            continue;
        for (std::int32_t i = 0; i < model::lengthOf(kid); ++i)
            waiting.push_back({model::itemOf(kid, i), page});
        if (!model::isDictionary(kid))
            continue;
        if (const CosObj own = model::entryOf(kid, "Pg"_atom); !model::isNull(own))
            page = own;
        // A number beside `Stm` counts in that form and not in the page, while `K` goes on with
        // the page.
        const CosObj form = model::entryOf(kid, "Stm"_atom);
        waiting.push_back({model::entryOf(kid, "MCID"_atom), model::isNull(form) ? page : form});
        waiting.push_back({model::entryOf(kid, "K"_atom), page});
    }
    return marks;
}

std::string colourMarks(const std::string& contents, CosObj resources, CosObj form,
    const Marks* tagged, std::uint32_t& texts)
{
    const CosObj lists = model::entryOf(resources, "Properties"_atom);
    // 0 asks for a fresh colour for each text. No value leaves the text as it is, so that a form
    // keeps the colour that it was called with.
    std::optional<std::uint32_t> outside = form && tagged ? std::nullopt : std::optional(0);
    std::vector<std::optional<std::uint32_t>> marks; // of the marked content that is open
    std::optional<std::uint32_t> last; // colour of a text
    bool isSet = false; // and still holds
    std::string coloured, tag, name;
    std::optional<std::int64_t> number;
    bool isPagination = false;
    std::size_t start = 0; // of an operator with its operands
    cos::Lexer lexer{contents};
    for (Token token = lexer.next(); token.kind != Token::Kind::end; token = lexer.next()) {
        if (token.kind == Token::Kind::name) {
            tag = tag.empty() ? token.text : tag;
            name = token.text;
            isPagination |= tagged && tag == "Artifact" && name == "Pagination";
        } else if (token.kind == Token::Kind::integer && name == "MCID") {
            number = token.integer;
        }
        if (token.kind != Token::Kind::keyword)
            continue;
        // The bytes of an inline image could look like operators.
        if (token.text == "BI")
            lexer.skipInlineImage();
        const auto colour = marks.empty() ? outside : marks.back();
        if (colour && showsText(token.text)) {
            // Words that touch would be one, and have the colour of the first.
            if (last && colour != last)
                coloured.append(" q 0 Tc 0 Tw /").append(nameOfGap).append(" 1 Tf ( ) Tj Q");
            if (*colour == 0)
                coloured += setColour(std::min(firstUnmarkedColour + texts++, ofForm - 1));
            else if (colour != last || !isSet)
                coloured += setColour(*colour);
            last = colour;
            isSet = true;
        }
        // The colour has gone in ahead of the operands, which are copied here along with their
        // operator. Colour operators are left out together with their operands, or they would undo
        // what was set.
        if (!isColourOperator(token.text))
            coloured.append(contents, start, lexer.position() - start);
        start = lexer.position();

        if (token.text == "BDC" || token.text == "BMC") {
            if (!number && token.text == "BDC" && name != tag)
                if (const CosObj named = model::entryOf(
                        model::entryOf(lists, findAtom(cos::decodeName(name))), "MCID"_atom);
                    model::isNumber(named))
                    number = model::integerOr(named, 0);
            // Without tags no number is left, so each text gets its own colour.
            if (number && !(tagged && tagged->contains(static_cast<std::int32_t>(*number))))
                number.reset();
            // Once a form has a tagged mark, its texts outside of marks get fresh colours too.
            if (number)
                outside = outside.value_or(0);
            // Each BDC or BMC pushes one entry, for its EMC to take away. One without a number
            // takes on the colour around it.
            marks.push_back(number      ? colourOfMark(form, static_cast<std::int32_t>(*number))
                    : isPagination      ? std::optional(colourOfPagination)
                    : tag == "Artifact" ? std::optional<std::uint32_t>(0)
                    : marks.empty()     ? outside
                                        : marks.back());
        } else if (token.text == "EMC" && !marks.empty()) {
            marks.pop_back();
        } else if (token.text == "Q") {
            // Q brings back the colour from before its q, so the same mark has to set its own
            // again.
            isSet = false;
        }
        tag.clear();
        name.clear();
        number.reset();
        isPagination = false;
    }
    return coloured;
}

}
