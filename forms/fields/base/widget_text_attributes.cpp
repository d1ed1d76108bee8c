/*
 * Reads and writes a widget's text attributes by way of its default appearance string. Reading
 * parses the `DA` entry, its own or an inherited one, and adds what comes from elsewhere: the base
 * font name, direction, zero digit and alignment. Writing starts from such a reading, lays the
 * requested changes over it and stores a new string only when something differs. Fonts that the
 * string names are looked up in, or added to, the form's default resources.
 */
#include "forms/fields/base/widget.h"

#include "forms/fields/appearance/content/default_appearance.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/stored_flags.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

namespace {

void applyMask(TextAttributes& attributes, const TextAttributes& changes, std::uint32_t mask)
{
    const auto take = [&](std::uint32_t bit, auto TextAttributes::*member) {
        if (mask & bit)
            attributes.*member = changes.*member;
    };
    take(maskCharacterSpacing, &TextAttributes::characterSpacing);
    take(maskWordSpacing, &TextAttributes::wordSpacing);
    take(maskHorizontalScaling, &TextAttributes::horizontalScaling);
    take(maskLeading, &TextAttributes::leading);
    take(maskRise, &TextAttributes::rise);
    take(maskFontSize, &TextAttributes::fontSize);
    take(maskMatrix, &TextAttributes::matrix);
    take(maskStrokeColor, &TextAttributes::strokeColor);
    take(maskFillColor, &TextAttributes::fillColor);
    take(maskRenderingMode, &TextAttributes::renderingMode);
    take(maskFont, &TextAttributes::font);
    // Must follow the font, from which the name is derived. Without its own bit the resource
    // becomes the alias of the font, even when the font itself doesn't change.
    attributes.fontResource
        = mask & maskFontResource ? changes.fontResource : MapFontNameAlias(attributes.font);
}

}

CosObj CWidget::getDAEntry()
{
    const CosObj dictionary = getAnnotDict();
    return CompleteDefaultAppearance(
        Cos.getObjectDoc(dictionary), GetInheritedEntry(dictionary, "DA"_atom, true));
}

void CWidget::getTextAttributes(TextAttributes& attributes)
{
    ParseDefaultAppearance(getDAEntry(), attributes);
    attributes.font = MapFontAliasToBaseName(attributes.fontResource);
    // The bit is only set here, not cleared, so the callers here pass a fresh record.
    if (GetStoredFieldFlags(*getField()) & flagRightToLeft)
        attributes.rightToLeftOptions |= 1;
    attributes.nativeZeroDigit = getField()->getNativeZeroDigit();
    const std::uint32_t alignment = getAlignment();
    attributes.quadding = static_cast<std::uint16_t>(alignment < 3 ? alignment : 0);
}

void CWidget::setTextAttributes(const TextAttributes& attributes, std::uint32_t mask)
{
    TextAttributes present;
    getTextAttributes(present);
    TextAttributes wanted = present;
    // Only a whole record can change direction and zero digit: applyMask has no bit for them. A
    // resource equal to the font counts as not given, so "Helvetica" for both becomes "Helv".
    if ((mask & maskWholeRecord) == maskWholeRecord) {
        wanted = attributes;
        if (wanted.fontResource == Atom::none || wanted.fontResource == wanted.font)
            wanted.fontResource = MapFontNameAlias(wanted.font);
    } else {
        applyMask(wanted, attributes, mask);
    }
    // A resource that only the alias names may be missing, whatever was to change.
    if (mask & maskFont || wanted.fontResource != present.fontResource) {
        CosObj resources = GetZazoFormDefaultResources(Cos.getObjectDoc(getAnnotDict()));
        if (IsNull(LookupDRFont(resources, wanted.fontResource))
            && IsNull(AddDRFont(resources, wanted.fontResource)))
            raiseHostError(errBadParameter);
    }
    // Comes before the comparison and the writing, so that both work with the same colors.
    NormalizeDAColors(wanted);
    wanted.quadding = present.quadding; // `Q` holds it, not the default appearance
    if (wanted == present)
        return;
    // Written before the field is touched: if it fails, neither flags nor `DA` have changed.
    std::string text;
    if (!WriteDefaultAppearance(wanted, text))
        raiseHostError(errBadParameter);

    // Zero digit and direction belong to the field, not to the string. They are set first because
    // putDefaultAppearance reads the attributes again; with the old ones it would find a
    // difference and store a `DA` that the widget could inherit.
    if (wanted.nativeZeroDigit != present.nativeZeroDigit)
        getField()->setNativeZeroDigit(wanted.nativeZeroDigit);
    if ((wanted.rightToLeftOptions ^ present.rightToLeftOptions) & 1)
        getField()->setFlags(
            wanted.rightToLeftOptions & 1 ? CPDField::addFlags : CPDField::clearFlags,
            flagRightToLeft);
    putDefaultAppearance(wanted, text);
    getField()->notifyAttributeChanged("DA"_atom, this);
}

// Removes the widget's own entry and reads again, which shows what it would inherit. The entry is
// put back only if that differs or can't be read.
void CWidget::putDefaultAppearance(const TextAttributes& attributes, std::string_view text)
{
    CosObj dictionary = getAnnotDict();
    PDModel.notifyAnnotWillChange(annotation_, "DA"_atom);
    Cos.removeDictEntry(dictionary, "DA"_atom);
    TextAttributes inherited;
    const std::int32_t error = tryHost([&] { getTextAttributes(inherited); });
    inherited.quadding = attributes.quadding;
    if (error || inherited != attributes) {
        // "/Helv 12 Tf " has its last visible character at 10, so 11 characters stay. For blanks
        // only, npos + 1 wraps to 0 and the text is empty.
        text = text.substr(0, text.find_last_not_of("\t\n\v\f\r ") + 1);
        Cos.putDictEntry(dictionary, "DA"_atom,
            Cos.newString(Cos.getObjectDoc(dictionary), false, text.data(),
                static_cast<std::int32_t>(text.size())));
    }
    PDModel.notifyAnnotDidChange(annotation_, "DA"_atom, 0);
}

// Puts the font under this name into the form's default resources unless it is there. Atom::none
// stands for the widget's present font. If no source has it, nothing is added.
void CWidget::ensureFontResource(Atom fontResource)
{
    if (fontResource == Atom::none) {
        TextAttributes attributes;
        getTextAttributes(attributes);
        fontResource = attributes.fontResource;
    }
    CosObj dictionary = getAnnotDict();
    CosDoc document = Cos.getObjectDoc(dictionary);
    CosObj formResources = GetZazoFormDefaultResources(document);
    if (!IsNull(LookupDRFont(formResources, fontResource)))
        return;

    CosObj font = Cos.getNullObject();
    // The widget's own appearance is asked first, then the inherited `DR`. An `N` that is a
    // dictionary of states is passed over.
    if (CosObj appearance = getAppearanceEntry("N"_atom, Atom::none);
        Cos.getObjectType(appearance) == CosKind::stream)
        if (CosObj resources = Cos.getDictEntry(appearance, "Resources"_atom); IsDict(resources))
            font = LookupDRFont(resources, fontResource);
    if (IsNull(font))
        if (CosObj resources = GetInheritedEntry(dictionary, "DR"_atom); IsDict(resources))
            font = LookupDRFont(resources, fontResource);
    if (const Atom alias = MapFontNameAlias(fontResource); IsNull(font) && alias != fontResource)
        font = GetOrAddDRFont(formResources, alias); // "Helvetica" is "Helv"
    // Stored under the name asked for, even when it was found by its alias.
    if (IsDict(font))
        Cos.putDictEntry(GetOrCreateDictEntry(formResources, "Font"_atom), fontResource,
            CopyCosObject(document, font, true, false));
}
