/*
 * Draws a field after its value has changed: buttons have a look built only where their on state
 * lacks one and then switch states, while other fields regenerate their appearances.
 */
#include "forms/fields/kinds/check_box/shown_value.h"

#include "forms/fields/kinds/check_box/check_box_base.h"

void ShowFieldValue(CPDField& field)
{
    auto* const buttons = dynamic_cast<CChkBxBasedField*>(&field);
    if (!buttons)
        return field.regenerateAppearances({}, false);
    // A state that the form's author didn't draw would show nothing.
    buttons->forEachWidget([](CWidget& widget) {
        auto* button = dynamic_cast<CChkBxBasedWidget*>(&widget);
        if (button && !button->hasAppearance("N"_atom, button->getOnState()))
            button->buildAppearance({}, true);
    });
    buttons->refreshAppearanceStates();
}
