#pragma once

#include "pellumo/api/table.h"

// Accessibility.

PELU_HANDLE(AccessibleObject);

// Describes an object to those who can't see it. Only what the mask names is read or written.
struct AccessibleObjectDesc {
    enum Mask : std::uint32_t {
        parentField = 0x1,
        clientDataField = 0x10,
        roleField = 0x20,
        stateField = 0x40,
        textField = 0x80,
        nameField = 0x100,
        valueField = 0x200,
        locationField = 0x400,
        selectedItemsField = 0x8000,
        languageField = 0x20000,
    };
    // The numbers of Microsoft Active Accessibility; those from 0x20000 on are the host's own.
    enum Role : std::uint32_t {
        noRole = 0,
        list = 33,
        editableText = 42,
        pushButton = 43,
        checkButton = 44,
        radioButton = 45,
        comboBox = 46,
        signature = 0x20001,
    };

    std::uint32_t mask = 0;
    AccessibleObject parent = nullptr;
    std::uint64_t reserved[2] = {};
    void* clientData = nullptr;
    std::uint32_t role = noRole;
    std::uint32_t state = 0;
    const char* text = nullptr;
    const char* name = nullptr;
    const char* value = nullptr;
    DeviceRect location;
    std::uint64_t reserved2[4] = {};
    AccessibleObject* selectedItems = nullptr;
    std::uint64_t selectedItemCount = 0;
    std::uint64_t reserved3 = 0;
    const char* language = nullptr;
};
static_assert(offsetof(AccessibleObjectDesc, clientData) == 32);
static_assert(offsetof(AccessibleObjectDesc, text) == 48);
static_assert(offsetof(AccessibleObjectDesc, selectedItems) == 120);
static_assert(sizeof(AccessibleObjectDesc) == 152);

#define PELU_TABLE Access
#include "pellumo/api/declare_table.h"
