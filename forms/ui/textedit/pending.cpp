
#include "forms/appearance/content_writer.h"
#include "forms/appearance/default_resources.h"
#include "forms/appearance/fallback_fonts.h"
#include "forms/appearance/plain_text.h"
#include "forms/appearance/text_edit_attrs.h"
#include "forms/appearance/text_measuring.h"
#include "forms/host/cab.h"
#include "forms/host/exported_entries.h"
#include "forms/host/text.h"
#include "forms/ui/textedit/exported_entries.h"
#include "forms/ui/textedit/layout_context.h"
#include "forms/util/atoms.h"
#include "forms/util/ui_language.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cstring>
#include <unicode/ubidi.h>
#include <unicode/ushape.h>
#include <utility>

void RegisterTextEditPanels() { }

namespace {

// Arabic letters in the forms that they have beside each other.
std::u16string joinLetters(const std::u16string& text)
{
    std::u16string joined(text.size(), u' ');
    UErrorCode error = U_ZERO_ERROR;
    const std::int32_t length = u_shapeArabic(text.data(), static_cast<std::int32_t>(text.size()),
        joined.data(), static_cast<std::int32_t>(joined.size()),
        U_SHAPE_LETTERS_SHAPE | U_SHAPE_TEXT_DIRECTION_LOGICAL | U_SHAPE_LENGTH_GROW_SHRINK,
        &error);
    joined.resize(U_SUCCESS(error) ? static_cast<std::size_t>(length) : 0);
    return U_SUCCESS(error) ? joined : text;
}

// From left to right, as the page has it.
std::u16string inVisualOrder(const std::u16string& line)
{
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> order{ubidi_open(), ubidi_close};
    UErrorCode error = U_ZERO_ERROR;
    ubidi_setPara(order.get(), line.data(), static_cast<std::int32_t>(line.size()),
        UBIDI_DEFAULT_LTR, nullptr, &error);
    if (U_FAILURE(error) || ubidi_getDirection(order.get()) == UBIDI_LTR)
        return line;
    std::u16string visual(line.size(), u' ');
    ubidi_writeReordered(order.get(), visual.data(), static_cast<std::int32_t>(visual.size()),
        UBIDI_DO_MIRRORING, &error);
    return U_SUCCESS(error) ? visual : line;
}

FormString formStringOf(const std::u16string& units)
{
    CAS::Text text;
    text.setFromUnicode(units);
    return FormStringFromText(text.handle());
}

}

void PLTSLayoutContext::setStyle(const TextEditAttrs& style)
{
    style_ = style;
    setFont(MapFontNameAlias(CAS::Text::fromTextHandle(style.fontName.handle()).toAtom()));
    if (!font_)
        setFont("Helv"_atom);
    if (style_.hasLineMetrics)
        return;
    const HostFontMetrics metrics = PDModel.getFontMetrics(font_);
    const auto perUnit
        = [](Fixed value) { return PeluSupport.fixedDivide(value, fixedFromInt(1000)); };
    style_.fontHeight = perUnit(metrics.boundingBox.top - metrics.boundingBox.bottom);
    style_.fontDescent = perUnit(fixedFromInt(static_cast<std::int16_t>(metrics.descent)));
}

void PLTSLayoutContext::setFont(Atom resource)
{
    fontResource_ = resource;
    fontDictionary_ = GetOrAddDRFont(GetZazoFormDefaultResources(document_), resource);
    font_ = PDModel.fontFromCosObj(fontDictionary_);
}

void PLTSLayoutContext::fill(HostText text, Fixed width, Fixed height, bool multiline)
{
    std::u16string units{CAS::Text::fromTextHandle(text).units()};
    const std::uint32_t zero = style_.nativeZeroDigit;
    for (char16_t& unit : units)
        if (style_.passwordChar != 0)
            unit = static_cast<char16_t>(style_.passwordChar);
        else if (zero > u'0' && !xfaDocument_ && unit >= u'0' && unit <= u'9')
            unit = static_cast<char16_t>(unit - u'0' + zero);
    units = joinLetters(units);
    setFont(FindFontForText(GetZazoFormDefaultResources(document_), fontResource_, units));
    text_ = formStringOf(units);
    width_ = width;
    height_ = height;
    multiline_ = multiline;
    breakLines();
}

void PLTSLayoutContext::breakLines()
{
    lines_.clear();
    if (multiline_ && style_.fontSize > 0)
        BreakTextIntoLines(text_, font_, PeluSupport.fixedDivide(width_, style_.fontSize), lines_);
    else
        lines_.push_back(text_);
}

void PLTSLayoutContext::fitSize(Fixed minSize, Fixed maxSize)
{
    if (minSize == 0)
        minSize = fixedFromInt(4);
    if (maxSize == 0)
        maxSize = multiline_ ? GetDefaultTextSizeForUILanguage() : fixedFromInt(144);
    Fixed size = 0;
    if (multiline_) {
        size = FitTextSize(text_, font_, width_, height_, true, minSize, maxSize, fixedOne / 2);
    } else {
        const Fixed textWidth = MeasureTextWidth(text_, font_, true);
        size = PeluSupport.fixedDivide(height_, style_.fontHeight);
        if (style_.combCells > 0)
            size = std::min(size, width_ / style_.combCells / 10 * 7);
        else if (textWidth > 0)
            size = std::min(size, PeluSupport.fixedDivide(width_, textWidth));
    }
    style_.fontSize = std::clamp(size, minSize, std::max(minSize, maxSize));
    breakLines();
}

// From the upper left corner of the text.
FixedRect PLTSLayoutContext::getExtent() const
{
    Fixed width = 0;
    for (const FormString& line : lines_)
        width = std::max(width, widthOf(line));
    return {0, static_cast<Fixed>(lines_.size()) * lineHeight(), width, 0};
}

// One line stands in the middle of its field, descenders included, and in a field that is too low
// on its lower edge. Several lines begin a full line below the upper edge.
Fixed PLTSLayoutContext::firstBaseline(const FixedRect& rect) const
{
    const Fixed textHeight = static_cast<Fixed>(lines_.size()) * lineHeight();
    const Fixed rest = rect.top - rect.bottom - textHeight;
    const Fixed lowest = rect.bottom - descent();
    if (style_.hasLineMetrics && style_.multiline == 1)
        return lines_.size() == 1 ? std::max(rect.top - lineHeight(), lowest)
                                  : rect.top - lineHeight();
    Fixed top = rect.top;
    if (style_.vAlign == TextEditAttrs::middle)
        top -= rest / 2;
    else if (style_.vAlign == TextEditAttrs::bottom)
        top -= rest;
    const Fixed baseline = top - lineHeight() - descent();
    return lines_.size() == 1 && rest < 0 ? std::max(baseline, lowest) : baseline;
}

Fixed PLTSLayoutContext::leftOf(const FormString& line, const FixedRect& rect) const
{
    if (style_.hAlign == TextEditAttrs::centre)
        return rect.left + (rect.right - rect.left - widthOf(line)) / 2;
    return style_.hAlign == TextEditAttrs::right ? rect.right - widthOf(line) : rect.left;
}

void PLTSLayoutContext::drawLines(ContentWriter& writer, const FixedRect& rect) const
{
    FixedPoint origin;
    Fixed baseline = firstBaseline(rect);
    for (const FormString& line : lines_) {
        const Fixed x = leftOf(line, rect);
        writer.moveText(x - origin.x, baseline - origin.y);
        std::u16string shown = GetFormStringUnits(line);
        shown.erase(shown.find_last_not_of(u" \r\n") + 1);
        writer.showText(formStringOf(inVisualOrder(shown)), font_);
        origin = {x, baseline};
        baseline -= lineHeight();
    }
}

std::pair<int, int> PLTSLayoutContext::getFilledCells() const
{
    const int count = std::min(GetFormStringCharCount(text_), style_.combCells);
    const int free = style_.combCells - count;
    const int first = style_.hAlign == TextEditAttrs::combCentre ? free / 2
        : style_.hAlign == TextEditAttrs::combRight              ? free
                                                                 : 0;
    return {first, count};
}

// Every character in the middle of its cell.
void PLTSLayoutContext::drawComb(ContentWriter& writer, const FixedRect& rect) const
{
    const auto [first, count] = getFilledCells();
    const Fixed cell = (rect.right - rect.left) / style_.combCells;
    const Fixed baseline = firstBaseline(rect);
    FixedPoint origin;
    for (int i = 0; i < count; ++i) {
        FormString character{"", FormString::utf16};
        SubFormString(character, text_, i, 1);
        const Fixed x = rect.left + (first + i) * cell + (cell - widthOf(character)) / 2;
        writer.moveText(x - origin.x, baseline - origin.y);
        writer.showText(character, font_);
        origin = {x, baseline};
    }
}

// Where each unit of the line begins, and where the last one ends.
std::vector<Fixed> PLTSLayoutContext::getCaretStops(
    const FormString& line, const FixedRect& rect) const
{
    std::vector<Fixed> stops;
    if (style_.combCells > 0) {
        const auto [first, count] = getFilledCells();
        for (int i = first; i <= first + count; ++i)
            stops.push_back(rect.left + (rect.right - rect.left) / style_.combCells * i);
        return stops;
    }
    stops.push_back(leftOf(line, rect));
    int cursor = 0;
    char32_t character = 0;
    while (NextFormStringChar(line, character, cursor) && character != '\r') {
        if (character > 0xFFFF)
            stops.push_back(stops.back()); // between the halves of a pair
        FormString alone{"", FormString::utf16};
        AppendCharToFormString(alone, character);
        stops.push_back(stops.back() + style_.charSpacing
            + PeluSupport.fixedMultiply(style_.fontSize, MeasureTextWidth(alone, font_, true)));
    }
    return stops;
}

FixedRect PLTSLayoutContext::getCaret(std::size_t index, const FixedRect& rect) const
{
    Fixed bottom = firstBaseline(rect) + descent();
    Fixed x = rect.left;
    for (const FormString& line : lines_) {
        const std::vector<Fixed> stops = getCaretStops(line, rect);
        if (index < stops.size()) {
            x = stops[index];
            break;
        }
        // Behind the break that ends the text, the caret has a line without text.
        index -= std::min(index, GetFormStringUnits(line).size());
        bottom -= lineHeight();
    }
    return {x, bottom + lineHeight(), x, bottom};
}

std::size_t PLTSLayoutContext::getIndexAt(FixedPoint point, const FixedRect& rect) const
{
    std::size_t start = 0;
    Fixed bottom = firstBaseline(rect) + descent();
    for (const FormString& line : lines_) {
        const std::size_t length = GetFormStringUnits(line).size();
        if (point.y >= bottom || &line == &lines_.back()) {
            const std::vector<Fixed> stops = getCaretStops(line, rect);
            const auto distance = [&](Fixed x) { return std::abs(std::int64_t{x} - point.x); };
            const auto nearest = std::min_element(stops.begin(), stops.end(),
                [&](Fixed a, Fixed b) { return distance(a) < distance(b); });
            return start + (nearest - stops.begin());
        }
        start += length;
        bottom -= lineHeight();
    }
    return start;
}

HostText PLTSLayoutContext::draw(const FixedRect& rect, bool multiline)
{
    if (std::exchange(multiline_, multiline) != multiline)
        breakLines();
    ContentWriter writer;
    if (assumedFont_)
        writer.noteFontState(assumedFont_->first, assumedFont_->second);
    else
        writer.beginText();
    // What colour is set already isn't known here.
    writer.setFillColor({ColorSpec::transparent});
    writer.setFillColor(style_.color);
    writer.setFont(fontResource_, style_.fontSize);
    writer.setCharSpacing(style_.charSpacing);
    if (style_.combCells > 0)
        drawComb(writer, rect);
    else
        drawLines(writer, rect);
    writer.endText();
    resources_.push_back({"Font"_atom, Atom::none, fontResource_, fontDictionary_});
    const std::string& content = writer.getContent();
    return ASExtra.newTextFromPlainStringN(
        content.data(), static_cast<std::int32_t>(content.size()));
}

void* PLTSLayoutContext::takeResources(std::uint32_t& count)
{
    if (resources_.empty())
        return nullptr;
    constexpr std::size_t recordSize = 12; // packed
    count = static_cast<std::uint32_t>(resources_.size());
    auto* records = static_cast<char*>(AllocOrRaise(count * recordSize));
    char* next = records;
    for (const ContentResource& resource : std::exchange(resources_, {})) {
        std::memcpy(next, &resource.category, 2);
        std::memcpy(next + 2, &resource.alias, 2);
        std::memcpy(next + 4, &resource.object, 8);
        next += recordSize;
    }
    return records;
}

void ExportTextEditEntries()
{
    using Context = PLTSLayoutContext;
    exportEntry(PeluTextServices.newLayoutContext, [](CosDoc document, bool xfaDocument, bool) {
        return new Context{document, xfaDocument};
    });
    exportEntry(PeluTextServices.destroyLayoutContext, [](Context* context) { delete context; });
    exportEntry(PeluTextServices.measureText,
        [](Context* context, HostText text, const TextEditAttrs* style, Fixed* width,
            Fixed* height) {
            context->setStyle(*style);
            context->fill(text, *width, *height, false);
            const FixedRect extent = context->getExtent();
            *width = extent.right;
            *height = extent.top;
        });
    exportEntry(PeluTextServices.getTextExtent,
        [](Context* context, FixedRect* out, std::uint32_t, bool) { *out = context->getExtent(); });
    exportEntry(PeluTextServices.fitTextSize,
        [](Context* context, HostText text, const TextEditAttrs* style, Fixed* width, Fixed* height,
            bool multiline, Fixed minSize, Fixed maxSize) {
            if (style)
                context->setStyle(*style);
            context->fill(text, *width, *height, multiline);
            context->fitSize(minSize, maxSize);
            return context->getSize();
        });
    exportEntry(PeluTextServices.setAssumedFont,
        [](Context* context, Atom font, Fixed size) { context->setAssumedFont(font, size); });
    exportEntry(PeluTextServices.drawLaidOutText,
        [](Context* context, const FixedRect* rect, bool multiline) {
            return context->draw(*rect, multiline);
        });
    exportEntry(PeluTextServices.drawText,
        [](Context* context, HostText text, const TextEditAttrs* style, const FixedRect* rect,
            bool multiline) {
            context->setStyle(*style);
            context->fill(text, rect->right - rect->left, rect->top - rect->bottom, multiline);
            return context->draw(*rect, multiline);
        });
    exportEntry(PeluTextServices.drawXHTMLText,
        [](Context* context, HostText text, const TextEditAttrs* style, const FixedRect* rect,
            bool multiline) {
            const CAS::Cab spans = CAS::Cab::own(CoreTool.richTextToSpans(text, nullptr));
            const CAS::Text plain = CAS::Text::own(CoreTool.spansToPlainText(spans.handle()));
            context->setStyle(*style);
            context->fill(
                plain.handle(), rect->right - rect->left, rect->top - rect->bottom, multiline);
            return context->draw(*rect, multiline);
        });
    exportEntry(PeluTextServices.setLayoutStyle,
        [](Context* context, const TextEditAttrs* style, bool) { context->setStyle(*style); });
    exportEntry(PeluTextServices.getLayoutResources,
        [](Context* context, std::uint32_t* count) { return context->takeResources(*count); });
    exportEntry(PeluTextServices.isBarcodeTypeName, [](HostText) { return false; });
    exportEntry(PeluTextServices.setFontCreationFlag, [](Context*) {});
}
