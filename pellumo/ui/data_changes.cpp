#include "pellumo/core/errors.h"
#include "pellumo/ui/ui.h"

#include <algorithm>
#include <string>
#include <vector>

namespace pellumo::ui {
namespace {

struct Subscription {
    Atom channel;
    std::string name;
    DataChangeReceiver receiver;
    void* clientData;
    friend bool operator==(const Subscription&, const Subscription&) = default;
};

std::vector<Subscription> subscriptions;

}

void publishDataChange(Atom channel, const char* name, const char* section, bool flag)
{
    // Receivers come and go while they hear of a change; one that is gone hears nothing any more.
    for (const Subscription& each : std::vector{subscriptions})
        if (each.channel == channel && each.name == name
            && std::find(subscriptions.begin(), subscriptions.end(), each) != subscriptions.end())
            catchError([&] { each.receiver(channel, name, section, flag, each.clientData); });
}

void subscribeDataChange(
    Atom channel, const char* name, DataChangeReceiver receiver, bool, void* clientData)
{
    subscriptions.push_back({channel, name, receiver, clientData});
}

void unsubscribeDataChange(
    Atom channel, const char* name, DataChangeReceiver receiver, void* clientData)
{
    const Subscription gone{channel, name, receiver, clientData};
    if (const auto found = std::find(subscriptions.begin(), subscriptions.end(), gone);
        found != subscriptions.end())
        subscriptions.erase(found);
}

}
