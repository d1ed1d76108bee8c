#pragma once

#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/base/io/stream_pos.h"

#include <cstdint>

// The whole size, in bytes. The stream stays where it is.
inline std::int64_t GetStreamSize(xqStreamFile& stream)
{
    const std::int64_t position = stream.tell();
    stream.seek({0, xqStreamPos::Origin::end});
    const std::int64_t size = stream.tell();
    stream.seek(position);
    return size;
}
