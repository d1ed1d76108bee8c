/*
 * Answers for the fields panel, the widget property handler and glyph variations while none of
 * them exists. Panel queries return false and leave their output arguments as they were.
 */
#include "forms/ui/authoring/authoring.h"

#include "forms/host/tables/host_calls.h"
#include "forms/ui/authoring/fields_panel.h"
#include "forms/ui/authoring/glyph_variations.h"
#include "pellumo/api/errors.h"

// There is no fields panel yet.

bool RegisterFieldsPanelNotifications()
{
    // True although nothing is registered, since false would end the plug-in's start.
    return true;
}
void RegisterFieldsPanelViewNotifications() { }
void UnregisterFieldsPanelViewNotifications() { }
void InitWidgetPropertyHandler() { }
void ReleaseWidgetPropertyHandler() { }
void RefreshFieldsPanel(ViewDoc) { }
bool FieldsPanelExists(ViewDoc)
{
    return false;
}
bool FieldsPanelGetSortBy(ViewDoc, FormString&)
{
    return false;
}
bool FieldsPanelSetSortBy(ViewDoc, bool)
{
    return false;
}
bool FieldsPanelGetTabOrder(ViewDoc, Atom&)
{
    return false;
}
bool FieldsPanelSetTabOrder(ViewDoc, Atom)
{
    return false;
}
bool FieldsPanelGetLabels(ViewDoc, std::vector<FormString>&)
{
    return false;
}
// Unlike the panel queries, this raises a host error instead of answering false, so callers have
// to be ready for one.
bool GetVariationSequences(char32_t, const CAS::Text&, std::vector<FormString>&)
{
    raiseHostError(errNotSupported);
}
