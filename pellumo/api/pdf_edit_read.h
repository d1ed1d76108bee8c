#pragma once

#include "pellumo/api/table.h"

// Reading the contents of pages and forms as elements.

// What acquireObject and releaseObject count. Whoever makes an object holds it once. Only the host
// looks inside.
struct ContentObjectRecord {
    virtual ~ContentObjectRecord() = default;
    int references = 1;
};
struct PageContentRecord : ContentObjectRecord { };
struct ContentElementRecord : ContentObjectRecord { };
struct ContentFontRecord : ContentObjectRecord { };
struct ContentEncodingRecord : ContentObjectRecord { };
struct ContentColorSpaceRecord : ContentObjectRecord { };
struct ContentExtGStateRecord : ContentObjectRecord { };
struct SysFontRecord : ContentObjectRecord { };

enum class ElementKind : std::int32_t {
    other = 0,
    text = 1,
    form = 4,
    container = 12,
    pattern = 14,
    shading = 16
};

#define PELU_TABLE PDFEditRead
#include "pellumo/api/declare_table.h"
