#pragma once

#include <cstdint>

// Bits of an annotation's `F`.
enum AnnotFlag : std::uint32_t {
    annotInvisible = 0x1, // unless a handler knows its type
    annotHidden = 0x2,
    annotPrint = 0x4,
    annotNoView = 0x20,
    annotReadOnly = 0x40,
    annotLocked = 0x80,
    annotToggleNoView = 0x100, // annotNoView is turned round while it has the pointer or the focus
};

// Bits of a field's `Ff`.
enum FieldFlag : std::uint32_t {
    flagReadOnly = 0x1,
    flagRequired = 0x2,
    flagNoExport = 0x4,
    flagMultiline = 0x1000,
    flagPassword = 0x2000,
    flagNoToggleToOff = 0x4000,
    flagRadio = 0x8000,
    flagPushbutton = 0x10000,
    flagCombo = 0x20000,
    flagEdit = 0x40000,
    flagSort = 0x80000,
    flagFileSelect = 0x100000,
    flagMultiSelect = 0x200000,
    flagDoNotSpellCheck = 0x400000,
    flagDoNotScroll = 0x800000,
    flagComb = 0x1000000,
    flagRichText = 0x2000000, // of text fields; of buttons: radios in unison
    flagCommitOnSelChange = 0x4000000,
    flagRightToLeft = 0x10000000, // mirrored in MEOptions, for readers that drop unknown flags
};
