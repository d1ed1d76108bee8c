/*
 * Turns the text of an XPath expression into a tree of XPathExpression nodes by recursive descent,
 * then shortens some of its paths. parseBinary goes down the operator levels to parseUnary,
 * parseUnion and parsePath; brackets, arguments and predicates lead from there back to
 * parseBinary(0). The parsing methods share one cursor, position_, which moves forward except
 * where a name is read ahead and put back. Two counters bound nesting and operators, because
 * simplify and the destructors walk the tree by recursion. Errors leave as exceptions through
 * ThrowXPathError, so a caller gets a whole tree or none.
 */
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/query/xpath_expression.h"
#include "forms/engine/xml/xml_error_ids.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <utility>

// Passes the enumerator's number as the first parameter and the text as the second, so renumbering
// XPathError changes what the message carries.
void ThrowXPathError(XPathError error, std::string_view text)
{
    ThrowEngineMessage(xqMessage::collecting(XMLError::xpathFailed)
                           .addIntParam(static_cast<int>(error))
                           .addParam(text));
}

namespace {

using enum XPathOperator;

// Spelled as they stand before "::". parseStep fails on a name that has no row here.
constexpr std::pair<std::string_view, XPathAxis> axes[] = {
    {"ancestor", XPathAxis::ancestor},
    {"ancestor-or-self", XPathAxis::ancestorOrSelf},
    {"attribute", XPathAxis::attribute},
    {"child", XPathAxis::child},
    {"descendant", XPathAxis::descendant},
    {"descendant-or-self", XPathAxis::descendantOrSelf},
    {"following", XPathAxis::following},
    {"following-sibling", XPathAxis::followingSibling},
    {"namespace", XPathAxis::namespaceNodes},
    {"parent", XPathAxis::parent},
    {"preceding", XPathAxis::preceding},
    {"preceding-sibling", XPathAxis::precedingSibling},
    {"self", XPathAxis::self},
};

// These count as node types only with "(" after them: "text()" tests for text nodes, while "text"
// is an element of that name.
constexpr std::pair<std::string_view, XPathNodeTest> nodeTypes[] = {
    {"node", XPathNodeTest::anyNode},
    {"text", XPathNodeTest::text},
    {"comment", XPathNodeTest::comment},
    {"processing-instruction", XPathNodeTest::instruction},
};

// Binary operators by how strongly they bind, the weakest first.
struct BinaryOperator {
    int level;
    std::string_view text;
    XPathOperator op;
};
// Order matters where one token begins another: "<=" has to come before "<", or "a <= b" would
// lose its "<" and leave "=" where an operand should start.
constexpr BinaryOperator binaryOperators[] = {
    {0, "or", orElse},
    {1, "and", andAlso},
    {2, "!=", notEqual},
    {2, "=", equal},
    {3, "<=", lessOrEqual},
    {3, ">=", greaterOrEqual},
    {3, "<", less},
    {3, ">", greater},
    {4, "+", add},
    {4, "-", subtract},
    {5, "*", multiply},
    {5, "div", divide},
    {5, "mod", modulo},
};
// One above the highest level in the table. parseBinary hands over to parseUnary here, so a new
// level in the table has to move it.
constexpr int unaryLevel = 6;

constexpr bool isNameStart(char c)
{
    // Bytes from 0x80 up belong to UTF-8 sequences and are accepted without a closer look. The
    // cast is needed where char is signed, as such bytes would be negative there.
    return isASCIILetter(c) || c == '_' || static_cast<unsigned char>(c) >= 0x80;
}
// As "-" and "." may continue a name, "a-b" is one name, and a subtraction needs a blank: "a - b".
constexpr bool isNameChar(char c)
{
    return isNameStart(c) || isASCIIDigit(c) || c == '-' || c == '.';
}

class XPathParser {
public:
    explicit XPathParser(std::string_view text)
        : text_(text)
    {
    }

    XPathExpressionRef parse()
    {
        auto expression = parseBinary(0);
        if (!peek().empty())
            fail();
        return expression;
    }

private:
    // Quotes what is left from the cursor on: "a b" gives a syntax error at "b".
    [[noreturn]] void fail() const
    {
        ThrowXPathError(XPathError::syntax, "syntax error at \"" + std::string(rest()) + '"');
    }

    std::string_view rest() const { return text_.substr(position_); }
    // Moves the cursor past blanks, even if the caller then takes nothing. At the end of the text
    // the result is empty. Where blanks matter, as before the ":" of a prefix, callers use rest()
    // instead.
    std::string_view peek()
    {
        position_ = std::min(text_.find_first_not_of(" \t\r\n", position_), text_.size());
        return rest();
    }
    // Compares characters, not whole tokens: "/" also matches the first half of "//", and "." that
    // of "..". Callers have to try the longer one first or look ahead.
    bool take(std::string_view token)
    {
        if (!peek().starts_with(token))
            return false;
        position_ += token.size();
        return true;
    }
    void expect(std::string_view token)
    {
        if (!take(token))
            fail();
    }

    // The result is a view into text_, and empty if no name starts here; then only blanks have
    // been skipped.
    std::string_view takeName()
    {
        const std::string_view text = peek();
        if (text.empty() || !isNameStart(text[0]))
            return {};
        const auto end = std::ranges::find_if_not(text, isNameChar);
        const auto length = static_cast<std::size_t>(end - text.begin());
        position_ += length;
        return text.substr(0, length);
    }

    // Called only after a complete operand. That is what makes "*" a multiplication here and a
    // wildcard in parseNodeTest, and lets elements be named "div" or "or".
    std::optional<XPathOperator> takeBinary(int level)
    {
        for (const BinaryOperator& candidate : binaryOperators) {
            if (candidate.level != level || !peek().starts_with(candidate.text))
                continue;
            const std::string_view after = rest().substr(candidate.text.size());
            // Operators spelled as words must end where the word ends, so "order" isn't read as
            // "or" followed by "der".
            if (isNameStart(candidate.text[0]) && !after.empty() && isNameChar(after[0]))
                continue;
            position_ += candidate.text.size();
            return candidate.op;
        }
        return std::nullopt;
    }

    // Every way down leads through here.
    XPathExpressionRef parseBinary(int level)
    {
        if (level == unaryLevel)
            return parseUnary();
        auto left = parseBinary(level + 1);
        // The loop makes operators of one level group to the left: "3 > 2 > 1" becomes (3 > 2) >
        // 1.
        while (const auto op = takeBinary(level))
            left = combine(*op, std::move(left), parseBinary(level + 1));
        return left;
    }

    XPathExpressionRef parseUnary()
    {
        bool isNegative = false;
        bool isSigned = false;
        // Signs are counted in a loop instead of by recursion, so thousands of them cost no stack
        // and add at most two nodes: "---1" is negated once, "--1" twice.
        while (take("-")) {
            isNegative = !isNegative;
            isSigned = true;
        }
        auto operand = parseUnion();
        // Two signs still make a number of it.
        for (int i = 0; i < (isNegative ? 1 : isSigned ? 2 : 0); ++i) {
            auto negation = make(negate);
            negation->operands.push_back(std::move(operand));
            operand = std::move(negation);
        }
        return operand;
    }

    // Binds more strongly than the sign: "-a | b" negates the union.
    XPathExpressionRef parseUnion()
    {
        auto left = parsePath();
        while (take("|"))
            left = combine(unite, std::move(left), parsePath());
        return left;
    }

    // Each operation nests the ones before it.
    XPathExpressionRef combine(XPathOperator op, XPathExpressionRef left, XPathExpressionRef right)
    {
        // Counts over the whole expression and is never reset. A chain such as "1|1|1" leans to
        // the left, as deep as it has operators, and depth_ doesn't notice it.
        if (++operations_ > 2000)
            ThrowXPathError(XPathError::tooDeep, "the expression has too many operators");
        auto operation = make(op);
        operation->operands.push_back(std::move(left));
        operation->operands.push_back(std::move(right));
        return operation;
    }

    XPathExpressionRef parsePath()
    {
        // Nesting needs an operand at each level, so counting here bounds the recursion of the
        // whole parser. 199 brackets around a number pass, as the number itself makes 200.
        // Operands side by side don't add up, since the count goes down again after each.
        if (++depth_ > 200)
            ThrowXPathError(XPathError::tooDeep, "the expression is nested too deeply");
        auto path = startsPrimary() ? parseFilter() : parseLocation();
        --depth_;
        return path;
    }

    // Tells a primary expression from a location path by looking ahead. The cursor is put back
    // after a name, so parsePrimary or parseLocation reads it again.
    bool startsPrimary()
    {
        const std::string_view text = peek();
        if (text.empty())
            fail();
        const char first = text[0];
        if (first == '(' || first == '"' || first == '\'' || first == '$' || isASCIIDigit(first))
            return true;
        // ".5" is a number, while "." and ".." are steps.
        if (first == '.')
            return text.size() > 1 && isASCIIDigit(text[1]);
        // A function, unless the name is that of a node type.
        const std::size_t start = position_;
        std::string_view name = takeName();
        // One colon joins a prefix to a name, two end the name of an axis.
        if (!name.empty() && rest().starts_with(':') && !rest().starts_with("::")) {
            ++position_;
            takeName();
            name = text_.substr(start, position_ - start);
        }
        const bool isFunction = !name.empty() && peek().starts_with('(')
            && std::ranges::find(
                   nodeTypes, name, &std::pair<std::string_view, XPathNodeTest>::first)
                == std::end(nodeTypes);
        position_ = start;
        return isFunction;
    }

    XPathExpressionRef parseFilter()
    {
        auto primary = parsePrimary();
        auto predicates = parsePredicates();
        const bool hasSteps = peek().starts_with('/');
        // A plain primary gets no filter node around it, so isNumber still recognises the number
        // in "a[1]".
        if (predicates.empty() && !hasSteps)
            return primary;
        // In "(//a)[1]" the path is the operand and the predicate chooses from its whole result.
        // In "//a[1]" the predicate belongs to the step and chooses anew under each parent.
        auto expression = make(filter);
        expression->operands.push_back(std::move(primary));
        expression->predicates = std::move(predicates);
        if (hasSteps)
            parseSteps(expression->steps);
        return expression;
    }

    XPathExpressionRef parsePrimary()
    {
        // Brackets leave no node of their own; the shape of the tree already holds the grouping.
        if (take("(")) {
            auto inner = parseBinary(0);
            expect(")");
            return inner;
        }
        const char first = peek()[0];
        if (first == '"' || first == '\'') {
            // There are no escapes: a literal ends at the next quote of its own kind and may
            // contain the other one.
            const std::size_t end = text_.find(first, position_ + 1);
            if (end == std::string_view::npos)
                fail();
            auto string = make(literal);
            string->text = text_.substr(position_ + 1, end - position_ - 1);
            position_ = end + 1;
            return string;
        }
        if (first == '$')
            ThrowXPathError(XPathError::unknownVariable, rest());
        if (first == '.' || isASCIIDigit(first)) {
            auto value = make(XPathOperator::number);
            // The fixed format takes no exponent, so "1e3" stops after the 1 and the rest ends as
            // a syntax error.
            const auto end = std::from_chars(text_.data() + position_, text_.data() + text_.size(),
                value->number, std::chars_format::fixed);
            position_ = static_cast<std::size_t>(end.ptr - text_.data());
            return value;
        }
        auto call = make(function);
        const std::size_t start = position_;
        takeName();
        if (rest().starts_with(':')) {
            ++position_;
            takeName();
        }
        // The name is kept with its prefix and isn't looked up here, so "unheard()" parses.
        call->text = text_.substr(start, position_ - start);
        expect("(");
        if (!take(")")) {
            do {
                call->operands.push_back(parseBinary(0));
            } while (take(","));
            expect(")");
        }
        return call;
    }

    XPathExpressionRef parseLocation()
    {
        auto path = make(XPathOperator::path);
        if (peek().starts_with('/')) {
            path->op = rootPath;
            // "//" is left to parseSteps, which adds the step between the slashes.
            if (!peek().starts_with("//")) {
                take("/");
                // "/" alone is the root: a rootPath without steps.
                if (!startsStep())
                    return path;
                path->steps.push_back(parseStep());
            }
        } else {
            path->steps.push_back(parseStep());
        }
        parseSteps(path->steps);
        return path;
    }

    bool startsStep()
    {
        const std::string_view text = peek();
        return !text.empty()
            && (isNameStart(text[0]) || text[0] == '.' || text[0] == '@' || text[0] == '*');
    }

    void parseSteps(std::vector<XPathStep>& steps)
    {
        while (take("/")) {
            // "a//b" is short for "a/descendant-or-self::node()/b"; the node test is the default
            // of XPathStep.
            if (take("/"))
                steps.push_back({.axis = XPathAxis::descendantOrSelf});
            steps.push_back(parseStep());
        }
    }

    XPathStep parseStep()
    {
        XPathStep step;
        // ".." has to be tried before ".". Both return before the predicates are read, so "..[1]"
        // is a syntax error.
        if (take("..")) {
            step.axis = XPathAxis::parent;
            return step;
        }
        if (take(".")) {
            step.axis = XPathAxis::self;
            return step;
        }
        if (take("@")) {
            step.axis = XPathAxis::attribute;
        } else {
            // The name may be an axis or already the node test. Without "::" the cursor goes back,
            // and parseNodeTest reads it again.
            const std::size_t start = position_;
            const std::string_view name = takeName();
            if (!name.empty() && take("::")) {
                const auto axis
                    = std::ranges::find(axes, name, &std::pair<std::string_view, XPathAxis>::first);
                if (axis == std::end(axes))
                    fail();
                step.axis = axis->second;
            } else {
                position_ = start;
            }
        }
        parseNodeTest(step);
        step.predicates = parsePredicates();
        return step;
    }

    void parseNodeTest(XPathStep& step)
    {
        if (take("*")) {
            step.test = XPathNodeTest::anyName;
            return;
        }
        const std::string_view name = takeName();
        if (name.empty())
            fail();
        const auto type = std::ranges::find(
            nodeTypes, name, &std::pair<std::string_view, XPathNodeTest>::first);
        if (type != std::end(nodeTypes) && take("(")) {
            step.test = type->second;
            if (step.test == XPathNodeTest::instruction && !peek().starts_with(')')) {
                const auto target = parsePrimary();
                if (target->op != literal)
                    fail();
                step.name = InternAtom(target->text);
            }
            expect(")");
            return;
        }
        step.test = XPathNodeTest::name;
        step.name = InternAtom(name);
        // The prefix must touch its colon. For "n:*" the test stays a name test with a prefix and
        // no name, unlike "*", which is anyName.
        if (!rest().starts_with(':') || rest().starts_with("::"))
            return;
        ++position_;
        step.prefix = step.name;
        if (take("*")) {
            step.name = {};
        } else {
            const std::string_view local = takeName();
            if (local.empty())
                fail();
            step.name = InternAtom(local);
        }
    }

    std::vector<XPathExpressionRef> parsePredicates()
    {
        std::vector<XPathExpressionRef> predicates;
        while (take("[")) {
            predicates.push_back(parseBinary(0));
            expect("]");
        }
        return predicates;
    }

    static XPathExpressionRef make(XPathOperator op)
    {
        auto expression = std::make_unique<XPathExpression>();
        expression->op = op;
        return expression;
    }

    std::string_view text_;
    std::size_t position_ = 0;
    int depth_ = 0;
    int operations_ = 0;
};

// Looks only into operands. A position() inside the predicates of a nested path counts that path's
// nodes: in "a[b[last()]]" the outer predicate isn't positional.
bool asksForPosition(const XPathExpression& expression)
{
    return (expression.op == function
               && (expression.text == "position" || expression.text == "last"))
        || std::ranges::any_of(expression.operands,
            [](const XPathExpressionRef& operand) { return asksForPosition(*operand); });
}

bool isNumber(const XPathExpression& expression)
{
    constexpr std::string_view functions[]
        = {"ceiling", "count", "floor", "number", "round", "string-length", "sum"};
    if (expression.op == function)
        return std::ranges::find(functions, expression.text) != std::end(functions);
    // Relies on add to negate standing together in XPathOperator, with nothing but arithmetic
    // between them.
    return expression.op == XPathOperator::number
        || (expression.op >= add && expression.op <= negate);
}

// Whether a predicate chooses by the place of a node among the others.
bool isPositional(const XPathExpressionRef& predicate)
{
    return isNumber(*predicate) || asksForPosition(*predicate);
}

// "//b" asks for the children of all nodes; the descendants are the same, and cost one walk.
void simplify(std::vector<XPathStep>& steps)
{
    // "//a//b" starts as four steps. The first round merges the first two, and the next finds the
    // second pair at index 1, so two descendant steps remain. The merged step can't start another
    // pair, as its axis has changed.
    for (std::size_t i = 0; i + 1 < steps.size(); ++i) {
        const XPathStep& all = steps[i];
        XPathStep& next = steps[i + 1];
        if (all.axis != XPathAxis::descendantOrSelf || all.test != XPathNodeTest::anyNode
            || !all.predicates.empty() || next.axis != XPathAxis::child
            || std::ranges::any_of(next.predicates, isPositional))
            continue;
        // Must come before the erase, which moves the steps that next refers to.
        next.axis = XPathAxis::descendant;
        steps.erase(steps.begin() + static_cast<std::ptrdiff_t>(i));
    }
}

void simplify(XPathExpression& expression)
{
    simplify(expression.steps);
    for (auto* parts : {&expression.operands, &expression.predicates}) {
        for (const XPathExpressionRef& part : *parts)
            simplify(*part);
    }
    // Predicates hold whole expressions with paths of their own, as in "a[.//b]".
    for (const XPathStep& step : expression.steps) {
        for (const XPathExpressionRef& predicate : step.predicates)
            simplify(*predicate);
    }
}

}

XPathExpressionRef ParseXPath(std::string_view text)
{
    auto expression = XPathParser(text).parse();
    simplify(*expression);
    return expression;
}
