#pragma once

#include "forms/util/strings/form_string.h"

#include <span>

// Lets the person tick the fields that take part in something.
class CPropsSelFieldsDialog {
public:
    enum Mode { submit = 0, calculate = 1, lock = 2, reset = 3, encode = 4 };
    enum Flag : std::uint32_t { excludes = 1, includesEmpty = 2 };

    // `fields` is an array of full names or any other object; the texts are numbers of UI strings,
    // 0 for the dialog's own. False when the person cancelled.
    static bool run(ViewDoc view, Mode mode, CosObj& fields, std::uint32_t& flags,
        std::int32_t prompt, std::int32_t title, bool terminalOnly);
};

// Lists of fields as actions and locks have them. An item is a full name or a field's dictionary;
// others are left out, and anything but an array is an empty list.
std::vector<FormString> ReadFieldNameArray(PDDoc document, CosObj fields);
CosObj NewFieldNameArray(CosDoc document, std::span<const FormString> names); // direct
