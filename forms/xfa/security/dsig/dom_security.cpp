/*
 * Follows a reference from its URI through its transforms to bytes. resolve() yields octets or a
 * node set, held in a Data, and applyTransform() changes that Data once per Transform, in order,
 * parsing octets or canonicalising nodes where a transform needs the other form. dereference()
 * returns the final octets. findSource() walks the same transforms without serialising, to report
 * which nodes of the document are covered. A source that can't be found or read gives nothing,
 * while errors within transforms are thrown.
 */
#include "forms/xfa/security/dsig/dom_security.h"

#include "forms/engine/base/base64.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/query/document_order.h"
#include "forms/engine/xml/query/xpath.h"
#include "forms/engine/xml/query/xslt.h"
#include "forms/xfa/security/base/algorithms.h"
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/security/dsig/elements_by_id.h"
#include "forms/xfa/security/dsig/signed_nodes.h"
#include "system/evaluation_time.h"

namespace {

// A relative name is resolved against the holder's source before the permission check, which is
// also told whether that source is local. Refusal, an empty local file and an xqExFull all give
// nothing.
std::optional<std::string> readResource(std::string_view name, const xqDocumentImpl* holder)
{
    const xqFileId source(holder ? holder->getSourceName() : xqString());
    xqFileId file{xqString(name)};
    try {
        if (file.isRelative())
            file.makeAbsolute(source);
        // A device or a pipe, which would never end, has no size.
        if (!MayReadReference(file, !source.isEmpty() && source.isLocal())
            || (file.isLocal() && file.getSize() <= 0))
            return std::nullopt;
        return xqStreamFile(file, {}).readRest();
    } catch (const xqExFull&) {
        return std::nullopt;
    }
}

// The text of an XPath element, with what its prefixes and here() mean.
class Expression {
public:
    Expression(xqElementImpl& element, std::string_view text)
        : text_(text)
        , here_(element)
        , resolver_(xqXPathNSResolverImpl::createFromNode(element))
    {
    }
    xqXPathResult evaluate(xqNodeImpl& context)
    {
        return evaluator_.evaluate(text_, context, resolver_.get(), &here_);
    }

private:
    xqString text_;
    xqElementImpl& here_;
    xqXPathNSResolver resolver_;
    xqXPathEvaluatorImpl evaluator_;
};

void applyXPathTransform(const xqElementImpl& transform, NodeSet& nodes)
{
    xqElementImpl* element = FirstChildElementNamed(&transform, "XPath"_xa);
    if (!element || !element->hasChildNodes())
        return;
    Expression expression(*element, GetChildText(element));
    std::vector<bool> isKept;
    // Each member serves once as the context node. The results match getMembers() by index, so the
    // set must not shrink before the loop ends.
    for (const xqNode& node : nodes.getMembers())
        isKept.push_back(expression.evaluate(*node)->getBooleanValue());
    nodes.keep(isKept);
}

// Signing spells out "A//. | A//@* | A//namespace::*". A filter takes whole subtrees anyway, so "A"
// says the same without listing and sorting them.
std::string withoutSubtreeSteps(const std::string& expression)
{
    // For example, "id('a')//. | id('a')//@* | id('a')//namespace::*" has three parts and becomes
    // "id('a')", since the other two repeat that path exactly. A first part of "//." leaves an
    // empty path, which means "/". Anything else comes back unchanged.
    const xqString text(expression);
    std::vector<xqString> parts;
    for (std::size_t position = 0; auto part = text.nextToken("|", position);)
        parts.push_back(part->trimBlank());
    if (parts.size() != 3 || !parts[0].view().ends_with("//."))
        return expression;
    const std::string path(parts[0].view().substr(0, parts[0].length() - 3));
    if (parts[1].view() != path + "//@*" || parts[2].view() != path + "//namespace::*")
        return expression;
    return path.empty() ? "/" : path;
}

void applyXPathFilter2(const xqElementImpl& transform, NodeSet& nodes)
{
    const std::vector<xqElement> steps
        = GetChildElements(&transform, "XPath"_xa, GetXPathFilter2URI());
    std::vector<bool> isKept;
    for (const xqElement& step : steps) {
        if (!step->hasChildNodes())
            continue;
        const xqAtom filter = step->getAttribute("Filter"_xa);
        // The expression starts at the root of the tree, not at each node, so one evaluation per
        // step is enough.
        const xqXPathResult result
            = Expression(*step, withoutSubtreeSteps(GetChildText(step.get())))
                  .evaluate(GetTreeRoot(nodes.getRoot()));
        const std::vector<xqNode>& selected = result->getNodes();
        // Adding or subtracting nothing changes nothing, but intersecting with nothing has to drop
        // all nodes.
        if (selected.empty() && filter != "intersect"_xa)
            continue;
        // A signature may have such a reference for each field of a form.
        if (steps.size() == 1 && selected.size() == 1 && filter == "intersect"_xa
            && nodes.narrowTo(selected[0]))
            return;

        // The set stays whole until the last step, so the masks of all steps match by index and a
        // union can bring back what an earlier intersect dropped.
        const std::vector<bool> isSelected = nodes.findInSubtrees(selected);
        const bool unites = filter == "union"_xa;
        const bool subtracts = filter == "subtract"_xa;
        // The first mask starts with all nodes kept. For a node that is kept and selected,
        // intersect computes true != false, so it stays, and subtract true != true, so it goes.
        isKept.resize(isSelected.size(), true);
        for (std::size_t i = 0; i < isKept.size(); ++i)
            isKept[i]
                = unites ? isKept[i] || isSelected[i] : isKept[i] && isSelected[i] != subtracts;
    }
    if (!isKept.empty())
        nodes.keep(isKept);
}

void applyEnvelopedSignature(
    const xqElementImpl& transform, NodeSet& nodes, std::span<const xqNode> laterSignatures)
{
    // The climb stops at the nearest Signature, so one nested in another removes itself and not
    // the outer one.
    xqNodeImpl* signature = transform.getParentNode();
    while (signature && !IsElementNamed(signature, GetDSigNamespace(), "Signature"_xa))
        signature = signature->getParentNode();
    if (signature)
        nodes.removeSubtree(signature);
    for (const xqNode& later : laterSignatures)
        nodes.removeSubtree(later);
}

// Of the prefixes declared around it, it takes along only those that it mentions: all that it
// declares would show in its output.
std::string writeStylesheet(xqElementImpl& element)
{
    XMLSerializer serializer(&element);
    serializer.setKeepsMeaning(true);
    // Exclusive canonicalisation declares only prefixes used in the names of elements and
    // attributes. One that occurs just in a value, as in select="a:item", would be lost, so this
    // first output is searched for "a:" and the second is told to include it. The search is plain
    // text: "ba:" also finds "a", which at worst adds a declaration.
    const std::string alone = serializer.serializeToBuffer(CanonicalMethod::exclusive);
    const xqXPathNSResolver inScope = xqXPathNSResolverImpl::createFromNode(element);
    std::vector<xqAtom> mentioned;
    for (const auto& [prefix, uri] : inScope->getNamespaces()) {
        if (!prefix.isEmpty() && alone.find(std::string(prefix.view()) + ":") != std::string::npos)
            mentioned.push_back(prefix);
    }
    return serializer.serializeToBuffer(CanonicalMethod::exclusive, mentioned);
}

// The stylesheet is the transform's element, or else its text.
std::string applyXSLT(const xqElementImpl& transform, std::string input)
{
    xqElementImpl* element = FirstChildElementNamed(&transform, {});
    const std::string text = element ? writeStylesheet(*element) : GetChildText(&transform);
    // With a blank stylesheet the input passes through unchanged.
    if (xqString(text).trimBlank().isEmpty())
        return input;
    xqFixedMemoryStreamFile stylesheet(text);
    xqFixedMemoryStreamFile stream(input);
    return xqCompiledStylesheet(stylesheet).transformToBytes(stream);
}

std::string textOf(NodeSet& nodes)
{
    std::string text;
    for (const xqNode& node : nodes.getMembers()) {
        if (node->isText())
            text += node->getNodeValue().view();
    }
    return text;
}

}

std::optional<std::string> DomSecurity::dereference(const xqElementImpl& reference,
    ElementsById& ids, Comments comments, std::span<const xqNode> laterSignatures) const
{
    std::optional<Data> data = resolve(reference, ids);
    if (!data)
        return std::nullopt;
    // This has to come before the transforms, since a canonicalisation turns the nodes into bytes.
    // Octets of a whole resource keep their comments.
    if (auto* nodes = std::get_if<NodeSet>(&data->content); nodes && comments == Comments::removed)
        nodes->removeComments();
    for (const xqElement& transform : getTransforms(reference))
        applyTransform(*transform, *data, laterSignatures);
    return takeOctets(*data);
}

void DomSecurity::findSource(
    const xqElementImpl& reference, ElementsById& ids, SignedNodes& found) const
{
    const std::string_view uri = reference.getAttribute("URI"_xa).view();
    // For an empty URI or one that starts with "#", resolve() gives nodes and never octets, which
    // the std::get at the end relies on.
    std::optional<Data> data
        = uri.empty() || uri.starts_with('#') ? resolve(reference, ids) : std::nullopt;
    if (!data)
        return;
    // A canonicalisation is just noted, as the nodes it would write stay the same. Any other
    // transform after it would work on those bytes and no longer on the document's nodes, so the
    // result counts as remade, like that of XSLT and Base64.
    bool isWritten = false;
    for (const xqElement& transform : getTransforms(reference)) {
        const xqAtom algorithm = transform->getAttribute("Algorithm"_xa);
        if (FindCanonicalizationCode(algorithm))
            isWritten = true;
        else if (isWritten || algorithm == GetXSLTTransformURI()
            || algorithm == GetBase64TransformURI())
            return found.addRemade();
        else
            applyTransform(*transform, *data);
    }
    found.add(std::get<NodeSet>(std::move(data->content)));
}

std::vector<xqElement> DomSecurity::getTransforms(const xqElementImpl& reference)
{
    const xqElementImpl* transforms
        = FirstChildElementNamed(&reference, "Transforms"_xa, GetDSigNamespace());
    // XML Encryption has a Transforms element in its own namespace, but the Transform elements
    // inside are those of XML Signature.
    if (!transforms && reference.getNamespaceURI() == GetXEncNamespace())
        transforms = FirstChildElementNamed(&reference, "Transforms"_xa, GetXEncNamespace());
    return GetChildElements(transforms, "Transform"_xa, GetDSigNamespace());
}

std::optional<DomSecurity::Data> DomSecurity::resolve(
    const xqElementImpl& reference, ElementsById& ids)
{
    const std::string_view uri = reference.getAttribute("URI"_xa).view();
    // An empty URI means the whole document, "#a" the element in it with that ID, "b.xml" the
    // octets of that resource, and "b.xml#a" an element of the resource once parsed. The last
    // needs an index of its own, because ids serves the references within this document.
    const std::size_t hash = uri.find('#');
    const std::string_view resource = uri.substr(0, hash);
    xqDocument document = reference.getOwnerDocument();
    xqNode node = document;
    if (!resource.empty()) {
        std::optional<std::string> octets = readResource(resource, document.get());
        if (!octets)
            return std::nullopt;
        if (hash == std::string_view::npos)
            return Data{std::move(*octets)};
        document = parseOctets(*octets);
        node = ElementsById(*document).find(FindAtom(uri.substr(hash + 1)));
    } else if (!uri.empty()) {
        node = ids.find(FindAtom(uri.substr(1)));
    }
    if (!node)
        return std::nullopt;
    // For a parsed resource, this handle is what keeps the document there after the return.
    return Data{NodeSet(node), document};
}

void DomSecurity::requireTime()
{
    if (os::EvaluationTime::isUp())
        ThrowEngineMessage(
            xqMessage(EngineError::hostText, "the signature takes too long to check"));
}

void DomSecurity::applyTransform(
    xqElementImpl& transform, Data& data, std::span<const xqNode> laterSignatures) const
{
    requireTime();
    const xqAtom algorithm = transform.getAttribute("Algorithm"_xa);
    // Canonicalisation, XSLT and Base64 leave octets behind; the other transforms narrow the node
    // set in place.
    if (const auto method = FindCanonicalizationCode(algorithm)) {
        data.content = std::move(data.asNodes())
                           .canonicalize(*method, showsHidden_, getInclusivePrefixes(transform));
    } else if (algorithm == GetXPathTransformURI()) {
        applyXPathTransform(transform, data.asNodes());
    } else if (algorithm == GetXPathFilter2URI()) {
        applyXPathFilter2(transform, data.asNodes());
    } else if (algorithm == GetEnvelopedSignatureURI()) {
        applyEnvelopedSignature(transform, data.asNodes(), laterSignatures);
    } else if (algorithm == GetXSLTTransformURI()) {
        data.content = applyXSLT(transform, takeOctets(data));
    } else if (algorithm == GetBase64TransformURI()) {
        // From nodes only the text counts: "QU" and "JD" in different elements join to "QUJD",
        // which decodes to "ABC". Canonicalising them would put tags between the characters.
        auto* nodes = std::get_if<NodeSet>(&data.content);
        data.content = DecodeBase64(nodes ? textOf(*nodes) : takeOctets(data));
    } else {
        ThrowEngineMessage(xqMessage(EngineError::notSupported, algorithm));
    }
}

NodeSet& DomSecurity::Data::asNodes()
{
    if (const auto* octets = std::get_if<std::string>(&content)) {
        // The octets live in the content, so they have to be parsed before it is overwritten.
        document = parseOctets(*octets);
        content = NodeSet(document);
    }
    return std::get<NodeSet>(content);
}

std::string DomSecurity::takeOctets(Data& data) const
{
    // Nodes that no transform has canonicalised are written the inclusive way. In both cases the
    // content is moved from, so the caller must replace it or be done with it.
    if (auto* nodes = std::get_if<NodeSet>(&data.content))
        return std::move(*nodes).canonicalize(CanonicalMethod::inclusive, showsHidden_);
    return std::get<std::string>(std::move(data.content));
}

xqDocument DomSecurity::parseOctets(std::string_view octets)
{
    xqFixedMemoryStreamFile stream(octets);
    return LoadXML(stream);
}

std::vector<xqAtom> DomSecurity::getInclusivePrefixes(const xqElementImpl& method)
{
    const xqElementImpl* list = FirstChildElementNamed(
        &method, "InclusiveNamespaces"_xa, GetCanonicalizationURI(CanonicalMethod::exclusive));
    const xqString text = list ? list->getAttribute("PrefixList"_xa) : ""_xa;
    std::vector<xqAtom> prefixes;
    // "#default" stands for the default namespace, whose prefix is the empty atom, so "#default a"
    // gives the empty atom and "a".
    for (std::size_t position = 0;
         const auto prefix = text.nextToken(xqString::getWhitespaceSet(), position);)
        prefixes.push_back(*prefix == "#default" ? ""_xa : InternAtom(*prefix));
    return prefixes;
}
