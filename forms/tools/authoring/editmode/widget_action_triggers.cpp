/*
 * Offers a fixed table that pairs the PDF key of each widget trigger with its title.
 */
#include "forms/tools/authoring/editmode/widget_action_triggers.h"

#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"

std::span<const WidgetActionTrigger> GetWidgetActionTriggers()
{
    // Static, because the returned span only points at the array.
    static const WidgetActionTrigger triggers[] = {
        {"U"_atom, IDS_TRIGGER_MOUSE_UP},
        {"D"_atom, IDS_TRIGGER_MOUSE_DOWN},
        {"E"_atom, IDS_TRIGGER_MOUSE_ENTER},
        {"X"_atom, IDS_TRIGGER_MOUSE_EXIT},
        {"Fo"_atom, IDS_TRIGGER_ON_FOCUS},
        {"Bl"_atom, IDS_TRIGGER_ON_BLUR},
    };
    return triggers;
}
