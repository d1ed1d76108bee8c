#include "pellumo/content/content_parser.h"

#include "pellumo/content/containers.h"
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

// An element as the stream had it.
struct ParsedElement final : Element {
    std::string operators;
    std::string staying;
    Box extent;
    CosObj xObject = nullptr;
    CosObj resources = nullptr;

    std::string draw(Resources&) const override { return operators; }
    std::string remainder() const override { return staying; }
    Box box() const override { return extent; }
    CosObj object() const override { return xObject; }
    CosObj outerResources() const override { return resources; }
};

struct Font {
    std::optional<fonts::WidthReader> widths;
    double top = 1, bottom = -0.25; // at size 1
};

struct State {
    Matrix matrix;
    Box clip = Box::everything();
    double lineWidth = 1;
    const Font* font = nullptr;
    double fontSize = 0, charSpacing = 0, wordSpacing = 0, scale = 1, leading = 0, rise = 0;
};

class Parser {
public:
    Parser(std::string_view content, CosObj resources, CosDoc document)
        : content_{content}
        , lexer_{content}
        , resources_{resources}
        , document_{document}
    {
    }

    ParsedContent parse()
    {
        for (;;) {
            lexer_.skipSpace();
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
        if (text_)
            finishText();
        while (!open_.empty())
            closeContainer({});
        for (; !saved_.empty(); saved_.pop_back())
            result_.tail += "Q\n";
        return std::move(result_);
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
        return fromEnd <= operands_.size() ? number(operands_.size() - fromEnd) : 0;
    }

    Matrix matrixOperand() const { return {last(6), last(5), last(4), last(3), last(2), last(1)}; }

    Atom nameOperand(std::size_t index) const
    {
        return index < operands_.size() && operands_[index].token.kind == cos::Token::Kind::name
            ? internAtom(cos::decodeName(operands_[index].token.text))
            : Atom::none;
    }

    CosObj resource(Atom category, std::size_t index = 0) const
    {
        const Atom name = nameOperand(index);
        return name == Atom::none ? cos::getNullObject()
                                  : entryOf(entryOf(resources_, category), name);
    }

    void execute(std::string_view name)
    {
        if (name == "BI")
            skipInlineImage();
        const std::string_view written = content_.substr(start_, lexer_.position() - start_);
        if (document_ && markOperator(name, written) && !text_)
            return;
        if (name == "BT") {
            text_.emplace();
            textMatrix_ = lineMatrix_ = {};
        }
        if (text_) {
            textOperator(name, written);
        } else if (isPathOperator(name)) {
            pathOperator(name, written);
        } else if (name == "Do" || name == "sh" || name == "BI") {
            drawObject(name, written);
        } else if (changeState(name)) {
            result_.tail.append(written).append("\n");
        }
    }

    void finishElement(ParsedElement* element)
    {
        element->extent.limitTo(state_.clip);
        result_.slots.push_back({std::exchange(result_.tail, {}), element, state_.matrix});
    }

    // False when the operator has to go: it would restore a state that was never saved.
    bool changeState(std::string_view name)
    {
        if (name == "q") {
            saved_.push_back(state_);
        } else if (name == "Q") {
            if (saved_.empty())
                return false;
            state_ = saved_.back();
            saved_.pop_back();
        } else if (name == "cm") {
            state_.matrix = matrixOperand() * state_.matrix;
        } else if (name == "w") {
            state_.lineWidth = last(1);
        } else if (name == "Tf") {
            state_.font = findFont();
            state_.fontSize = last(1);
        } else if (name == "Tc") {
            state_.charSpacing = last(1);
        } else if (name == "Tw") {
            state_.wordSpacing = last(1);
        } else if (name == "Tz") {
            state_.scale = last(1) / 100;
        } else if (name == "TL") {
            state_.leading = last(1);
        } else if (name == "Ts") {
            state_.rise = last(1);
        }
        return true;
    }

    // Marked content

    struct OpenContainer {
        std::unique_ptr<Container> container;
        ParsedContent outside;
    };

    // Whether the operator began or ended a container.
    bool markOperator(std::string_view name, std::string_view written)
    {
        const bool ends = name == "EMC";
        if (ends ? open_.empty() : name != "BMC" && name != "BDC")
            return false;
        if (ends ? tooDeep_ > 0 : open_.size() == deepestContainer) {
            tooDeep_ += ends ? -1 : 1;
            return false;
        }
        std::string own = text_ ? "" : std::string{written} + "\n";
        if (ends)
            closeContainer(std::move(own));
        else
            openContainer(std::move(own), written);
        return true;
    }

    void openContainer(std::string opening, std::string_view written)
    {
        auto container = std::make_unique<Container>();
        container->tag = nameOperand(0);
        container->opening = std::move(opening);
        container->document = document_;
        if (operands_.size() > 1 && operands_[1].token.kind == cos::Token::Kind::dictionaryStart) {
            cos::Lexer behindTag{written};
            behindTag.next();
            container->propertiesText = written.substr(behindTag.position());
        } else {
            container->properties = resource("Properties"_atom, 1);
        }
        open_.push_back({std::move(container), std::exchange(result_, {})});
    }

    void closeContainer(std::string closing)
    {
        OpenContainer open = std::move(open_.back());
        open_.pop_back();
        open.container->closing = std::move(closing);
        open.container->content.fill(std::move(result_.slots), std::move(result_.tail));
        result_ = std::move(open.outside);
        result_.slots.push_back(
            {std::exchange(result_.tail, {}), open.container.release(), state_.matrix});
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
            rect.add(Point{corner.x + last(2), corner.y + last(1)});
            pathBox_.add(rect.transformed(state_.matrix));
        } else {
            for (std::size_t i = 0; i + 1 < operands_.size(); i += 2)
                pathBox_.add(state_.matrix.apply({number(i), number(i + 1)}));
        }
        constexpr std::string_view painting = "nSsfFBb";
        if (painting.find(name[0]) == painting.npos) {
            path_.append(written).append("\n");
            return;
        }
        const std::string clipping = clipOperator_.empty() ? "" : path_ + "n\n";
        if (name == "n") {
            result_.tail += clipping;
        } else {
            auto* element = new ParsedElement;
            element->operators = path_.append(written).append("\n");
            element->staying = clipping;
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
        const Box line = Box{0, 0, state_.lineWidth, state_.lineWidth}.transformed(state_.matrix);
        const double half = std::max(line.right - line.left, line.top - line.bottom) / 2;
        box = {box.left - half, box.bottom - half, box.right + half, box.top + half};
    }

    // Images, forms and shadings

    void drawObject(std::string_view name, std::string_view written)
    {
        auto* element = new ParsedElement;
        element->operators.append(written).append("\n");
        Box unit{0, 0, 1, 1};
        if (name == "sh")
            element->extent = state_.clip;
        else
            element->extent = unit.transformed(state_.matrix);
        if (name == "Do") {
            element->xObject = resource("XObject"_atom);
            element->resources = resources_;
            if (element->isForm())
                element->extent = formBox(element->xObject).transformed(state_.matrix);
        }
        finishElement(element);
    }

    // Its data may hold anything; it ends at an EI between white space.
    void skipInlineImage()
    {
        while (!lexer_.next().isKeyword("ID") && lexer_.position() < content_.size()) { }
        const auto isSpace
            = [&](std::size_t at) { return at >= content_.size() || cos::isSpace(content_[at]); };
        std::size_t end = content_.find("EI", lexer_.position());
        while (end != content_.npos && !(isSpace(end - 1) && isSpace(end + 2)))
            end = content_.find("EI", end + 1);
        lexer_.setPosition(std::min(end, content_.size() - 2) + 2);
    }

    // Text

    struct Text {
        std::string operators;
        std::string staying;
        Box box;
        bool draws = false;
    };

    void textOperator(std::string_view name, std::string_view written)
    {
        text_->operators.append(written).append("\n");
        if (name == "ET")
            return finishText();
        if (name == "Td" || name == "TD") {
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
        } else if (name != "BT" && changeState(name)) {
            text_->staying.append(written).append("\n");
        }
    }

    void nextLine(double x, double y)
    {
        lineMatrix_ = Matrix{1, 0, 0, 1, x, y} * lineMatrix_;
        textMatrix_ = lineMatrix_;
    }

    void showText()
    {
        text_->draws = true;
        double width = 0;
        for (const auto& [token, number] : operands_) {
            if (token.kind == cos::Token::Kind::string)
                width += widthOf(cos::decodeString(token.text));
            else if (token.kind == cos::Token::Kind::hexString)
                width += widthOf(cos::decodeHexString(token.text));
            else
                width -= number / 1000 * state_.fontSize * state_.scale;
        }
        const Font plain;
        const Font& font = state_.font ? *state_.font : plain;
        const Box glyphs{0, font.bottom * state_.fontSize + state_.rise, width,
            font.top * state_.fontSize + state_.rise};
        text_->box.add(glyphs.transformed(textMatrix_ * state_.matrix));
        textMatrix_ = Matrix{1, 0, 0, 1, width, 0} * textMatrix_;
    }

    double widthOf(std::string_view bytes) const
    {
        if (!state_.font || !state_.font->widths)
            return 0;
        double width = Box::toDouble(state_.font->widths->widthOf(bytes)) * state_.fontSize;
        for (const char byte : bytes)
            width += state_.charSpacing + (byte == ' ' ? state_.wordSpacing : 0);
        return width * state_.scale;
    }

    void finishText()
    {
        Text text = std::move(*text_);
        text_.reset();
        if (!text.draws) {
            result_.tail += text.operators;
            return;
        }
        auto* element = new ParsedElement;
        element->operators = std::move(text.operators);
        element->staying = std::move(text.staying);
        element->extent = text.box;
        finishElement(element);
    }

    const Font* findFont()
    {
        const CosObj dictionary = resource("Font"_atom);
        const PDFont handle = fontFromCosObj(dictionary);
        if (!handle)
            return nullptr;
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
    ParsedContent result_; // of the innermost open container
    std::vector<OpenContainer> open_;
    std::int64_t tooDeep_ = 0;

    State state_;
    std::vector<State> saved_;
    std::map<PDFont, Font> fonts_;

    std::string path_;
    std::string clipOperator_;
    Box pathBox_;

    std::optional<Text> text_;
    Matrix textMatrix_, lineMatrix_;
};

}

ParsedContent parseContent(std::string_view content, CosObj resources, CosDoc document)
{
    return Parser{content, resources, document}.parse();
}

}
