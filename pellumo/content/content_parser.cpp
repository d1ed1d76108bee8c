/*
 * Turns the operators of a content stream into a tree of elements, each with the text that draws
 * it, the box it covers and the state it is drawn in. Operands are gathered until an operator
 * comes, which execute hands to the marked content, text, path, object or state routines. State
 * operators make no elements: they form chains, each pointing at the one before, and an element
 * notes where in its chain it stands. Positions are followed through the matrices only to find the
 * boxes. Broken streams are read as far as they make sense, without an error.
 */
#include "pellumo/content/content_parser.h"

#include "pellumo/content/containers.h"
#include "pellumo/content/content_writer.h"
#include "pellumo/cos/lexer.h"
#include "pellumo/cos/numbers.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"

#include <map>
#include <memory>
#include <optional>

namespace pellumo::content {

using namespace model;

namespace {

// Marked content that lies deeper is passed over.
constexpr std::size_t deepestContainer = 250;

// Empty for any other token.
std::string stringOf(const cos::Token& token)
{
    return token.kind == cos::Token::Kind::string   ? cos::decodeString(token.text)
        : token.kind == cos::Token::Kind::hexString ? cos::decodeHexString(token.text)
                                                    : std::string{};
}

// An element as the stream had it.
struct ParsedElement final : Element {
    std::string operators;
    // Shared by all elements of a stream, since state and stateBehind point into it and are needed
    // long after the parser is gone.
    std::shared_ptr<const StateOperators> states; // of the stream
    const StateOperator* state = nullptr; // in which it is drawn
    const StateOperator* stateBehind = nullptr; // to which its operators lead
    Box extent;
    bool isText = false;
    Atom xObject = Atom::none; // its name in the resources
    CosObj resources = nullptr;

    void draw(ContentWriter& writer) const override
    {
        writer.enter(state, resources);
        // The two differ where the element's own operators change the state, as a painted path
        // that also clips or a text that sets a font. The writer has to know, or it would count on
        // the old state for the next element.
        if (stateBehind != state)
            writer.passTo(stateBehind);
        writer.append(operators, resources);
    }
    std::optional<const StateOperator*> startingState() const override { return state; }
    Box box() const override { return extent; }
    ElementKind kind() const override
    {
        return isText          ? ElementKind::text
            : isForm(object()) ? ElementKind::form
                               : ElementKind::other;
    }
    // Whoever puts another form under the same name changes what is drawn.
    CosObj object() const override
    {
        return xObject == Atom::none ? nullptr
                                     : entryOf(entryOf(resources, "XObject"_atom), xObject);
    }
    CosObj outerResources() const override { return resources; }
    std::string textCodes() const override
    {
        // For "[(AB) -120 (C)] TJ" this gives "ABC": numbers and operators add nothing. For an
        // element that is no text the loop ends before its first round.
        std::string codes;
        cos::Lexer lexer{operators};
        for (cos::Token token = lexer.next(); isText && token.kind != cos::Token::Kind::end;
             token = lexer.next())
            codes += stringOf(token);
        return codes;
    }
};

struct Font {
    std::optional<fonts::WidthReader> widths;
    double top = 1, bottom = -0.25; // at size 1
};

// Copied as a whole by "q" and put back by "Q". The matrix leads from the present coordinates to
// those of the content as a whole, in which the clip and all boxes are kept.
struct State {
    const StateOperator* operators = nullptr; // that led here
    Matrix matrix;
    Box clip = Box::everything();
    double lineWidth = 1;
    const Font* font = nullptr;
    double fontSize = 0, charSpacing = 0, wordSpacing = 0, scale = 1, leading = 0, rise = 0;
    std::int32_t textMode = 0;
};

// A text object that isn't complete yet.
struct OpenText {
    std::string operators;
    // The state operators alone, without what shows text. They still hold behind ET, so later
    // elements need them.
    std::string staying;
    Box box;
    bool draws = false;
    int openMarks = 0; // of marked content inside it
    int marksToEnd = 0; // of that around it
};

class Parser {
public:
    // Both the lexer and content_ look into the caller's string, which has to live as long as the
    // parser.
    Parser(Content& content, std::string_view operators, CosDoc document)
        : content_{operators}
        , lexer_{operators}
        , resources_{content.resources}
        , document_{document}
        , current_{&content}
    {
    }

    void parse()
    {
        for (;;) {
            lexer_.skipSpace();
            // The start moves only while no operand waits, so the text from there to the end of
            // the operator holds its operands as they were written. Arrays and dictionaries come
            // as single tokens, each an operand of its own.
            if (operands_.empty())
                start_ = lexer_.position();
            const cos::Token token = lexer_.next();
            if (token.kind == cos::Token::Kind::end)
                break;
            if (isOperand(token)) {
                operands_.push_back({token, numberOf(token)});
                continue;
            }
            execute(token.text);
            operands_.clear();
        }
        // A stream may end within a text; what it has shown by then still becomes an element.
        // Operands without an operator are dropped.
        if (text_)
            finishText();
    }

private:
    struct Operand {
        cos::Token token;
        double number;
    };

    static bool isOperand(const cos::Token& token)
    {
        return token.kind != cos::Token::Kind::keyword || token.text == "true"
            || token.text == "false" || token.text == "null";
    }

    static double numberOf(const cos::Token& token)
    {
        cos::Number number;
        if (token.kind == cos::Token::Kind::integer)
            return static_cast<double>(token.integer);
        return token.kind == cos::Token::Kind::real && cos::parseNumber(token.text, number)
            ? cos::toDouble(number)
            : 0;
    }

    double number(std::size_t index) const
    {
        return index < operands_.size() ? operands_[index].number : 0;
    }

    // Operands count from the end, so that what stands before them by mistake does no harm.
    double last(std::size_t fromEnd) const
    {
        // In "5 1 0 0 1 72 700 cm" last(6) is 1 and last(2) is 72, so the stray 5 is not seen. An
        // operand that is missing counts as 0; the comparison also keeps the subtraction from
        // going below zero.
        return fromEnd <= operands_.size() ? number(operands_.size() - fromEnd) : 0;
    }

    Matrix matrixOperand() const { return {last(6), last(5), last(4), last(3), last(2), last(1)}; }

    // As `last`.
    Atom lastName(std::size_t fromEnd) const
    {
        return fromEnd <= operands_.size() ? nameOperand(operands_.size() - fromEnd) : Atom::none;
    }

    Atom nameOperand(std::size_t index) const
    {
        return index < operands_.size() && operands_[index].token.kind == cos::Token::Kind::name
            ? internAtom(cos::decodeName(operands_[index].token.text))
            : Atom::none;
    }

    CosObj resource(Atom category, Atom name) const
    {
        return name == Atom::none ? cos::getNullObject()
                                  : entryOf(entryOf(resources_, category), name);
    }

    void execute(std::string_view name)
    {
        // The data of an inline image is no sequence of tokens. It has to be skipped before the
        // text is cut out below, which then reaches to the end of the image.
        if (name == "BI" && !lexer_.skipInlineImage())
            return;
        const std::string_view written = content_.substr(start_, lexer_.position() - start_);
        if (name == "BMC" || name == "BDC") {
            beginMarked(name, written);
        } else if (name == "EMC") {
            endMarked(written);
        } else if (name == "BT") {
            text_.emplace();
            text_->operators = "BT\n";
            // Each text object starts at the origin again, while font, spacing and leading in the
            // state go on.
            textMatrix_ = lineMatrix_ = {};
        } else if (text_) {
            textOperator(name, written);
        } else if (isPathOperator(name)) {
            pathOperator(name, written);
        } else if (name == "Do" || name == "sh" || name == "BI") {
            drawObject(name, written);
        } else if (changeState(name)) {
            appendState(std::string{written}.append("\n"));
        }
    }

    ParsedElement* newElement()
    {
        auto* element = new ParsedElement;
        element->states = states_;
        // Takes the state as it is now. So call it before appendState when the element's own
        // operators change the state, and set stateBehind afterwards.
        element->state = element->stateBehind = state_.operators;
        element->resources = resources_;
        return element;
    }

    void finishElement(ParsedElement* element)
    {
        // The clip is that of the moment, so a path that also clips must be finished before it
        // narrows the clip.
        element->extent.limitTo(state_.clip);
        current_->append(element);
    }

    void appendState(std::string operators, bool saves = false)
    {
        const StateOperator* before = state_.operators;
        // Elements and later entries keep pointers to these entries, so StateOperators must not
        // move them as it grows. In "q 2 w Q 1 g" the "q" has depth 1 and "w" 2; after "Q" the
        // chain is back where it was before, and "g" has depth 1 again.
        states_->push_back({before, before ? before->depth + 1 : 1, saves, std::move(operators)});
        state_.operators = &states_->back();
    }

    // Whether the operator has to be kept for those behind it.
    bool changeState(std::string_view name)
    {
        // These are kept as text only: none of them changes a value in State, so no box depends on
        // them here.
        constexpr std::string_view others[] = {"J", "j", "M", "d", "ri", "i", "gs", "CS", "cs",
            "SC", "SCN", "sc", "scn", "G", "g", "RG", "rg", "K", "k", "MP", "DP"};
        if (name == "q") {
            // The copy is made before the entry for "q" is added, so "Q" also leaves that entry
            // behind and needs none of its own. Both return false because nothing is left for the
            // caller to append. A "Q" without a "q" is passed over.
            saved_.push_back(state_);
            appendState({}, true);
            return false;
        }
        if (name == "Q") {
            if (saved_.empty())
                return false;
            state_ = saved_.back();
            saved_.pop_back();
            return false;
        }
        // The new matrix works first, then the old one. After a scaling by 2, "1 0 0 1 10 0 cm"
        // moves the origin to 20, not to 10.
        if (name == "cm")
            state_.matrix = matrixOperand() * state_.matrix;
        else if (name == "w")
            state_.lineWidth = last(1);
        else if (name == "Tf") {
            state_.font = findFont();
            state_.fontSize = last(1);
        } else if (name == "Tc")
            state_.charSpacing = last(1);
        else if (name == "Tw")
            state_.wordSpacing = last(1);
        else if (name == "Tz")
            state_.scale = last(1) / 100;
        else if (name == "TL")
            state_.leading = last(1);
        else if (name == "Ts")
            state_.rise = last(1);
        else if (name == "Tr")
            state_.textMode = last(1) >= 0 && last(1) <= 7 ? static_cast<std::int32_t>(last(1)) : 0;
        else
            return std::ranges::find(others, name) != std::end(others);
        return true;
    }

    // Marked content

    void beginMarked(std::string_view name, std::string_view written)
    {
        std::size_t tag = 0; // behind what stands before it by mistake
        while (tag < operands_.size() && operands_[tag].token.kind != cos::Token::Kind::name)
            ++tag;
        // What gets no container is still counted, so that its EMC doesn't close one that lies
        // around it. Its elements go to the container that is open.
        if (containers_.size() >= deepestContainer || tag == operands_.size()) {
            ++tooDeep_;
            return;
        }
        auto* container = new Container;
        container->tag = nameOperand(tag);
        container->document = document_;
        container->isInsideText = text_.has_value();
        if (tag + 1 < operands_.size()
            && operands_[tag + 1].token.kind == cos::Token::Kind::dictionaryStart) {
            const std::string_view tagText = operands_[tag].token.text;
            // The text between the tag and the operator is taken as it stands: "/Span <</MCID 3>>
            // BDC" leaves "<</MCID 3>>". This needs the token's text to lie in the same string as
            // `written`. The search for the first character finds one, since a dictionary begins
            // there.
            std::string_view properties{
                tagText.end(), static_cast<std::size_t>(written.end() - tagText.end())};
            properties.remove_suffix(name.size());
            const std::string_view spaces = " \t\r\n\f";
            properties.remove_prefix(properties.find_first_not_of(spaces));
            container->propertiesText
                = properties.substr(0, properties.find_last_not_of(spaces) + 1);
            container->isInline = true;
        } else if (const CosObj found = resource("Properties"_atom, nameOperand(tag + 1));
                   isDictionary(found)) {
            container->properties = found;
        }
        current_->append(container);
        // In a text the marks stay among its operators, and the container is only a note beside
        // it: current_ doesn't change, so no elements go into it.
        if (text_) {
            text_->operators.append(written).append("\n");
            ++text_->openMarks;
            return;
        }
        containers_.push_back(current_);
        current_ = &container->content();
    }

    // Marked content either holds whole text objects or lies in one. Where a stream mixes them up,
    // that inside ends with the text, and that outside behind it.
    void endMarked(std::string_view written)
    {
        // The order matters. In "/A BMC BT EMC ET" the mark lies around the text, so its end waits
        // in marksToEnd until ET. In "BT /A BMC ET EMC" finishText has already written the end,
        // and the late EMC is swallowed, but only with as many containers open as at that time;
        // otherwise it closes the one opened since.
        if (tooDeep_ > 0) {
            --tooDeep_;
        } else if (text_ && text_->openMarks > 0) {
            text_->operators.append(written).append("\n");
            --text_->openMarks;
        } else if (text_) {
            ++text_->marksToEnd;
        } else if (!marksEnded_.empty() && marksEnded_.back() == containers_.size()) {
            marksEnded_.pop_back();
        } else if (!containers_.empty()) {
            current_ = containers_.back();
            containers_.pop_back();
        }
    }

    // Paths

    static bool isPathOperator(std::string_view name)
    {
        for (std::string_view known : {"m", "l", "c", "v", "y", "h", "re", "W", "W*", "n", "S", "s",
                 "f", "F", "f*", "B", "B*", "b", "b*"})
            if (name == known)
                return true;
        return false;
    }

    void pathOperator(std::string_view name, std::string_view written)
    {
        if (name == "W" || name == "W*")
            clipOperator_ = name;
        if (name == "re") {
            const Point corner{last(4), last(3)};
            Box rect;
            rect.add(corner);
            // Width and height may be negative; adding two opposite corners gives the same box
            // either way.
            rect.add(Point{corner.x + last(2), corner.y + last(1)});
            pathBox_.add(rect.transformed(state_.matrix));
        } else {
            // The control points of curves are added like any others. A curve stays within the
            // hull of its points, so the box may be too large for it but not too small.
            for (std::size_t i = 0; i + 1 < operands_.size(); i += 2)
                pathBox_.add(state_.matrix.apply({number(i), number(i + 1)}));
        }
        constexpr std::string_view painting = "nSsfFBb";
        // The first letter is enough to tell the operators that end a path from those that build
        // it or only mark it for clipping.
        if (painting.find(name[0]) == painting.npos) {
            path_.append(written).append("\n");
            return;
        }
        // "0 0 100 50 re W n" makes no element, only the state text "0 0 100 50 re", "W", "n".
        // With "f" for "n" there is also an element that paints and clips at once, and the state
        // text repeats the clipping without the paint for those behind it. The copy is made first,
        // as the painting operator is added to path_ later.
        std::string clipping = clipOperator_.empty() ? "" : path_ + "n\n";
        ParsedElement* const element = name == "n" ? nullptr : newElement();
        if (!clipping.empty())
            appendState(std::move(clipping));
        if (element) {
            element->stateBehind = state_.operators;
            element->operators = path_.append(written).append("\n");
            element->extent = pathBox_;
            if (name[0] != 'f' && name[0] != 'F')
                widenByStroke(element->extent);
            finishElement(element);
        }
        if (!clipOperator_.empty())
            state_.clip.limitTo(pathBox_);
        path_.clear();
        clipOperator_.clear();
        pathBox_ = {};
    }

    void widenByStroke(Box& box) const
    {
        if (box.isEmpty())
            return;
        // Half of the stroke lies outside the path. A width of 2 under a scaling by 3 gives a
        // square of 6, so each side moves out by 3; the larger side counts where the scaling is
        // uneven.
        const Box line = Box{0, 0, state_.lineWidth, state_.lineWidth}.transformed(state_.matrix);
        const double half = std::max(line.right - line.left, line.top - line.bottom) / 2;
        box = {box.left - half, box.bottom - half, box.right + half, box.top + half};
    }

    // Images, forms and shadings

    void drawObject(std::string_view name, std::string_view written)
    {
        if (name != "BI" && lastName(1) == Atom::none)
            return;
        ParsedElement* const element = newElement();
        element->operators.append(written).append("\n");
        // An image fills the unit square of its coordinates, and the matrix gives it size and
        // place. A shading has no such limits and fills the clip; a form brings its own box.
        Box unit{0, 0, 1, 1};
        if (name == "sh")
            element->extent = state_.clip;
        else
            element->extent = unit.transformed(state_.matrix);
        if (name == "Do") {
            element->xObject = lastName(1);
            if (const CosObj form = element->object(); isForm(form))
                element->extent = formBox(form).transformed(state_.matrix);
        }
        finishElement(element);
    }

    // Text

    void textOperator(std::string_view name, std::string_view written)
    {
        if (name == "ET")
            return finishText();
        // They have no place in a text object, so they neither change the state nor get into its
        // operators.
        if (name == "q" || name == "Q")
            return;
        text_->operators.append(written).append("\n");
        if (name == "Td" || name == "TD") {
            // "0 -14 TD" leaves a leading of 14, so that a "T*" behind it goes down by 14 again.
            if (name == "TD")
                state_.leading = -last(1);
            nextLine(last(2), last(1));
        } else if (name == "Tm") {
            textMatrix_ = lineMatrix_ = matrixOperand();
        } else if (name == "T*") {
            nextLine(0, -state_.leading);
        } else if (name == "Tj" || name == "TJ") {
            showText();
        } else if (name == "'" || name == "\"") {
            nextLine(0, -state_.leading);
            showText();
        } else if (isPathOperator(name) || name == "Do") {
            text_->draws = true; // where it has no place, but is seen
        } else if (changeState(name)) {
            text_->staying.append(written).append("\n");
        }
    }

    void nextLine(double x, double y)
    {
        // The step counts from the start of the line, not from where the last glyph ended, which
        // is why the line has a matrix of its own.
        lineMatrix_ = Matrix{1, 0, 0, 1, x, y} * lineMatrix_;
        textMatrix_ = lineMatrix_;
    }

    void showText()
    {
        text_->draws = true;
        double width = 0;
        for (const auto& [token, number] : operands_) {
            // Numbers in the array of TJ are thousandths of the font size and move back: -120 at
            // size 10 and scale 1 adds 1.2. Brackets have the number 0 and change nothing.
            if (token.kind == cos::Token::Kind::string || token.kind == cos::Token::Kind::hexString)
                width += widthOf(stringOf(token));
            else
                width -= number / 1000 * state_.fontSize * state_.scale;
        }
        const Font plain;
        const Font& font = state_.font ? *state_.font : plain;
        // At size 12 with a rise of 2 and no known font, the glyphs reach from -3 + 2 = -1 to 12 +
        // 2 = 14.
        const Box glyphs{0, font.bottom * state_.fontSize + state_.rise, width,
            font.top * state_.fontSize + state_.rise};
        text_->box.add(glyphs.transformed(textMatrix_ * state_.matrix));
        // The next string starts where this one ended, while lineMatrix_ stays.
        textMatrix_ = Matrix{1, 0, 0, 1, width, 0} * textMatrix_;
    }

    double widthOf(std::string_view bytes) const
    {
        if (!state_.font || !state_.font->widths)
            return 0;
        // If the font gives 1.5 for "A B", size 10 with a character spacing of 0.2 and a word
        // spacing of 1 makes 15 + 0.6 + 1 = 16.6; a scale of 0.5 halves all of it.
        double width = Box::toDouble(state_.font->widths->widthOf(bytes)) * state_.fontSize;
        for (const char byte : bytes)
            width += state_.charSpacing + (byte == ' ' ? state_.wordSpacing : 0);
        return width * state_.scale;
    }

    void finishText()
    {
        constexpr std::int32_t clips = 4; // in this mode and above
        OpenText text = std::move(*text_);
        // The text has to be gone before endMarked is called below, or that would count the marks
        // for it once more.
        text_.reset();
        for (int i = 0; i < text.openMarks; ++i)
            text.operators += "EMC\n";
        text.operators += "ET\n";
        // A text that shows nothing makes no element, but the state it sets still holds. The
        // element is made before the state moves on.
        ParsedElement* const element = text.draws ? newElement() : nullptr;
        // In the clipping modes the glyphs themselves become the clip, so those behind need all of
        // the text's operators and not just the staying ones. They are copied here because the
        // element takes them afterwards.
        if (text.draws && state_.textMode >= clips)
            appendState(text.operators);
        else if (!text.staying.empty())
            appendState(std::move(text.staying));
        if (element) {
            element->isText = true;
            element->stateBehind = state_.operators;
            element->operators = std::move(text.operators);
            element->extent = text.box;
            finishElement(element);
        }
        for (; text.marksToEnd > 0; --text.marksToEnd)
            endMarked({});
        // Noted only after the outer marks are closed. Earlier, the loop above would use these
        // entries up, and the number of open containers would be too high.
        marksEnded_.insert(
            marksEnded_.end(), static_cast<std::size_t>(text.openMarks), containers_.size());
    }

    const Font* findFont()
    {
        const CosObj dictionary = resource("Font"_atom, lastName(2));
        // Without a handle the state has no font: its texts get no width from their strings, and
        // the height of a plain Font.
        const PDFont handle = fontFromCosObj(dictionary);
        if (!handle)
            return nullptr;
        // Metrics and widths are read once for each font. States keep pointers to the entries,
        // also the saved ones, which a map leaves in place when others are added.
        const auto [found, isNew] = fonts_.try_emplace(handle);
        if (isNew) {
            const HostFontMetrics metrics = getFontMetrics(handle);
            found->second.widths.emplace(dictionary);
            found->second.top = Box::toDouble(metrics.boundingBox.top) / 1000;
            found->second.bottom = Box::toDouble(metrics.boundingBox.bottom) / 1000;
        }
        return &found->second;
    }

    std::string_view content_;
    cos::Lexer lexer_;
    CosObj resources_;
    CosDoc document_;
    std::size_t start_ = 0; // of the operator's first operand
    std::vector<Operand> operands_;

    Content* current_; // of the innermost open container
    std::vector<Content*> containers_; // those around it
    std::int64_t tooDeep_ = 0;
    std::vector<std::size_t> marksEnded_; // before their operator; how many were open around each

    std::shared_ptr<StateOperators> states_ = std::make_shared<StateOperators>();
    State state_;
    std::vector<State> saved_;
    std::map<PDFont, Font> fonts_;

    // The path so far, as written, until an operator paints or ends it. pathBox_ grows beside it
    // and is cleared with it.
    std::string path_;
    std::string clipOperator_;
    Box pathBox_;

    std::optional<OpenText> text_;
    Matrix textMatrix_, lineMatrix_;
};

}

// Elements take copies of their operators, so the string may go once this returns. The resources
// and the document are only pointed at.
void parseContent(Content& content, const std::string& operators, CosDoc document)
{
    Parser{content, operators, document}.parse();
}

}
