#pragma once

#include "pellumo/api/notifications.h"
#include "pellumo/api/table.h"
#include "pellumo/api/types.h"
#include "pellumo/core/errors.h"

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

namespace pellumo {

// Who wants to hear of what. Listeners are called in the order of their registration, with the
// notification's own arguments and their client data last. They may come and go while a
// notification is on its way: one that is gone is not called any more, a new one hears of the next.
template <class Key> class NotificationHub {
public:
    void add(const Key& key, ExtensionID extension, TableRoutine routine, void* clientData)
    {
        listeners_[key].push_back({extension, routine, clientData, nextSerial_++});
    }

    void remove(const Key& key, ExtensionID extension, TableRoutine routine, void* clientData)
    {
        auto& list = listeners_[key];
        const auto found = std::find_if(list.begin(), list.end(), [&](const Listener& listener) {
            return listener.extension == extension && listener.routine == routine
                && listener.clientData == clientData;
        });
        if (found != list.end())
            list.erase(found);
    }

    // An error raised by one listener ends that listener only. The first such error, or 0.
    template <class... Arguments> std::int32_t send(const Key& key, Arguments... arguments)
    {
        return sendTo(nullptr, key, arguments...);
    }

    // For the listeners of one extension; null is everybody.
    template <class... Arguments>
    std::int32_t sendTo(ExtensionID extension, const Key& key, Arguments... arguments)
    {
        std::int32_t firstError = 0;
        const auto waiting = listeners_.find(key);
        if (waiting == listeners_.end())
            return firstError;
        const std::vector<Listener> snapshot = waiting->second;
        for (const Listener& listener : snapshot) {
            if (extension && listener.extension != extension)
                continue;
            const auto& now = listeners_[key];
            if (std::none_of(now.begin(), now.end(),
                    [&](const Listener& other) { return other.serial == listener.serial; }))
                continue;
            const std::int32_t error = catchError([&] {
                reinterpret_cast<void (*)(Arguments..., void*)>(listener.routine)(
                    arguments..., listener.clientData);
            });
            firstError = firstError ? firstError : error;
        }
        return firstError;
    }

private:
    struct Listener {
        ExtensionID extension;
        TableRoutine routine;
        void* clientData;
        unsigned serial;
    };

    std::map<Key, std::vector<Listener>, std::less<>> listeners_;
    unsigned nextSerial_ = 0;
};

// Notifications come from every part of the host. Which there are, and what they carry, stands in
// pellumo/api/notifications.h.
NotificationHub<HostNotification>& hostNotifications();
NotificationHub<InterfaceNotification>& interfaceNotifications();
NotificationHub<CoreToolNotification>& coreToolNotifications();

}
