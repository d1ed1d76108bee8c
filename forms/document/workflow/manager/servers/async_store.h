#pragma once

#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/taken_files.h"
#include "forms/document/workflow/online/distribution_server.h"
#include "forms/host/files/file.h"
#include "pellumo/api/soap.h"

#include <map>
#include <memory>
#include <set>
#include <tuple>
#include <utility>
#include <vector>

class WorkflowStoreLock;

// What a collection has on its server when it ends, which goes with it.
struct WorkspaceFiles {
    std::set<std::string> seen; // the names, with times and sizes
    std::vector<ArrivedResponse> arrived; // that weren't seen before, and aren't in the data set
    PresentFiles answers; // all that were seen
    std::vector<CAS::Text> others; // people have put them where no answers belong
};

// What a workflow has on its server, and the viewer's nodes for that: the folder of the responses,
// or one response that is on its way there.
class CAsyncWFStore {
public:
    // The store of a form that the person has distributed, or is about to.
    explicit CAsyncWFStore(CAS::Cab settings);
    // The store of a form that he has returned; the id is that of his own record.
    explicit CAsyncWFStore(CAS::Text recipientId);
    ~CAsyncWFStore();
    CAsyncWFStore(const CAsyncWFStore&) = delete;
    CAsyncWFStore& operator=(const CAsyncWFStore&) = delete;

    // Puts the form on the server, with its folder for responses. False after an alert, and then
    // nothing of it is left there.
    bool distribute();
    bool openResponsesFolder(); // false after an alert
    // For others who collect these responses; false when it can't be stored.
    bool publishWorkflowInfo(const CAS::Cab& record);
    bool openWorkflowInfo(const CAS::Text& url); // which another person has published

    // Leaves the data to the viewer, which sends it there when it can. False when it doesn't take
    // it.
    bool submitResponse(CAS::File& data, const CAS::Text& url);
    void openSubmission(TrackerNode file); // one of an earlier run

    // Before its end: what others put there from now on is refused, and lies in no folder that is
    // about to go. False where the server can't do that; raises an error when nobody knows whether
    // it has.
    bool closeWorkspace();
    void reopenWorkspace(); // also after a run that has ended in between
    bool isWorkspaceGone() const; // somebody has deleted or moved it
    bool removeFromServer(); // false when the folder is still there
    void deleteRemoved(PDDoc dataSet); // the files of answers that have left it, on the server
    bool forgetDeleted(TrackerNode node); // whether it was one of those
    // Whether it is one of those, or one that has left the data set in an earlier run.
    bool isToBeDeleted(TrackerNode node, PDDoc dataSet) const;
    void restartSync();
    void close(); // its nodes go

    const CAS::Cab& settings() const { return server_->settings; }
    TrackerNode folderNode() const { return folder_; }
    TrackerNode infoNode() const { return info_; }
    bool isCompletionForStore(const TrackerNodeInfo& info) const; // not for the folder itself

    // Refreshing. Whoever waits for new responses hears of them once all are here.
    void beginRefresh(bool tellsOfNothingNew);
    // After true there is nothing new, and that is to be told.
    bool onFolderCompleted(std::int32_t childCount);
    bool isRefreshing() const { return baselineCount_ >= 0; }
    // Whether this program of the person's or another one is still fetching some files.
    bool areFilesComing() const;
    // True for the last one that comes for now.
    bool countArrival(TrackerNode node);

    // The responses that have come and aren't in the data set. After an error of the server, those
    // about which it was asked wait for the next time.
    std::vector<ArrivedResponse> scanResponsesFolder(PDDoc dataSet, std::int32_t& serverError);
    // Those that the last scan has missed, since there was no time to fetch them.
    std::int32_t countUnfetched() const { return unfetched_; }
    // Of those that the last scan has found, but for these: they aren't in the data set, and are
    // left in peace until the person asks for new ones.
    void forgetCopies(const std::vector<CAS::Text>& kept);
    void tryAgain() { setAside_.clear(); }
    // What somebody else has brought into the data set, and the record has counted, is not new.
    void noteCounted();
    // Copies what is new there into a folder of the caller's. False when it can't be had.
    bool fetchNew(PDDoc dataSet, const CAS::Path& folder, WorkspaceFiles& files);
    // What lies there and never comes in. Each is named once.
    struct StrayFiles {
        std::vector<CAS::Text> inFolders, refused;
        bool areTooMany = false; // folders; told once, and then not looked through any more
    };
    StrayFiles findStrayFiles();
    // What the server doesn't let this person read, once it has answered for all files.
    std::vector<CAS::Text> findUnreadableFiles(PDDoc dataSet);

    bool isImporting = false;
    // The form is going out, and its workflow gets a record next. Another program may change the
    // others meanwhile.
    bool awaitsRecord = false;
    std::set<std::string> toldReasons; // why responses are missing, as far as the person knows

private:
    std::string buildServerFolderUrl(const std::string& name) const;
    bool writeDestination(const std::string& url);
    bool addNodes(const char* rootUrn, const std::string& url, TrackerNode& node);
    void endRefresh();
    void reopenAbandoned(const std::string& infoURL) const;
    bool fetchMissing(const TakenFiles& taken); // true where some are on their way now
    void deleteFile(TrackerNode node); // what the server has refused for good stays
    FolderFile fileOf(TrackerNode node) const; // without a digest where nobody knows its bytes
    bool noteForgotten() const;
    void keepDigests(const std::vector<std::pair<TrackerNode, FolderFile>>& files) const;

    const std::unique_ptr<DocCtrWorkflow> server_; // null for a returned form
    CAS::Text workflowId_;
    TrackerNode root_ = noTrackerNode, group_ = noTrackerNode;
    TrackerNode folder_ = noTrackerNode, info_ = noTrackerNode;
    std::set<TrackerNode> deleted_; // by this store, while the server has them
    std::vector<std::pair<TrackerNode, FolderFile>> scanned_;
    std::set<std::pair<TrackerNode, std::int32_t>> setAside_; // with the times of their copies
    std::set<std::pair<TrackerNode, std::int32_t>> taken_; // with those, too
    // Of copies, which may be large, with their times and sizes.
    using Copy = std::tuple<TrackerNode, std::int32_t, std::uint64_t>;
    static std::string keyOf(const Copy& copy);
    mutable std::map<Copy, std::string> digests_;
    std::set<std::string> strayFiles_; // that were named
    bool hasTooManyFolders_ = false; // inside "Responses"
    std::unique_ptr<WorkflowStoreLock> closing_; // null unless the workspace is closed
    std::set<TrackerNode> fetchedAgain_; // that the data set has lost
    mutable TrackerNode awaited_ = noTrackerNode; // one of those that were still coming
    std::int32_t unfetched_ = 0;

    std::int32_t baselineCount_ = -1, expectedNew_ = -1, arrived_ = 0;
    std::set<TrackerNode> knownChildren_;
    bool tellsOfNothingNew_ = false;
};
