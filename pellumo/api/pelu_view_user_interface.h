#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/api/table.h"

// Drawing, form-edit mode, the task pane, property bars and preference tables.

PELU_HANDLE(Panel);
PELU_HANDLE(UIFont);

// Which bundle's resources the dialogs and strings come from; the host keeps the pointer.
struct ResourceContext {
    std::uint32_t resourceMap = 0;
    const void* bundle = nullptr;
};

using PageViewDestroyProc = void (*)(PageView pageView, void* clientData);

// Hears of a section that somebody else changed.
using DataChangeReceiver = void (*)(
    Atom channel, const char* name, const char* section, std::uint32_t flag, void* clientData);

#define PELU_TABLE PeluViewUserInterface
#include "pellumo/api/declare_table.h"
