#pragma once

#include "pellumo/api/table.h"

// The browser that shows a document.

PELU_HANDLE(EWHRequest);

// They run from the idle loop, and not once the request is released.
struct EWHClientProcs {
    void (*status)(std::int32_t code, const char* text, std::size_t count, std::intptr_t,
        std::intptr_t, void* client);
    void (*data)(const char* bytes, std::size_t count, std::uint32_t flag, void* client);
    void (*done)(std::int32_t result, void* client, void* data); // 0 is success
};

#define PELU_TABLE EWHPrivHFT
#include "pellumo/api/declare_table.h"
