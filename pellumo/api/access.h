#pragma once

#include "pellumo/api/table.h"

// Accessibility: what people learn of a document who can't see it. Plug-ins describe objects, and
// the assistive technology reads them. All texts are in UTF-8.

PELU_HANDLE(AccessibleObject);

// Describes an object. Only what the mask names is read or written.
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
    // The numbers of Microsoft Active Accessibility, those above 1000 of IAccessible2; those from
    // 0x20000 on are the host's own.
    enum Role : std::uint32_t {
        noRole = 0,
        document = 15, // of what createDocumentObject makes
        group = 20,
        table = 24,
        columnHeader = 25,
        row = 28,
        cell = 29,
        link = 30,
        list = 33,
        listItem = 34,
        graphic = 40,
        staticText = 41,
        editableText = 42,
        pushButton = 43,
        checkButton = 44,
        radioButton = 45,
        comboBox = 46,
        dateEditor = 1029,
        heading = 1044, // its level is the value
        imageMap = 1046,
        page = 1053,
        signature = 0x20001,
        barcode = 0x20002,
    };
    enum State : std::uint32_t {
        noState = 0,
        selected = 0x2,
        focused = 0x4,
        checked = 0x10,
        mixed = 0x20,
        readOnly = 0x40,
        expanded = 0x200, // a drop-down list that is open
        busy = 0x800,
        invisible = 0x8000,
        focusable = 0x100000,
        invalidSignature = 0x800000, // the host's own, as is the last one
        cutOff = 0x10000000, // the page has only a part of the text; the host's own
        protectedText = 0x20000000,
        namesFile = 0x40000000, // its text is the path of a file; the host's own
        required = 0x80000000,
    };

    std::uint32_t mask = 0;
    AccessibleObject parent = nullptr;
    std::uint64_t reserved[2] = {};
    void* clientData = nullptr;
    std::uint32_t role = noRole;
    std::uint32_t state = 0;
    const char* text = nullptr; // that the page shows of it
    const char* name = nullptr;
    const char* value = nullptr;
    DeviceRect location; // in the window
    std::uint64_t reserved2[4] = {};
    AccessibleObject* selectedItems = nullptr;
    std::uint64_t selectedItemCount = 0;
    std::uint64_t reserved3 = 0;
    const char* language = nullptr;
};
static_assert(offsetof(AccessibleObjectDesc, clientData) == 32);
static_assert(offsetof(AccessibleObjectDesc, text) == 48);
static_assert(offsetof(AccessibleObjectDesc, location) == 72);
static_assert(offsetof(AccessibleObjectDesc, selectedItems) == 120);
static_assert(offsetof(AccessibleObjectDesc, language) == 144);
static_assert(sizeof(AccessibleObjectDesc) == 152);

// Describes a table, or one of its cells. The number of rows is always read and written.
struct AccessibleTableInfo {
    enum Mask : std::uint32_t { cellField = 0x10, columnField = 0x40, headersField = 0x400 };

    std::uint32_t mask = 0;
    std::uint64_t reserved[2] = {};
    std::uint32_t rowCount = 0;
    AccessibleObject cell = nullptr;
    std::uint32_t reserved2 = 0;
    std::uint32_t column = 0; // of the cell, from 0
    std::uint64_t reserved3[2] = {};
    const AccessibleObject* headers = nullptr; // of that column
    std::uint64_t headerCount = 0;
};
static_assert(offsetof(AccessibleTableInfo, rowCount) == 24);
static_assert(offsetof(AccessibleTableInfo, cell) == 32);
static_assert(offsetof(AccessibleTableInfo, column) == 44);
static_assert(offsetof(AccessibleTableInfo, headers) == 64);
static_assert(sizeof(AccessibleTableInfo) == 80);

struct AccessibleDocumentRecord {
    std::uint64_t reserved[3] = {};
    PDDoc document = nullptr;
};
static_assert(sizeof(AccessibleDocumentRecord) == 32);

// What assistive technology can do with an object. The host knows "ScrollTo", "TakeFocus" and
// "DefaultAction". That of "ScrollTo" has a second argument, which is null.
struct AccessibleAction {
    static constexpr const char* typeName = "AAAAction*"; // in a cabinet
    using ScrollProc = bool (*)(AccessibleObject object, void* unused, void* clientData);
    using Proc = bool (*)(AccessibleObject object, void* clientData); // false when nothing was done

    TableRoutine procedure = nullptr;
    void* clientData = nullptr;
    const char* trigger = nullptr; // how people do it without assistive technology
    const char* description = nullptr;
    const char* shortcut = nullptr;
};

namespace AccessibilityEvent {
inline constexpr std::int32_t actionsFollow = 291; // those registered next are for this document
inline constexpr std::int32_t documentBuilt = 303;
inline constexpr std::int32_t focus = 0x8005;
inline constexpr std::int32_t selection = 0x8006;
inline constexpr std::int32_t stateChange = 0x800A;
inline constexpr std::int32_t locationChange = 0x800B; // of the caret
inline constexpr std::int32_t valueChange = 0x800E;
}

// How assistive technology reads the text that is edited. The cabinet has each procedure under its
// name, as "GetCaretOffsetProc", with "AAA" before that as its type, and what is handed to it under
// "GetCaretOffsetData", as a void*. Offsets count characters; a range is its start and its end.
namespace AccessibleTextProcs {
enum Unit : std::int32_t { word = 1, paragraph = 4, line = 5 };

using GetCaretOffset = std::int32_t (*)(void* data); // -1 without a text
using GetTextAttribs = bool (*)(HostCab style, void* data); // "font-family" and "font-size"
// Left, top, right and bottom, in thousandths of a point from the corner of the text.
using GetCharBoundingRect = bool (*)(std::int32_t offset, std::int32_t* edges, void* data);
using GetOffsetAtPoint = std::int32_t (*)(const std::int32_t* point, void* data); // of its word
using GetRangeAt = bool (*)(std::int32_t offset, Unit unit, std::int32_t* range, void* data);
using GetNumSelections = std::int32_t (*)(void* data);
using GetNthSelectionRange = bool (*)(std::int32_t index, std::int32_t* range, void* data);
using GetNewRange = bool (*)(std::int32_t* range, void* data); // that was changed last
using GetDeletedText = bool (*)(HostText text, std::int32_t* range, void* data);
}

#define PELU_TABLE Access
#include "pellumo/api/declare_table.h"
