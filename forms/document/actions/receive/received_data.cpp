/*
 * Opens received data as FDF, asks the listeners about it and runs the import of an answer within
 * limits. TakeAnswer encloses the rest of the work: it catches host errors and turns them into a
 * result that the caller reports.
 */
#include "forms/document/actions/receive/received_data.h"

#include "forms/document/formdata/import/fdf_import.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/xfa.h"
#include "system/work_limit.h"

SharedFDF OpenReceivedFDF(const CAS::Path& path, DataFormat format)
{
    if (format == formatFDF)
        return OpenFDFFile(path);
    return OwnedFDF{XFA.convertXMLFileToPDFTree(path.fileSystem(), path.handle())};
}

bool AnnounceReceivedFDF(CosDoc data)
{
    PDDoc named = nullptr;
    return BroadcastFDFWillImport(false, named, data).mayImport;
}

void ReportDataNotHandled(ViewDoc view)
{
    CAVAlert{view}.runWithMessageId(CAVAlert::error, AlertRecord::ok, IDS_ERROR_SUBMIT_FAILED);
}

std::int32_t TakeAnswer(const std::function<void()>& take)
{
    const os::WorkLimit limit;
    ESHFT.beginAnswerOfStranger();
    // Errors are caught here, so the end call below is reached and pairs with the begin call
    // above.
    const std::int32_t error = tryHost(take);
    if (ESHFT.endAnswerOfStranger())
        ShowAlertText(nullptr, MakeUIStringTextByKey("$$$/Dialogs/ImportData/Stopped"));
    // An error raised by `take` itself goes first; a passed limit counts only when there was none.
    return error || !limit.isPassed() ? error : errOutOfMemory;
}
