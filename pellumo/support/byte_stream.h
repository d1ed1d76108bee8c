#pragma once

#include "pellumo/api/types.h"

#include <cstddef>
#include <string>

// What a ByteStream points to. Closing the stream deletes it.
struct ByteStreamRecord {
    virtual ~ByteStreamRecord() = default;
    // How many bytes came; 0 is the end.
    virtual std::size_t read(void* buffer, std::size_t count);
    // How many bytes went.
    virtual std::size_t write(const void* bytes, std::size_t count);
};

namespace pellumo {

// The rest of the stream.
std::string readToEnd(ByteStream stream);

}
