#pragma once

#include "pellumo/api/font_engine.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>

struct UConverter;

namespace pellumo::fonts {

// How text for a font comes as bytes: as characters, or as codes of the font itself.
class EngineEncoding final : public TpxEncodingRecord {
public:
    struct Subtable {
        int platform, encoding;
    };
    struct Code {
        std::optional<char32_t> value; // nothing for bytes that are none
        std::size_t length = 0;
    };

    explicit EngineEncoding(TpxPredefinedEncoding which)
        : predefined{which}
    {
    }
    explicit EngineEncoding(Subtable subtable)
        : subtable{subtable}
    {
    }
    // Lent; null for a number that isn't known.
    static EngineEncoding* ofCodePage(std::int32_t codePage);
    static EngineEncoding& of(TpxEncoding encoding)
    {
        return *static_cast<EngineEncoding*>(encoding);
    }

    bool hasCharacters() const { return !subtable && predefined != TpxPredefinedEncoding::builtIn; }
    // The first of the bytes, which are not empty.
    Code read(std::string_view bytes);
    // False when the encoding lacks the character.
    bool write(char32_t character, std::string& bytes);

    const TpxPredefinedEncoding predefined = TpxPredefinedEncoding::none;
    const std::optional<Subtable> subtable;
    const std::int32_t codePage = 0;

private:
    EngineEncoding(std::int32_t codePage, const char* characterSet)
        : codePage{codePage}
        , characterSet_{characterSet}
    {
    }
    UConverter* converter();

    const char* characterSet_ = nullptr;
    UConverter* converter_ = nullptr; // never closed: the encodings of code pages stay
};

}
