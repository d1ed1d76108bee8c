/*
 * Plays the drawing operators of a page or an annotation and notes what they leave on a
 * LegiblePage: letters, fills, strokes and grounds. `Contents` keeps operands until an operator
 * comes, then passes it along the handlers for state, colour, path and text; what they don't take
 * may draw an object or paint the path. Forms run through the same loop with a fresh state.
 * Colours shrink to one brightness, from 0 for black to 1 for white, and clips shrink to boxes.
 * For an annotation, the range of its marks is kept as well.
 */
#include "pellumo/content/elements.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/numbers.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/text_decoder.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/drawn_words.h"
#include "pellumo/security/legible_page.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>

namespace pellumo::security {

using content::Box;
using content::Matrix;
using content::Point;
using cos::Token;
using model::entryOf;

// Fonts are read once, so nobody may change the document meanwhile.
class LegibleFonts {
public:
    // `widths` stays empty for a dictionary that isn't a font's; its letters then have no width.
    struct Font {
        fonts::TextDecoder text;
        std::string_view name;
        std::optional<fonts::WidthReader> widths;
    };
    const Font& get(CosObj dictionary)
    {
        const auto found = fonts_.find(dictionary);
        if (found != fonts_.end())
            return found->second;
        // States keep pointers to these entries, which works because a map doesn't move them when
        // it grows.
        Font& font = fonts_.try_emplace(dictionary, Font{fonts::TextDecoder{dictionary}, {}, {}})
                         .first->second;
        if (const Atom name = model::nameOf(entryOf(dictionary, "BaseFont"_atom));
            name != Atom::none)
            font.name = atomName(name);
        if (fonts::isFontDictionary(dictionary))
            font.widths.emplace(dictionary);
        return font;
    }

private:
    std::map<CosObj, Font> fonts_;
};

std::shared_ptr<LegibleFonts> LegiblePage::newFonts()
{
    return std::make_shared<LegibleFonts>();
}

namespace {

double brightnessOf(double red, double green, double blue)
{
    // The weights add up to 1, so white gives 1 and black 0; pure red gives 0.3.
    return 0.3 * red + 0.59 * green + 0.11 * blue;
}

}

// Goes through the operators of a page, or of a form XObject that is drawn on it.
class LegiblePage::Contents {
public:
    explicit Contents(LegiblePage& page)
        : page_{page}
    {
    }

    // The caller's resources, states, operands and path are set aside and put back at the end, so
    // a form can't change them for whoever draws it.
    void draw(const std::string& content, CosObj resources, const Matrix& matrix, const Box& clip)
    {
        const auto outer = std::tuple{std::exchange(resources_, resources),
            std::exchange(states_, {State{.matrix = matrix, .clip = clip}}),
            std::exchange(operands_, {}), std::exchange(path_, {})};
        cos::Lexer lexer{content};
        // Operands stand before their operator, so tokens pile up until a keyword uses them.
        for (Token token = lexer.next(); token.kind != Token::Kind::end; token = lexer.next())
            if (token.kind != Token::Kind::keyword) {
                operands_.push_back(token);
            } else {
                // The data of an inline image are no tokens, so they must be skipped before the
                // lexer goes on.
                if (token.text == "BI" && lexer.skipInlineImage())
                    drawPicture();
                execute(token.text);
                operands_.clear();
            }
        std::tie(resources_, states_, operands_, path_) = outer;
    }

    void drawForm(CosObj form, const Matrix& matrix, const Box& clip)
    {
        constexpr int deepest = 8, mostDrawings = 100; // some draw each other many times
        // The depth ends a form that draws itself. The count goes on through the whole life of the
        // object and ends those that branch.
        if (depth_ == deepest || ++drawings_ > mostDrawings)
            return;
        ++depth_;
        // Box and matrix are worked out before draw sets the states aside, since `matrix` and
        // `clip` may refer to one of them.
        Box inside = content::formBox(form).transformed(matrix);
        inside.limitTo(clip);
        const CosObj own = entryOf(form, "Resources"_atom);
        // A form without resources of its own uses those of whoever draws it.
        draw(cos::decodedBytes(form), model::isDictionary(own) ? own : resources_,
            content::formMatrix(form) * matrix, inside);
        --depth_;
    }

private:
    struct Paint {
        double brightness = 0, opacity = 1;
        bool isTint = false; // of a colour that isn't one of the screen's
    };
    struct State {
        Matrix matrix;
        Box clip;
        Paint fill, stroke;
        double lineWidth = 1;
        const LegibleFonts::Font* font = nullptr;
        double fontSize = 0, letterGap = 0, wordGap = 0, scale = 1, leading = 0, rise = 0;
        int textMode = 0;
    };

    // What isn't a number counts as 0, which lets showText pass over such tokens without moving.
    static double numberOf(const Token& token)
    {
        cos::Number number;
        if (token.kind == Token::Kind::integer)
            return static_cast<double>(token.integer);
        return token.kind == Token::Kind::real && cos::parseNumber(token.text, number)
            ? cos::toDouble(number)
            : 0;
    }
    double last(std::size_t fromEnd) const
    {
        // Counted from 1 at the end: of "10 20 m", last(2) is 10 and last(1) is 20. A missing
        // operand is 0. `fromEnd` must not be 0, which would reach behind the vector.
        return fromEnd <= operands_.size() ? numberOf(operands_[operands_.size() - fromEnd]) : 0;
    }
    Point lastPoint(std::size_t fromEnd) const
    {
        // `fromEnd` is the place of x, and y follows it. The matrix applies at once, so a later cm
        // doesn't move points that are already in the path.
        return states_.back().matrix.apply({last(fromEnd), last(fromEnd - 1)});
    }
    Matrix lastMatrix() const { return {last(6), last(5), last(4), last(3), last(2), last(1)}; }
    CosObj resource(Atom kind) const
    {
        // The first name among the operands counts, as in "/F1 12 Tf".
        for (const Token& token : operands_)
            if (token.kind == Token::Kind::name)
                return entryOf(
                    entryOf(resources_, kind), findAtom(cos::decodeName(token.text).c_str()));
        return cos::getNullObject();
    }

    void execute(std::string_view name)
    {
        // The handlers have no operator in common, so the first that returns true settles it.
        if (changeState(name) || changePaint(name) || addToPath(name) || placeText(name))
            return;
        State& state = states_.back();
        if (name == "Do") {
            if (const CosObj object = resource("XObject"_atom); content::isForm(object))
                drawForm(object, state.matrix, state.clip);
            else if (model::isKind(object, CosKind::stream))
                drawPicture();
        } else if (name == "sh") {
            // A shading covers the whole clip. Its colours aren't read, so it counts as a middle
            // grey.
            page_.addGround(state.clip, state.clip, 0.5);
        } else if (std::string_view{"fFBbSsn"}.find(name[0]) != std::string_view::npos
            && (name.size() == 1 || name[1] == '*')) {
            // The test of the length keeps out operators such as BI and BDC, which begin with the
            // same letter.
            paintPath(name);
        }
    }

    // Returns whether the operator was one of these. With cm the new matrix stands first in the
    // product, as points go through it before the former one: after a scale of 2, a shift by 10
    // moves them by 20 on the page.
    bool changeState(std::string_view name)
    {
        constexpr std::size_t mostStates = 1000;
        State& state = states_.back();
        if (name == "q") {
            if (states_.size() < mostStates)
                states_.push_back(State{state});
        } else if (name == "Q") {
            // One state must stay, since the handlers take states_.back() without asking.
            if (states_.size() > 1)
                states_.pop_back();
        } else if (name == "cm")
            state.matrix = lastMatrix() * state.matrix;
        else if (name == "w")
            state.lineWidth = last(1);
        else if (name == "gs") {
            // A missing entry leaves the opacity as it was, since such a dictionary may set other
            // things alone.
            const auto opacity = [&](const char* key, double before) {
                const CosObj entry = entryOf(resource("ExtGState"_atom), internAtom(key));
                return model::isNumber(entry) ? Box::toDouble(cos::getFixed(entry)) : before;
            };
            state.fill.opacity = opacity("ca", state.fill.opacity);
            state.stroke.opacity = opacity("CA", state.stroke.opacity);
        } else if (name == "Tf") {
            state.font = &page_.fonts_->get(resource("Font"_atom));
            state.fontSize = last(1);
        } else if (name == "Tc")
            state.letterGap = last(1);
        else if (name == "Tw")
            state.wordGap = last(1);
        else if (name == "Tz")
            state.scale = last(1) / 100;
        else if (name == "TL")
            state.leading = last(1);
        else if (name == "Ts")
            state.rise = last(1);
        else if (name == "Tr")
            state.textMode = static_cast<int>(std::clamp(last(1), 0.0, 7.0));
        else
            return false;
        return true;
    }

    bool changePaint(std::string_view name)
    {
        constexpr std::array<std::string_view, 12> names{
            "g", "rg", "k", "sc", "scn", "cs", "G", "RG", "K", "SC", "SCN", "CS"};
        const auto found = std::ranges::find(names, name);
        if (found == names.end())
            return false;
        State& state = states_.back();
        // The first six names are those for filling, so their order in the list matters.
        Paint& paint = found - names.begin() < 6 ? state.fill : state.stroke;
        const std::size_t parts = operands_.size();
        if (name == "cs" || name == "CS") {
            // Separation and DeviceN give amounts of ink, where more is darker, the reverse of
            // grey and RGB. A space that isn't found in the resources is no tint.
            const Atom kind = model::nameOf(model::itemOf(resource("ColorSpace"_atom), 0));
            paint.isTint = kind == internAtom("Separation") || kind == internAtom("DeviceN");
            paint.brightness = 0;
        } else if (parts == 0 || operands_.back().kind == Token::Kind::name) {
            paint.brightness = 0.5; // a pattern
        } else if (paint.isTint && std::tolower(name[0]) == 's') {
            // A tint of 1 gives 0, and a tint of 0 gives 1. Of several inks the last decides.
            paint.brightness = 1 - last(1);
        } else if (parts >= 4) {
            // Cyan, magenta, yellow and black: "0 1 1 0 k" gives 1 * brightnessOf(1, 0, 0), which
            // is 0.3, and "0 0 0 1 k" gives 0.
            const double light = 1 - last(1);
            paint.brightness = light * brightnessOf(1 - last(4), 1 - last(3), 1 - last(2));
        } else {
            paint.brightness = parts == 3 ? brightnessOf(last(3), last(2), last(1)) : last(1);
        }
        return true;
    }

    bool addToPath(std::string_view name)
    {
        if (name == "m") {
            path_.push_back({lastPoint(2)});
        } else if (name == "re") {
            const double x = last(4), y = last(3), width = last(2), height = last(1);
            const Matrix& matrix = states_.back().matrix;
            // The corners are transformed one by one, as the matrix may turn the rectangle. The
            // first comes again to close it.
            path_.push_back({matrix.apply({x, y}), matrix.apply({x + width, y}),
                matrix.apply({x + width, y + height}), matrix.apply({x, y + height}),
                matrix.apply({x, y})});
        } else if (name == "l" || name == "c" || name == "v" || name == "y") {
            // A line without an m before it begins a polygon of its own.
            if (path_.empty())
                path_.emplace_back();
            // The end point stands in the last two operands for l, c, v and y alike, so the points
            // that bend a curve are left out.
            path_.back().push_back(lastPoint(2)); // bends are slight, but for circles
        } else if (name == "h") {
            if (!path_.empty() && !path_.back().empty())
                path_.back().push_back(Point{path_.back().front()});
        } else if (name == "W" || name == "W*") {
            // The path still has to be painted under the old clip, so W is just noted for
            // paintPath.
            clips_ = true;
        } else {
            return false;
        }
        return true;
    }

    void paintPath(std::string_view name)
    {
        State& state = states_.back();
        constexpr double leastOpacity = 0.5;
        // s and b close the last polygon before they paint; S and B leave it as it is.
        if ((name[0] == 's' || name[0] == 'b') && !path_.empty() && !path_.back().empty())
            path_.back().push_back(Point{path_.back().front()});
        // Fills and strokes that are less than half opaque leave no mark.
        if (std::string_view{"fFBb"}.find(name[0]) != std::string_view::npos
            && state.fill.opacity >= leastOpacity)
            page_.fill(path_, state.clip, state.fill.brightness);
        if (std::string_view{"SsBb"}.find(name[0]) != std::string_view::npos
            && state.stroke.opacity >= leastOpacity)
            page_.stroke(path_, state.lineWidth * std::hypot(state.matrix.a, state.matrix.b),
                state.clip, state.stroke.brightness);
        // Comes after painting, which goes by the old clip. The box around the path stands for its
        // shape, and an empty path leaves the clip alone.
        if (std::exchange(clips_, false) && !path_.empty()) {
            Box inside;
            for (const Polygon& polygon : path_)
                for (const Point point : polygon)
                    inside.add(point);
            state.clip.limitTo(inside);
        }
        path_.clear();
    }

    void drawPicture()
    {
        const State& state = states_.back();
        // A picture fills the unit square of the current matrix. Its pixels aren't looked at,
        // hence the middle grey.
        page_.addGround(Box{0, 0, 1, 1}.transformed(state.matrix), state.clip, 0.5);
    }

    bool placeText(std::string_view name)
    {
        if (name == "BT") {
            text_ = line_ = {};
        } else if (name == "Td" || name == "TD") {
            // "0 -14 TD" sets the leading to 14, so that a later T* goes down by 14 too.
            if (name == "TD")
                states_.back().leading = -last(1);
            goToLine(last(2), last(1));
        } else if (name == "Tm") {
            text_ = line_ = lastMatrix();
        } else if (name == "T*") {
            goToLine(0, -states_.back().leading);
        } else if (name == "Tj" || name == "TJ") {
            showText();
        } else if (name == "'" || name == "\"") {
            goToLine(0, -states_.back().leading);
            showText();
        } else {
            return false;
        }
        return true;
    }
    // Goes from the start of the line, not from where its text ended. For this, advance moves
    // text_ and leaves line_ alone.
    void goToLine(double x, double y) { text_ = line_ = Matrix{1, 0, 0, 1, x, y} * line_; }

    void showText()
    {
        const State& state = states_.back();
        // TJ mixes strings with numbers that pull the next letter back: 120 at font size 10 and
        // scale 1 moves by -1.2.
        for (const Token& token : operands_) {
            if (token.kind == Token::Kind::string)
                showCodes(cos::decodeString(token.text));
            else if (token.kind == Token::Kind::hexString)
                showCodes(cos::decodeHexString(token.text));
            else
                advance(-numberOf(token) / 1000 * state.fontSize * state.scale);
        }
    }
    void advance(double width) { text_ = Matrix{1, 0, 0, 1, width, 0} * text_; }

    void showCodes(std::string_view codes)
    {
        constexpr double capital = 0.7;
        constexpr int invisible = 3;
        const State& state = states_.back();
        if (!state.font)
            return;
        // Modes 4 to 7 repeat 0 to 3 and add clipping, so the remainder tells how letters are
        // painted. Mode 2, which fills and strokes, goes by the fill.
        const bool isStroked = state.textMode % 4 == 1;
        const Paint& paint = isStroked ? state.stroke : state.fill;
        while (!codes.empty()) {
            const std::string_view code = codes.substr(0, state.font->text.lengthOfCode(codes));
            // Takes at least one byte, so that the loop ends even if a code has length 0.
            codes.remove_prefix(std::max<std::size_t>(code.size(), 1));
            // Widths are parts of the font size: 0.5 at size 12 and scale 1 gives 6.
            const double width = state.font->widths
                ? Box::toDouble(state.font->widths->widthOf(code)) * state.fontSize * state.scale
                : 0;
            std::u16string letter = state.font->text.decode(code);
            std::erase_if(letter, [](char16_t each) { return each <= u' ' || each == u'\u00A0'; });
            // Blank and invisible letters leave no mark, though the text moves on below. Opacity
            // mixes the paint with white: black at 0.25 becomes 0.75.
            if (!letter.empty() && state.textMode % 4 != invisible)
                page_.addLetter(shownIn(state.font->name, std::move(letter)),
                    {0, state.rise, width, state.rise + capital * state.fontSize},
                    text_ * state.matrix, state.clip, 1 - (1 - paint.brightness) * paint.opacity);
            // The word gap belongs to the single byte 32, not to a blank in codes of two bytes.
            // Gaps don't grow with the font size, but `scale` applies to them.
            advance(width + (state.letterGap + (code == " " ? state.wordGap : 0)) * state.scale);
        }
    }

    LegiblePage& page_;
    CosObj resources_ = cos::getNullObject();
    std::vector<State> states_;
    std::vector<Token> operands_;
    std::vector<Polygon> path_;
    bool clips_ = false;
    Matrix text_, line_;
    int depth_ = 0, drawings_ = 0;
};

void LegiblePage::addContents(CosObj page)
{
    // Resources may stand at a parent of the page. The new Contents starts its count of drawn
    // forms at 0.
    Contents{*this}.draw(content::readContents(entryOf(page, "Contents"_atom)),
        model::inheritedEntry(page, "Resources"_atom), {}, Box::everything());
}

void LegiblePage::addAnnotation(CosObj annotation, Drawing kind)
{
    const std::size_t first = marks_.size();
    const Box place = Box::fromFixed(model::rectOr(entryOf(annotation, "Rect"_atom), {}));
    const CosObj drawing = drawingOf(annotation);
    if (model::isKind(drawing, CosKind::stream)) {
        const Box own = content::formBox(drawing);
        // Stretches the form's box to Rect: a box from 0 to 50 in a Rect from 100 to 200 gives a
        // scale of 2 and a shift of 100. A box without width keeps scale 1, which avoids a
        // division by 0.
        const auto scale = [](double to, double from) { return from > 0 ? to / from : 1; };
        const double x = scale(place.right - place.left, own.right - own.left),
                     y = scale(place.top - place.bottom, own.top - own.bottom);
        Contents{*this}.drawForm(drawing,
            {x, 0, 0, y, place.left - own.left * x, place.bottom - own.bottom * y},
            Box::everything());
    }
    if (kind == Drawing::ofTick) {
        double brightness = 0; // of one that is made of lines
        const auto own = marks_.begin() + static_cast<std::ptrdiff_t>(first);
        // The letters of a tick give way to one "x", so that ticks read alike whatever sign the
        // form uses. Marks without a letter stay. Those before `first` belong to others and must
        // not move, or their ranges would be wrong.
        marks_.erase(std::remove_if(own, marks_.end(),
                         [&](const Mark& mark) {
                             if (!mark.letter.empty())
                                 brightness = mark.brightness;
                             return !mark.letter.empty();
                         }),
            marks_.end());
        // A quarter is left free at each side: in a Rect from 100 to 112, the x goes from 103 to
        // 109.
        const double width = (place.right - place.left) / 4,
                     height = (place.top - place.bottom) / 4;
        addLetter(u"x",
            {place.left + width, place.bottom + height, place.right - width, place.top - height},
            {}, Box::everything(), brightness);
    }
    // Must come last, as the end of the range is known once letters have been taken out and added.
    annotations_[annotation] = {first, marks_.size()};
}

}
