#pragma once

#include "forms/engine/xml/document.h"

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

// The namespaces of an expression's prefixes. The first one of a prefix counts.
class xqXPathNSResolverImpl final : public xqObjImpl {
public:
    static constexpr xqClassId classId = 30230;

    struct Namespace {
        xqAtom prefix; // the empty atom for the default namespace
        xqString uri;
    };

    // What is declared at the node, the innermost first.
    static xqRef<xqXPathNSResolverImpl> createFromNode(const xqNodeImpl& node);
    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    void addNamespace(xqAtom prefix, const xqString& uri) { namespaces_.push_back({prefix, uri}); }
    const std::vector<Namespace>& getNamespaces() const { return namespaces_; }

private:
    std::vector<Namespace> namespaces_;
};

using xqXPathNSResolver = xqRef<xqXPathNSResolverImpl>;

class xqXPathResultImpl final : public xqObjImpl {
public:
    static constexpr xqClassId classId = 30232;

    enum class Type : std::uint16_t { number = 1, string, boolean, nodeSet, none };

    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    // Only the value of the result's type means something, and the boolean one of any.
    Type getResultType() const { return type_; }
    double getNumberValue() const { return number_; }
    bool getBooleanValue() const { return boolean_; }
    const xqString& getStringValue() const { return string_; }
    const std::vector<xqNode>& getNodes() const { return nodes_; }

private:
    friend class xqXPathEvaluatorImpl;
    friend class XPathEvaluation;

    Type type_ = Type::none;
    double number_ = 0;
    bool boolean_ = false;
    xqString string_;
    std::vector<xqNode> nodes_;
    std::vector<std::pair<xqString, xqDocument>> documents_; // that the expression loaded
};

using xqXPathResult = xqRef<xqXPathResultImpl>;

class xqXPathEvaluatorImpl final : public xqObjImpl {
public:
    static constexpr xqClassId classId = 30231;

    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    // What is wrong with an expression raises XMLError::xpathFailed with a code and a text. Without
    // a resolver no prefix is known, not even "xml". The function here() of XML Signature is there
    // when its node is given.
    xqXPathResult evaluate(const xqString& expression, xqNodeImpl& context,
        const xqXPathNSResolverImpl* resolver = nullptr, xqNodeImpl* here = nullptr);

private:
    std::unordered_map<xqString, std::shared_ptr<const struct XPathExpression>> parsed_;
};

// The value of an attribute or of an element's first child; no atom when there is none.
xqAtom GetSelectedValue(const xqNodeImpl& node);
// One row for each node that the expressions select, with its value in each column. Prefixes mean
// what is declared at the other node.
std::vector<std::vector<xqAtom>> SelectValueTable(
    xqElementImpl& element, const std::vector<xqAtom>& expressions, const xqNodeImpl& namespaces);
std::vector<xqAtom> SelectValues(xqElementImpl& element, const std::vector<xqAtom>& expressions,
    const xqNodeImpl& namespaces); // the first row

// An expression that leads to the node from the root, or from the context node: it starts with "/"
// for a node below that, to stand behind an expression for the context node. The map gives each
// namespace its prefix and takes the new ones. Siblings that don't count have no position.
using NodeCounts = bool (*)(const xqNodeImpl&);
using XPathPrefixes = std::map<xqString, std::string>;
xqString BuildPath(const xqNodeImpl& node, XPathPrefixes& prefixes,
    const xqNodeImpl* context = nullptr, NodeCounts counts = nullptr);
