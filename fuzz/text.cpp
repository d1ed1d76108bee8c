// The first line is a tab specification, the second a text, and each further byte a choice in a
// series of edits of that text.
//
// Needs: forms/engine/base forms/engine/locale forms/engine/graphics forms/engine/markup system
// Needs: forms/engine/text forms/engine/text/attr forms/engine/text/model forms/engine/text/styles
// Needs: forms/engine/text/unicode

#include "forms/engine/text/model/random_edits.h"
#include "fuzz/engine.h"

#include <cstdio>
#include <cstdlib>

namespace {

xqString takeLine(std::string_view& input)
{
    const std::string_view line = input.substr(0, input.find('\n'));
    input.remove_prefix(std::min(line.size() + 1, input.size()));
    return xqString().append(line);
}

void require(bool condition, const std::string& what)
{
    if (condition)
        return;
    std::fputs(what.c_str(), stderr);
    std::abort();
}

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view input) {
        xqTextTabList tabs, again;
        tabs.parse(takeLine(input), true, false);
        tabs.nextStop(tabs.stopAt(~std::uint64_t{0}).getPosition());
        require(again.parse(tabs.toString(true), true, false), "written stops don't read");

        xqTextStream stream(takeLine(input));
        require(stream.getPlainText().countCodePoints() == stream.getCharCount(), "miscounted");
        const auto pick = [&](std::size_t limit) {
            // When the input has run out, it never answers "go on".
            const std::size_t byte = input.empty() ? 1 : static_cast<unsigned char>(input.front());
            input.remove_prefix(!input.empty());
            return byte % limit;
        };
        while (!input.empty()) {
            editAtRandom(stream, pick);
            const std::string fault = findFault(stream);
            require(fault.empty(), fault);
            xqTextRange word(&stream, pick(256), pick(256));
            word.selectWord(pick(2));
            word.extendForDelete(pick(2), false, pick(2));
        }
    });
}
