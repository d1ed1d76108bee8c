/*
 * Turns the records of the workflow store into channels and writes them to nodes of the viewer's
 * tracker. A CFormSource registers itself with SOAP, learns its node from one event and posts its
 * channel on another; the channel is built once and sent again until it is invalidated. A
 * CFormsServersFeed is given its node, groups the forms by server and builds its channel anew at
 * each post. Neither watches the store, so after a change the owner has to invalidate the sources
 * and post everything again.
 */
#include "forms/document/workflow/tracker/feeds.h"

#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/tracker/tracker_values.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/workflow_names.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

// What the viewer's pages of these feeds need of its resources.
constexpr const char* supplement[] = {"main.css", "add_reviewer.gif", "email_all.gif",
    "email_initiator.gif", "info.gif", "joined_lg.gif", "main.css", "review_browser.gif",
    "review_email.gif", "review_shared.gif", "reviewers.gif", "sent_lg.gif", "server_issue.gif",
    "server_lg.gif", "server_ok.gif", "trash.gif", "tl.gif", "tr.gif", "bl.gif", "br.gif",
    "form_responses.gif", "submission_history.gif", "email_recipients_not_respond.gif",
    "stop_collection_data.gif", "open_original_form.gif", "review_same_reviewers.gif",
    "warning.gif", "end_review.gif", "change_deadline.gif", "reviews_super.gif", "reviews_sent.gif",
    "reviews_joined.gif", "forms_super.gif", "forms_distributed.gif", "forms_received.gif",
    "rss.gif", "pdf.gif", "ended_review_or_form.gif", "create_form.gif", "distribute_form.gif",
    "turnOnNotificationInPellumo.gif", "turnOffNotificationInPellumo.gif",
    "turnOnNotificationInTray.gif", "turnOffNotificationInTray.gif"};

// The key is the space followed directly by the name. The result refers into the extension, so
// assigning to it writes the entry.
CAgg& element(CAgg& extension, const char* space, const char* name)
{
    return extension.getEntryByString(FormString::plain(std::string{space} + name));
}

// As dictionaries order their keys, but "7" and "007" are two folders.
struct CompareFolderNames {
    // Keys that are equal as dictionary keys are told apart by their characters. Thus "9" comes
    // before "10", and "009" just before "9"; without the second half the map would merge those
    // two.
    bool operator()(const FormString& a, const FormString& b) const
    {
        constexpr CompareStringDictKeys byKey;
        return byKey(a, b) || (!byKey(b, a) && a.compareChars(b) < 0);
    }
};

// The date stands beside the item so that sorting needn't read it back out of the item's
// extension.
struct DatedItem {
    std::int32_t date;
    CAgg item;
};
using Folders = std::map<FormString, std::vector<DatedItem>, CompareFolderNames>;

// A folder without forms has no item that names it, and the feed is grouped by the items' "folder"
// entry. This hidden item carries the name, so that the folder still appears.
CAgg makeFolderPlaceholder(const FormString& folder)
{
    CAgg item;
    CAgg& extension = item.getEntryByCString("Extension");
    element(extension, TrackerElement::forms, "folder") = folder;
    element(extension, TrackerElement::inbox, "hidden") = true;
    return item;
}

// A distributed form goes by the name of its data set, a received one by its file name. The suffix
// is cut only in lower case and only if something is left: "old.pdf" becomes "old", while
// "new.PDF" and ".pdf" stay as they are.
FormString titleOf(const CWorkflowInfo& workflow)
{
    constexpr std::u16string_view suffix = u".pdf";
    const CAS::Text name = workflow.getUserRole() == CWorkflowInfo::initiated
        ? workflow.getDataSetName()
        : workflow.getFormFileName();
    std::u16string title{name.units()};
    if (title.size() > suffix.size() && title.ends_with(suffix))
        title.resize(title.size() - suffix.size());
    CAS::Text text;
    text.setFromUnicode(title);
    return FormString::fromText(text.handle());
}

// Either state is enough: a workflow whose data collection has ended gets the icon of an ended
// form even if its own state is another.
bool hasEnded(const CWorkflowInfo& workflow)
{
    return workflow.getState() == CWorkflowInfo::ended
        || workflow.getDataCollectionState() == CWorkflowInfo::ended;
}

// The cabinet is a local, so its handle is good only until the call returns.
void setContent(TrackerNode node, const CAgg& channel)
{
    const CAS::Cab content = channel.toCab();
    SOAP.setTrackerNodeContent(node, content.handle());
}

}

CFormSource::CFormSource(CWorkflowInfo::Role role, const TrackerSuperGroup& superGroup)
    : role_{role}
    , record_{.groupUrn = TrackerURN::forms,
          .feedUrn
          = role == CWorkflowInfo::initiated ? TrackerURN::myForms : TrackerURN::participantForms,
          .superGroup = &superGroup,
          .kind = role,
          .callback = hostCallback<onHostEvent>(),
          .clientData = this}
{
    // Registering comes in the body, when feed_ and channel_ are initialised, so an event that
    // arrives during the call finds them ready. Without SOAP the source stays unregistered and
    // feed_ keeps noTrackerNode.
    if (SOAP)
        SOAP.registerTrackerSource(&record_);
}

// The client data is the source itself, as given in record_. The node is looked up when the host
// says that nodes exist; a wish for content before that has no effect, as postChannel then has no
// node.
void CFormSource::onHostEvent(std::int32_t event, void* clientData, void*)
{
    auto& source = *static_cast<CFormSource*>(clientData);
    if (event == TrackerSource::nodesExist)
        source.feed_ = SOAP.findTrackerNode(source.record_.feedUrn);
    else if (event == TrackerSource::wantsContent)
        source.postChannel();
}

// This sends the kept channel if there is one. After a change of the workflows invalidate() must
// come first, or the old content is sent again.
void CFormSource::postChannel()
{
    if (feed_ != noTrackerNode)
        setContent(feed_, buildChannel());
}

// Entries that don't apply are left out rather than set to false or to nothing: "highlight" is
// there only with new responses, "folder" only for a form that is filed. The date is passed in, so
// that the item shows the same value that it is sorted by.
CAgg CFormSource::makeItem(CWorkflowInfo& workflow, std::int32_t date) const
{
    const FormString id = FormString::fromText(workflow.getWorkflowId().handle());
    CAgg item;
    item.getEntryByCString("Title") = titleOf(workflow);
    item.getEntryByCString("Guid") = id;
    // The link leads back to the command "Forms", with the action openForm and this workflow's id.
    item.getEntryByCString("Link") = MakeActionAddress("openForm", workflow.getWorkflowId());

    CAgg& extension = item.getEntryByCString("Extension");
    const auto ofForms = [&](const char* name) -> CAgg& {
        return element(extension, TrackerElement::forms, name);
    };
    const auto ofInbox = [&](const char* name) -> CAgg& {
        return element(extension, TrackerElement::inbox, name);
    };
    if (workflow.getNumNewResponses() > 0)
        ofInbox("highlight") = true;
    ofForms("docID") = id;
    ofForms("method") = FormString::plain(
        workflow.getDriverType() == WorkflowType::email ? "NonSharedForm" : "SharedForm");
    ofForms("isInitiated") = role_ == CWorkflowInfo::initiated;
    if (const CAS::Text folder = workflow.getTrackerFolder(); !folder.isEmpty())
        ofForms("folder") = FormString::fromText(folder.handle());
    ofInbox("feedUI") = FormString::plain(TrackerURN::formsPage);
    ofInbox("icon") = FormString::plain(
        hasEnded(workflow) ? "local://A_EndedReviewOrForm_Sm_N.png" : "local://C_PDF_Md_N.png");
    ofForms("sentrecvdDateTime") = date;
    return item;
}

CAgg CFormSource::buildChannel()
{
    // A built channel is no longer of type Empty, so later calls return a copy of it without
    // reading the store.
    if (channel_.getType() != CAgg::Type::Empty)
        return channel_;
    WorkflowStore& workflows = GetWorkflowStore();
    Folders folders;
    // The store's folders are entered first, with no forms, so that an empty folder is listed too.
    // A folder that only a workflow names is added further down, when the form is filed.
    for (const CAS::Text& folder : workflows.getFolders(role_))
        folders[FormString::fromText(folder.handle())];
    workflows.visitAllWorkflows([&](const CAS::Text& id) {
        CWorkflowInfo* workflow = workflows.getWorkflowInfo(id);
        // Returning true only passes over this workflow; the visit goes on with the next one.
        if (!workflow || workflow->getUserRole() != role_ || workflow->isOnlineServiceWorkflow())
            return true;
        const auto time
            = role_ == CWorkflowInfo::initiated ? workflow->getSentDate() : workflow->getRoleDate();
        // A missing date counts as 0, which sorts behind every later date.
        const std::int32_t date = time ? TimeRecToSeconds(*time) : 0;
        folders[FormString::fromText(workflow->getTrackerFolder().handle())].push_back(
            {date, makeItem(*workflow, date)});
        return true;
    });

    const bool isInitiated = role_ == CWorkflowInfo::initiated;
    channel_.getEntryByCString("Title") = FormString::fromResource(
        isInitiated ? IDS_FORMS_TRACKER_MY_FORMS : IDS_FORMS_TRACKER_PARTICIPANT_FORMS);
    channel_.getEntryByCString("Description") = FormString::fromResource(
        isInitiated ? IDS_FORMS_TRACKER_MY_FORMS_DESC : IDS_FORMS_TRACKER_PARTICIPANT_FORMS_DESC);

    CAgg::Array items;
    const auto append = [&](std::vector<DatedItem>& filed) {
        // Later dates come first, and the sort is stable: forms with the same date keep the order
        // in which the store visited them.
        std::ranges::stable_sort(filed, std::greater{}, &DatedItem::date);
        for (DatedItem& each : filed)
            items.push_back(std::move(each.item));
    };
    // This entry is moved out before the loop and appended after it, which puts its forms last.
    // The subscript creates the entry if no form is filed there, so it is erased in either case;
    // otherwise the map would never be empty when the grouping is decided below.
    std::vector<DatedItem> unfiled = std::move(folders[FormString("", FormString::detect)]);
    folders.erase(FormString("", FormString::detect));
    for (auto& [folder, filed] : folders) {
        // The placeholder takes the folder's place in the order; the call of append that follows
        // then adds nothing.
        if (filed.empty())
            items.push_back(makeFolderPlaceholder(folder));
        append(filed);
    }
    append(unfiled);
    channel_.getEntryByCString("Items") = std::move(items);

    CAgg& extension = channel_.getEntryByCString("Extension");
    const auto ofInbox = [&](const char* name) -> CAgg& {
        return element(extension, TrackerElement::inbox, name);
    };
    ofInbox("feedUI") = FormString::plain(TrackerURN::formsPage);
    ofInbox("markUnread") = FormString::plain("false");
    ofInbox("icon") = FormString::plain(
        isInitiated ? "local://A_FormsDistributed_Sm_N.png" : "local://A_FormsReceived_Sm_N.png");
    // Without folders the forms stand directly in the feed, so no grouping is asked for.
    if (!folders.empty())
        ofInbox("groupBy") = FormString::plain(std::string{TrackerElement::forms} + "folder");
    CAgg::Array files;
    for (const char* file : supplement)
        files.push_back(FormString::plain(std::string{"../Resources/Tracker/"} + file));
    ofInbox("supplement") = std::move(files);
    return channel_;
}

// SOAP must be there, as it is used unchecked. The node is held from here until the destructor
// releases it, and it has its first content when the constructor returns.
CFormsServersFeed::CFormsServersFeed(TrackerNode node)
    : node_(node)
{
    SOAP.acquireTrackerNode(node_);
    post();
}

CFormsServersFeed::~CFormsServersFeed()
{
    SOAP.releaseTrackerNode(node_);
}

// The last server in the order of names comes first.
void CFormsServersFeed::post()
{
    WorkflowStore& workflows = GetWorkflowStore();
    std::map<FormString, CAgg::Array, CompareFolderNames> servers;
    workflows.visitAllWorkflows([&](const CAS::Text& id) {
        CWorkflowInfo* workflow = workflows.getWorkflowInfo(id);
        // Forms that are answered by mail have no server to stand under, and those of the online
        // service are left out as in the other feeds.
        if (!workflow || workflow->getDriverType() == WorkflowType::email
            || workflow->isOnlineServiceWorkflow())
            return true;
        const auto server = workflow->getServerInfo();
        if (!server)
            return true;
        // The role also decides the feed that the form's link points to, since a form is listed
        // only in the feed of its role.
        const bool isInitiated = workflow->getUserRole() == CWorkflowInfo::initiated;
        CAgg form;
        const auto set = [&](const char* name, CAgg value) {
            element(form, TrackerElement::workflows, name) = std::move(value);
        };
        set("docID", FormString::fromText(id.handle()));
        set("docTitle", FormString::fromText(workflow->getFormFileName().handle()));
        set("docLink",
            MakeItemAddress(isInitiated ? TrackerURN::myForms : TrackerURN::participantForms, id));
        set("type", FormString::plain("Form"));
        set("hasError", server->numErrors > 0);
        // Forms whose servers have the same name share one array, in the order of the visit.
        servers[FormString::fromText(server->name.handle())].push_back(std::move(form));
        return true;
    });
    CAgg::Array items;
    // With the servers alpha.example and beta.example, beta's item is written first. The name is a
    // key and is copied, whereas the forms are moved, as the map isn't used again.
    for (auto server = servers.rbegin(); server != servers.rend(); ++server) {
        CAgg item;
        item.getEntryByCString("Title") = server->first;
        element(item.getEntryByCString("Extension"), TrackerElement::workflows, "serverWorkflows")
            = std::move(server->second);
        items.push_back(std::move(item));
    }
    CAgg channel;
    channel.getEntryByCString("Items") = std::move(items);
    setContent(node_, channel);
}
