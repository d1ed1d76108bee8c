/*
 * Registration reports success without registering anything, so unregistering has nothing to undo;
 * scrolling goes straight to the host.
 */
#include "forms/xfa/client/widgethandler/widget_handler.h"

#include "pellumo/api/pelu_view.h"

bool RegisterWidgetEventHandler()
{
    return true;
}
void UnregisterWidgetEventHandler() { }
void ScrollAnnotIntoView(PageView pageView, PDAnnot annotation)
{
    PeluView.scrollAnnotIntoView(pageView, annotation);
}
