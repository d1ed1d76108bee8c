#pragma once

#include <string_view>

namespace pellumo::security {

// Whether the second text says nothing new but today's date, in any language, with or without the
// time. An amount that is put beside it is new.
bool isNewDateAlone(std::string_view before, std::string_view now);

}
