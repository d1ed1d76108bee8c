/*
 * Connects a properties page to its host panel and to the text edit of the document it serves.
 * Notifications and refreshes look up the edit first and do nothing without one that allows rich
 * text.
 */
#include "forms/fields/textedit/commands/pages/page.h"

#include "forms/fields/textedit/commands/property_handler.h"
#include "forms/fields/textedit/text_edit.h"

void PeluTextEditPropertyPanel::addToContainer(PropertyContainer container, std::int32_t index)
{
    // Must be set before initControls, whose pageItem calls find their items through it.
    container_ = container;
    PeluViewUserInterface.addInspectorPanel(container, getPanelRecord(), index);
    PeluViewUserInterface.setPanelIdentifier(container, panelId, "PI_Actions");
    initControls();
}

void PeluTextEditPropertyPanel::serve(ViewDoc view, PropertyBar bar)
{
    view_ = view;
    bar_ = bar;
}

void PeluTextEditPropertyPanel::refresh()
{
    if (PLTSInteractiveContext* context = findContext())
        update(*context);
}

void PeluTextEditPropertyPanel::onItemNotify(DialogItem item, Notifier notifier, ItemId id)
{
    PLTSInteractiveContext* context = findContext();
    // A notification without a notifier is passed on; one with a notifier counts only if it is of
    // the user-changed type.
    if (context && (!notifier || UITCORE.isNotifierType(notifier, userChangedNotifier)))
        itemChanged(*context, item, id);
}

DialogItem PeluTextEditPropertyPanel::pageItem(ItemId id) const
{
    return PeluViewUserInterface.getPanelItem(container_, panelId, id);
}

PLTSInteractiveContext* PeluTextEditPropertyPanel::findContext() const
{
    PLTSInteractiveContext* context = FindActiveTextContext(view_);
    // An edit of plain text is treated like no edit at all.
    return context && context->allowsRichText() ? context : nullptr;
}

void PeluTextEditPropertyPanel::showChange() const
{
    RefreshTextProperties(view_, container_, bar_);
}
