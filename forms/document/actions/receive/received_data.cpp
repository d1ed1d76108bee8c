#include "forms/document/actions/receive/received_data.h"

#include "forms/document/formdata/import/fdf_import.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "pellumo/api/xfa.h"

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
