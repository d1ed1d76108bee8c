/*
 * Turns error codes and texts into single lines for messages; onOneLine and fromOneLine are a pair
 * in which just the backslashes are taken back.
 */
#include "pellumo/app/refusal.h"

#include "pellumo/support/error_messages.h"
#include "pellumo/ui/terminal.h"

#include <cstdio>
#include <utility>

namespace pellumo {

std::string messageOf(std::int32_t code)
{
    if (std::string message = messageOfError(code); !message.empty())
        return message;
    char buffer[32];
    std::snprintf(buffer, sizeof buffer, "host error 0x%08X", static_cast<unsigned>(code));
    return buffer;
}

std::string inQuotes(const std::string& text)
{
    return "'" + text + "'";
}

std::string onOneLine(const std::string& text)
{
    std::string line;
    char last = 0;
    for (const char c : text) {
        // The last character is renewed before the test, so CR LF gives one escaped line end,
        // while LF LF gives two.
        const bool endsLineOnce = std::exchange(last, c) == '\r' && c == '\n';
        if (endsLineOnce)
            continue;
        switch (c) {
        case '\\':
            line += "\\\\";
            break;
        case '\t':
            line += "\\t";
            break;
        case '\r':
        case '\n':
            line += "\\n";
            break;
        default:
            line += c;
        }
    }
    return ui::escapeControls(line);
}

std::string fromOneLine(std::string text)
{
    // Stepping past the backslash that is kept stops it from pairing with the next one: four
    // become two, not one.
    for (std::size_t at = 0; (at = text.find("\\\\", at)) != text.npos; ++at)
        text.erase(at, 1);
    return text;
}

}
