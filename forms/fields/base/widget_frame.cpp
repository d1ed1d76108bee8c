/*
 * Draws the frame of a widget, its background and border, and combines it with text that is
 * already drawn. drawBackgroundAndBorder turns the annotation's entries and a requested look into
 * calls on a drawing context; buildFrameAppearance uses it for the lasting appearance,
 * getTextHighlight for a temporary one. The temporary one is cached in highlight_ by its two
 * colours, so whoever changes the widget otherwise has to call forgetHighlight.
 */
#include "forms/fields/base/widget.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/font_scratch_docs.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/base/field.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

constexpr Fixed highlightOpacity = 0xAAAA;

// Cells beyond these would lie on each other.
constexpr std::int32_t maxCombCells = 1000;

// Whoever has drawn the text may have left no room for such a border.
bool mayHideText(const BorderStyle& border, const FixedRect& rect)
{
    // A rectangle of 50 by 10 has a quarter of 2.5, so a line of 3 may hide text there and one of
    // 2 doesn't. A border width above 3 counts in a rectangle of any size.
    constexpr std::int32_t thick = 3;
    const Fixed shorterSide = std::min(widthOf(rect), heightOf(rect));
    return border.width > thick || BorderLineWidth(border) > shorterSide / 4;
}

}

std::int32_t CWidget::getCombCells() const
{
    // MaxLen may stand in a parent field. A value of -5 gives 0 cells, 2000 gives 1000, and one
    // that isn't an integer gives 0.
    CosObj length = GetInheritedEntry(getAnnotDict(), "MaxLen"_atom);
    return Cos.getObjectType(length) == CosKind::integer
        ? std::clamp(Cos.getInteger(length), 0, maxCombCells)
        : 0;
}

CosObj CWidget::drawBackgroundAndBorder(WidgetAppearanceContext& appearance, const FrameLook& look)
{
    // A result other than null is the existing appearance, to be kept, and then nothing was drawn
    // into the context. That happens only without an MK and without requested colours.
    const bool hasCharacteristics = IsDict(getMK());
    if (!hasCharacteristics && !look.border && !look.background) {
        CosObj existing = getAppearanceEntry("N"_atom, Atom::none);
        const bool isUsable
            = Cos.getObjectType(existing) == CosKind::stream && Cos.isIndirect(existing);
        return isUsable ? existing : Cos.getNullObject();
    }

    WidgetFrame frame{.pressed = look.pressed};
    const ColorSpec ownBackground = getMKColor("BG"_atom);
    if (look.background) {
        // A widget that lets the page shine through goes on to do so.
        if (!ownBackground.isSpace(ColorSpec::transparent))
            frame.background = *look.background;
        else
            appearance.fillBackground(highlightOpacity, look.background, true);
    } else {
        if (!look.noBackground)
            frame.background = ownBackground;
        // A pressed widget without a background colour gets a white one.
        if (look.pressed && frame.background.isSpace(ColorSpec::transparent))
            frame.background.set(ColorSpec::rgb, fixedOne, fixedOne, fixedOne);
    }

    BorderStyle border;
    getBorderStyle(border);
    // A requested border colour is drawn as a plain line, but in the widget's own width.
    frame.style = look.border ? BorderStyle::solid : border.style;
    frame.width = BorderLineWidth(border);
    if (look.border) {
        frame.borderColor = *look.border;
    } else if (border.width > 0) {
        frame.borderColor = getMKColor("BC"_atom);
    } else {
        // No border, where a line without width would be a thin one.
        frame.style = BorderStyle::solid;
    }

    if (look.circular) {
        appearance.drawRoundFrame(nullptr, frame);
    } else {
        // The cells of a comb and the pushed look exclude each other; the highlight mode counts
        // only without a comb.
        frame.comb = getField()->getFlags() & flagComb;
        if (frame.comb)
            frame.combCells = getCombCells();
        else
            frame.pushes = getHighlightMode() == "P"_atom;
        appearance.drawFrame(nullptr, frame);
        // XFA divides a comb whatever its border: the lines come with a plain one on the same
        // place.
        const bool isBevel
            = frame.style == BorderStyle::beveled || frame.style == BorderStyle::inset;
        if (frame.comb && isBevel && HasXFAForm(getDocument())) {
            frame.style = BorderStyle::solid;
            // The second pass must not paint over the bevel that the first one has just drawn.
            frame.background.set(ColorSpec::transparent);
            appearance.drawFrame(nullptr, frame);
        }
    }
    return Cos.getNullObject();
}

CosObj CWidget::buildFrameAppearance(bool borderOnly)
{
    CosObj dictionary = getAnnotDict();
    CosDoc document = Cos.getObjectDoc(dictionary);
    // Without an MK there is no border to draw, and the existing appearance isn't offered either.
    if (borderOnly && !IsDict(getMK()))
        return Cos.getNullObject();

    const FixedRect rect = PDModel.getAnnotRect(annotation_);
    WidgetAppearanceContext appearance{&rect, getRotation(), document};
    CosObj existing = drawBackgroundAndBorder(appearance, {.noBackground = borderOnly});
    // Null means that the context holds the result. Otherwise the existing stream keeps its
    // drawing and only its variable text is replaced.
    if (IsNull(existing))
        return appearance.finish();
    TextAttributes attributes;
    getTextAttributes(attributes);
    CosObj result = ReplaceVariableText(
        appearance, existing, attributes, Cos.getDictEntry(GetFormDict(document), "DR"_atom));
    if (Cos.getObjectType(result) == CosKind::stream)
        Cos.putDictEntry(result, "Subtype"_atom, Cos.newName(document, false, "Form"_atom));
    return result;
}

CosObj CWidget::getTextHighlight(const ColorSpec* border, const ColorSpec* fill)
{
    if (!border && !fill) {
        forgetHighlight();
        return Cos.getNullObject();
    }
    const ColorSpec none{ColorSpec::transparent};
    const Highlight wanted{.border = border ? *border : none, .fill = fill ? *fill : none};
    // Asking again with the same colours costs nothing; other colours release the former drawing
    // first.
    if (highlight_.isFor(wanted))
        return highlight_.appearance;

    forgetHighlight();
    const CosObj existing = getAppearanceEntry("N"_atom, Atom::none);
    const FixedRect rect = PDModel.getAnnotRect(annotation_);
    BorderStyle style;
    getBorderStyle(style);
    // The widget's own border colour counts too, since the border is drawn even if only a fill is
    // asked for.
    const bool hasBorder = border || !getMKColor("BC"_atom).isSpace(ColorSpec::transparent);
    // Text that can't be told from the rest of the drawing, or that the border might cover, rules
    // out a highlight. The refusal isn't cached.
    if (HasUnmarkedText(existing) || (hasBorder && mayHideText(style, rect)))
        return Cos.getNullObject();
    // The drawing is made in a scratch document, not in the widget's own.
    WidgetAppearanceContext appearance{&rect, getRotation(), GetFontScratchDoc(getDocument())};
    appearance.setHasCharacteristics(IsDict(getMK()));
    // At least one colour is set here, so this always draws and its result can be ignored.
    drawBackgroundAndBorder(appearance, {.border = border, .background = fill});
    // This assignment replaces the whole record, so the appearance has to be stored after it.
    highlight_ = wanted;
    highlight_.appearance = ReplaceAppearanceFrame(appearance, existing);
    return highlight_.appearance;
}

CosObj CWidget::getHighlightAppearance(const ColorSpec*, const ColorSpec*, Atom, Atom)
{
    return Cos.getNullObject();
}

bool CWidget::fitAppearanceToRect()
{
    return false;
}

void CWidget::regenerateAppearance()
{
    const WidgetGuard guard{*this};
    const FormString text = getField()->getDisplayValue({});
    // Getting the display value may end the life of this widget; the guard then turns false and no
    // member may be touched.
    if (guard)
        buildAppearance(text, false);
}
