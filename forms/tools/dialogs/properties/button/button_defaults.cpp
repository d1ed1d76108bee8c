/*
 * Stores the layout, cut to 16 bits, and then the highlight mode's name as one preference entry
 * for buttons.
 */
#include "forms/tools/dialogs/properties/button/button_defaults.h"

#include "forms/fields/support/type_defaults.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/core.h"

void SaveButtonPropertyDefaults(Atom highlightMode, std::uint32_t layout)
{
    WritePref(TypeDefaultsSection("Button"_atom).c_str(), "Button",
        {std::int32_t{static_cast<std::int16_t>(layout)},
            FormString::plain(Core.getAtomString(highlightMode))});
}
