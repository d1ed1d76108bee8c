#pragma once

#include "pellumo/api/graphics_manager.h"

#include <cstddef>

// What a picture was made from, for outputs that can take it as it is.
struct TOQPictureFileInterface {
    static constexpr char name[] = "TOQPictureFileInterface";

    // Copied. It shows the very pixels of the picture, in grey or red, green and blue.
    void (*SetJPEG)(TOQImage picture, const char* bytes, std::size_t size);
};
