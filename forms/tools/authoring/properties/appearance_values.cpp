/*
 * Reads the look of one or more widgets into a style that a user interface can show, and writes
 * single properties back. Loading takes the first widget as the reference and compares the others
 * with it, clearing a mark in the agreement for each property that differs. The writers change one
 * property of one widget and then regenerate its appearance, since the stored drawing would
 * otherwise keep the old look. Font sizes also pass through text here, in both directions.
 */
#include "forms/tools/authoring/properties/appearance_values.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/base/field.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/digit_sets.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

namespace {

// The mask names the attributes to take over. The callers fill in just one, and without the mask
// the defaults of the others would overwrite what the widget has.
void writeTextAttributes(CWidget& widget, const TextAttributes& attributes, std::uint32_t mask)
{
    widget.setTextAttributes(attributes, mask);
    widget.regenerateAppearance();
}

CAS::Text withOneDecimal(Fixed size)
{
    char digits[34] = "";
    PeluSupport.fixedToString(size, digits, sizeof digits, 1);
    return CAS::Text::fromBytes(digits);
}

}

void ReadWidgetStyle(ViewDoc view, PDAnnot annotation, WidgetStyle& style)
{
    CWidget* widget = GetWidgetFromAnnot(annotation, PeluView.getPDFDocument(view));
    if (!widget)
        return;
    widget->getBorderColor(style.borderColor);
    widget->getBorderStyle(style.border);
    widget->getBackgroundColor(style.fillColor);
    // Emptied first, so that an attribute which the widget doesn't supply can't linger from the
    // style passed in.
    style.text = {};
    widget->getTextAttributes(style.text);
}

CPropUtilsAppearance::CPropUtilsAppearance()
    : digitSets(ListDigitSets(u'\u0660'))
{
}

bool CPropUtilsAppearance::loadFromWidgets(ViewDoc view, std::span<const PDAnnot> widgets)
{
    if (widgets.empty())
        return false;
    // Starts with agreement everywhere. The comparisons below can only take it away, so a single
    // widget agrees with itself in everything.
    agreed = {};
    return !tryHost([&] {
        ReadWidgetStyle(view, widgets.front(), *this);
        for (const PDAnnot annotation : widgets.subspan(1)) {
            // Starts as a copy of the first style. An annotation that is no widget leaves the copy
            // alone and so doesn't disturb the agreement.
            WidgetStyle other = *this;
            ReadWidgetStyle(view, annotation, other);
            agreed.hasBorder &= other.hasBorder() == hasBorder();
            agreed.borderColor &= other.borderColor == borderColor;
            agreed.borderStyle &= other.border.style == border.style;
            agreed.borderWidth &= other.border.width == border.width;
            agreed.hasFill &= other.hasFill() == hasFill();
            agreed.fillColor &= other.fillColor == fillColor;
            agreed.textColor &= other.text.fillColor == text.fillColor;
            agreed.font &= other.text.font == text.font;
            agreed.size &= other.text.fontSize == text.fontSize;
            agreed.nativeDigits &= other.text.nativeZeroDigit == text.nativeZeroDigit;
            // Only the lowest bit tells the direction, so options 1 and 3 agree while 1 and 2
            // don't.
            agreed.direction &= ((other.text.rightToLeftOptions & 1) != 0) == isRightToLeft();
        }
    });
}

bool CPropUtilsAppearance::loadTypeDefaults(Atom fieldType)
{
    agreed = {};
    // Assigns the base part only, which leaves the list of digit sets in place.
    return !tryHost([&] { WidgetStyle::operator=(ReadTypeAppearanceDefaults(fieldType)); });
}

void CPropUtilsAppearance::writeBorderColor(CWidget& widget, const ColorSpec& color)
{
    widget.setBorderColor(color);
    widget.regenerateAppearance();
}

void CPropUtilsAppearance::writeFillColor(CWidget& widget, const ColorSpec& color)
{
    widget.setBackgroundColor(color);
    widget.regenerateAppearance();
}

void CPropUtilsAppearance::writeTextColor(CWidget& widget, const ColorSpec& color)
{
    writeTextAttributes(widget, {.fillColor = color}, maskFillColor);
}

void CPropUtilsAppearance::writeFont(CWidget& widget, Atom font)
{
    writeTextAttributes(widget, {.font = font}, maskFont);
}

void CPropUtilsAppearance::writeTextSize(CWidget& widget, Fixed size)
{
    writeTextAttributes(widget, {.fontSize = size}, maskFontSize);
}

void CPropUtilsAppearance::writeBorderStyle(CWidget& widget, const BorderStyle& border)
{
    widget.setBorderStyle(border);
    widget.regenerateAppearance();
}

void CPropUtilsAppearance::writeDirection(CWidget& widget, bool rightToLeft)
{
    constexpr std::uint32_t left = 0, right = 2;
    // The flag belongs to the field and so reaches its other widgets too, but only this widget is
    // realigned and redrawn here.
    widget.getField()->setFlags(
        rightToLeft ? CPDField::addFlags : CPDField::clearFlags, flagRightToLeft);
    // Only text at the old starting edge moves. Turning to right-to-left changes alignment 0 into
    // 2 and leaves 1 and 2 alone; turning back changes 2 into 0.
    if (widget.getAlignment() == (rightToLeft ? left : right))
        widget.setAlignment(rightToLeft ? right : left);
    widget.regenerateAppearance();
}

void CPropUtilsAppearance::writeNativeDigits(CWidget& widget, char16_t zero)
{
    widget.setNativeZeroDigit(zero);
    widget.regenerateAppearance();
}

int CPropUtilsAppearance::findSizeListEntry(Fixed size)
{
    if (size == 0)
        return 0;
    // Sizes are compared as they are displayed, so 10.54 and 10.5 lead to the same entry. The loop
    // starts at 1 because the automatic size was dealt with above.
    const CAS::Text wanted = withOneDecimal(size);
    for (int i = 1; i < std::ssize(sizeList); ++i)
        if (MakeUIStringText(sizeList[i]).compare(wanted) == 0)
            return i;
    return -1;
}

CAS::Text CPropUtilsAppearance::getSizeText(Fixed size)
{
    const int entry = findSizeListEntry(size);
    return entry < 0 ? withOneDecimal(size) : MakeUIStringText(sizeList[entry]);
}

Fixed CPropUtilsAppearance::parseSizeText(const CAS::Text& typed)
{
    // A text without a handle counts as automatic, just like the localized word for it.
    if (!typed.handle() || typed.compare(MakeUIStringText(IDS_SIZE_AUTO)) == 0)
        return 0;
    const std::string digits = typed.utf8();
    // The double serves only to check the range; a size within it is converted from the text
    // itself. So 500 gives 300, 1 gives 2, and 12.5 stays 12.5.
    const double points = ParseDouble(digits);
    if (points > 300)
        return fixedFromInt(300);
    return points >= 2 ? PeluSupport.stringToFixed(digits.c_str()) : fixedFromInt(2);
}

void SetWidgetRect(CWidget& widget, const RectEdit& edit)
{
    const FixedRect before = PDModel.getAnnotRect(widget.getAnnot());
    FixedRect rect;
    // The left and bottom edges are settled first because width and height count from them. With
    // edges at 100 and 200, a new left of 150 and a width of 80 put the right edge at 230; without
    // the width it stays at 200 and the widget shrinks to 50.
    rect.left = edit.left.value_or(before.left);
    rect.bottom = edit.bottom.value_or(before.bottom);
    rect.right = edit.width ? AddFixed(rect.left, *edit.width) : edit.right.value_or(before.right);
    rect.top = edit.height ? AddFixed(rect.bottom, *edit.height) : edit.top.value_or(before.top);
    PDModel.setAnnotRect(widget.getAnnot(), rect);
    // A mere move keeps both measures, and the existing appearance still fits.
    if (widthOf(rect) != widthOf(before) || heightOf(rect) != heightOf(before))
        RedrawResizedWidget(widget);
}
