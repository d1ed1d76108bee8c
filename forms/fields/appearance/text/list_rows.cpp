/*
 * Draws the rows of a list from the top down, and the bands of colour behind them. setUpRows has
 * to come first, since the other methods read the border, text attributes and line height that it
 * stores. startRows then sets a box without height at the upper edge, and each drawRow moves that
 * box down by the height of its row. Bands are placed by their own offset and don't depend on how
 * far the rows have come.
 */
#include "forms/fields/appearance/widget_appearance.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/font_metrics.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/host/resources/ui_language.h"
#include "pellumo/api/core.h"

#include <algorithm>

TextEditAttrs TextAttrsFromDA(const TextAttributes& attributes)
{
    constexpr std::int16_t asUTF8 = 2;
    TextEditAttrs attrs;
    attrs.fontName
        = OwnedText{ASExtra.newTextFromString(Core.getAtomString(attributes.font), asUTF8)};
    attrs.fontSize = attributes.fontSize;
    attrs.color = attributes.fillColor;
    // A value above right keeps the default, left.
    if (attributes.quadding <= TextEditAttrs::right)
        attrs.hAlign = static_cast<TextEditAttrs::HorizontalAlign>(attributes.quadding);
    attrs.rtlOptions = attributes.rightToLeftOptions & 1;
    attrs.nativeZeroDigit = attributes.nativeZeroDigit;
    return attrs;
}

TextEditAttrs RowAttrsFromDA(
    CosDoc document, const TextAttributes& attributes, HostText locale, bool xfaDocument)
{
    TextEditAttrs attrs = TextAttrsFromDA(attributes);
    // In the record 0 means as large as fits, but a row has no box of its own to fit, so it takes
    // a definite size here. This comes before the metrics call, which is handed the same record.
    if (attrs.fontSize == 0)
        attrs.fontSize = GetDefaultTextSizeForUILanguage();
    if (locale && !ASExtra.isTextEmpty(locale))
        attrs.locale = OwnedText{ASExtra.duplicateText(locale)};
    // Without these metrics, as for an XFA document, the flag stays 0 and the text services use
    // their own.
    if (!xfaDocument && GetDAFontLineMetrics(document, attributes.font, attrs)) {
        attrs.hasLineMetrics = 1;
        attrs.multiline = 2;
    }
    return attrs;
}

void WidgetAppearanceContext::setUpRows(
    Fixed borderWidth, const TextAttributes& attributes, HostText locale)
{
    Rows& rows = rows_.emplace();
    rows.borderWidth = borderWidth;
    rows.text = RowAttrsFromDA(document_, attributes, locale, xfaDocument_);
    // Takes the size from rows.text, where a 0 has already been replaced, and not from the
    // attributes.
    rows.lineHeight = GetLineMetrics(document_, attributes.font, rows.text.fontSize).height;
    writer_.bindTextServices(document_, xfaDocument_, true);
}

void WidgetAppearanceContext::fillRowBand(Fixed offset, Fixed height, const ColorSpec& color)
{
    FixedRect band = box_;
    InsetFixedRect(band, rows_->borderWidth, rows_->borderWidth);
    // The offset counts from inside the border. With the upper edge at 100, a border of 1, an
    // offset of 20 and a height of 10, the band goes from 79 down to 69.
    band.top -= offset;
    band.bottom = band.top - height;
    writer_.setFillColor(color);
    writer_.rectangle(band);
    writer_.fill();
}

void WidgetAppearanceContext::startRows()
{
    const Fixed top = heightOf(box_) - rows_->borderWidth;
    // Top and bottom are equal, so the first row begins right at this edge.
    rows_->box
        = {box_.left + 2 * rows_->borderWidth, top, box_.right - 2 * rows_->borderWidth, top};
    if (!hasCharacteristics_)
        writer_.setTextServicesFont(rows_->text.fontName.handle(), rows_->text.fontSize);
}

void WidgetAppearanceContext::drawRow(const FormString& text, Fixed height, const ColorSpec* color)
{
    if (!hasCharacteristics_ && !writer_.isInText())
        writer_.beginText();
    rows_->box.top = rows_->box.bottom;
    rows_->box.bottom -= height;
    // The colour of a single row is put into the shared attributes and taken out after drawing, or
    // the rows below would inherit it.
    const ColorSpec usual = rows_->text.color;
    if (color)
        rows_->text.color = *color;
    writer_.drawTextRecord(text, rows_->text, rows_->box, false);
    rows_->text.color = usual;
}

Fixed WidgetAppearanceContext::getRowHeight(const FormString& text)
{
    Fixed width = 0, height = 0;
    writer_.measureTextRecord(text, rows_->text, width, height);
    // A measured height counts only when it exceeds the line height by more than 1, so small
    // differences don't make rows uneven. With a line height of 12, a measured 12.9 gives 12 and
    // 13.5 gives 13.5.
    return height > rows_->lineHeight + fixedOne ? height : rows_->lineHeight;
}
