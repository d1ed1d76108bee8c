#include "pellumo/core/notifications.h"

namespace pellumo {

NotificationHub<HostNotification>& hostNotifications()
{
    static NotificationHub<HostNotification> hub;
    return hub;
}

NotificationHub<InterfaceNotification>& interfaceNotifications()
{
    static NotificationHub<InterfaceNotification> hub;
    return hub;
}

NotificationHub<CoreToolNotification>& coreToolNotifications()
{
    static NotificationHub<CoreToolNotification> hub;
    return hub;
}

}
