#pragma once

#include "pellumo/api/table.h"

// Signature fields and their state.

struct SignatureEvent {
    std::int32_t number = 0;
    PDDoc document = nullptr;
    PDAnnot annotation = nullptr; // the widget of the signature
};

#define PELU_TABLE DigSigHFT
#include "pellumo/api/declare_table.h"
