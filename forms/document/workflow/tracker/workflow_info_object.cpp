#include "forms/document/workflow/tracker/workflow_info_object.h"

#include "forms/document/scripts/objects/script_aggregates.h"
#include "forms/document/scripts/objects/script_call.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/state/idle_task.h"
#include "forms/document/workflow/tracker/tracker_values.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/values/cagg.h"
#include "forms/util/web/url_escape.h"
#include "pellumo/api/soap.h"
#include "pellumo/api/workflow_names.h"

#include <algorithm>

namespace {

constexpr const char* infoKey = "FormWorkflowID";
constexpr const char* aggregateKey = "AggregateFormWorkflow";
constexpr std::int32_t refreshDelay = 240; // in ticks

std::u16string takeText(HostText text)
{
    return std::u16string{CAS::Text::own(text).units()};
}

// What the tracker shows.
struct ShownPage {
    std::u16string section;
    std::u16string item;
    TrackerNode node = noTrackerNode;

    static ShownPage now()
    {
        if (!SOAP)
            return {};
        return {takeText(SOAP.getShownTrackerSection()), takeText(SOAP.getShownTrackerItem()),
            SOAP.getShownTrackerNode()};
    }
    friend bool operator==(const ShownPage&, const ShownPage&) = default;
};

// An object that a script gave, until the engine wants it back.
class HeldHandler {
public:
    HeldHandler() = default;
    HeldHandler(const HeldHandler&) = delete;
    HeldHandler& operator=(const HeldHandler&) = delete;
    ~HeldHandler() { hold(nullptr); }

    void hold(ScriptObject object)
    {
        if (object)
            ESHFT.holdObject(object);
        if (const ScriptObject former = std::exchange(object_, object))
            ESHFT.releaseObject(former);
    }
    ScriptObject get() const { return object_; }

private:
    ScriptObject object_ = nullptr;
};

template <class Record, const char* const& key> Record* recordOf(ScriptObject object)
{
    return static_cast<Record*>(ESHFT.getPrivateData(object, key));
}

template <class Record, const char* const& key> bool finalize(ScriptObject object)
{
    delete recordOf<Record, key>(object);
    ESHFT.setPrivateData(object, key, nullptr);
    return true;
}

template <class Record, const char* const& key> void setHandler(ScriptCall& call)
{
    ScriptObject handler = nullptr;
    call.parse({{"oHandler", handler}});
    Record* record = recordOf<Record, key>(call.object());
    if (!record)
        FailScriptCall(ScriptError::wrongType);
    record->handler.hold(handler);
}

// One workflow

class CFormWorkflowInfoRecord {
public:
    explicit CFormWorkflowInfoRecord(const CAS::Text& workflowId)
        : workflowId(workflowId)
    {
        GetWorkflowStore().addListener(onWorkflowChanged, this);
    }
    ~CFormWorkflowInfoRecord() { GetWorkflowStore().removeListener(onWorkflowChanged, this); }

    const CAS::Text workflowId;
    HeldHandler handler; // nothing is called on it

private:
    static void onWorkflowChanged(WorkflowEvent event, const CAS::Text*, void* clientData)
    {
        auto& record = *static_cast<CFormWorkflowInfoRecord*>(clientData);
        if (event == WorkflowEvent::changed)
            record.refresh_.schedule(refreshDelay, [&record] {
                if (record.shown_.node != noTrackerNode && ShownPage::now() == record.shown_)
                    SOAP.refreshTrackerView();
            });
    }

    const ShownPage shown_ = ShownPage::now();
    IdleTask refresh_;
};

CAgg ascii(const char* text)
{
    return FormString::plain(text);
}

CAgg textOf(const CAS::Text& text)
{
    return FormString::fromText(text.handle());
}

template <std::size_t count>
CAgg nameOf(std::int32_t value, const char* const (&names)[count], CAgg otherwise = {})
{
    return value >= 0 && static_cast<std::size_t>(value) < count && names[value]
        ? ascii(names[value])
        : otherwise;
}

CAgg stateOf(std::int32_t state)
{
    constexpr const char* names[] = {nullptr, "Active", "Ended"};
    return nameOf(state, names);
}

CAgg dateText(const std::optional<HostTimeRec>& date)
{
    return date ? CAgg{FormatTimeRec(*date)} : CAgg{};
}

CAgg dateNumber(const std::optional<HostTimeRec>& date)
{
    return date ? CAgg{TimeRecToSeconds(*date)} : CAgg{};
}

CAgg listRecipients(const CWorkflowInfo& workflow)
{
    CAgg recipients = CAgg::StringDict{};
    workflow.enumerateResponses([&](const CWorkflowInfo::CRecipientInfo& recipient) {
        const CAS::Text& email = recipient.user.email;
        const bool isAnonymous = email.isEmpty();
        CAgg& entry
            = recipients.getEntryByString(isAnonymous ? FormString::plain(anonymousRespondent)
                                                      : FormString::fromText(email.handle()));
        const auto set = [&](const char* name, CAgg value) {
            entry.getEntryByCString(name) = std::move(value);
        };
        const std::optional<HostTimeRec>& last = recipient.lastResponseTime;
        set("cName", textOf(recipient.user.name));
        set("cEmail",
            isAnonymous ? textOf(MakeUIStringText(IDS_SHAREDWF_ANONYMOUS_USER)) : textOf(email));
        set("nLastResponseDateTime", last ? TimeRecToSeconds(*last) : 0);
        set("cLastResponseDateTime",
            last ? FormatTimeRec(*last) : FormString("", FormString::detect));
        set("nResponses", recipient.numTotalResponses);
        set("nNewResponses", 0); // only the workflow as a whole counts them
        return true;
    });
    return recipients;
}

CAgg listSubmissions(const CWorkflowInfo& workflow)
{
    constexpr const char* names[] = {"Successful", "Pending", "Failed"};
    CAgg::Array submissions;
    for (const CWorkflowInfo::CSubmissionInfo& submission : workflow.getSubmitHistory()) {
        CAgg entry;
        entry.getEntryByCString("cSubmitDateTime") = dateText(submission.time);
        entry.getEntryByCString("nSubmitDateTime") = dateNumber(submission.time);
        if (const CAgg status = nameOf(submission.status, names);
            status.getType() != CAgg::Type::Empty)
            entry.getEntryByCString("cStatus") = status;
        submissions.push_back(std::move(entry));
    }
    return submissions;
}

CAgg lastSubmission(const CWorkflowInfo& workflow)
{
    std::optional<HostTimeRec> last;
    for (const CWorkflowInfo::CSubmissionInfo& submission : workflow.getSubmitHistory())
        if (submission.time
            && (!last || TimeRecToSeconds(*submission.time) > TimeRecToSeconds(*last)))
            last = submission.time;
    return last ? dateText(last)
                : CAgg{FormString::fromResource(IDS_FORMS_TRACKER_NOT_SUBMITTED_YET)};
}

// The address of a form is escaped, a path isn't.
CAgg formLocation(const CWorkflowInfo& workflow)
{
    const CAS::Text path = workflow.getFormFilePath();
    const std::string plain = path.utf8();
    if (plain.find("://") == plain.npos)
        return textOf(path);
    CAS::Text shown = CAS::Text::fromUTF8(UnescapeURL(plain).value_or(plain));
    return textOf(shown);
}

// Nothing where the record lacks the value, or is gone.
template <CAgg (*read)(CWorkflowInfo&)> void FormWorkflowInfoGet(ScriptCall& call)
{
    const auto* record = recordOf<CFormWorkflowInfoRecord, infoKey>(call.object());
    if (CWorkflowInfo* workflow
        = record ? GetWorkflowStore().getWorkflowInfo(record->workflowId) : nullptr)
        CAggToScriptValue(call.value(), read(*workflow));
}

#define VALUE(name, expression)                                                                    \
    ReadOnly<FormWorkflowInfoGet<+[](CWorkflowInfo& workflow) -> CAgg { return expression; }>>(name)

constexpr const char* accessLevels[] = {"Unknown", "NonRestricted", "Restricted"};
constexpr const char* distributionMethods[] = {"Unknown", "AutoAttachment", "AutoLink", "Manual"};

const ScriptMember infoMembers[] = {
    Method<setHandler<CFormWorkflowInfoRecord, infoKey>>("setHandler"),
    VALUE("cFormWorkflowID", textOf(workflow.getWorkflowId())),
    VALUE("cDistributorEmail", textOf(workflow.getInitiator().email)),
    VALUE("cDistributorName", textOf(workflow.getInitiator().name)),
    VALUE("cState", stateOf(workflow.getState())),
    VALUE("cStateAsPerWorkflowsFile", stateOf(workflow.getDataCollectionState())),
    VALUE("cError", textOf(workflow.getServerInfo().value_or(CWorkflowInfo::CServerInfo{}).error)),
    VALUE("cAccessLevel", nameOf(workflow.getAccessLevel(), accessLevels, ascii(""))),
    VALUE("nRecipients", workflow.getNumRespondents()),
    VALUE("nResponses", workflow.getNumResponses()),
    VALUE("nNewResponses", workflow.getNumNewResponses()),
    VALUE("oRecipients", listRecipients(workflow)),
    VALUE("oSubmissions", listSubmissions(workflow)),
    VALUE("cDistributedOn", dateText(workflow.getSentDate())),
    VALUE("nDistributedOn", dateNumber(workflow.getSentDate())),
    VALUE("cReceivedOn", dateText(workflow.getRoleDate())),
    VALUE("nReceivedOn", dateNumber(workflow.getRoleDate())),
    VALUE("cLastSubmittedOn", lastSubmission(workflow)),
    VALUE("cLastOpenedOn", dateText(workflow.getLastFormOpenTime())),
    VALUE("bIsSuspended", workflow.isSuspended()),
    VALUE("bIsOfColleague", workflow.isOfColleague()),
    VALUE("cResponsesLocation",
        textOf(ParseRecordPath(workflow.getDataSetPath()).getNameAsText(CAS::PathName::text))),
    VALUE("cFormLocation", formLocation(workflow)),
    VALUE("cFormHost", workflow.getServerInfo() ? textOf(workflow.getServerInfo()->name) : CAgg{}),
    VALUE("cDistributionMethod",
        nameOf(workflow.getDistributionMethod(), distributionMethods, ascii(""))),
    VALUE("bAllowAnonymous", workflow.allowsAnonymous()),
};
#undef VALUE

// All workflows with new responses

class CAggregateFormWorkflowRecord {
public:
    CAggregateFormWorkflowRecord() { GetWorkflowStore().addListener(onWorkflowsChanged, this); }
    ~CAggregateFormWorkflowRecord() { GetWorkflowStore().removeListener(onWorkflowsChanged, this); }

    HeldHandler handler; // hears of changes

private:
    static void onWorkflowsChanged(WorkflowEvent, const CAS::Text*, void* clientData)
    {
        auto& record = *static_cast<CAggregateFormWorkflowRecord*>(clientData);
        if (record.refresh_.isWaiting())
            return;
        record.refresh_.schedule(refreshDelay, [] {
            if (ShownPage::now().section
                == std::u16string{CAS::Text::fromBytes(TrackerURN::summaryPage).units()})
                SOAP.refreshTrackerView();
        });
        if (const ScriptObject handler = record.handler.get()) {
            const StScriptContext context{ESHFT.getObjectContext(handler)};
            const ScriptValue one = ESHFT.newIntValue(context.get(), true, 1);
            CallMethodInExecEvent(handler, "setFormsSectionHasUpdates",
                ESHFT.newValueList(context.get(), &one, 1, true), nullptr);
        }
    }

    IdleTask refresh_;
};

CAgg summarize(CWorkflowInfo& workflow, const CWorkflowInfo::CServerInfo& server)
{
    std::int32_t responses = 0, respondents = 0;
    workflow.enumerateResponses([&](const CWorkflowInfo::CRecipientInfo& recipient) {
        responses += recipient.numTotalResponses;
        respondents += recipient.numTotalResponses > 0;
        return true;
    });
    CAgg entry;
    const auto set
        = [&](const char* name, CAgg value) { entry.getEntryByCString(name) = std::move(value); };
    set("docLink", MakeItemAddress(TrackerURN::myForms, workflow.getWorkflowId()));
    set("totalRespondents", workflow.allowsAnonymous() ? responses : respondents);
    set("newRespondents", workflow.getNumNewResponses());
    set("totalRecipients", workflow.getNumRespondents());
    set("lastUpdateTime", dateNumber(workflow.getLastUpdateDate()));
    set("distributedOn", dateText(workflow.getSentDate()));
    set("serverName", textOf(server.name));
    set("errors", server.numErrors);
    return entry;
}

void sectionFeed(ScriptCall& call)
{
    if (!recordOf<CAggregateFormWorkflowRecord, aggregateKey>(call.object()))
        FailScriptCall(ScriptError::wrongType);
    CAgg feed = CAgg::StringDict{};
    GetWorkflowStore().visitUpdatedWorkflows([&](CWorkflowInfo& workflow) {
        const auto server = workflow.getServerInfo();
        if (server && workflow.getUserRole() == CWorkflowInfo::initiated
            && !workflow.isOnlineServiceWorkflow())
            feed.getEntryByString(FormString::fromText(workflow.getFormFileName().handle()))
                = summarize(workflow, *server);
        return true;
    });
    CAggToScriptValue(call.value(), feed);
}

const ScriptMember aggregateMembers[] = {
    Method<setHandler<CAggregateFormWorkflowRecord, aggregateKey>>("setHandler"),
    Method<sectionFeed>("sectionFeed"),
};

template <class Record, const char* const& key, class... Arguments>
ScriptObject newObject(ScriptContext context, const char* className,
    std::span<const ScriptMember> members, const Arguments&... arguments)
{
    const ScriptObject object = ESHFT.newObjectOfClass(context, true, className, nullptr);
    if (!object)
        return nullptr;
    ESHFT.setPrivateData(object, key, new Record{arguments...});
    ESHFT.setFinalizer(object, hostCallback<finalize<Record, key>>());
    DefineScriptMembers(object, members);
    for (const ScriptMember& member : members)
        if (member.getter)
            ESHFT.setPropertyFlag(object, member.name, true);
    return object;
}

}

ScriptObject NewFormWorkflowInfoObject(ScriptContext context, const CAS::Text& workflowId)
{
    return newObject<CFormWorkflowInfoRecord, infoKey>(
        context, "FormWorkflowInfo", infoMembers, workflowId);
}

ScriptObject NewAggregateFormWorkflowObject(ScriptContext context)
{
    return newObject<CAggregateFormWorkflowRecord, aggregateKey>(
        context, "AggregateFormWorkflowInfo", aggregateMembers);
}
