#include "forms/document/workflow/manager/servers/async_store.h"

#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/support/server_places.h"
#include "forms/document/workflow/support/uri.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/engine/base/unicode.h"
#include "forms/host/files/file.h"
#include "forms/host/files/folder_walker.h"
#include "forms/host/files/replacement.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/package/utf8_text.h"
#include "forms/util/files/file_names.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/pdf/cut_off.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/cab_entries.h"
#include "forms/util/web/header_cab.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/server_answers.h"
#include "pellumo/api/workflow_names.h"

#include <algorithm>
#include <sstream>

namespace {

constexpr const char* responsesFolder = "Responses";
constexpr const char* infoFolder = "WorkflowInfo";
constexpr const char* infoFile = "workflowInfo.xml";
constexpr const char* forgottenFiles = "forgottenFiles"; // their digests by name, in the record
constexpr const char* largeFiles = "largeFiles"; // the digests of their copies, in the record
constexpr std::int32_t isFetched = 200;

std::string withEndSlash(std::string url)
{
    return url.empty() || url.ends_with('/') ? url : url + '/';
}

// What the host lends of a node's children.
std::vector<TrackerNode> childrenOf(TrackerNode node)
{
    TrackerNodeInfo info;
    if (node == noTrackerNode || !SOAP.getTrackerNodeInfo(node, &info) || !info.children)
        return {};
    const HostMemory<TrackerNode> owned{info.children};
    return {info.children, info.children + info.childCount};
}

CAS::Path copyOf(TrackerNode node)
{
    return CAS::Path::own(
        PeluSupport.createPath(nullptr, "ResourceID"_atom, &node, nullptr), nullptr);
}

// Old archives and disks have names in Latin-1. Two files must not get one name.
CAS::Text textOfName(const std::string& bytes)
{
    if (pkg::isUTF8(bytes))
        return CAS::Text::fromUTF8(bytes);
    std::string text;
    for (const unsigned char c : bytes)
        AppendUTF8Char(text, c);
    return CAS::Text::fromUTF8(text);
}

// The last part of its address, as the file is called.
CAS::Text nameOf(TrackerNode node)
{
    const HostMemory<char> address{SOAP.getTrackerNodeUri(node)};
    const std::string whole = address ? address.get() : "";
    const std::string name = whole.substr(whole.rfind('/') + 1);
    return textOfName(URIUnescape(name).value_or(name));
}

std::int32_t statusOf(TrackerNode node)
{
    TrackerNodeInfo info;
    const bool isKnown = SOAP.getTrackerNodeInfo(node, &info);
    const HostMemory<TrackerNode> children{info.children};
    return isKnown ? info.status : trackerNoAnswerYet;
}

// Whether it has been in the data set before. Who takes one out of there takes it off the server.
bool hasCounted(const CAS::Text& workflowId, const CAS::Text& name)
{
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    const CAS::Cab known = record.handle() ? record.getCab("syncdDataList") : CAS::Cab{};
    return known.handle() && known.hasKey(EncodeNameChars(name.utf8()));
}

// "Responses/ann.pdf" for a file that a walker has found below the folder, in the bytes that it has
// there.
std::string nameBelow(const CAS::Path& folder, const CAS::Path& file)
{
    if (const std::string place = CAS::GetPlaceOnDisk(file); !place.empty())
        return place.substr(withEndSlash(CAS::GetPlaceOnDisk(folder)).size());
    const std::string start = withEndSlash(folder.getNameAsText(CAS::PathName::text).utf8());
    const std::string name = file.getNameAsText(CAS::PathName::text).utf8().substr(start.size());
    return URIUnescape(name).value_or(name);
}

// A file, or one in a folder of that kind.
bool isOfSystem(const std::string& path)
{
    std::istringstream parts{path};
    for (std::string part; std::getline(parts, part, '/');)
        if (isLeftBySystem(part))
            return true;
    return false;
}

bool canComeIn(const CAS::Path& file, const FileInfo& info)
{
    return info.fileSize <= longestServerFile && IsPlainServerFile(file);
}

// In the person's own record of the form.
void recordSubmission(
    const CAS::Text& recipientId, TrackerNode file, CWorkflowInfo::CSubmissionInfo::Status status)
{
    WorkflowStore& workflows = GetWorkflowStore();
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(recipientId);
        if (!record.handle())
            return;
        HeaderCab submission{";"};
        submission.entries().putText("time", CurrentDateText());
        submission.entries().putText("status", CAS::Text::fromInt(status));
        GetOrCreateCab(record, "submitHistory")
            .putText(static_cast<std::int32_t>(file), CAS::Text::fromUTF8(submission.serialize()));
        if (status == CWorkflowInfo::CSubmissionInfo::queued)
            record.putInt("submissionQueued", static_cast<std::int32_t>(file));
        workflows.commitStore();
    }
    workflows.notifyListeners(WorkflowEvent::changed, &recipientId);
}

}

namespace {

// A share that has ever had a collection is never empty, unless somebody has tidied it up. Where it
// isn't mounted, the folder for that would take the next one, and nobody else would find it.
bool mayBeAway(const std::string& url)
{
    const std::string start = withEndSlash(url);
    if (url.empty() || !IsServerShareEmpty(start))
        return false;
    bool isKnown = false;
    GetWorkflowStore().visitAllWorkflows([&](const CAS::Text& id) {
        isKnown = GetWorkflowStore()
                      .findWorkflowRecord(id)
                      .getText("workspaceURL")
                      .utf8()
                      .starts_with(start);
        return !isKnown;
    });
    return isKnown;
}

}

CAsyncWFStore::CAsyncWFStore(CAS::Cab settings)
    : server_{DocCtrWorkflow::make(std::move(settings))}
    , workflowId_{server_ ? server_->getSetting("workflowId") : CAS::Text{}}
{
}

CAsyncWFStore::CAsyncWFStore(CAS::Text recipientId)
    : workflowId_{std::move(recipientId)}
{
}

CAsyncWFStore::~CAsyncWFStore()
{
    if (SOAP && folder_ != noTrackerNode)
        SOAP.releaseTrackerNode(folder_);
}

std::string CAsyncWFStore::buildServerFolderUrl(const std::string& name) const
{
    if (!server_)
        return {};
    if (WorkflowTypeFromDriver(server_->getSetting("driver")) == WorkflowType::onlineService)
        return withEndSlash(server_->getSetting("responsesDirURL").utf8());
    const std::string workspace = withEndSlash(server_->getSetting("workspaceURL").utf8());
    return workspace.empty() ? workspace : workspace + name + "/";
}

bool CAsyncWFStore::distribute()
{
    const auto tellWhy = [&] {
        if (server_->hostError)
            ShowAlertWithType(
                nullptr, HTTPStatusText(StatusOfServerError(server_->hostError)), true);
    };
    if (!server_ || !SOAP)
        return false;
    if (const std::string share = server_->getSetting("initiationURL").utf8(); mayBeAway(share)) {
        constexpr int yes = 1;
        const CAS::Text question = MakeUIStringTextByKey("$$$/Dialogs/Distribution/EmptyShare");
        if (AskYesNo(nullptr, question, true) != yes)
            return false;
        MarkEmptyServerShare(share);
    }
    if (!server_->prepareWorkspace()) {
        tellWhy();
        return false;
    }
    const CAS::Path responses = server_->createFolderRelative(responsesFolder);
    bool isDone = false;
    if (!responses.hasPath()) {
        ShowAlertByCode(nullptr, IDS_ERROR_FAIL_CREATE_FOLDER_IN_WS);
    } else {
        const bool isOnline
            = WorkflowTypeFromDriver(server_->getSetting("driver")) == WorkflowType::onlineService;
        if (isOnline)
            server_->setSetting("responsesDirURL", ServerURLOfPath(responses));
        isDone = writeDestination(
                     server_->getSetting(isOnline ? "responsesDirURL" : "workspaceURL").utf8())
            && server_->upload() && server_->shareFiles() && openResponsesFolder();
    }
    if (!isDone) {
        tellWhy();
        server_->deleteWorkspace();
        server_->settings.removeKey("workspaceURL");
        if (group_ != noTrackerNode)
            close();
    }
    return isDone;
}

// People's viewers read in the form where its responses go.
bool CAsyncWFStore::writeDestination(const std::string& url)
{
    const std::int32_t error = tryHost([&] {
        const FormFile form{ParseRecordPath(server_->getSetting("localPath"))};
        DocFormState* state = GetOpenDocuments().getDocStateForDocument(form.get());
        if (!state)
            raiseHostError(errGeneral);
        state->setWorkflowText("destUrl", CAS::Text::fromUTF8(url));
        PDModel.saveDoc(form.get(), appendChanges, nullptr, nullptr);
    });
    if (error)
        ShowErrorAlertByCode(nullptr, IDS_ERROR_FAIL_UPDATE_METADATA, error);
    return !error;
}

bool CAsyncWFStore::addNodes(const char* rootUrn, const std::string& url, TrackerNode& node)
{
    if (!SOAP || url.empty())
        return false;
    const std::string groupUrn = std::string{rootUrn} + "/" + workflowId_.utf8();
    root_ = SOAP.findTrackerGroup(rootUrn);
    group_ = SOAP.findTrackerNode(groupUrn.c_str());
    if (group_ == noTrackerNode)
        group_ = SOAP.addTrackerNode(
            root_, CAS::Text::fromUTF8(groupUrn).handle(), 0, TrackerNodeKind::group);
    node = SOAP.findTrackerNode(url.c_str());
    const bool isNew = node == noTrackerNode;
    if (isNew && group_ != noTrackerNode)
        node = SOAP.addTrackerNode(
            group_, CAS::Text::fromUTF8(url).handle(), 0, TrackerNodeKind::remote);
    if (node == noTrackerNode) {
        ShowAlertByCode(nullptr, IDS_ERROR_CREATE_RESOURCE);
        return false;
    }
    SOAP.acquireTrackerNode(node);
    if (isNew)
        SOAP.setTrackerNodeFlag(node, 1);
    return true;
}

bool CAsyncWFStore::openResponsesFolder()
{
    if (!addNodes(WorkflowGroup::initiated, buildServerFolderUrl(responsesFolder), folder_))
        return false;
    server_->setSetting(
        "ResourceGroupUri", std::string{WorkflowGroup::initiated} + "/" + workflowId_.utf8());
    return true;
}

bool CAsyncWFStore::openWorkflowInfo(const CAS::Text& url)
{
    reopenAbandoned(url.utf8());
    if (!addNodes(WorkflowGroup::initiated, url.utf8(), info_))
        return false;
    SOAP.setTrackerNodeFlag(info_, 0); // an earlier attempt may have failed
    return true;
}

bool CAsyncWFStore::publishWorkflowInfo(const CAS::Cab& record)
{
    TempFilePath file;
    const std::int32_t error = tryHost([&] {
        if (const std::int32_t failure = file.createEmpty(CAS::Text::fromBytes(infoFile)))
            raiseHostError(failure);
        CAS::File output;
        output.open(file.path(), fileOpenWrite | fileOpenCreate);
        const ByteStream stream = PeluSupport.openFileWriteStream(output.handle(), 0);
        ASExtra.writeCabToStream(record.handle(), stream);
        PeluSupport.closeStream(stream);
    });
    const CAS::Path folder
        = error || !server_ ? CAS::Path{} : server_->createFolderRelative(infoFolder);
    if (!folder.hasPath())
        return false;
    CAS::Path target = folder;
    target.fromFolderAndName(CAS::Text::fromBytes(infoFile).handle());
    if (!CopyFileTo(file.path(), target))
        return false;
    server_->setSetting("workflowInfoURL", ServerURLOfPath(target));
    return true;
}

// Returning a form

bool CAsyncWFStore::submitResponse(CAS::File& data, const CAS::Text& url)
{
    if (!SOAP)
        return false;
    const std::string groupUrn = std::string{WorkflowGroup::submit} + "/" + workflowId_.utf8();
    root_ = SOAP.findTrackerGroup(WorkflowGroup::submit);
    group_ = SOAP.findTrackerNode(groupUrn.c_str());
    if (group_ == noTrackerNode)
        group_ = SOAP.addTrackerNode(
            root_, CAS::Text::fromUTF8(groupUrn).handle(), 0, TrackerNodeKind::group);
    const TrackerNode file = group_ == noTrackerNode
        ? noTrackerNode
        : SOAP.addTrackerNode(group_, url.handle(), 0, TrackerNodeKind::group);
    if (file == noTrackerNode) {
        ShowAlertByCode(nullptr, IDS_ERROR_CREATE_RESOURCE);
        return false;
    }
    openSubmission(file);
    // The same answer may be waiting already, and another program sending it.
    FileInfo info;
    const bool isThere = copyOf(file).getItemInfo(info) && info.exists && info.fileSize > 0;
    bool isWhole = isThere;
    const std::int32_t error = tryHost([&] {
        if (!isThere) {
            CAS::File copy;
            copy.open(copyOf(file), fileOpenRead | fileOpenWrite | fileOpenCreate);
            isWhole
                = CAS::File::copyContents(data, copy) && PeluSupport.flushFile(copy.handle()) == 0;
            copy.close();
        }
        if (!isWhole)
            return;
        recordSubmission(workflowId_, file, CWorkflowInfo::CSubmissionInfo::queued);
        SOAP.setTrackerNodeFlag(file, 0);
    });
    if (!error && isWhole)
        return true;
    // The copy goes first: on a full disk it leaves room to write that nothing was sent.
    if (!isThere)
        tryHost([&] { close(); });
    tryHost([&] { recordSubmission(workflowId_, file, CWorkflowInfo::CSubmissionInfo::refused); });
    if (error)
        raiseHostError(error);
    return false;
}

void CAsyncWFStore::openSubmission(TrackerNode file)
{
    folder_ = file;
    SOAP.acquireTrackerNode(file);
    root_ = SOAP.findTrackerGroup(WorkflowGroup::submit);
    group_ = SOAP.findTrackerNode(
        (std::string{WorkflowGroup::submit} + "/" + workflowId_.utf8()).c_str());
}

// Ending

namespace {

constexpr const char* closedMark = "isWorkspaceClosed"; // in the record

std::string closedWorkspace(std::string url)
{
    url.pop_back();
    return url + ".closed/";
}

bool isMarkedAsClosed(const CAS::Text& workflowId)
{
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    return record.handle() && record.getBool(closedMark, false);
}

bool markAsClosed(const CAS::Text& workflowId, bool isClosed)
{
    CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    return record.handle() && tryHost([&] {
        record.putBool(closedMark, isClosed);
        GetWorkflowStore().commitStore();
    }) == 0;
}

}

// Its person had given the collection up for want of the response file, which is there again.
void CAsyncWFStore::reopenAbandoned(const std::string& infoURL) const
{
    const std::string place = std::string{"/"} + infoFolder + "/" + infoFile;
    if (!infoURL.ends_with(place))
        return;
    const std::string url = infoURL.substr(0, infoURL.size() - place.size() + 1);
    if (IsServerFolderGone(url))
        MoveServerFolder(PathOfServerURL(closedWorkspace(url)), PathOfServerURL(url));
}

bool CAsyncWFStore::closeWorkspace()
{
    const std::string url = withEndSlash(server_->getSetting("workspaceURL").utf8());
    if (WorkflowTypeFromDriver(server_->getSetting("driver")) != WorkflowType::server
        || url.empty())
        return false;
    closing_ = std::make_unique<WorkflowStoreLock>(); // or another program would reopen it
    const std::string closed = closedWorkspace(url);
    if (markAsClosed(workflowId_, true)
        && MoveServerFolder(PathOfServerURL(url), PathOfServerURL(closed))) {
        server_->setSetting("workspaceURL", closed);
        return true;
    }
    // The server may have done it all the same, and only its answer is lost.
    reopenWorkspace();
    closing_.reset();
    if (isMarkedAsClosed(workflowId_))
        raiseHostError(errGeneral);
    return false;
}

void CAsyncWFStore::reopenWorkspace()
{
    if (!isMarkedAsClosed(workflowId_))
        return;
    const WorkflowStoreLock lock;
    if (!isMarkedAsClosed(workflowId_)) // its end was under way
        return;
    const std::string url = withEndSlash(
        GetWorkflowStore().findWorkflowRecord(workflowId_).getText("workspaceURL").utf8());
    server_->setSetting("workspaceURL", url);
    const CAS::Path open = PathOfServerURL(url);
    if (MoveServerFolder(PathOfServerURL(closedWorkspace(url)), open) || open.isFolder())
        markAsClosed(workflowId_, false);
    closing_.reset();
}

bool CAsyncWFStore::isWorkspaceGone() const
{
    const std::string url = withEndSlash(server_ ? server_->getSetting("workspaceURL").utf8() : "");
    return !url.empty() && IsServerFolderGone(url) && IsServerFolderGone(closedWorkspace(url));
}

bool CAsyncWFStore::removeFromServer()
{
    if (server_ && !server_->deleteWorkspace()) {
        reopenWorkspace();
        return false;
    }
    close();
    return true;
}

void CAsyncWFStore::close()
{
    if (folder_ != noTrackerNode) {
        SOAP.releaseTrackerNode(folder_);
        SOAP.removeTrackerNode(group_, folder_);
    }
    // Other responses to the same form may still be on their way.
    if (group_ != noTrackerNode && childrenOf(group_).empty())
        SOAP.removeTrackerNode(root_, group_);
    root_ = group_ = folder_ = info_ = noTrackerNode;
    closing_.reset();
    endRefresh();
}

FolderFile CAsyncWFStore::fileOf(TrackerNode node) const
{
    FolderFile file{.name = nameOf(node)};
    const CAS::Path copy = copyOf(node);
    FileInfo info;
    if (copy.getItemInfo(info) && info.exists) {
        // The copy has the time of the server's file.
        file.seen = ToAnswerTime(info.hasCreationTime ? info.creationTime : info.modificationTime);
        file.hasStayed = taken_.contains({node, file.seen});
    } else {
        file.hasStayed = statusOf(node) == isFetched;
        const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId_);
        const CAS::Cab digests = record.handle() ? record.getCab(forgottenFiles) : CAS::Cab{};
        if (digests.handle() && file.hasStayed)
            file.digest = digests.getText(EncodeNameChars(file.name.utf8())).utf8();
        return file;
    }
    const Copy key{node, file.seen, info.fileSize};
    std::string& digest = digests_[key];
    if (const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId_);
        digest.empty() && record.handle())
        digest = record.getCab(largeFiles).getText(keyOf(key)).utf8();
    if (digest.empty())
        tryHost([&] { digest = DigestFolderFile(copy); }); // it may just have gone
    file.digest = digest;
    return file;
}

void CAsyncWFStore::deleteRemoved(PDDoc dataSet)
{
    const TakenFiles taken{dataSet};
    for (const TrackerNode node : childrenOf(folder_))
        if (!deleted_.contains(node) && taken.find(fileOf(node)) == TakenFiles::State::hasLeft)
            deleteFile(node);
}

// Where a backup of the data set was put back, or a copy is used in turn, it lacks what has come in
// since. A crash may have left a copy empty. Once is enough for one that can't be had any more.
bool CAsyncWFStore::fetchMissing(const TakenFiles& taken)
{
    bool areMissing = false;
    for (const TrackerNode node : childrenOf(folder_)) {
        FileInfo copy;
        const bool isHere = copyOf(node).getItemInfo(copy) && copy.exists && copy.fileSize > 0;
        if (isHere || statusOf(node) != isFetched || deleted_.contains(node))
            continue;
        const FolderFile file = fileOf(node);
        if (isLeftBySystem(file.name.utf8()) || taken.find(file) != TakenFiles::State::isNew
            || !fetchedAgain_.insert(node).second)
            continue;
        SOAP.setTrackerNodeFlag(node, 0);
        areMissing = true;
    }
    return areMissing;
}

void CAsyncWFStore::deleteFile(TrackerNode node)
{
    if (const std::int32_t status = statusOf(node); status != isFetched && !mayTakeLater(status))
        return;
    deleted_.insert(node);
    SOAP.setTrackerNodeState(node, TrackerNodeState::forgotten); // or it would count as deleted
    SOAP.setTrackerNodeState(node, TrackerNodeState::deleted);
}

bool CAsyncWFStore::isToBeDeleted(TrackerNode node, PDDoc dataSet) const
{
    return deleted_.contains(node)
        || (dataSet && TakenFiles{dataSet}.find(fileOf(node)) == TakenFiles::State::hasLeft);
}

bool CAsyncWFStore::forgetDeleted(TrackerNode node)
{
    // Instead of one that was replaced meanwhile, the new one is here.
    if (!deleted_.erase(node) || copyOf(node).isFile())
        return false;
    SOAP.removeTrackerNode(folder_, node);
    return true;
}

void CAsyncWFStore::restartSync()
{
    if (folder_ == noTrackerNode)
        return;
    const HostMemory<char> address{SOAP.getTrackerNodeUri(folder_)};
    if (address)
        SOAP.restartTrackerUri(address.get(), 1);
}

bool CAsyncWFStore::isCompletionForStore(const TrackerNodeInfo& info) const
{
    if (info.flags & 1 || folder_ == noTrackerNode)
        return false;
    return server_ ? SOAP.isTrackerNodeDescendant(folder_, info.node, 0) : info.node == folder_;
}

// Refreshing

void CAsyncWFStore::beginRefresh(bool tellsOfNothingNew)
{
    tellsOfNothingNew_ |= tellsOfNothingNew;
    if (folder_ == noTrackerNode || isRefreshing())
        return;
    const std::vector<TrackerNode> children = childrenOf(folder_);
    knownChildren_ = {children.begin(), children.end()};
    baselineCount_ = static_cast<std::int32_t>(children.size());
    expectedNew_ = -1;
    arrived_ = 0;
    SOAP.setTrackerNodeFlag(folder_, 0);
}

bool CAsyncWFStore::onFolderCompleted(std::int32_t childCount)
{
    if (!isRefreshing())
        return false;
    if (childCount > baselineCount_) {
        expectedNew_ = childCount - baselineCount_;
        return false;
    }
    endRefresh();
    return std::exchange(tellsOfNothingNew_, false);
}

bool CAsyncWFStore::countArrival(TrackerNode node)
{
    if (expectedNew_ < 1)
        return false;
    const bool isNew = !knownChildren_.contains(node);
    arrived_ += isNew;
    if (!(isNew && arrived_ == expectedNew_) && areFilesComing())
        return false;
    endRefresh();
    return true;
}

bool CAsyncWFStore::areFilesComing() const
{
    const auto isComing = [&](TrackerNode node) {
        return statusOf(node) == trackerNoAnswerYet && !deleted_.contains(node);
    };
    // The last one comes last, and this is asked at each, of which there may be thousands.
    if (SOAP.isTrackerNodeDescendant(folder_, awaited_, 0) && isComing(awaited_))
        return true;
    const std::vector<TrackerNode> files = childrenOf(folder_);
    const auto last = std::find_if(files.rbegin(), files.rend(), isComing);
    awaited_ = last == files.rend() ? noTrackerNode : *last;
    return awaited_ != noTrackerNode;
}

void CAsyncWFStore::endRefresh()
{
    baselineCount_ = expectedNew_ = -1;
    arrived_ = 0;
    knownChildren_.clear();
}

// Collecting

namespace {

// Whether a newer file is on its way here that takes the place of half a one: its connection broke,
// and it was sent again.
bool isBeingMended(TrackerNode node, const CAS::Text& name)
{
    const std::int32_t status = statusOf(node);
    return (status == trackerNoAnswerYet || status == comesNextTime)
        && (IsReturnedForm(name) ? IsCutOff(copyOf(node)) : IsDataCutOff(copyOf(node)));
}

}

std::vector<ArrivedResponse> CAsyncWFStore::scanResponsesFolder(
    PDDoc dataSet, std::int32_t& serverError)
{
    std::vector<ArrivedResponse> responses;
    scanned_.clear();
    unfetched_ = 0;
    const TakenFiles taken{dataSet};
    if (fetchMissing(taken)) // they come in with the others, in the order of all
        return responses;
    const CAS::Path folder = PathOfServerURL(buildServerFolderUrl(responsesFolder));
    std::vector<std::pair<TrackerNode, FolderFile>> files;
    PresentFiles present;
    for (const TrackerNode node : childrenOf(folder_)) {
        const FolderFile& file = files.emplace_back(node, fileOf(node)).second;
        present.emplace(file.digest, IdOfResponse(file.name));
    }
    keepDigests(files);
    for (const auto& [node, file] : files) {
        if (deleted_.contains(node) || isLeftBySystem(file.name.utf8()))
            continue;
        const CAS::Path copy = copyOf(node);
        const TakenFiles::State state = taken.find(file);
        if (state == TakenFiles::State::hasLeft) {
            deleteFile(node);
        } else if (copy.isFile()) {
            if (file.digest.empty() || setAside_.contains({node, file.seen})
                || isBeingMended(node, file.name))
                continue;
            const bool isNew = state == TakenFiles::State::isNew;
            std::string known;
            const std::int32_t error = tryHost([&] {
                if (isNew)
                    known = taken.findRenamed(file, folder, present);
            });
            if (error) {
                serverError = error;
                continue;
            }
            SOAP.setTrackerNodeState(node, TrackerNodeState::taken);
            scanned_.emplace_back(node, file);
            taken_.emplace(node, file.seen);
            if (isNew)
                responses.push_back({file.name, copy, known});
        } else if (const std::int32_t status = statusOf(node); status == comesNextTime
                   || (status == isFetched && state == TakenFiles::State::isNew)) {
            ++unfetched_;
        }
    }
    return responses;
}

std::string CAsyncWFStore::keyOf(const Copy& copy)
{
    const auto [node, seen, size] = copy;
    std::ostringstream key;
    key << node << '-' << seen << '-' << size;
    return key.str();
}

// Reading a large file takes seconds, which it would in every run for as long as it lies there. Of
// files that have gone, nothing is kept.
void CAsyncWFStore::keepDigests(const std::vector<std::pair<TrackerNode, FolderFile>>& files) const
{
    constexpr std::uint64_t large = 10'000'000;
    std::set<std::pair<TrackerNode, std::int32_t>> copies;
    std::set<std::string> names;
    for (const auto& [node, file] : files) {
        copies.emplace(node, file.seen);
        names.insert(IdOfResponse(file.name));
    }
    std::erase_if(digests_, [&](const auto& known) {
        return !copies.contains({std::get<0>(known.first), std::get<1>(known.first)});
    });
    tryHost([&] { // on a full disk they are read again
        const WorkflowStoreLock lock;
        CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId_);
        if (!record.handle())
            return;
        CAS::Cab digests = CAS::Cab::create();
        for (const auto& [copy, digest] : digests_)
            if (std::get<2>(copy) >= large)
                digests.putText(keyOf(copy), CAS::Text::fromUTF8(digest));
        const CAS::Cab known = record.getCab(largeFiles);
        bool isChanged = known.handle() ? !ASExtra.cabsEqual(known.handle(), digests.handle())
                                        : digests.numKeys() > 0;
        if (isChanged)
            record.putCab(largeFiles, std::move(digests));
        CAS::Cab refused = record.getCab(refusedFilesInRecord);
        for (const std::string& file : CollectCabKeys(refused.handle()))
            if (!names.contains(file.substr(0, file.find('-')))) {
                refused.removeKey(file);
                isChanged = true;
            }
        if (isChanged)
            GetWorkflowStore().commitStore();
    });
}

void CAsyncWFStore::forgetCopies(const std::vector<CAS::Text>& kept)
{
    std::set<std::string> names;
    for (const CAS::Text& name : kept)
        names.insert(name.utf8());
    std::erase_if(scanned_, [&](const auto& scanned) {
        const auto& [node, file] = scanned;
        const bool isKept = names.contains(file.name.utf8());
        if (isKept)
            setAside_.emplace(node, file.seen);
        return isKept;
    });
    // What can't be noted, on a full disk, is kept until it can.
    if (!scanned_.empty() && noteForgotten())
        for (const auto& [node, file] : scanned_)
            SOAP.setTrackerNodeState(node, TrackerNodeState::forgotten);
    scanned_.clear();
}

// What lies on the server is known without its copy, too: another state of the data set may lack
// it, and an answer that leaves the data set takes with it the file that it was, and no other one.
bool CAsyncWFStore::noteForgotten() const
{
    const std::int32_t error = tryHost([&] {
        const WorkflowStoreLock lock;
        CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId_);
        if (!record.handle())
            return;
        CAS::Cab digests = GetOrCreateCab(record, forgottenFiles);
        std::set<std::string> names;
        for (const TrackerNode node : childrenOf(folder_))
            names.insert(EncodeNameChars(nameOf(node).utf8()));
        for (const std::string& name : CollectCabKeys(digests.handle()))
            if (!names.contains(name))
                digests.removeKey(name);
        for (const auto& [node, file] : scanned_)
            digests.putText(EncodeNameChars(file.name.utf8()), CAS::Text::fromUTF8(file.digest));
        GetWorkflowStore().commitStore();
    });
    return !error;
}

void CAsyncWFStore::noteCounted()
{
    const auto isWaiting = [](TrackerNode node) {
        return statusOf(node) == trackerNoAnswerYet || copyOf(node).isFile();
    };
    for (const TrackerNode node : childrenOf(folder_))
        if (isWaiting(node) && hasCounted(workflowId_, nameOf(node)))
            SOAP.setTrackerNodeState(node, TrackerNodeState::taken);
}

bool CAsyncWFStore::fetchNew(PDDoc dataSet, const CAS::Path& folder, WorkspaceFiles& files)
{
    files.arrived.clear();
    // The online service has other things of its own in the workspace.
    const bool isOnline
        = WorkflowTypeFromDriver(server_->getSetting("driver")) == WorkflowType::onlineService;
    const CAS::Path source
        = PathOfServerURL(isOnline ? buildServerFolderUrl(responsesFolder)
                                   : withEndSlash(server_->getSetting("workspaceURL").utf8()));
    if (FileInfo info; !source.hasPath() || !source.getItemInfo(info) || !info.exists)
        return false;
    const std::string inResponses = isOnline ? "" : std::string{responsesFolder} + "/";
    const std::string ownFiles[]
        = {server_->getSetting("formFileName").utf8(), std::string{infoFolder} + "/" + infoFile};
    const TakenFiles taken{dataSet};
    std::set<std::string> stayed;
    for (const TrackerNode node : childrenOf(folder_))
        if (const FolderFile file = fileOf(node); file.hasStayed)
            stayed.insert(file.name.utf8());
    std::vector<std::pair<FolderFile, CAS::Path>> arrived;
    CAS::FolderWalker walker;
    for (bool more = walker.start(source.fileSystem(), source.handle()); more;
         more = walker.next()) {
        const FileInfo& info = walker.currentInfo();
        const CAS::Path path{walker.currentItem(), source.fileSystem()};
        const std::string name = nameBelow(source, path);
        const std::string time = CAS::Time{info.modificationTime}.toString();
        if (info.kind || isOfSystem(name) || std::ranges::find(ownFiles, name) != std::end(ownFiles)
            || !files.seen.insert(name + "/" + time + "/" + std::to_string(info.fileSize)).second)
            continue;
        const CAS::Text whole = textOfName(name);
        if (!name.starts_with(inResponses) || name.find('/', inResponses.size()) != name.npos
            || !canComeIn(path, info)) {
            files.others.push_back(whole);
            continue;
        }
        FolderFile file{.name = textOfName(name.substr(inResponses.size()))};
        CAS::Path copy = folder;
        copy.fromFolderAndName(CAS::Text::fromInt(std::ssize(files.seen)).handle());
        bool isCopied = false;
        std::int32_t error = 0;
        for (int tries = 0; tries < 3 && copy.hasPath() && !isCopied; ++tries)
            isCopied = CopyFileTo(path, copy, &error);
        if (!isCopied && error && !mayTakeLater(StatusOfServerError(error))) {
            files.others.push_back(whole);
            continue;
        }
        if (!isCopied)
            return false;
        file.digest = DigestFolderFile(copy);
        file.hasStayed = stayed.contains(file.name.utf8());
        files.answers.emplace(file.digest, IdOfResponse(file.name));
        if (taken.find(file) == TakenFiles::State::isNew)
            arrived.emplace_back(std::move(file), copy);
    }
    if (walker.isCutShort())
        return false;
    const CAS::Path responses = PathOfServerURL(buildServerFolderUrl(responsesFolder));
    for (const auto& [file, copy] : arrived)
        files.arrived.push_back(
            {file.name, copy, taken.findRenamed(file, responses, files.answers)});
    return true;
}

CAsyncWFStore::StrayFiles CAsyncWFStore::findStrayFiles()
{
    StrayFiles found;
    const CAS::Path source = PathOfServerURL(buildServerFolderUrl(responsesFolder));
    if (!source.hasPath() || hasTooManyFolders_)
        return found;
    CAS::FolderWalker walker;
    for (bool more = walker.start(source.fileSystem(), source.handle()); more;
         more = walker.next()) {
        const FileInfo& info = walker.currentInfo();
        const CAS::Path path{walker.currentItem(), source.fileSystem()};
        const std::string name = nameBelow(source, path);
        const bool isInFolder = name.find('/') != name.npos;
        if (!info.kind && !isOfSystem(name) && (isInFolder || !canComeIn(path, info))
            && strayFiles_.insert(name).second)
            (isInFolder ? found.inFolders : found.refused).push_back(textOfName(name));
    }
    found.areTooMany = hasTooManyFolders_ = walker.isCutShort();
    return found;
}

std::vector<CAS::Text> CAsyncWFStore::findUnreadableFiles(PDDoc dataSet)
{
    std::vector<CAS::Text> found;
    if (areFilesComing())
        return {};
    for (const TrackerNode node : childrenOf(folder_)) {
        const std::int32_t status = statusOf(node);
        if (status == trackerNoAnswerYet)
            return {};
        if (isFileRefused(status) && !isToBeDeleted(node, dataSet))
            found.push_back(nameOf(node));
    }
    std::erase_if(
        found, [&](const CAS::Text& name) { return !strayFiles_.insert(name.utf8()).second; });
    return found;
}
