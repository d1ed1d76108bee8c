/*
 * Passes interface strings on by number as a host text, bytes or a FormString, all by way of
 * LoadUIString.
 */
#include "forms/host/resources/ui_form_strings.h"

#include "forms/host/resources/ui_strings.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"

#include <algorithm>
#include <cstring>
#include <string_view>

void LoadUIString(std::int32_t id, HostText text)
{
    if (text)
        LoadUIStringByIndex(id, text);
}

void LoadUIStringBytes(std::int32_t id, char* buffer, std::size_t size)
{
    if (size == 0)
        return;
    CAS::Text text;
    LoadUIString(id, text.handle());
    const std::string_view bytes = text.getBytes(CAS::TextFormat::userInterface);
    // With the buffer zeroed and at most size - 1 bytes copied, a zero is left at the end: "Hello"
    // in 4 bytes becomes "Hel".
    std::memset(buffer, 0, size);
    std::copy_n(bytes.begin(), std::min(bytes.size(), size - 1), buffer);
}

FormString FormString::fromResource(std::int32_t id)
{
    CAS::Text text;
    LoadUIString(id, text.handle());
    return fromText(text.handle());
}
