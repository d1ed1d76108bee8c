#pragma once

#include "pellumo/api/ascii.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <string_view>

// Whether a dropdown's item only asks for a choice, as "---" and "Please choose" do, and is none.
inline bool isPlaceholderItem(std::string_view item)
{
    constexpr std::string_view dashes[] = {"–", "—", "…", "\u00A0"},
                               verbs[]
        = {"choose", "select", "wählen", "auswählen", "waehlen", "auswaehlen", "choisir",
            "choisissez", "sélectionner", "sélectionnez", "elegir", "elija", "seleccionar",
            "seleccione", "scegliere", "scegli", "selezionare", "seleziona", "kies een",
            "selecteer"},
                               wholeItems[] = {"auswahl", "keine auswahl", "no selection"};
    std::string words = ' ' + toASCIILower(item) + ' ';
    for (const std::string_view dash : dashes)
        for (std::size_t at; (at = words.find(dash)) != words.npos;)
            words.replace(at, dash.size(), " ");
    std::ranges::replace_if(
        words, [](char each) { return each >= 0 && !isASCIILetterOrDigit(each); }, ' ');
    const std::size_t start = words.find_first_not_of(' ');
    if (start == words.npos)
        return true;
    const std::string whole = words.substr(start, words.find_last_not_of(' ') + 1 - start);
    return std::ranges::find(wholeItems, whole) != std::end(wholeItems)
        || std::ranges::any_of(verbs, [&](std::string_view verb) {
               return words.find(' ' + std::string{verb} + ' ') != words.npos;
           });
}
