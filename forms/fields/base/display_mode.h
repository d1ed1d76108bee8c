/*
 * Translates between the four display modes and the annotation flags for hiding, printing and
 * viewing. Modes survive the way there and back.
 */
#pragma once

#include "forms/fields/base/widget.h"

// Whether a widget shows and prints, as scripts and dialogs count it.
enum DisplayMode : std::int32_t {
    displayVisible = 0,
    displayHidden = 1,
    displayNoPrint = 2,
    displayNoView = 3,
};

struct AnnotFlagsChange {
    std::uint32_t set;
    std::uint32_t cleared;
};

constexpr AnnotFlagsChange DisplayToAnnotFlags(DisplayMode mode)
{
    // Indexed by the mode, so the order must be that of the enum. Hidden, for instance, sets
    // annotHidden and annotPrint and clears annotNoView; other flags are in neither mask.
    constexpr std::uint32_t flags[]
        = {annotPrint, annotHidden | annotPrint, 0, annotPrint | annotNoView};
    return {flags[mode], (annotHidden | annotPrint | annotNoView) & ~flags[mode]};
}

constexpr DisplayMode AnnotFlagsToDisplay(std::uint32_t flags)
{
    if (flags & annotHidden)
        return displayHidden;
    // What neither shows nor prints is as good as hidden.
    if (flags & annotNoView)
        return flags & annotPrint ? displayNoView : displayHidden;
    return flags & annotPrint ? displayVisible : displayNoPrint;
}
