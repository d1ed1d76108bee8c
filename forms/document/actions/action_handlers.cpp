/*
 * Carries out the form actions for submitting, resetting and importing data, and lets a person
 * edit their properties. Each kind has a function that performs it and one that edits it;
 * registerAction wraps both for the host and registers them under the action's type. Performing
 * reads the action's entries, does the work inside tryHost and reports the error afterwards.
 * Editing starts from the first selected action and writes the result to all of them.
 */
#include "forms/document/actions/action_handlers.h"

#include "forms/document/actions/submit/submit_dialog.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_dialogs.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/data_commands.h"
#include "forms/document/formdata/form_reset.h"
#include "forms/document/pageview/annot_focus.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/fields/above/submit_request.h"
#include "forms/fields/actions/action_entries.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/dialogs/select_fields_dialog.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/host_process.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/web/web_urls.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <span>

namespace {

using Actions = std::span<const PDAction>;

void SubmitFormPerform(void*, PDAction action, ViewDoc view)
{
    const std::int32_t error = tryHost([&] {
        const SubmitFormEntries entries = ReadSubmitFormAction(action);
        SubmitRequest request{.viewDoc = view,
            .pdDoc = PeluView.getPDFDocument(view),
            .options = SubmitRequest::workflowMail | SubmitRequest::checkRequired,
            .flags = entries.flags,
            .fields = entries.fields,
            .charset = entries.charset};
        request.url.setFromUTF8(entries.url);
        // When this is refused nothing is sent, and as no error is raised, no alert follows from
        // here.
        if (MaySubmitTo(request.pdDoc, request.url))
            SubmitFormData(request);
    });
    // A required field that is empty stops the submission too, but gets no alert at this place.
    if (error && error != FormDataErrorCode(FormDataError::requiredField))
        ShowHostErrorAlert(view, error);
}

bool SubmitFormProperties(ViewDoc view, Actions actions)
{
    // Entries of the other actions are not looked at; they are overwritten once the dialog is
    // confirmed.
    SubmitFormEntries entries = ReadSubmitFormAction(actions.front());
    if (!CPropsSubmitDialog::run(view, entries.url, entries.flags, entries.fields))
        return false;
    for (const PDAction action : actions)
        WriteSubmitFormAction(action, entries);
    // The view may have no state, and then there is nothing to reset or update.
    if (DocFormState* state = GetOpenDocuments().getDocStateForView(view)) {
        state->reset();
        PeluViewUserInterface.updateDocumentUI(view, false);
    }
    return true;
}

void ResetFormPerform(void*, PDAction action, ViewDoc view)
{
    const ResetFormEntries entries = ReadResetFormAction(action);
    // This comes before the reset, so that no field has the focus while its value changes.
    if (HasFieldFocus(view))
        PeluView.clearSelection(view, true);
    // The action says whether its list excludes fields, the call takes the opposite, hence the
    // negation.
    const std::int32_t error
        = tryHost([&] { ResetFormFieldsInView(view, entries.fields, !entries.excludes); });
    if (error == errNotPermitted)
        return ShowHostErrorAlert(error);
    // Gets any other result, success included.
    OfferMissingLanguage(PeluView.getPageView(view), error, IDS_SELFHEAL_FORM_ACTION);
}

bool ResetFormProperties(ViewDoc view, Actions actions)
{
    using Dialog = CPropsSelFieldsDialog;
    ResetFormEntries entries = ReadResetFormAction(actions.front());
    // The dialog takes the flags as its starting state and leaves the choice in them, which is
    // read back below.
    std::uint32_t flags = entries.excludes ? Dialog::excludes : Dialog::Flag{};
    if (!Dialog::run(
            view, Dialog::reset, entries.fields, flags, IDS_SELECT_RESET, IDS_RESET_A_FORM, true))
        return false;
    entries.excludes = flags & Dialog::excludes;
    for (const PDAction action : actions)
        WriteResetFormAction(action, entries);
    return true;
}

// Where the names of data files start; none for a document that is not on this machine.
CAS::Path localPathOf(PDDoc document)
{
    CAS::Path path;
    const HostFile file = PDModel.getDocFile(document);
    // A file on another file system has a path that means nothing here, so the result stays
    // without one.
    if (file && PeluSupport.getFileFileSystem(file) == PeluSupport.getDefaultFileSystem())
        path.fromFile(file);
    return path;
}

// Asks for an FDF file and makes it that of the actions. No path when the person cancels.
CAS::Path BrowseImportDataFile(Actions actions, ViewDoc view)
{
    // Asks again until the file is FDF or the person cancels.
    for (;;) {
        std::uint32_t formats = formatFDF;
        CAS::Path chosen = OpenFormDataDialog(view, formats);
        if (!chosen.hasPath())
            return chosen;
        // The content decides, not the ending of the name.
        if (SniffDataFile(chosen) != formatFDF) {
            ReportFDFOpenError(view, errBadHeader);
            continue;
        }
        const PDDoc document = PeluView.getPDFDocument(view);
        const PDFileSpec file = PDModel.fileSpecFromPath(
            document, chosen.fileSystem(), chosen.handle(), localPathOf(document).handle());
        // Each action gets a copy of its own. When no valid specification can be made the actions
        // keep their old file, but the chosen path is still returned and can be imported.
        if (PDModel.isFileSpecValid(file))
            for (const PDAction action : actions)
                SetActionFileSpec(action,
                    CopyCosObject(PDModel.getCosDoc(document), PDModel.getFileSpecCosObj(file),
                        false, false));
        return chosen;
    }
}

// Where the action says; else, by its name alone, among the support files or the person's
// documents.
CAS::Path findDataFile(PDDoc document, CosObj specification, const CAS::Text& name)
{
    // Shown until the function returns, as the search may have to reach for files.
    const WaitCursor waiting;
    // Relative names are resolved from the folder of the document. For a document without a local
    // path the base is empty.
    if (const PDFileSpec file = PDModel.fileSpecFromCosObj(specification);
        PDModel.isFileSpecValid(file)) {
        const CAS::Path base = localPathOf(document);
        // The path was acquired for the caller, so the result takes it over.
        if (const Path path = PDModel.acquireFileSpecPathEx(file, base.fileSystem(), base.handle()))
            return CAS::Path::own(path, PDModel.getFileSpecFileSystem(file));
    }
    if (name.isEmpty())
        return {};
    // A support file goes before one of the same name in the person's documents.
    if (CAS::Path path = FindSupportFile(name.utf8().c_str()); path.hasPath())
        return path;
    constexpr std::int32_t ofUser = 0, documents = 4;
    CAS::Path path;
    // 0 means that the folder was found; otherwise the path stays empty and the check below fails.
    if (path.fromHostFolder(ofUser, documents, false) == 0)
        path.fromFolderAndName(name.handle());
    // A path built from folder and name needn't lead anywhere, so the file has to exist.
    return path.hasPath() && path.isFile() ? path : CAS::Path{};
}

void ImportDataPerform(void*, PDAction action, ViewDoc view)
{
    const std::int32_t error = tryHost([&] {
        const PDDoc document = PeluView.getPDFDocument(view);
        // A form that is protected with a password takes its own data all the same.
        if (CoreTool.isDocCertified(document)
            && PDModel.checkDocPermission(document, permissionForm, fillInOperation, nullptr) != 0)
            raiseHostError(errNotPermitted);
        // The specification leads to the file, while the name serves for the search in other
        // folders and for the question to the person.
        const CosObj specification = GetActionFileSpec(action);
        const CAS::Text name = GetFileSpecNameText(specification, false, false);
        CAS::Path path = findDataFile(document, specification, name);
        // What it holds is then before the form's scripts, which may send it anywhere.
        if (path.hasPath()
            && !MayReadFile(document, path.getNameAsText(CAS::PathName::deviceIndependentText)))
            return;
        // Asks only when the search found nothing. The file chosen then is also stored in the
        // action, so that the next run can find it directly.
        if (!path.hasPath()
            && CAVAlert{view}.runWithMessageId(
                   CAVAlert::warning, AlertRecord::yesNo, IDS_ERROR_FDF_NF, name.handle())
                == CAVAlert::yes)
            path = BrowseImportDataFile({&action, 1}, view);
        // Still empty when the person said no or cancelled, which is no error.
        if (path.hasPath())
            ImportFDFFile(view, document, path);
    });
    // Runs with 0 as well, such as after a cancelled choice.
    ReportImportError(view, error);
}

bool ImportDataProperties(ViewDoc view, Actions actions)
{
    // Choosing the file is the whole dialog, and cancelling leaves the actions as they were.
    return BrowseImportDataFile(actions, view).hasPath();
}

template <bool (*edit)(ViewDoc, Actions)>
bool editProperties(void*, ViewDoc view, PDAction* actions, std::int32_t count)
{
    // The editing functions read the first action without checking, so an empty selection has to
    // stop here.
    return count > 0 && edit(view, {actions, actions + count});
}

// Both functions are template arguments, so that each pair gets host callbacks of its own and no
// user data is needed to tell them apart.
template <auto perform, auto edit> void registerAction(const char* type, std::int32_t titleId)
{
    ViewActionProcs procs;
    procs.perform = hostCallback<perform>();
    procs.editProperties = hostCallback<editProperties<edit>>();
    char title[130];
    LoadUIStringBytes(titleId, title, sizeof title);
    PeluView.registerActionHandler(&procs, nullptr, type, title);
}

}

void RegisterSubmitFormAction()
{
    // The type has to match the /S entry of the actions in a PDF, letter for letter; the title is
    // for people and comes from the resources.
    registerAction<SubmitFormPerform, SubmitFormProperties>("SubmitForm", IDS_SUBMIT_FORM);
}

void RegisterResetFormAction()
{
    registerAction<ResetFormPerform, ResetFormProperties>("ResetForm", IDS_RESET_FORM);
}

void RegisterImportDataAction()
{
    registerAction<ImportDataPerform, ImportDataProperties>("ImportData", IDS_IMPORT_DATA);
}
