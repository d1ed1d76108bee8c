/*
 * Decides what kind of form a document holds and what may be done with it. refreshState keeps the
 * kind once it is known; examineForm works it out, from the XFA form if there is one and otherwise
 * from the PDF fields, the permissions, the signatures and the workflow. CanEnterFormEditing
 * builds on that kind and on the workflow state.
 */
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/pageview/form_edit_mode.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pdfr_priv.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// A form with more fields than this has one that people can use; nobody looks any further.
constexpr int enoughFields = 100;

bool isForScreen(XFANodeImpl& field)
{
    if (!field.isSpecified(XFATag::relevant))
        return true;
    xqString words = field.getText(XFATag::relevant);
    // The spaces around the text make whole words of it: "-print" is found, "-printer" isn't.
    return (" " + std::string{words.c_str()} + " ").find(" -print ") != std::string::npos;
}

bool takesInput(XFANodeImpl& field)
{
    if (field.isSpecified(XFATag::presence)
        && field.getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
        return false;
    const XFANodeImpl* widget = GetXFAChoice(XFANode{&field}, XFATag::ui);
    // No widget means no input, while a button is usable whatever its access says.
    if (!widget || widget->getTag() == XFATag::button)
        return widget != nullptr;
    if (field.isSpecified(XFATag::access) && GetXFAEffectiveAccess(field) != XFAAccess::open)
        return false;
    return isForScreen(field);
}

// Searches the tree in depth and stops at the first field that takes input. The count is shared by
// all levels and grows only with fields that take none, so the 101st of those ends the search with
// true.
bool hasInteractiveField(XFANodeImpl& container, int& count)
{
    for (XFANodeImpl* child : container.children())
        if (child->getTag() != XFATag::field ? hasInteractiveField(*child, count)
                                             : takesInput(*child) || ++count > enoughFields)
            return true;
    return false;
}

// Whether the pages were made of a web site.
bool isCapturedFromWeb(PDDoc document)
{
    return IsDict(Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(document)), "SpiderInfo"_atom));
}

bool waitsForSignature(PDDoc document)
{
    return PDFRPriv.isSignatureDocument(document) && DigSigPrivHFT
        && DigSigPrivHFT.hasPendingSignature(document);
}

}

int DocFormState::refreshState()
{
    // While the form is being edited it is a PDF form without any examination, even before it has
    // a field.
    if (GetFormEditMode(getViewDoc()).active) {
        kind_ = FormKind::pdfForm;
        survey.assumeFillable();
    }
    // An examination that ends with unknown is repeated at the next call; any other result stays
    // until reset() or forgetKind().
    if (hasOpened_ && kind_ == FormKind::unknown)
        kind_ = examineForm();
    return kind_;
}

int DocFormState::examineForm()
{
    if (piDocumentContext* form = FindDocumentContext(document_)) {
        // No model to judge by yet, so the question stays open.
        if (!form->getFormModel())
            return FormKind::unknown;
        if (!canFillIn() && !canBeReturned())
            return FormKind::noForm;
        // For a form that is rendered dynamically the template is searched; for others the fields
        // in the PDF tell.
        if (form->needsDynamicRender(true)) {
            int count = 0;
            XFATemplateModelImpl* pages = form->getTemplateModel();
            return form->isInteractiveForm() && pages && hasInteractiveField(*pages, count)
                ? FormKind::xfaForm
                : FormKind::noForm;
        }
        bool hasFields = false;
        // If the fields can't be read, the document counts as one without a form.
        tryHost([&] { hasFields = GetAllFields(document_, true)->hasTerminalFields(); });
        return hasFields ? FormKind::xfaForm : FormKind::noForm;
    }
    if (!DocumentHasFormFields(document_))
        return FormKind::noForm;
    // A signature may have locked all of a form that is still to be returned.
    if (!canBeReturned() && !CoreTool.isDocCertified(document_) && !waitsForSignature(document_)
        && !(canFillIn() && survey.findFillableFields()))
        return FormKind::noForm;
    // Pages captured from the web often carry fields of the site. They count as a form only once
    // they are in a workflow.
    return getWorkflowState() == WorkflowState::none && isCapturedFromWeb(document_)
        ? FormKind::noForm
        : FormKind::pdfForm;
}

void DocFormState::forgetKind()
{
    kind_ = FormKind::unknown;
}

bool DocFormState::canFillIn() const
{
    const ViewDoc view = getViewDoc();
    // Asks by the view when there is one, and by the document only without it.
    return CanFillInForm(view ? nullptr : document_, view);
}

bool DocFormState::canBeReturned() const
{
    return getWorkflowState() == WorkflowState::distributedForm
        && getWorkflowType() != WorkflowType::onlineService;
}

bool DocFormState::isSecurityEnvelope() const
{
    // Looked up once and kept until reset(). Only the beginning has to match, so a version behind
    // the name does no harm.
    if (!isSecurityEnvelope_) {
        constexpr std::string_view envelopeProducer = "Pellumo Security Envelope";
        char producer[255] = {};
        PDModel.getInfoString(document_, "Producer", producer, sizeof producer);
        isSecurityEnvelope_ = std::string_view{producer}.starts_with(envelopeProducer);
    }
    return *isSecurityEnvelope_;
}

bool CanEnterFormEditing(ViewDoc view)
{
    DocFormState* state = GetOpenDocuments().getDocStateForView(view);
    if (!state)
        return false;
    // Brings the kind up to date first, since an XFA form is refused below.
    const int kind = state->refreshState();
    const std::uint32_t workflow = state->getWorkflowState();
    if (workflow == WorkflowState::dataSet || workflow == WorkflowState::keptResponse
        || workflow == WorkflowState::archive || !CanEditFormFields(nullptr, view)
        || kind == FormKind::xfaForm)
        return false;
    return PeluViewUserInterface.checkDocPermission(view, permissionDocument, modifyOperation);
}
