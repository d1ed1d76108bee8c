// The framework "pivklbreakfinder". Thai is written without spaces between its words, so it takes a
// dictionary to find where a line may begin: ICU's.

#include "forms/engine/text/unicode/break_finder_interface.h"
#include "forms/engine/text/unicode/char_properties.h"

#include <unicode/brkiter.h>

#include <algorithm>
#include <memory>
#include <string>

namespace {

class ThaiBreakFinder final : public xqTextBreakFinder {
public:
    ThaiBreakFinder(const char* localeName, std::unique_ptr<icu::BreakIterator> lines)
        : localeName_(localeName)
        , lines_(std::move(lines))
    {
    }

    // ICU throws nothing: a text that it has no memory for is empty, and has no breaks.
    void findBreaks(std::size_t count, const char32_t* characters, const std::uint32_t* properties,
        std::uint8_t* flags, bool keepsPunctuation) noexcept override
    {
        std::fill_n(flags, count, 0);
        text_.remove();
        for (std::size_t i = 0; i < count; ++i)
            text_.append(encodable(characters[i]));
        lines_->setText(text_);

        std::size_t index = 0;
        std::int32_t unit = 0;
        for (std::int32_t boundary = lines_->next();
             boundary != icu::BreakIterator::DONE && boundary < text_.length();
             boundary = lines_->next()) {
            while (unit < boundary)
                unit += U16_LENGTH(encodable(characters[index++]));
            const bool followsPunctuation
                = characters[index - 1] >= ',' && characters[index - 1] <= '/';
            flags[index]
                = !IsSpaceClass(properties[index]) && !(keepsPunctuation && followsPunctuation);
        }
    }

    const char* getLocaleName() const noexcept override { return localeName_.c_str(); }

private:
    static UChar32 encodable(char32_t c)
    {
        return c > 0x10FFFF || U_IS_SURROGATE(c) ? 0xFFFD : static_cast<UChar32>(c);
    }

    std::string localeName_;
    icu::UnicodeString text_; // which the iterator points at
    std::unique_ptr<icu::BreakIterator> lines_;
};

}

xqTextBreakFinder* xqTextBreakFinderEntry(const char* localeName) noexcept
try {
    if (!localeName)
        return nullptr;
    UErrorCode status = U_ZERO_ERROR;
    std::unique_ptr<icu::BreakIterator> lines(
        icu::BreakIterator::createLineInstance(icu::Locale(localeName), status));
    return U_SUCCESS(status) && lines ? new ThaiBreakFinder(localeName, std::move(lines)) : nullptr;
} catch (...) {
    return nullptr;
}
