/*
 * Puts texts and bytes into requests for an xqProtocol and turns replies back into text.
 * SendTextRequest goes the whole way in one call: it builds the header lines, drops those a script
 * may not set, encodes the body and decodes the answer. HttpMessage spreads the work over several
 * calls: reset picks the kind, the append methods gather lines and bytes, and send passes them on
 * and keeps the response undecoded.
 */
#include "forms/document/net/http_message.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/url.h"
#include "forms/package/utf8_text.h"
#include "pellumo/api/ascii.h"

#include <algorithm>

namespace {

constexpr std::string_view transportHeaders[] = {"accept-charset", "accept-encoding",
    "access-control-request-headers", "access-control-request-method", "connection",
    "content-length", "cookie", "cookie2", "date", "dnt", "expect", "host", "keep-alive", "origin",
    "referer", "te", "trailer", "transfer-encoding", "upgrade", "user-agent", "via"};

bool mayBeSetByScript(std::string_view line)
{
    // Colons in front are skipped before the name is cut out: ":Cookie : a=1" gives "cookie",
    // which is refused.
    if (const std::size_t start = line.find_first_not_of(':'); start != line.npos)
        line = line.substr(start, line.find(':', start) - start);
    const std::string name = toASCIILower(trimmed(line, " \t\v\f"));
    return !name.empty() && !name.starts_with("proxy-") && !name.starts_with("sec-")
        && std::ranges::count(transportHeaders, name) == 0;
}

std::string contentTypeLine(const xqString& contentType, const xqString& charset)
{
    std::string line = "Content-Type: ";
    if (contentType.isEmpty())
        return line + "application/octet-stream";
    line += contentType.view();
    return charset.isEmpty() ? line : line.append("; charset=").append(charset.view());
}

std::string toLatin1(std::string_view text)
{
    return xqString(text).toEncodedArrayByName("ISO-8859-1"_xq);
}

}

std::string NormalizeLineEnds(std::string_view text)
{
    std::string lines;
    // A CR is added only where none stands before the LF: "a\nb" becomes "a\r\nb\r\n", while
    // "a\r\n" stays as it is. An empty text becomes a single line end.
    for (const char byte : text)
        lines.append(byte == '\n' && !lines.ends_with('\r') ? "\r" : "") += byte;
    return lines.ends_with('\n') ? lines : lines + "\r\n";
}

std::string EncodeBody(const xqString& text, const xqString& charset)
{
    return charset.isEmpty() ? std::string(text.view()) : text.toEncodedArrayByName(charset);
}

xqString DecodeReply(std::string_view bytes, std::string_view contentType)
{
    constexpr std::string_view key = "charset=";
    std::unique_ptr<xqCharConverter> converter;
    // Found in a lowercase copy but cut from the original, which works because both have the same
    // length.
    if (const std::size_t start = toASCIILower(contentType).find(key); start != contentType.npos) {
        const std::string_view value = contentType.substr(start + key.size());
        converter
            = xqCharConverter::createConverter(trimmed(value.substr(0, value.find(';')), " \t\"'"));
    }
    // A reply that claims UTF-8 is checked like one that claims nothing: bytes that turn out not
    // to be UTF-8 are read as ISO-8859-1.
    if (converter && !converter->isUTF8())
        return xqString(bytes, converter.get());
    if (pkg::isUTF8(bytes))
        return xqString(bytes, &GetUTF8Converter());
    return xqString(bytes, xqCharConverter::createConverter("ISO-8859-1").get());
}

xqString PercentDecode(std::string_view text)
{
    std::string decoded;
    // "a%20b+c%4" gives "a b c": the last escape has one digit, so the loop ends there. Bytes are
    // gathered before the conversion, as one character may take several escapes, such as "%C3%A9".
    for (std::size_t i = 0; i < text.size() && (text[i] != '%' || i + 2 < text.size()); ++i) {
        const auto escaped = readPercentEscape(text.substr(i));
        decoded += escaped ? *escaped : text[i] == '+' ? ' ' : text[i];
        i += escaped ? 2 : 0;
    }
    return xqString(decoded);
}

xqString SendTextRequest(xqProtocol& protocol, const xqString& url, const xqString& extraHeaders,
    const xqString& body, const xqString& contentType, const xqString& charset)
{
    // The content type goes through the same filter as the script's lines, and ahead of them.
    const xqString given(contentTypeLine(contentType, charset) + "\r\n" + extraHeaders.c_str());
    std::string headers;
    for (std::size_t position = 0; const auto line = given.nextToken("\r\n"_xq, position);)
        if (mayBeSetByScript(*line))
            headers.append(line->view()).append("\r\n");
    const ProtocolResponse reply
        = protocol.getResponse({toLatin1(headers), EncodeBody(body, charset)}, url);
    return DecodeReply(reply.body, reply.contentType);
}

void HttpMessage::reset(Kind kind)
{
    *this = {};
    kind_ = kind;
}

void HttpMessage::appendBody(
    std::string_view bytes, const xqString& contentType, const xqString& charset)
{
    // An empty one doesn't count as the first, so a later piece can still name it.
    if (contentType_.isEmpty())
        contentType_ = contentType;
    if (charset_.isEmpty())
        charset_ = charset;
    body_ += bytes;
}

const std::string& HttpMessage::appendHeader(std::string_view line)
{
    return headers_.append(headers_.empty() ? "" : "\n").append(line);
}

void HttpMessage::send(const xqString& url)
{
    xqProtocol* protocol = LookupProtocol(ParseUrl(url).scheme);
    if (!protocol)
        ThrowEngineError(EngineError::notSupportedByProtocol);
    // Taken before the request, so that it is gone even when the protocol raises. Without a
    // protocol it stays.
    const std::string body = std::exchange(body_, {});
    // A text goes out even when it is empty. The other kinds send nothing without a body, and
    // response_ stays as it was.
    if (kind_ == Kind::text)
        response_ = protocol->getResponse({{}, EncodeBody(xqString(body), charset_)}, url);
    else if (kind_ == Kind::bytes && !body.empty()) {
        const std::string lines = headers_.empty() ? "" : "\n" + headers_ + "\n";
        response_ = protocol->getResponse(
            {toLatin1(contentTypeLine(contentType_, charset_) + lines), body}, url);
    } else if (kind_ == Kind::binary && !body.empty()) {
        // Asked first, so that a refusal comes before the error about the protocol.
        protocol->checkAccess(url, 0, true);
        ThrowEngineError(EngineError::notSupportedByProtocol); // no protocol has a way for it
    }
}
