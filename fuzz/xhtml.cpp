// The first byte chooses the document's version, and the rest is XHTML rich text. What is written
// of it must read again.
//
// Needs: forms/engine/base forms/engine/locale forms/engine/graphics forms/engine/markup system
// Needs: forms/engine/text forms/engine/text/attr forms/engine/text/model forms/engine/text/styles
// Needs: forms/engine/text/unicode forms/engine/text/display/line/points.cpp

#include "forms/engine/markup/rtf_out.h"
#include "forms/engine/markup/testing.h"
#include "forms/engine/text/model/testing.h"
#include "fuzz/engine.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    if (size == 0)
        return 0;
    constexpr int versions[] = {306, 306, 306, 302, 300, 208, 207, 201};
    RichText markup;
    xqTextStream stream, again;
    stream.setLegacy(xqTextLegacy::forVersion(versions[bytes[0] % std::size(versions)]));
    feedEngine(bytes + 1, size - 1, [&](std::string_view text) { markup.readInto(stream, text); });
    if (!findFault(stream).empty())
        std::abort();

    markup.readInto(again, markup.write(stream));
    xqMarkupRtfOut writer;
    stream.writeMarkup(writer, nullptr, false, true);
    writer.getResult();
    return 0;
}
