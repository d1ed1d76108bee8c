#pragma once

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"

// The text of whatever a decoder raises becomes the parameter of the format's own message.
template <typename Decode> void WrapDecoderErrors(std::uint16_t formatMessageId, Decode decode)
{
    try {
        decode();
    } catch (xqExFull& error) {
        ThrowEngineMessage(xqMessage(formatMessageId, error.getMessageText()));
    }
}
