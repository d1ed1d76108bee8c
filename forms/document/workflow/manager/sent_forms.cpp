#include "forms/document/workflow/manager/sent_forms.h"

#include "forms/document/workflow/store/store_files.h"
#include "forms/document/workflow/support/server_places.h"
#include "forms/host/tables/host_calls.h"

CAS::Path PlaceOfSentForm(const CAS::Text& workflowId)
{
    constexpr std::int32_t ofUser = 0, dataFolder = 0;
    CAS::Path place;
    if (place.fromHostFolder(ofUser, dataFolder, true) != 0)
        return {};
    place.appendNameString("SentForms");
    if (!place.isFolder() && !place.createFolder(true))
        return {};
    place.appendNameString(EncodeStoreKey(workflowId.utf8()) + ".pdf");
    return place;
}

void KeepSentForm(const CAS::Text& workflowId, const CAS::Path& form)
{
    if (const CAS::Path place = PlaceOfSentForm(workflowId);
        place.hasPath() && !CopyFileTo(form, place))
        ForgetSentForm(workflowId);
}

void ForgetSentForm(const CAS::Text& workflowId)
{
    if (CAS::Path place = PlaceOfSentForm(workflowId); place.hasPath() && place.isFile())
        tryHost([&] { place.removeFile(); });
}
