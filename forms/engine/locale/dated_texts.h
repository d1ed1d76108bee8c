#pragma once

#include <functional>
#include <string>
#include <string_view>

// Of a text that is calculated from the date and from other things, such as "Made on 4 May with Ann
// Lee", another day changes some words alone. Whether `before` says something else than `now` in
// the others, and so is of other entries. `calculateAgain` does so with the clock set ahead; its
// words are those that `now` would have.
bool IsOfOtherEntries(std::string_view before, std::string_view now,
    const std::function<std::string()>& calculateAgain);
