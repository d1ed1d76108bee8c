// Reads the bytes as the content of a page, moves and removes some of its elements, and writes it;
// what was written must be read and written as the same.
//
// Needs: pellumo/content pellumo/fonts pellumo/cos pellumo/core/atoms.cpp pellumo/core/errors.cpp
// Needs: pellumo/core/tables.cpp pellumo/model/page_tree.cpp pellumo/model/reading.cpp system
// Needs: pellumo/support/memory.cpp pellumo/support/numbers.cpp pellumo/support/streams.cpp
// Needs: pellumo/text/encodings.cpp pellumo/text/single_byte_encodings.cpp

#include "pellumo/content/elements.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/object_parser.h"
#include "pellumo/cos/objects.h"

#include <cstdio>
#include <cstdlib>

using namespace pellumo;

namespace {

constexpr std::string_view resourcesText
    = "<< /Font << /F << /Subtype /Type1 /BaseFont /Courier >> >> /Properties << /P << >> >>"
      " /XObject << /X << /Subtype /Form /BBox [0 0 9 9] >> >> >>";

// The resources become those that it needs.
std::string written(const content::Content& content, CosObj& resources)
{
    const CosDoc document = cos::getObjectDoc(resources);
    return content::readContents(content.write(document, Atom::none, &resources));
}

}

// Atoms are never given back: with -fork=1 a new process takes over before they run out.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    const CosDoc document = cos::newDocument();
    catchError([&] {
        CosObj resources = cos::ObjectParser{*document, resourcesText, 0}.parse().handle();
        const auto read = [&](std::string_view operators) {
            return content::Content{
                content::newStreamOf(document, operators, Atom::none), resources};
        };
        const std::string_view input{reinterpret_cast<const char*>(bytes), size};
        content::Content first = read(input);
        first.box();
        if (first.elements().size() > 2) {
            content::Element* const moved = first.elements()[0];
            first.insert(1, moved);
            first.remove(0);
            first.remove(1);
        }
        const std::string once = written(first, resources);
        if (const std::string again = written(read(once), resources); again != once) {
            std::fprintf(
                stderr, "written first:\n%s\nand then:\n%s\n", once.c_str(), again.c_str());
            std::abort();
        }
    });
    cos::closeDocument(document);
    return 0;
}
