/*
 * Plain values that say where to move in a stream and how to open one.
 */
#pragma once

#include <cstdint>

struct xqStreamPos {
    enum class Origin { start, current, end };

    // Counted from origin, so it may be negative: {-1, Origin::end} is the last byte.
    std::int64_t offset = 0;
    Origin origin = Origin::start;
};

struct xqStreamOpenMode {
    enum class Access { read, write, readWrite };
    enum class Existence { any, mustExist, mustBeNew };

    Access access = Access::read;
    bool isUnbuffered = false; // reads go straight to the source
    Existence existence = Existence::any;
    bool removesOnClose = false;

    bool canRead() const { return access != Access::write; }
    bool canWrite() const { return access != Access::read; }
};
