#pragma once

#include "forms/engine/base/atoms.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// XPath expressions as trees.

enum class XPathAxis : std::uint8_t {
    ancestor,
    ancestorOrSelf,
    attribute,
    child,
    descendant,
    descendantOrSelf,
    following,
    followingSibling,
    namespaceNodes,
    parent,
    preceding,
    precedingSibling,
    self,
};

enum class XPathNodeTest : std::uint8_t { name, anyName, anyNode, text, comment, instruction };

struct XPathExpression;
using XPathExpressionRef = std::unique_ptr<XPathExpression>;

struct XPathStep {
    XPathAxis axis = XPathAxis::child;
    XPathNodeTest test = XPathNodeTest::anyNode;
    xqAtom prefix; // none for names without one
    xqAtom name; // of elements and attributes, or the target of instructions; none for any
    std::vector<XPathExpressionRef> predicates;
};

enum class XPathOperator : std::uint8_t {
    orElse,
    andAlso,
    equal,
    notEqual,
    less,
    lessOrEqual,
    greater,
    greaterOrEqual,
    add,
    subtract,
    multiply,
    divide,
    modulo,
    negate,
    unite,
    number,
    literal,
    function,
    filter, // the first operand with predicates, and steps from there
    path, // steps from the context node
    rootPath, // steps from the root
};

struct XPathExpression {
    XPathOperator op;
    double number = 0;
    std::string text; // a literal, or the name of a function
    std::vector<XPathExpressionRef> operands;
    std::vector<XPathExpressionRef> predicates;
    std::vector<XPathStep> steps;
};

enum class XPathError {
    syntax = 1,
    tooDeep,
    unknownPrefix,
    unknownFunction,
    unknownVariable,
    wrongType,
    tooSlow,
};
// Raises XMLError::xpathFailed.
[[noreturn]] void ThrowXPathError(XPathError error, std::string_view text);

XPathExpressionRef ParseXPath(std::string_view text);
