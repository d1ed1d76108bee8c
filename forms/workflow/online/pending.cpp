#include "forms/workflow/online/distribution_server.h"

// There is no online service.
std::unique_ptr<DocCtrWorkflow> MakeOnlineServiceWorkflow(CAS::Cab)
{
    return nullptr;
}
