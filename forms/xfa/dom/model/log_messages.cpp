/*
 * Builds timestamped log messages from errors and single messages, and passes them on. Each entry
 * can raise the severity of its whole message. By that severity, after any overrides, the
 * messenger drops the message, keeps it or delivers it.
 */
#include "forms/xfa/dom/model/log_messages.h"

#include "forms/engine/base/messages.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/lc_time.h"

XFALogMessageImpl::XFALogMessageImpl(const xqExFull& error, std::int32_t severity)
{
    error.resolveMessageTexts();
    for (std::size_t i = 0; i < error.getMessageCount(); ++i)
        add(error.getMessage(i).id, error.getMessage(i).text, severity, {});
    // Matters for an error without messages, where add is never called.
    this->severity = std::max(this->severity, severity);
}

XFALogMessageImpl::XFALogMessageImpl(const xqMessage& message, std::int32_t severity)
{
    addMessage(message, severity);
}

void XFALogMessageImpl::addMessage(
    const xqMessage& message, std::int32_t severity, const xqString& locale)
{
    add(message.getId(), message.getText(), severity, locale);
}

void XFALogMessageImpl::add(
    std::uint16_t id, xqString text, std::int32_t severity, const xqString& localeName)
{
    const xqLocaleFallbackList locale
        = localeName.isEmpty() ? xqLocaleFallbackList::getDefault() : localeName;
    LcTime now = LcTime::now(locale);
    now.setLocalZone();
    data.push_back({id, text.trimTrailingSpace(), severity,
        LcDate::today(locale).format("YYYY-MM-DD"_xq), now.format("HH:MM:SS.FFFzz"_xq)});
    this->severity = std::max(this->severity, severity);
}

void XFALogMessengerImpl::sendMessage(const XFALogMessage& message)
{
    if (!severityOverrides.empty()) {
        // The whole is worked out anew from its entries, so the initial 2 no longer holds it up: a
        // single entry overridden to 0 makes the message 0, and it is dropped.
        message->severity = 0;
        for (XFALogMessageData& data : message->data) {
            if (const auto found = severityOverrides.find(data.id);
                found != severityOverrides.end())
                data.severity = found->second;
            message->severity = std::max(message->severity, data.severity);
        }
    }
    highestSeverity_ = std::max(highestSeverity_, message->severity);
    if (message->severity == 0)
        return;
    if (listeners.empty())
        messages_.push_back(message);
    // A copy, so that a listener may add or remove listeners while it is called.
    for (const auto& listener : std::vector(listeners))
        listener->onLogMessage(message);
}
