// Reads tab-delimited text, quotes every cell, and expects to read the same again.
//
// Needs: forms/document/formdata/tab_text_reader.cpp

#include "forms/document/formdata/tab_text_reader.h"

#include <cstdint>
#include <cstdlib>
#include <string>

namespace {

// Rewrites the parsed cells in one quoted form, which the entry point feeds back in: a second pass
// must give the same bytes, so cells and row starts have survived.
std::string withAllCellsQuoted(std::string_view text)
{
    std::string out;
    ParseTabText(text, [&](std::string_view cell, bool startsRow) {
        // Empty only before the first cell, as even an empty cell leaves two quotes.
        if (!out.empty())
            out += startsRow ? '\r' : '\t';
        out += '"';
        // A quote within a cell is doubled: a"b becomes "a""b".
        for (const char c : cell)
            out.append(c == '"' ? 2 : 1, c);
        out += '"';
    });
    return out;
}

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    const std::string once = withAllCellsQuoted({reinterpret_cast<const char*>(bytes), size});
    if (withAllCellsQuoted(once) != once)
        std::abort();
    return 0;
}
