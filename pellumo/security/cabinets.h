/*
 * Looks up the entries of a cabinet by type or by key, and stores texts and bytes in one. Reading
 * goes through valuesIn or valueAt, which turn a null cabinet, an absent key or a value of another
 * type into an empty result, so callers can nest lookups without tests in between.
 */
#pragma once

#include "pellumo/support/memory.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/ui/utf8.h"

#include <vector>

// Cabinets, read and filled with standard types. A null one holds nothing.

namespace pellumo::security {

// The cabinet's values of one type, in their order.
template <class Value> std::vector<const Value*> valuesIn(HostCab cabinet)
{
    // These pointers lead into the cabinet's own entries, so they must not outlive them.
    std::vector<const Value*> values;
    if (!cabinet)
        return values;
    for (const auto& [position, entry] : cabinet->entries) {
        if (const auto* value = std::get_if<Value>(&entry.value))
            values.push_back(value);
    }
    return values;
}

inline std::vector<std::string> textsIn(HostCab cabinet)
{
    std::vector<std::string> texts;
    for (const CabText* text : valuesIn<CabText>(cabinet))
        texts.push_back(ui::toUTF8(text->get()));
    return texts;
}

template <class Value> const Value* valueAt(HostCab cabinet, const char* key)
{
    // std::get_if answers null for a null pointer as well as for another type.
    return std::get_if<Value>(cabinet ? cabinet->find(key) : nullptr);
}

inline HostCab cabinetAt(HostCab cabinet, const char* key)
{
    const auto* inner = valueAt<CabCabinet>(cabinet, key);
    return inner ? inner->get() : nullptr;
}

inline std::string textAt(HostCab cabinet, const char* key)
{
    const auto* text = valueAt<CabText>(cabinet, key);
    return text ? ui::toUTF8(text->get()) : std::string{};
}

inline std::string_view binaryAt(HostCab cabinet, const char* key)
{
    const auto* binary = valueAt<CabBinary>(cabinet, key);
    return binary ? binary->view() : std::string_view{};
}

inline bool hasFlag(HostCab cabinet, std::int32_t flag)
{
    const auto* flags = valueAt<std::int32_t>(cabinet, "flags");
    // With "flags" 6, flag 2 is set and flag 1 is not.
    return flags && *flags & flag;
}

inline void putText(HostCab cabinet, const char* key, const std::string& characters)
{
    CabText text{text::newText()};
    ui::setUTF8(text.get(), characters);
    // release gives up the text here, since putCabText takes it over.
    text::putCabText(cabinet, key, text.release());
}

// Under the next free number without a key.
inline void putBinary(HostCab cabinet, const char* key, std::string_view bytes)
{
    text::putCabBinary(cabinet, key, copyForCaller(bytes), static_cast<std::int32_t>(bytes.size()));
}

}
