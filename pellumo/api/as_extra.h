#pragma once

#include "pellumo/api/table.h"

// Texts, key-value cabinets and dates.
//
// The Unicode forms of a text, named by 16-bit codes: 0 is UTF-16BE, 1 UTF-16 in the order of this
// machine, 2 UTF-8, 3 UTF-32BE, 4 UTF-32 in the order of this machine. Encodings are the Mac OS
// text encodings, and -10 is PDFDocEncoding. Writing scripts are numbered as on the Mac; -1 is
// none.
//
// A text keeps the bytes that it lends until it changes or is asked for others.

enum class CabType : std::int16_t {
    none = -1,
    boolean = 0,
    integer = 1,
    atom = 2,
    real = 3,
    string = 4,
    text = 5,
    binary = 6,
    pointer = 7,
    cabinet = 8, // paths too are stored as cabinets
    null = 9,
    unsignedInteger = 10,
    integer64 = 11,
};

// Sees one entry of a cabinet, and answers whether to go on.
using CabEntryProc = bool (*)(HostCab cabinet, const char* key, CabType type, void* clientData);

#define PELU_TABLE ASExtra
#include "pellumo/api/declare_table.h"
