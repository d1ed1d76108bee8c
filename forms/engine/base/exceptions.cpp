/*
 * Builds the engine's exceptions from message ids or ready texts and reads them back. A message
 * given by its id alone is stored without text, which is loaded from the resources when
 * resolveMessageTexts or getMessageText asks for it. The base class works through the virtual
 * getMessageCount and getMessage, so its searches serve both kinds of exception.
 */
#include "forms/engine/base/exceptions.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/messages.h"

#include <algorithm>

void xqExMessageRecord::resolveText()
{
    // A failed load leaves hasText false, so the next call tries again.
    if (!hasText)
        hasText = text.loadResource(id);
}

bool xqException::hasMessageId(std::uint16_t id) const
{
    for (std::size_t i = 0; i < getMessageCount(); ++i) {
        if (getMessage(i).id == id)
            return true;
    }
    return false;
}

std::uint16_t xqException::getMessageId(std::size_t index) const
{
    return index < getMessageCount() ? getMessage(index).id : 0;
}

xqString xqException::getMessageText() const
{
    // Must come first, as xqExFull::getMessage hands out records as they are, perhaps still
    // without text.
    resolveMessageTexts();
    xqString text;
    for (std::size_t i = 0; i < getMessageCount(); ++i)
        text.append(getMessage(i).text).append("\n");
    return text;
}

xqExFull::xqExFull(std::uint16_t messageId, std::uint32_t severity)
    : messages_{{messageId}}
{
    this->severity = severity;
}

// The text counts as resolved even when it is empty, so the resource of this id never replaces it.
xqExFull::xqExFull(std::uint16_t messageId, const xqString& text, std::uint32_t severity)
    : messages_{{messageId, text, true}}
{
    this->severity = severity;
}

xqExFull::xqExFull(const xqMessage& message, std::uint32_t severity)
    : xqExFull(message.getId(), message, severity)
{
}

xqExFull::xqExFull(std::uint16_t messageId, const xqMessage& message, std::uint32_t severity)
    : xqExFull(messageId, message.getText(), severity)
{
}

void xqExFull::resolveMessageTexts() const
{
    for (xqExMessageRecord& message : messages_)
        message.resolveText();
}

void xqExFull::appendMessages(const xqException& other, bool atEnd)
{
    // Copied first, so that an exception can also be appended to itself.
    std::vector<xqExMessageRecord> added;
    for (std::size_t i = 0; i < other.getMessageCount(); ++i)
        added.push_back(other.getMessage(i));
    // Messages 1 and 2 put in front of 3 give 2, 1, 3, as if each had been put in front in turn.
    if (!atEnd)
        std::ranges::reverse(added);
    messages_.insert(atEnd ? messages_.end() : messages_.begin(), added.begin(), added.end());
}

const xqExMessageRecord& xqExMemory::getMessage(std::size_t) const
{
    // One record serves all exceptions of this type, whatever the index.
    static xqExMessageRecord message{EngineError::outOfMemory};
    message.resolveText();
    return message;
}

void ThrowEngineError(std::uint16_t messageId, std::uint32_t severity)
{
    throw xqExFull(messageId, severity);
}

void ThrowEngineMessage(const xqMessage& message, std::uint32_t severity)
{
    throw xqExFull(message, severity);
}

void ThrowEngineText(const xqString& messageTemplate)
{
    throw xqExFull(xqMessage::fromTemplate(messageTemplate));
}
