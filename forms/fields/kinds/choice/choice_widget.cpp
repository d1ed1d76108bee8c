/*
 * Draws the widgets of choice fields and decides when a drawing can be kept. regenerateAppearance
 * fetches the text from the field, buildAppearance checks whether drawing is needed, and
 * drawAppearance makes the content. Looks for other states are drawn on demand by
 * getStateAppearance and cached until the next normal look is set. Fetching the text may end the
 * widget's life, so a guard is checked after it.
 */
#include "forms/fields/kinds/choice/choice_widget.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/font_scratch_docs.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/base/state_appearance_cache.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "pellumo/api/pd_model.h"

// buildAppearance removes the looks of a hidden widget, so one that becomes visible may have none
// and needs a new one. The old flag has to be read before the base class changes it.
void CChoiceBasedWidget::setAnnotFlags(std::uint32_t bits, std::uint32_t operation)
{
    const WidgetGuard guard{*this};
    const bool wasHidden = getAnnotFlags() & annotHidden;
    CWidget::setAnnotFlags(bits, operation);
    if (guard && wasHidden && !(getAnnotFlags() & annotHidden)
        && !hasAppearance(Atom::none, Atom::none))
        regenerateAppearance();
}

FormString CChoiceBasedWidget::getShownText()
{
    auto& field = static_cast<CChoiceBasedField&>(*getField());
    return field.getDisplayValue(field.getDisplayText(FormString::pdfText));
}

void CChoiceBasedWidget::regenerateAppearance()
{
    const WidgetGuard guard{*this};
    const FormString text = getShownText();
    if (guard)
        buildAppearance(text, false);
}

void CChoiceBasedWidget::buildAppearance(const FormString& value, bool)
{
    if (getField()->isAppearanceDeferred())
        return;
    if (getAnnotFlags() & annotHidden)
        return RemoveAppearances(getAnnotDict());
    // A list shows more than its value.
    const bool isCombo = getField()->getType() == "ComboBox"_atom;
    if (isCombo && drawnLook_.isShown(*this, value))
        return;
    CosObj appearance = drawAppearance(value, {});
    setAppearance("D"_atom, Atom::none, Cos.getNullObject());
    setAppearance("R"_atom, Atom::none, Cos.getNullObject());
    setNormalAppearance(Atom::none, appearance);
    if (isCombo)
        drawnLook_.noteDrawn(*this);
    // The cached state look and the highlight belong to the old drawing, so they go once the new
    // one is set.
    StateAppearanceCache::remove(*this);
    forgetHighlight();
}

CosObj CChoiceBasedWidget::drawAppearance(const FormString& text, const Look& look)
{
    const FixedRect rect = PDModel.getAnnotRect(getAnnot());
    PDDoc document = getDocument();
    const CosDoc target
        = look.scratch ? GetFontScratchDoc(document) : Cos.getObjectDoc(getAnnotDict());
    WidgetAppearanceContext appearance{&rect, getRotation(), target, HasXFAForm(document)};
    CosObj existing = drawBackgroundAndBorder(
        appearance, {.border = look.border, .background = look.background});
    // Comes after the background and border and before the content, so that only the text remains.
    if (look.textOnly)
        appearance.reset();
    appearance.setHasCharacteristics(IsDict(getMK()));
    drawContent(appearance, text, look);

    CosObj result = Cos.getNullObject();
    if (!IsNull(existing)) {
        TextAttributes attributes;
        getTextAttributes(attributes);
        result = ReplaceVariableText(appearance, existing, attributes,
            GetZazoFormDefaultResources(PDModel.getCosDoc(document)));
    }
    // Without a look to put the text into, or if that gives nothing, the newly drawn content is
    // used.
    return IsNull(result) ? appearance.finish() : result;
}

CosObj CChoiceBasedWidget::getStateAppearance(std::uint16_t mode)
{
    constexpr std::uint16_t normal = 1;
    if (mode == normal)
        return getCurrentAppearance();
    if (!IsDict(getMK()))
        return Cos.getNullObject();
    // One record serves all modes but the normal one, whichever was asked for first.
    if (const StateAppearanceCache::Record* known = StateAppearanceCache::find(*this))
        return known->appearance;

    // Drawing for the screen is not to mark the document as changed.
    const DocFlagsGuard screenDoesNotCount{getDocument()};
    const WidgetGuard guard{*this};
    const FormString text = getShownText();
    if (!guard)
        return Cos.getNullObject();
    CosObj appearance = drawAppearance(text, {.textOnly = true});
    StateAppearanceCache::put(*this, appearance, mode);
    return appearance;
}

CosObj CChoiceBasedWidget::getHighlightAppearance(
    const ColorSpec* border, const ColorSpec* fill, Atom, Atom)
{
    return getTextHighlight(border, fill);
}
