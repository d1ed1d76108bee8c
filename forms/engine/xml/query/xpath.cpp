/*
 * Evaluates XPath expressions on a node and returns a number, a text, a boolean or nodes.
 * xqXPathEvaluatorImpl::evaluate() takes the syntax tree from its cache or has it parsed, and an
 * XPathEvaluation recurses over it. Location paths go through walk(), which gathers each step's
 * nodes with collect(), thins them with applyPredicate() and sorts where needed. The free
 * functions before the class convert and compare values and serve the function table. While this
 * runs, sets hold bare pointers; the result object takes the references. SelectValueTable() and
 * SelectValues() use it all to read rows of values.
 */
#include "forms/engine/xml/query/xpath.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/unicode.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/query/document_order.h"
#include "forms/engine/xml/query/xpath_expression.h"
#include "pellumo/api/numeric_text.h"
#include "system/evaluation_time.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstring>
#include <functional>
#include <limits>
#include <numeric>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <variant>

namespace {

using Nodes = std::vector<xqNodeImpl*>;
using Value = std::variant<double, std::string, bool, Nodes>;

constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();
constexpr std::string_view blanks = " \t\r\n";

// Ends a long evaluation by an exception. It is asked for each expression, each node a step starts
// from and each node turned into text, so a new loop that does none of these needs a call of its
// own.
void requireTime()
{
    if (os::EvaluationTime::isUp())
        ThrowXPathError(XPathError::tooSlow, "it takes too long");
}

std::string stringOf(const xqNodeImpl& node)
{
    requireTime();
    if (!node.isElement() && node.getNodeType() != XMLNodeType::document
        && node.getNodeType() != XMLNodeType::documentFragment)
        return std::string(node.getNodeValue().view());
    std::string text;
    // The text of all descendants is joined, CDATA included, while comments and instructions are
    // passed over: "x" followed by an element with "y" gives "xy". The walk isn't recursive, so
    // deep trees don't use up the stack.
    for (const xqNodeImpl* inner = node.getFirstChild(); inner;
         inner = inner->getNextInTree(&node)) {
        if (inner->isText())
            text += inner->getNodeValue().view();
    }
    return text;
}

std::string stringOf(double number)
{
    if (std::isnan(number))
        return "NaN";
    if (std::isinf(number))
        return number > 0 ? "Infinity" : "-Infinity";
    std::array<char, 1100> text; // the smallest numbers have over a thousand decimals
    // The fixed format avoids exponents: 1e21 becomes a 1 with 21 zeros. Minus zero equals 0 and
    // is replaced by it, so that no "-0" is written.
    const auto end = std::to_chars(
        text.data(), text.data() + text.size(), number == 0 ? 0 : number, std::chars_format::fixed);
    return {text.data(), end.ptr};
}

std::string stringOf(const Value& value)
{
    if (const auto* text = std::get_if<std::string>(&value))
        return *text;
    if (const auto* number = std::get_if<double>(&value))
        return stringOf(*number);
    if (const auto* boolean = std::get_if<bool>(&value))
        return *boolean ? "true" : "false";
    const Nodes& nodes = std::get<Nodes>(value);
    // A set stands for its first node, so functions such as string() depend on the order in which
    // the set was left.
    return nodes.empty() ? "" : stringOf(*nodes[0]);
}

double parseNumber(std::string_view text)
{
    // For a text of blanks alone the search gives npos; the minimum turns that into an empty view,
    // where substr() would otherwise throw. In the next line npos + 1 wraps to 0, which is empty
    // as well.
    text = text.substr(std::min(text.find_first_not_of(blanks), text.size()));
    text = text.substr(0, text.find_last_not_of(blanks) + 1);
    // Only digits, points and minus signs go on to the reader, so "1e3", "+1" and "inf" are not
    // numbers here.
    if (text.find_first_not_of("0123456789.-") != std::string_view::npos)
        return notANumber;
    return readNumericText(text, std::chars_format::fixed).value_or(notANumber);
}

double numberOf(const Value& value)
{
    if (const auto* number = std::get_if<double>(&value))
        return *number;
    if (const auto* boolean = std::get_if<bool>(&value))
        return *boolean;
    return parseNumber(stringOf(value));
}

// A text counts by its length alone, so "false" and "0" are both true; a set is true if it has
// nodes, whatever they contain.
bool booleanOf(const Value& value)
{
    if (const auto* number = std::get_if<double>(&value))
        return *number != 0 && !std::isnan(*number);
    if (const auto* text = std::get_if<std::string>(&value))
        return !text->empty();
    if (const auto* boolean = std::get_if<bool>(&value))
        return *boolean;
    return !std::get<Nodes>(value).empty();
}

template <class T> bool holds(XPathOperator op, const T& a, const T& b)
{
    switch (op) {
    case XPathOperator::equal:
        return a == b;
    case XPathOperator::notEqual:
        return a != b;
    case XPathOperator::less:
        return a < b;
    case XPathOperator::lessOrEqual:
        return a <= b;
    case XPathOperator::greater:
        return a > b;
    // Stands for greaterOrEqual, so that callers may pass nothing but the six comparisons.
    default:
        return a >= b;
    }
}

bool isOrder(XPathOperator op)
{
    return op != XPathOperator::equal && op != XPathOperator::notEqual;
}

// Whether any node of one set compares with any of the other; looks at each once.
bool compareSets(XPathOperator op, const Nodes& a, const Nodes& b)
{
    if (a.empty() || b.empty())
        return false;
    if (isOrder(op)) {
        // For "less", the smallest of a is held against the largest of b: with 5 and 9 on the left
        // and 3 and 7 on the right, 5 < 7 decides that some pair compares. The greater operators
        // take the opposite extremes.
        const bool isLess = op == XPathOperator::less || op == XPathOperator::lessOrEqual;
        // The number that is the likeliest to compare.
        const auto extreme = [](const Nodes& nodes, bool isSmallest) {
            double result = notANumber;
            for (const xqNodeImpl* node : nodes) {
                const double number = parseNumber(stringOf(*node));
                // The first value replaces the initial NaN. Later a NaN compares false and so
                // never displaces a number; a set without any number stays NaN, and the comparison
                // fails.
                if (std::isnan(result) || (isSmallest ? number < result : number > result))
                    result = number;
            }
            return result;
        };
        return holds(op, extreme(a, isLess), extreme(b, !isLess));
    }
    std::unordered_set<std::string> texts;
    for (const xqNodeImpl* node : a)
        texts.insert(stringOf(*node));
    // Two texts are never both the same as a third.
    if (op == XPathOperator::notEqual && texts.size() > 1)
        return true;
    // For "equal", one text of b found among those of a is enough. For "not equal" a has a single
    // text left, and any node of b with another one decides.
    return std::ranges::any_of(b, [&](const xqNodeImpl* node) {
        return texts.contains(stringOf(*node)) == (op == XPathOperator::equal);
    });
}

// Reduces the operands step by step: sets become the texts of their nodes, or a boolean next to a
// boolean, and the function calls itself with those. The order of the cases matters, as each
// relies on the ones before having returned.
bool compare(XPathOperator op, const Value& a, const Value& b)
{
    const Nodes* nodesA = std::get_if<Nodes>(&a);
    const Nodes* nodesB = std::get_if<Nodes>(&b);
    if (nodesA && nodesB)
        return compareSets(op, *nodesA, *nodesB);
    // A set compares when any of its nodes does, but as a whole with a boolean.
    if (nodesA && std::holds_alternative<bool>(b))
        return compare(op, !nodesA->empty(), b);
    if (nodesB && std::holds_alternative<bool>(a))
        return compare(op, a, !nodesB->empty());
    if (nodesA)
        return std::ranges::any_of(
            *nodesA, [&](const xqNodeImpl* node) { return compare(op, stringOf(*node), b); });
    if (nodesB)
        return std::ranges::any_of(
            *nodesB, [&](const xqNodeImpl* node) { return compare(op, a, stringOf(*node)); });
    // Without sets, a boolean makes equality a comparison of booleans, else a number makes it one
    // of numbers, and two texts are left for the end. The order operators compare numbers in any
    // case, so "10" > "9" is true.
    if (!isOrder(op) && (std::holds_alternative<bool>(a) || std::holds_alternative<bool>(b)))
        return holds(op, booleanOf(a), booleanOf(b));
    if (isOrder(op) || std::holds_alternative<double>(a) || std::holds_alternative<double>(b))
        return holds(op, numberOf(a), numberOf(b));
    return holds(op, std::get<std::string>(a), std::get<std::string>(b));
}

// In linear time, which the library's own search doesn't promise.
std::size_t findPart(const std::string& text, const std::string& part)
{
    const void* found = ::memmem(text.data(), text.size(), part.data(), part.size());
    return found ? static_cast<std::size_t>(static_cast<const char*>(found) - text.data())
                 : std::string::npos;
}

std::string substringBefore(const std::string& text, const std::string& part)
{
    const std::size_t found = findPart(text, part);
    // The first occurrence counts: for "a-b-c" and "-" this gives "a", and substringAfter() gives
    // "b-c". Where the part is missing, both are empty.
    return found == std::string::npos ? "" : text.substr(0, found);
}

std::string substringAfter(const std::string& text, const std::string& part)
{
    const std::size_t found = findPart(text, part);
    return found == std::string::npos ? "" : text.substr(found + part.size());
}

double sum(const Nodes& nodes)
{
    double total = 0;
    // A single node whose text isn't a number makes the whole sum NaN; an empty set gives 0.
    for (const xqNodeImpl* node : nodes)
        total += parseNumber(stringOf(*node));
    return total;
}

// The position behind that many characters.
std::size_t skipCharacters(std::string_view text, double count)
{
    std::size_t position = 0;
    // The counter is a double because the count may be infinite, in which case the end of the text
    // stops the loop. A negative count or NaN skips nothing.
    for (double i = 0; i < count && position < text.size(); ++i) {
        ++position;
        // Bytes of the form 10xxxxxx continue a UTF-8 character, so the position never stops
        // inside one.
        while (position < text.size() && (text[position] & 0xC0) == 0x80)
            ++position;
    }
    return position;
}

double roundHalfUp(double number)
{
    const double below = std::floor(number);
    // Halves go up for negative numbers as well: 2.5 gives 3 and -2.5 gives -2, where std::round()
    // would give -3. Infinity and NaN fail the comparison and pass through ceil() unchanged.
    return number - below < 0.5 ? below : std::ceil(number);
}

std::string substring(const std::string& text, double from, double length)
{
    // Start and end are positions counted from 1, the end exclusive. For "abcde" from 0 with
    // length 3 they are 0 and 3: nothing is skipped at the front, two characters at the end, and
    // the result is "ab".
    const double start = roundHalfUp(from);
    const double end = start + roundHalfUp(length);
    // From minus infinity with an infinite length the end is NaN, and nothing is selected.
    if (std::isnan(start) || std::isnan(end))
        return {};
    const std::size_t first = skipCharacters(text, start - 1);
    // A negative length puts the end before the start; the maximum makes that an empty part
    // instead of letting the subtraction wrap.
    return text.substr(first, std::max(skipCharacters(text, end - 1), first) - first);
}

std::string normalizeSpace(std::string_view text)
{
    std::string result;
    // Takes one word per round and puts a blank before all but the first, so blanks at both ends
    // vanish and runs between words shrink to one.
    for (std::size_t start; (start = text.find_first_not_of(blanks)) != std::string_view::npos;) {
        text.remove_prefix(start);
        const std::size_t end = std::min(text.find_first_of(blanks), text.size());
        result.append(result.empty() ? "" : " ").append(text.substr(0, end));
        text.remove_prefix(end);
    }
    return result;
}

std::string translate(const std::string& text, const std::string& from, const std::string& to)
{
    const std::u32string targets = UTF8ToUCS4(to);
    std::unordered_map<char32_t, std::size_t> places; // the first of a character counts
    for (std::size_t place = 0; const char32_t character : UTF8ToUCS4(from))
        places.emplace(character, place++);
    std::string result;
    for (const char32_t character : UTF8ToUCS4(text)) {
        const auto place = places.find(character);
        // Characters that aren't listed are copied, and listed ones without a counterpart are
        // dropped: "cab" translated from "abc" to "AB" gives "AB".
        if (place == places.end())
            AppendUTF8Char(result, character);
        else if (place->second < targets.size())
            AppendUTF8Char(result, targets[place->second]);
    }
    return result;
}

}

// One evaluation: what the expression's names mean, and the documents it loaded.
class XPathEvaluation {
public:
    // Both the resolver and the node for here() may be null; expressions that need them then raise
    // an error. The result must exist beforehand, because documents loaded on the way are stored
    // in it.
    XPathEvaluation(
        const xqXPathNSResolverImpl* resolver, xqNodeImpl* here, xqXPathResultImpl& result)
        : resolver_(resolver)
        , here_(here)
        , result_(result)
    {
    }

    // The node an expression is evaluated on, with its place in the current set, counted from 1,
    // and the size of that set, which position() and last() return.
    struct Context {
        xqNodeImpl* node;
        std::size_t position;
        std::size_t size;
    };

    Value evaluate(const XPathExpression& expression, const Context& context)
    {
        requireTime();
        using enum XPathOperator;
        // Operands are evaluated when asked for, so that "or" and "and" skip the second one once
        // the first has decided.
        const auto operand
            = [&](std::size_t index) { return evaluate(*expression.operands[index], context); };
        switch (expression.op) {
        case orElse:
            return booleanOf(operand(0)) || booleanOf(operand(1));
        case andAlso:
            return booleanOf(operand(0)) && booleanOf(operand(1));
        case equal:
        case notEqual:
        case less:
        case lessOrEqual:
        case greater:
        case greaterOrEqual:
            return compare(expression.op, operand(0), operand(1));
        case add:
            return numberOf(operand(0)) + numberOf(operand(1));
        case subtract:
            return numberOf(operand(0)) - numberOf(operand(1));
        case multiply:
            return numberOf(operand(0)) * numberOf(operand(1));
        case divide:
            return numberOf(operand(0)) / numberOf(operand(1));
        case modulo:
            // The result takes the sign of the dividend: -5 mod 2 is -1.
            return std::fmod(numberOf(operand(0)), numberOf(operand(1)));
        case negate:
            return -numberOf(operand(0));
        case unite: {
            Nodes nodes = nodesOf(operand(0));
            const Nodes others = nodesOf(operand(1));
            nodes.insert(nodes.end(), others.begin(), others.end());
            // Besides ordering the joined nodes, this removes those that both operands contain.
            SortInDocumentOrder(nodes);
            return nodes;
        }
        case number:
            return expression.number;
        case literal:
            return expression.text;
        case function:
            return call(expression, context);
        case filter: {
            // The predicates here count positions in the whole set, unlike those of a step, which
            // count anew for each node the step starts from.
            Nodes nodes = nodesOf(operand(0));
            for (const XPathExpressionRef& predicate : expression.predicates)
                applyPredicate(*predicate, nodes);
            return walk(expression.steps, std::move(nodes));
        }
        case path:
            return walk(expression.steps, {context.node});
        case rootPath:
            // The root is the topmost ancestor, which in a detached tree is no document.
            return walk(expression.steps, {&GetTreeRoot(*context.node)});
        }
        return {};
    }

private:
    // Takes the value by copy or move, so the nodes can be moved out; any other type raises
    // wrongType, as nothing converts to nodes.
    static Nodes nodesOf(Value value)
    {
        if (auto* nodes = std::get_if<Nodes>(&value))
            return std::move(*nodes);
        ThrowXPathError(XPathError::wrongType, "nodes are expected");
    }

    Nodes walk(const std::vector<XPathStep>& steps, Nodes nodes)
    {
        // No node of a flat set stands inside another, so that steps down keep the order.
        bool isFlat = nodes.size() < 2;
        for (const XPathStep& step : steps) {
            // A name without a prefix means no namespace; the resolver's default namespace isn't
            // consulted for it.
            const xqAtom uri = step.prefix ? resolve(step.prefix) : ""_xa;
            Nodes next;
            Nodes found;
            for (xqNodeImpl* node : nodes) {
                requireTime();
                found.clear();
                collect(step, uri, *node, neededNodes(step), found);
                for (const XPathExpressionRef& predicate : step.predicates)
                    applyPredicate(*predicate, found);
                // The predicates had to see the nearest node first, so that
                // preceding-sibling::*[1] is the neighbour. Only afterwards is the set turned into
                // document order.
                if (isReverse(step.axis))
                    std::ranges::reverse(found);
                next.insert(next.end(), found.begin(), found.end());
            }
            // Children, attributes or the nodes themselves can't contain one another if the nodes
            // they come from don't. Descendants of a flat set still come out in order, but may be
            // nested among themselves.
            const bool staysFlat = step.axis == XPathAxis::child
                || step.axis == XPathAxis::attribute || step.axis == XPathAxis::self;
            const bool isSorted = isFlat
                && (staysFlat || step.axis == XPathAxis::descendant
                    || step.axis == XPathAxis::descendantOrSelf);
            // Nested starting nodes mix up the order: from r and its child a, the children of r
            // come first, then those of a, which belong between them. Other axes can also find a
            // node twice, such as the parent of two siblings. Sorting cures both.
            if (nodes.size() > 1 && !isSorted)
                SortInDocumentOrder(next);
            isFlat = next.size() < 2 || (isFlat && staysFlat);
            nodes = std::move(next);
        }
        return nodes;
    }

    // "[1]" needs to see no more than one.
    static std::size_t neededNodes(const XPathStep& step)
    {
        // Only a literal number in the first predicate allows an early stop, since later ones
        // count within what it left. The limit of 1e9 keeps the conversion in range, and negative
        // numbers become 0, as no node can match them.
        const XPathExpression* first = step.predicates.empty() ? nullptr : step.predicates[0].get();
        return first && first->op == XPathOperator::number && first->number < 1e9
            ? static_cast<std::size_t>(std::max(first->number, 0.0))
            : std::numeric_limits<std::size_t>::max();
    }

    static bool isReverse(XPathAxis axis)
    {
        return axis == XPathAxis::ancestor || axis == XPathAxis::ancestorOrSelf
            || axis == XPathAxis::preceding || axis == XPathAxis::precedingSibling;
    }

    void applyPredicate(const XPathExpression& predicate, Nodes& nodes)
    {
        Nodes kept;
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            // A literal number is compared with the place before anything is evaluated, so "[3]"
            // costs one evaluation and not one per node.
            if (predicate.op == XPathOperator::number
                && predicate.number != static_cast<double>(i + 1))
                continue;
            const Value value = evaluate(predicate, {nodes[i], i + 1, nodes.size()});
            const double* position = std::get_if<double>(&value);
            // A numeric result selects by position, any other by its truth: in a set of three,
            // "[last()]" yields 3 each time and keeps the third node alone.
            if (position ? *position == static_cast<double>(i + 1) : booleanOf(value))
                kept.push_back(nodes[i]);
        }
        // Replaced after the loop, because the size that last() sees must be that of the set
        // before this predicate.
        nodes = std::move(kept);
    }

    // The nodes of the axis that pass the test, from the nearest on; those that are needed at
    // least.
    void collect(
        const XPathStep& step, xqAtom uri, xqNodeImpl& node, std::size_t needed, Nodes& found)
    {
        const auto add = [&](const xqNodeImpl* candidate) {
            if (passes(step, uri, *candidate))
                found.push_back(const_cast<xqNodeImpl*>(candidate));
        };
        const auto addTree = [&](const xqNodeImpl& top) {
            for (const xqNodeImpl* inner = &top; inner; inner = inner->getNextInTree(&top))
                add(inner);
        };
        switch (step.axis) {
        case XPathAxis::self:
            add(&node);
            break;
        case XPathAxis::child:
            // The limit counts nodes that passed the test, not those looked at. The sibling axes
            // stop in the same way; the others gather all they have.
            for (const xqNodeImpl* child = node.getFirstChild(); child && found.size() < needed;
                 child = child->getNextSibling())
                add(child);
            break;
        case XPathAxis::parent:
            if (const xqNodeImpl* parent = GetXPathParent(node))
                add(parent);
            break;
        case XPathAxis::ancestorOrSelf:
            add(&node);
            [[fallthrough]];
        case XPathAxis::ancestor:
            for (const xqNodeImpl* parent = GetXPathParent(node); parent;
                 parent = GetXPathParent(*parent))
                add(parent);
            break;
        case XPathAxis::descendantOrSelf:
            addTree(node);
            break;
        case XPathAxis::descendant:
            for (const xqNodeImpl* inner = node.getFirstChild(); inner;
                 inner = inner->getNextInTree(&node))
                add(inner);
            break;
        case XPathAxis::followingSibling:
            for (const xqNodeImpl* next = node.getNextSibling(); next && found.size() < needed;
                 next = next->getNextSibling())
                add(next);
            break;
        case XPathAxis::precedingSibling:
            for (const xqNodeImpl* last = node.getPreviousSibling(); last && found.size() < needed;
                 last = last->getPreviousSibling())
                add(last);
            break;
        case XPathAxis::following:
            if (node.getNodeType() == XMLNodeType::attribute) { // its element's content comes next
                if (const xqNodeImpl* element = GetXPathParent(node)) {
                    for (const xqNodeImpl* inner = element->getFirstChild(); inner;
                         inner = inner->getNextInTree(element))
                        add(inner);
                }
            }
            // The siblings after the node and after each of its ancestors, with their subtrees,
            // are met in document order. Descendants of the node itself are left out.
            for (const xqNodeImpl* top = &node; top; top = GetXPathParent(*top)) {
                for (const xqNodeImpl* next = top->getNextSibling(); next;
                     next = next->getNextSibling())
                    addTree(*next);
            }
            break;
        case XPathAxis::preceding:
            for (const xqNodeImpl* top = &node; top; top = GetXPathParent(*top)) {
                for (const xqNodeImpl* last = top->getPreviousSibling(); last;
                     last = last->getPreviousSibling()) {
                    // The set already holds nearer nodes, so just the part added for this subtree
                    // is turned round. A sibling a with a child b gives a, b and then b, a, as b
                    // is nearer. Ancestors aren't met, since the loop visits their siblings only.
                    const std::size_t start = found.size();
                    addTree(*last);
                    std::reverse(found.begin() + static_cast<std::ptrdiff_t>(start), found.end());
                }
            }
            break;
        case XPathAxis::attribute:
            if (const xqElementImpl* element = asElement(&node)) {
                for (const xqAttr& attribute : element->getAttributes()) {
                    if (!attribute->isNamespaceDeclaration())
                        add(attribute.get());
                }
            }
            break;
        case XPathAxis::namespaceNodes:
            collectNamespaces(node, add);
            break;
        }
    }

    // The declarations in scope; an inner one hides those of its prefix outside.
    template <class Add> static void collectNamespaces(const xqNodeImpl& node, Add&& add)
    {
        std::vector<xqAtom> seen;
        if (!node.isElement())
            return;
        for (const xqNodeImpl* element = &node; element && element->isElement();
             element = element->getParentNode()) {
            for (const xqAttr& attribute : asElement(element)->getAttributes()) {
                if (!attribute->isNamespaceDeclaration()
                    || std::ranges::find(seen, attribute->getNodeName()) != seen.end())
                    continue;
                // Noted before the value is checked: an empty declaration isn't added itself, but
                // must still hide the outer one of the same name.
                seen.push_back(attribute->getNodeName());
                if (!attribute->getValueAtom().isEmpty())
                    add(attribute.get());
            }
        }
    }

    static bool passes(const XPathStep& step, xqAtom uri, const xqNodeImpl& node)
    {
        const XMLNodeType type = node.getNodeType();
        switch (step.test) {
        case XPathNodeTest::anyNode:
            return true;
        case XPathNodeTest::text:
            return node.isText();
        case XPathNodeTest::comment:
            return type == XMLNodeType::comment;
        case XPathNodeTest::instruction:
            return type == XMLNodeType::processingInstruction
                && (!step.name || node.getNodeName() == step.name);
        default:
            break;
        }
        // A name is that of the axis' own kind of node.
        const bool isAttribute
            = step.axis == XPathAxis::attribute || step.axis == XPathAxis::namespaceNodes;
        if (type != (isAttribute ? XMLNodeType::attribute : XMLNodeType::element))
            return false;
        if (step.test == XPathNodeTest::anyName)
            return true;
        // Without a name in the step, as in "p:*", the namespace alone decides.
        return (!step.name || node.getLocalName() == step.name) && node.getNamespaceURI() == uri;
    }

    xqAtom resolve(xqAtom prefix) const
    {
        if (resolver_) {
            // Declared prefixes come before the two built-in ones below, so a resolver can give
            // "xml" or "xsl" another meaning. Without a resolver any prefix is an error.
            for (const auto& [known, uri] : resolver_->getNamespaces()) {
                if (known == prefix)
                    return InternAtom(uri);
            }
            if (prefix == "xml"_xa)
                return "http://www.w3.org/XML/1998/namespace"_xa;
            if (prefix == "xsl"_xa)
                return "http://www.w3.org/1999/XSL/Transform"_xa;
        }
        ThrowXPathError(XPathError::unknownPrefix,
            "the prefix \"" + std::string(prefix.view()) + "\" is not declared");
    }

    Nodes nodesById(const Value& value, const Context& context) const
    {
        std::string ids;
        if (const Nodes* nodes = std::get_if<Nodes>(&value)) {
            // The blank keeps the values of two nodes from running together into one identifier.
            for (const xqNodeImpl* node : *nodes)
                ids += stringOf(*node) + " ";
        } else {
            ids = stringOf(value);
        }
        const xqDocumentImpl* document = GetDocumentOf(*context.node);
        Nodes found;
        const xqString all(ids);
        const xqString separators = " \t\r\n"_xq;
        // Without a document the loop isn't entered and the result is empty. nextToken() moves the
        // position along the list.
        for (std::size_t position = 0; document;) {
            const auto id = all.nextToken(separators, position);
            if (!id)
                break;
            const xqAtom atom = FindAtom(*id);
            xqElementImpl* element = atom ? document->getElementById(atom) : nullptr;
            // What getElementById() doesn't find is looked up once more under the empty namespace.
            if (!element && atom)
                element = document->getElementByIdNS(""_xa, atom);
            if (element)
                found.push_back(element);
        }
        // The list may name an element twice or in any order; sorting makes a proper set of it.
        SortInDocumentOrder(found);
        return found;
    }

    Nodes loadDocument(const std::string& name, const Context& context)
    {
        const xqDocumentImpl* document = GetDocumentOf(*context.node);
        // Every failure here, from an empty name to a refused or unreadable file, gives an empty
        // set and not an error.
        if (!document || name.empty())
            return {};
        const xqFileId source(document->getSourceName());
        xqFileId file{xqString(name)};
        // Relative names are completed from the source of the context node's document, not from
        // that of the expression.
        if (file.isRelative())
            file.makeAbsolute(source);
        if (!MayReadReference(file, !source.isEmpty() && source.isLocal(), 1))
            return {};
        // The same file gives the same nodes within an evaluation, so a union of two calls with
        // one name contains the document once. Names are compared after they were made absolute.
        for (const auto& [known, loaded] : result_.documents_) {
            if (known == file.getName())
                return {loaded.get()};
        }
        try {
            const xqDocument loaded = LoadXMLFile(file);
            // Nodes don't keep their document alive, so the result has to hold it for as long as
            // the nodes found in it are used.
            result_.documents_.emplace_back(file.getName(), loaded);
            return {loaded.get()};
        } catch (const xqExFull&) {
            return {};
        }
    }

    static bool isLanguage(const xqNodeImpl* node, const std::string& language)
    {
        for (; node; node = GetXPathParent(*node)) {
            const xqElementImpl* element = asElement(node);
            const xqAttrImpl* attribute = element
                ? element->getAttributeNodeNS("http://www.w3.org/XML/1998/namespace"_xa, "lang"_xa)
                : nullptr;
            if (!attribute)
                continue;
            // The nearest element with the attribute decides, even if one further out would match.
            // "en" accepts "EN" and "en-US", but not "eng", as a hyphen must follow the part that
            // was compared.
            const xqString value = attribute->getNodeValue();
            return value.compareNoCase(language, language.size()) == 0
                && (value.length() == language.size() || value.view()[language.size()] == '-');
        }
        return false;
    }

    using Arguments = std::vector<Value>;
    // The argument limits are checked by call(), so that run may use the minimum number of
    // arguments without looking, and must test for the optional ones.
    struct Function {
        std::string_view name;
        std::size_t minimum;
        std::size_t maximum;
        Value (*run)(XPathEvaluation&, Arguments&, const Context&);
    };
    static const std::array<Function, 29> functions;

    Value call(const XPathExpression& expression, const Context& context)
    {
        const auto found
            = std::ranges::find(functions, std::string_view(expression.text), &Function::name);
        const std::size_t count = expression.operands.size();
        // A wrong number of arguments is reported like an unknown name, before any argument is
        // evaluated.
        if (found == functions.end() || count < found->minimum || count > found->maximum)
            ThrowXPathError(XPathError::unknownFunction,
                "there is no function " + expression.text + "() with " + std::to_string(count)
                    + " arguments");
        Arguments arguments;
        for (const XPathExpressionRef& operand : expression.operands)
            arguments.push_back(evaluate(*operand, context));
        return found->run(*this, arguments, context);
    }

    // The argument, or else the context node.
    static Value argumentOrNode(Arguments& arguments, const Context& context)
    {
        // Moves the first argument out, so it must not be read again afterwards.
        return arguments.empty() ? Value(Nodes{context.node}) : std::move(arguments[0]);
    }
    static const xqNodeImpl* firstNode(Arguments& arguments, const Context& context)
    {
        const Nodes nodes = nodesOf(argumentOrNode(arguments, context));
        return nodes.empty() ? nullptr : nodes[0];
    }
    static std::string nameOf(const xqNodeImpl* node, xqAtom (xqNodeImpl::*part)() const)
    {
        // Texts, comments and documents have no name for XPath; they and a missing node give an
        // empty text.
        const bool hasName = node
            && (node->isElement() || node->getNodeType() == XMLNodeType::attribute
                || node->getNodeType() == XMLNodeType::processingInstruction);
        return hasName ? std::string((node->*part)().view()) : std::string();
    }

    Nodes here() const
    {
        if (!here_)
            ThrowXPathError(XPathError::unknownFunction, "here() stands for no node");
        return {here_};
    }

    const xqXPathNSResolverImpl* resolver_;
    xqNodeImpl* here_;
    xqXPathResultImpl& result_;
};

// Makes a table entry whose last parameter is an expression over self, a and context. The lambda
// captures nothing, so that it converts to the plain function pointer in Function. Commas in the
// expression have to stand inside parentheses.
#define FUNCTION(name, minimum, maximum, result)                                                   \
    {                                                                                              \
        name, minimum, maximum,                                                                    \
            []([[maybe_unused]] XPathEvaluation& self, [[maybe_unused]] Arguments& a,              \
                [[maybe_unused]] const Context& context) -> Value { return result; }               \
    }

constexpr std::size_t anyNumber = std::numeric_limits<std::size_t>::max();

// The number of entries is repeated in the declaration in the class; a new function needs both
// changed. Counts are cast to double because Value has no integer alternative.
const std::array<XPathEvaluation::Function, 29> XPathEvaluation::functions{{
    FUNCTION("last", 0, 0, static_cast<double>(context.size)),
    FUNCTION("position", 0, 0, static_cast<double>(context.position)),
    FUNCTION("count", 1, 1, static_cast<double>(nodesOf(std::move(a[0])).size())),
    FUNCTION("id", 1, 1, self.nodesById(a[0], context)),
    FUNCTION("local-name", 0, 1, nameOf(firstNode(a, context), &xqNodeImpl::getLocalName)),
    FUNCTION("namespace-uri", 0, 1, nameOf(firstNode(a, context), &xqNodeImpl::getNamespaceURI)),
    FUNCTION("name", 0, 1, nameOf(firstNode(a, context), &xqNodeImpl::getNodeName)),
    FUNCTION("string", 0, 1, stringOf(argumentOrNode(a, context))),
    FUNCTION("concat", 2, anyNumber,
        std::accumulate(a.begin(), a.end(), std::string(),
            [](std::string text, const Value& value) {
                return std::move(text) + stringOf(value);
            })),
    FUNCTION("starts-with", 2, 2, stringOf(a[0]).starts_with(stringOf(a[1]))),
    FUNCTION("contains", 2, 2, findPart(stringOf(a[0]), stringOf(a[1])) != std::string::npos),
    FUNCTION("substring-before", 2, 2, substringBefore(stringOf(a[0]), stringOf(a[1]))),
    FUNCTION("substring-after", 2, 2, substringAfter(stringOf(a[0]), stringOf(a[1]))),
    FUNCTION("substring", 2, 3,
        substring(stringOf(a[0]), numberOf(a[1]),
            a.size() > 2 ? numberOf(a[2]) : std::numeric_limits<double>::infinity())),
    FUNCTION("string-length", 0, 1,
        static_cast<double>(UTF8ToUCS4(stringOf(argumentOrNode(a, context))).size())),
    FUNCTION("normalize-space", 0, 1, normalizeSpace(stringOf(argumentOrNode(a, context)))),
    FUNCTION("translate", 3, 3, translate(stringOf(a[0]), stringOf(a[1]), stringOf(a[2]))),
    FUNCTION("boolean", 1, 1, booleanOf(a[0])),
    FUNCTION("not", 1, 1, !booleanOf(a[0])),
    FUNCTION("true", 0, 0, true),
    FUNCTION("false", 0, 0, false),
    FUNCTION("lang", 1, 1, isLanguage(context.node, stringOf(a[0]))),
    FUNCTION("number", 0, 1, numberOf(argumentOrNode(a, context))),
    FUNCTION("sum", 1, 1, sum(nodesOf(std::move(a[0])))),
    FUNCTION("floor", 1, 1, std::floor(numberOf(a[0]))),
    FUNCTION("ceiling", 1, 1, std::ceil(numberOf(a[0]))),
    FUNCTION("round", 1, 1, roundHalfUp(numberOf(a[0]))),
    FUNCTION("document", 1, 1, self.loadDocument(stringOf(a[0]), context)),
    FUNCTION("here", 0, 0, self.here()),
}};
#undef FUNCTION

xqXPathResult xqXPathEvaluatorImpl::evaluate(const xqString& expression, xqNodeImpl& context,
    const xqXPathNSResolverImpl* resolver, xqNodeImpl* here)
{
    auto parsed = parsed_.find(expression);
    if (parsed == parsed_.end()) {
        // Parsing comes before the insertion, so an expression that fails to parse throws without
        // leaving an entry.
        auto tree = ParseXPath(expression);
        if (parsed_.size() >= 100) // some scripts write a new one for every element
            parsed_.clear();
        parsed = parsed_.emplace(expression, std::move(tree)).first;
    }
    // An own reference to the tree keeps it alive even if the cache is cleared while the
    // evaluation runs.
    const std::shared_ptr<const XPathExpression> tree = parsed->second;

    // Created after the parsing and kept until the return, as requireTime() asks this class
    // whether time is up.
    const os::EvaluationTime time;
    const auto result = makeRef<xqXPathResultImpl>();
    const Value value = XPathEvaluation(resolver, here, *result).evaluate(*tree, {&context, 1, 1});
    // Set for each type of result, while the number, text and nodes are filled in for their own
    // type alone.
    result->boolean_ = booleanOf(value);
    using enum xqXPathResultImpl::Type;
    if (const auto* number = std::get_if<double>(&value)) {
        // Spelled out because the local variable hides the enumerator of the same name.
        result->type_ = xqXPathResultImpl::Type::number;
        result->number_ = *number;
    } else if (const auto* text = std::get_if<std::string>(&value)) {
        result->type_ = string;
        result->string_ = xqString(*text);
    } else if (std::holds_alternative<bool>(value)) {
        result->type_ = boolean;
    } else {
        const Nodes& nodes = std::get<Nodes>(value);
        result->type_ = nodeSet;
        // Here the bare pointers become references, which keep the nodes alive for the caller.
        result->nodes_.assign(nodes.begin(), nodes.end());
    }
    return result;
}

xqXPathNSResolver xqXPathNSResolverImpl::createFromNode(const xqNodeImpl& node)
{
    const auto resolver = makeRef<xqXPathNSResolverImpl>();
    // Climbs from the node outwards, so the nearest declaration of a prefix is added first.
    // Starting from an attribute works as well, since its element counts as the parent.
    for (const xqNodeImpl* outer = &node; outer; outer = GetXPathParent(*outer)) {
        const xqElementImpl* element = asElement(outer);
        if (!element)
            continue;
        for (const xqAttr& attribute : element->getAttributes()) {
            if (attribute->isNamespaceDeclaration())
                resolver->addNamespace(
                    attribute->getName()->isPrefixed() ? attribute->getLocalName() : ""_xa,
                    attribute->getNodeValue());
        }
    }
    return resolver;
}

xqAtom GetSelectedValue(const xqNodeImpl& node)
{
    // An element is represented by its first child, not by all of its text. One without children,
    // or a node of another kind, gives the null atom, which tells SelectValueTable() that the
    // value is missing.
    const xqNodeImpl* holder = node.isElement()        ? node.getFirstChild()
        : node.getNodeType() == XMLNodeType::attribute ? &node
                                                       : nullptr;
    return holder ? InternAtom(holder->getNodeValue()) : xqAtom();
}

// Each expression gives a column and its nth node the value of row n. The table is as long as its
// shortest column, and a result that isn't a set of nodes empties it altogether.
std::vector<std::vector<xqAtom>> SelectValueTable(
    xqElementImpl& element, const std::vector<xqAtom>& expressions, const xqNodeImpl& namespaces)
{
    // The reference keeps the document, and with it the evaluator, in place during the loop.
    const xqDocument document = element.getOwnerDocument();
    if (!document)
        return {};
    const xqXPathNSResolver resolver = xqXPathNSResolverImpl::createFromNode(namespaces);
    std::vector<std::vector<xqAtom>> table;
    for (std::size_t column = 0; column < expressions.size(); ++column) {
        const xqXPathResult result
            = document->getXPathEvaluator().evaluate(expressions[column], element, resolver.get());
        if (result->getResultType() != xqXPathResultImpl::Type::nodeSet)
            return {};
        const std::vector<xqNode>& nodes = result->getNodes();
        // The first column sets the number of rows and later ones can only lower it: with 3 nodes
        // and then 2, the third row is dropped.
        if (column == 0 || nodes.size() < table.size())
            table.resize(nodes.size());
        for (std::size_t row = 0; row < table.size(); ++row) {
            const xqAtom value = GetSelectedValue(*nodes[row]);
            if (!value) {
                // A missing value ends the table before this row, so that each row left has a
                // value in all columns so far.
                table.resize(row);
                break;
            }
            table[row].push_back(value);
        }
    }
    return table;
}

// Returns the first row alone, and an empty vector when there is none; otherwise there is one
// value per expression, in their order.
std::vector<xqAtom> SelectValues(
    xqElementImpl& element, const std::vector<xqAtom>& expressions, const xqNodeImpl& namespaces)
{
    auto table = SelectValueTable(element, expressions, namespaces);
    return table.empty() ? std::vector<xqAtom>() : std::move(table[0]);
}
