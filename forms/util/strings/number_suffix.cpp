#include "forms/util/strings/number_suffix.h"

#include "forms/util/strings/numbers.h"

#include <string>

std::int32_t StripNumberSuffix(FormString& name, char separator)
{
    const std::u16string text = name.units();
    const std::size_t digits = text.find_last_not_of(u"0123456789") + 1;
    if (digits < 2 || digits == text.size() || text[digits - 1] != char16_t(separator))
        return -1;
    const std::size_t width = name.kind() == FormString::utf16 ? 2 : 1;
    const std::size_t suffix = (text.size() - digits + 1) * width;
    name.setBytes(name.bytes().substr(0, name.bytes().size() - suffix), name.kind());
    return ParseInt(std::string(text.begin() + digits, text.end()));
}

void AppendNumberSuffix(FormString& name, std::int32_t number, char separator)
{
    name.appendAsOwnKind(FormString::plain(separator + std::to_string(number)));
}
