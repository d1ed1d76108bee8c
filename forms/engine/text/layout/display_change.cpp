/*
 * Keeps one record of all that happened to a text since its last layout. The first change is
 * stored as it is. For a later one, set moves the pending range along with its text, and mergeSpan
 * then widens the range over the new place, or gives up on ranges and marks everything.
 */
#include "forms/engine/text/layout/display_change.h"

#include <algorithm>

void xqTextDisplayChange::set(
    Kind newKind, const xqTextStream* changed, std::size_t at, std::size_t length)
{
    if (kind == Kind::none) {
        *this = {changed, at, length, newKind, needsPlacement};
        return;
    }
    // What is pending moves with its text.
    const auto moved = [&](std::size_t place) {
        if (place <= at || newKind == Kind::overflow)
            return place;
        // Deleting 10 characters at 5 takes a pending place 8 to 8 - min(3, 10) = 5, never in
        // front of the deletion.
        return newKind == Kind::insertion ? place + length : place - std::min(place - at, length);
    };
    // Taken before index changes, because getEnd() reads it.
    const std::size_t end = moved(getEnd());
    index = moved(index);
    count = end - index;
    mergeSpan(changed, at, newKind == Kind::insertion ? length : 0);
}

void xqTextDisplayChange::setPoint(const xqTextStream* changed, std::size_t at)
{
    set(Kind::point, changed, at, 0);
}

void xqTextDisplayChange::mergeSpan(const xqTextStream* changed, std::size_t at, std::size_t length)
{
    if (kind == Kind::none) {
        *this = {changed, at, length, Kind::span, needsPlacement};
    } else if (kind == Kind::point) {
        kind = Kind::everythingAfterPoint;
    } else if (kind >= Kind::everything || stream != changed) {
        // The comparison relies on the order of the enum: both kinds of everything come last.
        kind = Kind::everything;
    } else {
        const std::size_t end = std::max(getEnd(), at + length);
        index = std::min(index, at);
        count = end - index;
        kind = Kind::span;
    }
}
