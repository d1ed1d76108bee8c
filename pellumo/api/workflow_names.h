#pragma once

// Names by which the viewer and its plug-ins speak of distributed forms.

// The name of the service to which forms are sent from the desktop.
inline constexpr char OnlineServiceName[] = "Vellhub";

#define PELU_URN_ROOT "urn:pellumo:"
// In front of the names of drivers, groups and feeds.
inline constexpr char NamespaceUrnRoot[] = PELU_URN_ROOT;

// How responses come back: the text "driver" in the settings of a distribution.
namespace WorkflowDriver {
inline constexpr char email[] = PELU_URN_ROOT "Collaboration/Forms/Email";
inline constexpr char onlineService[] = PELU_URN_ROOT "Collaboration/Forms/Vellhub";
inline constexpr char sharedFolder[] = PELU_URN_ROOT "Collaboration/Forms/Shared";
inline constexpr char webDAV[] = PELU_URN_ROOT "Collaboration/Forms/WebDAV";
inline constexpr char sharepoint[] = PELU_URN_ROOT "Collaboration/Forms/Sharepoint";
}

// Groups of the tracker: under a workflow's own group in them, "/" and its id, lie the folder of
// its responses or the files that go there.
namespace WorkflowGroup {
inline constexpr char initiated[] = PELU_URN_ROOT "Pellumo/Forms/Initiated";
inline constexpr char submit[] = PELU_URN_ROOT "Pellumo/Forms/Submit";
}

// Groups and feeds of the tracker, and the pages that show them.
#define PELU_TRACKER PELU_URN_ROOT "Pellumo/Tracker/"
namespace TrackerURN {
inline constexpr char root[] = PELU_TRACKER;
inline constexpr char forms[] = PELU_TRACKER "FormsTracker/";
inline constexpr char myForms[] = PELU_TRACKER "FormsTracker/MyForms.rss";
inline constexpr char participantForms[] = PELU_TRACKER "FormsTracker/ParticipantForms.rss";
inline constexpr char formsSuperGroup[] = PELU_TRACKER "FormsTracker/FormsSuperGroup.rss";
inline constexpr char formsServers[] = PELU_TRACKER "FormsTracker/FormsServers.rss";
inline constexpr char reviewServers[] = PELU_TRACKER "ReviewTracker/ReviewServers.rss";
inline constexpr char superGroupPage[] = PELU_TRACKER "UI/FormsSuperGroup";
inline constexpr char formsPage[] = PELU_TRACKER "UI/FormsTracker";
inline constexpr char summaryPage[] = PELU_TRACKER "UI/UberSummary";
}
#undef PELU_TRACKER

// In front of the names of a channel's extension elements.
namespace TrackerElement {
inline constexpr char forms[] = PELU_URN_ROOT "Pellumo/RSS/Forms/:";
inline constexpr char inbox[] = PELU_URN_ROOT "Pellumo/RSS/Inbox/:";
inline constexpr char workflows[] = PELU_URN_ROOT "Pellumo/RSS/Workflows/:";
}

#undef PELU_URN_ROOT
