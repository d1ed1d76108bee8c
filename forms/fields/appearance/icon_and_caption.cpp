/*
 * Draws the face of a button: an icon, a caption or both. drawIconAndCaption checks its input,
 * drops cases with nothing to show and fixes the area, then hands over to one of two ways of
 * drawing. The plain one centres the caption by the font's bounding box and draws no icon. The
 * other measures the caption first, since the icon gets the room that the text leaves.
 */
#include "forms/fields/appearance/widget_appearance.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/icon_layout.h"
#include "forms/fields/appearance/text/field_text.h"
#include "forms/fields/appearance/text/plain_text.h"
#include "forms/fields/appearance/text/text_measuring.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

void WidgetAppearanceContext::drawIconAndCaption(const IconFit& fit, Fixed borderInset,
    std::uint32_t place, CosObj icon, const TextAttributes& attributes, const FormString& caption,
    bool plain)
{
    // At least one of the four lowest bits of the fit's members has to be set. A font size of 0 is
    // allowed and stands for automatic.
    if (attributes.quadding > 2 || attributes.renderingMode > 3 || attributes.font == Atom::none
        || attributes.fontSize < 0 || (fit.members & 15) == 0)
        raiseHostError(errBadParameter);
    const bool hasIcon = !IsNull(icon);
    const bool hasCaption = !caption.isBlank();
    if (hasIcon ? !hasCaption && place == captionOnly : !hasCaption || place == iconOnly)
        return;
    // The caption then gets the whole area. With captionBelow kept, an automatic size would be
    // fitted to a third of the height.
    if (!hasIcon)
        place = captionOnly;

    FixedRect area = box_;
    // Twice the inset goes from every side, so an inset of 1 makes the area 4 narrower and 4
    // lower.
    if (!fit.ignoresBorder)
        InsetFixedRect(area, 2 * borderInset, 2 * borderInset);
    if (plain)
        drawPlainCaption(area, attributes, caption);
    else
        layOutIconAndCaption(area, fit, borderInset, place, icon, attributes, caption);
}

void WidgetAppearanceContext::drawPlainCaption(
    const FixedRect& area, const TextAttributes& attributes, const FormString& caption)
{
    const CosObj fontDictionary
        = GetOrAddDRFont(GetZazoFormDefaultResources(document_), attributes.fontResource);
    const PDFont font = PDModel.fontFromCosObj(fontDictionary);
    const FixedRect fontBox = PDModel.getFontMetrics(font).boundingBox;
    // Font metrics are in thousandths of the size: a box height of 1200 at size 12 gives 14.4.
    const auto atSize = [&](Fixed thousandths, Fixed size) {
        return PeluSupport.fixedMultiply(
            PeluSupport.fixedDivide(thousandths, fixedFromInt(1000)), size);
    };
    Fixed size = attributes.fontSize;
    // True for the automatic size 0, and also for a font whose bounding box has no height,
    // whatever size was asked for.
    if (atSize(heightOf(fontBox), size) == 0)
        size = FitFontSize(document_, attributes, caption, widthOf(area), heightOf(area), false,
            fixedFromInt(4), fixedFromInt(144));
    const Fixed width = PeluSupport.fixedMultiply(MeasureTextWidth(caption, font, true), size);

    FixedRect rect = area;
    InsetFixedRect(
        rect, (widthOf(area) - width) / 2, (heightOf(area) - atSize(heightOf(fontBox), size)) / 2);
    // The bottom of a font box is normally negative, so this raises the top: -200 at size 10 moves
    // it up by 2.
    rect.top -= atSize(fontBox.bottom, size);

    if (caption.isBlank() || attributes.fillColor.isSpace(ColorSpec::transparent))
        return;
    // What was written before an error stays.
    tryHost([&] {
        // The resource name here must be the one given to setFont, or the text would refer to a
        // font that the stream's resources lack.
        writer_.addFont(Atom::none, attributes.fontResource, fontDictionary);
        writer_.setFillColor(attributes.fillColor);
        writer_.beginText();
        writer_.setFont(attributes.fontResource, size);
        DrawTextInRect(writer_, caption, fontDictionary, rect, 1, false);
        writer_.endText();
    });
}

void WidgetAppearanceContext::layOutIconAndCaption(const FixedRect& area, const IconFit& fit,
    Fixed gap, std::uint32_t place, CosObj icon, const TextAttributes& attributes,
    const FormString& caption)
{
    TextEditAttrs attrs = TextAttrsFromDA(attributes);
    if (!xfaDocument_ && GetDAFontLineMetrics(document_, attributes.font, attrs)) {
        attrs.hasLineMetrics = 1;
        // The height is that of the whole box, not of the inset area.
        attrs.boxHeight = heightOf(box_);
        attrs.borderInset = gap;
    }
    writer_.bindTextServices(document_, xfaDocument_, true);

    Fixed width = 0, height = 0;
    if (place != iconOnly && attrs.fontSize == 0) {
        const FixedPoint room = GetCaptionRoom(area, place);
        // The size that was found is stored in the attributes, because drawTextRecord below draws
        // with them.
        attrs.fontSize = writer_.layoutText(caption, &attrs, room.x, room.y, false, 0, 0);
        const FixedRect extent = writer_.getLayoutExtent(true);
        width = widthOf(extent);
        height = heightOf(extent);
    } else if (place != iconOnly) {
        writer_.measureTextRecord(caption, attrs, width, height);
    }

    const IconAndCaption parts = ArrangeIconAndCaption(area, place, gap, width, height);
    // The icon comes before the caption, so with captionOver the text lies on top of it.
    if (parts.icon && !IsNull(icon))
        DrawIcon(writer_, icon, *parts.icon, fit);
    // Checked after the arrangement, so a transparent caption still takes up its room beside the
    // icon.
    if (place == iconOnly || caption.isBlank() || attrs.color.isSpace(ColorSpec::transparent))
        return;
    attrs.hAlign = TextEditAttrs::centre;
    writer_.drawTextRecord(caption, attrs, parts.caption, false);
}
