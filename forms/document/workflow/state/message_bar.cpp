/*
 * Works out what the host's bar above a document shows: whether it is there, its icon, text,
 * priority and buttons. The answers rest on the kind of form that refreshState() finds and on what
 * the signature handlers supply. The toolbar is shared, so its button callbacks look up the active
 * document at each call instead of holding one. A press on the submit button ends open edits, then
 * passes through an idle task before the form is sent.
 */
#include "forms/document/workflow/state/message_bar.h"
#include "forms/document/pageview/form_edit_mode.h"
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/state/review_state.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/above/page_view.h"
#include "forms/host/dialogkit/views/notification_panel.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pdfr_priv.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <cstring>

namespace {

constexpr const char* barName = "PeluForm:DMBToolbar";

// What the signatures of a document want in its bar.
class SignaturePart {
public:
    explicit SignaturePart(const DocFormState& state)
    {
        const PDDoc document = state.getPDDoc();
        // The order of the tests matters: the first guards the calls through DigSigPrivHFT, and
        // handlers_ is asked for only when the document is certified, is a signature document or
        // wants a bar. That last call then decides the result.
        isHandled_ = DigSigPrivHFT
            && (CoreTool.isDocCertified(document) || PDFRPriv.isSignatureDocument(document)
                || DigSigPrivHFT.wantsMessageBar(document))
            && DigSigPrivHFT.getMessageBarHandlers(state.getViewDoc(), &handlers_);
        text_ = CAS::Text::own(handlers_.text);
    }
    bool isHandled() const { return isHandled_; }
    const SignatureBarHandlers* operator->() const { return &handlers_; }
    const CAS::Text& text() const { return text_; }

private:
    bool isHandled_ = false;
    SignatureBarHandlers handlers_;
    CAS::Text text_;
};

bool isAboutSignatures(PDDoc document)
{
    return CoreTool.isDocCertified(document)
        || (DigSigPrivHFT && PDFRPriv.isSignatureDocument(document)
            && DigSigPrivHFT.hasPendingSignature(document));
}

// Data sets and what came back are not there to be filled in.
bool isToBeFilledIn(const DocFormState& state)
{
    const std::uint32_t workflow = state.getWorkflowState();
    return workflow != WorkflowState::dataSet && workflow != WorkflowState::returnedForm
        && workflow != WorkflowState::keptResponse && workflow != WorkflowState::archive;
}

// Buttons mean the document that the person works with.

DocFormState* activeState()
{
    return GetOpenDocuments().getDocStateForView(PeluView.getActiveViewDoc());
}

void SignaturePanelExecute(void* clientData)
{
    if (const DocFormState* state = activeState())
        if (const SignaturePart part{*state}; part->execute)
            part->execute(clientData);
}

// Each instance gives the host a plain function for one member of SignatureBarHandlers, such as
// marked or visible. The answer is no while the form is being edited, and also where that member
// is null, which is tested before the call.
template <auto test> bool signaturePanelTest(void* clientData)
{
    const DocFormState* state = activeState();
    if (!state || GetFormEditMode(state->getViewDoc()).active)
        return false;
    const SignaturePart part{*state};
    // The built-in ->* doesn't go through an overloaded operator->, so the pointer is fetched by
    // name first.
    return part.isHandled() && part.operator->()->*test && (part.operator->()->*test)(clientData);
}

bool HighlightFieldsVisible(void*)
{
    DocFormState* state = activeState();
    return state && state->survey.hasFillableFields(false);
}

void SubmitFormExecute(void*)
{
    DocFormState* state = activeState();
    if (!state)
        return;
    if (GetFormEditMode(state->getViewDoc()).active)
        return ShowWarningAlertByCode(state->getViewDoc(), IDS_FWF_FORM_SUBMIT_INACTIVE);
    state->messageBar.submitSoon();
}

// Outside preview the button is there only for a form that can be returned. In preview it also
// shows for one that can't, unless its workflow is an online service.
bool SubmitFormVisible(void*)
{
    const DocFormState* state = activeState();
    return state
        && (state->canBeReturned()
            || (state->getWorkflowType() != WorkflowType::onlineService
                && GetFormEditMode(state->getViewDoc()).preview));
}

struct BarButton {
    const char* name;
    const char* icon;
    UIStringId label;
    HostCallback<void(void*)> execute;
    HostCallback<bool(void*)> enabled;
    HostCallback<bool(void*)> marked;
    HostCallback<bool(void*)> visible;
};

void addButtons(Toolbar toolbar)
{
    const BarButton buttons[] = {
        {"PeluForm:SignaturePanel", "A_NavBarSign_Lg_N.png", IDS_TOOL_SIG_PROPS_LABEL,
            hostCallback<SignaturePanelExecute>(), nullptr,
            hostCallback<signaturePanelTest<&SignatureBarHandlers::marked>>(),
            hostCallback<signaturePanelTest<&SignatureBarHandlers::visible>>()},
        {"PeluForm:HighlightFields", "QV_HighlightFields_Lg_N.png", IDS_TOOL_HIGHLIGHT_FIELDS_LABEL,
            hostCallback<ToggleHighlightFieldsCommand>(), hostCallback<HighlightFieldsEnabled>(),
            hostCallback<HighlightFieldsMarked>(), hostCallback<HighlightFieldsVisible>()},
        {"PeluForm:SubmitForm", "QV_SubmitForm_Lg_N.png", IDS_TOOL_SEND_COMPLETED_FORM_LABEL,
            hostCallback<SubmitFormExecute>(), nullptr, nullptr, hostCallback<SubmitFormVisible>()},
    };
    for (const BarButton& each : buttons) {
        const ToolbarButton button = PeluView.newToolbarButton(
            Core.atomFromString(each.name), GetResourceImage(each.icon));
        const CAS::Text label = MakeUIStringText(each.label);
        PeluView.setButtonExecuteProc(button, each.execute, nullptr);
        if (each.enabled)
            PeluView.setButtonEnabledTest(button, each.enabled, nullptr);
        if (each.marked)
            PeluView.setButtonMarkedTest(button, each.marked, nullptr);
        PeluView.setButtonVisibleTest(button, each.visible, nullptr);
        PeluView.setButtonTooltip(button, label.handle());
        PeluView.setButtonLabel(button, label.handle());
        PeluView.addToolbarButton(toolbar, button);
    }
}

// What a handler is asked about. It may put something in.
CAS::Cab makeRequest(ViewDoc view)
{
    CAS::Cab request = CAS::Cab::create();
    ASExtra.putCabPointer(request.handle(), "doc", "AVDoc", view, nullptr);
    return request;
}

void runToolbarHandlers(ViewDoc view, Toolbar toolbar, bool first)
{
    // The list is a copy, so a handler may register or unregister others while it runs. It is
    // sorted by priority, and each of the two passes keeps that order.
    for (const UIHandler& handler : GetUIHandlerList(barToolbar)) {
        if (handler.comesFirst() != first)
            continue;
        const CAS::Cab request = makeRequest(view);
        ASExtra.putCabPointer(request.handle(), "toolbar", "AVToolBar", toolbar, nullptr);
        handler.routine(barToolbar, request.handle(), handler.clientData);
    }
}

// Made once, for all documents.
void ensureToolbar(ViewDoc view)
{
    // Handlers registered once the toolbar exists add no buttons, as later calls return here.
    // Those that do run are given the view that first needed the bar.
    if (PeluView.getToolbar(barName))
        return;
    if (const Toolbar toolbar = PeluView.createToolbar(barName, CAS::Text{}.handle())) {
        runToolbarHandlers(view, toolbar, true);
        addButtons(toolbar);
        runToolbarHandlers(view, toolbar, false);
    }
}

CAS::Text makeReturnTip()
{
    CAS::Text tip = MakeUIStringText(IDS_FWF_FORM_FILLIN_TIP_HAS_SUBMIT);
    tip.replaceCString("%s", MakeUIStringText(IDS_TOOL_SEND_COMPLETED_FORM_LABEL));
    return tip;
}

// The separator goes only between texts: "A" and "B" with a space give "A B", while an empty text
// becomes just "B".
void appendSentence(CAS::Text& text, const CAS::Text& sentence, char separator)
{
    if (!text.isEmpty())
        text.append(CAS::Text::fromChar(separator));
    text.append(sentence);
}

}

MessageBar::MessageBar(DocFormState& form)
    : form_{form}
{
}

MessageBar::~MessageBar() = default;

// Whether there is anything to say.
bool MessageBar::hasContent()
{
    // The order matters: an unsavable form speaks up whatever else holds, and signature handlers
    // bring content even where there is no form. Only then do the workflow and the fields count,
    // so a returned form with empty fields has something to say only through its signatures.
    const int kind = form_.refreshState();
    if (kind == FormKind::unsavable)
        return true;
    if (kind == FormKind::unknown)
        return false;
    if (SignaturePart{form_}.isHandled())
        return true;
    if (kind == FormKind::noForm || !isToBeFilledIn(form_) || form_.isSecurityEnvelope())
        return false;
    if (kind == FormKind::xfaForm) {
        const piDocumentContext* form = FindDocumentContext(form_.getPDDoc());
        if (!form || !form->isInteractiveForm())
            return false;
    }
    return form_.canBeReturned() || (form_.survey.hasFillableFields(false) && form_.canFillIn());
}

bool MessageBar::isActive()
{
    if (!hasContent())
        return false;
    const FormEditMode mode = GetFormEditMode(form_.getViewDoc());
    if (mode.active && !mode.preview)
        PeluViewUserInterface.setDocMessageBarState(form_.getViewDoc(), false, false);
    // The preference hides the bar of other forms but not that of an unsavable one, whose warning
    // has to stay.
    const int kind = form_.refreshState();
    return kind == FormKind::unsavable
        || (kind != FormKind::noForm
            && !GetFormsBoolPreference(FormsPreference::HideDocumentMessageBar));
}

void MessageBar::update()
{
    const ViewDoc view = form_.getViewDoc();
    if (!view)
        return;
    // For documents about signatures, and those with nothing to fill in or return, the bar's state
    // is left as it was. A certified form with ten empty fields thus gets only the
    // updateDocumentUI call below.
    if ((form_.survey.hasFillableFields(true) || form_.canBeReturned())
        && !(DigSigPrivHFT && isAboutSignatures(form_.getPDDoc()))) {
        const bool isShown = isActive();
        PeluViewUserInterface.setDocMessageBarState(view, isShown, isShown);
    }
    PeluViewUserInterface.updateDocumentUI(view, false);
}

Atom MessageBar::getToolbar()
{
    const int kind = form_.refreshState();
    const bool isForm = kind == FormKind::pdfForm || kind == FormKind::xfaForm;
    // An unsavable or unknown kind gets no buttons, and a document without a form has them only on
    // account of its signatures. The toolbar is built when first asked for.
    if (!isForm && !(kind == FormKind::noForm && isAboutSignatures(form_.getPDDoc())))
        return Atom::none;
    ensureToolbar(form_.getViewDoc());
    return Core.atomFromString(barName);
}

HostImageRecord* MessageBar::getIcon()
{
    const int kind = form_.refreshState();
    if (kind == FormKind::unsavable)
        return GetResourceImage("C_NoSave_Lg_N.png");
    // The signature icon goes before that of a form, but after the warning icon for one that can't
    // be saved.
    if (const SignaturePart part{form_}; part->icon)
        return part->icon;
    return kind == FormKind::pdfForm || kind == FormKind::xfaForm
        ? GetResourceImage("QV_Form_Lg_N.png")
        : nullptr;
}

CAS::Text MessageBar::getInstructions()
{
    return {}; // the description says it all
}

CAS::Text MessageBar::getDescription()
{
    // A handler answers by writing into text through its handle. The first to leave it non-empty
    // ends the search, and its answer replaces all that follows, signature text included.
    const auto askHandlers = [&](bool first) {
        for (const UIHandler& handler : GetUIHandlerList(barDescription)) {
            if (handler.comesFirst() != first)
                continue;
            CAS::Text text;
            const CAS::Cab request = makeRequest(form_.getViewDoc());
            ASExtra.putCabPointer(
                request.handle(), "instructions", "ASText", text.handle(), nullptr);
            handler.routine(barDescription, request.handle(), handler.clientData);
            if (!text.isEmpty())
                return text;
        }
        return CAS::Text{};
    };
    for (const bool first : {true, false})
        if (CAS::Text text = askHandlers(first); !text.isEmpty())
            return text;

    CAS::Text text = SignaturePart{form_}.text();
    const int kind = form_.refreshState();
    if (kind != FormKind::pdfForm && kind != FormKind::xfaForm)
        return text;
    const bool isOffered
        = isToBeFilledIn(form_) && form_.survey.hasFillableFields(false) && form_.canFillIn();
    // An English PDF form gets one sentence at most, on a new line: how to fill in, or else how to
    // return. The path below may add both, so a distributed form with open fields and an e-mail
    // submit reads as fill-in tip, space, return tip.
    if (kind == FormKind::pdfForm && std::strcmp(PeluView.getAppLanguage(), "ENU") == 0) {
        if (isOffered)
            appendSentence(text, MakeUIStringText(IDS_FWF_FORM_NEW_ZERERIDU_DMB_TEXT), '\n');
        else if (form_.canBeReturned())
            appendSentence(text, makeReturnTip(), '\n');
        return text;
    }
    if (isOffered)
        appendSentence(text, MakeUIStringText(IDS_FWF_FORM_FILLIN_TIP), ' ');
    if (form_.getWorkflowState() == WorkflowState::distributedForm
        && form_.survey.hasEmailSubmit(false))
        appendSentence(text, makeReturnTip(), ' ');
    return text;
}

std::int32_t MessageBar::getPriority()
{
    enum Priority : std::int32_t {
        others = 0x10000,
        unsavable = 0x30000,
        savedWithData = 0x30000,
        inWorkflow = 0x30028,
        form = 0x35000,
    };
    // Signatures are looked at first, so a certified form that can't be saved gets 0x10000 and not
    // 0x30000.
    if (isAboutSignatures(form_.getPDDoc())
        || (DigSigPrivHFT && DigSigPrivHFT.wantsMessageBar(form_.getPDDoc())))
        return others;
    const int kind = form_.refreshState();
    if (kind == FormKind::unsavable)
        return unsavable;
    if (kind == FormKind::pdfForm)
        return form;
    if (kind != FormKind::xfaForm || !form_.survey.hasFillableFields(false))
        return others;
    constexpr std::int32_t saveFilledForm = 19;
    if (PDModel.checkDocPermission(form_.getPDDoc(), permissionDocument, saveFilledForm, nullptr)
        == 0)
        return form;
    // This relies on the numeric order of the states: those up to and including finished give
    // 0x30000, higher ones 0x30028.
    return form_.getWorkflowState() <= WorkflowState::finished ? savedWithData : inWorkflow;
}

void MessageBar::scheduleRefresh()
{
    // 10 ticks are a sixth of a second. Calls made while one is waiting are dropped, so a burst of
    // changes ends in one update.
    constexpr std::int32_t delay = 10;
    refreshTask_.schedule(delay, [this] {
        if (const ViewDoc view = form_.getViewDoc())
            PeluViewUserInterface.updateDocumentUI(view, false);
    });
}

void MessageBar::submitSoon()
{
    // Edits are committed before the wait, so that what was just typed is part of what is sent. 50
    // ticks are about 0.83 seconds, and a second press within them adds no second submit.
    constexpr std::int32_t delay = 50;
    CommitPendingEdits(form_.getViewDoc());
    submitTask_.schedule(delay, [this] { SubmitFromMessageBar(form_); });
}

// A null iconName stands for the submit icon. The panel is made at the first notice and used again
// for later ones; without a view nothing happens.
void MessageBar::showNotice(const CAS::Text& text, const char* iconName)
{
    if (const ViewDoc view = form_.getViewDoc()) {
        if (!notice_)
            notice_ = std::make_unique<CNotificationPanel>();
        notice_->ShowInDocument(
            view, text.handle(), GetResourceImage(iconName ? iconName : "QV_SubmitForm_Lg_N.png"));
    }
}

// Both tasks work on the view and must not run once it is gone. A submit that is still waiting is
// dropped.
void MessageBar::onViewClosing()
{
    refreshTask_.cancel();
    submitTask_.cancel();
}

// Menu items

void ToggleHighlightFieldsCommand(void*)
{
    if (activeState())
        ToggleHighlightFields();
}

bool HighlightFieldsEnabled(void*)
{
    return PeluView.getActiveViewDoc() != nullptr;
}

bool HighlightFieldsMarked(void*)
{
    const DocFormState* state = activeState();
    return state && state->colours.isHighlightFieldsOn();
}

std::int32_t GetHighlightFieldsState()
{
    DocFormState* state = activeState();
    if (!state || !state->survey.hasFillableFields(false))
        return 2;
    return state->colours.isHighlightFieldsOn();
}

bool ToggleHighlightFields()
{
    DocFormState* state = activeState();
    if (!state)
        return false;
    // Both highlights take the new value, whatever the required one was before. The preference is
    // written too, so the choice reaches beyond this document.
    const bool on = !state->colours.isHighlightFieldsOn();
    state->colours.setRuntimeHighlight(on);
    state->colours.setRequiredHighlight(on);
    SetFormsBoolPreference(FormsPreference::RuntimeHighlight, on);
    return on;
}
