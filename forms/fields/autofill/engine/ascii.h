#pragma once

// Names and values are UTF-8, and no locale has a say in how they are compared.
namespace af {

constexpr bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

constexpr bool isSmall(char c)
{
    return c >= 'a' && c <= 'z';
}

constexpr bool isCapital(char c)
{
    return c >= 'A' && c <= 'Z';
}

constexpr bool isLetter(char c)
{
    return isSmall(c) || isCapital(c);
}

}
