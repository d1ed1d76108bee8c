#pragma once

#include "pellumo/api/types.h"

// The plug-in's cursors: 0 and 1 wait, 2 text, 3 the arrow, 4 the hand, 5 text that runs upwards,
// 6 the plug-in's own.
Cursor GetCursorByIndex(std::uint32_t index);
void ReleaseCursorTable();

// Shows the waiting cursor for as long as it lives.
class WaitCursor {
public:
    WaitCursor();
    ~WaitCursor();
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;

private:
    Cursor previous_;
};
