#include "pellumo/core/notifications.h"

namespace pellumo {

NotificationHub<int>& hostNotifications()
{
    static NotificationHub<int> hub;
    return hub;
}

NotificationHub<int>& interfaceNotifications()
{
    static NotificationHub<int> hub;
    return hub;
}

NotificationHub<int>& coreToolNotifications()
{
    static NotificationHub<int> hub;
    return hub;
}

}
