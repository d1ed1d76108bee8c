#pragma once

// Text widgets are shown anew when a preference changes how.
void RegisterTextWidgetNotifications();
