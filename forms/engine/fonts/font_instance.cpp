/*
 * Measures text with a font item at one size and scale. The item supplies metrics in ems and
 * character widths in thousandths of an em, and the methods here turn them into points. The item
 * is reached through a shared cell that its destructor sets to null, so methods that need it test
 * getFontInfo() first. The font engine's own instance is made on first demand and kept with the
 * shared implementation.
 */
#include "forms/engine/fonts/font_instance.h"

#include "forms/engine/fonts/font_errors.h"
#include "forms/engine/fonts/font_item.h"

// Copying self_ shares the cell and not the item, so the cell stays readable after the item is
// destroyed.
xqFontInstanceImpl::xqFontInstanceImpl(xqFontItem& item, const xqMeasurement& size, bool horizontal,
    double horizontalScale, double verticalScale)
    : item_(item.self_)
    , size_(size)
    , horizontalScale_(horizontalScale)
    , verticalScale_(verticalScale)
    , sizeInPoints_(size.toUnits(MeasureUnit::point))
    , horizontal_(horizontal)
{
}

xqString xqFontInstance::getTypeface() const
{
    return getFontInfo() ? getFontInfo()->getTypeface() : xqString();
}

bool xqFontInstance::isBold() const
{
    return getFontInfo() && getFontInfo()->isBold();
}

bool xqFontInstance::isItalic() const
{
    return getFontInfo() && getFontInfo()->isItalic();
}

xqString xqFontInstance::getEncodingName() const
{
    return getFontInfo() ? getFontInfo()->getEncodingName() : xqString();
}

// Heights follow the vertical scale alone. A line height of 1.2 em at 10 points and a vertical
// scale of 1.5 gives 1.2 * 10 * 1.5 = 18 points.
xqMeasurement xqFontInstance::scaledMetric(double (xqFontItem::*metric)() const) const
{
    const double ems = getFontInfo() ? (getFontInfo()->*metric)() : 0;
    return xqMeasurement::of(ems * get()->sizeInPoints_ * getVerticalScale(), MeasureUnit::point);
}

xqMeasurement xqFontInstance::getAscent() const
{
    return scaledMetric(&xqFontItem::getAscent);
}

xqMeasurement xqFontInstance::getDescent() const
{
    return scaledMetric(&xqFontItem::getDescent);
}

xqMeasurement xqFontInstance::getLineHeight() const
{
    return scaledMetric(&xqFontItem::getLineHeight);
}

xqMeasurement xqFontInstance::getDefaultLineGap() const
{
    return scaledMetric(&xqFontItem::getDefaultLineGap);
}

xqMeasurement xqFontInstance::getFontAscent() const
{
    return scaledMetric(&xqFontItem::getFontAscent);
}

xqMeasurement xqFontInstance::getLineGap() const
{
    return scaledMetric(&xqFontItem::getLineGap);
}

// The direction is the one the caller passes. The instance's own horizontal_ matters only to
// getEngineInstance.
std::optional<TpxGlyphID> xqFontInstance::getGlyphID(char32_t character, bool horizontal) const
{
    return getFontInfo() ? getFontInfo()->getGlyphID(character, horizontal) : std::nullopt;
}

std::optional<TpxGlyphID> xqFontInstance::getGlyphIDForPair(
    std::u32string_view characters, bool horizontal) const
{
    return getFontInfo() ? getFontInfo()->getGlyphIDForPair(characters, horizontal) : std::nullopt;
}

double xqFontInstance::getCharWidth(char32_t character, bool horizontal) const
{
    xqFontItem* item = getFontInfo();
    const std::optional<double> width
        = item ? item->getGlyphWidth(character, horizontal) : std::nullopt;
    // A width of 500 at 12 points and a horizontal scale of 1 gives 500 * 0.012 = 6 points. The -1
    // keeps a missing glyph apart from one whose width is 0.
    return width ? *width * (get()->sizeInPoints_ / 1000 * getHorizontalScale()) : -1;
}

float xqFontInstance::getCharWidthF(char32_t character, bool horizontal) const
{
    return static_cast<float>(getCharWidth(character, horizontal));
}

float xqFontInstance::getGlyphWidth(TpxGlyphID glyph) const
{
    const TpxInstance instance = getEngineInstance();
    // No scaling is needed here, because the engine's instance was made with a matrix that already
    // holds the size and both scales.
    return instance ? WithFontEngine([&] { return Tpx().instance.GetWidth(instance, glyph); }) : 0;
}

std::optional<TpxBox> xqFontInstance::getGlyphBox(TpxGlyphID glyph, bool horizontal) const
{
    const std::optional<TpxBox> box
        = getFontInfo() ? getFontInfo()->getGlyphBox(glyph, horizontal) : std::nullopt;
    if (!box)
        return std::nullopt;
    const TpxMatrix size = getMatrix();
    // The matrix has only a and d set, so x is scaled by a and y by d, with no skew or shift to
    // add.
    return TpxBox{box->x0 * size.a, box->y0 * size.d, box->x1 * size.a, box->y1 * size.d};
}

TpxBox xqFontInstance::getFontBox() const
{
    const TpxInstance instance = getEngineInstance();
    if (!instance)
        return {};
    // The box is taken from the font behind the instance, so neither size nor scale enters it.
    // Dividing by 1000 turns it into ems.
    const TpxBox box = WithFontEngine(
        [&] { return Tpx().fontDict.GetFontBBox(Tpx().instance.GetFont(instance)); });
    return {box.x0 / 1000, box.y0 / 1000, box.x1 / 1000, box.y1 / 1000};
}

TpxMatrix xqFontInstance::getMatrix() const
{
    const double size = get()->sizeInPoints_;
    return {static_cast<float>(size * getHorizontalScale()), 0, 0,
        static_cast<float>(size * getVerticalScale()), 0, 0};
}

TpxInstance xqFontInstance::getEngineInstance() const
{
    const xqFontItem* item = getFontInfo();
    // This test comes before the cached instance is looked at, so once the item is gone the answer
    // is null even if an instance was made earlier.
    if (!item || !item->getEncoding())
        return nullptr;
    TpxRef<TpxInstance>& instance = get()->engineInstance_;
    if (!instance) {
        const TpxMatrix matrix = getMatrix();
        // Should the engine fail, the error leaves before the assignment; the cache stays null and
        // the next call tries again.
        instance = AdoptTpx(WithFontEngine([&] {
            return Tpx().instance.NewFontInstance(item->getFont(), &matrix,
                get()->horizontal_ ? TpxDirection::horizontal : TpxDirection::vertical,
                NewTpxEncodingForFontEncoding(*item->getEncoding()));
        }));
    }
    return instance;
}
