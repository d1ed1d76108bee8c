#pragma once

#include "pellumo/api/pelu_view.h"

// What the host asks about the undo records of one type. It keeps the pointer. Slots may be null.
// The records of a compound step are undone from the last to the first, and redone the other way.
struct UndoHandler {
    std::uint64_t size = sizeof(UndoHandler);
    const char* type = nullptr;
    // Of a compound step, only the record that runs first is asked whether it can. After a false
    // from undo or redo, that record and those behind it stay where they are.
    bool (*canUndo)(UndoRecord) = nullptr;
    bool (*undo)(UndoRecord) = nullptr;
    bool (*canRedo)(UndoRecord) = nullptr;
    bool (*redo)(UndoRecord) = nullptr;
    void (*getUndoTitle)(UndoRecord, HostText title) = nullptr;
    void (*getRedoTitle)(UndoRecord, HostText title) = nullptr;
    void (*free)(UndoRecord) = nullptr;
    // Once around all records of a step, also when one fails.
    void (*begin)(ViewDoc) = nullptr;
    void (*end)(ViewDoc) = nullptr;
};
static_assert(sizeof(UndoHandler) == 88 && offsetof(UndoHandler, undo) == 24
    && offsetof(UndoHandler, free) == 64);
