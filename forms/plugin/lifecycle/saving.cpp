/*
 * Takes a document with a form through a save: typed text is committed, scripts and checks run,
 * and passwords and objects meant for the screen are kept out of the file and put back afterwards.
 * SaveWithParamsHook replaces the host's save routine and calls it in turn, while notifications
 * and two callbacks do the work around the writing. The steps share their state through the form's
 * context and the flags of the save. What one step sets aside a later one must undo, so a change
 * to one side needs its counterpart.
 */
#include "forms/plugin/lifecycle/saving.h"

#include "forms/document/actions/form_actions.h"
#include "forms/document/formdata/picked_choices.h"
#include "forms/document/formdata/signed_changes.h"
#include "forms/document/pageview/documents/form_conversion.h"
#include "forms/document/pageview/documents/password_fields.h"
#include "forms/document/pageview/drawing/missing_appearances.h"
#include "forms/document/pageview/edit_pause.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/workflow/datasets/corrected_answers.h"
#include "forms/document/workflow/datasets/newer_file.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/above/cut_texts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/events/host_checks.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/saving/notice_page.h"
#include "forms/document/xfa_form/saving/passwords.h"
#include "forms/document/xfa_form/saving/transient_objects.h"
#include "forms/document/xfa_scripts/security/signatures.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

// In the order in which the host calls it. When it saves by itself, there are no steps 2, 3 and 5.

namespace {

// 1. Somebody saves.

// Whether no other application shows the document.
bool isLocal(PDDoc document)
{
    // A document without a view counts as local.
    const ViewDoc view = PeluView.findViewDoc(document);
    return !view || !PeluView.isViewDocExternal(view);
}

// A form that is laid out anew whenever it is shown is saved whole, together with its state.
// Steps 2 to 5 happen within this one.
void SaveWithParamsHook(PDDoc document, SaveParams* params)
{
    const piDocumentContext* context = FindDocumentContext(document);
    if (context && context->needsDynamicRender(true)) {
        // An incremental save keeps its flags, since it adds to the file instead of writing it
        // whole.
        if (!(params->flags & SaveParams::incremental) && isLocal(document)) {
            params->flags |= SaveParams::full;
            // The lowest three bits are replaced and the others kept: 0x803 with packingFlags 4
            // becomes 0x800, then 0x804. Without the clearing, the old 3 would remain mixed in.
            params->secondFlags &= ~7U;
            params->secondFlags |= context->rendering().packingFlags;
        }
        // Dropped in either case, even where the flags above were left alone.
        params->flags &= ~SaveParams::linearized;
    }
    // True when the save writes the document's own file: no path is given, or the path is the one
    // it already has. A save marked as a copy doesn't count, whatever its path.
    const bool staysInFile = !(params->flags & SaveParams::copy)
        && (!params->path
            || CAS::Path{params->path, params->fileSystem}.isSame(GetPathOfDocument(document)));
    // The lock is held until this function returns, so it spans the whole write. When one was
    // taken, the file is written whole even if the host asked for an incremental save.
    const std::unique_ptr<DataSetLock> taken = staysInFile ? TakeOverBeforeSave(document) : nullptr;
    if (taken)
        params->flags = (params->flags & ~SaveParams::incremental) | SaveParams::full;
    // A save that fails is not announced when it ends.
    const AtEnd end([document] {
        // The context is looked up again, because the one found above may be gone after the save.
        // This runs before the lock is released, as it was declared later.
        if (const piDocumentContext* form = FindDocumentContext(document))
            form->rendering().endPagesForSave();
    });
    // The former routine is found by the same entry and callback that InstallSaveHook registered.
    // Calling PDModel.saveWithParams here would enter this hook again without end.
    constexpr auto entry = PDModel.saveWithParams;
    const TableRoutine save = PeluSupport.getReplacedEntry(
        PDModelTable::routines, entry.number, hostCallback<SaveWithParamsHook>());
    reinterpret_cast<decltype(entry)::Routine>(save)(document, params);
}

// 2. The document is about to be written. The first of two to hear of it: the save goes on whatever
// happens here.
void OnDocumentWillSaveForms(PDDoc document, SaveParams* params, void*)
{
    if (!document)
        return;
    // Two separate blocks, so that an error in the view doesn't keep the form from being prepared
    // in the second.
    tryHost([&] {
        constexpr std::uint32_t editGoesOn = 0x800;
        const ViewDoc view = PeluView.findViewDoc(document);
        // With 0x800 set in secondFlags, the selection and the open list box are left as they are.
        if (view && !(params->secondFlags & editGoesOn)) {
            PeluView.clearSelection(view, true);
            CommitListBoxEdit(view);
        }
        TrackDocumentFileSize(document, *params);
    });
    tryHost([&] {
        if (!Forms.hasZazoForm(document))
            return;
        // Wrapped by itself: if the order can't be saved, the remaining steps still run.
        tryHost([&] { SaveCalcOrderBeforeSave(document); });
        if (const xqRef form{FindDocumentContext(document, true)})
            form->rendering().endFieldEditing();
        // Concerns documents on the screen with unsaved changes. The flag is read before a
        // password can set it below, so a password alone doesn't lead here.
        if (DocFormState* state = GetOpenDocuments().getDocStateForDocument(document); state
            && PeluView.findViewDoc(document) && (PDModel.getDocFlags(document) & docModified))
            tryHost([&] {
                ForgetSubmissionOfOthers(*state);
                NoteFormerCopy(*state);
            });
        // Marks the document as modified before the flag is read again below, so one that holds a
        // password has its fields listed even if nothing else changed.
        if (HoldsPassword(document))
            PDModel.setDocFlags(document, docModified);
        MakeMissingAppearances(document, LockedWidgets::leftOut);
        NotePickedChoices(document);
        if (PDModel.getDocFlags(document) & docModified) {
            ListFieldsOfPages(document);
            if (PeluView.findViewDoc(document))
                TellOfReplacedSignedEntries(document);
        }
        // With an XFA form these messages wait for step 3, because its scripts can still change
        // the values.
        if (!HasXFAForm(document)) {
            TellOfCutTexts(document, TextsOn::file);
            TellOfMadePasswords(document);
            TellOfCopiedPasswords(document);
        }
    });
}

// 3. The second. What is raised here ends the save: the file would have new fields beside old data.
void OnDocumentWillSave(PDDoc document, SaveParams*, void*)
{
    const xqRef form{FindDocumentContext(document, true, nullptr, true)};
    // A save that the form makes for itself must not fire its events or checks again; step 5 skips
    // it likewise.
    if (!form || form->isSavingInternally)
        return;
    if (form->usesZazoFormLayout())
        form->rendering().endFieldEditing();
    form->loading().noticeChanges();
    // A temporary form gets no preSave event, but is still recalculated and checked.
    if (!form->isTemporary)
        ReportingEngineErrors([&] { form->events().fireDocumentEvent(XFAActivity::preSave); });
    if (!form->getDocument())
        return;
    // Comes after the preSave scripts, so that the checks see values that follow from what the
    // scripts changed. Errors of these two calls aren't caught here, which lets a failed check end
    // the save.
    form->events().recalculate();
    form->checks().preSave(true);
    // The document is asked for once more, as it may have been closed since. The messages come
    // this late to describe the final values.
    if (form->getDocument() && (PDModel.getDocFlags(document) & docModified))
        ReportingEngineErrors([&] {
            TellOfCutTexts(document, TextsOn::file);
            TellOfMadePasswords(document);
            TellOfCopiedPasswords(document);
            TellOfChangedSignedData(*form);
        });
    TellWhyPagesAreNotWritten(*form);
    // Last, when the save can no longer be ended by a check. endPagesForSave undoes it, in step 5
    // or at the latest when the hook returns.
    form->rendering().showPagesForSave();
}

// 4. Its objects are written; these are called before and afterwards.

enum SavePhase : std::uint16_t { beforeWriting = 0, afterWriting = 1 };
// The same kinds are named when the callbacks are registered and when they are taken back; a new
// one has to be added in both places.
enum SaveCallbackKind : std::int32_t { transientObjects = 1, automaticSave = 3 };

// Whether its pages are on the screen alone. They may have been written out on purpose.
bool isLive(const piDocumentContext& form)
{
    return form.usesZazoFormLayout() && form.rendering().isDisplayEnabled()
        && !form.rendering().checkSignedFormRendering();
}

void onWriting(CosDoc objects, std::uint16_t phase, void*, std::uint32_t flags)
{
    // Puts things back in the reverse order of taking them away: objects first, passwords second.
    if (phase == afterWriting) {
        BringTransientObjectsBack(objects);
        return PutPasswordsBack(objects);
    }
    // Null for an automatic save, which onWritingByItself prepares instead, and for an unknown
    // phase; then nothing is set aside.
    const PDDoc document = phase == beforeWriting && !(flags & SaveParams::automatic)
        ? PDModel.docFromCosDoc(objects)
        : nullptr;
    if (document)
        TakePasswordsOut(document);
    piDocumentContext* const form = document ? GetOrCreateDocumentContext(document) : nullptr;
    // A failure goes to the host as an error, so that it doesn't write a file with objects half
    // set aside.
    if (form && isLive(*form)
        && !ReportingEngineErrors([&] { PutTransientObjectsAside(objects, *form); }))
        raiseHostError(errGeneral);
}

// The host saves by itself: the person goes on typing, and notices nothing.
void onWritingByItself(CosDoc objects, std::uint16_t phase, void*, std::uint32_t flags)
{
    const PDDoc document = flags & SaveParams::automatic ? PDModel.docFromCosDoc(objects) : nullptr;
    if (!document || phase > afterWriting)
        return;
    // These come first: whatever the form fails with below, no password goes into the file.
    LeaveOutPasswordsOfFields(document, phase == beforeWriting);
    // Null once the file is written, so the form is embedded beforehand and not a second time
    // afterwards.
    const xqRef form{phase == beforeWriting ? FindDocumentContext(document, true) : nullptr};
    if (form)
        ReportingEngineErrors([&] {
            // The passwords are hidden while the XDP stream is embedded and no longer, because the
            // person goes on working with the same form.
            form->rendering().embedLayoutFonts();
            const HiddenPasswords hidden(*form);
            form->embedXDPStream(true);
        });
}

// 5. The file is there.
void OnDocumentDidSave(PDDoc document, void*)
{
    const xqRef form{FindDocumentContext(document, true)};
    if (form && form->isSavingInternally)
        return;
    // Done before the test for a form, so it also reaches documents without an XFA form.
    SetAutoFillKeepEntries(PeluView.findViewDoc(document));
    if (!form)
        return;
    // On a successful save this happens here and again when the hook returns, so it has to bear
    // being called twice.
    form->rendering().endPagesForSave();
    const XFAFormModel model = GetXFAFormModel(form->getAppModel());
    if (!model)
        return;
    ReportingEngineErrors([&] { form->events().fireDocumentEvent(XFAActivity::postSave); });
    // The model is marked unmodified after this and the postSave event. In the other order, what
    // they change would count as unsaved right after a save.
    form->events().recalculate();
    model->clearModified();
}

// 6. It was a copy: the open document goes on as it was, and its views start anew.
void OnViewDocReset(PDDoc document, void*)
{
    const ViewDoc view = PeluView.findViewDoc(document);
    if (!view)
        return;
    ClearTextSelection(view);
    if (!EditPause::isOn(view)) // or else the person goes on in his field
        PeluView.clearFocusAnnot(PeluView.getPageView(view));
    SetAutoFillKeepEntries(view);
}

}

bool InstallSaveHook()
{
    // A host error comes back from tryHost as a number other than 0 and so becomes false.
    return tryHost([] {
        PeluSupport.replaceTableEntry(PDModelTable::routines, PDModel.saveWithParams.number,
            hostCallback<SaveWithParamsHook>(), extensionID, 1);
    }) == 0;
}

void ListenToSaving()
{
    const auto listen = [](HostNotification notification, auto routine) {
        PeluView.registerNotification(notification, extensionID, routine, nullptr);
    };
    // Both routines hear the same notification, and they must be registered in this order: step 2
    // commits what was typed before step 3 runs scripts and checks on it.
    listen(HostNotification::willWriteDoc, hostCallback<OnDocumentWillSaveForms>());
    listen(HostNotification::willWriteDoc, hostCallback<OnDocumentWillSave>());
    CoreTool.registerSaveCallback(hostCallback<onWriting>(), transientObjects, nullptr);
    CoreTool.registerSaveCallback(hostCallback<onWritingByItself>(), automaticSave, nullptr);
    listen(HostNotification::didSaveDoc, hostCallback<OnDocumentDidSave>());
    listen(HostNotification::didSaveCopy, hostCallback<OnViewDocReset>());
}

void StopListeningToSaving()
{
    // Null takes the place of each routine, so that the host doesn't call into the plug-in once it
    // has gone.
    for (const SaveCallbackKind kind : {transientObjects, automaticSave})
        CoreTool.registerSaveCallback(nullptr, kind, nullptr);
}
