// A photo that may have to be turned. Seeds: forms/engine/graphics/images/testdata.
//
// Needs: pellumo/graphics/photos.cpp

#include "pellumo/graphics/photos.h"

#include <cstdint>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    pellumo::graphics::turnUpright({reinterpret_cast<const char*>(bytes), size});
    return 0;
}
