/*
 * Writes a mail as MIME text: headers first, then the body and perhaps an attachment in base64.
 * Control characters in recipients and subject become blanks, names and subjects beyond ASCII go
 * into encoded words, and attachment names are percent-encoded, so that what people type cannot
 * end a header line. asMIME() joins the pieces, which bring their own line ends.
 */
#include "pellumo/net/mail_message.h"

#include "pellumo/net/mail_addresses.h"

#include <openssl/evp.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <ctime>

namespace pellumo::net {
namespace {

// Every part is in base64, which has neither of these characters.
constexpr const char* boundary = "=_part-of-message_=";

std::string base64(std::string_view bytes)
{
    // Four characters for each three bytes begun: 4 bytes make 8, and 57 make 76. EVP_EncodeBlock
    // also writes a closing zero, which lands on the string's own.
    std::string text((bytes.size() + 2) / 3 * 4, '\0');
    EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
        reinterpret_cast<const unsigned char*>(bytes.data()), static_cast<int>(bytes.size()));
    return text;
}

std::string base64Part(const std::string& headers, std::string_view bytes)
{
    // A multiple of three, so that padding appears in the last line only; 57 bytes fill the 76
    // characters that MIME allows in a line.
    constexpr std::size_t bytesInLine = 57;
    std::string part = headers + "Content-Transfer-Encoding: base64\r\n\r\n";
    for (std::size_t at = 0; at < bytes.size(); at += bytesInLine)
        part += base64(bytes.substr(at, bytesInLine)) + "\r\n";
    return part;
}

std::string withoutControls(std::string text)
{
    std::ranges::replace_if(
        text, [](unsigned char c) { return c < ' ' || c == 0x7F; }, ' ');
    return text;
}

bool isASCII(std::string_view text)
{
    return std::ranges::all_of(text, [](unsigned char c) { return c < 0x80; });
}

// Each on a line of its own, with a blank in front.
std::string encodedWords(std::string_view text)
{
    // 39 bytes become 52 characters, or 64 with the marks around them, which is within the 75 that
    // an encoded word may have.
    constexpr std::size_t bytesInWord = 39;
    std::string words;
    for (std::size_t at = 0, end = 0; at < text.size(); at = end) {
        end = std::min(text.size(), at + bytesInWord);
        // With 38 letters and then a two-byte character, end goes from 39 back to 38. The lower
        // bound keeps the outer loop moving when the text is not valid UTF-8.
        while (end > at + 1 && end < text.size() && (text[end] & 0xC0) == 0x80)
            --end; // a word holds whole characters
        words
            += (at ? "\r\n =?utf-8?B?" : " =?utf-8?B?") + base64(text.substr(at, end - at)) + "?=";
    }
    return words;
}

// Addresses themselves may be UTF-8 (RFC 6532).
std::string addressHeader(const char* name, const std::string& list)
{
    std::string header;
    // Line ends and tabs are blanks by now, so commas and semicolons alone part the addresses. If
    // none is found, no header is written.
    for (const MailAddress& address : parseMailAddresses(withoutControls(list))) {
        header += header.empty() ? std::string{name} + ":" : ",\r\n";
        header += isASCII(address.name) ? " " + address.asText()
                                        : encodedWords(address.name) + " <" + address.address + ">";
    }
    return header.empty() ? header : header + "\r\n";
}

std::string subjectHeader(const std::string& subject)
{
    constexpr std::size_t longestPlain = 68;
    const std::string text = withoutControls(subject);
    // A plain text with "=?" in it could be read as an encoded word, so it is encoded, too.
    const bool isPlain
        = text.size() <= longestPlain && text.find("=?") == text.npos && isASCII(text);
    return "Subject:" + (isPlain ? " " + text : encodedWords(text)) + "\r\n";
}

std::string dateHeader()
{
    const std::time_t now = std::time(nullptr);
    std::tm time{};
    gmtime_r(&now, &time);
    // The month is cut out of the letters: March is number 2 and starts at 6. Unlike the names
    // from strftime, these do not change with the locale.
    char header[64];
    std::snprintf(header, sizeof header, "Date: %d %.3s %d %02d:%02d:%02d +0000\r\n", time.tm_mday,
        &"JanFebMarAprMayJunJulAugSepOctNovDec"[3 * time.tm_mon], time.tm_year + 1900, time.tm_hour,
        time.tm_min, time.tm_sec);
    return header;
}

std::string attachmentHeaders(const std::string& name)
{
    constexpr std::pair<std::string_view, const char*> types[] = {{".fdf", "application/vnd.fdf"},
        {".xfdf", "application/vnd.zorvik.xfdf"}, {".xdp", "application/vnd.zorvik.xdp+xml"},
        {".pdf", "application/pdf"}, {".xml", "application/xml"}, {".txt", "text/plain"}};
    const auto known
        = std::ranges::find_if(types, [&](const auto& type) { return name.ends_with(type.first); });
    std::string headers = std::string{"Content-Type: "}
        + (known == std::end(types) ? "application/octet-stream" : known->second)
        + "\r\nContent-Disposition: attachment;\r\n filename*=utf-8''";
    for (const unsigned char c : name) {
        char spelt[4];
        std::snprintf(spelt, sizeof spelt,
            (c < 0x80 && std::isalnum(c)) || c == '.' || c == '_' || c == '-' ? "%c" : "%%%02X", c);
        headers += spelt;
    }
    return headers + "\r\n";
}

}

std::string MailMessage::asMIME() const
{
    const std::string head = dateHeader() + addressHeader("To", to) + addressHeader("Cc", cc)
        + addressHeader("Bcc", bcc) + subjectHeader(subject) + "MIME-Version: 1.0\r\n";
    const std::string text = base64Part("Content-Type: text/plain; charset=utf-8\r\n", body);
    // Without an attachment, the headers of the text part carry on those of the mail, and the
    // part's blank line ends them all.
    if (!attachment)
        return head + text;
    const std::string next = std::string{"\r\n--"} + boundary;
    return head + "Content-Type: multipart/mixed; boundary=\"" + boundary + "\"\r\n" + next + "\r\n"
        + text + next + "\r\n" + base64Part(attachmentHeaders(attachment->name), attachment->bytes)
        + next + "--\r\n";
}

}
