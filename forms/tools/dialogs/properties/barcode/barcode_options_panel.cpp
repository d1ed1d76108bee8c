/*
 * Edits the symbology, compression and encoding parameters of the selected barcode widgets. The
 * first widget is read into options_, and its symbology decides which parameter sets the list of
 * decode conditions offers. That list and entrySets_ are filled in step, so a list index finds its
 * set, with the custom one at the end. Edits go through editBarcodes to each selected barcode
 * widget, after which the options are usually read again and the parameter table redrawn. The list
 * must be filled after options_ is set and before an entry is selected or shown.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/fields/kinds/barcode/paramsets/manage_params_dialog.h"
#include "forms/fields/kinds/barcode/paramsets/params_editors.h"
#include "forms/fields/kinds/barcode/paramsets/pma_pref.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/toolkit_items.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/tools/dialogs/properties/barcode/barcode_defaults.h"
#include "forms/util/pdf/own_entries.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/as_extra.h"

#include <algorithm>

namespace {

// Without what names or describes the set, and what the encoder finds out itself.
CAS::Cab ReduceToRenderParams(CAS::Cab set)
{
    set.ensure();
    // Two sets that encode alike must compare equal even if their names differ, so such keys are
    // taken out before the comparison.
    for (const CabEntry& entry : ListCabEntries(set.handle()))
        if (IsReservedBarcodeKey(Core.atomFromString(entry.key.c_str()))
            || entry.key == "nCodeWordCol" || entry.key == "nCodeWordRow")
            set.removeKey(entry.key);
    return set;
}

using SetPredicate = std::function<bool(const CAS::Cab& set)>;

SetPredicate MatchByName(CAS::Text name)
{
    // The name is held by value because callers refill the list between making the predicate and
    // using it.
    return [name](const CAS::Cab& set) { return set.getText("Name").compare(name) == 0; };
}

SetPredicate MatchByRenderParams(const CAS::Cab& params)
{
    // The wanted side is reduced once, when the predicate is made, and each candidate when it is
    // compared.
    return [wanted = ReduceToRenderParams(params)](
               const CAS::Cab& set) { return ReduceToRenderParams(set).equals(wanted.handle()); };
}

class CPropsOptionsBarcode final : public CFieldPropertyPanel {
public:
    CPropsOptionsBarcode()
        : CFieldPropertyPanel(
            {"PPOptionsBarcode", IDS_TAB_BARCODE, 7220, "PI_Forms_OptionsBarcode"})
    {
        CSymbologyDispatcher::buildReservedSets(builtInSets_);
    }

private:
    void initItems() override;
    void loadFromWidgets() override;
    void onItemChanged(ItemId id) override;

    bool readOptionsFromWidgets();
    void fillDecodeConditions();
    bool appendSets(const CAS::Cab& collection);
    bool selectEntry(const SetPredicate& matches);
    void selectEntryOrCustom(const SetPredicate& matches);
    // Refers into entrySets_, so the result must not be kept across fillDecodeConditions. Callers
    // compare its address with that of the last element to recognise the custom entry.
    const CAS::Cab& selectedSet() const;
    void showParams();
    void warnCompression();
    void changeSymbology(Atom symbology);
    void runCustomParams();
    void editBarcodes(const std::function<void(CBarcodeField&, CBarcodeWidget&)>& edit);
    void applyParams(const CAS::Cab& set);

    CAS::Cab builtInSets_;
    BarcodeOptions options_; // of the first widget; an unknown symbology is none
    // One for each entry of the decode conditions, and no cabinet for a separator. The last is the
    // custom one.
    std::vector<CAS::Cab> entrySets_;
};

void CPropsOptionsBarcode::initItems()
{
    // An entry's index is its symbology's position in getSymbologies, which loading and
    // onItemChanged both rely on.
    for (const Atom symbology : CSymbologyDispatcher::getSymbologies())
        addListEntries("symb"_id, {CSymbologyDispatcher::getDisplayNameId(symbology)});
    const CUITMultiColumnListView list{getItem("prms"_id)};
    const KWTRect bounds = UITCORE.getItemBounds(list);
    // The two visible columns share the width: a list 204 wide gives 100 to each. The row number
    // goes into a first column of width 0.
    const std::int32_t half = (bounds.right - bounds.left) / 2 - 2;
    for (const auto& [title, width] : {std::pair{IDS_BARCODE_SYMB_PARAM, 0},
             {IDS_BARCODE_SYMB_PARAM, half}, {IDS_BARCODE_SYMB_VAL, half}})
        UITCORE.addListColumn(
            list, CopyTextObjectToHostString(MakeUIStringText(title).handle()).c_str(), width);
    UITCORE.setItemEnabled(list, false);
    trackItems({"symb"_id, "comp"_id, "dcnd"_id, "dcst"_id});
}

bool CPropsOptionsBarcode::readOptionsFromWidgets()
{
    // True when the host raised no error. A first widget that is no barcode also counts as read,
    // but with empty options.
    return !tryHost([&] {
        auto* widget
            = dynamic_cast<CBarcodeWidget*>(GetWidgetFromAnnot(widgets.front(), getDocument()));
        options_ = widget ? ReadBarcodeOptions(*widget) : BarcodeOptions{};
        // Swaps the widget's atom for the one the dispatcher lists, so that later searches and
        // comparisons by atom work.
        if (options_.symbology != Atom::none)
            options_.symbology = CSymbologyDispatcher::findSymbology(
                CAS::Text::fromBytes(Core.getAtomString(options_.symbology)));
    });
}

void CPropsOptionsBarcode::loadFromWidgets()
{
    // If this fails on the first load, entrySets_ stays empty, which is what onItemChanged tests
    // for.
    if (!readOptionsFromWidgets())
        return;
    const auto symbologies = CSymbologyDispatcher::getSymbologies();
    // A symbology that isn't found gives the number of symbologies, which is no entry's index.
    selectListEntry("symb"_id,
        static_cast<std::int32_t>(
            std::ranges::find(symbologies, options_.symbology) - symbologies.begin()));
    setItemChecked("comp"_id, options_.compress == CBarcodeField::compressData);
    fillDecodeConditions();
    // Picks the first listed set that encodes like the widget's parameters, and the custom entry
    // when there is none. It has to precede showParams, which reads the selection.
    selectEntryOrCustom(MatchByRenderParams(options_.renderParams));
    showParams();
}

void CPropsOptionsBarcode::fillDecodeConditions()
{
    const DialogItem list = getItem("dcnd"_id);
    ClearListItem(list);
    // Cleared along with the list, since the two are matched by index alone.
    entrySets_.clear();
    for (const CAS::Cab& collection : {builtInSets_, CPMAPref{}.getUserParamSets()})
        if (appendSets(collection)) {
            AddSeparatorEntry(list);
            // The separator takes up an index too, so it needs an empty element. With three
            // built-in sets and no user sets that fit, the sets are at 0 to 2, the separator at 3
            // and the custom entry at 4.
            entrySets_.emplace_back();
        }

    // Added even when no set fits, so after a fill entrySets_ is not empty and back() can be used.
    CAS::Cab& custom = entrySets_.emplace_back(options_.renderParams);
    custom.putText("Name", MakeUIStringText(IDS_BARCODE_DCND_CUSTOM));
    custom.putText("Description", MakeUIStringText(IDS_BARCODE_DESC_CUSTOM));
    addListEntries("dcnd"_id, {IDS_BARCODE_DCND_CUSTOM});
}

// Whether it has any for the symbology.
bool CPropsOptionsBarcode::appendSets(const CAS::Cab& collection)
{
    // Without a known symbology no set can fit, and the list ends up with the custom entry alone.
    if (!collection.handle() || options_.symbology == Atom::none)
        return false;
    const std::size_t before = entrySets_.size();
    for (const CabEntry& entry : ListCabEntries(collection.handle()))
        if (const CAS::Cab set = collection.getCab(entry.key); set.handle()
            && SymbologyTextMatchesAtom(set.getText("Symbology"), options_.symbology)) {
            // The list entry and the element after it must be added together, or later indexes
            // would point at the wrong set.
            AddListEntry(getItem("dcnd"_id), set.getTextHandle("Name"));
            entrySets_.push_back(set);
        }
    return entrySets_.size() > before;
}

// Never the custom one.
bool CPropsOptionsBarcode::selectEntry(const SetPredicate& matches)
{
    // Written as i + 1 because size() - 1 would wrap round on an empty vector. Separators are
    // stepped over, as they have no handle to match.
    for (std::size_t i = 0; i + 1 < entrySets_.size(); ++i)
        if (entrySets_[i].handle() && matches(entrySets_[i])) {
            SelectListEntryByIndex(getItem("dcnd"_id), static_cast<std::int32_t>(i));
            return true;
        }
    return false;
}

void CPropsOptionsBarcode::selectEntryOrCustom(const SetPredicate& matches)
{
    if (!selectEntry(matches))
        SelectListEntryByIndex(
            getItem("dcnd"_id), static_cast<std::int32_t>(entrySets_.size()) - 1);
}

const CAS::Cab& CPropsOptionsBarcode::selectedSet() const
{
    const std::int32_t index = getSelectedListIndex("dcnd"_id);
    // No selection counts as the custom entry. entrySets_ must not be empty here.
    return index < 0 ? entrySets_.back() : entrySets_[static_cast<std::size_t>(index)];
}

void CPropsOptionsBarcode::showParams()
{
    // Takes the entry's text from the list, so the selection must already be up to date.
    setItemText("clst"_id,
        CAS::Text::concat(MakeUIStringText(IDS_BARCODE_CLUST_SETTINGS), getItemText("dcnd"_id)));
    const CAS::Text description = selectedSet().getText("Description");
    setItemText("desc"_id, description);
    UITCORE.setItemVisible(getItem("bulb"_id), !description.isEmpty());

    const DialogItem list = getItem("prms"_id);
    UITCORE.removeAllRows(list);
    // For an unknown symbology the condition items are disabled and the table stays empty.
    const bool isKnown = options_.symbology != Atom::none;
    enableItems({"dcnd"_id, "dcst"_id}, isKnown);
    std::vector<ParamRow> rows;
    // The rows describe the widget's parameters in options_ and not the selected set, so a change
    // has to be read back before it appears here.
    if (isKnown)
        CSymbologyDispatcher::describeParams(options_.symbology, options_.renderParams, rows);
    for (const ParamRow& row : rows) {
        const ListEntry entry = UITCORE.newEntry(list);
        std::int32_t column = 0;
        // The order of the cells has to match the columns added in initItems: number, label,
        // value.
        for (const CAS::Text& cell : {CAS::Text::fromInt(row.number), row.label, row.value})
            UITCORE.setListCellText(
                entry, column++, CopyTextObjectToHostString(cell.handle()).c_str());
    }
}

void CPropsOptionsBarcode::warnCompression()
{
    // Conditions are recognised by the text shown in the list, so a user's set with the same name
    // counts as well.
    const auto isChosen = [&](std::int32_t name) {
        return getItemText("dcnd"_id).compare(MakeUIStringText(name)) == 0;
    };
    if (isItemChecked("comp"_id)
        && (isChosen(IDS_BARCODE_DCND_HANDHELD) || isChosen(IDS_BARCODE_DCND_DOCHANDHELD)))
        ShowAlertOnceByCode(viewDocument, IDS_BARCODE_COMPRESS_HANDHELD_WARN,
            "pmaHandHeldCompressSkipWarning", true, warningIcon);
}

void CPropsOptionsBarcode::onItemChanged(ItemId id)
{
    if (entrySets_.empty()) // nothing could be read
        return;
    // Cases that break go on to read the widget again and redraw the table. Those that return
    // either change nothing in the table or, like runCustomParams, reload by themselves.
    switch (id) {
    case "comp"_id:
        warnCompression();
        return editBarcodes([compress = isItemChecked(id)](CBarcodeField& field, CBarcodeWidget&) {
            field.setDataPrep(compress);
        });
    case "dcnd"_id:
        warnCompression();
        // Compares addresses, not contents: a listed set may hold the same parameters as the
        // custom entry without being it.
        if (&selectedSet() == &entrySets_.back())
            return runCustomParams();
        applyParams(selectedSet());
        break;
    case "dcst"_id:
        return runCustomParams();
    case "mng1"_id: {
        // The name is taken before the dialog, as the refill clears the list. If the set was
        // renamed or deleted there, the custom entry is selected, and the widgets are left alone.
        const SetPredicate sameName = MatchByName(getItemText("dcnd"_id));
        CPMAPref preferences;
        RunManageParamsDialog(preferences);
        fillDecodeConditions();
        selectEntryOrCustom(sameName);
        break;
    }
    case "symb"_id:
        if (const auto index = takeListChoice(id))
            changeSymbology(
                CSymbologyDispatcher::getSymbologies()[static_cast<std::size_t>(*index)]);
        break;
    default:
        return;
    }
    // applyParams changes only the widgets, so options_ is brought up to date here before the
    // table is drawn from it.
    readOptionsFromWidgets();
    showParams();
}

// The decode condition of the same name stays, where the new symbology has one.
void CPropsOptionsBarcode::changeSymbology(Atom symbology)
{
    // Choosing the same symbology again must not replace the widgets' parameters with those of the
    // selected entry.
    if (symbology == options_.symbology)
        return;
    const SetPredicate sameName = MatchByName(getItemText("dcnd"_id));
    // Has to be set before the refill, because appendSets filters by it.
    options_.symbology = symbology;
    fillDecodeConditions();
    // Entry 0 is the first set that fits the new symbology, or the custom entry if none does.
    if (!selectEntry(sameName))
        SelectListEntryByIndex(getItem("dcnd"_id), 0);
    editBarcodes([&](CBarcodeField&, CBarcodeWidget& widget) {
        widget.setSymbology(symbology);
        widget.setParameters(selectedSet());
    });
    if (auto* field = dynamic_cast<CBarcodeField*>(getFirstField()))
        UpdateBarcodeNeedVersion(*field);
}

// Afterwards the list shows what the widget has, also when the person cancelled.
void CPropsOptionsBarcode::runCustomParams()
{
    const bool isCustom = &selectedSet() == &entrySets_.back();
    // A listed set serves as the dialog's starting point, so choosing custom settings from there
    // refines that set; the custom entry starts from the widget's own parameters.
    const auto dialog = CSymbologyDispatcher::createCustomParamsDialog(
        options_.symbology, isCustom ? options_.renderParams : selectedSet());
    if (dialog->runModal() == okItemId) {
        CAS::Cab params = options_.renderParams;
        ASExtra.copyCabInto(params.handle(), dialog->getParams().handle());
        applyParams(params);
    }
    // The entry is chosen anew by content: parameters entered by hand that equal those of a listed
    // set select that set instead of the custom entry.
    loadFromWidgets();
}

void CPropsOptionsBarcode::applyParams(const CAS::Cab& set)
{
    editBarcodes([&](CBarcodeField&, CBarcodeWidget& widget) { widget.setParameters(set); });
}

void CPropsOptionsBarcode::editBarcodes(
    const std::function<void(CBarcodeField&, CBarcodeWidget&)>& edit)
{
    applyToWidgets([&](CPDField& field, CWidget& widget) {
        // Other widgets in the selection are passed over. The check on the widget also justifies
        // the cast of its field below.
        if (auto* barcode = dynamic_cast<CBarcodeWidget*>(&widget)) {
            // Must come before edit, so that the changes land in this widget's own dictionary.
            GetOwnDictEntry(widget.getAnnotDict(), "PMD"_atom); // others may share it
            edit(static_cast<CBarcodeField&>(field), *barcode);
            field.regenerateAppearances({}, false); // compression is the field's
        }
    });
}

}

std::unique_ptr<CFieldPropertyPanel> NewBarcodeOptionsPanel()
{
    return std::make_unique<CPropsOptionsBarcode>();
}
