/*
 * Works out how far the distance between text and border has to shrink so that lines fit a box of
 * fixed height. The scale first rules out what needs no shrinking, then adds up the first line
 * and, where several may stand, as many further ones as fit at the pitch.
 */
#include "forms/xfa/layout/box/room_for_lines.h"

#include "forms/engine/fonts/font_instance.h"
#include "forms/xfa/config/fonts/xfa_font_service.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/text_look.h"
#include "forms/xfa/template/content/value.h"

#include <algorithm>
#include <cmath>

namespace {

double inPoints(const xqMeasurement& length)
{
    return length.toUnits(MeasureUnit::point);
}

// What the form's author has stated himself gives way to the first line alone.
bool holdsSeveralLines(XFANodeImpl& field, XFANodeImpl& widget, XFANodeImpl& margin)
{
    return !margin.isPropertySpecified(XFATag::topInset)
        && !margin.isPropertySpecified(XFATag::bottomInset)
        && (field.getTag() == XFATag::draw
            || (widget.getTag() == XFATag::textEdit && widget.getFlag(XFATag::multiLine)));
}

}

xqMeasurement GetXFALinePitch(XFANodeImpl& field, XFAFontService& fonts)
{
    XFANodeImpl* const para = field.peekElement(XFATag::para);
    const xqMeasurement stated = para ? para->getMeasurement(XFATag::lineHeight) : xqMeasurement();
    XFANodeImpl* const look = FindXFAStyle(field, XFATag::font);
    if (stated > xqMeasurement() || !look)
        return stated;
    const xqFontInstance font = fonts.createNodeFontInstance(*look);
    return font.getAscent() + font.getDescent() + font.getDefaultLineGap();
}

double GetXFAInsetScale(XFANodeImpl& field, double height, double insets, XFAFontService& fonts)
{
    XFANodeImpl* const widget = PeekXFAWidget(field);
    XFANodeImpl* const margin = widget ? widget->peekElement(XFATag::margin) : nullptr;
    // A look is only sought where there is a margin, and so a widget, which makes both safe to
    // dereference below. Insets above zero keep the last division defined.
    XFANodeImpl* const look = margin && insets > 0 ? FindXFAStyle(field, XFATag::font) : nullptr;
    const double size = look ? inPoints(look->getMeasurement(XFATag::size)) : 0;
    if (size <= 0)
        return 1;
    const bool isHigh = holdsSeveralLines(field, *widget, *margin);
    if (!isHigh && height - insets >= 2 * size) // the line of any font
        return 1;

    const xqFontInstance font = fonts.createNodeFontInstance(*look);
    double needed = inPoints(font.getAscent() + font.getDescent());
    // Further lines leave a quarter of the distance, else the first would stand on the border.
    if (const double rest = height - insets / 4 - needed; isHigh && rest > 0) {
        const double further = inPoints(GetXFALinePitch(field, fonts));
        needed += std::floor(rest / further) * further;
    }
    // With a height of 40, insets of 8 and a line and pitch of 12, the rest is 40 - 2 - 12 = 26,
    // room for two more lines. They need 36 in all, so the factor is 1 - 4 / 8 = 0.5.
    return std::clamp(1 - (needed - height + insets) / insets, 0.0, 1.0);
}
