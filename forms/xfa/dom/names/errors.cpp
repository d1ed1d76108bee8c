#include "forms/xfa/dom/names/errors.h"

#include "forms/engine/base/messages.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

xqExFull MakeXFAError(std::uint16_t messageId, std::initializer_list<std::string_view> parameters,
    std::uint32_t severity)
{
    xqMessage message = xqMessage::collecting(messageId);
    for (const std::string_view parameter : parameters) {
        constexpr std::size_t longest = 1000; // that anybody reads in a message
        xqString shown(parameter);
        if (const std::size_t length = shown.countCodePoints(); length > longest)
            shown.replaceCodePoints("...", longest, length - longest);
        message.addParam(shown);
    }
    return xqExFull(message, severity);
}

void ThrowXFAError(std::uint16_t messageId, std::initializer_list<std::string_view> parameters)
{
    throw MakeXFAError(messageId, parameters);
}

bool IsXFARowRefusal(std::uint16_t messageId)
{
    return messageId == XFAError::limitReached || messageId == XFAError::rowsStay;
}
