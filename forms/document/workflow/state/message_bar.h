#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <vector>

// Other plug-ins may add to the bar above documents: buttons, or a text of their own.

enum MessageBarPart : std::int32_t { barToolbar = 0, barDescription = 2 };
using UIHandlerRoutine = void (*)(std::int32_t kind, HostCab request, void* clientData);

// Where several are registered, those of a higher priority come first, and of equal ones the
// latest. The bar's own parts come between the priorities 1001 and 1000.
void RegisterUIHandler(
    UIHandlerRoutine routine, std::int32_t kind, std::int32_t priority, void* clientData);
void UnregisterUIHandler(UIHandlerRoutine routine, std::int32_t kind);

struct UIHandler {
    UIHandlerRoutine routine;
    std::int32_t priority;
    void* clientData;

    bool comesFirst() const { return priority > 1000; } // before the own parts
};
std::vector<UIHandler> GetUIHandlerList(std::int32_t kind);

// The state of the active document: 1 while its fields stand out, 2 when it has none to fill in.
std::int32_t GetHighlightFieldsState();
bool ToggleHighlightFields(); // what it is then
