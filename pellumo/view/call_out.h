#pragma once

#include "pellumo/core/errors.h"
#include "pellumo/core/notifications.h"

#include <type_traits>
#include <utility>

namespace pellumo::view {

// While one exists, plug-in code is running on behalf of the view: documents and page views that it
// closes live until the outermost scope ends.
class CallScope {
public:
    CallScope();
    ~CallScope();
    CallScope(const CallScope&) = delete;
    CallScope& operator=(const CallScope&) = delete;
};

// Runs a routine of a plug-in. A host error that leaves it ends that routine only; the answer is
// then false, or null.
template <class Call> auto callOut(Call&& call)
{
    CallScope scope;
    if constexpr (std::is_void_v<decltype(call())>) {
        catchError(std::forward<Call>(call));
    } else {
        decltype(call()) answer{};
        catchError([&] { answer = call(); });
        return answer;
    }
}

template <class Notification, class... Arguments>
void notify(NotificationHub<Notification>& hub, Notification notification, Arguments... arguments)
{
    CallScope scope;
    hub.send(notification, arguments...);
}

}
