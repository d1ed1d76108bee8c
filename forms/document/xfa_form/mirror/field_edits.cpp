/*
 * Carries what a person does in a field of the page over to the XFA form: entering, opening a
 * list, changing the value and leaving. Each call first finds the interactive form behind the
 * view, and mostly the form node behind the annotation, and does nothing where there is none. A
 * commit spans one edit: its constructor finds the node and marks the form as committing,
 * setValue() hands the value over, and its destructor fires the exit event and renders the pages
 * again where the form needs it. Scripts may run in between, so the document and the node are
 * checked again after events.
 */
#include "forms/fields/above/xfa_field_edits.h"

#include "forms/document/xfa_form/accessibility/event_reports.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/form_nodes.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/base/field.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/fields/field.h"

namespace {

// Holds a reference to the form, so that it outlasts the scripts that its events run.
struct EditedField {
    xqRef<piDocumentContext> form; // an interactive one; else null
    XFANode node;

    explicit operator bool() const { return form && node; }
};

// A form that is still loading or not interactive counts as none, which spares the callers both
// checks.
piDocumentContext* interactiveForm(ViewDoc view)
{
    piDocumentContext* form = FindDocumentContextForView(view);
    return form && form->isLoaded && form->isInteractiveForm() ? form : nullptr;
}

EditedField fieldOf(PageView pageView, PDAnnot annotation)
{
    EditedField edited{interactiveForm(PeluView.getPageViewDoc(pageView)), nullptr};
    if (edited.form)
        edited.node = FindXFANodeForAnnot(edited.form.get(), annotation);
    return edited;
}

// A field that is not open for input fires neither event, so its scripts do not run.
void fireOpening(const EditedField& edited, XFAActivity activity, XFAActivityCode name)
{
    if (!edited || GetXFAEffectiveAccess(*edited.node) != XFAAccess::open)
        return;
    XFAEventInfo event;
    event.name = name;
    event.target = edited.node;
    edited.form->events().fireEvent(activity, edited.node, event);
}

}

void FireXFAFieldEntry(PageView pageView, PDAnnot annotation)
{
    if (const EditedField edited = fieldOf(pageView, annotation))
        ReportingEngineErrors([&] { edited.form->events().fireEnterEvent(edited.node, true); });
}

// A node that is no form field, null included, takes the focus away from the one that had it.
void SetXFAFocusNode(piDocumentContext& form, const XFANode& node)
{
    XFAFormModelImpl* model = GetXFAFormModel(form.getAppModel());
    if (!model)
        return;
    if (auto* field = castObject<XFAFormFieldImpl>(node.get()))
        model->setFocusField(field);
    else
        model->clearFocusField();
}

// The node may stay null although there is a form. The mark is set even then, and the destructor
// takes it off again.
XFAFieldCommit::XFAFieldCommit(ViewDoc view, CPDField* field)
    : form_(interactiveForm(view))
    , field_(field)
{
    if (!form_)
        return;
    node_ = FindXFANodeForField(form_.get(), field);
    form_->isCommittingEdit = true;
}

// The field has been left, and may have changed the form.
XFAFieldCommit::~XFAFieldCommit()
{
    if (!form_)
        return;
    form_->fields().droppedEdit.forget();
    tryHost([&] {
        guardCallback([&] { // its scripts may take all memory
            ReportingEngineErrors([&] {
                // The document is asked for before and after the exit event, as a script of that
                // event may close it.
                if (node_ && form_->getDocument())
                    form_->events().fireExitEvent(node_);
                if (form_->getDocument() && form_->needsDynamicRender(true))
                    form_->rendering().regenerate(false);
            });
        });
    });
    // Comes last, so that IsXFAEditMoved() still answers false while the exit scripts run and the
    // pages are rendered.
    form_->isCommittingEdit = false;
}

// Must be true before setValue() is called, which uses the form without a check.
bool XFAFieldCommit::takesValue() const
{
    return form_ && node_ && form_->needsDynamicRender(true) && form_->rendering().getLayout();
}

// The person is asked first, since applying the value also calculates. False means that he refused
// or that the form had the value already, and then no change is recorded.
bool XFAFieldCommit::setValue(const CAS::Text& value)
{
    if (!form_->fields().confirmCalculateOverride(node_)
        || !form_->fields().applyValue(*field_, node_, xqString(value.utf8())))
        return false;
    if (XFAFormLayout* const layout = form_->rendering().getLayout())
        RecordXFAFieldAction(
            form_->getDocument(), layout->getFirstLayoutNode(*node_), XFAActivityCode::change);
    return true;
}

bool XFAFieldCommit::isRounded(const CAS::Text& shown) const
{
    XFAFieldImpl* const field = form_ ? AsXFAField(node_) : nullptr;
    return field && IsXFARoundedTo(*field, xqString(shown.utf8()));
}

// True while fields are written by something other than a commit. It asks for the form of a live
// view alone, and the form need not be interactive.
bool IsXFAEditMoved(ViewDoc view)
{
    const piDocumentContext* form
        = PeluView.isViewDocDead(view) ? nullptr : FindDocumentContextForView(view);
    return form && !form->isCommittingEdit && form->isWritingFields();
}

bool IsXFAOpenForbidden(ViewDoc view)
{
    const piDocumentContext* form = interactiveForm(view);
    return form && form->events().isActionCancelled("open"_xa);
}

// The items are brought in step even for a field that fires no event. After the script, the
// document must still be there and the node still belong to a model.
void FireXFAPreOpen(PageView pageView, PDAnnot annotation)
{
    const EditedField edited = fieldOf(pageView, annotation);
    fireOpening(edited, XFAActivity::preOpen, XFAActivityCode::preOpen);
    // Its script may have filled the list that opens now, and written pages follow only later.
    if (edited && edited.form->getDocument() && edited.node->getModel())
        edited.form->fields().syncChoiceListItems(*edited.node, true);
}

void FireXFAPostOpen(PageView pageView, PDAnnot annotation)
{
    fireOpening(fieldOf(pageView, annotation), XFAActivity::postOpen, XFAActivityCode::postOpen);
}
