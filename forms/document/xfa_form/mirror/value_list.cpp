#include "forms/document/xfa_form/mirror/value_list.h"

#include "forms/engine/base/xq_string.h"

std::string ListXFAValues(const std::vector<XFAOwnValue>& values)
{
    constexpr std::size_t longestList = 50, longestValue = 60;
    std::string list;
    for (std::size_t i = 0; i < std::min(values.size(), longestList); ++i) {
        xqString value(values[i].value.utf8());
        if (const std::size_t length = value.countCodePoints(); length > longestValue)
            value.replaceCodePoints("...", longestValue, length - longestValue);
        list += (i ? ", " : "") + values[i].field.utf8() + " (" + std::string(value.view()) + ")";
    }
    if (values.size() > longestList)
        list += " and " + std::to_string(values.size() - longestList) + " more";
    return list;
}
