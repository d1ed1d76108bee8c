#include "forms/xfa/dom/names/errors.h"

#include "forms/engine/base/messages.h"

xqExFull MakeXFAError(std::uint16_t messageId, std::initializer_list<std::string_view> parameters,
    std::uint32_t severity)
{
    xqMessage message = xqMessage::collecting(messageId);
    for (const std::string_view parameter : parameters)
        message.addParam(parameter);
    return xqExFull(message, severity);
}

void ThrowXFAError(std::uint16_t messageId, std::initializer_list<std::string_view> parameters)
{
    throw MakeXFAError(messageId, parameters);
}
