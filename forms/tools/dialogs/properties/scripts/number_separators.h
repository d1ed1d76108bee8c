/*
 * Tells which decimal point and group character a field's numbers use, going by its percent or
 * number format.
 */
#pragma once

#include "forms/fields/base/script_record.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/host/tables/atoms.h"

#include <iterator>

// How the field's format writes numbers.
struct NumberSeparators {
    char point;
    char group; // 0 for none

    static NumberSeparators of(const FieldScripts& scripts)
    {
        constexpr NumberSeparators styles[]
            = {{'.', ','}, {'.', 0}, {',', '.'}, {',', 0}, {'.', '\''}};
        const std::int32_t style = scripts.category == "Percent"_atom
            ? ParsePercentFormatScript(scripts).separatorStyle
            : ParseNumberFormatScript(scripts).separatorStyle;
        // Style 3 gives ',' without groups; 9 or -1 falls back to style 1, '.' without groups.
        return styles[style >= 0 && style < std::ssize(styles) ? style : 1];
    }
};
