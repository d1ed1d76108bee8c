#pragma once

#include "pellumo/api/uitcore.h"

// The space of the colour that the person picks as "none".
inline constexpr std::int32_t noColorSpace = 127;

using ColorProc = void (*)(const HostColor& color, void* clientData);

struct ColorPickerRecord {
    std::uint64_t size = sizeof(ColorPickerRecord);
    DialogItem item = nullptr;
    HostColor color;
    std::uint16_t options[2] = {}; // of its look
    ColorProc picked = nullptr;
    void* clientData = nullptr;
};
static_assert(sizeof(ColorPickerRecord) == 56 && offsetof(ColorPickerRecord, color) == 16
    && offsetof(ColorPickerRecord, picked) == 40);
