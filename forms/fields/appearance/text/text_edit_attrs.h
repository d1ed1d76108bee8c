#pragma once

#include "forms/util/values/color_spec.h"
#include "pellumo/api/as_extra.h"

#include <cstddef>
#include <utility>

// Owns a host text in a record that crosses the border. Null is no text.
class OwnedText {
public:
    OwnedText() = default;
    explicit OwnedText(HostText text)
        : text_(text)
    {
    }
    OwnedText(const OwnedText& other)
        : text_(other.text_ ? ASExtra.duplicateText(other.text_) : nullptr)
    {
    }
    OwnedText(OwnedText&& other) noexcept
        : text_(std::exchange(other.text_, nullptr))
    {
    }
    ~OwnedText()
    {
        if (text_)
            ASExtra.destroyText(text_);
    }
    OwnedText& operator=(OwnedText other) noexcept
    {
        std::swap(text_, other.text_);
        return *this;
    }

    HostText handle() const { return text_; } // lent

private:
    HostText text_ = nullptr;
};

// How the text of a field is laid out: font, colour, alignment, paragraph. The text services take
// the record as it stands. Lengths are in points.
struct TextEditAttrs {
    enum HorizontalAlign : std::uint8_t {
        left,
        centre,
        right,
        justify,
        justifyAll,
        radix,
        combLeft,
        combCentre,
        combRight,
    };
    enum VerticalAlign : std::uint8_t { top, middle, bottom };
    enum Underline : std::uint8_t {
        noUnderline,
        underlineWords,
        underlineAll,
        doubleUnderlineWords,
        doubleUnderlineAll,
    };

    OwnedText fontName; // a base font, or families in order of preference with commas between
    std::uint16_t bold = 0;
    std::uint16_t italic = 0;
    Fixed fontSize = 0; // 0: as large as fits
    ColorSpec color;
    std::uint32_t reserved = 0;
    OwnedText locale;
    std::uint32_t passwordChar = 0; // shown for every character; 0 shows the text
    HorizontalAlign hAlign = left;
    Fixed radixOffset = 0; // from the right edge to the radix point
    std::int32_t radixIndex = 0; // of the radix point in the numeric picture; -1 without one
    std::int32_t combCells = 0;
    VerticalAlign vAlign = top;
    Underline underline = noUnderline;
    Underline overline = noUnderline;
    std::uint8_t lineThrough = 0; // how many lines
    Fixed baselineShift = 0;
    Fixed lineHeight = 0; // 0: the font's
    Fixed marginLeft = 0;
    Fixed marginRight = 0;
    Fixed textIndent = 0;
    Fixed spaceAbove = 0;
    Fixed spaceBelow = 0;
    std::uint16_t rtlOptions = 0; // bit 0: right to left
    std::uint32_t nativeZeroDigit = 0; // 0 and "0": digits stay as they are

    // The place of the baseline by the metrics of the default appearance's font, which are per unit
    // of size; without them the text services use their own.
    std::uint16_t hasLineMetrics = 0;
    Fixed boxHeight = 0;
    Fixed borderInset = 0;
    Fixed fontHeight = 0;
    Fixed fontDescent = 0;
    std::uint8_t multiline = 0; // 0 one line, 1 several, 2 a row of a list

    Fixed charSpacing = 0;
    Fixed hScale = 0; // 0: as it is
    Fixed vScale = 0;
    std::uint16_t pairKerning = 0;
    std::uint32_t charSpacingKind = 0; // 0: charSpacing is a length, else relative to the size
    std::uint32_t hyphenation = 0; // 0 off, 2 on
    std::uint32_t hyphWordChars = 0;
    std::uint32_t hyphRemainChars = 0;
    std::uint32_t hyphPushChars = 0;
    std::uint32_t hyphLadderCount = 0;
    std::uint16_t hyphExcludeInitialCap = 0;
    std::uint16_t hyphExcludeAllCaps = 0;

    std::uint16_t hasTemplateInfo = 0; // what follows comes from an XFA template
    std::uint32_t templateVersion = 0; // major * 100 + minor
    std::uint16_t legacyPositioning = 0;
    std::uint16_t v27Layout = 0;
    std::uint16_t v27XHTMLVersionProcessing = 0;
};
static_assert(sizeof(TextEditAttrs) == 192 && offsetof(TextEditAttrs, fontSize) == 12
    && offsetof(TextEditAttrs, locale) == 40 && offsetof(TextEditAttrs, hAlign) == 52
    && offsetof(TextEditAttrs, vAlign) == 68 && offsetof(TextEditAttrs, baselineShift) == 72
    && offsetof(TextEditAttrs, nativeZeroDigit) == 104 && offsetof(TextEditAttrs, boxHeight) == 112
    && offsetof(TextEditAttrs, charSpacing) == 132 && offsetof(TextEditAttrs, hyphenation) == 152
    && offsetof(TextEditAttrs, templateVersion) == 180);

// How high capitals are at size 1, in nearly every font. Where a field is too low for a whole line,
// they are what must show.
inline constexpr Fixed capitalHeight = fixedOne * 72 / 100;

// What in-place editing of a field starts from. The text services take the record as it stands.
struct TextEditParams {
    enum Flags : std::uint32_t {
        multiline = 0x1,
        richText = 0x2,
        comb = 0x4,
        editable = 0x8,
        spellCheck = 0x10,
        scrolls = 0x20,
        isTextField = 0x40, // or shows an XFA field
        autoSize = 0x80, // the field grows with its text
        fixWidthOnReturn = 0x100, // and no wider from the first line break on
        tabAllowed = 0x200,
        plainPaste = 0x400,
        hasBackground = 0x800, // the page doesn't show through
        dynamicForm = 0x1000, // the edit can still be found while it ends
        digitsUI = 0x2000,
        rtlUI = 0x4000,
        isFormatted = 0x8000, // by a script, or as an XFA date or number
        recentTemplate = 0x10000, // of XFA 2.8 or later
        noDigitChoice = 0x80000000,
    };

    std::int16_t rotation = 0;
    FixedRect annotRect;
    FixedRect insets; // of the text box, from the sides of the annotation
    OwnedText value;
    std::uint32_t flags = 0;
    std::uint32_t zeroDigit = 0;
    std::int32_t maxLength = 0; // 0: any
    Fixed growingWidth = 0; // of the text, with autoSize; 0: as it needs
    Fixed growingHeight = 0;
    std::uint8_t richMode = 0; // 3 for rich text
    OwnedText richLabel;
    TextEditAttrs attrs;
};
static_assert(sizeof(TextEditParams) == 272 && offsetof(TextEditParams, insets) == 20
    && offsetof(TextEditParams, value) == 40 && offsetof(TextEditParams, zeroDigit) == 52
    && offsetof(TextEditParams, richLabel) == 72 && offsetof(TextEditParams, attrs) == 80);
