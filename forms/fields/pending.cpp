#include "forms/fields/annot_handler.h"
#include "forms/fields/edit_clients.h"
#include "forms/fields/exported_entries.h"
#include "forms/fields/page_templates.h"
#include "forms/fields/text_widget.h"
#include "forms/fields/tree_notifications.h"
#include "forms/fields/trigger_actions.h"
#include "forms/fields/widget.h"
#include "pellumo/api/pelu_view.h"

// The fields of documents are not known yet.

void InitFieldActions() { }
void InitStateAppearanceCache() { }
void TermStateAppearanceCache() { }
void InstallWidgetAnnotHandler() { }
void RemoveWidgetAnnotHandler() { }
void InstallFormActionHandlers() { }
void RegisterFieldTreeNotifications() { }
void InitFieldEditClients() { }
EditClient* FindEditClientForType(Atom)
{
    return nullptr;
}
bool EditClientEndEdit(EditClient*, PDAnnot annotation, PageView pageView)
{
    return pageView && PeluView.endAnnotEdit(pageView, annotation);
}
void RegisterTextWidgetNotifications() { }
void ExportFieldEntries() { }
bool InitPageTemplates()
{
    return true;
}
void PageTemplatesCommand(void*) { }
bool PageTemplatesEnabled(void*)
{
    return false;
}
