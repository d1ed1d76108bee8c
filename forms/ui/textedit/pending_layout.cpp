/*
 * Gives the text of a field its fonts, breaks it into lines, finds a size that fits and turns
 * indexes into caret places and back. setStyle must come first, since the filling methods start
 * from the look it prepares. They clear the old text, append units with their widths at size one
 * and break lines; text_, widths_ and lookOf_ grow together, so one index serves all three. The
 * methods for height, baseline and carets read the lines that breakLines left.
 */
#include "forms/appearance/fonts/default_resources.h"
#include "forms/appearance/fonts/fallback_fonts.h"
#include "forms/appearance/fonts/font_families.h"
#include "forms/appearance/fonts/measured_font.h"
#include "forms/appearance/text/css_style.h"
#include "forms/appearance/text/string_traverser.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/text.h"
#include "forms/ui/textedit/layout_context.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <unicode/uchar.h>
#include <unicode/ushape.h>
#include <unicode/utf16.h>

// Text in its fonts, and where its lines are.

namespace {

constexpr std::int32_t normalWeight = 400, boldWeight = 700;

// The product is formed in 64 bits, as two scaled values soon overflow 32; the division takes one
// scale out again.
Fixed multiply(Fixed a, Fixed b)
{
    return static_cast<Fixed>(std::int64_t{a} * b / fixedOne);
}

// Arabic letters in the forms that they have beside each other. Where two become one, a zero keeps
// the place of the other.
void joinLetters(std::u16string& text)
{
    constexpr char16_t firstArabic = 0x0600;
    if (std::ranges::none_of(text, [](char16_t unit) { return unit >= firstArabic; }))
        return;
    std::u16string joined(text.size(), u' ');
    const auto length = static_cast<std::int32_t>(text.size());
    UErrorCode error = U_ZERO_ERROR;
    u_shapeArabic(text.data(), length, joined.data(), length,
        U_SHAPE_LETTERS_SHAPE | U_SHAPE_TEXT_DIRECTION_LOGICAL | U_SHAPE_LENGTH_FIXED_SPACES_NEAR,
        &error);
    // With a fixed length, ICU puts a space beside two letters that became one. A space where the
    // text had none is therefore such a gap and becomes zero, which keeps indexes unchanged. On
    // failure the text stays as it was.
    for (std::size_t i = 0; U_SUCCESS(error) && i < text.size(); ++i)
        text[i] = joined[i] == u' ' && text[i] != u' ' ? u'\0' : joined[i];
}

// Of the characters beyond 16 bits, fonts of forms have ideographs alone. Each other one becomes a
// bullet, with a zero in the place of its second half.
void replacePictures(std::u16string& text)
{
    // The bound i + 1 also keeps out an empty text, where size() - 1 would wrap around. U+1F600,
    // stored as D83D DE00, becomes 2022 0000 and keeps its two places.
    for (std::size_t i = 0; i + 1 < text.size(); ++i)
        if (U16_IS_LEAD(text[i]) && U16_IS_TRAIL(text[i + 1])
            && !u_hasBinaryProperty(
                static_cast<UChar32>(U16_GET_SUPPLEMENTARY(text[i], text[i + 1])),
                UCHAR_IDEOGRAPHIC)) {
            text[i] = u'\u2022';
            text[i + 1] = u'\0';
        }
}

// Signs that any font shows, and marks, stay in the font of what they follow.
bool followsOthers(char16_t unit)
{
    return (unit < 0x80 && !u_isalpha(unit)) || U16_IS_TRAIL(unit)
        || u_charType(unit) == U_NON_SPACING_MARK;
}

enum class Need { ownFont, cjkFont, otherFont };
Need needOf(char16_t unit, const MeasuredFont& own)
{
    // Arabic forms from 0xFE70 lie above 0x2E80 as well and mustn't be taken for CJK. Surrogates
    // do count as CJK, since the pairs that replacePictures leaves are ideographs.
    const bool isArabicForm = unit >= 0xFE70 && unit < 0xFF00;
    return own.hasCodeFor(unit)           ? Need::ownFont
        : unit >= 0x2E80 && !isArabicForm ? Need::cjkFont
                                          : Need::otherFont;
}

// Whether the font lacks letters that any other has. Words don't mix its letters with those.
bool isTooSmallFor(const std::u16string& text, const MeasuredFont& own)
{
    // One missing sign of printable ASCII, 0x20 to 0x7E, is enough to make append treat the text
    // as a single run.
    return std::ranges::any_of(
        text, [&](char16_t unit) { return unit >= u' ' && unit < 0x7F && !own.hasCodeFor(unit); });
}

// How much of the text from the index on goes into one font.
std::size_t findEndOfFont(const std::u16string& text, std::size_t index, const MeasuredFont& own)
{
    // Leading signs are taken in, and the first unit behind them decides the font. "12 abc "
    // before ideographs is thus one run of 7 units if the own font has Latin letters. At least one
    // unit is taken while any is left, so the loop in append ends.
    const auto follows = [&] { return index < text.size() && followsOthers(text[index]); };
    while (follows())
        ++index;
    if (index == text.size())
        return index;
    const Need need = needOf(text[index], own);
    while (index < text.size() && (follows() || needOf(text[index], own) == need))
        ++index;
    return index;
}

// Other programs know the standard fonts by these names.
Atom standardFamily(Atom family)
{
    return family == "Arial"_atom          ? "Helvetica"_atom
        : family == "Times New Roman"_atom ? "Times"_atom
        : family == "Courier New"_atom     ? "Courier"_atom
                                           : family;
}

// Atom::none for a family that is no standard one. A font's own name says a style as well.
Atom findStandardFont(Atom family, bool bold, bool italic)
{
    const Atom alias = FontAliasForFamily(standardFamily(family), bold, italic);
    if (alias != Atom::none)
        return alias;
    const FontFamily named = FamilyForFontAlias(MapFontNameAlias(family));
    return named.name == Atom::none
        ? Atom::none
        : FontAliasForFamily(named.name, bold || named.bold, italic || named.italic);
}

TextEditAttrs::HorizontalAlign alignmentOf(Atom name, TextEditAttrs::HorizontalAlign otherwise)
{
    return name == "left"_atom   ? TextEditAttrs::left
        : name == "center"_atom  ? TextEditAttrs::centre
        : name == "right"_atom   ? TextEditAttrs::right
        : name == "justify"_atom ? TextEditAttrs::justify
                                 : otherwise;
}

}

Fixed PLTSLayoutContext::lineHeight(Fixed size) const
{
    return multiply(size, style_.fontHeight);
}
// Negative for a font that reaches below its baseline, so adding it to a baseline goes down.
Fixed PLTSLayoutContext::descent(Fixed size) const
{
    return multiply(size, style_.fontDescent);
}
// Widths are kept for size one and scaled here, so a new size needs no new measuring. The spacing
// is added unscaled.
Fixed PLTSLayoutContext::widthOf(std::size_t index) const
{
    return multiply(lookAt(index).size, widths_[index]) + style_.charSpacing;
}

// Fonts

void PLTSLayoutContext::setFont(Look& look, Atom resource) const
{
    look.fontResource = resource;
    look.fontDictionary = GetOrAddDRFont(GetZazoFormDefaultResources(document_), resource);
    look.font = PDModel.fontFromCosObj(look.fontDictionary);
}

// Results are kept by weight class, slant, generic family and list of families, as fillRich asks
// once for each span. Tried in turn are a standard font, a font of that name from the default
// resources, and matching by CSS.
Atom PLTSLayoutContext::findFont(const CAgg& attributes)
{
    const CosObj resources = GetZazoFormDefaultResources(document_);
    CSSFontData wanted{resources};
    wanted.assignFromStyle(CRichTextStyle{attributes});
    const bool bold = wanted.weight >= boldWeight;
    std::vector<Atom> key{Atom{bold}, Atom{wanted.italic}, wanted.genericFamily};
    for (const CSSFontData::Family& family : wanted.families)
        key.push_back(family.name);
    const auto [font, isNew] = fonts_.try_emplace(key, Atom::none);
    if (!isNew)
        return font->second;

    const Atom first = wanted.families.front().name;
    font->second = findStandardFont(first, bold, wanted.italic);
    if (font->second == Atom::none && !bold && !wanted.italic) {
        const Atom name = MapFontNameAlias(first);
        if (PDModel.fontFromCosObj(GetOrAddDRFont(resources, name)))
            font->second = name;
    }
    if (font->second == Atom::none) {
        CSSFontData* const fonts[] = {&wanted};
        ResolveCSSFonts(resources, fonts);
        font->second = wanted.getResourceName();
    }
    return font->second;
}

CAgg PLTSLayoutContext::getStyleAttributes() const
{
    CAgg attributes{CAgg::AtomDict{}};
    CAgg::Array families;
    std::string names{CAS::Text::fromTextHandle(style_.fontName.handle()).utf8()};
    // Splits at commas and keeps the order. "Arial,Times" gives 0 to 5, then 6 to 11, where min
    // turns npos into the size; start is then 12 and the loop ends.
    for (std::size_t start = 0, end; start < names.size(); start = end + 1) {
        end = std::min(names.find(',', start), names.size());
        families.emplace_back(Core.atomFromString(names.substr(start, end - start).c_str()));
    }
    attributes.getEntry("fontFamily"_atom) = std::move(families);
    attributes.getEntry("fontWeight"_atom) = style_.bold ? boldWeight : normalWeight;
    attributes.getEntry("fontStyle"_atom) = style_.italic ? "italic"_atom : "normal"_atom;
    attributes.getEntry("textSize"_atom) = double{PeluSupport.fixedToFloat(style_.fontSize)};
    attributes.getEntry("textColor"_atom) = style_.color;
    attributes.getEntry("underline"_atom) = style_.underline != TextEditAttrs::noUnderline;
    attributes.getEntry("strikethrough"_atom) = style_.lineThrough != 0;
    return attributes;
}

void PLTSLayoutContext::setStyle(const TextEditAttrs& style)
{
    style_ = style;
    look_ = {.size = style.fontSize,
        .color = style.color,
        .underline = style.underline,
        .lineThrough = style.lineThrough,
        .align = style.hAlign};
    setFont(look_, findFont(getStyleAttributes()));
    if (!look_.font)
        setFont(look_, "Helv"_atom);
    if (!style_.hasLineMetrics) {
        // The measures are thousandths of the size: a box from -200 to 900 makes a line height of
        // 1.1, and a descent of -212 makes -0.212. The cast to 16 bits has the descent read as
        // signed.
        const HostFontMetrics metrics = PDModel.getFontMetrics(look_.font);
        style_.fontHeight = (metrics.boundingBox.top - metrics.boundingBox.bottom) / 1000;
        style_.fontDescent = fixedFromInt(static_cast<std::int16_t>(metrics.descent)) / 1000;
    }
    if (style_.fontHeight <= 0) { // files may lack the measures of a font
        style_.fontHeight = fixedOne / 10 * 12;
        style_.fontDescent = -fixedOne / 10 * 2;
    }
}

PLTSLayoutContext::Look PLTSLayoutContext::lookOfSpan(CAgg attributes)
{
    CAgg all = getStyleAttributes();
    const bool isSuperscript = attributes.getEntry("superscript"_atom).asBool();
    const bool isSubscript = attributes.getEntry("subscript"_atom).asBool();
    const Atom alignment = attributes.getEntry("alignment"_atom).asAtom();
    all.mergeFrom(std::move(attributes), false);
    CSSStyleData style{GetZazoFormDefaultResources(document_)};
    style.assignFromStyle(CRichTextStyle{all});

    Look look = look_;
    setFont(look, findFont(all));
    if (!look.font)
        setFont(look, look_.fontResource);
    look.size = style.size;
    look.color = style.color;
    if (!style.underline)
        look.underline = TextEditAttrs::noUnderline;
    else if (look.underline == TextEditAttrs::noUnderline)
        look.underline = TextEditAttrs::underlineAll;
    look.lineThrough = style.lineThrough ? std::max(look.lineThrough, 1) : 0;
    look.align = alignmentOf(alignment, look.align);
    if (isSuperscript || isSubscript) {
        // The rise is taken from the full size, so it comes before the size shrinks. Size 10 gives
        // a superscript of 6.6 raised by 3.1, or a subscript lowered by 1.5.
        look.rise = look.size * (isSuperscript ? 0.31 : -0.15);
        look.size = look.size * 0.66;
    }
    return look;
}

// Filling

void PLTSLayoutContext::clear(Fixed width, Fixed height, bool multiline)
{
    // lines_ keeps indexes into the former text until breakLines runs, so both filling methods end
    // with that call.
    width_ = width;
    height_ = height;
    multiline_ = multiline;
    text_.clear();
    widths_.clear();
    lookOf_.clear();
    looks_.clear();
}

void PLTSLayoutContext::fill(HostText text, Fixed width, Fixed height, bool multiline)
{
    clear(width, height, multiline);
    append(std::u16string{CAS::Text::fromTextHandle(text).units()}, look_);
    breakLines();
}

void PLTSLayoutContext::fillRich(HostCab cabinet, Fixed width, Fixed height, bool multiline)
{
    clear(width, height, multiline);
    CAgg spans;
    spans.setFromCab(cabinet);
    for (CAgg& span : spans.asArray()) {
        span.convertTo(CAgg::Type::AtomDict);
        std::u16string units = GetFormStringUnits(span.getEntry("text"_atom).asFormString());
        append(std::move(units), lookOfSpan(std::move(span)));
    }
    breakLines();
}

void PLTSLayoutContext::append(std::u16string units, Look look)
{
    // Digits move by their distance from '0': with a native zero of 0x0660, a 3 becomes 0x0663.
    const std::uint32_t zero = xfaDocument_ ? 0 : style_.nativeZeroDigit;
    for (std::size_t i = 0; i < units.size(); ++i) {
        char16_t& unit = units[i];
        // Without a password character, "a\r\nb" becomes "a\rb". The index steps back after the
        // removal, so that the unit that moved up isn't skipped.
        if (unit == u'\n' && i > 0 && units[i - 1] == u'\r')
            units.erase(i--, 1);
        else if (style_.passwordChar != 0)
            unit = static_cast<char16_t>(style_.passwordChar);
        else if (unit == u'\n')
            unit = u'\r';
        else if (zero > u'0' && unit >= u'0' && unit <= u'9')
            unit = static_cast<char16_t>(unit - u'0' + zero);
    }
    if (!multiline_)
        std::ranges::replace(units, u'\r', u' ');
    replacePictures(units);
    // In a comb each unit has a cell of its own, so letters aren't joined there.
    if (style_.combCells == 0)
        joinLetters(units);

    const CosObj resources = GetZazoFormDefaultResources(document_);
    // Kept aside, because setFont overwrites both in look while each run starts from the same own
    // font.
    const Atom ownFont = look.fontResource;
    const PDFont own = look.font;
    const bool inOneFont = isTooSmallFor(units, MeasuredFont::get(own));
    for (std::size_t start = 0, end; start < units.size(); start = end) {
        end = inOneFont ? units.size() : findEndOfFont(units, start, MeasuredFont::get(own));
        const std::u16string_view part = std::u16string_view{units}.substr(start, end - start);
        setFont(look, FindFontForText(resources, ownFont, part));
        const MeasuredFont& font = MeasuredFont::get(look.font);
        // Placeholders, breaks and second halves of pairs take no width but still get an entry, so
        // that widths_ stays in step with text_.
        for (const char16_t unit : part)
            widths_.push_back(
                unit == u'\0' || unit == u'\r' || U16_IS_TRAIL(unit) ? 0 : font.widthOf(unit));
        text_ += part;
        // The new places get the index that look is about to have in looks_, so this must come
        // before push_back.
        lookOf_.resize(text_.size(), static_cast<std::uint32_t>(looks_.size()));
        looks_.push_back(look);
    }
}

// Lines

void PLTSLayoutContext::breakLines()
{
    // Ends are exclusive, and each is the start of the next line. A field of one line has a single
    // end, even for an empty text.
    std::vector<std::size_t> ends{text_.size()};
    if (multiline_) {
        std::vector<Fixed> widths(text_.size());
        for (std::size_t i = 0; i < text_.size(); ++i)
            widths[i] = widthOf(i);
        ends = CStringTraverser{text_, std::move(widths)}.breakLines(width_);
    }
    lines_.clear();
    std::size_t start = 0;
    for (const std::size_t end : ends) {
        Line line{start, end, start < end ? 0 : look_.size, 0, 0};
        for (std::size_t i = start; i < end; ++i)
            line.size = std::max(line.size, lookAt(i).size);
        std::size_t last = end;
        // Spaces and breaks at the end don't count for the width, or centred and right text would
        // look shifted.
        while (last > start && (text_[last - 1] == u' ' || text_[last - 1] == u'\r'))
            --last;
        for (std::size_t i = start; i < last; ++i)
            line.width = plus(line.width, widthOf(i));
        if (!lines_.empty()) {
            const Line& above = lines_.back();
            // The depth of the line above plus the height of this one over its baseline. With a
            // height of 1.2 and a descent of -0.2, size 20 under size 10 gives 24 - 4 + 2 = 22.
            line.drop = plus(
                above.drop, lineHeight(line.size) + descent(line.size) - descent(above.size));
        }
        lines_.push_back(line);
        start = end;
    }
}

void PLTSLayoutContext::setSize(Fixed size)
{
    style_.fontSize = look_.size = size;
    for (Look& look : looks_)
        look.size = size;
    breakLines();
}

void PLTSLayoutContext::fitSize(Fixed minSize, Fixed maxSize)
{
    if (minSize == 0)
        minSize = fixedFromInt(4);
    if (maxSize == 0)
        maxSize = multiline_ ? GetDefaultTextSizeForUILanguage() : fixedFromInt(144);
    maxSize = std::max(minSize, maxSize);
    if (!multiline_) {
        // This is the width at size one, so a text 5 wide in a field 100 wide allows size 20. In a
        // comb, 5 cells in a width of 100 allow 7 tenths of 20, size 14. The clamp lets the
        // minimum win, even over a field that is too small.
        const Fixed textWidth = std::accumulate(widths_.begin(), widths_.end(), 0, plus);
        Fixed size = PeluSupport.fixedDivide(height_, style_.fontHeight);
        if (style_.combCells > 0)
            size = std::min(size, width_ / style_.combCells / 10 * 7);
        else if (textWidth > 0)
            size = std::min(size, PeluSupport.fixedDivide(width_, textWidth));
        return setSize(std::clamp(size, minSize, maxSize));
    }
    // The largest of the steps between the two that fits; descenders hang below the last line.
    constexpr Fixed step = fixedOne / 2;
    Fixed low = 0, high = (maxSize - minSize) / step;
    const auto fits = [&](Fixed size) {
        setSize(size);
        return textHeight() - descent(size) <= height_;
    };
    if (fits(maxSize))
        return;
    // low is the minimum or a step that fitted. From 4 to 12 there are 16 steps, and the first try
    // is step 8, size 8. The last try may have failed, so the result is set once more.
    while (high - low > 1) {
        const Fixed middle = (low + high) / 2;
        (fits(minSize + middle * step) ? low : high) = middle;
    }
    setSize(minSize + low * step);
}

Fixed PLTSLayoutContext::textHeight() const
{
    const Line& first = lines_.front();
    const Line& last = lines_.back();
    // From the top of the first line to the bottom of the last. Two lines of size 10, with height
    // 1.2 and descent -0.2, give 12 + 12 - 2 + 2 = 24.
    return last.drop + lineHeight(first.size) + descent(first.size) - descent(last.size);
}

// From the upper left corner of the text.
FixedRect PLTSLayoutContext::getExtent() const
{
    Fixed width = 0;
    for (const Line& line : lines_)
        width = std::max(width, line.width);
    return {0, textHeight(), width, 0};
}

// One line stands in the middle of its field, descenders included, and in a field that is too low
// on its lower edge. Several lines begin a full line below the upper edge.
Fixed PLTSLayoutContext::firstBaseline(const FixedRect& rect) const
{
    const Fixed size = lines_.front().size;
    const Fixed rest = rect.top - rect.bottom - textHeight();
    const Fixed lowest = rect.bottom - descent(size);
    if (style_.hasLineMetrics && style_.multiline == 1) {
        const Fixed baseline = rect.top - lineHeight(size);
        return lines_.size() == 1 ? std::max(baseline, lowest) : baseline;
    }
    Fixed top = rect.top;
    if (style_.vAlign == TextEditAttrs::middle)
        top -= rest / 2;
    else if (style_.vAlign == TextEditAttrs::bottom)
        top -= rest;
    // In a field 20 high, a line of 12 with a descent of -2 leaves a rest of 8: in the middle its
    // top is at 16 and its baseline at 6. In a field 8 high the baseline would be 0, and lowest
    // lifts it to 2.
    const Fixed baseline = top - lineHeight(size) - descent(size);
    return lines_.size() == 1 && rest < 0 ? std::max(baseline, lowest) : baseline;
}

Fixed PLTSLayoutContext::leftOf(const Line& line, const FixedRect& rect) const
{
    const auto align = line.start < text_.size() ? lookAt(line.start).align : look_.align;
    const Fixed rest = rect.right - rect.left - line.width;
    return rect.left
        + (align == TextEditAttrs::centre       ? rest / 2
                : align == TextEditAttrs::right ? rest
                                                : 0);
}

std::pair<int, int> PLTSLayoutContext::getFilledCells() const
{
    const int count = std::min(static_cast<int>(text_.size()), style_.combCells);
    const int free = style_.combCells - count;
    // Of 10 cells, 3 characters leave 7 free: centred they begin at cell 3, on the right at cell
    // 7, otherwise at 0.
    const int first = style_.hAlign == TextEditAttrs::combCentre ? free / 2
        : style_.hAlign == TextEditAttrs::combRight              ? free
                                                                 : 0;
    return {first, count};
}

// Carets

// Where each unit of the line begins, and where the last one ends.
std::vector<Fixed> PLTSLayoutContext::getCaretStops(const Line& line, const FixedRect& rect) const
{
    std::vector<Fixed> stops;
    if (style_.combCells > 0) {
        const auto [first, count] = getFilledCells();
        for (int i = first; i <= first + count; ++i)
            stops.push_back(rect.left + (rect.right - rect.left) / style_.combCells * i);
        return stops;
    }
    stops.push_back(leftOf(line, rect));
    // Ends at the break, as the place behind it belongs to the next line. A line of n other units
    // has n + 1 stops.
    for (std::size_t i = line.start; i < line.end && text_[i] != u'\r'; ++i)
        stops.push_back(plus(stops.back(), widthOf(i)));
    return stops;
}

FixedRect PLTSLayoutContext::getCaret(std::size_t index, const FixedRect& rect) const
{
    const auto caretAt = [&](Fixed x, Fixed drop, Fixed size) {
        const Fixed bottom = firstBaseline(rect) - drop + descent(size);
        return FixedRect{x, bottom + lineHeight(size), x, bottom};
    };
    // The difference is unsigned, so an index before the line becomes huge and fails the test.
    // Where a line wraps without a break, the place between the two belongs to the end of the
    // upper one, which is found first.
    for (const Line& line : lines_)
        if (const std::vector<Fixed> stops = getCaretStops(line, rect);
            index - line.start < stops.size())
            return caretAt(stops[index - line.start], line.drop, line.size);
    // Behind the break that ends the text there is a line without text.
    const Line& last = lines_.back();
    return caretAt(rect.left, last.drop + lineHeight(last.size), last.size);
}

std::size_t PLTSLayoutContext::getIndexAt(FixedPoint point, const FixedRect& rect) const
{
    const Fixed first = firstBaseline(rect);
    // The last line is left out of the search, so a point below all lines falls to it, and one
    // above them to the first.
    const auto line = std::find_if(lines_.begin(), lines_.end() - 1,
        [&](const Line& one) { return point.y >= first - one.drop + descent(one.size); });
    const std::vector<Fixed> stops = getCaretStops(*line, rect);
    // In 64 bits, because indexBeside passes an x far outside the field. Of two stops equally
    // near, the earlier wins.
    const auto distance = [&](Fixed x) { return std::abs(std::int64_t{x} - point.x); };
    const auto nearest = std::ranges::min_element(stops, {}, distance);
    return line->start + static_cast<std::size_t>(nearest - stops.begin());
}
