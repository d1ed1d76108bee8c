#pragma once

#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/util/strings/form_string.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/soap.h"

// The feeds that forms give the viewer's tracker. A channel is a dictionary with the texts "Title"
// and "Description", and an array "Items" of dictionaries; both have an "Extension", whose keys are
// TrackerElement's. Channels are kept until they are invalidated.

// A feed that the viewer asks for. It has the source's address, so it stays where it is.
class CTrackerSource {
public:
    // The super-group is lent, for the life of the source.
    CTrackerSource(const char* feedUrn, const TrackerSuperGroup& superGroup, std::uint32_t kind);
    virtual ~CTrackerSource() = default;
    CTrackerSource(const CTrackerSource&) = delete;
    CTrackerSource& operator=(const CTrackerSource&) = delete;

    virtual CAgg buildChannel() = 0;
    virtual void invalidate() = 0;
    void postChannel(); // nothing happens until the viewer has made the feed's node

private:
    static void onHostEvent(std::int32_t event, void* source, void* argument);

    const TrackerSource record_;
    TrackerNode feed_ = noTrackerNode;
};

// The forms that the person has distributed, or those that he has received.
class CFormSource : public CTrackerSource {
public:
    CFormSource(CWorkflowInfo::Role role, const TrackerSuperGroup& superGroup);

    // Folder by folder, and last the forms in none. The newest form comes first.
    CAgg buildChannel() override;
    void invalidate() override { channel_.clear(); }

private:
    CAgg makeItem(CWorkflowInfo& workflow, std::int32_t date) const;

    const CWorkflowInfo::Role role_;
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
