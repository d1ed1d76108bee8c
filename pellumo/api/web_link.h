#pragma once

#include "pellumo/api/table.h"

// Links to the web.

struct WebLinkParams {
    std::uint64_t size = 16;
    const char* frame = nullptr;
};

#define PELU_TABLE WebLink
#include "pellumo/api/declare_table.h"
