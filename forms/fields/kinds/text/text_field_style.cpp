/*
 * Carries a look from one form to the other, with CSSStyleData in between: updateDefaultStyle
 * makes `DS` from a widget, setDefaultStyleFromCab changes the first widget and then writes `DS`
 * from the same style. Both end in setDefaultStyleString, which stores the string and notifies.
 * While the second is at work settingDefaultStyle_ is true, so that the widget's change isn't sent
 * back into the default style. setRichText relies on the first to create or remove `DS` as the
 * flag changes.
 */
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/fonts/form_fonts.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/appearance/text/css_style.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "pellumo/api/core_tool.h"

// The same look is told twice: widgets have a default appearance, rich text a default style.

namespace {

// Any number but 1 and 2 means left. quaddingOf is the way back, so a 3 would return as 0.
CSSStyleData::Alignment alignmentOf(std::uint16_t quadding)
{
    return quadding == 1 ? CSSStyleData::center
        : quadding == 2  ? CSSStyleData::right
                         : CSSStyleData::left;
}

bool isEmbeddedSimpleFont(CosObj font)
{
    CosObj type = Cos.getDictEntry(font, "Subtype"_atom);
    const bool isComposite
        = Cos.getObjectType(type) == CosKind::name && Cos.getNameAtom(type) == "Type0"_atom;
    // Composite fonts are left out even when their program is embedded.
    return !isComposite && IsFontProgramEmbedded(font);
}

std::uint16_t quaddingOf(CSSStyleData::Alignment alignment)
{
    return alignment == CSSStyleData::center ? 1 : alignment == CSSStyleData::right ? 2 : 0;
}

}

CAS::Cab CTextField::getDefaultStyle()
{
    // The field's entry, own or inherited, comes before that of the first widget. Anything but a
    // string gives an empty cabinet, so callers can ask it for values without a test.
    CosObj style = GetInheritedEntry(getDict(), "DS"_atom);
    if (IsNull(style))
        if (const CWidget* widget = getWidget(0))
            style = Cos.getDictEntry(widget->getAnnotDict(), "DS"_atom);
    if (Cos.getObjectType(style) != CosKind::string)
        return CAS::Cab::create();
    return CAS::Cab::own(CoreTool.parseDefaultStyle(CAS::Text::fromCosObject(style).handle()));
}

void CTextField::setDefaultStyleString(const CAS::Text& style)
{
    const std::string_view bytes = style.getBytes(CAS::TextFormat::pdf);
    ReplaceDictEntry(getDict(), "DS"_atom, NewStringObject(Cos.getObjectDoc(getDict()), bytes));
    notifyAttributeChanged("DS"_atom);
}

void CTextField::updateDefaultStyle(CWidget* widget)
{
    // Without rich text there is nothing that would start from a default style, so the entry goes.
    if (!isRichText())
        return Cos.removeDictEntry(getDict(), "DS"_atom);
    if (!widget)
        widget = getWidget(0);
    if (!widget)
        return;
    TextAttributes attributes;
    widget->getTextAttributes(attributes);
    CosObj resources = GetZazoFormDefaultResources(Cos.getObjectDoc(getDict()));
    // Underline and strikethrough are taken from the style there is, not from the widget's
    // attributes. It has to be read before the new string replaces it, or both would be lost with
    // each update.
    const CAS::Cab present = getDefaultStyle();
    CSSStyleData style{resources};
    style.assignFromFont(LookupDRFont(resources, attributes.fontResource));
    style.alignment = alignmentOf(attributes.quadding);
    style.underline = present.getBool("underline", false);
    style.lineThrough = present.getBool("strikethrough", false);
    style.color = attributes.fillColor;
    setDefaultStyleString(style.toCSSText(attributes.fontSize));
}

void CTextField::setDefaultStyleFromCab(const CAS::Cab& cabinet)
{
    CWidget* widget = getWidget(0);
    if (!widget)
        return;
    CAgg attributesOfText;
    attributesOfText.setFromCab(cabinet.handle());
    CosObj resources = GetZazoFormDefaultResources(Cos.getObjectDoc(getDict()));
    CSSStyleData style{resources};
    style.assignFromStyle(CRichTextStyle{attributesOfText});
    CSSStyleData* const fonts[] = {&style};
    // The fonts are resolved before the resource name is asked for below.
    ResolveCSSFonts(fonts);

    TextAttributes attributes;
    // Starts from the attributes the widget has and replaces four of them; the mask names the same
    // four, so the rest of its look stays.
    widget->getTextAttributes(attributes);
    attributes.fontResource = style.getResourceName();
    attributes.fontSize = style.size;
    attributes.fillColor = style.color;
    attributes.quadding = quaddingOf(style.alignment);
    const FieldGuard guard{*this};
    {
        // The destructor resets the flag even if setting the attributes throws. The flag is shared
        // by all text fields, so left on it would stop their updates too.
        struct Setting {
            Setting() { settingDefaultStyle_ = true; }
            ~Setting() { settingDefaultStyle_ = false; }
        } const setting;
        widget->setTextAttributes(
            attributes, maskFontSize | maskFillColor | maskQuadding | maskFontResource);
    }
    // Written last, and only if the field has outlived the change of its widget.
    if (guard)
        setDefaultStyleString(style.toCSSText(-1));
}

void CTextField::setRichText(bool on)
{
    const FieldGuard guard{*this};
    // The flag comes first, as updateDefaultStyle looks at it: once it is off, that call removes
    // `DS`.
    setFlags(on ? addFlags : clearFlags, flagRichText);
    if (!guard)
        return;
    if (!on) {
        Cos.removeDictEntry(getDict(), "RV"_atom);
        return updateDefaultStyle();
    }

    CosObj resources = GetZazoFormDefaultResources(Cos.getObjectDoc(getDict()));
    forEachWidget([&](CWidget& widget) {
        TextAttributes attributes;
        widget.getTextAttributes(attributes);
        CosObj font = LookupDRFont(resources, MapFontNameAlias(attributes.font));
        // A widget keeps its font unless it is simple, embedded and without an unrestricted match
        // in the system; only then does Helvetica take its place. Size and colour stay as they
        // are.
        if (IsNull(font) || !isEmbeddedSimpleFont(font) || HasUnrestrictedSysFontMatch(font))
            return;
        attributes.font = "Helvetica"_atom;
        attributes.fontResource = "Helv"_atom;
        widget.setTextAttributes(attributes, maskFont | maskFontResource);
    });
    // Follows the change of fonts, since the default style is taken from the first widget's look.
    if (guard)
        updateDefaultStyle();
    // Stores the value once more, now as that of a rich text field. A copy is passed, so the
    // object in the dictionary isn't set in place of itself.
    if (guard)
        setValue(Cos.copyObject(readEntry("V"_atom), Cos.getObjectDoc(getDict()), false), "V"_atom);
}
