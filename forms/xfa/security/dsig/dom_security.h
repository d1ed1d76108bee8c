#pragma once

#include "forms/engine/xml/document.h"
#include "forms/xfa/security/dsig/node_set.h"

#include <optional>
#include <span>
#include <string>
#include <variant>

class ElementsById;
class PKI_Base;
class SignedNodes;

// What signatures and encryption share: the PKI, and the way from a reference to its bytes.
class DomSecurity {
public:
    // Otherwise, nodes that saving leaves out aren't digested either.
    void setShowsHidden(bool showsHidden) { showsHidden_ = showsHidden; }

    // The bytes that the element's "URI" and transforms lead to. Nothing when that isn't there, or
    // when the document may not read it. XML Signature takes the comments out of a reference to
    // nodes; not all who sign do so.
    //
    // A signature that is left out of what it covers takes the later ones with it.
    //
    // A transform that isn't known raises EngineError::notSupported; errors of XML, XPath, XSLT and
    // Base64 pass.
    enum class Comments { removed, kept };
    std::optional<std::string> dereference(const xqElementImpl& reference, ElementsById& ids,
        Comments comments = Comments::removed, std::span<const xqNode> laterSignatures = {}) const;
    // The nodes of the document itself that those bytes tell.
    void findSource(const xqElementImpl& reference, ElementsById& ids, SignedNodes& found) const;

    static xqDocument parseOctets(std::string_view octets);

protected:
    explicit DomSecurity(PKI_Base* pki)
        : pki_(pki)
    {
    }

    // A form can list thousands of references and transforms.
    static void requireTime();
    // The InclusiveNamespaces of an element that names a canonicalisation.
    static std::vector<xqAtom> getInclusivePrefixes(const xqElementImpl& method);

    PKI_Base* pki_;
    bool showsHidden_ = true;

private:
    // What a transform takes and gives. Nodes don't keep their document alive.
    struct Data {
        std::variant<std::string, NodeSet> content;
        xqDocument document;

        NodeSet& asNodes();
    };
    static std::optional<Data> resolve(const xqElementImpl& reference, ElementsById& ids);
    static std::vector<xqElement> getTransforms(const xqElementImpl& reference);
    void applyTransform(
        xqElementImpl& transform, Data& data, std::span<const xqNode> laterSignatures = {}) const;
    std::string takeOctets(Data& data) const;
};
