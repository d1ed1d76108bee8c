#pragma once

#include "forms/engine/xml/document.h"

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

    // Only the value of the result's type means something.
    Type getResultType() const { return type_; }
    double getNumberValue() const { return number_; }
    bool getBooleanValue() const { return boolean_; }
    const xqString& getStringValue() const { return string_; }
    const std::vector<xqNode>& getNodes() const { return nodes_; }

private:
    friend class xqXPathEvaluatorImpl;

    Type type_ = Type::none;
    double number_ = 0;
    bool boolean_ = false;
    xqString string_;
    std::vector<xqNode> nodes_;
};

using xqXPathResult = xqRef<xqXPathResultImpl>;

class xqXPathEvaluatorImpl final : public xqObjImpl {
public:
    static constexpr xqClassId classId = 30231;

    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    // What is wrong with an expression raises 30412 with a code and a text. Without a resolver no
    // prefix is known, not even "xml".
    xqXPathResult evaluate(const xqString& expression, xqNodeImpl& context,
        const xqXPathNSResolverImpl* resolver = nullptr);
};
