#include "forms/document/workflow/distribution/submit_buttons.h"

#include "forms/document/pageview/widget_triggers.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/workflow/state/workflow_metadata.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/fields/above/submit_request.h"
#include "forms/fields/actions/action_entries.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/web/mailto.h"
#include "forms/xfa/dom/events/event_info.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

constexpr std::string_view mailScheme = "mailto:";

SubmitKind kindOfTarget(const std::string& url, CAS::Text& target)
{
    target.setFromUTF8(url);
    if (!url.starts_with(mailScheme))
        return SubmitKind::url;
    target = ParseMailtoURL(target, false).to;
    return SubmitKind::email;
}

// A script submits the form when the button is known for it.
SubmitKind kindOfScriptButton(const DocFormState& state, const FormString& name, CAS::Text& target)
{
    if (!state.survey.getSubmitButtons().empty()) {
        const SubmitButton& known = state.survey.getSubmitButtons().front();
        if (known.name != name)
            return SubmitKind::none;
        target = known.target;
        return state.survey.getKnownSubmitKind();
    }
    // The note is asked for the one button that it names.
    if (FormString::fromText(GetSubmitButtonName(state, false).handle()) != name)
        return SubmitKind::none;
    const FormStateNote note = ReadFormStateNote(state);
    target = note.initiator;
    return note.submitButton ? SubmitKind::email : SubmitKind::none;
}

SubmitKind detectInField(const DocFormState& state, CPDField& field, CAS::Text& target)
{
    const CWidget* widget = field.getWidget(0);
    SubmitKind kind = SubmitKind::none;
    for (int trigger = triggerMouseUp;
         widget && kind == SubmitKind::none && trigger <= lastWidgetTrigger; ++trigger)
        tryHost([&] {
            WalkActionChain(GetAnnotTriggerAction(widget->getAnnot(), TriggerAtom(trigger)),
                [&](PDAction action) {
                    const Atom type = PDModel.getActionType(action);
                    if (type == "SubmitForm"_atom)
                        kind = kindOfTarget(ReadSubmitFormAction(action).url, target);
                    else if (type == "JavaScript"_atom)
                        kind = kindOfScriptButton(state, field.getFullName(), target);
                    return kind == SubmitKind::none;
                });
        });
    return kind;
}

SubmitKind detectInNode(XFANodeImpl& field, CAS::Text& target)
{
    for (XFANodeImpl* event : field.children()) {
        if (event->getTag() != XFATag::event)
            continue;
        XFANodeImpl* action = event->peekOneOfChild();
        if (!action)
            continue;
        if (action->getTag() == XFATag::submit)
            return kindOfTarget(action->getText(XFATag::target).c_str(), target);
        CAS::Text script = CAS::Text::fromUTF8(PeekXFAText(XFANode{action}));
        if (action->getTag() == XFATag::script && FindSubmitMarker(script, target))
            return SubmitKind::email;
    }
    return SubmitKind::none;
}

}

SubmitKind DetectSubmitTarget(
    const DocFormState& state, const FieldAdaptor& field, CAS::Text& target)
{
    if (field.getKind() != FieldAdaptor::Kind::pushButton || field.isReadOnly())
        return SubmitKind::none;
    return field.getPDField() ? detectInField(state, *field.getPDField(), target)
                              : detectInNode(*field.getXFANode(), target);
}

bool FindSubmitMarker(const CAS::Text& script, CAS::Text& value)
{
    const std::string text = script.utf8();
    const std::size_t marker = text.find("@@SUBMITURL");
    const std::size_t start = marker == text.npos ? marker : text.find('"', marker);
    const std::size_t end = start == text.npos ? start : text.find('"', start + 1);
    if (end == text.npos)
        return false;
    value.setFromUTF8(text.substr(start + 1, end - start - 1));
    return true;
}

CPDField* GetSubmitButtonField(const DocFormState& state, const SubmitButton& button)
{
    return button.name ? FindFieldByName(GetAllFields(state.getPDDoc(), true), button.name)
                       : nullptr;
}

XFANode ResolveXFASubmitButton(const DocFormState& state, const SubmitButton& button)
{
    piDocumentContext* form = FindDocumentContext(state.getPDDoc());
    return form && button.name ? FindXFAFieldNode(form, XQStringFromFormString(button.name))
                               : XFANode{};
}

namespace {

void submitToServer(DocFormState& state)
{
    SubmitRequest request{.viewDoc = state.getViewDoc(),
        .pdDoc = state.getPDDoc(),
        .options = SubmitRequest::workflowMail | SubmitRequest::checkRequired,
        .flags = state.refreshState() == FormKind::xfaForm ? submitAsXDP : submitAsXFDF,
        .fields = Cos.getNullObject(),
        .url = state.getWorkflowText("destUrl")};
    if (request.url.isEmpty())
        return;
    if (RunXFAPreSubmit(request.pdDoc, true))
        SubmitFormData(request);
    RunXFAPostSubmit(request.pdDoc, true);
}

}

void SubmitFromMessageBar(DocFormState& state)
{
    if (state.getWorkflowType() != WorkflowType::email)
        return submitToServer(state);
    if (state.survey.getSubmitKind() == SubmitKind::none || state.survey.getSubmitButtons().empty())
        return;
    const SubmitButton button = state.survey.getSubmitButtons().front();
    piDocumentContext* form = FindDocumentContext(state.getPDDoc());
    if (form && form->isInteractiveForm()) {
        if (const XFANode node = ResolveXFASubmitButton(state, button))
            form->events().fireEvent(XFAActivity::click, node, {});
        return;
    }
    CPDField* field = GetSubmitButtonField(state, button);
    CWidget* widget = field ? field->getWidget(0) : nullptr;
    if (!widget)
        return;
    const ViewDoc view = state.getViewDoc();
    const PDAnnot annotation = widget->getAnnot();
    if (RunWidgetTriggerAction(view, widget, "D"_atom, "Mouse Down"_atom, false))
        RunWidgetTriggerAction(
            view, FindLiveWidget(view, annotation), "U"_atom, "Mouse Up"_atom, false);
}

bool DocFormState::describeSubmitButton(CPDField* field, CAS::Text& description) const
{
    return field
        && DetectSubmitTarget(*this, FieldAdaptor{*field}, description) != SubmitKind::none;
}
