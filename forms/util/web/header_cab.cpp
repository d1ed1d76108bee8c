/*
 * Converts between lines of keys and values in one string and the text entries of a cab.
 */
#include "forms/util/web/header_cab.h"

#include "forms/util/strings/bounded_string.h"
#include "forms/util/values/cab_entries.h"

#include <algorithm>
#include <cstring>

void HeaderCab::parse(const std::string& utf8)
{
    entries_ = CAS::Cab::create();
    constexpr const char* blanks = " \t";
    // Splitting writes zeros into the text, so it needs a copy; `line` and `value` point into it.
    std::string text = utf8;
    char* rest = nullptr;
    for (char* start = text.data();
         char* line = ASstrtok_safe(start, separators_.c_str(), rest, text.size() + 1);
         start = nullptr) {
        line += std::strspn(line, blanks);
        // Only the first colon divides: "A: b:c" gives the key "A" and the value "b:c".
        char* colon = std::strchr(line, ':');
        if (!colon)
            continue;
        *colon = 0;
        const char* value = colon + 1 + std::strspn(colon + 1, blanks);
        if (!*value)
            continue;
        CAS::Text valueText = CAS::Text::fromUTF8(value);
        entries_.putText(line, valueText);
    }
}

std::string HeaderCab::serialize() const
{
    const auto withoutSeparators = [&](std::string text) {
        std::erase_if(text, [&](char c) { return separators_.find(c) != separators_.npos; });
        return text;
    };
    std::string text;
    for (const auto& [key, type] : ListCabEntries(entries_.handle())) {
        // Entries of other types are not written, so they do not survive a round trip.
        if (type != CabType::text)
            continue;
        if (!text.empty())
            text += separators_.substr(0, 1);
        text += withoutSeparators(key) + ":" + withoutSeparators(entries_.getText(key).utf8());
    }
    return text;
}
