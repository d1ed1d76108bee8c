#pragma once

#include "pellumo/api/soap.h"
#include "pellumo/core/tables.h"

#include <string>
#include <vector>

// What plug-ins have put into the tracker's feeds.

namespace pellumo::tracker {

struct FeedItem {
    std::string title;
    std::string id;
    std::string link;
    std::string icon;
    std::string folder; // empty for none
    bool isHidden = false; // stands for its folder alone
    bool isHighlighted = false;
    std::vector<FeedItem> forms; // of a server
};
struct Channel {
    std::string title;
    std::vector<FeedItem> items;
};
Channel readChannel(TrackerNode node); // an empty one while nobody has filled it

// The registered ones. Plug-ins learn of their nodes and fill them when announceSources is called.
const std::vector<const TrackerSource*>& sources();
void announceSources();
void forgetSources();

void setFeedEntries(TableBuilder<SOAPTable>& table);

}
