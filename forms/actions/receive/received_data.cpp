#include "forms/actions/receive/received_data.h"

#include "forms/formdata/data_errors.h"
#include "forms/formdata/import/fdf_import.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/ui/dialogs/alert_boxes.h"
#include "pellumo/api/xfa.h"

SharedFDF OpenReceivedFDF(const CAS::Path& path, DataFormat format)
{
    OwnedFDF data;
    if (format == formatFDF)
        data = OpenFDFFile(path);
    else if (format == formatXFDF)
        data.reset(XFA.convertXMLFileToPDFTree(path.fileSystem(), path.handle()));
    if (!data)
        RaiseFormDataError(FormDataError::badFDF);
    return data;
}

bool AnnounceReceivedFDF(CosDoc data)
{
    PDDoc named = nullptr;
    return BroadcastFDFWillImport(false, named, data).mayImport;
}

void ReportReceivedDataError(ViewDoc view, std::int32_t error)
{
    if (ReportFDFOpenError(view, error))
        ShowHostErrorAlert(view, error);
}

void ReportDataNotHandled(ViewDoc view)
{
    CAVAlertEx{view}.runWithMessageId(CAVAlert::error, AlertRecord::ok, IDS_ERROR_SUBMIT_FAILED);
}
