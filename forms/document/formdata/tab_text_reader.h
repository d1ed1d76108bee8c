#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

// The most cells that all rows may have together.
inline constexpr std::size_t maxTabTextCells = 8'000'000;

// Calls the routine for each cell, without its quotes. Inside quotes tabs are kept, and each line
// end becomes a carriage return. False when there are too many cells.
bool ParseTabText(
    std::string_view text, const std::function<void(std::string_view cell, bool startsRow)>& take);

// Spreadsheet programs may have put semicolons or commas between the cells, and other texts stay as
// they are: in prose, blanks follow these, and not each line has as many.
std::string PutTabsBetweenCells(std::string text);
