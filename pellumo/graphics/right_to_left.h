#pragma once

#include "pellumo/graphics/page_reader.h"

#include <string>
#include <string_view>

// Of lines that run from right to left, poppler leaves out some, mixes up the letters of ligatures,
// and tells characters and their places in different orders. So it gets other letters in their
// place, which it takes from the left as they stand on the page, and the order is found here.

namespace pellumo::graphics {

// The data of a font's ToUnicode entry, with other letters for those that run from right to left.
std::string disguiseLetters(std::string_view toUnicode);

// Contents in which the same is done to what they say that their glyphs stand for, as browsers do
// for each one; nothing where they say it of no such letters.
std::string disguiseSpokenTexts(std::string_view contents);

// The data of a font's ToUnicode entry as a printed page needs it, whose ligatures tell their
// letters by themselves: all that reads pages takes these from the left, too.
std::string orderLigatures(std::string_view toUnicode);

// Gives text that was read so its own letters again, in the order in which they are read.
void revealLetters(PageText& text);

}
