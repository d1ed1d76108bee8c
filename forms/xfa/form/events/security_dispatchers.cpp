/*
 * Carries out the signData and encryptData elements of a form. Each dispatcher reads its
 * operation, target and filter from its element when it is used, collects the nodes to work on,
 * and leaves the cryptography to a pseudo-model that it looks up in the application model. Signing
 * runs between two events sent to the owner and puts the signature where the element's "ref" says.
 * Encrypting and decrypting first compute replacements, which run() then puts into the document
 * before it merges the form again. What is refused or cannot be found is mostly raised as an
 * error, while a missing form makes run() do nothing.
 */
#include "forms/xfa/form/events/security_dispatchers.h"

#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_manifest.h"

namespace {

// Null when the element is no longer in a document, when nothing is registered under the shortcut,
// or when that is of another type. The lookup is repeated at each call, so callers that go on to
// run scripts hold a reference of their own.
template <class Object> Object* findPseudoModel(const XFANodeImpl& element, xqAtom shortcut)
{
    XFAAppModelImpl* appModel = element.getAppModel();
    return appModel ? dynamic_cast<Object*>(appModel->getPseudoModel(shortcut)) : nullptr;
}

std::vector<XFANode> nodesOf(const EncryptDispatcher::Replacements& replacements)
{
    std::vector<XFANode> nodes;
    // A replacement may consist of several pieces, and those without a node are left out.
    for (const auto& replacement : replacements)
        for (const auto& piece : replacement.pieces)
            if (piece.node)
                nodes.push_back(piece.node);
    return nodes;
}

}

// Null for any other element, so the caller has to check the result.
xqRef<SecurityDispatcher> CreateSecurityDispatcher(
    XFANodeImpl& owner, const xqString& reference, XFAEventId event, XFANodeImpl& element)
{
    if (element.getTag() == XFATag::signData)
        return makeRef<SignDispatcher>(owner, reference, event, element);
    if (element.getTag() == XFATag::encryptData)
        return makeRef<EncryptDispatcher>(owner, reference, event, element);
    return nullptr;
}

// No manifest gives nullopt, while a manifest without references gives an empty list; callers
// treat the two differently. One reference that finds nothing, or finds something unsuitable,
// raises an error for the whole manifest. A node that is referred to twice is listed twice.
std::optional<std::vector<XFANode>> SecurityDispatcher::collectManifestNodes() const
{
    if (!element_->getModel() || !element_->peekElement(XFATag::manifest))
        return std::nullopt;
    const XFANode manifest = element_->getElement(XFATag::manifest);
    RequireIncludingManifest(*manifest);
    std::vector<XFANode> nodes;
    for (const XFANode& reference : manifest->children().snapshot()) {
        if (reference->getTag() != XFATag::ref)
            continue;
        const xqString text = PeekXFAText(reference);
        // An empty reference is not resolved at all, and then counts as one that finds nothing.
        const std::vector<XFATree> found
            = text.isEmpty() ? std::vector<XFATree>() : reference->resolveNodes(text)->snapshot();
        if (found.empty())
            ThrowXFAError(XFAError::refersToNothing, {text});
        for (const XFATree& tree : found) {
            auto* node = castObject<XFANodeImpl>(tree.get());
            const xqNodeImpl* xml = node ? node->getXMLNode() : nullptr;
            // Only nodes with XML of their own qualify, and none that are marked, excluded or part
            // of a form. So "$record" can be signed, but the name of a field, which resolves to
            // the form's node, cannot.
            if (!xml || xml->isMarked() || xml->isKeepMark() || xml->isExcluded()
                || XFAFormModelImpl::of(node))
                ThrowXFAError(XFAError::cannotBeSecured, {"signField", text});
            nodes.emplace_back(node);
        }
    }
    return nodes;
}

XFASignOperation SignDispatcher::getOperation() const
{
    return element_->getEnum<XFASignOperation>(XFATag::operation);
}

XFASignaturePseudoModelImpl* SignDispatcher::getSignaturePseudoModel() const
{
    return findPseudoModel<XFASignaturePseudoModelImpl>(*element_, "$signature"_xa);
}

// The options point to the caller's settings, which therefore have to live until the options have
// been used.
DSigOptions SignDispatcher::buildParameters(XFASignatureFilter& settings, bool isInteractive) const
{
    XFASignaturePseudoModelImpl::readSignatureFilter(
        element_->peekElement(XFATag::filter), settings);
    return {.signatureId = getTargetText(), .flags = isInteractive, .seedValue = &settings};
}

// Null when there is no manifest, without any event having run.
XFADSigData SignDispatcher::signManifest(bool isInteractive)
{
    const auto nodes = collectManifestNodes();
    return nodes ? signNodes(*nodes, isInteractive) : nullptr;
}

XFADSigData SignDispatcher::signNodes(std::span<const XFANode> nodes, bool isInteractive)
{
    // These references keep the pseudo-model, the owner and the form alive while the scripts of
    // the signing events run, since those may change the document.
    const xqRef signatures(getSignaturePseudoModel());
    const XFANode owner = getOwnerNode();
    const XFAFormModel form = getForm();
    if (!signatures || !form)
        return nullptr;
    const xqString place = element_->getText(XFATag::ref);
    // Asked before the events, so that a refused signature does not announce itself.
    if (!signatures->canSign(place))
        ThrowXFAError(XFAError::notAllowed, {"sign"});
    XFASignatureFilter settings;
    const DSigOptions options = buildParameters(settings, isInteractive);
    // The callbacks capture local variables by reference, which works because they are called
    // before this method returns.
    return SignBetweenEvents(
        *form->getAppModel(),
        [&](const xqString& activity) { form->executeEvent(activity, owner.get()); },
        [&] { return signatures->sign(nodes, place, options); });
}

// Finds the signature by the element's target and turns the outcome into a status: failed without
// a pseudo-model, notFound without a signature, and otherwise what the work returns. Errors raised
// by the work pass through.
SignDispatcher::Status SignDispatcher::withSignature(
    const std::function<bool(XFASignaturePseudoModelImpl&, XFADSigDataImpl&)>& work) const
{
    const xqRef signatures(getSignaturePseudoModel());
    if (!signatures)
        return Status::failed;
    const XFADSigData signature = signatures->findSignatureById(getTargetText());
    if (!signature)
        return Status::notFound;
    return work(*signatures, *signature) ? Status::done : Status::failed;
}

XFASignatureVerdict SignDispatcher::checkSignature(bool isInteractive) const
{
    XFASignatureVerdict verdict;
    withSignature([&](XFASignaturePseudoModelImpl& signatures, XFADSigDataImpl& signature) {
        XFASignatureFilter settings;
        verdict = signatures.verify(&signature, buildParameters(settings, isInteractive));
        // The outcome of the check is in the verdict, not in the status, which is dropped here.
        // Without a signature the verdict stays as it was constructed.
        return true;
    });
    return verdict;
}

SignDispatcher::Status SignDispatcher::verifySignature(bool isInteractive)
{
    const SignatureStatus status = checkSignature(isInteractive).status;
    // Relies on the order of the enumerators: valid and whatever comes after it count as done. A
    // new status has to be placed accordingly.
    return status == SignatureStatus::noSignature ? Status::notFound
        : status >= SignatureStatus::valid        ? Status::done
                                                  : Status::failed;
}

// One of the same identifier is signed anew where it stands.
void SignDispatcher::requirePlace() const
{
    const xqString place = element_->getText(XFATag::ref);
    // Needs a pseudo-model, which run() has checked for before calling this.
    if (getSignaturePseudoModel()->findSignatureById(getTargetText()))
        return;
    if (place.isEmpty() || element_->getAppModel()->resolveNodes(place)->getLength() == 0)
        ThrowXFAError(XFAError::refersToNothing, {place.isEmpty() ? "ref" : place.view()});
}

SignDispatcher::Status SignDispatcher::clearSignature(bool isInteractive, XFATreeListImpl* made)
{
    return withSignature([&](XFASignaturePseudoModelImpl& signatures, XFADSigDataImpl& signature) {
        // A refusal is raised as an error, unlike a failure to clear, which comes back as a
        // status.
        if (!signatures.canClear(&signature))
            ThrowXFAError(XFAError::notAllowed, {"clear"});
        return signatures.clear(&signature, isInteractive, made);
    });
}

SignDispatcher::Status SignDispatcher::markSignatureNode(bool isLeftOut)
{
    return withSignature([&](XFASignaturePseudoModelImpl&, XFADSigDataImpl& signature) {
        signature.setMarked(isLeftOut);
        return true;
    });
}

void SignDispatcher::run()
{
    if (!getForm() || !getSignaturePseudoModel())
        return;
    if (getOperation() == XFASignOperation::sign) {
        // Checked first, so that a missing place is reported before "preSign" runs.
        requirePlace();
        signManifest(true);
    } else if (getOperation() == XFASignOperation::verify) {
        const xqRef signatures(getSignaturePseudoModel());
        signatures->tellVerdict(checkSignature(true));
    } else {
        // Any operation other than signing and verifying ends up here.
        clearSignature(true);
    }
}

XFAEncryptOperation EncryptDispatcher::getOperation() const
{
    return element_->getEnum<XFAEncryptOperation>(XFATag::operation);
}

XFAEncryptionPseudoModelImpl* EncryptDispatcher::getEncryptionPseudoModel() const
{
    return findPseudoModel<XFAEncryptionPseudoModelImpl>(*element_, "$encryption"_xa);
}

// The caller chooses the error, so that a missing pseudo-model is reported as a failure of the
// operation that needed it.
XFAEncryptionPseudoModelImpl& EncryptDispatcher::requirePseudoModel(std::uint16_t messageId) const
{
    XFAEncryptionPseudoModelImpl* encryption = getEncryptionPseudoModel();
    if (!encryption)
        ThrowEngineError(messageId);
    return *encryption;
}

// Yields exactly one node, the encrypted data named by the target. A missing pseudo-model, an
// empty target and an unknown identifier all raise the same error.
std::vector<XFANode> EncryptDispatcher::collectEncryptedNodes() const
{
    const XFAEncryptionPseudoModelImpl& encryption
        = requirePseudoModel(XFAError::cannotPlaceDecrypted);
    const XFANode node
        = getTargetText().isEmpty() ? nullptr : encryption.findEncryptedDataById(getTargetText());
    if (!node)
        ThrowEngineError(XFAError::cannotPlaceDecrypted);
    return {node};
}

// Computes the replacements and leaves it to the caller to put them in place. Both sides are
// remembered only once the encryption has succeeded, so an error leaves the former lists as they
// were.
EncryptDispatcher::Replacements EncryptDispatcher::encryptNodes(std::span<const XFANode> nodes)
{
    const xqRef encryption(&requirePseudoModel(XFAError::cannotPlaceEncrypted));
    if (nodes.empty())
        ThrowEngineError(XFAError::cannotPlaceEncrypted);
    EncryptionFilterInfo filter;
    XFAEncryptionPseudoModelImpl::readFilter(element_->peekElement(XFATag::filter), filter);
    EncryptionParams params{.id = getTargetText(), .filter = &filter};
    Replacements replacements = encryption->encrypt(nodes, params);
    plain_ = std::vector(nodes.begin(), nodes.end());
    encrypted_ = nodesOf(replacements);
    return replacements;
}

// The reverse of encryptNodes: the given nodes are now the encrypted side and the results the
// plain one. It insists on a target as well, even though the nodes are passed in.
EncryptDispatcher::Replacements EncryptDispatcher::decryptNodes(std::span<const XFANode> nodes)
{
    const xqRef encryption(&requirePseudoModel(XFAError::cannotPlaceDecrypted));
    if (nodes.empty() || getTargetText().isEmpty())
        ThrowEngineError(XFAError::cannotPlaceDecrypted);
    EncryptionParams params{.id = getTargetText()};
    Replacements replacements = encryption->decrypt(nodes, params);
    encrypted_ = std::vector(nodes.begin(), nodes.end());
    plain_ = nodesOf(replacements);
    return replacements;
}

void EncryptDispatcher::run()
{
    const XFAFormModel form = getForm();
    if (!form)
        return;
    const bool encrypts = getOperation() == XFAEncryptOperation::encrypt;
    const std::uint16_t failure
        = encrypts ? XFAError::cannotPlaceEncrypted : XFAError::cannotPlaceDecrypted;
    const auto nodes = encrypts ? collectManifestNodes() : collectEncryptedNodes();
    // A missing manifest is refused like a forbidden node. An empty one passes, as all_of is true
    // for no nodes, and is then stopped by encryptNodes with cannotPlaceEncrypted.
    if (!nodes
        || !std::ranges::all_of(
            *nodes, XFAEncryptionPseudoModelImpl::isEncryptionAllowed, &XFANode::get))
        ThrowXFAError(XFAError::notAllowed, {encrypts ? "encrypt" : "decrypt"});
    const xqRef encryption(&requirePseudoModel(failure));
    // Once nodes of the data have been exchanged, the form has to be merged again to match them:
    // after encrypting, fields bound to the old nodes come out empty. When nothing was replaced,
    // the form is left alone.
    if (encryption->replace(encrypts ? encryptNodes(*nodes) : decryptNodes(*nodes),
            encrypts ? XFANotification::childEncrypted : XFANotification::childDecrypted, false,
            failure))
        form->remerge();
}
