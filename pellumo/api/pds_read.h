#pragma once

#include "pellumo/api/table.h"

// Reading the structure tree.

// A kid of a structure element that isn't one itself.
struct StructKid {
    CosObj object
        = nullptr; // the kid as it stands in the element; of an object reference, the object
    std::int32_t number = -1; // of marked content
    CosObj page = nullptr; // where it is; null for the element's own
    CosObj form
        = nullptr; // the form XObject in which its number counts; null for the page's content
};

#define PELU_TABLE PDSRead
#include "pellumo/api/declare_table.h"
