#pragma once

#include "pellumo/api/graphics_manager.h"

#include <cstddef>

// What a picture is made from, for outputs that can take it as it is.
struct TOQPictureFileInterface {
    static constexpr char name[] = "TOQPictureFileInterface";

    // Copied. It shows the very pixels of the picture, in grey or red, green and blue.
    void (*SetJPEG)(TOQImage picture, const char* bytes, std::size_t size);
    // The file of a photo for which the camera was turned, as if it had been held upright: for the
    // caller to free. Null for all others.
    char* (*TurnUpright)(const char* bytes, std::size_t size, std::size_t* newSize);
};
