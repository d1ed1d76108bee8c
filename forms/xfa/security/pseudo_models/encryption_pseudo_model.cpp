/*
 * Lets scripts encrypt nodes of a form, decrypt them and list what is encrypted. Before encrypt or
 * decrypt runs, the targets are checked for permission. The work then has two stages: all targets
 * are first encrypted or decrypted into replacements, and only then does replace put the new
 * pieces in front of each old node, remove it and notify the parent. An error in the first stage
 * therefore comes before any node has been replaced. Lookups go through both the nodes and the
 * XML, because a packet's encrypted elements may not have nodes yet.
 */
#include "forms/xfa/security/pseudo_models/encryption_pseudo_model.h"

#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/tree/lists.h"

#include <algorithm>

namespace {

using Kind = XFAScriptValue::Kind;
using Replacement = XFAEncryptionPseudoModelImpl::Replacement;

bool checkTargets(XFAObjectImpl&, XFAScriptArguments arguments)
{
    // One forbidden target refuses the whole call, so nothing is changed by halves. The first
    // argument can be read because the script class requires it.
    return std::ranges::all_of(XFASecurityPseudoModelImpl::targetsOf<XFANodeImpl>(arguments[0]),
        XFAEncryptionPseudoModelImpl::isEncryptionAllowed, &XFANode::get);
}

bool flagAt(XFAScriptArguments arguments, std::size_t index)
{
    // A flag that is left out counts as true, so both the refresh and the interaction with the
    // user are on by default.
    if (index >= arguments.size())
        return true;
    // Numbers are refused with an error instead of being converted.
    if (arguments[index].getKind() != Kind::boolean && arguments[index].getKind() != Kind::string)
        ThrowEngineError(XFAError::wrongArgumentType);
    return arguments[index].getBoolean();
}

xqString textAt(XFAScriptArguments arguments, std::size_t index)
{
    return index < arguments.size() ? arguments[index].getString() : xqString();
}

XFATreeList enumerate(XFAEncryptionPseudoModelImpl& encryption)
{
    const auto list = makeRef<XFATreeListImpl>();
    for (const XFANode& node : encryption.collectEncryptedData())
        list->append(node.get());
    return list;
}

void collectInData(XFANodeImpl& parent, std::vector<XFANode>& found)
{
    for (XFANodeImpl* child : parent.children()) {
        // The search stops at an encrypted node and doesn't look inside it, as that node will be
        // replaced as a whole.
        if (XFAEncryptedDataImpl::isEncryptedDataNode(child))
            found.emplace_back(child);
        else
            collectInData(*child, found);
    }
}

// A model makes nodes only of XML that stands in its tree. Whatever comes of that, the plaintext is
// taken out again: left beside what hides it, it would be saved.
std::vector<Replacement::Piece> loadPieces(
    XFAModelImpl& model, XFANodeImpl& parent, const std::vector<xqNode>& plaintext)
{
    std::vector<Replacement::Piece> pieces;
    const auto takeOut = [&](const xqNode& xml) {
        const XFANode node = XFANodeImpl::ofXMLNode(xml.get());
        // Kept if loading made a node of it or left it in the tree. XML that has neither a node
        // nor a parent after loading was dropped by the model and isn't brought back.
        if (node || xml->getParentNode())
            pieces.push_back({xml, node});
        if (node && node->getParent())
            node->remove(XFADispatchers::keep);
        // Asked again because removing the node may already have taken the XML along.
        if (xml->getParentNode())
            xml->getParentNode()->removeChild(xml.get());
    };
    for (const xqNode& xml : plaintext) {
        // The XML has to stand below the parent before the model can load it. Each piece is taken
        // out before the next goes in, so if loading throws, only the current one needs cleaning
        // up.
        parent.getXMLNode()->appendChild(xml);
        try {
            model.loadNode(parent, *xml, {});
        } catch (...) {
            takeOut(xml);
            throw;
        }
        takeOut(xml);
    }
    return pieces;
}

}

XFAEncryptionPseudoModelImpl::XFAEncryptionPseudoModelImpl(XFAAppModelImpl* model, PKI_Base* pki)
    : XFASecurityPseudoModelImpl("encryptionPseudoModel"_xa, model)
    , encryption_(pki)
{
}

std::vector<Replacement> XFAEncryptionPseudoModelImpl::encrypt(
    std::span<const XFANode> nodes, EncryptionParams& params)
{
    std::vector<Replacement> replacements;
    for (const XFANode& node : nodes) {
        // There is nothing to encrypt in a node without XML, so it stays as it is and doesn't
        // count as a replacement.
        if (!node->getXMLNode())
            continue;
        const xqElement element = encryption_.encrypt(node->getXMLNode(), params);
        replacements.push_back({node, {{element, nodeOf(*element)}}});
    }
    return replacements;
}

std::vector<Replacement> XFAEncryptionPseudoModelImpl::decrypt(
    std::span<const XFANode> nodes, EncryptionParams& params)
{
    std::vector<Replacement> replacements;
    for (const XFANode& node : nodes) {
        if (!node->getXMLNode())
            continue;
        const std::vector<xqNode> plaintext = encryption_.decrypt(node->getXMLNode(), params);
        XFANodeImpl* parent = node->getParent();
        // The plaintext can be loaded only by a model and below a parent with XML; without them
        // the node stays encrypted.
        if (!node->getModel() || !parent || !parent->getXMLNode())
            continue;
        std::vector<Replacement::Piece> pieces = loadPieces(*node->getModel(), *parent, plaintext);
        // At least one piece must have become a node. Otherwise the encrypted node stays, since
        // replacing it would leave nothing in the form that stands for its content.
        if (std::ranges::any_of(
                pieces, [](const Replacement::Piece& piece) { return bool(piece.node); }))
            replacements.push_back({node, std::move(pieces)});
    }
    return replacements;
}

bool XFAEncryptionPseudoModelImpl::encryptMethod(Arguments arguments)
{
    const std::vector<XFANode> nodes = targetsOf<XFANodeImpl>(arguments[0]);
    const bool refreshes = flagAt(arguments, 1);
    // Declared before the parameters because they point to it: it has to live until encrypt has
    // returned.
    EncryptionFilterInfo filter;
    EncryptionParams params{
        .interactive = flagAt(arguments, 2), .id = textAt(arguments, 3), .filter = &filter};
    if (const xqString method = textAt(arguments, 4); !method.isEmpty())
        filter.encryptionMethods.push_back(method);
    const xqString expressions = textAt(arguments, 5);
    // The last argument is a list separated by commas, and nextToken moves the position along. Two
    // expressions of which one leads to no certificate give a filter with the other alone; no
    // error is raised.
    for (std::size_t position = 0; const auto expression = expressions.nextToken(",", position);) {
        if (const xqString certificate = resolveCertificate(*expression); !certificate.isEmpty())
            filter.certificates.push_back(certificate);
    }
    // False if there was nothing to replace, for instance when no target has XML.
    return replace(encrypt(nodes, params), XFANotification::childEncrypted, refreshes,
        XFAError::cannotPlaceEncrypted);
}

bool XFAEncryptionPseudoModelImpl::decryptMethod(Arguments arguments)
{
    // Of the given targets only those that are encrypted data are taken.
    const std::vector<XFANode> nodes = targetsOf<XFAEncryptedDataImpl>(arguments[0]);
    const bool refreshes = flagAt(arguments, 1);
    EncryptionParams params{.interactive = flagAt(arguments, 2)};
    return replace(decrypt(nodes, params), XFANotification::childDecrypted, refreshes,
        XFAError::cannotPlaceDecrypted);
}

void XFAEncryptionPseudoModelImpl::insertPieces(const Replacement& replacement)
{
    const XFANode& original = replacement.original;
    // The original marks the place, so it must still be in the tree. Since each piece goes in
    // directly before it, pieces A and B end up as A, B, original, and removing the original
    // leaves them in order.
    for (const auto& [xml, node] : replacement.pieces) {
        if (node)
            original->getParent()->insertChild(*node, *original);
        // A model doesn't bring its XML along.
        xqNodeImpl* holder = original->getXMLNode()->getParentNode();
        // The XML is moved by hand only if inserting the node hasn't done so. A node that rests on
        // other XML than this piece keeps it out, as the node would not stand for it.
        if (holder && !xml->getParentNode() && (!node || node->getXMLNode() == xml.get()))
            holder->insertBefore(xml, original->getXMLNode());
    }
}

bool XFAEncryptionPseudoModelImpl::replace(const std::vector<Replacement>& replacements,
    std::uint32_t notification, bool refreshes, std::uint16_t failure)
{
    for (const Replacement& replacement : replacements) {
        const XFANode& original = replacement.original;
        // Held here because the original no longer leads to its parent once it has been removed,
        // and the notification still needs it.
        const XFANode parent = original->getParent();
        // Replacements made before this one stay in place; the loop doesn't undo them.
        if (!parent)
            ThrowEngineError(failure);
        insertPieces(replacement);
        original->remove();
        // Sent after the old node has gone, so that listeners find the tree in its new state. The
        // original is still alive, as the replacement holds it.
        parent->notifyPeers(notification, xqString::getEmpty(), original.get());
    }
    // The form is refreshed once for the whole call, not for each node, and not at all if nothing
    // was replaced.
    if (refreshes && !replacements.empty() && !refreshForm())
        ThrowEngineError(failure);
    return !replacements.empty();
}

// The node that the element has, or a new one that stands nowhere.
XFAEncryptedData XFAEncryptionPseudoModelImpl::nodeOf(xqNodeImpl& element) const
{
    if (auto* attached = castObject<XFAEncryptedDataImpl>(element.getAttachedObject()))
        return attached;
    const auto node
        = makeRef<XFAEncryptedDataImpl>(XFANodeInit{.model = getModel(), .xml = &element});
    if (getModel())
        getModel()->loadEncryptedNodes(*node);
    return node;
}

std::vector<XFANode> XFAEncryptionPseudoModelImpl::collectEncryptedData() const
{
    std::vector<XFANode> found;
    if (!getModel())
        return found;
    for (XFANodeImpl* child : getModel()->children()) {
        if (child->getTag() == XFATag::packet && child->getXMLNode()) {
            // A packet is searched in its XML, and nodeOf supplies a node for each element found.
            // The data model is searched by its nodes instead.
            std::vector<xqNode> elements;
            DomEncryption::collectEncryptedData(elements, *child->getXMLNode());
            for (const xqNode& element : elements)
                found.push_back(nodeOf(*element));
        } else if (XFAEncryptedDataImpl::isEncryptedDataNode(child)) {
            found.emplace_back(child);
        } else if (child->getTag() == XFATag::dataModel) {
            collectInData(*child, found);
        }
    }
    return found;
}

XFAEncryptedData XFAEncryptionPseudoModelImpl::findEncryptedDataById(const xqString& text) const
{
    if (!getModel() || !getModel()->getXMLDocument())
        return nullptr;
    const xqAtom id = InternAtom(text);
    // The form's own document is asked first. Only if it doesn't know the identifier are the
    // model's children tried, in order, until one gives an element.
    xqElementImpl* element = getModel()->getXMLDocument()->getElementById(id);
    for (XFANodeImpl* child = getModel()->getFirstChild(); child && !element;
         child = child->getNextSibling()) {
        if (XFAEncryptedDataImpl::isEncryptedDataNode(child)) {
            // An empty identifier must not match, or it would find the first encrypted node
            // without an Id.
            if (!id.isEmpty() && child->getXMLElement()->getAttribute("Id"_xa) == id)
                element = child->getXMLElement();
        } else if (child->getTag() == XFATag::dataModel || child->getTag() == XFATag::packet) {
            // Data models and packets may belong to a model with a document of its own, which the
            // first lookup doesn't cover.
            if (const xqDocumentImpl* document
                = child->getModel() ? child->getModel()->getXMLDocument() : nullptr)
                element = document->getElementById(id);
        }
    }
    // The identifier may belong to an element of another kind. That gives null, and the search
    // doesn't go on to later documents.
    return DomEncryption::isEncryptedData(element) ? nodeOf(*element) : nullptr;
}

xqString XFAEncryptionPseudoModelImpl::resolveCertificate(const xqString& expression) const
{
    const XFATree found = getModel() ? getModel()->resolveNode(expression) : nullptr;
    auto* node = castObject<XFANodeImpl>(found.get());
    // Only a certificate or a text node can hold the certificate's text; anything else gives an
    // empty string, which encryptMethod skips.
    if (!node || (node->getTag() != XFATag::certificate && node->getTag() != XFATag::text))
        return {};
    return GetXFANodeText(*node);
}

bool XFAEncryptionPseudoModelImpl::isEncryptionAllowed(XFANodeImpl* node)
{
    // No node means no restriction, so a null target doesn't refuse the call.
    if (!node)
        return true;
    // Both directions have to be open: the ancestors must permit the change and the subtree must
    // be accessible. The data model itself can't be encrypted as a node.
    if (!node->checkAncestorPerms() || !node->isSubtreeAccessible()
        || node->getTag() == XFATag::dataModel)
        return false;
    // The group named data directly below the data model is the root of the form's data and is
    // refused. A group of that name further down is allowed, and so is one of another name below
    // the data model.
    return node->getTag() != XFATag::dataGroup || node->getName() != "data"_xa || !node->getParent()
        || node->getParent()->getTag() != XFATag::dataModel;
}

void XFAEncryptionPseudoModelImpl::readFilter(XFANodeImpl* filter, EncryptionFilterInfo& info)
{
    // Anything but a filter leaves the info as it was.
    if (!filter || filter->getTag() != XFATag::filter)
        return;
    readCertificateFilter(*filter, info);
    // getTexts does two things at once: it fills the list with the texts of the children and
    // returns whether they are required.
    if (XFANodeImpl* certificates = filter->peekElement(XFATag::certificates))
        info.certificatesRequired = getTexts(
            certificates->peekElement(XFATag::encryption), XFATag::certificate, info.certificates);
    info.encryptionMethodsRequired = getTexts(filter->peekElement(XFATag::encryptionMethods),
        XFATag::encryptionMethod, info.encryptionMethods);
}

const XFAScriptClass& XFAEncryptionPseudoModelImpl::scriptClass()
{
    using Self = XFAEncryptionPseudoModelImpl;
    constexpr XFASince since{33, 9};
    // These two read their arguments themselves: a flag may not be a number, as it may elsewhere.
    static constexpr Kind kinds[]
        = {Kind::object, Kind::boolean, Kind::boolean, Kind::string, Kind::string, Kind::string};
    // Both methods share the table of kinds and differ in how much of it they use: encrypt takes
    // all six, decrypt the first three. The table is static because the records refer to it for as
    // long as the class exists.
    const auto change = [&](XFAScriptMethodRecord record, std::size_t count) {
        record.parameters = {kinds, count};
        // Only the targets are required; flagAt and textAt supply the rest when a script leaves
        // them out.
        record.requiredCount = 1;
        record.takesMore = false;
        record.mayCall = checkTargets;
        return record;
    };
    static const XFAScriptClass encryptionClass{"encryptionPseudoModel",
        &XFAObjectImpl::scriptClass(), {},
        {XFAScript::method<enumerate>("enumerate", since),
            change(XFAScript::method<&Self::encryptMethod>("encrypt", since), 6),
            change(XFAScript::method<&Self::decryptMethod>("decrypt", since), 3)}};
    return encryptionClass;
}
