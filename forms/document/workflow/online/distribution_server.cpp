#include "forms/document/workflow/online/distribution_server.h"

#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/support/server_places.h"
#include "forms/document/workflow/support/uri.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/strings/identifiers.h"
#include "pellumo/api/pelu_support.h"

namespace {

CAS::Path itemIn(CAS::Path folder, const CAS::Text& name)
{
    folder.fromFolderAndName(name.handle());
    return folder;
}

}

std::unique_ptr<DocCtrWorkflow> DocCtrWorkflow::make(CAS::Cab settings)
{
    switch (WorkflowTypeFromDriver(settings.getText("driver"))) {
    case WorkflowType::onlineService:
        return std::make_unique<FDDocCtrWorkflow>(std::move(settings));
    case WorkflowType::server:
        return std::make_unique<FDInternalSvrWorkflow>(std::move(settings));
    default:
        return nullptr;
    }
}

DocCtrWorkflow::DocCtrWorkflow(CAS::Cab ownSettings)
    : settings{std::move(ownSettings)}
{
}

void DocCtrWorkflow::setSetting(const char* key, const std::string& value)
{
    CAS::Text text = CAS::Text::fromUTF8(value);
    settings.putText(key, text);
}

CAS::Path DocCtrWorkflow::createFolderRelative(const std::string& name)
{
    const CAS::Path parent = workspace();
    CAS::Path folder
        = parent.hasPath() ? itemIn(parent, CAS::Text::fromBytes(name.c_str())) : CAS::Path{};
    return makeFolder(folder) ? folder : CAS::Path{};
}

bool DocCtrWorkflow::makeFolder(const CAS::Path& folder)
{
    if (!folder.hasPath())
        return false;
    std::int32_t refusal = 0;
    const std::int32_t error = tryHost(
        [&] { refusal = PeluSupport.createFolder(folder.fileSystem(), folder.handle(), false); });
    hostError = error ? error : refusal;
    if (!hostError)
        ShareServerItem(folder);
    return hostError == 0;
}

bool DocCtrWorkflow::deleteWorkspace()
{
    const CAS::Path folder = workspace();
    return getSetting("workspaceURL").isEmpty() || (folder.hasPath() && RemoveServerFolder(folder));
}

CAS::Path DocCtrWorkflow::workspace() const
{
    const std::string url = getSetting("workspaceURL").utf8();
    return url.empty() ? CAS::Path{} : PathOfServerURL(url);
}

// The id behind its name keeps forms of one name apart, and from folders of other people.
bool FDInternalSvrWorkflow::prepareWorkspace()
{
    const CAS::Path form = ParseRecordPath(getSetting("localPath"));
    const std::string server = getSetting("initiationURL").utf8();
    if (!form.hasPath() || server.empty())
        return false;
    std::string name = GetFileName(form).utf8();
    name.resize(std::min(name.rfind('.'), name.size()));
    const std::string url = URIAppendPath(server, URIEscape(name) + "_" + NewUniqueIdText().utf8());
    const CAS::Path folder = PathOfServerURL(url);
    PrepareShareFor(folder);
    const bool isMade = makeFolder(folder);
    if (isMade)
        setSetting("workspaceURL", url + "/");
    return isMade;
}

bool FDInternalSvrWorkflow::upload()
{
    const CAS::Path form = ParseRecordPath(getSetting("localPath"));
    const CAS::Path folder = workspace();
    if (!form.hasPath() || !folder.hasPath())
        return false;
    const CAS::Path shared = itemIn(folder, GetFileName(form));
    if (!CopyFileTo(form, shared, &hostError))
        return false;
    // People fill it in where it is, and save it there. The next one would get their answers.
    KeepServerItem(shared);
    return true;
}
