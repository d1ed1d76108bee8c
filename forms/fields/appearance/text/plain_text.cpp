/*
 * Finds the size at which text of one font fits a box, and writes its lines there. Measuring is
 * done at size 1 and scaled, so one measured width serves all the sizes that the search for a
 * single line tries. Drawing reads the size back from the writer, which is why the font must be
 * set before DrawTextInRect or drawTextLines is called. Fitting and drawing take the line height
 * from the same FontHeights, so the lines that were counted are as high as those that are drawn.
 */
#include "forms/fields/appearance/text/plain_text.h"

#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/text/text_measuring.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Font metrics come in thousandths of the size, so dividing by this gives values for size 1.
constexpr Fixed perEm = fixedFromInt(1000);

// Heights per unit of size.
struct FontHeights {
    Fixed line;
    Fixed descent; // negative below the baseline

    explicit FontHeights(PDFont font)
    {
        const HostFontMetrics metrics = PDModel.getFontMetrics(font);
        const FixedRect& box = metrics.boundingBox;
        // Read as a signed 16-bit number, so that 65324 counts as -212. A descent of 0 tells
        // nothing, and the lower edge of the bounding box stands in for it.
        const auto ownDescent = static_cast<std::int16_t>(metrics.descent);
        line = PeluSupport.fixedDivide(std::abs(box.top - box.bottom), perEm);
        descent = PeluSupport.fixedDivide(
            ownDescent != 0 ? fixedFromInt(ownDescent) : box.bottom, perEm);
    }
};

struct SizeFitting {
    const FormString& text;
    PDFont font;
    Fixed width, height;
    bool multiline;
    // Members are initialised in the order of their declaration: this one needs font, and the next
    // one text and font, so they must stay below those.
    FontHeights heights{font};
    Fixed widthAtOne = MeasureTextWidth(text, font, true);
    bool endsWithNewLine = text.lastChar() == '\r';

    struct Need {
        Fixed width;
        Fixed height;
    };

    // Heights that no number holds are the largest there is.
    Need at(Fixed size) const
    {
        const Fixed line = PeluSupport.fixedMultiply(size, heights.line);
        if (!multiline)
            return {PeluSupport.fixedMultiply(size, widthAtOne), line};
        // Lines are counted at size 1, so the box is scaled instead: 100 wide at size 10 breaks
        // like 10 wide at size 1. A carriage return at the end opens one more line, which takes
        // room too.
        const std::int64_t count
            = CountTextLines(text, font, PeluSupport.fixedDivide(width, size)) + endsWithNewLine;
        // The descent is negative, so this adds room for two of them. Three lines at size 10, with
        // a line of 1.2 and a descent of -0.2, need 36 + 4 = 40. The sum is made in 64 bits
        // because many lines can exceed a Fixed.
        const std::int64_t needed
            = count * line - 2 * std::int64_t{PeluSupport.fixedMultiply(size, heights.descent)};
        return {0,
            static_cast<Fixed>(std::min<std::int64_t>(needed, std::numeric_limits<Fixed>::max()))};
    }
    bool fits(const Need& need) const { return need.width <= width && need.height <= height; }
};

}

Fixed FitTextSize(const FormString& text, PDFont font, Fixed width, Fixed height, bool multiline,
    Fixed minSize, Fixed maxSize, Fixed step)
{
    if (step == 0)
        step = multiline ? fixedOne : fixedOne / 16;
    const SizeFitting fitting{text, font, width, height, multiline};
    if (fitting.fits(fitting.at(maxSize)))
        return maxSize;
    const SizeFitting::Need least = fitting.at(minSize);
    // A single line is given up only for its width. When just the height is lacking, no size
    // passes the search, low stays where it began and the result is minSize.
    if (multiline ? least.height > height : least.width > width)
        return noSizeFits;

    // From here low is the last size accepted and high lies above the sizes still in question.
    Fixed low = minSize;
    Fixed high = maxSize + step;
    // With a step of 1 the upper end becomes 12 here; the clamp at the end keeps the result from
    // exceeding 10.5.
    if (maxSize == fixedFromInt(21) / 2)
        high += fixedOne / 2;
    // Sizes tried are midpoints and no multiples of the step: between 4 and 12 with a step of 1,
    // high starts at 13 and the first try is 8.5. The count of rounds is needed for a step of the
    // smallest Fixed: once high is low + 1, the middle is low again and the range shrinks no
    // further.
    for (int round = 0; round < 33 && high - low >= step; ++round) {
        const Fixed middle = static_cast<Fixed>((std::int64_t{high} + low) / 2);
        const SizeFitting::Need need = fitting.at(middle);
        if (!fitting.fits(need)) {
            high = middle;
            continue;
        }
        low = middle;
        // Good enough when the text fills the box to within one step, here taken as a length.
        if (need.height > height - step || (!multiline && need.width > width - step))
            break;
    }
    return std::clamp(low, minSize, maxSize);
}

Fixed DrawTextInRect(ContentWriter& writer, const FormString& text, CosObj fontDictionary,
    const FixedRect& box, int alignment, bool multiline, bool whole)
{
    if (!multiline)
        return writer.drawTextLines({text}, 0, fontDictionary, box, alignment);
    const PDFont font = PDModel.fontFromCosObj(fontDictionary);
    const Fixed size = writer.getFontSize();
    const Fixed leading = PeluSupport.fixedMultiply(size, FontHeights{font}.line);
    const std::int64_t height = std::abs(std::int64_t{box.top} - box.bottom);
    // Rounded up, so that a line which the lower edge cuts is still drawn: 50 high with a leading
    // of 12 gives 5 lines. 0 means no limit, and also keeps a leading of 0 out of the division.
    const int limit
        = whole || leading <= 0 ? 0 : static_cast<int>((height + leading - 1) / leading);
    std::vector<FormString> lines;
    BreakTextIntoLines(
        text, font, PeluSupport.fixedDivide(std::abs(box.right - box.left), size), lines, limit);
    return writer.drawTextLines(lines, 0, fontDictionary, box, alignment);
}

Atom GetFontResourceName(CosObj fontDictionary)
{
    const PDFont font = PDModel.fontFromCosObj(fontDictionary);
    const Atom name = font ? PDModel.getFontName(font) : Atom::none;
    if (name == Atom::none)
        raiseHostError(errGeneral);
    return MapFontNameAlias(name);
}

Fixed ContentWriter::drawTextLines(const std::vector<FormString>& lines, std::size_t first,
    CosObj fontDictionary, const FixedRect& box, int alignment)
{
    const PDFont font = PDModel.fontFromCosObj(fontDictionary);
    const FontHeights heights{font};
    const Fixed size = getFontSize();
    const Fixed leading = PeluSupport.fixedMultiply(size, heights.line);
    // Descenders reach the lower edge of a box that is too low for a line.
    const bool isLow = box.top - box.bottom < leading;
    // The writer's position is the baseline. Normally it lies one leading below the top; in a low
    // box it lies above the lower edge by the depth of the descenders, and the top of the line may
    // stick out.
    moveText(box.left,
        isLow ? box.bottom - PeluSupport.fixedMultiply(size, heights.descent) : box.top - leading);

    Fixed x = 0;
    for (std::size_t i = first; i < lines.size(); ++i) {
        Fixed offset = 0;
        if (alignment != 0) {
            const Fixed width
                = PeluSupport.fixedMultiply(size, MeasureTextWidth(lines[i], font, false));
            // The room left beside the line: all of it for right, half for centre. It is negative
            // for a line wider than the box, which then begins left of it.
            offset = box.right - box.left - width;
            if (alignment == 1)
                offset /= 2;
        }
        // Has to be set before the second line, since nextLineShowText moves down by it.
        if (i == first)
            setLeading(leading);
        // Moves count from the start of the line before, so only the difference is written:
        // offsets of 10 and then 25 give moves of 10 and 15.
        if (offset != x)
            moveText(offset - x, 0);
        x = offset;
        if (i == first)
            showText(lines[i], font);
        else
            nextLineShowText(lines[i], font);
    }
    // The smaller of the two is subtracted because the sizes are unsigned; a first line beyond the
    // end gives a height of 0.
    return static_cast<Fixed>(lines.size() - std::min(first, lines.size())) * leading;
}

void ContentWriter::drawFittedText(const FormString& text, CosObj fontDictionary,
    const FixedRect& box, int alignment, bool multiline, Fixed minSize, Fixed maxSize)
{
    const Fixed size
        = FitTextSize(text, PDModel.fontFromCosObj(fontDictionary), std::abs(box.right - box.left),
            std::abs(box.top - box.bottom), multiline, minSize, maxSize);
    // When nothing fits, FitTextSize returns -1, and this makes it minSize: the text is drawn all
    // the same and may leave the box.
    setFont(GetFontResourceName(fontDictionary), std::max(size, minSize));
    DrawTextInRect(*this, text, fontDictionary, box, alignment, multiline);
}
