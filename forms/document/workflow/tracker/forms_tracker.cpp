/*
 * Creates the feeds for forms when the tracker panel first shows, and renews them as the workflows
 * change. OnTrackerPanelShowing brings the stores up to date and makes the one CFormsTracker,
 * which owns both form sources and, once its node can be had, the feed of the servers. A change in
 * the store doesn't write the feeds at once but defers a single call of refreshAll.
 * OnTrackerPanelDestroying ends all this, and OpenTracker leads to the panel by an internal
 * address.
 */
#include "forms/document/workflow/tracker/forms_tracker.h"

#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/tracker/feeds.h"
#include "forms/document/workflow/tracker/tracker_values.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/soap.h"
#include "pellumo/api/workflow_names.h"

#include <memory>
#include <string>
#include <vector>

namespace {

constexpr const char* panelShows = "Annots:Showing Tracker Panel";

// Keeps the feeds in step with the workflows. It lives from the first time that the tracker shows
// to the end of the run.
class CFormsTracker {
public:
    CFormsTracker()
    {
        GetWorkflowStore().addListener(onWorkflowsChanged, this);
        // Who subscribes while the panel is announced hears only of the next time.
        makeServersFeed();
        PeluView.registerNamedNotification(panelShows, hostCallback<onPanelShowing>(), this);
    }

    // All three registrations hold this object's address. The deferred call is cancelled too,
    // since a refresh still pending would otherwise run on a destroyed tracker.
    ~CFormsTracker()
    {
        PeluView.unregisterNamedNotification(panelShows, hostCallback<onPanelShowing>(), this);
        PeluViewUserInterface.cancelDeferredCall(hostCallback<refreshAll>(), this);
        GetWorkflowStore().removeListener(onWorkflowsChanged, this);
    }

private:
    static void onPanelShowing(void*, void* tracker)
    {
        static_cast<CFormsTracker*>(tracker)->makeServersFeed();
    }

    // The flag joins changes together: three events before the deferred call runs cause one
    // refresh.
    static void onWorkflowsChanged(WorkflowEvent, const CAS::Text*, void* clientData)
    {
        auto& tracker = *static_cast<CFormsTracker*>(clientData);
        if (!std::exchange(tracker.refreshIsPending_, true))
            PeluViewUserInterface.deferCall(hostCallback<refreshAll>(), &tracker);
    }

    static void refreshAll(void* clientData)
    {
        auto& tracker = *static_cast<CFormsTracker*>(clientData);
        // The flag is cleared before the work, so a change that comes up during the refresh defers
        // another one and isn't lost.
        tracker.refreshIsPending_ = false;
        for (CFormSource* source : {&tracker.myForms_, &tracker.participantForms_}) {
            // Invalidating has to come first, as postChannel would send the kept channel again.
            source->invalidate();
            source->postChannel();
        }
        if (tracker.formsServers_)
            tracker.formsServers_->post();
    }

    // Called at each showing of the panel, because the nodes may not be there the first time. Once
    // the feed exists, further calls do nothing.
    void makeServersFeed()
    {
        if (!SOAP || formsServers_)
            return;
        // A node that is already known is used as it is, so none is added twice for the same name.
        const auto findOrAdd = [](const char* urn, TrackerNode parent) {
            const TrackerNode known = SOAP.findTrackerNode(urn);
            return known != noTrackerNode
                ? known
                : SOAP.addTrackerNode(
                    parent, CAS::Text::fromBytes(urn).handle(), 0, TrackerNodeKind::group);
        };
        // The parent has to exist before the node for forms can be put under it. If it can't be
        // had, its noTrackerNode is passed on and the feed waits for the next showing.
        const TrackerNode reviews
            = findOrAdd(TrackerURN::reviewServers, SOAP.findTrackerGroup(TrackerURN::root));
        const TrackerNode servers
            = reviews == noTrackerNode ? reviews : findOrAdd(TrackerURN::formsServers, reviews);
        if (servers != noTrackerNode)
            formsServers_ = std::make_unique<CFormsServersFeed>(servers);
    }

    // The order of these members matters. The super-group holds handles of the two texts, and the
    // sources hold the super-group's address, so each is built after what it refers to and
    // destroyed before it.
    const CAS::Text title_ = MakeUIStringText(IDS_FORMS_TRACKER_FORMS_SUPER_GROUP_TITLE);
    const CAS::Text description_ = MakeUIStringText(IDS_FORMS_TRACKER_FORMS_SUPER_GROUP_DESC);
    const TrackerSuperGroup superGroup_{
        .feedUrn = TrackerURN::formsSuperGroup,
        .description = description_.handle(),
        .title = title_.handle(),
        .icon = "A_FormsTracker_Sm_N.png",
        .userInterfaceUrn = TrackerURN::superGroupPage,
        .kind = 3,
    };
    CFormSource myForms_{CWorkflowInfo::initiated, superGroup_};
    CFormSource participantForms_{CWorkflowInfo::received, superGroup_};
    std::unique_ptr<CFormsServersFeed> formsServers_;
    bool refreshIsPending_ = false;
};

std::unique_ptr<CFormsTracker> theTracker;

}

void OnTrackerPanelShowing(void*, void*)
{
    // The handler takes itself off the list, so it runs for the first showing only; from then on
    // the tracker has its own subscription.
    PeluView.unregisterNamedNotification(
        panelShows, hostCallback<OnTrackerPanelShowing>(), nullptr);
    std::vector<CAS::Text> workflows;
    // The ids are gathered first, so that FollowSenders runs after the visit and can't change the
    // store in the middle of it.
    GetWorkflowStore().visitAllWorkflows([&](const CAS::Text& id) {
        workflows.push_back(id);
        return true;
    });
    for (const CAS::Text& id : workflows)
        FollowSenders(id);
    RefreshWorkflowStores();
    // The tracker comes last, so that its feeds start from the refreshed stores.
    theTracker = std::make_unique<CFormsTracker>();
}

void OnTrackerPanelDestroying(void*, void*)
{
    theTracker.reset();
}

// Without an id the root of the tracker is opened. With one, the form is looked for in the feed of
// distributed forms, whatever its role.
void OpenTracker(const CAS::Text& workflowId)
{
    PeluView.sendNamedNotification("Pform:Showing Tracker Panel", nullptr);
    if (workflowId.isEmpty()) {
        std::string container = TrackerURN::root;
        container.pop_back(); // the slash
        openInternalURL(("pellumo:Inbox?container=" + container).c_str());
    } else {
        openInternalURL(
            MakeItemAddress(TrackerURN::myForms, workflowId, "&options=landedFromFIW:1").data());
    }
}
