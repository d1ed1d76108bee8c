/*
 * Keeps one list of routines for each kind of bar part, in priority order, with a routine at most
 * once in each.
 */
#include "forms/document/workflow/state/message_bar.h"

#include <algorithm>
#include <map>

namespace {

std::map<std::int32_t, std::vector<UIHandler>> uiHandlers;

}

void RegisterUIHandler(
    UIHandlerRoutine routine, std::int32_t kind, std::int32_t priority, void* clientData)
{
    std::vector<UIHandler>& handlers = uiHandlers[kind];
    if (std::ranges::find(handlers, routine, &UIHandler::routine) != handlers.end())
        return;
    // Finds the first handler that isn't above the new priority: 500 added to 900, 500, 100 goes
    // between 900 and the old 500.
    const auto place = std::ranges::find_if(
        handlers, [&](const UIHandler& handler) { return handler.priority <= priority; });
    handlers.insert(place, {routine, priority, clientData});
}

void UnregisterUIHandler(UIHandlerRoutine routine, std::int32_t kind)
{
    std::erase_if(
        uiHandlers[kind], [&](const UIHandler& handler) { return handler.routine == routine; });
}

std::vector<UIHandler> GetUIHandlerList(std::int32_t kind)
{
    return uiHandlers[kind];
}
