#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>

namespace pellumo::cos {

// A number as a file writes it. What fits is kept digit by digit, so that writing it back changes
// nothing.
struct Decimal {
    std::int32_t digits = 0; // without the point
    unsigned places = 0; // how many digits follow the point
};
using Number = std::variant<std::int64_t, Decimal, double>;

// False when the text is no number. Takes what producers get wrong too: "--5", "1.5-3", "+.2".
bool parseNumber(std::string_view text, Number& number);

double toDouble(const Number& number);

// Without an exponent and always with a point, so that it reads back as what it was.
std::string formatDecimal(Decimal value);
std::string formatFixed(Fixed value); // the shortest that reads back as this number
std::string formatReal(double value);
std::string formatReal(float value);

}
