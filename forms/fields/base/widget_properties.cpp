/*
 * Packs the properties of a widget into a CAgg and applies such a set to a widget, be it the same
 * one or another. Both directions rely on one convention: a value equal to its default is left
 * out, and a missing key is applied as that default, so that applying a set also undoes what it
 * doesn't mention. ID and Rect are exceptions and stay untouched when missing. In a document with
 * an XFA form only the appearance is applied. The appearance comes last, after the setters have
 * run.
 */
#include "forms/fields/base/widget.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/content/default_appearance.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pd_model.h"

namespace {

CAgg valueOf(const CAgg& properties, Atom key, CAgg missing = {})
{
    // The result is a copy, so the caller may change it without touching the set.
    const CAgg* value = properties.find(key);
    return value ? *value : missing;
}

void getTextProperties(CWidget& widget, CAgg& properties)
{
    // These defaults have to be the ones that setTextProperties starts from, or a value left out
    // here would come back as another.
    const TextAttributes defaults = DefaultTextAttributes();
    TextAttributes attributes;
    widget.getTextAttributes(attributes);
    const auto put = [&](Atom key, auto value, const auto& normal) {
        if (value != normal)
            properties.getEntry(key) = value;
    };
    const auto putInt = [&](Atom key, std::uint32_t value, std::uint32_t normal) {
        put(key, static_cast<std::int32_t>(value), static_cast<std::int32_t>(normal));
    };
    put("TextColor"_atom, attributes.fillColor, defaults.fillColor);
    put("Font"_atom, attributes.font, defaults.font);
    put("Size"_atom, attributes.fontSize, defaults.fontSize);
    putInt("RTLOptions"_atom, attributes.rightToLeftOptions, defaults.rightToLeftOptions);
    putInt("NativeZeroDigit"_atom, attributes.nativeZeroDigit, defaults.nativeZeroDigit);
}

// Files name fonts that they lack. The other properties are set all the same.
bool isFontThere(CWidget& widget, Atom font)
{
    bool isThere = false;
    // A host error during the lookup means the same as a missing font.
    tryHost([&] {
        const CosObj resources
            = GetZazoFormDefaultResources(Cos.getObjectDoc(widget.getAnnotDict()));
        isThere = IsDict(GetOrAddDRFont(resources, MapFontNameAlias(font)));
    });
    return isThere;
}

void setTextProperties(CWidget& widget, const CAgg& properties)
{
    TextAttributes attributes = DefaultTextAttributes();
    attributes.fillColor = valueOf(properties, "TextColor"_atom, attributes.fillColor).asColor();
    if (properties.hasKey("Font"_atom)) {
        attributes.font = valueOf(properties, "Font"_atom).asAtom();
        // Has to happen before isFontThere is asked, so that a font which can be supplied is found
        // there.
        widget.ensureFontResource(MapFontNameAlias(attributes.font));
    }
    std::uint32_t mask
        = maskFontSize | maskFillColor | maskFont | maskRightToLeft | maskNativeZeroDigit;
    // Only the font is dropped from the mask; size, colour and the rest are still written.
    if (!isFontThere(widget, attributes.font))
        mask &= ~maskFont;
    attributes.fontSize = valueOf(properties, "Size"_atom).asInt();
    attributes.rightToLeftOptions = valueOf(properties, "RTLOptions"_atom).asInt();
    attributes.nativeZeroDigit
        = valueOf(properties, "NativeZeroDigit"_atom, std::int32_t{48}).asInt();
    widget.setTextAttributes(attributes, mask);
}

void getActionProperties(PDAnnot annotation, CAgg& properties)
{
    for (int i = 0; i <= lastWidgetTrigger; ++i) {
        const PDAction action = GetAnnotTriggerAction(annotation, TriggerAtom(i));
        // Actions that are invalid or may not be copied are left out, and so look like missing
        // ones to setActionProperties.
        if (PDModel.isActionValid(action) && PDModel.canCopyAction(action))
            properties.getEntry(TriggerAtom(i)).asActionClipboard() = PDModel.copyAction(action);
    }
}

// A widget that may not lose an action keeps the one it has.
void setActionProperties(CWidget& widget, const CAgg& properties)
{
    PDDoc document = widget.getDocument();
    for (int i = 0; i <= lastWidgetTrigger; ++i) {
        const Atom trigger = TriggerAtom(i);
        CAgg copied = valueOf(properties, trigger);
        // The key is tested first, because a missing one yields an empty value with no action to
        // paste.
        if (properties.hasKey(trigger)
            && PDModel.canPasteAction(document, copied.asActionClipboard()))
            SetTriggerAction(widget.getAnnotDict(), trigger,
                PDModel.pasteAction(document, copied.asActionClipboard()), true);
        else if (PDModel.checkDocPermission(document, permissionDocument, modifyOperation, nullptr)
            == 0)
            SetTriggerAction(widget.getAnnotDict(), trigger,
                PDModel.actionFromCosObj(Cos.getNullObject()), true);
    }
}

}

void CWidget::getProperties(CAgg& properties, std::uint64_t)
{
    CosObj dictionary = getAnnotDict();
    // A copy, so that later changes to the widget's appearance don't reach into the saved
    // properties.
    if (CosObj appearances = Cos.getDictEntry(dictionary, "AP"_atom); !IsNull(appearances))
        properties.getEntry("AP"_atom)
            = CopyCosObject(Cos.getObjectDoc(dictionary), appearances, true, false);
    // A widget that is on no page has a negative index and gets neither of the two keys.
    if (const int page = getPageIndex(); page >= 0) {
        properties.getEntry("Page"_atom) = page;
        properties.getEntry("AnnotIndex"_atom) = getIndexInPage();
    }
    properties.getEntry("ID"_atom) = static_cast<std::int32_t>(widgetId_);
    // With an XFA form the set ends here, with the appearance, the place on the page and the ID;
    // setProperties skips the rest on the same condition.
    if (HasXFAForm(getDocument()))
        return;

    if (const std::uint32_t flags = getAnnotFlags())
        properties.getEntry("Flags"_atom) = static_cast<std::int32_t>(flags);
    properties.getEntry("Rect"_atom) = PDModel.getAnnotRect(annotation_);
    if (const Atom mode = getHighlightMode(); mode != "I"_atom)
        properties.getEntry("H"_atom) = mode;
    if (const int rotation = getRotation())
        properties.getEntry("Rotate"_atom) = rotation;

    BorderStyle border;
    getBorderStyle(border);
    // The default width is left out, but a width of 0 is written, as it means no border.
    if (border.width != BorderStyle{}.width)
        properties.getEntry("W"_atom) = border.width;
    if (border.style != BorderStyle::solid)
        properties.getEntry("BS"_atom) = BorderStyleToName(border.style);

    if (const ColorSpec color = getMKColor("BC"_atom); !color.isSpace(ColorSpec::transparent))
        properties.getEntry("StrokeColor"_atom) = color;
    if (const ColorSpec color = getMKColor("BG"_atom); !color.isSpace(ColorSpec::transparent))
        properties.getEntry("FillColor"_atom) = color;
    getTextProperties(*this, properties);
    getActionProperties(annotation_, properties);
}

void CWidget::setProperties(const CAgg& properties)
{
    if (!HasXFAForm(getDocument())) {
        // Replaces all flags at once, so that flags which the set lacks are cleared.
        CWidget::setAnnotFlags(valueOf(properties, "Flags"_atom).asInt(), replaceAnnotFlags);
        // An ID and a rectangle have no sensible default, so without a key the widget keeps its
        // own.
        if (properties.hasKey("ID"_atom))
            setWidgetId(valueOf(properties, "ID"_atom).asInt());
        if (properties.hasKey("Rect"_atom))
            setRect(valueOf(properties, "Rect"_atom).asFixedRect());
        setHighlightMode(valueOf(properties, "H"_atom, "I"_atom).asAtom());
        setRotation(static_cast<std::int16_t>(valueOf(properties, "Rotate"_atom).asInt()));
        // Both halves are given, never "keep": without keys this asks for a solid border of
        // default width, which removes BS.
        setBorderStyle({BorderStyleFromName(valueOf(properties, "BS"_atom, "S"_atom).asAtom()),
            valueOf(properties, "W"_atom, BorderStyle{}.width).asInt()});
        const ColorSpec none{ColorSpec::transparent};
        setBorderColor(valueOf(properties, "StrokeColor"_atom, none).asColor());
        setBackgroundColor(valueOf(properties, "FillColor"_atom, none).asColor());
        setTextProperties(*this, properties);
        setActionProperties(*this, properties);
    }

    // The cached drawing is recognised by its colours alone and would otherwise be handed out
    // again with the old look.
    forgetHighlight();
    CosObj dictionary = getAnnotDict();
    // Happens even if the set has no AP, so a widget saved without an appearance has none
    // afterwards.
    RemoveAppearances(dictionary);
    if (!properties.hasKey("AP"_atom))
        return;
    CosDoc document = Cos.getObjectDoc(dictionary);
    // The set keeps its own object and the widget gets a copy, so the same set can be applied many
    // times.
    Cos.putDictEntry(dictionary, "AP"_atom,
        CopyCosObject(document, valueOf(properties, "AP"_atom).asCosObj(document), true, false));
}
