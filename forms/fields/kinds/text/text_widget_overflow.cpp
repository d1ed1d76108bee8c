/*
 * Finds out whether a text widget's text is cut off and builds the screen appearances that depend
 * on the answer. A trial drawing gives the answer, which overflow_ keeps for later calls. Display
 * modes go through StateAppearanceCache, while overflow_ itself holds a base copy and the marked
 * form drawn over it for one mark size and one pair of colours. Reading a field's value may end
 * the widget, so a WidgetGuard is asked before the widget is used again.
 */
#include "forms/fields/kinds/text/text_widget.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/font_scratch_docs.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "forms/fields/base/state_appearance_cache.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/release.h"
#include "forms/util/strings/marked_string.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

// Appearances that are shown but never stored: with the mark of too long a text, in other colours,
// without a frame.

namespace {

constexpr Fixed largestMark = fixedFromInt(7);

// A missing colour counts as transparent, so requests can be compared by value after the caller's
// pointers are gone.
ColorSpec orTransparent(const ColorSpec* color)
{
    return color ? *color : ColorSpec{ColorSpec::transparent};
}

void destroyAppearance(CosObj& appearance)
{
    if (appearance)
        Cos.destroyObject(appearance);
    appearance = nullptr;
}

// A copy of what the widget shows, with fonts and pictures of its own.
void releaseBase(CosObj& base)
{
    if (base)
        ReleaseWithParts(base);
    base = nullptr;
}

void OnTextWidgetPreferenceChanged(const char* section, const char* key, void*)
{
    if (!StringsEqual(section, "Highlight") || !StringsEqual(key, "ShowOverflow"))
        return;
    // A text that fits looks the same with the mark on or off, so its entry stays. The cache is
    // searched by widget and mode alone, hence a marked entry would otherwise outlive the setting.
    StateAppearanceCache::removeIf([](CWidget& widget) {
        auto* text = dynamic_cast<CTextWidget*>(&widget);
        return text && text->computeOverflowState() == CTextWidget::OverflowState::overflows;
    });
}

}

void RegisterTextWidgetNotifications()
{
    PeluView.registerNotification(HostNotification::didChangePreference, extensionID,
        hostCallback<OnTextWidgetPreferenceChanged>(), nullptr);
}

CTextWidget::OverflowState CTextWidget::computeOverflowState()
{
    if (overflow_.state != OverflowState::unknown)
        return overflow_.state;
    // Set before measuring, so a call from within gets an answer instead of measuring again, and
    // the way out with "fits" writes nothing to a widget that may be gone.
    overflow_.state = OverflowState::fits;
    // Without MK, only an XFA form says how much room there is for the text.
    const bool hasFrame = IsDict(getMK()) || IsXFAKindOf(field_.getXFANode(true), classField);
    if (field_.getFlags() & (flagReadOnly | flagDoNotScroll) || !hasFrame || !isTextCut())
        return OverflowState::fits;
    return overflow_.state = OverflowState::overflows;
}

// Draws the text into a throwaway appearance and keeps only whether it overflowed. An empty text
// or a vanished widget gives false and isn't remembered; a barcode is never measured here.
bool CTextWidget::isTextCut()
{
    if (overflow_.isCut || field_.getXFABarcodeType())
        return overflow_.isCut.value_or(false);
    const DocFlagsGuard measuringDoesNotCount{getDocument()};
    const WidgetGuard guard{*this};
    FormString value = field_.getDisplayValue({});
    if (guard && isPartOfSeveral())
        getXFADisplayText(value, field_.getFlags() & flagRichText);
    if (!guard || value.isEmpty())
        return false;
    const DrawnText drawn = drawTextAppearance(std::move(value), true, false);
    Cos.destroyObject(drawn.appearance);
    overflow_.isCut = drawn.overflows;
    return drawn.overflows;
}

// Mode 1 with a text that fits returns the stored appearance; mode 1 with an overflowing one, or
// any other mode, builds one if the widget has an MK dictionary.
CosObj CTextWidget::getStateAppearance(std::uint16_t mode)
{
    const WidgetGuard guard{*this};
    const bool overflows = GetFormsBoolPreference(FormsPreference::RuntimeShowOverflow)
        && computeOverflowState() == OverflowState::overflows;
    if (!guard)
        return Cos.getNullObject();
    constexpr std::uint16_t normal = 1;
    return (mode != normal || overflows) && IsDict(getMK()) ? buildStateAppearance(mode, overflows)
                                                            : getCurrentAppearance();
}

// The cache keeps what is returned, so callers must not destroy it; asking for another mode
// replaces it.
CosObj CTextWidget::buildStateAppearance(std::uint16_t mode, bool overflows)
{
    if (const auto* made = StateAppearanceCache::find(*this); made && made->mode == mode)
        return made->appearance;

    const DocFlagsGuard screenDoesNotCount{getDocument()};
    const WidgetGuard guard{*this};
    FormString value = field_.getDisplayValue({});
    if (!guard)
        return Cos.getNullObject();
    getXFADisplayText(value, field_.getFlags() & flagRichText);
    constexpr std::uint16_t withoutFrame = 2;
    CosObj appearance
        = drawTextAppearance(std::move(value), false, mode == withoutFrame).appearance;
    if (overflows && !IsNull(appearance)) {
        const FixedRect rect = PDModel.getAnnotRect(getAnnot());
        // A widget of 80 by 20 gets a mark of 7, as 20 / 2 = 10 is over the limit; one 10 high
        // gets 5.
        const Fixed shorterSide = std::min(widthOf(rect), heightOf(rect));
        Cos.removeDictEntry(appearance, "Matrix"_atom); // the new one turns both
        appearance = drawOverflowIndicator(appearance, std::min(shorterSide / 2, largestMark));
    }
    StateAppearanceCache::put(*this, appearance, mode);
    return appearance;
}

CosObj CTextWidget::drawOverflowIndicator(CosObj form, Fixed size)
{
    const FixedRect rect = PDModel.getAnnotRect(getAnnot());
    BorderStyle border;
    getBorderStyle(border);
    WidgetAppearanceContext appearance{&rect, getRotation(), Cos.getObjectDoc(form)};
    appearance.drawExistingAppearance(form);
    appearance.drawOverflowIndicator(size, BorderInset(border));
    return appearance.finish();
}

// The widget owns the result, which lasts until a call with another size or colours, or
// forgetOverflowAppearance().
CosObj CTextWidget::getOverflowAppearance(
    Fixed markSize, const ColorSpec* border, const ColorSpec* fill)
{
    if (computeOverflowState() != OverflowState::overflows)
        return Cos.getNullObject();
    const ColorSpec borderColor = orTransparent(border);
    const ColorSpec fillColor = orTransparent(fill);
    const bool hasColors = borderColor == overflow_.border && fillColor == overflow_.fill;
    if (overflow_.appearance && hasColors && markSize == overflow_.markSize)
        return overflow_.appearance;

    // The base depends on the colours alone; a new mark size is drawn over the same copy.
    if (!hasColors)
        releaseBase(overflow_.base);
    if (!overflow_.base) {
        CosObj shown = border || fill ? getHighlightAppearance(border, fill, Atom::none, Atom::none)
                                      : getCurrentAppearance();
        if (IsNull(shown))
            return shown;
        CosDoc scratch = GetFontScratchDoc(getDocument());
        overflow_.base = Cos.copyObject(shown, scratch, true);
        Cos.removeDictEntry(overflow_.base, "Matrix"_atom);
        // Do paints a stream as a form only if its Subtype says so.
        Cos.putDictEntry(overflow_.base, "Subtype"_atom, Cos.newName(scratch, false, "Form"_atom));
    }
    destroyAppearance(overflow_.appearance);
    overflow_.appearance = drawOverflowIndicator(overflow_.base, markSize);
    overflow_.markSize = markSize;
    overflow_.border = borderColor;
    overflow_.fill = fillColor;
    return overflow_.appearance;
}

// What was measured stays, so the next request draws again without measuring.
void CTextWidget::forgetOverflowAppearance()
{
    destroyAppearance(overflow_.appearance);
    releaseBase(overflow_.base);
}

CosObj CTextWidget::getHighlightAppearance(
    const ColorSpec* border, const ColorSpec* fill, Atom, Atom)
{
    return getTextHighlight(border, fill);
}
