#pragma once

#include "pellumo/api/types.h"

#include <cstddef>

// What the host's Actions tab is to edit. The record and both arrays come from
// PeluSupport.allocMemory; the host frees them and destroys the labels.
struct ActionsPanelRecord {
    struct Trigger {
        Atom key; // of an annotation's `AA`; "U" stands for its `A`
        HostText label;
    };

    std::uint32_t size = sizeof(ActionsPanelRecord);
    ViewDoc document = nullptr;
    CosObj* annotations = nullptr;
    std::int32_t annotationCount = 0;
    Trigger* triggers = nullptr;
    std::int32_t triggerCount = 0;
    std::uint16_t editable = 0;
};
static_assert(sizeof(ActionsPanelRecord) == 48 && offsetof(ActionsPanelRecord, editable) == 44);
static_assert(sizeof(ActionsPanelRecord::Trigger) == 16);
