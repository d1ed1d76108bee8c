/*
 * Converts text to the bytes of a file and back, with UTF-8 as the form in between. The mark is
 * added on the way out and taken off on the way in.
 */
#include "forms/document/datafiles/text_files.h"

#include "forms/host/values/text.h"
#include "forms/package/utf8_text.h"
#include "forms/util/strings/identifiers.h"

#include <algorithm>

namespace {

constexpr std::string_view utf8Mark = "\xEF\xBB\xBF";

}

std::string_view GetMarkOfTextFile(std::string_view text)
{
    // The unsigned type matters: in a signed char, bytes from 0x80 up are negative and would pass
    // for ASCII. Empty text gets no mark.
    return std::ranges::all_of(text, [](unsigned char byte) { return byte < 0x80; }) ? ""
                                                                                     : utf8Mark;
}

std::string EncodeTextFile(std::u16string_view text, bool alwaysMarked)
{
    CAS::Text encoder;
    encoder.setFromUnicode(text);
    const std::string encoded = encoder.utf8();
    return std::string{alwaysMarked ? utf8Mark : GetMarkOfTextFile(encoded)} + encoded;
}

std::optional<std::string> DecodeTextFile(std::string_view bytes)
{
    if (bytes.starts_with("\xFE\xFF") || bytes.starts_with("\xFF\xFE"))
        return TextFromMarkedUTF16(bytes).utf8();
    if (bytes.starts_with(utf8Mark))
        return std::string{bytes.substr(utf8Mark.size())};
    return pkg::isUTF8(bytes) ? std::optional{std::string{bytes}} : std::nullopt;
}
