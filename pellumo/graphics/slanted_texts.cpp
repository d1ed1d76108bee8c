/*
 * Follows the operators of a page's contents, keeps track of the matrices they set, and copies
 * them while turning slanted text level or upright. A slanted line gets a new Tm before its first
 * string, and a slanted form a cm between q and Q; the rest is copied as it stands. Matrices apply
 * from left to right, so line * page takes text onto the page. The last slanted matrix and its
 * turn are carried along, so that all pieces of one line turn together.
 */
#include "pellumo/graphics/slanted_texts.h"

#include "pellumo/content/elements.h"
#include "pellumo/core/atoms.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/numbers.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <optional>
#include <string_view>
#include <vector>

namespace pellumo::graphics {
namespace {

using content::Matrix;
using content::Point;
using cos::Token;

// As are all lines of a page that lay a little crooked on the scanner.
bool isSlanted(const Matrix& matrix)
{
    // More than 1 in 200 away from both axes is slanted; {10, 0.04, -0.04, 10} still passes for
    // straight. The area must not be 0, because inverse divides by it.
    const auto [less, more] = std::minmax({std::abs(matrix.a), std::abs(matrix.b)});
    return less > more / 200 && std::abs(matrix.a * matrix.d - matrix.b * matrix.c) > 1e-9;
}

Matrix inverse(const Matrix& matrix)
{
    const auto& [a, b, c, d, h, v] = matrix;
    const double area = a * d - b * c;
    return {
        d / area, -b / area, -c / area, a / area, (c * v - d * h) / area, (b * h - a * v) / area};
}

// Turns what stands on the page so slanted around this point.
Matrix straighten(const Matrix& slanted, Point still)
{
    // The inverse takes the slant away and the second matrix puts an even one in its place, so
    // slanted * turn has the parts {a, 0, 0, a} or, upright, {0, b, -b, 0}. {10, 1, -1, 10}
    // becomes {10, 0, 0, 10}.
    const auto& [a, b, c, d, h, v] = slanted;
    // Upright lines don't get among those of the page.
    const bool isUpright = std::abs(b) > std::abs(a) / 6;
    Matrix turn = inverse({a, b, c, d}) * (isUpright ? Matrix{0, b, -b, 0} : Matrix{a, 0, 0, a});
    const Point moved = turn.apply(still);
    // The shift that brings the still point back to where it was.
    turn.h = still.x - moved.x;
    turn.v = still.y - moved.y;
    return turn;
}

// Some programs place each letter.
bool isOnOneLine(const Matrix& last, const Matrix& next)
{
    constexpr double farthest = 1;
    // Not 0, as last is slanted. The next start must lie less than 1 unit off the last line, and
    // the next direction may stray from it by less than a hundredth of this length.
    const double length = std::hypot(last.a, last.b);
    const auto awayFromLine
        = [&](double x, double y) { return std::abs(x * last.b - y * last.a) / length; };
    return awayFromLine(next.h - last.h, next.v - last.v) < farthest
        && awayFromLine(next.a, next.b) < length / 100;
}

std::string operatorText(const Matrix& matrix, const char* name)
{
    char text[256];
    std::snprintf(text, sizeof text, " %.6f %.6f %.6f %.6f %.4f %.4f %s ", matrix.a, matrix.b,
        matrix.c, matrix.d, matrix.h, matrix.v, name);
    return text;
}

class Operands {
public:
    void push(const Token& token)
    {
        cos::Number number;
        // The oldest number drops out, so the last six remain with the newest at the back. One
        // that can't be read counts as 0 and keeps the others in their places.
        std::ranges::rotate(numbers_, numbers_.begin() + 1);
        numbers_.back() = token.kind == Token::Kind::integer ? static_cast<double>(token.integer)
            : cos::parseNumber(token.text, number)           ? cos::toDouble(number)
                                                             : 0;
    }
    double last() const { return numbers_.back(); }
    Matrix move() const { return {1, 0, 0, 1, numbers_[4], numbers_[5]}; }
    Matrix matrix() const
    {
        const auto& [a, b, c, d, h, v] = numbers_;
        return {a, b, c, d, h, v};
    }

private:
    std::array<double, 6> numbers_{};
};

}

std::string straightenTexts(const std::string& contents, CosObj resources)
{
    struct State {
        Matrix matrix;
        double leading = 0;
    };
    State state;
    std::vector<State> saved;
    Matrix line; // as the contents have it
    // Only the first string after a move gets a Tm; those behind it follow on by themselves.
    bool isNewLine = false, isMoved = false; // what is written has another one
    std::optional<Matrix> slanted; // the last text that was
    Matrix turn; // of its line
    Operands operands;
    std::string_view name;
    std::string straight;
    std::size_t start = 0; // of an operator with its operands
    const auto nextLine = [&](const Matrix& move) {
        line = move * line;
        isNewLine = true;
    };
    cos::Lexer lexer{contents};
    for (Token token = lexer.next(); token.kind != Token::Kind::end; token = lexer.next()) {
        if (token.kind == Token::Kind::integer || token.kind == Token::Kind::real)
            operands.push(token);
        if (token.kind == Token::Kind::name)
            name = token.text;
        if (token.kind != Token::Kind::keyword)
            continue;
        const std::string_view word = token.text;
        if (word == "BI") {
            lexer.skipInlineImage();
        } else if (word == "q") {
            saved.push_back(state);
        } else if (word == "Q" && !saved.empty()) {
            state = saved.back();
            saved.pop_back();
        } else if (word == "cm") {
            state.matrix = operands.matrix() * state.matrix;
        } else if (word == "BT" || word == "Tm") {
            line = word == "Tm" ? operands.matrix() : Matrix{};
            isNewLine = true;
            // BT and Tm set the matrix in the output as well, so nothing is left of an earlier
            // turn.
            isMoved = false;
        } else if (word == "TL") {
            state.leading = operands.last();
        } else if (word == "Td" || word == "TD") {
            state.leading = word == "TD" ? -operands.last() : state.leading;
            nextLine(operands.move());
        } else if (word == "T*" || word == "'" || word == "\"") {
            nextLine({1, 0, 0, 1, 0, -state.leading});
        }
        // From the end of the operator before, with operands and the space between; for BI it
        // takes in the whole picture.
        const std::string_view written{contents.data() + start, lexer.position() - start};
        const Matrix& page = state.matrix;
        const bool isNext = word == "'" || word == "\""; // line, whose text it shows
        if (word == "Tj" || word == "TJ" || isNext) {
            const Matrix shown = line * page;
            const bool isTurned = isSlanted(shown);
            // Straight text behind a turned line needs a Tm, too, because a Td in the output would
            // count from the turned line.
            if (isNewLine && (isTurned || isMoved)) {
                // A piece that goes on with the last line shares its turn. With {10, 1, -1, 10} at
                // (0, 0), a piece at (100, 10) comes to (100, 0); turned around its own start it
                // would stay at height 10, and the line would become a stair.
                if (isTurned && !(slanted && isOnOneLine(*slanted, shown)))
                    turn = straighten(shown, {shown.h, shown.v});
                if (isTurned)
                    slanted = shown;
                // The Tm is multiplied by page when it is drawn, so page is taken out here. It has
                // an inverse, because shown, a product with page, has an area other than 0.
                straight += operatorText(isTurned ? shown * turn * inverse(page) : line, "Tm");
                isMoved = isTurned;
                straight.append(written, 0, written.size() - word.size());
                // The Tm already stands on the new line, and ' would move down once more.
                straight += isNext ? "Tj" : word;
            } else {
                straight += written;
            }
            isNewLine = false;
        } else if (word == "Do") {
            const CosObj form = model::entryOf(
                model::entryOf(resources, "XObject"_atom), findAtom(cos::decodeName(name)));
            const Matrix shown = content::isForm(form) ? content::formMatrix(form) * page : page;
            const bool isTurned = content::isForm(form) && isSlanted(shown);
            if (isTurned) {
                const content::Box box = content::formBox(form);
                const Point middle
                    = page.apply({(box.left + box.right) / 2, (box.bottom + box.top) / 2});
                turn = straighten(shown, middle);
                slanted = shown;
                // A cm goes in front of page, so this one makes page * turn of it. q and Q keep
                // that to this one form.
                straight += " q" + operatorText(page * turn * inverse(page), "cm");
            }
            straight.append(written).append(isTurned ? " Q" : "");
        } else {
            straight += written;
        }
        start = lexer.position();
    }
    return slanted ? straight : std::string{};
}

}
