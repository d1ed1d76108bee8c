#include "forms/xfa/client/widgethandler/widget_handler.h"

bool RegisterWidgetEventHandler()
{
    return true;
}
void UnregisterWidgetEventHandler() { }
