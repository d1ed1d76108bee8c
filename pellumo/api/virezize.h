#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/api/table.h"

// Digital editions.

// The scanner registers `done` as an idle procedure, with the request as its client data.
struct ScanRequest {
    IdleProc done = nullptr;
    std::uint64_t result = 0; // stays 0 when nothing was scanned
};
static_assert(sizeof(ScanRequest) == 16);

#define PELU_TABLE Virezize
#include "pellumo/api/declare_table.h"
