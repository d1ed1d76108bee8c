#pragma once

#include <cstddef>

class xqTextStream;

// What happened to a text since it was last laid out. Indexes are those of the displayed stream as
// it is now, in whichever of the streams inside it the change was made.
struct xqTextDisplayChange {
    enum class Kind {
        none,
        insertion,
        deletion,
        overflow, // of one frame, which is filled again
        span,
        point, // where a frame starts
        everything,
        everythingAfterPoint,
    };

    // The first three kinds.
    void set(Kind, const xqTextStream*, std::size_t index, std::size_t count);
    void setPoint(const xqTextStream*, std::size_t index);
    void mergeSpan(const xqTextStream*, std::size_t index, std::size_t count);
    void clear() { *this = {}; }

    // Behind it the text is as it was.
    std::size_t getEnd() const { return kind == Kind::deletion ? index : index + count; }

    const xqTextStream* stream = nullptr; // only to compare: it may be gone
    std::size_t index = 0;
    std::size_t count = 0;
    Kind kind = Kind::none;
    bool needsPlacement = false;
};
