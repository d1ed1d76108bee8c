#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace pellumo::fonts {

// How the text of a composite font is cut into codes, as the host's CMap resources say.
class CodeSpace {
public:
    // By the name of the CMap. Two bytes a code for one that isn't known.
    static const CodeSpace& named(std::string_view cmap);

    bool exists() const { return !ranges_.empty(); }
    // The length of the first code; at most what is left of the text.
    std::size_t lengthOfCode(std::string_view text) const;

private:
    explicit CodeSpace(std::string_view resource);

    std::vector<std::pair<std::string, std::string>> ranges_; // first and last code
};

}
