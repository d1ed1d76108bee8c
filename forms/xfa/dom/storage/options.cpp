/*
 * Turns option texts into typed values. SetOptionByName finds the record for a name and hands the
 * text to setValue, which tries the alternatives of the format from left to right through parse.
 * The first that fits decides both the stored value and the match index, and the getters then
 * insist on that kind. A fixed record keeps its value until reset.
 */
#include "forms/xfa/dom/storage/options.h"

#include "forms/engine/base/number_text.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <cmath>

std::optional<XFAOptionRecord::Value> XFAOptionRecord::parse(
    std::string_view alternative, std::int32_t index, const xqString& text)
{
    if (alternative == "%s")
        return text;
    if (alternative == "%lf") {
        const double number = ParseEngineNumber(text);
        // A text that is no finite number still matches here, but with an empty value: the option
        // then counts as set, while getNumber raises wrongOptionType.
        return std::isfinite(number) ? Value(number) : Value();
    }
    if (std::int32_t number = 0; alternative == "%d" && !text.isEmpty() && text.toInt(number))
        return number;
    if (alternative == "%b" && (text.view() == "0" || text.view() == "1"))
        return text.view() == "1";
    if (!alternative.starts_with('%') && alternative == text.view())
        return Word{index};
    return std::nullopt;
}

void XFAOptionRecord::setValue(const xqString& text, bool isFixed)
{
    if (isFixed_) {
        // Values are compared after parsing, not as texts: with "%d", a fixed 7 accepts a fixed
        // "07". The copy is reset first, or its setValue would end up in this branch again.
        XFAOptionRecord other = *this;
        other.reset();
        if (isFixed && (other.setValue(text), !equals(other)))
            ThrowXFAError(XFAError::optionIsFixed, {name_});
        return;
    }
    clearValue();
    std::size_t position = 0;
    for (std::int32_t index = 0;
         const auto alternative = xqString::borrow(format_).nextToken("|"_xq, position); ++index) {
        if (auto value = parse(*alternative, index, text)) {
            value_ = std::move(*value);
            match_ = index;
            isFixed_ = isFixed;
            return;
        }
    }
    // The old value was cleared before the search, so a refused text leaves the option unset.
    ThrowXFAError(XFAError::invalidOptionValue, {name_, text});
}

void XFAOptionRecord::clearValue()
{
    value_ = {};
    match_ = -1;
}

void XFAOptionRecord::reset()
{
    clearValue();
    isFixed_ = false;
}

template <class Kind> const Kind& XFAOptionRecord::require() const
{
    if (!std::holds_alternative<Kind>(value_))
        ThrowXFAError(XFAError::wrongOptionType, {name_});
    return std::get<Kind>(value_);
}

bool XFAOptionRecord::getBoolean() const
{
    return require<bool>();
}

std::int32_t XFAOptionRecord::getInteger() const
{
    return require<std::int32_t>();
}

double XFAOptionRecord::getNumber() const
{
    return std::holds_alternative<std::int32_t>(value_) ? getInteger() : require<double>();
}

const xqString& XFAOptionRecord::getString() const
{
    return require<xqString>();
}

std::optional<std::size_t> SetOptionByName(std::string_view prefix,
    std::span<XFAOptionRecord* const> options, const xqString& name, const xqString& value,
    bool isFixed)
{
    if (name.isEmpty()) {
        for (XFAOptionRecord* option : options)
            option->reset();
        return std::nullopt;
    }
    std::string_view own = name.view();
    if (const std::size_t end = own.find('_'); end != own.npos) {
        // The beginning of the prefix is enough: with the prefix "config", "con_x" finds "x". The
        // test for 0 is needed because any prefix starts with the empty text.
        if (end == 0 || !prefix.starts_with(own.substr(0, end)))
            ThrowXFAError(XFAError::invalidOptionPrefix, {name});
        own.remove_prefix(end + 1);
    }
    for (std::size_t i = 0; i < options.size(); ++i) {
        if (options[i]->getName() == own) {
            options[i]->setValue(value, isFixed);
            return i;
        }
    }
    ThrowXFAError(XFAError::unknownOption, {name});
}
