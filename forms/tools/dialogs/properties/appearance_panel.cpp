/*
 * Shows and edits the looks of the selected form widgets: colours, border, font, text size, digits
 * and direction. Loading gathers the widgets' values into values_, with a flag for each property
 * that tells whether the widgets agree on it, and the items are filled from both. A change goes
 * the other way: one item is read, a writer of Values is applied to the widgets, and the panel
 * reloads from them, so it shows what they hold and not what was asked for. Colours take the same
 * path but start in the picker's callback, not in onItemChanged.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/base/field.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/dialogs/font_name_widget.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_language.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/authoring/properties/appearance_values.h"
#include "forms/util/screen/page_drawing.h"
#include "forms/util/strings/digit_sets.h"
#include "pellumo/api/color_picker.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

using Values = CPropUtilsAppearance;

// The host's string for the support of a language that is missing; 0 for other errors.
std::int32_t messageOfFontError(std::int32_t error)
{
    // Only the low 16 bits of an error are compared with the first numbers; the second is the
    // string's index. An error of 0x20010050 is cut to 0x50, which is 80, and gives 23.
    constexpr std::pair<std::int32_t, std::int32_t> messages[]
        = {{80, 23}, {81, 22}, {82, 24}, {83, 21}, {120, 25}};
    for (const auto& [code, message] : messages)
        if (code == (error & 0xFFFF))
            return message;
    return 0;
}

class CPropsAppearance : public CFieldPropertyPanel {
public:
    CPropsAppearance()
        : CFieldPropertyPanel({"PPAppearance", IDS_PANEL_APPEARANCE, 7000, "PI_Forms_Appearance"})
    {
    }

private:
    void initItems() override;
    void loadFromWidgets() override;
    void onItemChanged(ItemId id) override;

    // Value is deduced from the writer alone, because type_identity_t shuts the second parameter
    // out of deduction. That is what lets callers pass a braced list for a border style.
    template <class Value>
    void write(void (*writer)(CWidget&, Value), std::type_identity_t<Value> value)
    {
        applyToWidgets([&](CPDField&, CWidget& widget) { writer(widget, value); });
        // Without this values_ would still describe the widgets before the change. An error raised
        // while writing skips it, so takeFont reloads by itself when it fails.
        reload();
    }
    template <auto writer> void makeColorControl(ItemId id);
    void showColor(ItemId id, const ColorSpec& color, bool agreed);
    bool showsNegativesInRed() const;
    Atom findTypeWithFixedText() const;
    void takeFont();
    void takeSize();

    Values values_;
    std::unique_ptr<CKWTFontNameWidget> fontControl_;
};

template <auto writer> void CPropsAppearance::makeColorControl(ItemId id)
{
    // A host callback can capture nothing, so the writer comes in as a template argument and the
    // panel as client data.
    constexpr auto picked = [](const HostColor& color, void* panel) {
        static_cast<CPropsAppearance*>(panel)->write(writer, FromHostColor(color));
    };
    // The record carries a bare pointer to the panel, which must therefore outlive every call the
    // picker makes.
    const ColorPickerRecord record{
        .item = getItem(id), .picked = hostCallback<picked>(), .clientData = this};
    PeluViewUserInterface.newColorPicker(&record);
}

void CPropsAppearance::initItems()
{
    makeColorControl<Values::writeFillColor>("back"_id);
    makeColorControl<Values::writeBorderColor>("brdr"_id);
    makeColorControl<Values::writeTextColor>("text"_id);
    // The order is part of the logic: an entry's index is cast to the border style and back, so a
    // new or moved entry has to match the style's number.
    addListEntries("styl"_id,
        {IDS_STYLE_SOLID, IDS_STYLE_DASHED, IDS_STYLE_BEVELED, IDS_STYLE_INSET,
            IDS_STYLE_UNDERLINED});
    // Index plus one is the width written, so medium, at index 1, writes 2.
    addListEntries("wdth"_id, {IDS_WIDTH_THIN, IDS_WIDTH_MEDIUM, IDS_WIDTH_THICK});
    using enum CFontNameWidget::Flags;
    // The blank entry is needed by loadFromWidgets, which selects it when the widgets have
    // different fonts.
    fontControl_ = std::make_unique<CKWTFontNameWidget>(getItem("font"_id),
        withStandardFonts | withSystemFonts | withBlankEntry | withUnlistedEntry, nullptr);
    // The size of ten and a half is offered only in the Japanese user interface.
    for (const std::int32_t size : Values::sizeList)
        if (size != IDS_TENANDHALF || IsUILanguageJapanese())
            addListEntries("size"_id, {size});
    // Entries follow the order of digitSets, since the chosen index is later used to look up the
    // set's zero digit.
    for (const CAS::Text& digits : values_.digitSets)
        AddListEntry(getItem("digi"_id), digits.handle());
    // The colour items have no case in onItemChanged; their pickers' callbacks do the writing.
    trackItems({"bdcl"_id, "brdr"_id, "wdth"_id, "styl"_id, "back"_id, "txcl"_id, "text"_id,
        "size"_id, "font"_id, "digi"_id, "pltr"_id, "prtl"_id});
}

void CPropsAppearance::showColor(ItemId id, const ColorSpec& color, bool agreed)
{
    const HostColor shown
        = color.isSpace(ColorSpec::transparent) ? HostColor{noColorSpace} : ToHostColor(color);
    // Three states are told apart: a common colour, a common lack of colour (noColorSpace), and no
    // agreement, which is passed as a null pointer.
    PeluViewUserInterface.setColorPickerColor(getItem(id), agreed ? &shown : nullptr);
}

// The format script of such a field sets the colour itself.
bool CPropsAppearance::showsNegativesInRed() const
{
    // Only the first field's scripts are looked at, even when several fields are selected.
    const FieldScripts scripts = LoadFieldScripts(getFirstField());
    return scripts.category == "Number"_atom && ParseNumberFormatScript(scripts).isRed();
}

// Marks have no choice of font, and signatures none of size. The first such field decides.
Atom CPropsAppearance::findTypeWithFixedText() const
{
    // Annotations without a field are passed over. With a text field and a check box selected, the
    // result is the check box's type, so the font is locked for both.
    for (const PDAnnot annotation : widgets)
        if (const CPDField* field = GetFieldFromAnnot(annotation, getDocument()))
            if (const Atom type = field->getType();
                type == "CheckBox"_atom || type == "RadioButton"_atom || type == "Sig"_atom)
                return type;
    return Atom::none;
}

void CPropsAppearance::loadFromWidgets()
{
    // When nothing can be loaded, the items stay as they are.
    if (!values_.loadFromWidgets(viewDocument, widgets))
        return;
    const Values::Agreement& agreed = values_.agreed;
    showColor("brdr"_id, values_.borderColor, agreed.borderColor);
    showColor("back"_id, values_.fillColor, agreed.fillColor);
    selectListEntry("styl"_id, static_cast<std::int32_t>(values_.border.style), agreed.borderStyle);
    // Widths outside the three entries go to the nearest one: 0 becomes 1 and selects index 0,
    // while 5 becomes 3 and selects index 2.
    selectListEntry("wdth"_id, std::clamp(values_.border.width, 1, 3) - 1, agreed.borderWidth);
    enableItems({"styl"_id, "wdth"_id}, values_.hasBorder() && agreed.hasBorder);
    showColor("text"_id, values_.text.fillColor, agreed.textColor);
    enableItem("text"_id, !showsNegativesInRed());

    const Atom fixedType = findTypeWithFixedText();
    const bool hasSize = fixedType != "Sig"_atom;
    // With no fixed type both are true. A check box gives a size but no font, and a signature a
    // font but no size.
    const bool hasFont = fixedType == Atom::none || !hasSize;
    fontControl_->setDocumentAndRefresh(PDModel.getCosDoc(getDocument()));
    if (agreed.font)
        fontControl_->selectFont(values_.text.font);
    else
        fontControl_->selectBlankEntry();
    enableItem("font"_id, hasFont);
    setItemText("size"_id, agreed.size ? Values::getSizeText(values_.text.fontSize) : mixedLabel);
    enableItem("size"_id, hasSize);

    for (const ItemId id : {"digl"_id, "digi"_id})
        UITCORE.setItemVisible(
            getItem(id), hasFont && PeluView.getBoolPref("Intl", "DigitsUI", false));
    selectListEntry("digi"_id,
        FindDigitSet(values_.digitSets, static_cast<char16_t>(values_.text.nativeZeroDigit)),
        agreed.nativeDigits);
    for (const ItemId id : {"pdir"_id, "pltr"_id, "prtl"_id})
        UITCORE.setItemVisible(
            getItem(id), hasSize && PeluView.getBoolPref("Intl", "RTLUI", false));
    // When the widgets disagree neither button is checked, so a mixed selection does not look like
    // left to right.
    setItemChecked("pltr"_id, agreed.direction && !values_.isRightToLeft());
    setItemChecked("prtl"_id, agreed.direction && values_.isRightToLeft());
}

void CPropsAppearance::onItemChanged(ItemId id)
{
    switch (id) {
    case "styl"_id:
        // The style is written with keepWidth, and the width below with keepStyle, so that
        // changing one leaves the other as each widget has it.
        if (const auto index = takeListChoice(id))
            write(Values::writeBorderStyle,
                {static_cast<std::uint32_t>(*index), BorderStyle::keepWidth});
        return;
    case "wdth"_id:
        if (const auto index = takeListChoice(id))
            write(Values::writeBorderStyle, {BorderStyle::keepStyle, *index + 1});
        return;
    case "font"_id:
        return takeFont();
    case "size"_id:
        return takeSize();
    case "pltr"_id:
    case "prtl"_id:
        // The value says whether the text runs right to left. Checking "prtl" compares true with
        // true and gives true; checking "pltr" compares true with false and gives false.
        return write(Values::writeDirection, isItemChecked(id) == (id == "prtl"_id));
    case "digi"_id:
        if (const auto index = takeListChoice(id))
            write(Values::writeNativeDigits, GetDigitSetZero(values_.digitSets, *index));
        return;
    }
}

void CPropsAppearance::takeFont()
{
    const Atom font = fontControl_->getEntryKey(fontControl_->getSelection());
    // The blank entry is no choice. The same font is skipped only when all widgets agree on it;
    // otherwise it is written, to bring the others in line.
    if (font == Atom::none || (values_.agreed.font && font == values_.text.font))
        return;
    const std::int32_t error = tryHost([&] { write(Values::writeFont, font); });
    if (!error)
        return;
    // Comes before the error is dealt with, so the list is back at the widgets' font whether an
    // alert follows or the error is raised again.
    reload();
    const std::int32_t messageId = messageOfFontError(error);
    if (!messageId)
        raiseHostError(error);
    const CAS::Text message;
    PeluViewUserInterface.getStringById(messageId, message.handle());
    ShowAlertWithText(CAVAlert::warning, AlertRecord::ok, message, true, viewDocument);
}

void CPropsAppearance::takeSize()
{
    const CAS::Text typed = getItemText("size"_id);
    if (typed.isEmpty())
        return;
    // Accepts a number or the user interface's own word for automatic size. Other text is replaced
    // by the widgets' size through the reload.
    if (isNumericText(typed) || typed.compare(MakeUIStringText(IDS_SIZE_AUTO)) == 0)
        write(Values::writeTextSize, Values::parseSizeText(typed));
    else
        reload();
}

}

std::unique_ptr<CFieldPropertyPanel> NewAppearancePanel()
{
    return std::make_unique<CPropsAppearance>();
}
