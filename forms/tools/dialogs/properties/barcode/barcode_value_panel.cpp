/*
 * Keeps a barcode's Calculate script in step with the encoding, fields and caption chosen on the
 * tab. The script is the only record of the encoding and the field list: loading detects both from
 * its text. Changes of encoding or fields, and an edited script, go through applyScript, which
 * builds the script from the items, shows the mode, saves and then calculates the value. The
 * caption is stored in the widget's PMD dictionary and is also the address in the XFDF script, so
 * changeCaption hands its write to applyScript as an extra edit.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/tools/dialogs/properties/barcode/barcode_defaults.h"
#include "forms/tools/dialogs/properties/barcode/value_script.h"
#include "forms/tools/dialogs/properties/scripts/script_panel.h"
#include "forms/util/pdf/own_entries.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

namespace {

class CPropsBarcodeValue final : public CPropsScriptData {
public:
    CPropsBarcodeValue()
        : CPropsScriptData({"PPBarcodeValue", IDS_TAB_VALUE, 7230, "PI_Forms_BarcodeValue"})
    {
    }

private:
    void initItems() override;
    void loadFromWidgets() override;
    void onItemChanged(ItemId id) override;

    CosObj getDescription() const; // of the first widget's symbol
    CAS::Text readCaption() const;
    BarcodeEncoding modeFromItems() const;
    void showMode(BarcodeEncoding mode);
    void applyScript(const Edit& edit = nullptr);
    void changeCaption();

    CAS::Text caption_;
};

void CPropsBarcodeValue::initItems()
{
    CPropsScriptData::initItems();
    trackItems({"bfld"_id, "capt"_id});
    // modeFromItems and showMode rely on this order: entry 0 is XFDF, entry 1 is tab-delimited.
    addListEntries("pop1"_id, {IDS_BARCODE_VALUE_STANDARD, IDS_BARCODE_VALUE_TABDELIMITED});
    selectListEntry("pop1"_id, 0);
    setItemText("desc"_id, MakeUIStringText(IDS_BARCODE_VALUE_CAPTDESC));
}

CosObj CPropsBarcodeValue::getDescription() const
{
    return Cos.getDictEntry(PDModel.getAnnotCosObj(widgets.front()), "PMD"_atom);
}

CAS::Text CPropsBarcodeValue::readCaption() const
{
    // An absent PMD, one that is no dictionary, and a Caption that is no string all read as an
    // empty caption.
    const auto caption = IsDict(getDescription())
        ? GetDictValueOfType(getDescription(), "Caption"_atom, CosKind::string)
        : std::nullopt;
    return caption ? CAS::Text::fromCosObject(*caption) : CAS::Text{};
}

void CPropsBarcodeValue::loadFromWidgets()
{
    CPropsScriptData::loadFromWidgets();
    // A custom script that began as a generated one still has its list, for the way back.
    fieldNames = ReadBarcodeScriptFields(scripts.calculate.units());
    // Must follow the reading of the names, since it displays them for a generated script.
    showMode(DetectBarcodeValueMode(scripts.calculate.units()));
    caption_ = readCaption();
    setItemText("capt"_id, caption_);
}

BarcodeEncoding CPropsBarcodeValue::modeFromItems() const
{
    // The order of the tests matters: bfld counts only for entry 1, because it can be checked,
    // though disabled, while XFDF is chosen.
    if (!isItemChecked("rad2"_id))
        return BarcodeEncoding::custom;
    if (getSelectedListIndex("pop1"_id) == 0)
        return BarcodeEncoding::xfdf;
    return isItemChecked("bfld"_id) ? BarcodeEncoding::namesAndValues : BarcodeEncoding::values;
}

void CPropsBarcodeValue::showMode(BarcodeEncoding mode)
{
    const bool isCustom = mode == BarcodeEncoding::custom;
    setItemChecked(isCustom ? "rad3"_id : "rad2"_id, true);
    enableItems({"edit"_id, "java"_id}, isCustom);
    enableItems({"pop1"_id, "yes2"_id, "pick"_id, "flds"_id}, !isCustom);
    enableItem("bfld"_id, !isCustom && mode != BarcodeEncoding::xfdf);
    setItemText("java"_id, isCustom ? scripts.calculate : CAS::Text{});
    // Leaves pop1 and bfld alone, so that rad2 can lead back to the encoding they still show.
    if (isCustom)
        return setItemText("flds"_id, {});
    selectListEntry("pop1"_id, mode == BarcodeEncoding::xfdf ? 0 : 1);
    // Checked for XFDF too. Someone who goes from values to XFDF and then to entry 1 therefore
    // gets namesAndValues.
    setItemChecked("bfld"_id, mode != BarcodeEncoding::values);
    showFieldNames();
}

void CPropsBarcodeValue::applyScript(const Edit& edit)
{
    // Taken once, before showMode changes the items it is read from.
    const BarcodeEncoding mode = modeFromItems();
    // The present script goes in as the base for a custom one. The result is a new string, so
    // replacing the script it was made from is no problem.
    scripts.calculate.setFromUnicode(BuildBarcodeValueScript(mode,
        mode == BarcodeEncoding::custom ? std::vector<FormString>{} : getExistingFieldNames(),
        caption_.units(), scripts.calculate.units()));
    showMode(mode);
    // Has to live to the end of the function, so that the saved script, the extra edit and the
    // calculated value all fall within one step.
    const ValueStep step{viewDocument, ValueStep::command};
    saveScripts(edit);
    if (auto* field = dynamic_cast<CBarcodeField*>(getFirstField()))
        UpdateBarcodeNeedVersion(*field);
    if (CPDField* field = getFirstField()) // scripts may have deleted it
        RunOwnCalculation(*field);
}

void CPropsBarcodeValue::changeCaption()
{
    caption_ = getItemText("capt"_id);
    // Compares with the stored caption, as caption_ already has the new one. Without a description
    // there is nowhere to store it, and an unchanged text must not cause a step to undo.
    if (!IsDict(getDescription()) || caption_.units() == readCaption().units())
        return;
    applyScript([&](CPDField&, CWidget& widget) {
        const std::string_view bytes = caption_.getBytes(CAS::TextFormat::pdf);
        // Several widgets may share one PMD dictionary. Writing to the widget's own keeps the
        // others' captions as they are.
        const CosObj description = GetOwnDictEntry(widget.getAnnotDict(), "PMD"_atom);
        // The length goes along because text in PDF form may be UTF-16 and contain zero bytes.
        Cos.putDictEntry(description, "Caption"_atom,
            Cos.newString(Cos.getObjectDoc(description), false, bytes.data(),
                static_cast<std::int32_t>(bytes.size())));
    });
    // Tab-delimited and custom scripts do not take up the caption, so the value may come out the
    // same and the new caption still has to be drawn.
    if (CPDField* field = getFirstField())
        field->regenerateAppearances({}, false);
}

void CPropsBarcodeValue::onItemChanged(ItemId id)
{
    switch (id) {
    case "capt"_id:
        return changeCaption();
    case "edit"_id:
        // A cancelled editor leaves the script alone. After a change applyScript runs in custom
        // mode, as this item is enabled only there.
        if (editScript(scripts.calculate, "java"_id, true))
            applyScript();
        return;
    case "pick"_id:
        if (pickFields(CPropsSelFieldsDialog::encode, IDS_FIELD_SELECT, IDS_SELECT_CALC, true))
            applyScript();
        return;
    case "bfld"_id:
    case "pop1"_id:
    case "rad2"_id:
    case "rad3"_id:
        return applyScript();
    }
}

}

std::unique_ptr<CFieldPropertyPanel> NewBarcodeValuePanel()
{
    return std::make_unique<CPropsBarcodeValue>();
}
