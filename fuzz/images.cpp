// Every format of image, told by its first bytes. Seeds: forms/engine/graphics/images/testdata.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/graphics/images forms/engine/locale
// Needs: forms/host/files/file.cpp forms/host/files/path.cpp system

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/graphics/images/image.h"
#include "forms/engine/graphics/images/image_data.h"
#include "fuzz/engine.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view file) {
        xqFixedMemoryStreamFile stream(file);
        xqGfxImageData data;
        xqGfxImage(stream, data).decode(file.size() % 2 == 0);
    });
}
