#include "pellumo/core/notifications.h"

namespace pellumo {

NotificationHub<int>& hostNotifications()
{
    static NotificationHub<int> hub;
    return hub;
}

}
