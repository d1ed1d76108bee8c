#pragma once

#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/soap.h"

// The feeds that forms give the viewer's tracker. A channel is a dictionary with the texts "Title"
// and "Description", and an array "Items" of dictionaries; both have an "Extension", whose keys are
// TrackerElement's. Channels are kept until they are invalidated.

// The forms that the person has distributed, or those that he has received: a feed that the viewer
// asks for. It has the source's address, so it stays where it is.
class CFormSource {
public:
    // The super-group is lent, for the life of the source.
    CFormSource(CWorkflowInfo::Role role, const TrackerSuperGroup& superGroup);
    CFormSource(const CFormSource&) = delete;
    CFormSource& operator=(const CFormSource&) = delete;

    // Folder by folder, and last the forms in none. The newest form comes first.
    CAgg buildChannel();
    void invalidate() { channel_.clear(); }
    void postChannel(); // nothing happens until the viewer has made the feed's node

private:
    static void onHostEvent(std::int32_t event, void* source, void* argument);
    CAgg makeItem(CWorkflowInfo& workflow, std::int32_t date) const;

    const CWorkflowInfo::Role role_;
    const TrackerSource record_;
    TrackerNode feed_ = noTrackerNode;
    CAgg channel_; // empty until it is built
};

// The forms on each server, under the node that reviews have for these.
class CFormsServersFeed {
public:
    explicit CFormsServersFeed(TrackerNode node);
    ~CFormsServersFeed();
    CFormsServersFeed(const CFormsServersFeed&) = delete;
    CFormsServersFeed& operator=(const CFormsServersFeed&) = delete;

    void post();

private:
    const TrackerNode node_;
};
