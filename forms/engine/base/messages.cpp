/*
 * Builds message texts from templates with printf-like placeholders, and loads the templates from
 * the string resources. A message either takes its values one by one in template order, each
 * substitution filling the open placeholder and copying the plain text up to the next, or collects
 * parameters first and fills them in when getText is called, which lets a template number them.
 * Both ways share template_, position_ and text_: between calls, position_ stands just behind the
 * "%" of the open placeholder, or at or past the end.
 */
#include "forms/engine/base/messages.h"

#include "forms/host/resources/ui_strings.h"
#include "forms/host/values/text.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdio>

xqMessage::xqMessage(std::uint16_t messageId)
    : id_(messageId)
{
    restart(xqString::fromResource(messageId));
}

xqMessage::xqMessage(std::uint16_t messageId, const xqString& parameter)
    : xqMessage(messageId)
{
    substituteString(parameter);
}

xqMessage xqMessage::fromTemplate(const xqString& messageTemplate)
{
    xqMessage message;
    message.restart(messageTemplate);
    return message;
}

xqMessage xqMessage::collecting(std::uint16_t messageId)
{
    xqMessage message = collectingFromTemplate(xqString::fromResource(messageId));
    message.id_ = messageId;
    return message;
}

xqMessage xqMessage::collectingFromTemplate(const xqString& messageTemplate)
{
    xqMessage message;
    message.template_ = messageTemplate;
    message.preparePlaceholders();
    return message;
}

void xqMessage::restart(const xqString& messageTemplate)
{
    template_ = messageTemplate;
    position_ = 0;
    copyToNextPlaceholder();
}

// Copies plain text and turns "%%" into "%", which is why it loops instead of stopping at the
// first percent sign. A lone "%" at the very end is dropped.
void xqMessage::copyToNextPlaceholder()
{
    const std::string_view text = template_;
    while (position_ < text.size()) {
        const std::size_t percent = std::min(text.find('%', position_), text.size());
        text_.append(text.substr(position_, percent - position_));
        position_ = percent + 1;
        if (position_ >= text.size())
            return;
        if (text[position_] != '%')
            return; // behind the "%" of a placeholder
        text_.appendChar('%');
        ++position_;
    }
}

// Reads the open placeholder and moves behind it: "%04lx" gives the width "04" and the conversion
// 'x'. Once the template is used up the conversion is '\0', and a further value lands at the end
// of the text.
xqMessage::Placeholder xqMessage::takePlaceholder()
{
    const std::string_view text = template_;
    const auto next = [&] { return position_ < text.size() ? text[position_] : '\0'; };
    Placeholder placeholder{};
    while (std::isdigit(static_cast<unsigned char>(next())) || next() == '.')
        placeholder.width += text[position_++];
    if (next() == 'l')
        ++position_;
    placeholder.conversion = next();
    ++position_;
    return placeholder;
}

void xqMessage::appendNumber(const Placeholder& placeholder, std::uint32_t value)
{
    // The format is rebuilt from digits, dots and a fixed conversion, so it matches the one
    // unsigned argument whatever the template says. "%04x" with 255 gives "00FF", and 'd' prints
    // unsigned too.
    const std::string format
        = "%" + placeholder.width + (placeholder.conversion == 'x' ? "X" : "u");
    std::array<char, 336> number{}; // a longer one is cut, an impossible one left out
    std::snprintf(number.data(), number.size(), format.c_str(), value);
    text_.append(number.data());
}

xqMessage& xqMessage::substituteChar(char character)
{
    const Placeholder placeholder = takePlaceholder();
    // The cast keeps a character above 127 from being sign-extended: 0xE9 prints as 233.
    if (placeholder.conversion == 'd' || placeholder.conversion == 'x')
        appendNumber(placeholder, static_cast<unsigned char>(character));
    else
        text_.appendChar(character);
    copyToNextPlaceholder();
    return *this;
}

xqMessage& xqMessage::substituteInt(std::uint32_t value)
{
    const Placeholder placeholder = takePlaceholder();
    if (placeholder.conversion == 'c')
        text_.appendChar(static_cast<char>(value));
    else
        appendNumber(placeholder, value);
    copyToNextPlaceholder();
    return *this;
}

xqMessage& xqMessage::substituteString(std::string_view text)
{
    takePlaceholder();
    text_.append(text);
    copyToNextPlaceholder();
    return *this;
}

xqMessage& xqMessage::addParam(std::string_view text)
{
    parameters_.emplace_back(text);
    return *this;
}

const xqString& xqMessage::getText()
{
    substitutePending();
    return text_;
}

// Notes which parameter each placeholder takes, and makes all of them "%s".
void xqMessage::preparePlaceholders()
{
    constexpr std::string_view conversions = "dfusxX";
    const std::string_view text = template_;
    std::string rewritten;
    for (std::size_t i = 0; i < text.size(); ++i) {
        rewritten += text[i];
        if (text[i] != '%' || i + 1 == text.size())
            continue;
        const char next = text[++i];
        const bool isLong = next == 'l' && i + 1 < text.size()
            && conversions.find(text[i + 1]) != std::string_view::npos;
        // A single digit is the parameter's number, so "%2 of %1" notes 2, 1 and becomes "%s of
        // %s", while "%12" is parameter 1 followed by the text "2".
        if (isASCIIDigit(next))
            order_.push_back(static_cast<std::size_t>(next - '0'));
        else if (isLong || conversions.find(next) != std::string_view::npos)
            order_.push_back(order_.size());
        else {
            rewritten += next;
            continue;
        }
        rewritten += 's';
        i += isLong;
    }
    // This comes last because text is a view of template_, which restart replaces.
    restart(xqString(rewritten));
}

void xqMessage::substitutePending()
{
    // Without parameters the order is kept, so they can still be added and filled in by a later
    // getText.
    if (order_.empty() || parameters_.empty())
        return;
    // Numbers count from the lowest one used, so "%1" takes the first parameter. With one
    // parameter, "%3 %1" leaves both empty, as the missing third comes first.
    const std::size_t first = *std::ranges::min_element(order_);
    bool isMissing = false; // from the first missing one on, all are empty
    for (const std::size_t number : order_) {
        isMissing = isMissing || number - first >= parameters_.size();
        substituteString(isMissing ? std::string_view() : parameters_[number - first].view());
    }
    // Cleared so that another getText doesn't substitute the same values again.
    order_.clear();
    parameters_.clear();
}

// Looks the string up by its name first and by its number if that gives nothing. On failure the
// string is left empty, not with its former text.
bool xqString::loadResource(std::uint16_t messageId)
{
    *this = getEmpty();
    if (!ASExtra)
        return false;
    const CAS::Text text;
    LoadUIStringGuarded(("IDS_VUV_" + std::to_string(messageId)).c_str(), text.handle());
    if (text.isEmpty())
        LoadUIStringByIndex(messageId, text.handle());
    *this = xqString(text.utf8());
    return !isEmpty();
}
