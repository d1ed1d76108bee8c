#pragma once

#include "pellumo/graphics/draw_list.h"
#include "pellumo/graphics/rects.h"

#include <unordered_set>

namespace pellumo::graphics {

// What stands for pixels behind page views, ports and off-screen contexts: white, and on it a list
// of what was drawn. What can't be seen any more leaves the list, so it doesn't grow while the same
// place is drawn again and again.
class Surface {
public:
    explicit Surface(const DeviceRect& bounds = everywhere)
        : bounds_(bounds)
    {
    }

    const DeviceRect& bounds() const { return bounds_; }
    const DrawList& calls() const
    {
        removeSameLines();
        return calls_;
    }

    void draw(DrawCall call, const DeviceRect& clip);
    void erase(const DeviceRect& rect);
    void forgetOutside(const DeviceRect& rect); // what doesn't meet it

    // A part of the source as it is now, moved to the corner of the target and cut to it.
    void copy(const Surface& source, const DeviceRect& part, const DeviceRect& target,
        const DeviceRect& clip);
    // The same as one call.
    DrawCall asImage(const DeviceRect& part, const DeviceRect& target, Fixed opacity) const;

private:
    DrawList cut(const DeviceRect& part, std::int32_t dx, std::int32_t dy) const;
    bool cancelsInversion(const DrawCall& call);
    void noteLines(const DrawList& calls);
    void noteSameLine(const DrawCall& call, const DeviceRect& area);
    void removeSameLines() const; // that lie below others

    struct LineAgain { // in a place that had one
        std::size_t index;
        DeviceRect area;
    };

    DeviceRect bounds_;
    mutable DrawList calls_;
    mutable std::vector<LineAgain> sameLines_;
    std::unordered_set<std::size_t> linePlaces_; // of all lines in the list, and of some more
};

inline constexpr std::int32_t handleRadius = 3; // how far handles reach beyond their frame

}
