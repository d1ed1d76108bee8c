/*
 * Lets the user pick a format category for a field and set its options, with a live sample. For
 * each category there is a format type object that reads its items from the scripts, writes them
 * back and makes the sample; the panel chooses the current one by category_ and shows the items it
 * asks for. Option changes go from the items through the type into the scripts and are then saved.
 * A change of category takes a longer path: the new scripts are first tried on the field's present
 * values, and are saved only if those pass.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/formats/format_settings.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/dialogs/properties/scripts/format_types.h"
#include "forms/tools/dialogs/properties/scripts/value_checks.h"
#include "pellumo/api/eshft.h"

#include <algorithm>
#include <array>

namespace {

constexpr ItemId sampleItem = "stex"_id;
// showCategory() shows or hides exactly these items, and changes to them are tracked. An item that
// a format type lists in getItemIds() but that is absent here would never be switched with the
// category.
constexpr std::initializer_list<ItemId> categoryItems
    = {"c0s1"_id, "c0p1"_id, "c0s2"_id, "c0p2"_id, "c0s3"_id, "c0p3"_id, "c0s4"_id, "c0p4"_id,
        "c0c1"_id, "c0b1"_id, "c0b2"_id, "c1l1"_id, "c1e1"_id, "c2s1"_id, "c2b1"_id, "c2e1"_id,
        "c2s2"_id, "c2b2"_id, "c2e2"_id, "c3s1"_id, "c3e1"_id, "c3s2"_id, "c3s3"_id, "c3s4"_id,
        "c3e2"_id, "c3s5"_id, "c3s6"_id, "c3e3"_id, "c3s7"_id, "stet"_id, sampleItem};

// The message about an option that goes with no built-in format; 0 when the field has none.
std::int32_t getFormatConflict(CPDField& field)
{
    // The meaning of a flag bit depends on the field type, so the flags of other types are left
    // out and count as no conflict.
    const std::uint32_t flags = field.getType() == "Tx"_atom ? field.getFlags() : 0;
    return flags & flagMultiline ? IDS_ERROR_CANTFORMAT_TEXT_ML
        : flags & flagFileSelect ? IDS_ERROR_CANTFORMAT_TEXT_FS
        : flags & flagRichText   ? IDS_ERROR_CANTFORMAT_TEXT_RT
                                 : 0;
}

void tellOfRefusedValues(CPDField& field)
{
    constexpr int longestShown = 200;
    if (field.getType() != "Tx"_atom) {
        ShowFormsMessageAlert(IDS_ERROR_WRONGFORMAT_COMBO);
        return;
    }
    FormString value = field.getDVText(FormString::pdfText);
    // Long values are cut to 200 characters and line ends become spaces, so that the message stays
    // a readable size.
    value.keepChars(longestShown);
    CAS::Text shown = value.toText();
    shown.replace(CAS::Text::fromChar('\r'), CAS::Text::fromChar(' '));
    ShowFormsMessageAlert(IDS_ERROR_WRONGFORMAT_TEXT, shown.handle());
}

class CPropsFormat : public CFormatTab {
public:
    CPropsFormat()
        : CFormatTab({"PPFormat", IDS_TAB_FORMAT, 7030, "PI_Forms_Format"})
    {
    }

private:
    void initItems() override;
    void loadFromWidgets() override;
    void onItemChanged(ItemId id) override;
    void onItemTyped(ItemId id) override;

    CFormatType& current() const { return *formatTypes_[static_cast<std::size_t>(category_)]; }
    void showCategory();
    void updatePreview();
    static void drawSample(ItemEvent event);
    void changeCategory(FormatCategory category);
    bool acceptsValuesOf(CPDField& field, const FieldGuard& guard);
    bool findAcceptingFormat(CPDField& field, const FieldGuard& guard);
    void write(const Edit& sideEffect = nullptr);

    // Indexed by category number and filled by initItems(); current() must not be used before
    // that.
    std::array<std::unique_ptr<CFormatType>, formatCategoryCount> formatTypes_;
    FormatCategory category_ = FormatCategory::general;
    // Kept between updatePreview(), which makes it, and drawSample(), which may be called again
    // whenever the item is repainted.
    FormatSample sample_;
};

void CPropsFormat::initItems()
{
    constexpr std::int32_t mostDecimals = 10;
    // Added from 0 upwards so that an entry's index is the number of decimals itself; the format
    // types use it that way.
    for (std::int32_t decimals = 0; decimals <= mostDecimals; ++decimals)
        AddListEntry(getItem("c0p1"_id), CAS::Text::fromInt(decimals).handle());
    addListEntries("c0p2"_id,
        {IDS_PNFSS_MENU_COMMAPERIOD, IDS_PNFSS_MENU_PERIOD, IDS_PNFSS_MENU_PERIODCOMMA,
            IDS_PNFSS_MENU_COMMA, IDS_PNFSS_MENU_APOSTROPHEPERIOD});
    addListEntries("c0p4"_id,
        {IDS_PNFCSL_MENU_BEFORE_SPACE, IDS_PNFCSL_MENU_BEFORE, IDS_PNFCSL_MENU_AFTER_SPACE,
            IDS_PNFCSL_MENU_AFTER});
    // Entries are added in category order, so the list index and the category number are the same.
    // Leaving out secureMasked doesn't upset this, because it is the last category.
    for (std::int32_t i = 0; i < formatCategoryCount; ++i) {
        const FormatCategory category{i};
        formatTypes_[i] = NewFormatType(category, *this);
        if (category != FormatCategory::secureMasked) // only shown where a field has it
            addListEntries("type"_id, {GetFormatStrings(category).name});
    }
    UITCORE.setItemTextLimit(getItem("c3e1"_id), 1);
    UITCORE.setItemMinIntValue(getItem("c3e2"_id), 0);
    UITCORE.setItemMinIntValue(getItem("c3e3"_id), 0);
    // The panel is handed over as client data, since drawSample() is static and gets it back from
    // the event.
    UITCORE.setDrawProc(getItem(sampleItem), hostCallback<drawSample>(), this);
    trackItems({"type"_id, "dsc1"_id, "dsc3"_id, "clu0"_id, "clu2"_id});
    trackItems(categoryItems);
}

void CPropsFormat::loadFromWidgets()
{
    // Fills the scripts that the next two steps read: the category comes from them, and load()
    // parses them.
    CPropsScriptData::loadFromWidgets();
    category_ = FindFormatCategory(scripts.category);
    current().load();
    showCategory();
}

void CPropsFormat::showCategory()
{
    const FormatStrings strings = GetFormatStrings(category_);
    // Also puts the list back on the old category after a choice was turned down, as category_
    // hasn't changed then.
    selectListEntry("type"_id, static_cast<std::int32_t>(category_));
    SetItemTextFromResource(getItem("dsc3"_id), strings.description);
    SetItemTextFromResource(getItem("clu0"_id), strings.groupTitle);
    // Asked for anew on each call because the answer can depend on a selection: the list formats
    // add their pattern item when the last entry is picked.
    const std::vector<ItemId> shown = current().getItemIds();
    for (const ItemId id : categoryItems)
        UITCORE.setItemVisible(getItem(id), std::ranges::count(shown, id) > 0);
    updatePreview();
}

void CPropsFormat::updatePreview()
{
    // Emptied first, so that a disabled script engine or a failing sample leaves a blank and not
    // the sample of earlier settings.
    sample_ = {};
    if (ESHFT && ESHFT.isEngineEnabled())
        tryHost([&] { sample_ = current().makeSample(); });
    UITCORE.invalidateItem(getItem(sampleItem));
}

void CPropsFormat::drawSample(ItemEvent event)
{
    constexpr Fixed grey = fixedOne * 68 / 100;
    const auto& self = *static_cast<CPropsFormat*>(UITCORE.getEventClientData(event));
    const DrawContext context = UITCORE.getEventPort(event);
    PeluViewUserInterface.setDrawColor(context,
        UITCORE.isItemEnabled(self.getItem(sampleItem))
            ? HostColor{ColorSpec::rgb, {self.sample_.isRed ? fixedOne : 0}}
            : HostColor{ColorSpec::rgb, {grey, grey, grey}});
    PeluViewUserInterface.drawTextInRect(context, self.sample_.text.handle(),
        PeluViewUserInterface.getUIFont(12, 0), UITCORE.getEventRect(event).widened());
}

void CPropsFormat::onItemChanged(ItemId id)
{
    if (id == "type"_id)
        return changeCategory(FormatCategory{getSelectedListIndex(id)});
    // False means there is nothing to write yet, as when the entry for an own pattern has just
    // been picked. showCategory() still runs below, since the visible items may differ.
    if (current().onItemChanged(id)) {
        current().apply();
        write(current().getSideEffect(id));
    }
    showCategory();
}

void CPropsFormat::onItemTyped(ItemId id)
{
    // While a date or time pattern is being typed, only the sample follows it; the scripts are
    // written once the item reports a change.
    if (id == "c1e1"_id)
        updatePreview();
}

// The new scripts are tried before the field gets them, so a refusal leaves no trace.
void CPropsFormat::changeCategory(FormatCategory category)
{
    using enum FormatCategory;
    CPDField* field = getFirstField();
    if (!field || category == category_)
        return;
    // General and custom are exempt, because the conflict concerns built-in formats.
    if (const std::int32_t conflict = getFormatConflict(*field);
        conflict && category != general && category != custom) {
        ShowFormsMessageAlert(conflict);
        return showCategory();
    }

    // Trying the scripts can run code that affects the field itself, so the guard is asked again
    // after such a run, before the field is used.
    const FieldGuard guard{*field};
    loadScripts();
    // The validate script stays in place, as the options of a combo box are tried against it too.
    // With these two empty, load() gives the new category its starting settings.
    scripts.format = scripts.keystroke = {};
    // Must be set before current() is called, which would otherwise still return the old format
    // type.
    category_ = category;
    current().load();
    if (category == custom) // nothing is written until there is a script
        return showCategory();
    current().apply();
    if (category != number && category != percent && HasNumericFormat(scripts)
        && ClassifyRangeValidateScript(scripts) == ScriptKind::builtIn)
        scripts.validate = {};

    const bool accepted = findAcceptingFormat(*field, guard);
    if (!guard)
        return;
    if (!accepted) {
        tellOfRefusedValues(*field);
        // Replaces the tried scripts and category in the panel with what the field still has.
        return reload();
    }
    write();
    showCategory();
}

bool CPropsFormat::acceptsValuesOf(CPDField& field, const FieldGuard& guard)
{
    // A combo box has to pass with the display text of all its options, not just the chosen one.
    // The guard is checked before each script, and once it fails the answer is no.
    if (auto* combo = dynamic_cast<CComboField*>(&field))
        return std::ranges::all_of(
            combo->buildOptionList(FormString::pdfText).options, [&](const ChoiceOption& item) {
                return guard && PassesKeystrokeScript(item.display, scripts) && guard
                    && PassesValidateScript(item.display, scripts);
            });
    const FormString value = field.getDVText(FormString::pdfText);
    // An empty value fits any format. Otherwise a text field is judged by its keystroke script
    // alone.
    return value.isEmpty() || PassesKeystrokeScript(value, scripts);
}

// Looks for the first of the special formats that fits.
bool CPropsFormat::findAcceptingFormat(CPDField& field, const FieldGuard& guard)
{
    // The scripts already in place are tried first. A value that fits just kind 2 is refused by
    // them, then by kind 1, and accepted at kind 2, with load() moving the list along. The search
    // ends before the arbitrary mask, which needs a pattern from the user.
    for (std::int32_t next = 1; !acceptsValuesOf(field, guard); ++next) {
        if (!guard || category_ != FormatCategory::special
            || next == SpecialFormatSettings::arbitraryMask)
            return false;
        BuildSpecialFormatScripts(next, scripts);
        current().load();
    }
    return true;
}

void CPropsFormat::write(const Edit& sideEffect)
{
    // The scripts go first, because the appearances made next are to show the value in the new
    // format.
    saveScripts(sideEffect);
    applyToWidgets(
        [](CPDField& field, CWidget&) { field.regenerateAppearances({}, false); }, false);
}

}

std::unique_ptr<CFieldPropertyPanel> NewFormatPanel()
{
    return std::make_unique<CPropsFormat>();
}
