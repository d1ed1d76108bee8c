#pragma once

#include <algorithm>
#include <string>
#include <string_view>

// "form[0].#subform[2].sum[0]" is "form[0].sum[0]". A subform without a name is counted with all
// those in front of it, so that its number is another one once a row has come or gone there. What
// stands in it is counted across such subforms, and is known without them.
template <class Char>
std::basic_string<Char> WithoutNamelessSubforms(std::basic_string<Char> expression)
{
    constexpr std::string_view start = ".#subform[", close = "].";
    for (auto at = expression.begin();;) {
        at = std::search(at, expression.end(), start.begin(), start.end());
        const auto end = std::search(at, expression.end(), close.begin(), close.end());
        if (end == expression.end())
            return expression;
        at = expression.erase(at, end + 1);
    }
}
