#pragma once

#include "forms/engine/base/xq_string.h"

#include <new>
#include <vector>

class xqMessage;

// One message of an exception: its text is looked up when somebody asks for it.
struct xqExMessageRecord {
    std::uint16_t id = 0;
    xqString text;
    bool hasText = false;

    void resolveText();
};

// What the forms engine throws. It is no std::exception, and std::bad_alloc is no xqException:
// whoever must let nothing through catches both.
class xqException {
public:
    virtual ~xqException() = default;

    // The texts of the messages are there from then on, as far as the host has them.
    virtual void resolveMessageTexts() const = 0;
    virtual std::size_t getMessageCount() const = 0;
    virtual const xqExMessageRecord& getMessage(std::size_t index) const = 0;

    bool hasMessageId(std::uint16_t id) const;
    std::uint16_t getFirstMessageId() const { return getMessageId(0); }
    std::uint16_t getMessageId(std::size_t index) const; // 0 past the end
    // Every text, each followed by "\n"; null without messages.
    xqString getMessageText() const;

    // Carried for those who catch; the engine's own errors have 0.
    std::uint32_t severity = 0;
};

// An error of the engine, with its messages.
class xqExFull : public xqException {
public:
    xqExFull() = default;
    explicit xqExFull(std::uint16_t messageId, std::uint32_t severity = 0);
    xqExFull(std::uint16_t messageId, const xqString& text, std::uint32_t severity = 0);
    // The message with its parameters in place.
    explicit xqExFull(const xqMessage& message, std::uint32_t severity = 0);
    xqExFull(std::uint16_t messageId, const xqMessage& message, std::uint32_t severity = 0);

    void resolveMessageTexts() const override;
    std::size_t getMessageCount() const override { return messages_.size(); }
    const xqExMessageRecord& getMessage(std::size_t index) const override
    {
        return messages_[index];
    }

    // In front they stand in reverse order.
    void appendMessages(const xqException& other, bool atEnd);

private:
    mutable std::vector<xqExMessageRecord> messages_; // whose texts are looked up late
};

// No memory is left, or a size is beyond what there can be. Its one message is
// EngineError::outOfMemory.
class xqExMemory : public xqException, public std::bad_alloc {
public:
    void resolveMessageTexts() const override { }
    std::size_t getMessageCount() const override { return 1; }
    const xqExMessageRecord& getMessage(std::size_t index) const override;
};

[[noreturn]] void ThrowEngineError(std::uint16_t messageId, std::uint32_t severity = 0);
[[noreturn]] void ThrowEngineMessage(const xqMessage& message, std::uint32_t severity = 0);
// An error without an id, whose text is the template: "%" in it is doubled, unless it stands for a
// parameter that never came.
[[noreturn]] void ThrowEngineText(const xqString& messageTemplate);
