#pragma once

#include "pellumo/api/types.h"
#include "pellumo/speller/words.h"

#include <string>
#include <vector>

// How words are spelled: by the dictionary of the person's language, or else the one of American
// English, and by his own words. The dictionary loads when it is first asked.

namespace pellumo::speller {

bool hasDictionary();

// The document may be null. Without a dictionary nothing is misspelled.
std::optional<WordSpan> findMisspelling(
    ViewDoc document, std::u16string_view text, std::size_t from);
std::vector<std::u16string> suggestionsFor(std::u16string_view word);

void ignoreWord(ViewDoc document, std::u16string_view word);
void forgetIgnoredWords(ViewDoc document);

// Tells whether a word is right, whatever the dictionary says. False when that can't be stored.
bool setUserWord(std::u16string_view word, bool isRight);

}
