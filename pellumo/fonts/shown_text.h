#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

namespace pellumo::fonts {

struct ShownText {
    std::u16string text; // a code that its font does not explain is U+FFFD
    FixedRect box; // of the form XObject that shows it, where the outermost one has it
    std::u16string marked; // what of that stands on bands, as the chosen rows of a list do
};

// What can be read off a form XObject: a text for it and for each that it draws, where they show
// any, in the order of drawing.
std::vector<ShownText> textsShownBy(CosObj form);
// The same for pages, without their annotations, until so much of what draws them is read.
std::vector<ShownText> textsShownByPages(const std::vector<CosObj>& pages, std::size_t mostBytes);

// Of the 256 codes of a simple font; empty where it doesn't tell.
std::vector<std::u16string> textsOfCodes(CosObj font);

}
