#pragma once

#include "forms/engine/base/digits.h"
#include "forms/engine/locale/fallback_list.h"
#include "forms/engine/locale/picture_items.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>

// What pictures of dates and of times have in common. A run is a symbol of a picture, as often as
// it stands there in a row; full-width symbols stand for full-width text.

// The letter of a run, and whether it is a full-width one.
struct RunSymbol {
    explicit RunSymbol(const PictureItem& run)
        : letter(FromFullWidthChar(run.character))
        , isFullWidth(letter != run.character)
    {
    }

    char32_t letter;
    bool isFullWidth;
};

// The signs with which the locale writes numbers out; null for most locales.
const IdeographicNumeralTable* FindNumeralTable(std::string_view locale);
// How it writes days, months and times of day with them in a run of that length.
IdeographicForm GetNumeralForm(std::string_view locale, std::size_t count);

// Nothing for a run that can't be written.
using WrittenRun = std::optional<xqString>;
// A day, a month or a part of a time: in one or two digits or, for longer full-width runs, written
// out.
WrittenRun WriteShortNumber(
    std::int32_t value, const PictureItem& run, const xqLocaleFallbackList& locale);
// Empty when a run can't be written.
xqString WritePicture(std::span<const PictureItem> picture,
    const std::function<WrittenRun(const PictureItem&)>& writeRun);

// Reads a text by a picture.
class PictureReader {
public:
    virtual ~PictureReader() = default;

protected:
    // The number symbols are those that may stand for digits alone.
    PictureReader(
        const xqString& text, const xqLocaleFallbackList& locale, const xqString& numberSymbols)
        : text_(text)
        , locale_(locale)
        , zeroDigit_(locale.getZeroDigit())
        , numberSymbols_(numberSymbols)
    {
    }

    // The whole text by the whole picture. What follows a quoted text may be missing, if that is
    // allowed.
    bool readPicture(const xqString& picture, const xqString& symbols, bool mayEndEarly);
    virtual bool readRun(const PictureItem& run) = 0;

    // Each of these moves the position behind what it reads, and leaves it when it reads nothing.
    struct Number {
        std::int32_t value;
        std::size_t length;
    };
    // Digits that the runs right behind this one need are left to them: "HMM" reads "930".
    std::optional<Number> readDigits(std::size_t least, std::size_t most, bool isFullWidth);
    std::optional<std::int32_t> readNumerals(std::size_t most, IdeographicForm form);
    std::optional<std::int32_t> readShortNumber(const PictureItem& run);
    // The index of the longest name that stands there, in full width as well for a full-width run.
    std::optional<std::size_t> readName(
        std::span<const xqString> names, bool ignoresCase, bool isFullWidth = false);
    // One of the characters; full-width ones count as well for a full-width run.
    std::optional<char32_t> readOneOf(const xqString& characters, bool isFullWidth);
    bool readCharacters(char32_t character, std::size_t count);

    bool isAtEnd() const { return position_ >= text_.length(); }
    char32_t getNext() const
    {
        std::size_t position = position_;
        return text_.nextCodePoint(position);
    }
    const xqLocaleFallbackList& getLocale() const { return locale_; }

private:
    bool readItem(const PictureItem& item);
    std::size_t countDigitsNeededNext(bool isFullWidth) const;

    xqString text_;
    std::size_t position_ = 0;
    xqLocaleFallbackList locale_;
    char32_t zeroDigit_;
    xqString numberSymbols_;
    std::span<const PictureItem> next_; // behind the run that is read
};
