#pragma once

#include "pellumo/api/ascii.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <string_view>

// Small letters, with a blank between the words and at both ends. Signs are none.
inline std::string foldWords(std::string_view text)
{
    constexpr std::string_view signs[] = {"–", "—", "…", "\u00A0", "„", "“", "”", "€"};
    std::string folded = toASCIILower(text);
    for (const std::string_view sign : signs)
        for (std::size_t at = 0; (at = folded.find(sign, at)) != folded.npos;)
            folded.replace(at, sign.size(), sign.size(), ' ');
    std::string words = " ";
    for (const char each : folded + ' ')
        if (each < 0 || isASCIILetterOrDigit(each))
            words += each;
        else if (words.back() != ' ')
            words += ' ';
    return words;
}

// Whether a dropdown's item only asks for a choice, as "---" and "Please choose" do, and is none.
inline bool isPlaceholderItem(std::string_view item)
{
    constexpr std::string_view verbs[] = {"choose", "select", "wählen", "auswählen", "waehlen",
        "auswaehlen", "choisir", "choisissez", "sélectionner", "sélectionnez", "elegir", "elija",
        "seleccionar", "seleccione", "scegliere", "scegli", "selezionare", "seleziona", "kies een",
        "selecteer"},
                               wholeItems[] = {" auswahl ", " keine auswahl ", " no selection "};
    const std::string words = foldWords(item);
    return words == " " || std::ranges::find(wholeItems, words) != std::end(wholeItems)
        || std::ranges::any_of(verbs, [&](std::string_view verb) {
               return words.find(' ' + std::string{verb} + ' ') != words.npos;
           });
}
