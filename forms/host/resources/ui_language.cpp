/*
 * Compares the host's language code with fixed lists and derives a default text size from it.
 */
#include "forms/host/resources/ui_language.h"

#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <string_view>

namespace {

bool isUILanguage(std::initializer_list<std::string_view> languages)
{
    return std::find(languages.begin(), languages.end(), PeluView.getAppLanguage())
        != languages.end();
}

}

bool IsUILanguageJapanese()
{
    return isUILanguage({"JPN"});
}

bool IsUILanguageCJK()
{
    return isUILanguage({"JPN", "CHT", "CHS", "KOR"});
}

Fixed GetDefaultTextSizeForUILanguage()
{
    // Fixed has 16 fraction bits: 0xA8000 / 0x10000 is 10.5.
    return IsUILanguageJapanese() ? 0xA8000 : 0xC0000; // 10.5 or 12
}
