/*
 * Holds data back, per document, until their origin is allowed, and resumes the import when the
 * host calls back. RequestImportApproval either agrees at once or stores the record with the
 * routine that is to resume it; that routine hands itself to TakePendingImport, which gives the
 * record out once. Approvals are kept by origin and kind of data until ForgetPendingImports erases
 * the document's entry.
 */
#include "forms/document/formdata/import/waiting_imports.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/xml_data_import.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/web/web_urls.h"
#include "pellumo/api/pelu_view.h"

#include <map>
#include <set>

namespace {

using Question = std::pair<std::string, bool>; // an origin, and whether for scripts too

struct Approvals {
    std::optional<PendingImport> waiting;
    ApprovalRoutine routine = nullptr; // of the one that waits
    bool waitsForScripts = false;
    // The host may yet call back for any of these, more than once, and doesn't say for which.
    std::set<Question> notAllowedAtOnce;
    std::set<Question> approved;
};

// Never destroyed: at exit the host may be gone.
std::map<PDDoc, Approvals>& GetPendingImportMap()
{
    static auto& documents = *new std::map<PDDoc, Approvals>;
    return documents;
}

void importWaitingFDF(PDDoc document, ApprovalRoutine routine, decltype(ImportFDFIntoDoc) import)
{
    const std::optional<PendingImport> record = TakePendingImport(document, routine);
    if (!record || !record->data)
        return;
    const ViewDoc view = PeluView.findViewDoc(document);
    ReportImportError(view, tryHost([&] {
        import(view, document, record->data,
            {.checkOrigin = true, .origin = record->origin, .destination = record->destination});
    }));
}

}

bool RequestImportApproval(
    PDDoc document, PendingImport record, bool hasScripts, ApprovalRoutine routine)
{
    const Question question{record.origin.utf8(), hasScripts};
    Approvals& before = GetPendingImportMap()[document];
    before.waiting.reset();
    // An approval that includes scripts also covers data without them, but not the other way
    // round.
    if (before.approved.contains(question) || before.approved.contains({question.first, true})
        || RequestURLAccess(
            document, record.origin, hasScripts, makeCallback(routine), record.destination))
        return true;
    // Looked up again, since the entry behind `before` may have been erased while the host was
    // asking.
    Approvals& approvals = GetPendingImportMap()[document]; // anything may happen during a question
    approvals.notAllowedAtOnce.insert(question);
    approvals.waiting = std::move(record);
    approvals.routine = routine;
    approvals.waitsForScripts = hasScripts;
    return false;
}

std::optional<PendingImport> TakePendingImport(PDDoc document, ApprovalRoutine routine)
{
    const auto found = GetPendingImportMap().find(document);
    // The routine tells whose record waits: a callback for a routine other than the stored one
    // leaves the record in place.
    if (found == GetPendingImportMap().end() || !found->second.waiting
        || found->second.routine != routine)
        return std::nullopt;
    Approvals& approvals = found->second;
    PendingImport record = *std::exchange(approvals.waiting, std::nullopt);
    const Question question{record.origin.utf8(), approvals.waitsForScripts};
    // In doubt the host is asked again: it remembers what the person has said.
    if (approvals.notAllowedAtOnce.size() > 1
        && !RequestImportApproval(document, record, question.second, routine))
        return std::nullopt;
    // Not through `approvals`, which the question above may have made invalid.
    GetPendingImportMap()[document].approved.insert(question);
    return record;
}

void ForgetPendingImports(PDDoc document)
{
    GetPendingImportMap().erase(document);
}

void ResumeFDFImportAfterTrust(PDDoc document)
{
    // The routine passes its own address, which must be the one that the record was stored with.
    importWaitingFDF(document, ResumeFDFImportAfterTrust, ImportFDFIntoDoc);
}

void ImportPendingFDF(PDDoc document)
{
    importWaitingFDF(document, ImportPendingFDF, ImportReceivedFDF);
}

void ImportPendingXFAData(PDDoc document)
{
    // A record without a file is used up as well, but imports nothing.
    if (const auto record = TakePendingImport(document, ImportPendingXFAData);
        record && record->file)
        ReportImportError(PeluView.findViewDoc(document),
            tryHost([&] { ImportXDPDataIntoDoc(document, *record->file); }));
}
