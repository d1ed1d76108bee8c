/*
 * Passes notifications that are known by a string through one hub, made on first use; a receiver
 * is removed with the name, procedure and client data it was added with.
 */
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <string>

namespace pellumo::view {
namespace {

NotificationHub<std::string>& named()
{
    static NotificationHub<std::string> hub;
    return hub;
}

}

void registerNamedNotification(const char* name, NamedNotificationProc proc, void* clientData)
{
    named().add(name, nullptr, reinterpret_cast<TableRoutine>(proc), clientData);
}

void unregisterNamedNotification(const char* name, NamedNotificationProc proc, void* clientData)
{
    named().remove(name, nullptr, reinterpret_cast<TableRoutine>(proc), clientData);
}

void sendNamedNotification(const char* name, void* data)
{
    CallScope scope;
    named().send(name, data);
}

}
