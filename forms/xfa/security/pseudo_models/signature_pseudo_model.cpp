/*
 * Lets the scripts of a form sign, verify, list and clear its XML signatures, and reads what a
 * form's filter demands of one. The functions at the top turn script arguments into calls of the
 * class's virtual methods, so that a subclass is reached from scripts too. Signing passes through
 * SignBetweenEvents, and the methods then do their work on the XML by way of the one signatures_
 * object. Elements found or made there become form nodes in nodeOf. Clearing works on the node or,
 * for one without a parent, on its XML.
 */
#include "forms/xfa/security/pseudo_models/signature_pseudo_model.h"

#include "forms/engine/xml/child_elements.h"
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/security/base/elements.h"

namespace {

using Signatures = XFASignaturePseudoModelImpl;
using std::optional;

XFANode firstNodeOf(XFAAppModelImpl* appModel, const xqString& expression)
{
    const XFATreeList found
        = appModel && !expression.isEmpty() ? appModel->resolveNodes(expression) : nullptr;
    return found && found->getLength() > 0 ? castObject<XFANodeImpl>(found->getItem(0)) : nullptr;
}

ScriptObject hostDatumOf(const optional<XFAScriptValue>& value)
{
    return value ? static_cast<ScriptObject>(value->getPointer(false)) : nullptr;
}

bool sign(Signatures& signatures, XFAObjectImpl& signedNodes, const xqString& place,
    const xqString& id, optional<xqString>, optional<bool> showsUI, optional<XFAScriptValue> first,
    optional<XFAScriptValue> second)
{
    // The nodes are gathered before "preSign" is fired, so its scripts can change the data in them
    // but not which nodes get signed.
    const std::vector<XFANode> nodes = Signatures::targetsOf<XFANodeImpl>(&signedNodes);
    const XFAAppModel appModel = signatures.getModel();
    if (!appModel)
        return false;
    XFAEventManager& events = *appModel->getEventManager();
    // A script learns just whether there is a signature: false stands for a cancelled signing as
    // well as for one that made nothing.
    return static_cast<bool>(SignBetweenEvents(
        *appModel,
        [&](const xqString& name) { events.dispatchEvent(events.getEventId(name), &signatures); },
        [&] {
            return signatures.sign(nodes, place,
                {id, showsUI.value_or(true), hostDatumOf(first), hostDatumOf(second)});
        }));
}

bool maySign(Signatures& signatures, XFAObjectImpl&, const xqString& place)
{
    return signatures.canSign(place);
}

std::int32_t verify(Signatures& signatures, XFADSigDataImpl& signature, optional<bool> showsUI,
    optional<XFAScriptValue> first, optional<XFAScriptValue> second)
{
    return static_cast<std::int32_t>(
        signatures
            .verify(
                &signature, {{}, showsUI.value_or(true), hostDatumOf(first), hostDatumOf(second)})
            .status);
}

bool clear(Signatures& signatures, XFADSigDataImpl& signature, optional<bool> showsUI)
{
    return signatures.clear(&signature, showsUI.value_or(true));
}

void collectInData(XFANodeImpl& parent, XFATreeListImpl& found)
{
    for (XFANodeImpl* child : parent.children()) {
        // Neither branch goes into a node tagged dSigData, so nothing nested in a signature is
        // listed as another one.
        if (IsXFADSigData(child))
            found.append(child);
        else if (child->getTag() != XFATag::dSigData)
            collectInData(*child, found);
    }
}

}

// "postSign" is fired on each way out once "preSign" has run: after signing, after a cancellation,
// where the result stays null, and before an xqExFull goes on to the caller. An exception from
// "preSign" itself lies outside the try and brings no "postSign".
XFADSigData SignBetweenEvents(XFAAppModelImpl& appModel,
    const std::function<void(const xqString&)>& fire, const std::function<XFADSigData()>& sign)
{
    fire("preSign"_xq);
    XFADSigData signature;
    try {
        if (!appModel.getEventManager()->isActionCancelled("sign"_xa))
            signature = sign();
    } catch (const xqExFull&) {
        fire("postSign"_xq);
        throw;
    }
    fire("postSign"_xq);
    return signature;
}

XFASignaturePseudoModelImpl::XFASignaturePseudoModelImpl(XFAAppModelImpl* model, PKI_Base& pki)
    : XFASecurityPseudoModelImpl("signaturePseudoModel"_xa, model)
    , signatures_(pki)
{
    signatures_.setShowsHidden(false);
}

// The node attached to an element is used again, so listing twice gives the same object for the
// same signature. A new one gets its child nodes loaded at once if there is a model.
XFADSigData XFASignaturePseudoModelImpl::nodeOf(
    xqNodeImpl& element, XFAModelImpl* model, XFANodeImpl* parent) const
{
    XFADSigData node = castObject<XFADSigDataImpl>(element.getAttachedObject());
    if (node)
        return node;
    node = makeRef<XFADSigDataImpl>(XFANodeInit{parent, model, &element});
    if (model)
        model->loadSignatureNodes(*node);
    return node;
}

XFADSigData XFASignaturePseudoModelImpl::sign(
    std::span<const XFANode> nodes, const xqString& place, const DSigOptions& options)
{
    std::vector<xqNode> targets;
    for (const XFANode& node : nodes) {
        // This has to come before the XML is collected, since the digests are taken from the XML
        // as it stands then. Nodes without XML are passed over.
        node->prepareSave(false);
        if (node->getXMLNode())
            targets.emplace_back(node->getXMLNode());
    }
    const XFANode parent = firstNodeOf(getModel(), place);
    // Asked before signing, so that a place that can't hold a signature is refused while nothing
    // has been made yet. A packet is exempt, as its signatures stand in its XML and not among its
    // child nodes.
    if (parent && parent->getTag() != XFATag::packet)
        parent->checkChildAllowed(XFATag::dSigData, XFAError::cannotContain);
    const xqElement element
        = signatures_.sign(targets, parent ? parent->getXMLNode() : nullptr, options);
    if (!element)
        return nullptr;
    // Without a place, the model comes from the first signed node and the new node gets no parent.
    return nodeOf(*element, (parent ? parent : nodes.front())->getModel(), parent.get());
}

// The callback compares the signed nodes with the form while the signature is being verified, and
// leaves its findings in data for the verdict. If it isn't called, data keeps its default extent,
// all.
XFASignatureVerdict XFASignaturePseudoModelImpl::verify(
    XFADSigDataImpl* signature, const DSigOptions& options)
{
    if (!signature)
        return {SignatureStatus::blank};
    XFASignedData data;
    const SignatureStatus status = signatures_.verify(
        signature->getXMLNode(), options, nullptr, [&](const SignedNodes& nodes) {
            data = compareWithForm(*signature, nodes);
            // This relies on the order of the enumerators: all and some pass, others and unclear
            // don't.
            return data.extent <= XFASignedData::some;
        });
    // An unclear extent overrides whatever status came back, since nobody could tell the person
    // what was signed.
    return {data.extent == XFASignedData::unclear ? SignatureStatus::unknown : status, data};
}

// Hands over SignedInfo, whose references hold the digests, and doesn't ask for a certificate. A
// signature without that element counts as changed.
bool XFASignaturePseudoModelImpl::isDataUnchanged(XFADSigDataImpl& signature)
{
    const xqElementImpl* const signedInfo
        = FirstChildElementNamed(signature.getXMLElement(), "SignedInfo"_xa, GetDSigNamespace());
    return signedInfo && signatures_.verifyReferences(*signedInfo);
}

bool XFASignaturePseudoModelImpl::clear(XFADSigDataImpl* signature, bool, XFATreeListImpl* made)
{
    if (!signature)
        return false;
    // One inside a packet has no parent node, and is saved all the same.
    if (signature->getParent())
        signature->remove();
    else if (xqNodeImpl* xml = signature->getXMLNode(); xml && xml->getParentNode())
        xml->getParentNode()->removeChild(xml);
    // The list is pruned after the signature has gone, because a parent made for it may have
    // become empty just by that.
    if (made)
        pruneEmptyNodes(*made);
    return true;
}

void XFASignaturePseudoModelImpl::pruneEmptyNodes(XFATreeListImpl& nodes)
{
    // Going backwards lets a parent listed before its child go too: with [p, c] and c the sole
    // child of p, c is removed, p is then empty and follows. With [a, b, c] where b has children,
    // c goes and the loop stops at b, so a stays even if it is empty. The snapshot holds
    // references, which keep each node alive while it leaves the list and its parent.
    for (std::vector<XFATree> all = nodes.snapshot(); !all.empty() && !all.back()->hasChildren();
         all.pop_back()) {
        nodes.remove(all.back().get());
        if (all.back()->getParent())
            all.back()->remove();
    }
}

// The nearest existing node decides. For "$data.not.there" the whole is tried, then "$data.not",
// then "$data". Searching from end - 1 makes each try shorter than the last, and the loop ends
// when no dot is left. If nothing is found, signing is allowed, as the signature will then stand
// nowhere.
bool XFASignaturePseudoModelImpl::canSign(const xqString& place)
{
    for (std::size_t end = place.length(); end > 0 && end != std::string_view::npos;
         end = place.view().rfind('.', end - 1)) {
        try {
            if (const XFANode node = firstNodeOf(getModel(), place.substring(0, end)))
                return node->checkAncestorPerms();
        } catch (const xqExFull& error) {
            // "x.a[b.c].d" is cut to "x.a[b.c]", then to "x.a[b", which is malformed and skipped,
            // then to "x". An error in the full expression is the caller's own and goes on, as
            // does an error of another kind.
            if (end == place.length() || !error.hasMessageId(XFAError::malformedExpression))
                throw; // else it was cut at a dot inside a step
        }
    }
    return true;
}

// Null is allowed, since clear does nothing with it and returns false.
bool XFASignaturePseudoModelImpl::canClear(XFANodeImpl* signature)
{
    return !signature || (signature->checkAncestorPerms() && signature->isSubtreeAccessible());
}

// Looks in three places: the XML of packets, signature nodes directly in the app model, and the
// data model at any depth. The result is an empty list, not null, when there is no model, so
// callers may use it unchecked.
XFATreeList XFASignaturePseudoModelImpl::enumerateSignatures() const
{
    const auto found = makeRef<XFATreeListImpl>();
    if (!getModel())
        return found;
    for (XFANodeImpl* child : getModel()->children()) {
        if (child->getTag() == XFATag::packet && child->getXMLNode()) {
            std::vector<xqNode> elements;
            FindDSigSignatureElements(elements, *child->getXMLNode());
            // These nodes get no parent, which is why clear has a way of its own to remove them.
            for (const xqNode& element : elements)
                found->append(nodeOf(*element, getModel(), nullptr).get());
        } else if (IsXFADSigData(child))
            found->append(child);
        else if (child->getTag() == XFATag::dataModel)
            collectInData(*child, *found);
    }
    return found;
}

XFADSigData XFASignaturePseudoModelImpl::findSignatureById(const xqString& id) const
{
    for (const XFATree& found : enumerateSignatures()->snapshot())
        if (auto& signature = static_cast<XFADSigDataImpl&>(*found);
            !id.isEmpty() && signature.getXMLElement()->getAttribute("Id"_xa).view() == id.view())
            return &signature;
    return nullptr;
}

// Fills in what the filter states. A missing child element mostly leaves its settings as the
// caller had them, while addRevocationInfo is set in any case, to -1 for text other than the three
// known words.
void XFASignaturePseudoModelImpl::readSignatureFilter(
    XFANodeImpl* given, XFASignatureFilter& settings)
{
    using enum XFATag;
    if (!given || given->getTag() != XFATag::filter)
        return;
    readCertificateFilter(*given, settings);
    const xqString revocation = given->getText(addRevocationInfo);
    settings.addRevocationInfo = revocation == "required" ? 1
        : revocation == "optional"                        ? 2
        : revocation == "none"                            ? 0
                                                          : -1;
    if (const xqString number = given->getText(version); !number.isEmpty())
        settings.version = XFAScriptValue(number).toNumber().value_or(0);

    // getTexts appends the texts to the list given last and returns whether the filter makes them
    // a requirement.
    settings.encodingsRequired
        = getTexts(given->peekElement(encodings), encoding, settings.encodings);
    settings.digestMethodsRequired
        = getTexts(given->peekElement(digestMethods), digestMethod, settings.digestMethods);
    if (XFANodeImpl* list = given->peekElement(reasons)) {
        settings.reasonsRequired = getTexts(list, reason, settings.reasons);
        // A single empty reason says that none may be given.
        if (list->getChildCount() == 1 && settings.reasons.empty())
            settings.reasons.push_back(xqString::getEmpty());
    }
    if (XFANodeImpl* list = given->peekElement(certificates)) {
        settings.certificateURL = list->getText(url);
        settings.urlType = list->getText(urlPolicy);
        settings.urlRequired
            = list->getEnum<XFASeedValueType>(credentialServerPolicy) == XFASeedValueType::required;
        settings.subjectsRequired
            = getTexts(list->peekElement(signing), certificate, settings.subjects);
    }
    if (XFANodeImpl* element = given->peekElement(mdp))
        settings.mdpPermissions
            = element->getEnum<XFAMDPSignatureType>(signatureType) == XFAMDPSignatureType::author
            ? element->getEnumValue(permissions) - valueOf(XFAMDPPermissions::noChanges) + 1
            : 0;
    if (XFANodeImpl* element = given->peekElement(timeStamp)) {
        settings.timeStampURL = element->getText(server);
        settings.timeStampRequired = isRequired(element);
    }
    if (XFANodeImpl* element = given->peekElement(lockDocument)) {
        settings.lockDocument = GetXFANodeText(*element);
        settings.lockDocumentRequired = isRequired(element);
    }
    if (XFANodeImpl* element = given->peekElement(appearanceFilter)) {
        settings.appearanceFilter = GetXFANodeText(*element);
        settings.appearanceFilterRequired = isRequired(element);
    }
}

const XFAScriptClass& XFASignaturePseudoModelImpl::scriptClass()
{
    using namespace XFAScript;
    constexpr XFASince since{21, 9};
    static const XFAScriptClass signatureClass{"signaturePseudoModel",
        &XFAObjectImpl::scriptClass(), {},
        {
            method<&Signatures::enumerateSignatures>("enumerate", since),
            method<::sign, maySign>("sign", since),
            method<::verify>("verify", since),
            method<::clear, &Signatures::canClear>("clear", since),
        }};
    return signatureClass;
}
