/*
 * Fetches each cursor when it is first asked for and keeps it in a table until that is cleared;
 * WaitCursor shows entry 0 and then restores the former cursor.
 */
#include "forms/host/resources/cursors.h"

#include "forms/host/resources/embedded_resources.h"
#include "pellumo/api/pelu_view.h"

#include <array>

namespace {

constexpr std::int32_t standardCursors[] = {1112, 1112, 1, 0, 1100, 1216};
constexpr std::uint16_t ownCursor = 1000;

// Filled as they are asked for.
std::array<Cursor, std::size(standardCursors) + 1> cursors{};

}

Cursor GetCursorByIndex(std::uint32_t index)
{
    // An index above 6 throws std::out_of_range. A cursor that came back null is asked for again
    // next time.
    Cursor& cursor = cursors.at(index);
    if (!cursor)
        cursor = index < std::size(standardCursors)
            ? PeluView.getStandardCursor(standardCursors[index])
            : GetEmbeddedCursor(ownCursor);
    return cursor;
}

void ReleaseCursorTable()
{
    cursors.fill(nullptr);
}

WaitCursor::WaitCursor()
    : previous_{PeluView.getCursor()}
{
    PeluView.setCursor(GetCursorByIndex(0));
}

WaitCursor::~WaitCursor()
{
    PeluView.setCursor(previous_);
}
