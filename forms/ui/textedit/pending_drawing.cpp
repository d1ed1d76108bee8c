/*
 * Turns laid-out text into page content. Each line is put into visual order and cut into stretches
 * that can be shown with one font, colour and starting point; comb fields instead place every
 * character by itself. Underlines and strike-throughs are gathered on the way and painted after
 * the text object has ended. Lines must be drawn from first to last, since the bidirectional state
 * covers one paragraph at a time and is only moved forwards.
 */
#include "forms/host/tables/atoms.h"
#include "forms/host/values/text.h"
#include "forms/ui/textedit/layout_context.h"
#include "forms/util/strings/marked_string.h"

#include <algorithm>
#include <memory>
#include <numeric>
#include <unicode/ubidi.h>
#include <unicode/utf16.h>

// Laid-out text as page content.

namespace {

FormString formStringOf(const std::u16string& units)
{
    return {"\xFE\xFF" + toBigEndian(units), FormString::utf16};
}

// Brings the lines of a text into the order that the page has them in, from left to right.
class VisualOrder {
public:
    // Text without any unit from firstHebrew upwards, and with no right to left base, keeps its
    // order and skips ICU altogether. Otherwise the base direction is right to left if asked for,
    // or else follows the first strongly directed character of each paragraph, with left to right
    // as the fallback.
    VisualOrder(const std::u16string& text, bool rightToLeft)
        : text_(text)
        , base_(rightToLeft ? UBIDI_RTL : UBIDI_DEFAULT_LTR)
        , isPlain_(!rightToLeft
              && std::ranges::none_of(text, [](char16_t unit) { return unit >= firstHebrew; }))
    {
    }

    // The indices of the units.
    std::vector<std::size_t> of(std::size_t start, std::size_t end)
    {
        std::vector<std::size_t> order(end - start);
        std::iota(order.begin(), order.end(), start);
        if (isPlain_ || start == end)
            return order;
        // A paragraph is analysed once, at its first line that has something to show, and its
        // later lines reuse the result. Going back to an earlier paragraph would not reopen it.
        if (end > paragraphEnd_)
            openParagraph(start);
        UErrorCode error = U_ZERO_ERROR;
        std::vector<std::int32_t> map(order.size());
        ubidi_setLine(paragraph_.get(), static_cast<std::int32_t>(start - paragraphStart_),
            static_cast<std::int32_t>(end - paragraphStart_), line_.get(), &error);
        ubidi_getVisualMap(line_.get(), map.data(), &error);
        if (U_FAILURE(error))
            return order;
        // The map gives, for each place from the left, an index within the line. For a right to
        // left line of units 5 to 7 it holds 2, 1, 0, so the order becomes 7, 6, 5.
        for (std::size_t i = 0; i < order.size(); ++i)
            order[i] = start + static_cast<std::size_t>(map[i]);
        for (std::size_t i = 0; i + 1 < order.size(); ++i)
            if (U16_IS_TRAIL(text_[order[i]]) && U16_IS_LEAD(text_[order[i + 1]]))
                std::swap(order[i], order[i + 1]);
        return order;
    }

    // Brackets open to the left in text that is read from there.
    char16_t shown(std::size_t index) const
    {
        // Odd levels run right to left. The level comes from the paragraph opened last, so the
        // order of the line has to be asked for first. Plain text never opens one, hence the check
        // before the lookup.
        const bool isReversed = !isPlain_
            && ubidi_getLevelAt(
                   paragraph_.get(), static_cast<std::int32_t>(index - paragraphStart_))
                % 2;
        return isReversed ? static_cast<char16_t>(u_charMirror(text_[index])) : text_[index];
    }

private:
    static constexpr char16_t firstHebrew = 0x0590;
    using Bidi = std::unique_ptr<UBiDi, decltype(&ubidi_close)>;

    void openParagraph(std::size_t start)
    {
        paragraphStart_ = start;
        // The "\r" belongs to its paragraph: "ab\rcd" gives the ends 3 and 5. Without a further
        // "\r" the minimum picks the last unit, which needs text that isn't empty; the early
        // return for empty lines sees to that.
        paragraphEnd_ = std::min(text_.find(u'\r', start), text_.size() - 1) + 1;
        UErrorCode error = U_ZERO_ERROR;
        ubidi_setPara(paragraph_.get(), text_.data() + start,
            static_cast<std::int32_t>(paragraphEnd_ - start), base_, nullptr, &error);
    }

    // ICU keeps pointing into this text instead of copying it, so it must not change while this
    // object is in use.
    const std::u16string& text_;
    UBiDiLevel base_;
    bool isPlain_;
    Bidi paragraph_{ubidi_open(), ubidi_close};
    Bidi line_{ubidi_open(), ubidi_close};
    std::size_t paragraphStart_ = 0, paragraphEnd_ = 0;
};

}

class PLTSLayoutContext::Drawing {
public:
    Drawing(const PLTSLayoutContext& context, ContentWriter& writer)
        : context_(context)
        , writer_(writer)
        , order_(context.text_, context.style_.rtlOptions & 1)
    {
    }

    void drawLine(const Line& line, const FixedRect& rect, Fixed baseline)
    {
        const std::u16string& text = context_.text_;
        std::size_t end = line.end;
        // Blanks at the end are neither drawn nor widened, in keeping with the line's width, which
        // leaves them out.
        while (end > line.start && (text[end - 1] == u' ' || text[end - 1] == u'\r'))
            --end;
        const Fixed widening = wideningOf(line, end, rect);
        Fixed x = context_.leftOf(line, rect);
        Stretch stretch;
        for (const std::size_t index : order_.of(line.start, end)) {
            const Look& look = context_.lookAt(index);
            const bool isBlank = text[index] == u' ';
            // Showing text advances by the font's own widths, so after a widened blank the next
            // word needs a new starting point. Words underlined one by one are also parted from
            // their blanks: "ab cd" becomes "ab", " " and "cd".
            const bool standsAlone
                = isBlank != stretch.isBlank && (widening != 0 || underlinesWords(look));
            if (&look != stretch.look || standsAlone) {
                show(stretch, x, baseline);
                stretch = {&look, x, isBlank, {}};
            }
            if (text[index] != u'\0')
                stretch.text += order_.shown(index);
            x = plus(x, context_.widthOf(index) + (isBlank ? widening : 0));
        }
        // The loop shows a stretch only when the next one begins, so the last is still waiting
        // here.
        show(stretch, x, baseline);
    }

    // Every character in the middle of its cell.
    void drawComb(const FixedRect& rect, Fixed baseline)
    {
        const auto [first, count] = context_.getFilledCells();
        const Fixed cell = (rect.right - rect.left) / context_.style_.combCells;
        for (int i = 0; i < count; ++i) {
            const auto index = static_cast<std::size_t>(i);
            const Fixed width = context_.widthOf(index);
            // In a cell 20 wide, a character 12 wide starts 4 in; in the second cell that is 24
            // from the left edge. The number of cells is above 0, as draw checks before it comes
            // here.
            const Fixed x = rect.left + (first + i) * cell + (cell - width) / 2;
            show({&context_.lookAt(index), x, false, {context_.text_[index]}}, x + width, baseline);
        }
    }

    // Outside the text object.
    void drawRules()
    {
        for (const auto& [rect, color] : rules_) {
            writer_.setFillColor(color);
            writer_.rectangle(rect);
            writer_.fill();
        }
    }

private:
    // What is shown at once.
    struct Stretch {
        const Look* look = nullptr;
        Fixed x = 0;
        bool isBlank = false;
        std::u16string text;
    };

    static bool underlinesWords(const Look& look)
    {
        return look.underline == TextEditAttrs::underlineWords
            || look.underline == TextEditAttrs::doubleUnderlineWords;
    }

    // How much each blank of a justified line grows.
    Fixed wideningOf(const Line& line, std::size_t end, const FixedRect& rect) const
    {
        const std::u16string& text = context_.text_;
        if (end == line.start)
            return 0;
        const auto align = context_.lookAt(line.start).align;
        const bool endsParagraph = line.end == text.size() || text[line.end - 1] == u'\r';
        const auto blanks
            = static_cast<Fixed>(std::count(text.begin() + static_cast<std::ptrdiff_t>(line.start),
                text.begin() + static_cast<std::ptrdiff_t>(end), u' '));
        // The last line of a paragraph is stretched only by justifyAll, not by justify.
        if ((align != TextEditAttrs::justify || endsParagraph)
            && align != TextEditAttrs::justifyAll)
            return 0;
        return blanks == 0 ? 0 : std::max(0, rect.right - rect.left - line.width) / blanks;
    }

    void show(const Stretch& stretch, Fixed end, Fixed baseline)
    {
        if (stretch.text.empty())
            return;
        const Look& look = *stretch.look;
        writer_.setFillColor(look.color);
        writer_.setFont(look.fontResource, look.size);
        const FixedPoint place{stretch.x, baseline + look.rise};
        // Moves are relative to the place of the stretch before: after (100, 700), going to (130,
        // 700) is a move by (30, 0).
        writer_.moveText(place.x - origin_.x, place.y - origin_.y);
        writer_.showText(formStringOf(stretch.text), look.font);
        origin_ = place;

        // At size 12 a rule is 0.6 thick, an underline starts 1.2 below the baseline and a
        // strike-through 3.6 above it. Further rules follow 1.2 lower each, which leaves a gap as
        // wide as a rule. All of them move along with the look's rise.
        const Fixed thickness = look.size / 20;
        const auto addRules = [&](int count, Fixed y) {
            for (int i = 0; i < count; ++i, y -= 2 * thickness)
                rules_.push_back({{stretch.x, y, end, y - thickness}, look.color});
        };
        const bool isDouble = look.underline == TextEditAttrs::doubleUnderlineAll
            || look.underline == TextEditAttrs::doubleUnderlineWords;
        if (look.underline != TextEditAttrs::noUnderline
            && !(stretch.isBlank && underlinesWords(look)))
            addRules(isDouble ? 2 : 1, place.y - look.size / 10);
        addRules(look.lineThrough, place.y + look.size / 10 * 3);
    }

    const PLTSLayoutContext& context_;
    ContentWriter& writer_;
    VisualOrder order_;
    FixedPoint origin_;
    // Kept until the text is done, because paths can't be painted inside a PDF text object.
    std::vector<std::pair<FixedRect, ColorSpec>> rules_;
};

HostText PLTSLayoutContext::draw(const FixedRect& rect, bool multiline)
{
    // The line breaks depend on this setting, so they are renewed only when it differs from the
    // one used before.
    if (std::exchange(multiline_, multiline) != multiline)
        breakLines();
    ContentWriter writer;
    if (assumedFont_)
        writer.noteFontState(assumedFont_->first, assumedFont_->second);
    else
        writer.beginText();
    // What colour is set already isn't known here.
    writer.setFillColor({ColorSpec::transparent});
    writer.setCharSpacing(style_.charSpacing);
    Drawing drawing{*this, writer};
    const Fixed baseline = firstBaseline(rect);
    if (style_.combCells > 0)
        drawing.drawComb(rect, baseline);
    else
        for (const Line& line : lines_)
            drawing.drawLine(line, rect, baseline - line.drop);
    writer.endText();
    drawing.drawRules();
    // Several looks can share a font, and an earlier drawing may have listed it already; each
    // alias is added once.
    for (const Look& look : looks_)
        if (std::ranges::find(resources_, look.fontResource, &ContentResource::alias)
            == resources_.end())
            resources_.push_back({"Font"_atom, Atom::none, look.fontResource, look.fontDictionary});
    const std::string& content = writer.getContent();
    return ASExtra.newTextFromPlainStringN(
        content.data(), static_cast<std::int32_t>(content.size()));
}
