/*
 * Makes host menu items from descriptions and puts them into menus. NewMenuItem settles the title,
 * creates the item and then installs its callbacks, and the two other functions build on it.
 */
#include "forms/util/screen/menu_items.h"

#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"

MenuItem NewMenuItem(const MenuItemDescription& description)
{
    CAS::Text title;
    // The first source that is given wins: id, then text, then name. An id of 0 counts as given.
    if (description.titleId >= 0)
        title.setFromScriptCode(static_cast<std::int16_t>(description.titleId));
    else if (description.title)
        title = CAS::Text::fromTextHandle(description.title);
    else
        title.setFromBytes(description.name, CAS::TextFormat::userInterface);
    // The title alone decides this, so a separator gets the shared name whatever the description's
    // name says.
    const bool isSeparator = title.units() == u"-";

    const MenuItem item = PeluView.newMenuItem(title.handle(),
        isSeparator ? "PeluForm:Separator" : description.name, description.submenu,
        description.longMenusOnly, description.shortcut, description.modifiers, description.icon,
        extensionID);
    const auto install = [&](const auto& entry, auto routine) {
        // A routine left null is not registered at all.
        if (routine)
            entry(item, makeCallback(routine), description.clientData);
    };
    install(PeluView.setMenuItemExecute, description.execute);
    install(PeluView.setMenuItemEnabledTest, description.enabled);
    install(PeluView.setMenuItemMarkedTest, description.marked);
    install(PeluView.setMenuItemVisibleTest, description.visible);
    return item;
}

void AddMenuItemFromDescription(Menu menu, const MenuItemDescription& description)
{
    const MenuItem item = NewMenuItem(description);
    PeluView.addMenuItem(menu, item, description.position);
    PeluView.releaseMenuItem(item);
}

void AddMenuSeparator(Menu menu, std::int32_t position)
{
    AddMenuItemFromDescription(menu, {.name = "-", .position = position});
}
