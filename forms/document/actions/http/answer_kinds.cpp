/*
 * Sorts what comes back from a request: the content type into a kind of answer, and network errors
 * and HTTP statuses into the numbers of messages. Both message tables share one lookup, which
 * falls back to a general message, so an unlisted error still has something to show.
 */
#include "forms/document/actions/http/answer_kinds.h"

#include "forms/host/resources/ui_string_ids.h"
#include "pellumo/api/inet_axes.h"

#include <algorithm>
#include <span>
#include <strings.h>

namespace {

struct Message {
    std::int32_t code;
    std::int32_t text;
};

constexpr Message networkMessages[]
    = {{networkAborted, IDS_NETWORK_ABORTED}, {networkUnauthorized, IDS_UNAUTHORIZED},
        {networkTimeout, IDS_NETWORK_TIMEOUT}, {networkNotFound, IDS_NETWORK_NOT_FOUND},
        {networkProxy, IDS_NETWORK_PROXY}, {networkNoConnection, IDS_NETWORK_NO_CONNECT},
        {networkInvalidAddress, IDS_NETWORK_INVALID}, {networkInsecure, IDS_NETWORK_SSL}};

constexpr Message statusMessages[] = {{400, IDS_SERVICE_BAD_REQUEST}, {401, IDS_UNAUTHORIZED},
    {402, IDS_UNAUTHORIZED}, {403, IDS_UNAUTHORIZED}, {404, IDS_NETWORK_NOT_FOUND},
    {407, IDS_NETWORK_PROXY}, {408, IDS_NETWORK_TIMEOUT}, {409, IDS_NETWORK_NO_CONNECT},
    {410, IDS_SERVICE_MISSING}, {413, IDS_SERVICE_FORBIDDEN}, {422, IDS_SERVICE_FORBIDDEN},
    {500, IDS_SERVICE_SERVER_ERROR}, {502, IDS_NETWORK_NO_CONNECT}, {503, IDS_NETWORK_NO_CONNECT},
    {504, IDS_NETWORK_TIMEOUT}, {507, IDS_SERVICE_SERVER_ERROR}};

// The first match wins, and the tables are short enough to be searched from the start.
std::int32_t lookUp(std::span<const Message> messages, std::int32_t code)
{
    const auto found = std::ranges::find(messages, code, &Message::code);
    return found == messages.end() ? IDS_NETWORK_GENERAL : found->text;
}

}

ResponseType ClassifyResponseType(std::string_view contentType)
{
    using enum ResponseType;
    constexpr std::pair<std::string_view, ResponseType> types[]
        = {{"application/vnd.fdf", formData}, {"application/fdf", formData},
            {"application/vnd.zorvik.xfdf", formData}, {"application/xfdf", formData},
            {"application/vnd.adobe.xfdf", formData}, {"application/vnd.zorvik.xdp+xml", formData},
            {"application/vnd.adobe.xdp+xml", formData}, {"application/pdf", pdf},
            {"text/html", html}, {"text/plain", plainText}};
    for (const auto& [start, type] : types)
        if (contentType.size() >= start.size()
            && strncasecmp(contentType.data(), start.data(), start.size()) == 0)
            return type;
    return other;
}

std::int32_t MessageForNetworkError(std::int32_t error)
{
    return lookUp(networkMessages, error);
}

std::int32_t MessageForHTTPStatus(std::int32_t status)
{
    // Within 400 to 599 an unlisted status such as 418 gets the general message. Outside, as with
    // 200 or 302, the result is 0, by which callers know that there is nothing to report.
    return status >= 400 && status <= 599 ? lookUp(statusMessages, status) : 0;
}
