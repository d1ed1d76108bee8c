/*
 * Writes shown documents to files and decides beforehand which document goes where and whether a
 * file may be replaced. Save and Save As both end in saveTo, which finishes pending edits, lets
 * the form's scripts run and has the model write. Save As first passes through the dialog,
 * mayReplace and settleInFile, which may put another document in the place of the one it was
 * given. Errors raised on the way become codes, and saveDoc and saveDocAs show them to the person
 * through told.
 */
#include "pellumo/view/saving.h"

#include "pellumo/api/file_holes.h"
#include "pellumo/api/whole_save.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/changed_file.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/attached_files.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/script/console.h"
#include "pellumo/script/limits.h"
#include "pellumo/script/script.h"
#include "pellumo/security/field_values.h"
#include "pellumo/security/xfa_design.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/support/file_record.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/authoring/edit_mode.h"
#include "pellumo/ui/data_sets.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/edit_pause.h"
#include "pellumo/view/input.h"
#include "pellumo/view/opening.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"

#include <optional>
#include <string>
#include <utility>

namespace pellumo::view {

namespace {

// Who presses "Save" hears why that has failed. False where it has.
bool told(std::int32_t error)
{
    if (error)
        ui::reportError(error);
    return error == 0;
}

}

// They may empty the form, and nobody looks at it again.
static bool hasSavingScripts(PDDoc document)
{
    // The form is searched as plain text, so the bare word preSave or postSave anywhere in it is
    // enough. A hit too many only costs a comparison of the entries.
    const CosObj catalog = cos::getDocRoot(model::getCosDoc(document)),
                 actions = model::entryOf(catalog, "AA"_atom);
    const std::string form = security::runningXFAFormOf(catalog);
    return model::isDictionary(model::entryOf(actions, "WS"_atom))
        || model::isDictionary(model::entryOf(actions, "DS"_atom))
        || form.find("preSave") != form.npos || form.find("postSave") != form.npos;
}

// Errors come back as codes and aren't shown here, so that callers without a person in front of
// them can use it too.
std::int32_t saveTo(ViewDoc document, FileSystem fileSystem, Path path, std::uint16_t flags)
{
    PDDoc shown = getPDFDocument(document);
    if (!shown)
        return errBadParameter;
    CallScope scope;
    const EditPause pause{document};
    ui::finishPendingWork(document);
    clearSelection(document, true); // what is being edited counts
    // Taken after pending edits are in and before any saving script runs, so that it holds what
    // the person entered. Forms without such scripts are spared the work.
    std::optional<security::FieldValues> entered;
    if (hasSavingScripts(shown))
        entered.emplace(shown);
    script::performWillSaveAction(document);
    // The script may have closed the document, so the handle is looked up again before anything is
    // written.
    if (shown = getPDFDocument(document); !shown)
        return errBadParameter;
    SaveParams params;
    params.flags = flags;
    params.path = path;
    params.fileSystem = fileSystem;
    // The model raises its errors; from here on they are a code, and the steps below still run
    // after a failure.
    const std::int32_t error = catchError([&] { model::saveWithParams(shown, &params); });
    // Scripts that run during the save may close the document as well, so it is looked up once
    // more before the entries are compared.
    std::string replaced
        = entered && getPDFDocument(document) ? entered->describeReplacedInFile() : "";
    if (!replaced.empty()) {
        replaced.pop_back();
        ui::showNote("The form's scripts have changed entries as it was saved:\n" + replaced);
    }
    // Only a save that worked may mark the steps as saved; closeForForm relies on that when it
    // decides whether to ask.
    if (error == 0)
        noteStepsSaved(document);
    if (error == 0 && flags & SaveParams::copy)
        notify(hostNotifications(), HostNotification::didSaveCopy, shown);
    return error;
}

// To append what has changed is quick also where files are big.
bool saveDoc(ViewDoc document)
{
    // A document in a temporary file has no place of its own that the person knows, so Save turns
    // into Save As.
    const PDDoc shown = getPDFDocument(document);
    if (shown && model::isInTemporaryFile(shown))
        return saveDocAs(document);
    // Without a document this is false, and saveTo then answers errBadParameter, which the person
    // is told.
    const bool isWhole = shown && model::getDocFlags(shown) & docNeedsWholeSave;
    // A file with holes can't be written whole, and one that needs a whole save can't be appended
    // to, so neither way is left.
    if (isWhole && (model::getDocFlags(shown) & docHasHoles))
        return told(errFileDamaged);
    return told(
        saveTo(document, nullptr, nullptr, isWhole ? SaveParams::full : SaveParams::incremental));
}

// The path must not be null. Three cases go on: nobody shows the file, this document shows it, or
// the parent of this document does. The first two give back the document itself.
ViewDoc settleInFile(ViewDoc document, FileSystem fileSystem, Path path)
{
    const ViewDoc shown = findShownFile(path, fileSystem);
    const PDDoc own = getPDFDocument(document), there = getPDFDocument(shown);
    if (!shown && ui::wouldLoseAnswers(own, path->file))
        raiseError(errFileHasAnswers);
    // Save As writes the whole file, which can't be done over the document's own file while that
    // has holes.
    if (there && there == own && (model::getDocFlags(own) & docHasHoles))
        raiseError(errFileDamaged);
    if (!shown || there == own)
        return document;
    // From here on another open document shows the file, and only the one this was opened from may
    // take it in.
    if (model::getParentDocument(own) != there)
        raiseError(cos::errFileOfOpenDoc);
    // A null path sends the document back to its own place in the parent. The caller then writes
    // the parent, so this has to succeed first.
    if (const std::int32_t error = saveTo(document, nullptr, nullptr, SaveParams::full))
        raiseError(error);
    return shown;
}

// A null document has no file of its own, so any file that exists leads to the question.
bool mayReplace(PDDoc document, const std::filesystem::path& file)
{
    std::error_code error;
    if (!std::filesystem::exists(file, error))
        return true;
    // Goes up from the document through those that hold it. For a response inside a table, the
    // table's file counts as its own too.
    for (PDDoc own = document; own; own = model::getParentDocument(own))
        if (const HostFile known = model::getDocFile(own);
            known && std::filesystem::equivalent(file, known->path.file, error))
            return true;
    const ui::Alert question{"", file.string() + " exists already. Do you want to replace it?", 2,
        {"Replace", "Cancel"}, {}, false, ui::Alert::other};
    // Buttons count from 1 in the order of the list, so 1 is "Replace".
    return ui::person().answerAlert(question).button == 1;
}

bool saveFileDialog(
    FileDialogRecord* record, FileSystem* fileSystem, Path* path, std::int16_t* chosenFilter)
{
    if (!ui::saveFileDialog(record, fileSystem, path, chosenFilter))
        return false;
    // The question comes only while a script is running; otherwise the dialog's answer stands.
    if (!script::isAnyRunning() || mayReplace(nullptr, (*path)->file))
        return true;
    // A refusal looks to the caller like a cancelled dialog: the path is released and the caller's
    // pointer is null, so it can't be used or released again.
    support::releasePath(nullptr, std::exchange(*path, nullptr));
    return false;
}

bool saveDocAs(ViewDoc document)
{
    FileDialogRecord dialog;
    dialog.flags = FileDialogRecord::showFilters;
    FileSystem fileSystem = nullptr;
    Path path = nullptr;
    const PDDoc shown = getPDFDocument(document);
    if (!shown || !ui::saveFileDialog(&dialog, &fileSystem, &path, nullptr))
        return false;
    // Owns the path from here, so that every return below frees it; the raw pointer stays valid
    // until the end.
    const std::unique_ptr<PathRecord> chosen{path};
    if (!mayReplace(shown, path->file))
        return false;
    // For a response saved into its table's file, document becomes the table, and saveTo below
    // writes that one whole. If this raises, document is unchanged and nothing more is written.
    std::int32_t error = catchError([&] { document = settleInFile(document, fileSystem, path); });
    if (!error)
        error = saveTo(document, fileSystem, path, SaveParams::full);
    return told(error);
}

void closeForForm(ViewDoc document, bool forgetsChanges)
{
    const PDDoc shown = getPDFDocument(document);
    const ui::Alert question{"",
        "This form wants to close. What hasn't been saved is lost then. Do you want to close it?",
        2, {"Close", "Cancel"}, {}, false, ui::Alert::other};
    // While a script answers to an entry being made, that entry may not be counted as a change
    // yet, so the person is asked in any case.
    const bool isEntering = isHandlingInput() && script::isAskedOfEntry();
    // Closes unasked only if no entry is being made, no step is unsaved, and the document is
    // unmodified or may forget its changes. With forgetsChanges set, a single unsaved step of the
    // person still brings the question.
    if (shown
        && ((!isEntering && !hasUnsavedSteps(document)
                && (forgetsChanges || !(model::getDocFlags(shown) & docModified)))
            || ui::person().answerAlert(question).button == 1))
        closeDoc(document);
}

}
