/*
 * Connects the host's callbacks about signing, mail and permissions with the form of the document
 * concerned. ListenToSigningAndMail registers them; each callback first looks up the form and does
 * nothing more where there is none. Signing becomes preSign and postSign events, and a mail passes
 * through the same checks as a submission. Two flags carry state from one callback to the next:
 * isSigning while the host signs, and isRefreshDeferred until didSign.
 */
#include "forms/document/xfa_form/events/signing_and_mail.h"

#include "forms/document/xfa_form/above/cut_texts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/events/host_checks.h"
#include "forms/document/xfa_form/loading/permissions.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_output/pdf/entries/field_entries.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/host/host_pseudo_model.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/send_mail.h"

namespace {

constexpr XFAVersion firstWithSignEvents = 28;

// The field that is signed, or the viewer where the document has none for it.
XFAObject signedObject(piDocumentContext& form, PDAnnot annotation)
{
    if (CPDField* field = annotation ? GetFieldFromAnnot(annotation) : nullptr)
        if (const XFANode node = FindXFANodeForField(&form, field))
            return node;
    // Without a form model the target is an empty object.
    const XFAFormModel model = GetXFAFormModel(form.getAppModel());
    return model ? XFAObject(model->getHost()) : XFAObject{};
}

void fireSignEvent(piDocumentContext& form, const SignatureEvent& event)
{
    if (form.getTemplateVersion() < firstWithSignEvents)
        return;
    const XFAObject target = signedObject(form, event.annotation);
    // Bits that can be set together: 3 means that both keys are held.
    constexpr std::int32_t shiftKey = 1, controlKey = 2;
    const std::int32_t keys = PeluView.getModifierKeys();
    XFAEventInfo info;
    info.modifier = keys & controlKey;
    info.shift = keys & shiftKey;
    // didSign and failedToSign both end here, so postSign doesn't mean that the signing succeeded.
    if (event.number != SignatureEvent::willSign) {
        form.events().fireEvent(XFAActivity::postSign, target, info);
        return;
    }
    form.events().fireEvent(XFAActivity::preSign, target, info);
    // A script may have closed the document, so it is asked for again before the host is told to
    // cancel.
    if (form.getDocument() && form.events().isActionCancelled("sign"_xa) && DigSigPrivHFT)
        DigSigPrivHFT.cancelSigning(form.getDocument());
}

// Where others have made the pages, and left out how the form wants the field to be signed.
void addSeedValue(piDocumentContext& form, PDAnnot annotation)
{
    CPDField* const field = annotation ? GetFieldFromAnnot(annotation) : nullptr;
    const XFANode node = field ? FindXFANodeForField(&form, field) : nullptr;
    const XFANode widget = node ? PeekXFAChoice(node, XFATag::ui) : nullptr;
    // A widget is only found by way of a field, so `field` isn't null beyond this point. A seed
    // value that is there already is kept.
    if (!widget || !IsNull(field->getEntry("SV"_atom)))
        return;
    const CosObj value = MakeSignatureSeedValue(*widget, {Cos.getObjectDoc(field->getDict())});
    if (!IsNull(value))
        Cos.putDictEntry(field->getDict(), "SV"_atom, value);
}

void OnFormSignatureEvent(const SignatureEvent* event, void*)
{
    const xqRef form{FindDocumentContext(event->document, true)};
    if (!form)
        return;
    switch (event->number) {
    case SignatureEvent::willSign:
        // Before the event below, so that preSign scripts run after the seed value has been dealt
        // with.
        ReportingEngineErrors([&] { addSeedValue(*form, event->annotation); });
        break;
    case SignatureEvent::signingStarted:
    case SignatureEvent::signingEnded:
        form->rendering().isSigning = event->number == SignatureEvent::signingStarted;
        // What scripts have filled in since the pages were signed is in the file already.
        if (!form->rendering().isSigning)
            ReportingEngineErrors([&] { TellOfCutTexts(form->getDocument(), TextsOn::file); });
        return;
    case SignatureEvent::didSign:
        // Takes up the refresh that OnDocumentPermissionsChanged put off, and clears the flag,
        // before scripts hear of postSign.
        if (std::exchange(form->permissions().isRefreshDeferred, false))
            form->permissions().refresh();
        break;
    }
    ReportingEngineErrors([&] { fireSignEvent(*form, *event); });
}

piDocumentContext* mailedForm()
{
    // The mail callbacks don't use anything that names the document, so the one in the active view
    // is taken.
    const ViewDoc view = PeluView.getActiveViewDoc();
    return view ? FindDocumentContext(PeluView.getPDFDocument(view), true) : nullptr;
}

}

void ListenToSigningAndMail()
{
    using enum SignatureEvent::Number;
    if (DigSigHFT)
        for (const std::int32_t event :
            {willSign, didSign, failedToSign, signingStarted, signingEnded})
            DigSigHFT.registerEventCallback(
                event, hostCallback<OnFormSignatureEvent>(), nullptr, 0);
    if (SendMail) {
        SendMail.addWillEmailProc(hostCallback<OnWillEmail>(), nullptr);
        SendMail.addDidEmailProc(hostCallback<OnDidEmail>(), nullptr);
    }
    for (const std::int32_t kind : {0, 1})
        CoreTool.registerDocPermissionProc(
            kind, hostCallback<OnDocumentPermissionsChanged>(), nullptr);
}

std::int32_t OnWillEmail(void*)
{
    const xqRef form{mailedForm()};
    if (!form)
        return true;
    bool isSent = true;
    ReportingEngineErrors([&] {
        // Older forms are only tested.
        if (form->hasTemplateFlag(XFACompatibilityFlag::v27EventModel)) {
            isSent = form->checks().testBeforeSubmit();
            return;
        }
        isSent = form->checks().preSubmit(true);
        // A submission called off is still followed by postSubmit, unless the document is gone by
        // then.
        if (!isSent && form->getDocument())
            form->checks().postSubmit(true);
    });
    return isSent;
}

std::int32_t OnDidEmail(void*)
{
    // Not forced, so that older forms, which OnWillEmail only tests, aren't told of the end
    // either.
    if (const xqRef form{mailedForm()})
        ReportingEngineErrors([&] { form->checks().postSubmit(false); });
    return true;
}

void OnDocumentPermissionsChanged(PDDoc document, void*)
{
    const xqRef form{FindDocumentContext(document, true)};
    if (!form)
        return;
    // A signature state other than 0 leaves the refresh to the next didSign.
    if (DigSigPrivHFT && DigSigPrivHFT.getDocSignatureState(document, nullptr, nullptr) != 0)
        form->permissions().isRefreshDeferred = true;
    else
        form->permissions().refresh();
}

void FireXFASignatureChange(piDocumentContext& context, CPDField& field)
{
    // A field without a node in the form has nothing that could hear of the change.
    const XFANode node = FindXFANodeForField(&context, &field);
    if (!node)
        return;
    XFAEventInfo event;
    event.name = XFAActivityCode::change;
    event.target = node;
    context.events().fireEvent(XFAActivity::change, node, event);
}
