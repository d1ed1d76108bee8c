/*
 * Carries the look and the options of a field type between widgets and the stored preferences, in
 * both directions. Applying reads the appearance of the type, sets it on the widget, and then
 * takes one branch for the kind of widget, which sets field flags and the options of that kind.
 * Storing reads style, size and options back from a widget and writes them under its type. The two
 * directions meet only in the preferences, so the format strings and value positions used for
 * reading must agree with what is stored.
 */
#include "forms/tools/authoring/editmode/new_field_defaults.h"

#include "forms/fields/appearance/fonts/font_aliases.h"
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/push_button/button_widget.h"
#include "forms/fields/support/type_defaults.h"
#include "forms/host/preferences/remembered_alerts.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/tables/atoms.h"
#include "forms/tools/authoring/properties/appearance_values.h"
#include "forms/tools/dialogs/properties/barcode/barcode_defaults.h"
#include "forms/tools/dialogs/properties/button/button_defaults.h"
#include "forms/tools/dialogs/properties/options/field_options.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"

namespace {

// Collects the changes in one value and writes it once, so flags that aren't listed keep their
// state. From flags 0101, turning 0001 off and 0010 on gives 0110.
void setFlagsTo(CPDField& field, std::initializer_list<std::pair<std::uint32_t, bool>> wanted)
{
    std::uint32_t flags = field.getFlags();
    for (const auto& [flag, on] : wanted)
        flags = on ? flags | flag : flags & ~flag;
    field.setFlags(CPDField::replaceFlags, flags);
}

void applyTypeOptions(CPDField& field, CWidget& widget, bool rightToLeft)
{
    const Atom type = field.getType();
    // Barcodes, marks and buttons are told by the class of the widget, text and choice fields by
    // the type atom.
    if (auto* barcode = dynamic_cast<CBarcodeWidget*>(&widget)) {
        auto& barcodeField = static_cast<CBarcodeField&>(field);
        const BarcodeOptions options = ReadBarcodeDefaults();
        barcodeField.setDataPrep(options.compress);
        barcode->setSymbology(options.symbology);
        barcode->setParameters(options.renderParams);
        // The guard is set up before the script is set and tested after it, so the field is
        // touched again only if the guard still holds.
        const FieldGuard guard{field};
        SetNewBarcodeFieldValueScript(barcodeField);
        if (guard)
            UpdateBarcodeNeedVersion(barcodeField);
    } else if (type == "Tx"_atom) {
        // Each letter of the format stands for one value, numbered from 0, so value 1 is the
        // number here. With nothing stored, the whole branch is skipped and even the right-to-left
        // flag stays as it was.
        if (const StoredDefault stored{type, "Tx", "bdbbbbb"}) {
            // Keeps the low two bits, so a stored number can't leave the range 0 to 3; a stored 6
            // becomes 2.
            widget.setAlignment(static_cast<std::uint32_t>(stored.get<std::int32_t>(1)) & 3);
            // Values 3 and 4 are stored as permissions but the flags forbid, so they are turned
            // round: a stored true clears the flag.
            setFlagsTo(field,
                {{flagMultiline, stored.get<bool>(0)}, {flagFileSelect, stored.get<bool>(2)},
                    {flagDoNotSpellCheck, !stored.get<bool>(3)},
                    {flagDoNotScroll, !stored.get<bool>(4)}, {flagComb, stored.get<bool>(5)},
                    {flagRichText, stored.get<bool>(6)}, {flagRightToLeft, rightToLeft}});
        }
    } else if (type == "ComboBox"_atom || type == "ListBox"_atom) {
        // Both choice types use the same entry name and are kept apart by the type.
        if (const StoredDefault stored{type, "Selection", "bbbbb"}) {
            setFlagsTo(field,
                {{flagMultiSelect, stored.get<bool>(0)}, {flagSort, stored.get<bool>(1)},
                    {flagEdit, stored.get<bool>(2)}, {flagDoNotSpellCheck, !stored.get<bool>(3)},
                    {flagCommitOnSelChange, stored.get<bool>(4)}, {flagRightToLeft, rightToLeft}});
            // No alignment is stored for choice fields; it follows the writing direction.
            widget.setAlignment(rightToLeft ? 2 : 0);
        }
    } else if (auto* mark = dynamic_cast<CChkBxBasedWidget*>(&widget)) {
        const bool isRadio = type == "RadioButton"_atom;
        // A radio button stores a flag before its style index, a check box the index alone, hence
        // position 1 or 0 below.
        if (const StoredDefault stored{type, Core.getAtomString(type), isRadio ? "bd" : "d"}) {
            mark->setStyleIndex(stored.get<std::int32_t>(isRadio ? 1 : 0));
            // A group that the button has joined stays as it is.
            if (isRadio && field.getWidgetCount() == 1)
                setFlagsTo(field, {{flagRadiosInUnison, stored.get<bool>(0)}});
        }
    } else if (auto* button = dynamic_cast<CButtonWidget*>(&widget)) {
        if (const StoredDefault stored{type, "Button", "ds"}) {
            button->setCaptionPosition(static_cast<std::uint16_t>(stored.get<std::int32_t>(0)));
            button->setHighlightMode(AtomFromText(stored.get<FormString>(1)));
            setFlagsTo(field, {{flagRightToLeft, rightToLeft}});
        }
    }
}

// Barcodes and buttons are found by class. For the rest, the readers are tried in turn, and the
// first that yields options decides what is stored.
void storeTypeOptions(CWidget& widget, Atom type, ViewDoc view)
{
    const PDAnnot annotation = widget.getAnnot();
    if (auto* barcode = dynamic_cast<CBarcodeWidget*>(&widget)) {
        SaveBarcodeDefaults(ReadBarcodeOptions(*barcode));
        SaveBarcodeValueDefaults(static_cast<CBarcodeField&>(*widget.getField()));
    } else if (auto* button = dynamic_cast<CButtonWidget*>(&widget)) {
        SaveButtonPropertyDefaults(button->getHighlightMode(), button->getCaptionPosition());
    } else if (const auto text = ReadTextFieldOptions(annotation, view)) {
        StoreTextFieldDefaults(*text);
    } else if (const auto choice = ReadChoiceFieldOptions(annotation, view)) {
        StoreChoiceFieldDefaults(type, *choice);
    } else if (const auto check = ReadCheckFieldOptions(annotation, view)) {
        StoreCheckFieldDefaults(type, *check);
    }
}

// The height is kept as a negative number.
void storeSize(CWidget& widget, Atom type)
{
    // Coordinates are fixed-point numbers, so the differences are divided by the fixed-point one
    // to get plain units.
    const FixedRect rect = PDModel.getAnnotRect(widget.getAnnot());
    double width = (rect.right - rect.left) / double{fixedOne};
    double height = (rect.top - rect.bottom) / double{fixedOne};
    // A quarter turn exchanges the sides of the rectangle. At a rotation of 270, a rectangle 20
    // wide and 100 high is stored as width 100 and height -20.
    if (widget.getRotation() % 180 == 90)
        std::swap(width, height);
    WritePref(TypeDefaultsSection(type).c_str(), "WidgetSize", {width, -height});
}

}

void ApplyNewFieldDefaults(CPDField& field, CWidget& widget)
{
    const Atom type = field.getType();
    WidgetStyle style = ReadTypeAppearanceDefaults(type);
    // The size that suits the language stands in only where no text size is stored; check boxes
    // and radio buttons keep the one just read.
    if (!dynamic_cast<CChkBxBasedWidget*>(&widget) && !StoredDefault{type, "TextSize", "x"})
        style.text.fontSize = GetDefaultTextSizeForUILanguage();
    widget.setBorderColor(style.borderColor);
    widget.setBackgroundColor(style.fillColor);
    widget.setBorderStyle(style.border);
    // The mask limits the change to text colour, font and size; the other text attributes in the
    // style are not applied here.
    widget.setTextAttributes(style.text, maskFillColor | maskFont | maskFontSize);
    if (StoredDefault{type, "NativeDigits", "d"})
        widget.setNativeZeroDigit(style.text.nativeZeroDigit);
    // Only the lowest bit gives the direction: 3 passes true, 2 passes false.
    applyTypeOptions(field, widget, style.text.rightToLeftOptions & 1);
}

void StoreAsNewFieldDefaults(CWidget& widget)
{
    const Atom type = widget.getField()->getType();
    const ViewDoc view = FindViewDocForDoc(widget.getDocument());
    WidgetStyle style;
    ReadWidgetStyle(view, widget.getAnnot(), style);
    StoreColorDefault(type, "BorderColor", style.borderColor);
    StoreColorDefault(type, "BkgndColor", style.fillColor);
    StoreColorDefault(type, "TextColor", style.text.fillColor);
    StoreBorderDefault(type, style.border);
    StoreNativeDigitsDefault(type, style.text.nativeZeroDigit);
    // With a font name that isn't known, the font stored earlier stays the default.
    if (IsKnownFontName(style.text.font))
        StoreTextFontDefault(type, style.text.font);
    StoreTextSizeDefault(type, style.text.fontSize);
    StoreAPOptionsDefault(type, style.text.rightToLeftOptions);
    storeSize(widget, type);
    storeTypeOptions(widget, type, view);
}
