/*
 * Finds where the next piece of a long line may end without the text looking different from the
 * uncut line. FindPieceEnd() makes a PieceSearch at the state's position; it copies text and
 * styles, then walks through them, noting directions and brackets, and asks at each allowed place
 * whether a cut would show. A place where an old piece started is tried first, then those from the
 * usual length on. If the text read so far has none, twice as much is read and the walk starts
 * again. The answer is an end in the stream and the way the line may be cut.
 */
#include "forms/engine/text/layout/wrap/line_pieces.h"

#include "forms/engine/fonts/font_service.h"
#include "forms/engine/shaping/glue/line_levels.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/sparse_stream.h"
#include "forms/engine/text/layout/wrap/wrap_line.h"
#include "forms/engine/text/model/items.h"

#include <unicode/uchar.h>

namespace {

constexpr std::size_t shortestPiece = 24;
constexpr std::size_t usualPiece = 64;
constexpr std::size_t longWait = 96; // from there on a piece may also end inside a word

bool isThaiLetter(char32_t c)
{
    return c >= 0xE00 && c <= 0xE7F;
}

bool isPrintableASCII(char32_t c)
{
    return c > ' ' && c < 0x7F;
}

// Whether all pieces of a line with that attribute look as they would in the whole line.
bool allowsPieces(const xqTextAttr* attr)
{
    using enum xqTextAttr::HorizontalAlign;
    // Without an attribute nothing is set that could reach across a border between pieces.
    // Otherwise justified lines, decorations and added spacing rule pieces out.
    if (!attr)
        return true;
    const auto align = attr->hasHorizontalAlign() ? attr->getHorizontalAlign() : left;
    return (align == left || align == center || align == right) && !HasTextDecoration(attr)
        && attr->getEnum(xqTextAttr::RunDirection) == xqTextAttr::neutral
        && GetLengthInPoints(attr, xqTextAttr::LetterSpacing) == 0
        && GetLengthInPoints(attr, xqTextAttr::WordSpacing) == 0
        && GetLengthInPoints(attr, xqTextAttr::ExtraSpacing) == 0;
}

// Reads the text from where a piece starts.
class PieceSearch {
public:
    explicit PieceSearch(const xqTextWrapState& state)
        : state_(state)
        , stream_(state.getStream())
        , start_(state.position.getIndex())
        , rest_(stream_.getCharCount() - start_)
    {
    }

    xqTextPieceEnd run()
    {
        // Ending where an old piece started lets the pieces behind it line up with the old ones
        // again.
        const std::optional<std::size_t> old
            = state_.findOldStart(start_ + shortestPiece, start_ + longestPiece);
        // One more than the longest piece, because a cut at that place looks at the character
        // behind it too.
        for (std::size_t count = longestPiece + 1;; count *= 2) {
            read(std::min(count, rest_));
            // First and last are the same, so this accepts that one place and no other near it.
            if (old && search(*old - start_, *old - start_))
                break;
            // A rest that fits into one piece isn't cut at all: its first allowed place is its own
            // end.
            if (search(rest_ <= longestPiece ? rest_ : usualPiece, rest_) || count >= rest_)
                break;
        }
        // The search counts from the piece's start, the result from the stream's: a start at 500
        // and an end at 64 give 564.
        return {start_ + end_, cutting_};
    }

private:
    struct Style {
        std::size_t start;
        xqTextAttrRef attr;
        bool isMasked;
    };

    void read(std::size_t count)
    {
        // Reads from the start again, so styles_ stays sorted by place and begins at 0, which
        // styleAt() needs.
        text_.clear();
        styles_.clear();
        // Without an option, too long a right-to-left line begins at the right edge of its frame.
        isPlain_ = !state_.isRightToLeft || state_.getDisplay().optionWord != 0;
        ForEachPiece(stream_, start_, start_ + count,
            [&](const xqTextStrItem& item, std::size_t offset, std::size_t length) {
                const xqTextAttrRef attr = state_.getMergedAttr(item.getStoredAttr());
                // Once false it stays so for this reading, and the text remains incomplete;
                // search() therefore tests it before it looks at any character.
                isPlain_ = isPlain_ && item.is(TextItemKind::text) && allowsPieces(attr.get());
                if (!isPlain_)
                    return;
                const bool isMasked = attr && attr->getFlag(xqTextAttr::MaskChars)
                    && attr->getEnum(xqTextAttr::MaskChar) != 0;
                styles_.push_back({text_.size(), attr, isMasked});
                text_ += static_cast<const xqTextStrText&>(item).getText().substr(offset, length);
            });
    }

    // True when the search is over: the piece ends between those two places, or with the line, or
    // the line must be cut in another way.
    bool search(std::size_t first, std::size_t last)
    {
        if (!isPlain_) {
            cutting_ = xqTextLineCutting::none;
            return true;
        }
        // Every search walks from 0, so what the last one noted about directions and brackets has
        // to go.
        cutting_ = state_.getDisplay().getLineCutting();
        openBrackets_ = 0;
        followsOther_ = false;
        auto style = styles_.begin();
        for (end_ = 0; end_ < text_.size() && end_ <= last; ++end_) {
            // Asked before pass() takes the character in, so that followsOther_ and openBrackets_
            // describe the text in front of the cut.
            if (end_ >= first && end_ > 0 && isCut(end_))
                return true;
            while (style + 1 != styles_.end() && (style + 1)->start <= end_)
                ++style;
            if (!pass(text_[end_], style->isMasked))
                return true;
        }
        // Running out of text ends the search only if this was the whole rest; otherwise run()
        // reads more.
        return end_ == rest_;
    }

    bool pass(char32_t c, bool isMasked)
    {
        const xqCharProps properties = GetCharProperties(c);
        // Such a character rules out pieces for the line, wherever it stands in the text walked
        // through.
        if (c < ' ' || c == objectCharacter || IsDirectionControl(c)
            || LineBreakClassOf(properties) == xqLineBreakClass::BK) {
            cutting_ = xqTextLineCutting::none;
            return false;
        }
        // A masked character is shown as its mask, so its own direction or bracket has no effect.
        if (isMasked)
            return true;
        // Digits and spaces leave the last letter's direction in force.
        if (IsStrongLetter(properties))
            followsOther_ = IsLetterAgainst(state_.isRightToLeft, properties);
        // A letter against the paragraph's direction shows that the line can't be cut as if it ran
        // one way, so the search ends with that finding.
        if (followsOther_ && cutting_ == xqTextLineCutting::oneWay) {
            cutting_ = xqTextLineCutting::mixed;
            return false;
        }
        if (c == '(' || c == '[' || c == '{') {
            ++openBrackets_;
            lastBracket_ = end_;
        } else if (c == ')' || c == ']' || c == '}') {
            openBrackets_ -= openBrackets_ > 0;
        }
        return true;
    }

    const Style& styleAt(std::size_t index) const
    {
        // The last style that starts at or before the index: with starts at 0, 10 and 25, index 12
        // gets the one from 10.
        return *std::prev(std::ranges::upper_bound(styles_, index, {}, &Style::start));
    }

    bool isCut(std::size_t index) const
    {
        const char32_t before = text_[index - 1], next = text_[index];
        const xqCharProps properties = GetCharProperties(next);
        if (IsCombining(properties) || (next >= 0x2000 && next <= 0x206F))
            return false;
        // Masked text may be cut between any two masked characters, but not where the masking
        // begins.
        if (styleAt(index).isMasked)
            return styleAt(index - 1).isMasked;
        const bool isOwnLetter
            = IsStrongLetter(properties) && !IsLetterAgainst(state_.isRightToLeft, properties);
        // In a mixed line both sides must run in the paragraph's direction, and no bracket may be
        // open so near that its pair could span the cut.
        if (cutting_ == xqTextLineCutting::mixed
            && (!isOwnLetter || followsOther_
                || (openBrackets_ > 0 && index - lastBracket_ <= shaping::longestBracketPair)))
            return false;
        // In a left-to-right line a digit or sign from ASCII may begin a piece as well; in a
        // right-to-left one only a letter of its own direction may.
        if (!isOwnLetter && (state_.isRightToLeft || !isPrintableASCII(next)))
            return false;
        // Behind a space the fonts don't matter. Between letters they must be the same.
        return before == ' ' || (partsLetters(index) && getFontAt(index) == getFontAt(index - 1));
    }

    // Inside a word, or between words that have no spaces.
    bool partsLetters(std::size_t index) const
    {
        const char32_t before = text_[index - 1], next = text_[index];
        if (isThaiLetter(before) && isThaiLetter(next))
            return next != 0xE33; // which is drawn on the letter before it as well
        const auto isWide = [](char32_t c) {
            const xqEastAsianWidth width = EastAsianWidthOf(GetCharProperties(c));
            return c >= 0x1100
                && (width == xqEastAsianWidth::W || width == xqEastAsianWidth::F
                    || width == xqEastAsianWidth::H);
        };
        if (isWide(before) && isWide(next))
            return true;
        const auto joins = [&](std::size_t at) {
            const xqTextAttr* attr = styleAt(at).attr.get();
            return attr
                && (attr->getFlag(xqTextAttr::Kerning)
                    || attr->getEnum(xqTextAttr::Ligatures) != 0);
        };
        // Before 96 characters the search still hopes for a space. Kerning or ligatures on either
        // side forbid the cut at any length.
        if (index < longWait || joins(index) || joins(index - 1))
            return false;
        const auto isUnjoined = [](char32_t c) {
            return isPrintableASCII(c)
                || (c >= 0xC0 && c < 0x530
                    && WordClassOf(GetCharProperties(c)) == xqWordClass::ALetter);
        };
        // A right-joining letter such as the Arabic alef doesn't connect to the one behind it, so
        // no joined shape is torn apart.
        return (isUnjoined(before) && isUnjoined(next))
            || u_getIntPropertyValue(static_cast<UChar32>(before), UCHAR_JOINING_TYPE)
            == U_JT_RIGHT_JOINING;
    }

    xqFontInstance getFontAt(std::size_t index) const
    {
        const xqTextAttr* attr = styleAt(index).attr.get();
        // The attribute's font is kept if it has a glyph or if there is no service to ask;
        // otherwise the service picks the substitute.
        if (!attr || !attr->getFontInstance() || attr->getFontInstance().getGlyphID(text_[index])
            || !attr->getFontService())
            return attr ? attr->getFontInstance() : nullptr;
        return attr->getFontService()->fontInstanceForCharacter(
            attr->getFontInstance(), text_[index], attr->getLocale(), attr->getTypeface());
    }

    const xqTextWrapState& state_;
    const xqTextStream& stream_;
    const std::size_t start_;
    const std::size_t rest_; // of the stream

    std::u32string text_;
    std::vector<Style> styles_;
    bool isPlain_ = true;

    // What the last search has found.
    std::size_t end_ = 0;
    xqTextLineCutting cutting_{};
    bool followsOther_ = false; // a letter against the paragraph's direction
    std::size_t openBrackets_ = 0;
    // Has a meaning only while openBrackets_ is above zero, and isn't set back when an inner
    // bracket closes.
    std::size_t lastBracket_ = 0;
};

}

xqTextPieceEnd FindPieceEnd(const xqTextWrapState& state)
{
    return PieceSearch(state).run();
}
