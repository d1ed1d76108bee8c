/*
 * Applies the security steps of a submission to the live document, for as long as it takes to
 * write the data out. applySecurity decrypts, encrypts, clears, verifies and signs in that order,
 * so that signatures cover the data as it will be sent. Changes push their reversal onto
 * undoSteps_, and undoSecurity runs these backwards; a step that fails leaves earlier changes in
 * place until then. The plain originals of encrypted nodes stay in the document meanwhile but are
 * marked, which keeps them out of what is sent.
 */
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/xdp/data_files.h"
#include "forms/document/xfa_services/submit/submit_service.h"
#include "forms/engine/base/at_end.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_group.h"
#include "forms/xfa/dom/events/event_pseudo_model.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/events/security_dispatchers.h"
#include "forms/xfa/form/model/form_model.h"

namespace {

// For the dispatchers of that operation, until one fails.
template <class Dispatcher, class Operation, class Work>
bool runSecurityOperation(const XFASubmitRequest& request, Operation operation, Work work)
{
    // Dispatchers of another kind or operation count as done, so a request without one for this
    // operation succeeds. After the first failure the later ones don't run.
    return std::ranges::all_of(request.securityDispatchers, [&](const auto& any) {
        auto* dispatcher = dynamic_cast<Dispatcher*>(any.get());
        return !dispatcher || dispatcher->getOperation() != operation || work(*dispatcher);
    });
}

void takeOut(const XFAEncryptionPseudoModelImpl::Replacement::Piece& piece)
{
    // Either half may be out already or never have got in, as the undo step is recorded before the
    // insertion. Removing the node may take its XML along, so the XML's parent is looked up
    // afterwards.
    if (piece.node && piece.node->getParent())
        piece.node->remove();
    if (xqNodeImpl* parent = piece.xml->getParentNode())
        parent->removeChild(piece.xml.get());
}

bool isWrittenWith(const std::vector<XFANode>& sent, const xqNodeImpl* xml)
{
    // Climbs towards the root. A marked node on the way gives false, even if a node above it is
    // sent. For a signature in a group inside datasets, with datasets in sent, the third step
    // finds it, unless the group or the signature is marked.
    for (; xml && !xml->isMarked(); xml = xml->getParentNode())
        if (std::ranges::any_of(
                sent, [&](const XFANode& node) { return node->getXMLNode() == xml; }))
            return true;
    return false;
}

void replaceChildren(xqNodeImpl& element, xqNodeImpl& source)
{
    while (element.hasChildNodes())
        element.removeChild(element.getLastChild());
    // Appending moves the child out of source, which is what ends this loop. source is empty
    // afterwards and can't serve twice.
    while (source.hasChildNodes())
        element.appendChild(source.getFirstChild());
}

}

void piSubmit::applySecurity(
    const XFASubmitRequest& request, std::vector<XFANode>* packets, bool isPDFListed)
{
    const SecurityPass pass{request, packets, isPDFListed};
    const auto cipher = [&](EncryptDispatcher& each) { return encryptOrDecrypt(each, pass); };
    if (!runSecurityOperation<EncryptDispatcher>(request, XFAEncryptOperation::decrypt, cipher))
        ThrowEngineError(IDS_ERROR_SUBMIT_DECRYPT);
    if (!runSecurityOperation<EncryptDispatcher>(request, XFAEncryptOperation::encrypt, cipher))
        ThrowEngineError(IDS_ERROR_SUBMIT_ENCRYPT);
    if (!runSecurityOperation<SignDispatcher>(
            request, XFASignOperation::clear, [&](SignDispatcher& each) { return clear(each); }))
        ThrowEngineError(IDS_ERROR_SUBMIT_CLEAR);
    if (!runSecurityOperation<SignDispatcher>(
            request, XFASignOperation::verify, [](SignDispatcher& each) {
                return each.verifySignature(false) == SignDispatcher::Status::done;
            }))
        ThrowEngineError(IDS_ERROR_SUBMIT_VERIFY);
    // The scripts of the signing events may have closed the document.
    if (runSecurityOperation<SignDispatcher>(request, XFASignOperation::sign,
            [&](SignDispatcher& each) { return sign(each, pass) && context_.getDocument(); }))
        return;
    // If a script has suppressed the signing, the user gets a note as well; the submission fails
    // all the same.
    const auto* event = dynamic_cast<XFAEventPseudoModelImpl*>(
        context_.getAppModel()->getPseudoModel("$event"_xa));
    if (event && event->getSuppressedAction() == "sign"_xa)
        ShowEngineAlert(xqString::fromResource(XFAError::notSubmitted), EngineAlert::note);
    ThrowEngineError(IDS_ERROR_SUBMIT_SIGN);
}

std::vector<XFANode> piSubmit::getDefaultSecurityTargets(const SecurityPass& pass, bool signs) const
{
    // Stands in for the nodes that a dispatcher doesn't name itself. Formats not handled here, and
    // xdp without packets, give an empty list, on which encryptOrDecrypt fails.
    const XFASubmitFormat format = pass.request.format;
    if (format == XFASubmitFormat::xfd || format == XFASubmitFormat::xml) {
        const XFANode data = GetExportedDataNode(context_);
        return data ? std::vector{data} : std::vector<XFANode>();
    }
    std::vector<XFANode> targets;
    if (format == XFASubmitFormat::pdf)
        targets = context_.getAppModel()->children().snapshot();
    else if (format == XFASubmitFormat::xdp && pass.packets)
        targets = *pass.packets;
    // Nodes are dropped for signing only: the form, the formState packet, and the pdf packet
    // unless it is listed. Names count just for packets, so another node that happens to be named
    // pdf stays.
    std::erase_if(targets, [&](const XFANode& packet) {
        const xqAtom name = packet->getTag() == XFATag::packet ? packet->getName() : ""_xa;
        return signs
            && (packet->getTag() == XFATag::form || name == "formState"_xa
                || (name == "pdf"_xa && !pass.isPDFListed));
    });
    return targets;
}

bool piSubmit::sign(SignDispatcher& dispatcher, const SecurityPass& pass)
{
    const xqRef signatures(dispatcher.getSignaturePseudoModel());
    if (!signatures)
        return false;
    const auto named = dispatcher.collectManifestNodes();
    const std::vector<XFANode> targets = named ? *named : getDefaultSecurityTargets(pass, true);
    // One of the same identifier is signed anew, in its place.
    const XFADSigData former = signatures->findSignatureById(dispatcher.getTargetText());
    // A deep copy taken now, because signing under the same identifier may write into the very
    // element that former has.
    const xqNode formerXML = former ? former->getXMLNode()->cloneNode(true) : nullptr;

    XFADSigData signature;
    {
        // It must hold for what is sent, which lacks the plain text of what was encrypted.
        const AtEnd end([&] { context_.isSigning = false; });
        context_.isSigning = true;
        signature = dispatcher.signNodes(targets, true);
    }
    if (!signature)
        return false;
    // Runs when pass no longer exists, so result is copied out of it here. It is recorded before
    // the checks below, so a signature that they reject is undone too. If former's element was
    // used again, its old children go back in; else the new signature is cleared.
    undoSteps_.push_back([=, this, made = pass.request.result] {
        const AtEnd end([this] { context_.isUnsigning = false; });
        context_.isUnsigning = true;
        if (former && former->getXMLNode() == signature->getXMLNode())
            replaceChildren(*signature->getXMLNode(), *formerXML);
        else
            signatures->clear(signature.get(), false, made.get());
    });
    signature->setMarked(false); // the former one may just have been cleared

    // The data must not leave without it. One that stands in no packet is a packet itself, where
    // the format has room for that.
    const xqNodeImpl* place = signature->getXMLNode()->getParentNode();
    // Inside a packet, the signature must be reached from what is sent, with nothing marked on the
    // way. At the top it joins the packets unless it is there already. Without packets just pdf
    // has room for it; with xfd or xml the result is false.
    if (place && place != context_.getAppModel()->getXMLNode())
        return isWrittenWith(getDefaultSecurityTargets(pass, false), signature->getXMLNode());
    if (pass.packets && std::ranges::count(*pass.packets, XFANode(signature)) == 0)
        pass.packets->push_back(signature);
    return pass.packets || (place && pass.request.format == XFASubmitFormat::pdf);
}

bool piSubmit::clear(SignDispatcher& dispatcher)
{
    // Done is recorded for undoing, failed stops the submission, and any other status passes with
    // nothing to undo.
    const SignDispatcher::Status status = dispatcher.markSignatureNode(true);
    if (status == SignDispatcher::Status::done)
        undoSteps_.push_back([held = xqRef(&dispatcher)] { held->markSignatureNode(false); });
    return status != SignDispatcher::Status::failed;
}

bool piSubmit::encryptOrDecrypt(EncryptDispatcher& dispatcher, const SecurityPass& pass)
{
    const bool encrypts = dispatcher.getOperation() == XFAEncryptOperation::encrypt;
    const auto named
        = encrypts ? dispatcher.collectManifestNodes() : dispatcher.collectEncryptedNodes();
    const std::vector<XFANode> targets = named ? *named : getDefaultSecurityTargets(pass, false);
    // Finding nothing to work on is a failure, or data that was to be encrypted would go out as it
    // is.
    if (targets.empty())
        return false;
    const EncryptDispatcher::Replacements replacements
        = encrypts ? dispatcher.encryptNodes(targets) : dispatcher.decryptNodes(targets);
    if (replacements.size() != targets.size())
        return false;

    // A script of the signing events may merge anew, and so bind fields to what will be taken out.
    if (const XFAFormModel form = GetXFAFormModel(context_.getAppModel()))
        undoSteps_.push_back([this, form, root = XFANode(form->getFormRoot())] {
            // As steps run backwards, this comes after the pieces below are out again. It merges
            // just when the form root is no longer the one of before, that is, after a merge in
            // between.
            if (context_.getDocument() && XFANode(form->getFormRoot()) != root)
                form->remerge();
        });
    for (const auto& replacement : replacements) {
        const XFANode& original = replacement.original;
        if (!original->getParent())
            return false;
        // Recorded before insertPieces, so a half-finished insertion is undone as well. wasMarked
        // keeps an original that was marked before from being let back in.
        undoSteps_.push_back([replacement, wasMarked = original->isMarked()] {
            std::ranges::for_each(replacement.pieces, takeOut);
            replacement.original->setMarked(wasMarked);
        });
        XFAEncryptionPseudoModelImpl::insertPieces(replacement);
        original->setMarked(true);
        hasEncryptedData_ |= encrypts;
        if (!pass.packets)
            continue;
        auto place = std::ranges::find(*pass.packets, original);
        if (place == pass.packets->end())
            continue;
        // The pieces take the original's place in their own order. With packets template,
        // datasets, form and pieces A and B for datasets, erase leaves place at form, and the list
        // becomes template, A, B, form.
        place = pass.packets->erase(place);
        for (const auto& piece : replacement.pieces)
            if (piece.node)
                place = pass.packets->insert(place, piece.node) + 1;
    }
    return true;
}

void piSubmit::undoSecurity() noexcept
{
    // Later steps build on earlier ones: packets that writeXDP put in, for instance, must stay
    // until the encrypted pieces are out. Each step has its own tryHost, so one failure doesn't
    // keep the rest from running.
    for (; !undoSteps_.empty(); undoSteps_.pop_back())
        tryHost([this] { ReportingEngineErrors(undoSteps_.back()); });
    hasEncryptedData_ = false;
}
