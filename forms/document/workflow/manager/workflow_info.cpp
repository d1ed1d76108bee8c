/*
 * Turns the raw entries of a stored workflow record into typed answers, and holds the rules by
 * which such entries are written and read back. CWorkflowInfo looks its values up in the borrowed
 * cab at each call and keeps no copies; only the state read from data set files is remembered, in
 * a table that all views share. The free functions handle ids, dates, paths, drivers and links,
 * and the class uses several of them, so both sides agree on the format. Two members also write:
 * getServerInfo fills in a missing server name, and setTrackerFolder commits the store and tells
 * its listeners.
 */
#include "forms/document/workflow/manager/workflow_info.h"

#include "forms/document/workflow/manager/data_set_place.h"
#include "forms/document/workflow/online/online_service.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/support/uri.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/strings/unicode_text.h"
#include "forms/util/values/cab_entries.h"
#include "forms/util/web/header_cab.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/workflow_names.h"
#include "system/replacement.h"

#include <unicode/normalizer2.h>

#include <unordered_map>

namespace {

// MakeRecipientWorkflowId appends this and GetPlainWorkflowId cuts it off. Stored ids contain it,
// so another text here would no longer match them.
constexpr const char* recipientMark = "_rcp";

// What data sets said of their collection when they were last read.
struct CollectionState {
    // The file's version when the state was read; the state holds only as long as the file still
    // has this version.
    os::Replacement::Version file;
    std::int32_t state = 0;
};
// Lives outside CWorkflowInfo because views come and go with the store's records, while opening a
// data set again for each of them would be slow.
std::unordered_map<std::string, CollectionState> collectionStates;

// Opens the data set to ask for its state. The answer is 0 when the file can't be opened, fails
// while being read or isn't a data set of this workflow.
std::int32_t readCollectionState(const CAS::Path& path, const CAS::Text& workflowId)
{
    std::int32_t state = 0;
    tryHost([&] {
        const PDDoc dataSet = PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true);
        // The path comes from a record, and another document may lie there by now, so its own
        // entries must name this workflow before its state counts.
        if (IsInWorkflow(dataSet, workflowId, WorkflowState::dataSet))
            state = GetOpenDocuments().getDocStateForDocument(dataSet)->getWorkflowInt(
                "dataCollectionState");
        PDModel.closeDoc(dataSet);
    });
    return state;
}

bool endsWithSlash(const CAS::Text& text)
{
    return text.units().ends_with(u'/');
}

}

CWorkflowInfo::Role CWorkflowInfo::getUserRole() const
{
    // Any number above 1 reads as received. A missing one, 0 or a negative number reads as
    // initiated.
    return record_.getInt("userRole", initiated) > initiated ? received : initiated;
}

CWorkflowInfo::State CWorkflowInfo::getState() const
{
    // A record without a state counts as active.
    return static_cast<State>(record_.getInt("state", active));
}

CAS::Text CWorkflowInfo::getStatusText() const
{
    // Two independent remarks, joined by a comma when both apply. For the first, the mere presence
    // of "submissionQueued" counts, whatever its value.
    CAS::Text status;
    if (record_.hasKey("submissionQueued"))
        status = MakeUIStringText(IDS_SHAREDWF_FORM_BEING_SENT);
    if (getState() == ended) {
        if (!status.isEmpty())
            status.append(CAS::Text::fromBytes(", "));
        status.append(MakeUIStringText(IDS_SHAREDWF_WORKFLOW_ENDED));
    }
    return status;
}

std::int32_t CWorkflowInfo::getDriverType() const
{
    return WorkflowTypeFromDriver(record_.getText("driver"));
}

bool CWorkflowInfo::isOnlineServiceWorkflow() const
{
    return getDriverType() == WorkflowType::onlineService;
}

std::int32_t CWorkflowInfo::getDistributionMethod() const
{
    const std::int32_t method = record_.getInt("distributionMethod", 0);
    // A number outside 1 to 3 is treated like a missing one, so callers need to handle only four
    // cases.
    return method >= 1 && method <= 3 ? method : 0;
}

std::int32_t CWorkflowInfo::getAccessLevel() const
{
    // An "accessLevel" in the record of another type of workflow is ignored.
    return isOnlineServiceWorkflow() ? record_.getInt("accessLevel", 0) : 0;
}

// Tries the forms of a location in turn: nothing stored, the copy on the person's server, an
// address, and last a file path, which is converted for display.
CAS::Text CWorkflowInfo::getFormFilePath() const
{
    const CAS::Text stored = record_.getText("formFilePath");
    if (stored.isEmpty())
        return stored;
    // Must come before the test for "://": the server copy is stored as a path, yet callers are to
    // get its link. The test of the type spares mail workflows the comparison.
    if (getDriverType() != WorkflowType::email && IsServerFormCopy(record_, stored))
        return MakeFormLink(record_, record_.getText("formFileName"));
    // An address is returned as it stands, since ParseRecordPath expects a file path.
    if (stored.utf8().find("://") != std::string::npos)
        return stored;
    return ParseRecordPath(stored).getNameAsText(CAS::PathName::text);
}

CAS::Text CWorkflowInfo::getDataSetName() const
{
    return GetFileName(ParseRecordPath(getDataSetPath()));
}

// Opens the data set only when its file has changed since the last reading. Otherwise the
// remembered state is returned, which may be the 0 of a reading that failed.
std::int32_t CWorkflowInfo::getDataCollectionState() const
{
    const CAS::Path path = ParseRecordPath(getDataSetPath());
    if (!path.hasPath())
        return 0;
    const auto version
        = os::Replacement::versionOf(path.getNameAsText(CAS::PathName::posix).utf8());
    // Without a file of some size there is nothing to open, and nothing is remembered either.
    if (version.size == 0)
        return 0;
    // The id is part of the key because the state depends on the workflow asked for as well as on
    // the file. The reference stays valid if the table grows during the reading, as unordered_map
    // doesn't move its elements.
    CollectionState& known = collectionStates[getWorkflowId().utf8() + getDataSetPath().utf8()];
    if (known.file != version)
        known = {version, readCollectionState(path, getWorkflowId())};
    return known.state;
}

// Not const, because a server name worked out from the workspace address is put into the record
// for the next call. This doesn't commit the store.
std::optional<CWorkflowInfo::CServerInfo> CWorkflowInfo::getServerInfo()
{
    CServerInfo server;
    server.name = record_.getText("serverName");
    if (server.name.isEmpty()) {
        server.name = GetWorkflowServerName(getWorkspaceURL());
        if (server.name.isEmpty())
            return std::nullopt;
        record_.putText("serverName", server.name);
    }
    server.numErrors = record_.getInt("numServerErrors", 0);
    if (server.numErrors > 0)
        server.error = record_.getText("serverError");
    // Errors count only together with a text to show: a record with numServerErrors 2 and no
    // serverError gives 0.
    if (server.error.isEmpty())
        server.numErrors = 0;
    return server;
}

CWorkflowInfo::CUserInfo CWorkflowInfo::getInitiator() const
{
    return {record_.getText("initiatorName"), record_.getText("initiatorEmail")};
}

// A missing key reads as an empty text, which ParseRecordDate turns into no date.
std::optional<HostTimeRec> CWorkflowInfo::getDate(const char* key) const
{
    return ParseRecordDate(record_.getText(key));
}

std::optional<HostTimeRec> CWorkflowInfo::getSentDate() const
{
    return getDate("sentDate");
}

std::optional<HostTimeRec> CWorkflowInfo::getRoleDate() const
{
    return getDate(getUserRole() == initiated ? "sentDate" : "receiveDate");
}

std::optional<HostTimeRec> CWorkflowInfo::getLastUpdateDate() const
{
    return getDate("lastUpdateDate");
}

std::optional<HostTimeRec> CWorkflowInfo::getLastFormOpenTime() const
{
    return getDate("lastFormOpenTime");
}

// The keys are the encoded addresses of the respondents, so an address is decoded from its key and
// not read from the entry.
void CWorkflowInfo::enumerateResponses(
    const std::function<bool(const CRecipientInfo&)>& routine) const
{
    const CAS::Cab responses = record_.getCab("responses");
    for (const std::string& key : CollectCabKeys(responses.handle())) {
        const CAS::Cab response = responses.getCab(key);
        CRecipientInfo recipient;
        const bool isAnonymous = key == anonymousRespondent;
        recipient.user.name = isAnonymous ? MakeUIStringText(IDS_SHAREDWF_ANONYMOUS_USER)
                                          : response.getText("name");
        // The anonymous entry's key is a fixed word and no encoded address, so its e-mail stays
        // empty.
        if (!isAnonymous)
            recipient.user.email = RespondentAddress(key);
        recipient.numTotalResponses = response.getInt("numTotalResps", 0);
        // Somebody invited who hasn't answered has a total of 0 and gets no time.
        if (recipient.numTotalResponses > 0)
            recipient.lastResponseTime = ParseRecordDate(response.getText("lastRespTime"));
        if (!routine(recipient))
            return;
    }
}

std::int32_t CWorkflowInfo::getNumRespondents() const
{
    const CAS::Cab responses = record_.getCab("responses");
    const std::int32_t count = responses.numKeys();
    // All anonymous responses share one key, which is taken off: three keys, one of them "zzzid",
    // give 2.
    return count > 0 && responses.hasKey(anonymousRespondent) ? count - 1 : count;
}

std::vector<CWorkflowInfo::CSubmissionInfo> CWorkflowInfo::getSubmitHistory() const
{
    std::vector<CSubmissionInfo> history;
    for (const CAS::Text& entry : CollectCabTexts(record_.getCab("submitHistory").handle())) {
        // Each entry is one text of pairs parted by semicolons, from which the status and the time
        // are taken.
        HeaderCab pairs{";"};
        pairs.parse(entry.utf8());
        history.push_back({pairs.entries().getText("status").toInt(),
            ParseRecordDate(pairs.entries().getText("time"))});
    }
    return history;
}

void CWorkflowInfo::setTrackerFolder(const CAS::Text& folder)
{
    WorkflowStore& store = GetWorkflowStore();
    // Copied before the lock is taken, because the id must outlast this view. After that point no
    // member may be used.
    const CAS::Text id = getWorkflowId();
    {
        // Taking the lock may end this view: the store may have been written meanwhile.
        const WorkflowStoreLock lock;
        // Looked up afresh under the lock, as record_ may be out of date. If the workflow has gone
        // meanwhile, nothing is written and nobody is notified.
        CAS::Cab record = store.findWorkflowRecord(id);
        if (!record.handle())
            return;
        record.putText("trackerFolder", folder);
        store.commitStore();
    }
    // Stands outside the block so that the listeners run after the lock has been released.
    store.notifyListeners(WorkflowEvent::changed, &id);
}

std::string RespondentKey(const CAS::Text& email)
{
    return email.isEmpty() ? anonymousRespondent : EncodeNameChars(email.utf8(), true);
}

CAS::Text RespondentAddress(const std::string& key)
{
    return CAS::Text::fromUTF8(DecodeNameChars(key));
}

// Meant for comparing names, not for showing them. ICU folds case and compatible letters first,
// then each run of blanks becomes one space and those at the ends go: "  Ann   LEE " becomes "ann
// lee".
CAS::Text FoldName(const CAS::Text& name)
{
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* folding = icu::Normalizer2::getNFKCCasefoldInstance(error);
    const icu::UnicodeString text = icu::UnicodeString::fromUTF8(name.utf8());
    const icu::UnicodeString letters = folding ? folding->normalize(text, error) : text;
    std::u16string folded;
    for (std::int32_t i = 0; i < letters.length(); ++i)
        if (!IsUnicodeSpace(letters[i]))
            folded += letters[i];
        else if (!folded.empty() && folded.back() != u' ')
            folded += u' ';
    if (folded.ends_with(u' '))
        folded.pop_back();
    CAS::Text result;
    result.setFromUnicode(folded);
    return result;
}

CAS::Text CurrentDateText()
{
    CAS::Time now;
    now.setToNow();
    return CAS::Text::fromBytes(now.toString().c_str());
}

CAS::Text MakeRecordDate(const HostTimeRec& time)
{
    return CAS::Text::fromBytes(CAS::Time{time}.toString().c_str());
}

std::optional<HostTimeRec> ParseRecordDate(const CAS::Text& text)
{
    if (text.isEmpty())
        return std::nullopt;
    CAS::Time time;
    time.setFromString(text.utf8().c_str());
    return time.getRecord();
}

CAS::Text MakeRecipientWorkflowId(const CAS::Text& workflowId)
{
    return CAS::Text::concat(workflowId, CAS::Text::fromBytes(recipientMark));
}

CAS::Text GetPlainWorkflowId(const CAS::Text& id)
{
    const std::string whole = id.utf8();
    // For "ab12_rcp" the mark is found at 4, which leaves "ab12". Without a mark, find gives npos
    // and substr returns the whole id.
    return CAS::Text::fromUTF8(whole.substr(0, whole.find(recipientMark)));
}

CAS::Text MakeRecordPath(const CAS::Path& path)
{
    return path.getNameAsText(CAS::PathName::display);
}

CAS::Path ParseRecordPath(const CAS::Text& text)
{
    CAS::Path path;
    // An empty text leaves the path unset, which getDataCollectionState detects with hasPath.
    if (!text.isEmpty())
        path.fromText(text.handle(), CAS::PathSyntax::deviceIndependent);
    return path;
}

std::int32_t WorkflowTypeFromDriver(const CAS::Text& driver)
{
    const std::string name = driver.utf8();
    // Any driver that is neither empty, e-mail nor the online service counts as a server,
    // including names not known here.
    return name.empty() || name == WorkflowDriver::email ? WorkflowType::email
        : name == WorkflowDriver::onlineService          ? WorkflowType::onlineService
                                                         : WorkflowType::server;
}

// Unlike WorkflowTypeFromDriver, this writes the e-mail driver into a record that has none, so the
// record must be one that may change.
std::int32_t GetWorkflowType(CAS::Cab& record)
{
    if (record.getText("driver").isEmpty())
        record.putText("driver", CAS::Text::fromBytes(WorkflowDriver::email));
    return WorkflowTypeFromDriver(record.getText("driver"));
}

bool IsFormAttached(const CAS::Cab& record)
{
    constexpr std::int32_t asAttachment = 1;
    return WorkflowTypeFromDriver(record.getText("driver")) == WorkflowType::email
        || record.getInt("distributionMethod", 0) == asAttachment;
}

// Joins the workspace and the file name with exactly one added slash where it is missing:
// "//host/forms" and "a.pdf" give "//host/forms/a.pdf". Without a workspace the link is empty.
CAS::Text MakeFormLink(const CAS::Cab& record, const CAS::Text& fileName)
{
    CAS::Text link = record.getText("workspaceURL");
    if (link.isEmpty())
        return link;
    if (!endsWithSlash(link))
        link.append(CAS::Text::fromChar('/'));
    // A workspace without a scheme is a plain path, in which escaped characters would name a
    // different file. Only addresses get the escaped name.
    if (link.utf8().find("://") == std::string::npos) {
        link.append(fileName);
        return link;
    }
    CAS::Text escaped = CAS::Text::fromUTF8(URIEscape(fileName.utf8()));
    link.append(escaped);
    return link;
}

// Compares the path with the place where the copy would lie. Web addresses are ruled out first,
// since a file path can't match them.
bool IsServerFormCopy(const CAS::Cab& record, const CAS::Text& path)
{
    const CAS::Text workspace = record.getText("workspaceURL");
    if (WorkflowTypeFromDriver(record.getText("driver")) != WorkflowType::server
        || workspace.isEmpty() || workspace.utf8().find("http://") != std::string::npos
        || workspace.utf8().find("https://") != std::string::npos)
        return false;
    CAS::Text place = MakeFormLink(record, record.getText("formFileName"));
    // A converted SMB address may lack the leading slash that stored paths have, so
    // "host/forms/a.pdf" becomes "/host/forms/a.pdf" before the comparison.
    if (ConvertSMBURLToPath(place) && !place.units().starts_with(u'/'))
        place = CAS::Text::concat(CAS::Text::fromChar('/'), place);
    return path.compare(place) == 0;
}

CAS::Text GetWorkflowServerName(const CAS::Text& workspaceURL)
{
    CAS::Text name;
    // All addresses of the online service share one fixed name, so its workflows are counted
    // together whatever their host.
    if (IsOnlineServiceURL(workspaceURL.utf8()))
        name = CAS::Text::fromBytes(OnlineServiceName);
    else if (!workspaceURL.isEmpty())
        GetServerNameFromURL(workspaceURL.utf8(), name);
    return name;
}
