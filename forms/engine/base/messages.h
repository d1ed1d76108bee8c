#pragma once

#include "forms/engine/base/atoms.h"
#include "forms/engine/base/xq_string.h"

#include <concepts>
#include <vector>

// The text of a message, made of a localised template and of what takes the place of its "%"s.
//
//     xqMessage(id).substituteInt(degrees)                        one after the other, as they come
//     xqMessage::collecting(id).addParam(from).addParam(to)       "%2" may stand before "%1"
//
// "%5.2d" gives a number a width and decimals, "%x" writes it in hexadecimal digits and "%c" as a
// character; "%%" is one "%".
class xqMessage {
public:
    explicit xqMessage(std::uint16_t messageId);
    xqMessage(std::uint16_t messageId, const xqString& parameter);
    static xqMessage fromTemplate(const xqString& messageTemplate);
    // Its parameters are put in when the text is asked for: "%1" to "%9" name their place, other
    // placeholders take them in turn. Those that nobody gave are empty.
    static xqMessage collecting(std::uint16_t messageId);
    static xqMessage collectingFromTemplate(const xqString& messageTemplate);

    std::uint16_t getId() const { return id_; }

    // Into the next placeholder; at the end of the text when there is none left.
    xqMessage& substituteChar(char character);
    xqMessage& substituteInt(std::uint32_t value);
    xqMessage& substituteString(std::string_view text);

    // For collecting messages.
    xqMessage& addParam(std::string_view text);
    template <std::integral Number> xqMessage& addIntParam(Number value)
    {
        return addParam(std::to_string(value));
    }

    // Final from the first time on: parameters that come later are not used.
    const xqString& getText();
    xqString getText() const { return xqMessage(*this).getText(); }

private:
    xqMessage() = default;
    void restart(const xqString& messageTemplate);
    void copyToNextPlaceholder();
    struct Placeholder {
        std::string width; // digits and points
        char conversion;
    };
    Placeholder takePlaceholder();
    void appendNumber(const Placeholder& placeholder, std::uint32_t value);
    void preparePlaceholders();
    void substitutePending();

    std::uint16_t id_ = 0;
    xqString template_;
    std::size_t position_ = 0; // what of the template comes next
    xqString text_;
    std::vector<std::size_t> order_; // the parameter of each placeholder
    std::vector<xqString> parameters_;
};
