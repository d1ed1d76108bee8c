/*
 * Cleans a field name in place and tells whether anything is left of it.
 */
#include "forms/fields/tree/field_name.h"

bool NormalizeFieldName(FormString& name)
{
    name.trim();
    if (name.kind() != FormString::utf16)
        while (name.find(FormString::plain("..")) >= 0)
            name.replace(FormString::plain(".."), FormString::plain("."));

    // One end can hide another, so it repeats until the length stays: "a. ." becomes "a." and then
    // "a".
    for (bool changed = true; changed && !name.isEmpty();) {
        const int count = name.charCount();
        if (name.lastChar() == U'.')
            name.setBytes(std::string{name.bytes().substr(0, name.lastCharOffset())}, name.kind());
        if (name.charAt(0) == U'.')
            name.dropChars(1);
        name.trim();
        changed = name.charCount() != count;
    }
    return !name.isEmpty();
}
