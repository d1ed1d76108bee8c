/*
 * Cuts text into codes by byte ranges that are read from a CMap resource. The first request for a
 * name loads the resource and pairs up its hexadecimal strings as ranges; the result is kept, so
 * later requests get the same object. lengthOfCode then tries the start of the text against those
 * ranges in order.
 */
#include "pellumo/fonts/code_space.h"

#include "pellumo/api/ascii.h"
#include "system/bundle.h"

#include <algorithm>
#include <map>

namespace pellumo::fonts {
namespace {

std::string bytesOfHex(std::string_view digits)
{
    std::string bytes;
    for (std::size_t i = 0; i + 1 < digits.size(); i += 2)
        bytes += static_cast<char>(readHex(digits.substr(i), 2).value_or(0));
    return bytes;
}

// A range is a box: every byte lies between those of its first and last code.
bool isInRange(std::string_view text, const std::pair<std::string, std::string>& range)
{
    const auto& [first, last] = range;
    if (text.size() < first.size())
        return false;
    for (std::size_t i = 0; i < first.size(); ++i) {
        const auto byte = static_cast<unsigned char>(text[i]);
        if (byte < static_cast<unsigned char>(first[i])
            || byte > static_cast<unsigned char>(last[i]))
            return false;
    }
    return true;
}

}

CodeSpace::CodeSpace(std::string_view resource)
{
    std::vector<std::string> codes;
    for (std::size_t start = resource.find('<'); start != resource.npos;
         start = resource.find('<', start + 1))
        codes.push_back(
            bytesOfHex(resource.substr(start + 1, resource.find('>', start) - start - 1)));
    for (std::size_t i = 0; i + 1 < codes.size(); i += 2)
        ranges_.emplace_back(codes[i], codes[i + 1]);
}

const CodeSpace& CodeSpace::named(std::string_view cmap)
{
    // The map is never destroyed and std::map keeps its elements in place as others are added, so
    // a returned reference stays valid.
    static auto& known = *new std::map<std::string, CodeSpace, std::less<>>;
    if (const auto found = known.find(cmap); found != known.end())
        return found->second;
    const std::string name{cmap};
    const std::string* resource = name.find('/') == name.npos
        ? os::findResource(os::mainBundle(), "CMap/" + name)
        : nullptr;
    return known.emplace(name, CodeSpace{resource ? *resource : ""}).first->second;
}

std::size_t CodeSpace::lengthOfCode(std::string_view text) const
{
    const auto range = std::ranges::find_if(
        ranges_, [&](const auto& candidate) { return isInRange(text, candidate); });
    // With the ranges 00 to 80 and 8140 to 9FFC, text that starts with 81 40 fails the first, as
    // 81 is above 80, and gets length 2 from the second.
    return std::min<std::size_t>(range == ranges_.end() ? 2 : range->first.size(), text.size());
}

}
