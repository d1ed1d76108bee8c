#pragma once

#include "forms/engine/base/digits.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

// An era by which a locale counts its years. Days are numbered as in LcDate.
struct Era {
    std::int32_t firstDay;
    std::int32_t endDay; // the first day that isn't read as one of the era; 0 without an end
    std::int32_t firstYear; // the number of the year in which the era begins
    std::size_t shortYearDigits; // that a year has at most where a picture asks for a short one
    // As a picture chooses them. An era without names has Gregorian years.
    std::array<std::string_view, 5> names{};

    bool isNamed() const { return !names[0].empty(); }
};

// In the order of their days, the first from 1900 on; none for most locales.
std::span<const Era> GetEraTable(std::string_view locale) noexcept;
const Era& FindEra(std::span<const Era> eras, std::int32_t dayNumber) noexcept;
// Which of the names a run of "g" stands for; nothing when it is too long.
std::optional<std::size_t> FindEraNameIndex(
    std::string_view locale, std::size_t count, bool isFullWidth) noexcept;
// How a run of that length writes the year out.
IdeographicForm GetYearNumeralForm(
    std::string_view locale, std::size_t count, const Era* era) noexcept;
