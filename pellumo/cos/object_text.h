#pragma once

#include "pellumo/cos/document.h"

#include <string_view>
#include <vector>

namespace pellumo::cos {

// An object as it stands in its file. Saving copies it like this when nobody changed it: nothing of
// it is made into nodes, and no name of it takes one of the few atoms.
struct ObjectText {
    std::string_view text; // empty when it can't be told where the object ends
    bool isMember = false; // of an object stream: its value alone
    std::vector<Value> references; // every object that it refers to
};

// From the object's number, which must be this one, to its endobj.
ObjectText findObjectText(
    CosDocRecord& document, std::string_view file, std::size_t position, std::uint32_t number);

// One value, as object streams hold them.
ObjectText findValueText(std::string_view text, std::size_t position);

}
