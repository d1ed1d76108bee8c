#pragma once

#include "forms/engine/locale/locale_id.h"
#include "forms/engine/text/unicode/break_finder_interface.h"
#include "forms/engine/text/unicode/char_properties.h"

#include <memory>

class xqTextLegacy;

enum class xqLineBreakAction { prohibited, afterSpaces, direct };

// The legacy word may be null: then it is one of today.
xqLineBreakAction LookupLineBreakPair(
    xqCharProps before, xqCharProps after, const xqTextLegacy* legacy);

// Makes the finder one for the locale, unless it is: that of the framework for Thai, else the
// built-in one, which keeps the pointer to the legacy word. Raises
// TextError::languageSupportMissing, and leaves the finder, when the framework is missing.
xqTextBreakFinder& CreateBreakFinder(
    xqLocaleId locale, std::unique_ptr<xqTextBreakFinder>& finder, const xqTextLegacy* legacy);
