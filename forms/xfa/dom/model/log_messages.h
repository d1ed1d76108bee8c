#pragma once

#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/values/attribute.h"

#include <map>
#include <vector>

class xqMessage;

// One message of the engine, with the moment at which it was logged.
struct XFALogMessageData {
    std::uint16_t id;
    xqString text;
    std::int32_t severity;
    xqString date; // "2026-12-26"
    xqString time; // "14:30:00.000+01:00"
};

// What went wrong without stopping the work. Its class id is the data model's too: never cast by
// it.
class XFALogMessageImpl final : public xqObjImpl {
public:
    XFA_CLASS_ID(29184, xqObjImpl)

    XFALogMessageImpl() = default;
    XFALogMessageImpl(const xqExFull& error, std::int32_t severity);
    XFALogMessageImpl(const xqMessage& message, std::int32_t severity);

    // The severity of the whole is at least that of each.
    void addMessage(const xqMessage& message, std::int32_t severity, const xqString& locale = {});

    std::vector<XFALogMessageData> data;
    std::int32_t severity = 2;

private:
    void add(std::uint16_t id, xqString text, std::int32_t severity, const xqString& locale);
};

using XFALogMessage = xqRef<XFALogMessageImpl>;

class XFALogListener : public xqObjImpl {
public:
    virtual void onLogMessage(const XFALogMessage& message) = 0;
};

// Hands messages to its listeners, or keeps them while it has none. Severity 0 is dropped.
class XFALogMessengerImpl final : public xqObjImpl {
public:
    XFA_CLASS_ID(29191, xqObjImpl)

    void sendMessage(const XFALogMessage& message);
    const std::vector<XFALogMessage>& getMessages() const { return messages_; }
    std::int32_t getHighestSeverity() const { return highestSeverity_; }

    std::vector<xqRef<XFALogListener>> listeners;
    std::map<std::uint16_t, std::int32_t> severityOverrides; // by the id of a message

private:
    std::vector<XFALogMessage> messages_;
    std::int32_t highestSeverity_ = 0;
};

using XFALogMessenger = xqRef<XFALogMessengerImpl>;
