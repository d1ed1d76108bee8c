/*
 * Helpers for the tests of the image decoders: they build numbers for files made by hand, run a
 * decoder over bytes in memory and return its result or its error text. The expected text of a
 * nested error is built from the same message classes, so tests need not repeat the wording.
 */
#pragma once

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/base/testing.h"
#include "forms/engine/graphics/images/image.h"
#include "forms/engine/graphics/images/image_data.h"
#include "pellumo/testing/host_test.h"

#include <array>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

// Numbers of image files, the lowest byte first.
inline std::string littleEndian(std::uint32_t value, std::size_t size = 4)
{
    std::string bytes;
    // Higher bytes that do not fit are dropped: 0x0102 in 2 bytes gives 02 01.
    for (; size > 0; --size, value >>= 8)
        bytes += static_cast<char>(value);
    return bytes;
}

inline std::string readTestFile(const std::string& name)
{
    std::ifstream stream("forms/engine/graphics/images/testdata/" + name, std::ios::binary);
    // A missing file fails the test but does not stop it; the result is then empty.
    EXPECT_TRUE(stream) << name;
    return {std::istreambuf_iterator<char>(stream), {}};
}

inline xqGfxImageData decodeImage(std::string_view file, bool allowsTiles = true)
{
    xqFixedMemoryStreamFile stream(file);
    xqGfxImageData data;
    xqGfxImage(stream, data).decode(allowsTiles);
    return data;
}

// The messages that decoding the file raises; empty when it succeeds.
inline std::string decodingError(std::string_view file, bool allowsTiles = true)
{
    try {
        decodeImage(file, allowsTiles);
        return {};
    } catch (xqExFull& error) {
        return std::string(error.getMessageText().view());
    }
}

// The text of a format's message around that of what went wrong in its decoder.
inline std::string wrappedText(
    std::uint16_t formatId, std::uint16_t innerId, const char* parameter = nullptr)
{
    xqExFull inner(parameter ? xqMessage(innerId, parameter) : xqMessage(innerId));
    return std::string(
        xqExFull(xqMessage(formatId, inner.getMessageText())).getMessageText().view());
}

inline std::string pixelsOf(const xqGfxImageData& image)
{
    return {image.pixels.begin(), image.pixels.end()};
}
