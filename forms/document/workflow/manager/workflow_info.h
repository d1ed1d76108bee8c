#pragma once

#include "forms/host/values/cab.h"
#include "forms/host/values/host_time.h"

#include <functional>
#include <optional>
#include <vector>

// One form that the person has distributed or received, read out of its record in the store. The
// record is only borrowed: the view is good until the store is read anew or the record removed.
//
// What a record lacks reads as 0, an empty text or, for dates, nothing. Dates are stored as
// CAS::Time writes them.
class CWorkflowInfo {
public:
    enum Role { initiated = 1, received = 2 };
    enum State { active = 1, ended = 2, unreachable = 3 };

    struct CUserInfo {
        CAS::Text name;
        CAS::Text email;
    };
    struct CServerInfo {
        CAS::Text name;
        CAS::Text error; // the last one; empty when there is none
        std::int32_t numErrors = 0;
    };
    struct CSubmissionInfo {
        enum Status { accepted = 0, queued = 1, refused = 2 };
        std::int32_t status = accepted;
        std::optional<HostTimeRec> time;
    };
    struct CRecipientInfo {
        CUserInfo user;
        std::int32_t numTotalResponses = 0;
        std::optional<HostTimeRec> lastResponseTime;
    };

    explicit CWorkflowInfo(CAS::Cab record)
        : record_(std::move(record))
    {
    }

    CAS::Text getWorkflowId() const { return record_.getText("workflowId"); }
    Role getUserRole() const;
    State getState() const;
    CAS::Text getStatusText() const; // empty unless there is something to say
    std::int32_t getDriverType() const; // a WorkflowType
    bool isOnlineServiceWorkflow() const;
    std::int32_t getDistributionMethod() const; // 1 to 3, or 0
    std::int32_t getAccessLevel() const; // of the online service, else 0
    bool allowsAnonymous() const { return record_.getBool("allowAnonymous", false); }
    bool isSuspended() const { return record_.getBool("suspended", false); }
    // Somebody else has sent the form, which lies elsewhere, and nothing here says to whom: members
    // can read what the server has of a workflow.
    bool isOfColleague() const { return !record_.hasKey("localPath"); }

    CAS::Text getFormFileName() const { return record_.getText("formFileName"); }
    CAS::Text getFormFilePath() const; // or its address
    CAS::Text getDataSetPath() const { return record_.getText("dataSetPath"); }
    CAS::Text getDataSetName() const;
    // "dataCollectionState" as the data set itself has it; it is read again once its file changes.
    std::int32_t getDataCollectionState() const;
    CAS::Text getWorkspaceURL() const { return record_.getText("workspaceURL"); }
    std::optional<CServerInfo> getServerInfo(); // none where there is no server

    CUserInfo getInitiator() const;
    std::optional<HostTimeRec> getSentDate() const;
    std::optional<HostTimeRec> getRoleDate() const; // when it was sent or received
    std::optional<HostTimeRec> getLastUpdateDate() const;
    std::optional<HostTimeRec> getLastFormOpenTime() const;

    // Everybody who has answered or was invited, until the routine answers false.
    void enumerateResponses(const std::function<bool(const CRecipientInfo&)>& routine) const;
    std::int32_t getNumRespondents() const; // without the anonymous ones
    std::int32_t getNumResponses() const { return record_.getInt("numResponses", 0); }
    std::int32_t getNumNewResponses() const { return record_.getInt("numNewResponses", 0); }
    std::vector<CSubmissionInfo> getSubmitHistory() const;

    CAS::Text getTrackerFolder() const { return record_.getText("trackerFolder"); }
    void setTrackerFolder(const CAS::Text& folder); // an empty name takes it out of its folder

private:
    std::optional<HostTimeRec> getDate(const char* key) const;

    CAS::Cab record_;
};

// Anonymous responses are gathered under this key, which is also their entry in a list of invitees.
inline constexpr char anonymousRespondent[] = "zzzid";
// The key of a respondent among the "responses" of a record, and back to his address.
std::string RespondentKey(const CAS::Text& email);
CAS::Text RespondentAddress(const std::string& key);
// The same for all ways to write a name: with capitals, other blanks, or letters in several parts.
CAS::Text FoldName(const CAS::Text& name);

// Present in the form in which records have dates.
CAS::Text CurrentDateText();
CAS::Text MakeRecordDate(const HostTimeRec& time);
// Nothing for an empty text.
std::optional<HostTimeRec> ParseRecordDate(const CAS::Text& text);

struct RecordedResponse {
    CAS::Text id; // in the data set
    CAS::Text name, email; // of the respondent
    CAS::Text date; // of a record; empty when it isn't known
};
// Counts each response once, also when it was taken out of the data set and comes again. False when
// all were known.
bool CountResponses(CAS::Cab& record, const std::vector<RecordedResponse>& responses);
// Responses count for those from whom they are now. False when nothing has changed.
bool CorrectSenders(CAS::Cab& record, const std::vector<RecordedResponse>& responses);

// The record of a received form has the workflow's id with "_rcp" behind it.
CAS::Text MakeRecipientWorkflowId(const CAS::Text& workflowId);
CAS::Text GetPlainWorkflowId(const CAS::Text& id); // without that

// Files, as records name them.
CAS::Text MakeRecordPath(const CAS::Path& path);
CAS::Path ParseRecordPath(const CAS::Text& text);

// The WorkflowType of the text "driver". Records and settings without one are given that of e-mail.
std::int32_t WorkflowTypeFromDriver(const CAS::Text& driver);
std::int32_t GetWorkflowType(CAS::Cab& record);
// Whether letters bring the form itself, and not its address.
bool IsFormAttached(const CAS::Cab& record);

// The form's copy on a server of the person's; empty for a workflow without one.
CAS::Text MakeFormLink(const CAS::Cab& record, const CAS::Text& fileName);
// Whether the path is that copy's.
bool IsServerFormCopy(const CAS::Cab& record, const CAS::Text& path);
// By which name the workflows of one server are counted; empty without a server.
CAS::Text GetWorkflowServerName(const CAS::Text& workspaceURL);
