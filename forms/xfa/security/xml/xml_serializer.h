#pragma once

#include "forms/engine/xml/node.h"

#include <span>
#include <string>
#include <vector>

class xqStreamFile;

// Canonical XML 1.0 and Exclusive XML Canonicalization 1.0. Of other numbers that a caller brings,
// 4 counts as the first and the rest as the second.
enum class CanonicalMethod : std::uint32_t {
    inclusiveWithComments,
    inclusive,
    exclusiveWithComments,
    exclusive,
};
bool IsSaved(const xqNodeImpl& node); // false for what is hidden
bool KeepsComments(CanonicalMethod method);
bool IsExclusive(CanonicalMethod method);
CanonicalMethod MakeCanonicalMethod(bool isExclusive, bool keepsComments);

// Writes nodes in their canonical form: the one that they have once their document is saved and
// read again, so a name that nothing declares declares its own namespace. The nodes stay as they
// are.
//
//     XMLSerializer(node).serializeToBuffer(CanonicalMethod::exclusive)
class XMLSerializer {
public:
    // Unless it shows hidden nodes, it leaves out the marked and excluded ones, as saving does.
    explicit XMLSerializer(xqNode node = nullptr, bool showsHidden = true);
    XMLSerializer(std::vector<xqNode> nodes, bool deep, bool showsHidden = true);

    // With all below it. Null writes nothing.
    void setNode(xqNode node);
    // In document order; null entries don't count. Deep, each stands for its whole subtree;
    // otherwise for itself alone, and attributes are entries of their own. Namespace declarations
    // are none: an element has all that are in scope.
    void setNodeSet(std::vector<xqNode> nodes, bool deep);
    // Left out with all below it, wherever it stands inside what is written.
    void setOmitted(xqNode node) { omitted_ = std::move(node); }
    // The exclusive methods write a text that means the same when it is read in the place of its
    // node: with the declarations made inside that no name uses, since values may.
    void setKeepsMeaning(bool keepsMeaning) { keepsMeaning_ = keepsMeaning; }

    // UTF-8. The exclusive methods treat the prefixes of the list as the inclusive ones do; the
    // empty atom stands for the default namespace.
    std::string serializeToBuffer(
        CanonicalMethod method, std::span<const xqAtom> inclusivePrefixes = {}) const;
    // In the stream's character set.
    void serializeToStream(xqStreamFile& stream, CanonicalMethod method,
        std::span<const xqAtom> inclusivePrefixes = {}) const;

private:
    std::vector<xqNode> nodes_;
    xqNode omitted_;
    bool deep_ = true;
    bool showsHidden_;
    bool keepsMeaning_ = false;
};
