/*
 * Reads what a form field's drawn appearance says and compares it with the field's value or with
 * another drawing. A drawing goes two ways: its shown letters become a string without blanks,
 * while its content stream is walked for lines, images and pale or invisible text. DrawnWords
 * keeps both results, and the comparisons work on them, from plain equality through amounts in
 * either decimal notation to dates. findOtherWords puts this together for one widget and gives
 * null when nothing differs. Many comparisons expect text from which withoutBlanks has already
 * taken the blanks.
 */
#include "pellumo/security/drawn_words.h"

#include "pellumo/api/ascii.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/same_entry.h"
#include "pellumo/api/typed_amount.h"
#include "pellumo/core/atoms.h"
#include "pellumo/cos/filters.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/lookups.h"
#include "pellumo/cos/stream_data.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/security.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"

#include <algorithm>
#include <array>
#include <optional>
#include <regex>
#include <set>
#include <utility>
#include <vector>

namespace pellumo::security {
namespace {

using cos::Token;
using model::entryOf;

// One instance goes by reference through all nested drawings, so the limits hold for an annotation
// as a whole and not for each form XObject.
struct DrawnParts {
    int mostLines = 0; // of what is no picture
    int combLines = 0; // which may stand between the places for letters
    int lines = 0, drawings = 0;
    bool hasLetters = false, hasDarkLetters = false;
};

// The colour of letters, and where lines go, while content is read.
class Pen {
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
        // Above the limit q saves nothing, so that content can't make the stack grow without end.
        // Q leaves the bottom state in place, because the other branches and isDark use back()
        // without a check.
        if (token.text == "q" && states_.size() < mostStates)
            states_.push_back(states_.back());
        else if (token.text == "Q" && states_.size() > 1)
            states_.pop_back();
        else if (token.text == "Tr" && !operands_.empty())
            states_.back().isInvisible = operands_.back() == 3 * fixedOne;
        else if (std::ranges::find(colours, token.text) != colours.end() && !operands_.empty())
            states_.back().isPale = std::ranges::all_of(operands_, [&](Fixed part) {
                // Four operands are taken as CMYK, where little ink is pale, and other counts as
                // grey or RGB, where much light is. So "0.95 g" and "0 0 0 0.05 k" are pale, but
                // "1 0 0 rg" isn't, as two of its parts are below 0.9.
                constexpr Fixed palest = fixedOne / 10;
                return operands_.size() == 4 ? part <= palest : part >= fixedOne - palest;
            });
        operands_.clear();
    }
    // Of the line that is about to be drawn.
    bool goesUpright(const Token& token)
    {
        // After "10 0 m", x_ is 10, and "10 20 l" has the same x, so it goes upright. It has to be
        // called for each operator, to keep x_ up to date, and before apply, which clears the
        // operands.
        const Fixed x = operands_.size() == 2 ? operands_.front() : 0;
        return std::exchange(x_, x) == x && token.text == "l";
    }
    bool isDark() const { return !states_.back().isPale && !states_.back().isInvisible; }

private:
    static constexpr std::size_t mostStates = 1000;
    struct State {
        bool isPale = false, isInvisible = false;
    };
    std::vector<State> states_{{}};
    std::vector<Fixed> operands_;
    Fixed x_ = 0;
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
    // Names behind Do are looked up in the drawing's own resources, so each nested form brings its
    // own table.
    const CosObj drawings = entryOf(entryOf(drawing, "Resources"_atom), "XObject"_atom);
    Atom name = Atom::none;
    Pen pen;
    cos::Lexer lexer{content};
    for (Token token = lexer.next(); token.kind != Token::Kind::end; token = lexer.next()) {
        // Do has its operand in front of it, so the last name read is the one that it draws.
        if (token.kind == Token::Kind::name)
            name = findAtom(cos::decodeName(token.text));
        if (pen.takeOperand(token))
            continue;
        // goesUpright comes first in the condition because it also moves the pen's x, which must
        // happen even when no comb lines are left. Each upright line uses up one of the allowed
        // comb lines; once they are gone, further ones count as ordinary lines.
        const bool isCombLine = pen.goesUpright(token) && parts.combLines > 0;
        parts.combLines -= isCombLine;
        pen.apply(token);
        if (std::ranges::find(texts, token.text) != texts.end()) {
            parts.hasLetters = true;
            parts.hasDarkLetters |= pen.isDark();
        }
        // With a limit of 16 the seventeenth segment makes it a picture. Curves count like
        // straight lines, since a drawing of letters or a signature can consist of either.
        if (!isCombLine && std::ranges::find(strokes, token.text) != strokes.end()
            && ++parts.lines > parts.mostLines)
            return true;
        // An inline image and a shading are pictures at once, without any counting.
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

// N is either the form XObject itself or, as for check boxes, a dictionary with one for each
// state; then AS names the state that is shown.
CosObj drawingOf(CosObj annotation)
{
    const CosObj drawing = entryOf(entryOf(annotation, "AP"_atom), "N"_atom);
    return model::isDictionary(drawing)
        ? entryOf(drawing, model::nameOf(entryOf(annotation, "AS"_atom)))
        : drawing;
}

// Drops control characters, spaces and no-break spaces wherever they stand: "EUR 1,222.00" becomes
// "EUR1,222.00". Both sides of a comparison need this, as programs place their blanks differently.
std::string withoutBlanks(std::u16string text)
{
    std::erase_if(text, [](char16_t letter) { return letter <= u' ' || letter == u'\u00A0'; });
    return script::toUTF8(text);
}

namespace {

std::string lettersOf(CosObj drawing)
{
    std::u16string letters;
    for (const fonts::ShownText& each : fonts::textsShownBy(drawing))
        letters += each.text;
    return withoutBlanks(std::move(letters));
}

}

DrawnWords::DrawnWords(CosObj annotation, int mostLines)
{
    const CosObj drawing = drawingOf(annotation);
    text = lettersOf(drawing);
    DrawnParts parts{.mostLines = mostLines};
    // A comb field has upright lines between its places, nine for a MaxLen of 10. Without this
    // allowance a long comb would pass the limit for borders and be taken for a picture.
    if (model::integerOr(model::inheritedEntry(annotation, "Ff"_atom), 0) & flagComb)
        parts.combLines = model::integerOr(model::inheritedEntry(annotation, "MaxLen"_atom), 0);
    hasPicture = isPicture(drawing, parts, 0);
    // isPicture stops at the first sign of a picture, perhaps before it has come to any dark
    // letters, so paleness is judged only when it has read everything.
    isPale = !hasPicture && parts.hasLetters && !parts.hasDarkLetters;
}

namespace {

// What another program has drawn without the form's own format: 1222 for "EUR 1,222.00". But
// "12,500" is no 12.5 for most people.
bool isFormattedFrom(const std::string& formatted, const std::string& plain)
{
    constexpr std::size_t digitsOfThousands = 3;
    const std::size_t comma = formatted.rfind(',');
    // For "12,500" the digits behind the comma end at 6, which is 2 + 1 + 3, so with a plain
    // "12.5" the comma isn't tried as a decimal sign. In "12,50" they end at 5, and it is. A plain
    // number without a point needs no such care.
    const bool mayBeThousands = plain.find('.') != plain.npos && comma != formatted.npos
        && std::min(formatted.find_first_not_of("0123456789", comma + 1), formatted.size())
            == comma + 1 + digitsOfThousands;
    return readNumericText(plain) && formatted.find_first_not_of("0123456789") != formatted.npos
        && (isSameValue(amountIn(formatted, '.'), plain)
            || (!mayBeThousands && isSameValue(amountIn(formatted, ','), plain)));
}

// Where a font doesn't tell which letter it has, it may be any.
bool areSameLetters(const std::string& text, const std::string& other)
{
    return std::ranges::equal(script::fromUTF8(text.c_str()), script::fromUTF8(other.c_str()),
        [](char16_t one, char16_t another) {
            constexpr char16_t unknown = 0xFFFD;
            return one == another || one == unknown || another == unknown;
        });
}

}

namespace {

// What a list shows as chosen, where that is something else; all that it shows where it shows
// nothing of what is chosen.
std::string otherChoiceIn(CosObj list)
{
    std::string all, marked;
    for (const fonts::ShownText& each : fonts::textsShownBy(drawingOf(list))) {
        all += withoutBlanks(each.text);
        marked += withoutBlanks(each.marked);
    }
    const CosObj value = model::inheritedEntry(list, "V"_atom),
                 items = model::inheritedEntry(list, internAtom("Opt"));
    // A list of several choices has an array as its value, any other a single text. The set makes
    // the order in the value irrelevant; the order of the options counts below.
    std::set<std::string> chosen;
    if (!model::isKind(value, CosKind::array))
        chosen.insert(model::toText(value));
    for (std::int32_t i = 0; i < model::lengthOf(value); ++i)
        chosen.insert(model::toText(model::itemOf(value, i)));
    // When nothing is drawn or nothing is chosen, there is no choice that could be absent from the
    // drawing, so this starts as true.
    bool showsAny = all.empty() || chosen.empty() || chosen.contains("");
    std::string_view rest = marked;
    // Takes the chosen options off the front of the marked text in the order of the list. With
    // Red, Green and Blue, of which Red and Blue are chosen, "RedBlue" is used up; a marked
    // "Green" is left over and gets reported. A chosen option that isn't marked is passed over.
    for (std::int32_t i = 0; i < model::lengthOf(items); ++i) {
        const CosObj item = model::itemOf(items, i);
        // An option of two parts has its export value first and then the text that is shown. The
        // value may hold either, but the drawing is searched for the shown text.
        const bool hasCode = model::lengthOf(item) == 2;
        const std::string code = model::toText(hasCode ? model::itemOf(item, 0) : item),
                          text = model::toText(hasCode ? model::itemOf(item, 1) : item);
        if (!chosen.contains(code) && !chosen.contains(text)) // which some programs write
            continue;
        const std::string shown = withoutBlanks(script::fromUTF8(text.c_str()));
        showsAny |= all.find(shown) != all.npos;
        if (rest.starts_with(shown))
            rest.remove_prefix(shown.size());
    }
    return !rest.empty() ? marked : showsAny ? "" : all;
}

HostText hostTextOf(const std::string& text)
{
    constexpr std::int32_t utf8 = 2;
    return text::newTextFromStringN(text.data(), static_cast<std::int32_t>(text.size()), utf8);
}

}

// Null means that the widget shows what it should. List boxes are judged by their marked lines,
// all others by comparing the widget's drawing with drawnAnew. Even equal drawings don't suffice
// when the widget's is pale and the new one isn't, or when a text field shows another number than
// its value.
HostText findOtherWords(CosObj widget, CosObj drawnAnew)
{
    const Atom type = model::nameOf(model::inheritedEntry(widget, "FT"_atom));
    if (type == "Ch"_atom
        && !(model::integerOr(model::inheritedEntry(widget, "Ff"_atom), 0) & flagCombo)) {
        const std::string other = otherChoiceIn(widget);
        return other.empty() ? nullptr : hostTextOf(other);
    }
    const DrawnWords says{widget}, meant{drawnAnew};
    const std::string value = model::toText(model::inheritedEntry(widget, "V"_atom));
    // Programs without scripts leave out the form's own format.
    const bool isSame = says.hasPicture == meant.hasPicture
        && ((type == "Tx"_atom && says.text == withoutBlanks(script::fromUTF8(value.c_str())))
            || says.isSame(meant) || areSameLetters(says.text, meant.text));
    // The form's format may be a script that says anything.
    if (isSame && (!says.isPale || meant.isPale)
        && !(type == "Tx"_atom && showsOtherNumber(value, says.text)))
        return nullptr;
    // Taken anew from the drawing, because the text in DrawnWords has lost its blanks and would be
    // hard to read. A drawing without letters gives an empty text here, not null.
    std::u16string words;
    for (const fonts::ShownText& each : fonts::textsShownBy(drawingOf(widget)))
        words += (words.empty() ? u"" : u" ") + each.text;
    return hostTextOf(script::toUTF8(words));
}

namespace {

// "2027-03-05" and "5.3.2027". Where both have the year at the same end, their order counts.
bool areSameDay(const std::string& one, const std::string& other)
{
    // The optional zeros stay outside the groups, so "03" and "3" both give "3" and can be
    // compared as text. Day and month may stand in either order in the second form: "2027-03-05"
    // matches "5.3.2027" and "3/5/2027".
    static const std::regex yearFirst{R"((\d{4})\D0?(\d{1,2})\D0?(\d{1,2}))"},
        yearLast{R"(0?(\d{1,2})\D0?(\d{1,2})\D(\d{4}))"};
    std::smatch first, last;
    return std::regex_match(one, first, yearFirst) && std::regex_match(other, last, yearLast)
        && first.str(1) == last.str(3)
        && ((first.str(2) == last.str(1) && first.str(3) == last.str(2))
            || (first.str(2) == last.str(2) && first.str(3) == last.str(1)));
}

// U+0336 lays a stroke over the letter before it. The digits below remain in the text, so whoever
// compares only digits or numbers has to ask this as well.
bool isStruckOut(const std::string& text)
{
    return text.find("\u0336") != text.npos;
}

std::string digitsIn(std::string text)
{
    std::erase_if(text, [](char character) { return !isASCIIDigit(character); });
    return text;
}

}

// For a number both texts must show it under the same decimal sign. 12500 fits "12,500" and
// "EUR12,500.00" with a point as the sign; 12.5 fits "12.5" only with a point and "12,500" only
// with a comma, so these two differ. A text that showsNumber can't judge must have the same digits
// as the value. Values that are no numbers are compared as days, then as texts.
bool showSameValue(const std::string& value, const std::string& one, const std::string& other)
{
    const std::optional<double> number = readNumericText(value);
    const auto isShownBy = [&](const std::string& text, char decimalSign) {
        // A telephone number is no amount.
        return showsNumber(*number, text, decimalSign)
            .value_or(!isStruckOut(text) && digitsIn(text) == digitsIn(value));
    };
    const auto areWith = [&](char decimalSign) {
        return isShownBy(one, decimalSign) && isShownBy(other, decimalSign);
    };
    return number ? areWith('.') || areWith(',')
                  : areSameDay(one, other) || areSameDay(other, one)
            || isSameText(one, other, Capitals::areShown);
}

// Three digits behind its last sign may be thousands.
bool isAmountOf(const std::string& shown, const std::string& value)
{
    constexpr std::size_t mostDecimals = 2;
    const std::size_t sign = shown.find_last_of(".,");
    // "05.10" is a day, and "1.250" may be 1250 as people write it.
    if (sign == shown.npos || !findTypedAmount(shown) || FindAmountMarks(value).open)
        return false;
    // In "EUR1,222.50" the last sign is at 8 and the digits end at 11, which leaves two decimals.
    // "1.250" has three and is refused, as is an amount with nothing behind its sign.
    const std::size_t end = std::min(shown.find_first_not_of("0123456789", sign + 1), shown.size()),
                      decimals = end - sign - 1;
    return decimals > 0 && decimals <= mostDecimals && readNumericText(value)
        && isSameValue(amountIn(shown, shown[sign]), value);
}

// A simple font that lacks a letter of a name shows the others.
bool saysWords(CosObj widget, HostText text)
{
    const std::string letters = lettersOf(drawingOf(widget)),
                      words = withoutBlanks(script::fromUTF8(utf8Of(text).c_str()));
    const std::u16string drawn = script::fromUTF8(letters.c_str());
    const bool isExplained
        = std::ranges::any_of(drawn, [](char16_t each) { return each != 0xFFFD; });
    return letters == words || isAmountOf(letters, words)
        || (!isExplained && !drawn.empty() && areSameLetters(letters, words));
}

// The format is tried both ways, since either drawing may be the one without it.
bool DrawnWords::isSame(const DrawnWords& other) const
{
    return hasPicture == other.hasPicture
        && (isSameEntry(text, other.text) || isSameText(text, other.text)
            || isFormattedFrom(text, other.text) || isFormattedFrom(other.text, text));
}

// Replaces only the letters and what surrounds them; hasPicture and isPale remain as the
// annotation's own drawing gave them.
void DrawnWords::take(LegibleWords legible)
{
    text = script::toUTF8(legible.text);
    front = script::toUTF8(legible.front);
    behind = script::toUTF8(legible.behind);
    turn = legible.turn;
}

namespace {

// "5.März2027" has no other numbers than "2027-03-05", nor has "2:05PM" than "14:05:00".
bool hasNumbersOf(const std::string& value, const std::string& text)
{
    constexpr int century = 100, noon = 12;
    const auto numbersIn = [](const std::string& from) {
        std::set<int> numbers;
        static const std::regex digits{R"(\d{1,9})"};
        for (std::sregex_iterator each{from.begin(), from.end(), digits}, end; each != end; ++each)
            numbers.insert(std::stoi(each->str()));
        return numbers;
    };
    std::set<int> known = numbersIn(value);
    // Adds the year's last two digits and the hour on a twelve-hour clock: 2027 also allows 27,
    // and 14 allows 2. It goes over a copy, so that the numbers it adds aren't reduced again.
    for (const int number : std::set{known})
        known.insert({number % century, number % noon});
    const std::set<int> numbers = numbersIn(text);
    // The text may leave numbers out, as a date without its year does, but may not bring in a new
    // one. A text without any numbers proves nothing and is refused.
    return !numbers.empty() && std::ranges::includes(known, numbers);
}

}

// A number may be drawn as nothing only when it is zero. Other values must have the same letters
// and digits, whatever signs stand between them, or be a date or time whose numbers cover those in
// the text.
bool DrawnWords::isTyped(const std::string& value) const
{
    static const std::regex dateOrTime{R"(\d{4}-\d\d-\d\d.*|\d\d:\d\d.*)"};
    const std::string plain = withoutBlanks(script::fromUTF8(value.c_str()));
    const auto lettersIn = [](std::string from) {
        std::erase_if(from, [](unsigned char each) {
            // Bytes from 0x80 up belong to letters in UTF-8 such as "ä" and have to stay; only
            // ASCII signs are removed.
            return each < 0x80 && !isASCIILetterOrDigit(static_cast<char>(each));
        });
        return from;
    };
    if (readNumericText(value))
        return text.empty() ? isSameValue(value, "0") : showSameValue(value, plain, text);
    return isSameText(lettersIn(text), lettersIn(plain), Capitals::areShown)
        || (std::regex_match(value, dateOrTime) && !isStruckOut(text) && hasNumbersOf(value, text));
}

// A hint that goes is no news, nor is a value that is drawn at last as it is.
bool DrawnWords::staysIn(const DrawnWords& later, const std::string& value) const
{
    // What stands beside it may shrink from its far end only. "TotalEUR" in front may become "EUR"
    // or nothing, but not "USD", which would read as something new.
    return (isSame(later) || showSameValue(value, text, later.text)
               || later.text == withoutBlanks(script::fromUTF8(value.c_str())))
        && turn == later.turn && front.ends_with(later.front) && behind.starts_with(later.behind);
}

}
