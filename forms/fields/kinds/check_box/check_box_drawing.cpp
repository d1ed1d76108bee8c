/*
 * Draws the looks of check boxes and radio buttons, all of them through drawState, which puts the
 * mark on top of background and border. buildAppearance stores four looks in the annotation, on
 * and off, each plain and pressed. Looks for the screen are made on demand and kept apart: the
 * mark alone in StateAppearanceCache, the last highlight in highlight_. buildAppearance drops both
 * when it has renewed the widget, since they were drawn from its former properties.
 */
#include "forms/fields/appearance/fonts/font_scratch_docs.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/base/state_appearance_cache.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/push_button/icon_fit.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

void CChkBxBasedWidget::drawMark(WidgetAppearanceContext& appearance, const StateLook& look)
{
    constexpr Fixed fadingOpacity = 0xC000;
    TextAttributes attributes;
    getTextAttributes(attributes);
    BorderStyle border;
    getBorderStyle(border);
    const Fixed inset = BorderInset(border);

    if (isRound()) {
        const FixedRect& box = appearance.getBox();
        // Half the room inside the border: a box of 20 by 20 with an inset of 2 gives (10 - 2) / 2
        // = 4. This way out comes before clipToBox and so needs no restoreState.
        const Fixed radius = (std::min(box.right, box.top) / 2 - inset) / 2;
        return appearance.drawCircle(box.right / 2, box.top / 2, radius, &attributes.fillColor,
            WidgetAppearanceContext::CirclePaint::fill);
    }
    FixedRect room = PDModel.getAnnotRect(getAnnot());
    appearance.clipToBox(room, inset);
    if (const char style = getStyleChar(); style == '8')
        appearance.drawCross(room, attributes.fillColor);
    else
        appearance.drawIconAndCaption({}, inset, 0, Cos.getNullObject(), attributes,
            FormString::plain(std::string_view{&style, 1}), true);
    // The fading is laid over the finished mark, so it has to come after it, and before the
    // clipping ends.
    if (look.neutral)
        appearance.fillBackground(fadingOpacity, nullptr, false);
    appearance.restoreState();
}

// The new appearance belongs to the given document, and the caller decides where it is kept.
CosObj CChkBxBasedWidget::drawState(CosDoc document, const StateLook& look)
{
    const FixedRect rect = PDModel.getAnnotRect(getAnnot());
    WidgetAppearanceContext appearance{&rect, getRotation(), document};
    if (!look.markOnly)
        drawBackgroundAndBorder(appearance,
            {.pressed = look.pressed,
                .circular = isRound(),
                .border = look.border,
                .background = look.background});
    if (look.on)
        drawMark(appearance, look);
    return appearance.finish();
}

void CChkBxBasedWidget::buildAppearance(const FormString&, bool keepExisting)
{
    if (getField()->isAppearanceDeferred())
        return;
    // What the file brings is replaced only if MK tells how to draw the widget, or if there is no
    // appearance at all.
    if (IsDict(getMK()) || !hasAppearance(Atom::none, Atom::none)) {
        CosDoc document = Cos.getObjectDoc(getAnnotDict());
        CosObj on = drawState(document, {});
        CosObj off = drawState(document, {.on = false});
        CosObj pressedOn = drawState(document, {.pressed = true});
        CosObj pressedOff = drawState(document, {.on = false, .pressed = true});
        // The old appearances go only when all four new ones are finished, so they are still there
        // for anything that the drawing asks about the widget.
        RemoveAppearances(getAnnotDict());
        setNormalAppearance(onState_, on);
        setNormalAppearance("Off"_atom, off);
        setAppearance("D"_atom, onState_, pressedOn);
        setAppearance("D"_atom, "Off"_atom, pressedOff);
    } else if (keepExisting && hasAppearance(Atom::none, Atom::none)) {
        return;
    }
    refreshAppearanceState();
    forgetHighlight();
    StateAppearanceCache::remove(*this);
}

CosObj CChkBxBasedWidget::getStateAppearance(std::uint16_t mode)
{
    constexpr std::uint16_t normalMode = 1;
    if (mode == normalMode)
        return getCurrentAppearance();
    const TriState state = getTriState();
    if (state == TriState::off)
        return Cos.getNullObject();
    if (!IsDict(getMK()))
        return getCurrentAppearance();
    if (const StateAppearanceCache::Record* known = StateAppearanceCache::find(*this))
        return known->appearance;
    // The mark is made in the form's own document, but only to be shown, which must not count as a
    // change to the form.
    const DocFlagsGuard screenDoesNotCount{getDocument()};
    CosObj mark = drawState(Cos.getObjectDoc(getAnnotDict()),
        {.neutral = state == TriState::neutral, .markOnly = true});
    StateAppearanceCache::put(*this, mark, mode);
    return mark;
}

CosObj CChkBxBasedWidget::getHighlightAppearance(
    const ColorSpec* border, const ColorSpec* fill, Atom key, Atom state)
{
    if ((!border && !fill) || !IsDict(getMK()))
        return Cos.getNullObject();
    // A missing color is transparent only for the comparison with the kept highlight; drawState
    // gets the null pointer and uses the widget's own color.
    const ColorSpec none{ColorSpec::transparent};
    const Highlight wanted{border ? *border : none, fill ? *fill : none, key, state};
    if (highlight_.isFor(wanted))
        return highlight_.appearance;

    forgetHighlight();
    highlight_ = wanted;
    // The null object is kept too, so that a request for which nothing is drawn is also answered
    // from highlight_ the next time.
    highlight_.appearance = Cos.getNullObject();
    const bool neutral = getTriState() == TriState::neutral;
    const bool pressed = key == "D"_atom && !neutral;
    // A neutral box gets its faded mark whatever the key and state. Otherwise only the keys "N"
    // and "D" with one of the widget's two states are drawn, and a pressed look keeps the widget's
    // own colors.
    if (neutral || ((pressed || key == "N"_atom) && (state == onState_ || state == "Off"_atom)))
        highlight_.appearance = drawState(GetFontScratchDoc(getDocument()),
            {.on = neutral || state == onState_,
                .pressed = pressed,
                .neutral = neutral,
                .border = pressed ? nullptr : border,
                .background = pressed ? nullptr : fill});
    return highlight_.appearance;
}
