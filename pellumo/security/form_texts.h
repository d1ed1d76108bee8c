#pragma once

#include "pellumo/api/types.h"
#include "pellumo/content/geometry.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace pellumo::security {

// What an XFA form says in one place.
struct FormText {
    std::string name; // its path, such as "order[0].row[1].price[0]"
    std::string text; // as the data have it
    bool isShown = false;
    bool isQuoted = false; // by a text that is shown, wherever it stands itself
    bool isFixed = false; // a caption, or a text between the fields
    bool isResult = false; // of a calculation
    bool hasNoData = false; // it begins anew with each opening
    const char* secret = nullptr; // what stands there in place of a text that can be told
    bool isFaint = false; // as pale as paper, or too small to be read
    std::size_t look = 0; // of all that the form says of how and where it is drawn
    std::size_t words = 0; // of its format and choices
    bool isBorder = false; // of several texts
    bool isForScreen = false; // alone
    bool isTyped = false; // by people
    double left = 0, top = 0; // in what leaves its place to the layout, in points
};

// The fields of a live form stand in no document, and the texts of no form do. Its own scripts
// could say anything of them, so they are read from the XML by which the form tells what it is now.
// None for other forms. Of the data behind it, only what a text quotes and no field holds.
std::vector<FormText> readFormTexts(PDDoc document);

// Where a field of such a form stands on its pages. One that goes on has several.
struct FieldPlace {
    std::string path; // as the name of its text
    std::int32_t page = 0;
    content::Box box; // without its caption
    std::string typed; // as the data have it, on one line
};
std::vector<FieldPlace> readFieldPlaces(PDDoc document);

}
