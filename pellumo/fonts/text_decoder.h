#pragma once

#include "pellumo/api/types.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace pellumo::cos {
class Lexer;
}

namespace pellumo::fonts {

class CodeSpace;

// What the text of page content says in a font.
class TextDecoder {
public:
    static constexpr char16_t unknown = 0xFFFD; // of a code that the font doesn't explain

    explicit TextDecoder(CosObj font); // which may be missing

    std::u16string decode(std::string_view bytes) const;
    std::size_t lengthOfCode(std::string_view bytes) const; // of the first one

private:
    bool isOtherLetter(char32_t named, std::u16string_view meant) const;
    void readToUnicode(const std::string& cmap);
    void readRange(cos::Lexer& lexer, std::string code);

    const CodeSpace* codeSpace_ = nullptr; // of a composite font
    bool isUnicode_ = false;
    bool isOfViewers_ = false;
    std::vector<std::string_view> glyphNames_;
    std::map<std::string, std::u16string> textByCode_;
};

}
