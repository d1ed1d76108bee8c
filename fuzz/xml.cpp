// What is read as XML must be written as XML that can be read again.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/host/files/file.cpp forms/host/files/path.cpp system
// Needs: forms/package/utf8_text.cpp

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "fuzz/engine.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) {
        xqFixedMemoryStreamFile input(text);
        const xqDocument document = LoadXML(input);
        // Expat lets these into names in Latin-1 and UTF-16, but not in UTF-8.
        if (text.find_first_of("\xAA\xB5\xBA") != text.npos)
            return;
        xqMemoryStreamFile output;
        SaveXML(*document, output, nullptr, {.format = xqXMLSaveOptions::Format::compact});
        try {
            xqFixedMemoryStreamFile written(output.getData());
            LoadXML(written);
        } catch (const xqException&) {
            std::abort();
        }
    });
}
