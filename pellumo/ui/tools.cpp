/*
 * Holds the list of tools and the one that is active, which is the same for every document. The
 * list is built on first use and does not change afterwards, so a Tool is simply a pointer into
 * it, and comparing pointers compares tools. The active tool changes in setActiveTool alone, which
 * also tells the listeners.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/core/notifications.h"
#include "pellumo/ui/host_menus.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/view.h"

#include <deque>

struct ToolRecord {
    Atom type;
    bool takesPresses; // presses on a field are the tool's, not the field's
};

namespace pellumo::ui {
namespace {

struct Tools {
    std::deque<ToolRecord> all; // the first one is active at the start
    Tool active;

    Tools()
    {
        all = {{internAtom("Hand"), false}, {internAtom("Select"), false},
            {internAtom("Authoring"), true}};
        for (const MenuItemDescription& tool : fieldTools())
            all.push_back({internAtom(tool.name), true});
        // Set last, when the list is complete, so that it points at a record that stays.
        active = &all.front();
    }
};

Tools& tools()
{
    // Not deleted on purpose of the program's end: code that runs while statics are destroyed can
    // still use its tools.
    static auto& tools = *new Tools;
    return tools;
}

}

Tool getToolByType(Atom type)
{
    for (ToolRecord& tool : tools().all)
        if (tool.type == type)
            return &tool;
    return nullptr;
}

Atom getToolType(Tool tool)
{
    return tool ? tool->type : Atom::none;
}

Tool getActiveTool()
{
    return tools().active;
}

Tool getViewDocActiveTool(ViewDoc)
{
    return getActiveTool(); // every document is worked on with the same tool
}

void setActiveTool(Tool tool, bool)
{
    Tool old = getActiveTool();
    // Choosing the active tool again sends no notification.
    if (!tool || tool == old)
        return;
    // The change comes before the notification, so a listener that calls getActiveTool gets the
    // new tool. The old one can no longer be asked for and is sent along.
    tools().active = tool;
    hostNotifications().send(HostNotification::didChangeTool, view::getActiveViewDoc(), old, tool);
}

bool getToolFlag(Tool tool)
{
    return tool && tool->takesPresses;
}

}
