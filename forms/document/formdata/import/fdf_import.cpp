/*
 * Brings FDF data into a document: asks for approval where it is needed, runs the scripts of the
 * data, merges the fields, shows the status message and sends back what the data ask for. The
 * public functions go through importData, which wraps one FDFImport in an XFAFormStep and records
 * that unless the import was declined. ImportReceivedFDF also opens envelopes and imports their
 * files one by one with a shared budget. The order inside FDFImport::run matters, since approval
 * comes before the step it covers, and the former state is taken before scripts or fields can
 * change it.
 */
#include "forms/document/formdata/import/fdf_import.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/formdata/above/actions.h"
#include "forms/document/formdata/export/fdf_export.h"
#include "forms/document/formdata/export/field_selection.h"
#include "forms/document/formdata/form_of_data.h"
#include "forms/document/formdata/import/brought_changes.h"
#include "forms/document/formdata/import/embedded_fdfs.h"
#include "forms/document/formdata/import/fdf_scripts.h"
#include "forms/document/formdata/import/field_merge.h"
#include "forms/document/formdata/import/waiting_imports.h"
#include "forms/document/pageview/annot_focus.h"
#include "forms/document/xfa_form/above/form_data.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/loading/former_state.h"
#include "forms/document/xfa_form/mirror/shown_use.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/calculation_pause.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/values/count_guard.h"
#include "forms/util/web/web_urls.h"
#include "forms/xfa/form/model/scoped.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

// How deep imports may start one another by their scripts.
constexpr std::int32_t maxNestedImports = 8;

// Callers treat these differently: ImportFDFIntoDoc returns true for valuesAndFlags alone, while
// ImportReceivedFDF accepts anything but declined.
enum class Outcome { valuesAndFlags, more, declined };

// What a server says may be of any length, and somebody is to read it.
CAS::Text beginningOf(const CAS::Text& text)
{
    constexpr std::size_t longest = 5000;
    if (text.utf16Length() <= longest)
        return text;
    CAS::Text beginning;
    // A cut between the two halves of a surrogate pair would leave half a character. If unit 4999,
    // the last to be kept, is a first half (0xD800 to 0xDBFF), the text ends one unit earlier.
    const bool splitsCharacter = (text.units()[longest - 1] & 0xFC00) == 0xD800;
    beginning.setFromUnicode(text.units().substr(0, longest - splitsCharacter));
    beginning.append(CAS::Text::fromBytes("..."));
    return beginning;
}

// Serves one import of one FDF. It keeps a reference to the options, which must outlive it.
// Approval is undecided at first only if the origin is to be checked and is known; otherwise it is
// given from the start.
class FDFImport {
public:
    // `whole` is what is imported again after a later approval: the data, or its envelope.
    FDFImport(
        ViewDoc view, PDDoc document, CosDoc data, SharedFDF whole, const FDFImportOptions& options)
        : view_{view}
        , document_{document}
        , data_{data}
        , whole_{std::move(whole)}
        , options_{options}
        , trust_{options.checkOrigin && !options.origin.isEmpty() ? undecided : allowed}
    {
    }

    Outcome run(ImportBudget& budget)
    {
        // The count is static because a script of one import can start another, which has its own
        // FDFImport. The guard holds the count for as long as this run lasts.
        static std::int32_t depth = 0;
        const CountGuard nesting{&depth};
        if (depth > maxNestedImports)
            RaiseFormDataError(FormDataError::badFDF);
        const WaitCursor cursor;
        // Scripts in annotations are asked about before anything has been touched, so a refusal
        // here leaves the document as it was.
        if (trust_ == undecided && FDFAnnotsHaveScripts(data_) && !isTrusted(true))
            return Outcome::declined;
        // A copy, because those who are notified may put another document in its place. This
        // import stays with its own.
        PDDoc named = document_;
        if (const WillImportAnswer answer = BroadcastFDFWillImport(true, named, data_);
            !answer.mayImport)
            return answer.isVetoed ? Outcome::declined : Outcome::valuesAndFlags;

        const CosObj fdf = RequireFDFDict(data_);
        // The check is left out when the data bring no fields, so that FDF with merely a status or
        // scripts can pass.
        if (const CosObj fields = Cos.getDictEntry(fdf, "Fields"_atom);
            IsArray(fields) && Cos.getArrayLength(fields) > 0)
            RequireFieldsWithValues(document_);
        const CosObj scripts = Cos.getDictEntry(fdf, "JavaScript"_atom);
        // The question is put only if there are scripts. A refusal also bars the fields further
        // down, as trust_ is then refused.
        const bool runsScripts = IsDict(scripts) && isTrusted(true);
        if (runsScripts) {
            // The former state has to be taken before the document scripts are installed, or they
            // would seem to have been there already. Their cost is charged to the budget before
            // installing, too.
            before_.emplace(document_);
            for (const CosObj script : GetArrayItems(Cos.getDictEntry(scripts, "Doc"_atom)))
                budget.spendOn(script, true);
            InstallFDFDocScripts(document_, Cos.getDictEntry(scripts, "Doc"_atom));
            RunFDFScript(document_, Cos.getDictEntry(scripts, "Before"_atom));
        }
        // If the caller gives his own collection, the notes go there and ownMisfits stays empty.
        ImportMisfits ownMisfits;
        ImportMisfits& misfits = options_.misfits ? *options_.misfits : ownMisfits;
        FieldMerge merge{document_, document_, data_, budget, misfits};
        merge.origin = options_.origin.utf8();
        // Declared outside the condition, because merge keeps a pointer to it until the end. A
        // source made from options_.file takes precedence over options_.source.
        std::optional<SourceForm> source;
        merge.source = options_.source;
        if (options_.file)
            merge.source = &source.emplace(GetIdentityOfNamedForm(fdf), *options_.file, document_);
        merge.removesAskForm = options_.keptFile != nullptr;
        if (const CosObj fields = Cos.getDictEntry(fdf, "Fields"_atom);
            IsArray(fields) && trust_ != refused)
            apply(merge, fields);
        if (merge.source && !merge.source->isNamed())
            misfits.compareTexts(document_);
        if (options_.checkOrigin || options_.tellsOfRefusedValues)
            ownMisfits.tell(view_, options_.isOwnFile ? ImportedBy::person : ImportedBy::script);
        const bool hadStatus = showStatus(fdf);
        // These scripts run once the values are in and can see them, unlike Before, which ran
        // ahead of the merge.
        if (runsScripts) {
            RunFDFScript(document_, Cos.getDictEntry(scripts, "After"_atom));
            RunFDFScript(document_, Cos.getDictEntry(scripts, "AfterPermsReady"_atom));
        }
        // Compared only now, so that what the last scripts have changed is noted as well.
        if (before_)
            before_->noteChanges(misfits);
        if (options_.isOwnFile || options_.checkOrigin)
            ownMisfits.tellOfChanges(view_);
        // The data are kept anew where the status was shown or an address for the answer is given.
        // With a kept file, the entry just dealt with is removed first, so importing that file
        // does not repeat it.
        if (!IsNull(merge.askFormList()))
            answerAskForm(fdf, merge.askFormList());
        else if (hadStatus)
            tryHost([&] { keepInFile(); });

        // A refusal counts as declined even if the status has been shown, and so no step is
        // recorded.
        if (trust_ == refused)
            return Outcome::declined;
        return merge.isPlain() ? Outcome::valuesAndFlags : Outcome::more;
    }

private:
    // Moves from undecided to one of the others once and then stays there.
    enum Trust { undecided, allowed, refused };

    // Scripts are asked about first, so that one question will do.
    bool isTrusted(bool hasScripts)
    {
        // The first answer holds for the rest of the import, so nobody is asked twice.
        if (trust_ != undecided)
            return trust_ == allowed;
        // A file of one's own needs no question unless it has scripts. The function given last is
        // the one that goes on after a later approval, and it differs for an envelope, where the
        // data are just one part of the whole.
        const bool isAllowed = (options_.isOwnFile && !hasScripts)
            || RequestImportApproval(document_,
                {.origin = options_.origin, .destination = options_.destination, .data = whole_},
                hasScripts, whole_.get() == data_ ? ResumeFDFImportAfterTrust : ImportPendingFDF);
        trust_ = isAllowed ? allowed : refused;
        return isAllowed;
    }

    void apply(FieldMerge& merge, CosObj fields)
    {
        const xqRef<piDocumentContext> form = FindDocumentContext(document_, true);
        // Marks an XFA form as importing until the end of this method, also when an exception
        // leaves it.
        std::optional<Scoped<bool>> importing;
        if (form)
            importing.emplace(form->loading().isImporting, true);
        // Calculations are held back meanwhile, as otherwise they would work with a form in which
        // half of the values are still the old ones.
        WithoutCalculations(document_, [&] {
            const std::vector<FDFFieldEntry> entries = merge.listEntries(fields);
            // The entries are listed before the question, because whether they hold scripts
            // decides how it is put. Nothing has been merged if the answer is no.
            const bool hasScripts = CheckFDFFieldScripts(entries);
            if (trust_ != allowed && !isTrusted(hasScripts))
                return;
            // The former state is already there if the data had document scripts. Taking it again
            // would count what those have changed as old.
            if (hasScripts && !before_)
                before_.emplace(document_);
            // Rows that the data need must exist before the values are applied to them.
            if (form)
                merge.makeRows(*form, entries);
            merge.apply(entries);
            if (form)
                ShowFilledXFAFields(*form);
        });
    }

    bool showStatus(CosObj fdf)
    {
        const auto status = GetDictValueOfType(fdf, "Status"_atom, CosKind::string);
        if (!status)
            return false;
        // Without an origin the message is said to come from a file, otherwise from a server.
        CAS::Text message = MakeUIStringTextByKey(
            options_.origin.isEmpty() ? "$$$/Forms/Says/File" : "$$$/Forms/Says/Server");
        message.replaceCString("%1", beginningOf(CAS::Text::fromCosObject(*status)));
        CAVAlert{view_}.run(CAVAlert::note, AlertRecord::ok, message.handle());
        if (options_.keptFile)
            Cos.removeDictEntry(fdf, "Status"_atom);
        return true;
    }

    void keepInFile()
    {
        if (!options_.keptFile)
            return;
        // The file passes to the caller only after it has been written in full. If saving fails,
        // he is left with the empty one that importData has set.
        DataFile file = NewTempFile();
        SaveFDFToFile(data_, *file);
        *options_.keptFile = std::move(file);
    }

    // The answer holds passwords too.
    void answerAskForm(CosObj fdf, CosObj askedFor)
    {
        const CosObj target = Cos.getDictEntry(fdf, "AskFormURL"_atom);
        if (IsNull(target))
            return;
        // An error in sending ends in an alert and not in an exception, so the import itself still
        // counts as done.
        const std::int32_t error = tryHost([&] {
            const CAS::Text address;
            PDModel.getFileSpecText(PDModel.fileSpecFromCosObj(target), address.handle());
            if (options_.keptFile)
                Cos.removeDictEntry(fdf, "AskFormURL"_atom);
            // Comes before the address is checked, so the data are kept even if nothing may be
            // sent there.
            keepInFile();
            if (address.isEmpty() || !AreURLsAccessAllowed(document_, address, {}, false))
                return;
            // Holds just the fields that were asked for, also those without a value.
            const OwnedFDF answer = BuildFDF(view_, document_, askedFor, {.includeEmpty = true});
            const DataFile path = NewTempFile();
            CAS::File file = SaveFDFToFile(answer.get(), *path);
            // The file has just been written and is sent from its beginning.
            file.seek(0);
            SubmitToFileAddress(document_, address.utf8(), file, "application/vnd.fdf");
        });
        if (error)
            ShowHostErrorAlert(view_, error);
    }

    const ViewDoc view_;
    const PDDoc document_;
    const CosDoc data_;
    const SharedFDF whole_;
    const FDFImportOptions& options_;
    Trust trust_;
    std::optional<FormBeforeImport> before_; // for data with scripts
};

Outcome importData(ViewDoc view, PDDoc document, CosDoc data, SharedFDF whole,
    const FDFImportOptions& options, ImportBudget& budget)
{
    if (!document || !data)
        raiseHostError(errBadParameter);
    // Clears what a former import left, so that a file found here afterwards comes from this one.
    if (options.keptFile)
        options.keptFile->reset();
    // Begins before the import and is recorded after it. If the import is declined or raises an
    // error, nothing is recorded.
    XFAFormStep step(document);
    const Outcome outcome = FDFImport{view, document, data, std::move(whole), options}.run(budget);
    if (outcome != Outcome::declined)
        step.record();
    return outcome;
}

}

bool ImportFDFIntoDoc(
    ViewDoc view, PDDoc document, const SharedFDF& data, const FDFImportOptions& options)
{
    ImportBudget budget;
    return importData(view, document, data.get(), data, options, budget) == Outcome::valuesAndFlags;
}

bool MergeFDFIntoDoc(PDDoc document, const SharedFDF& data)
{
    return ImportFDFIntoDoc(nullptr, document, data);
}

bool ImportReceivedFDF(
    ViewDoc view, PDDoc document, const SharedFDF& data, const FDFImportOptions& options)
{
    // One budget serves all files of an envelope, so many small ones cannot together exceed what a
    // single one may use.
    ImportBudget budget;
    // The envelope is passed along as the whole, so a later approval imports all of it again and
    // not just the part that raised the question.
    const auto import = [&](CosDoc each) {
        return importData(view, document, each, data, options, budget) != Outcome::declined;
    };
    const std::optional<std::vector<CosObj>> embedded = ListEmbeddedFDFs(data.get());
    if (!embedded)
        return import(data.get());
    // Stops at the first file that is declined, and those before it stay imported. The opened file
    // lives until its import has returned.
    for (const CosObj file : *embedded)
        if (!import(OpenEmbeddedFDF(document, file, budget).get()))
            return false;
    return true;
}

WillImportAnswer BroadcastFDFWillImport(bool haveDocument, PDDoc& document, CosDoc data)
{
    // A veto includes the bit of goOn, so 3 has to be told apart before that bit is tested. A
    // result of 2 or 0 stops the import without being a veto, which run treats as success.
    constexpr std::uint32_t goOn = 1, veto = 3;
    FormsNotificationRecord record;
    record.document = document;
    record.dataDocument = data;
    record.result = goOn;
    BroadcastFormsNotification(
        haveDocument ? FormsNotification::FDFWillImportHaveDoc : FormsNotification::FDFWillImport,
        record);
    // Hands back the document, which may have been replaced during the notification.
    document = record.document;
    return {record.result != veto && (record.result & goOn), record.result == veto};
}

void EndEditBeforeImport(ViewDoc view)
{
    if (!view)
        return;
    if (HasFieldFocus(view))
        PeluView.clearSelection(view, true);
    CommitFocusedListBox(view);
}

bool ImportFDF(PDDoc document, CosDoc data)
{
    // A result other than zero means that importing is not permitted. This entry point checks it
    // itself, before any of the data are read.
    if (PDModel.checkDocPermission(document, permissionForm, importDataOperation, nullptr))
        raiseHostError(errNotPermitted);
    ImportBudget budget;
    // There is no view and no shared data here, so the import runs with the default options.
    return importData(nullptr, document, data, nullptr, {}, budget) == Outcome::valuesAndFlags;
}
