/*
 * Lists the built-in and the stored parameter sets in one table and carries out what its buttons
 * ask for. A click arrives in notify, goes through act to the method of that button, and ends in
 * updateButtons; host errors, canceled file choices and parse errors are dealt with in notify.
 * userSets_ is a working copy of the preferences: it is read again before a change, altered, then
 * written back and listed by saveUserSets. rows_ ties each list row to its set and has to be
 * rebuilt whenever the rows are.
 */
#include "forms/fields/kinds/barcode/paramsets/manage_params_dialog.h"

#include "forms/fields/kinds/barcode/paramsets/edit_param_set.h"
#include "forms/fields/kinds/barcode/paramsets/param_set_file.h"
#include "forms/fields/kinds/barcode/paramsets/param_set_parser.h"
#include "forms/fields/kinds/barcode/paramsets/symbology_dispatcher.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/toolkit_items.h"
#include "forms/host/preferences/remembered_alerts.h"
#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <map>

namespace {

CAS::Text dialogText(const std::string& name)
{
    return MakeUIStringTextByKey("$$$/Dialogs/ManageBarcodeParams/" + name);
}

CAS::Text reasonOf(CParamSetParser::Error::Code error)
{
    using Error = CParamSetParser::Error;
    switch (error) {
    case Error::unknownLocale:
        return dialogText("UnknownLocale");
    case Error::malformed:
        return dialogText("Malformed");
    case Error::unknownVersion:
        return dialogText("UnknownVersion");
    case Error::tooLarge:
        return dialogText("TooLarge");
    default:
        return dialogText("Unreadable");
    }
}

bool IsReservedSet(const CAS::Cab& set)
{
    return set.getBool("PMA_Reserved", false);
}

// Borrowed, up to the first value that is no set.
std::vector<CAS::Cab> setsOf(const CAS::Cab& collection)
{
    std::vector<CAS::Cab> sets;
    for (const CabEntry& entry : ListCabEntries(collection.handle())) {
        if (entry.type != CabType::cabinet)
            break;
        sets.push_back(collection.getCab(entry.key));
    }
    return sets;
}

std::vector<ParamSetId> idsOf(const CAS::Cab& collection)
{
    const std::vector<CAS::Cab> sets = setsOf(collection);
    return {sets.begin(), sets.end()};
}

bool containsSet(const CAS::Cab& collection, const ParamSetId& id)
{
    // An id without a name matches nothing, so importSet appends such a set without asking.
    return !id.name.isEmpty()
        && std::ranges::any_of(idsOf(collection), [&](const ParamSetId& other) {
               return other.name.compare(id.name) == 0
                   && TextsMatchNormalized(other.symbology, id.symbology);
           });
}

std::u16string shown(const CAS::Text& text)
{
    return CopyTextObjectToHostString(text.handle());
}

class CManageParamsDialog : public CPeluKWTDialog {
public:
    static constexpr std::uint32_t dialogId = 9030;

    explicit CManageParamsDialog(CPMAPref& preferences)
        : preferences_(preferences)
        , userSets_(preferences.getUserParamSets())
    {
        CSymbologyDispatcher::buildReservedSets(reservedSets_);
    }

    void initItems() override
    {
        // Widths are given for a scale factor of 1, and the cast cuts off fractions: at 1.25 the
        // 200 becomes 250 and the 100 becomes 125.
        const auto addColumn = [&](UIStringId title, int width) {
            UITCORE.addListColumn(list(), shown(MakeUIStringText(title)).c_str(),
                static_cast<std::int32_t>(width * PeluViewUserInterface.getScaleFactor()));
        };
        addColumn(IDS_MANAGEBARCODE_COL_NAME, 200);
        addColumn(IDS_MANAGEBARCODE_COL_SYMB, 200);
        addColumn(IDS_MANAGEBARCODE_COL_RESERVED, 100);
        fillList();
        updateButtons();
    }

    void notify(Notifier notifier) override
    {
        CPeluKWTDialog::notify(notifier);
        if (!UITCORE.isNotifierType(notifier, userChangedNotifier))
            return;
        try {
            // tryHost turns a raised host error into a code, while the C++ exceptions pass through
            // it to the handlers below. Canceling a file dialog counts as no error, so those
            // handlers are empty.
            if (const std::int32_t error = tryHost([&] { act(UITCORE.getNotifierItem(notifier)); }))
                ShowUnexpectedError(error);
        } catch (const CParamSetExporter::Canceled&) {
        } catch (const CParamSetImporter::Canceled&) {
        } catch (const CParamSetParser::Error& error) {
            ShowUnexpectedError(reasonOf(error.code));
        }
        // Comes after each outcome handled above, since the action may have rebuilt the list and
        // so changed the selection. A new selection in the list matches no button in act and
        // matters only here.
        updateButtons();
    }

    bool validate() override { return true; }
    void onDestroy() override { }

private:
    CUITMultiColumnListView list() const { return CUITMultiColumnListView{item("lst1"_id)}; }

    void fillList()
    {
        // Rows and rows_ are emptied together, because the keys of rows_ are the entries just
        // removed and would otherwise stand for nothing in the list.
        UITCORE.removeAllRows(list());
        rows_.clear();
        for (const CAS::Cab* collection : {&reservedSets_, &userSets_})
            for (const CAS::Cab& set : setsOf(*collection))
                addRow(set);
    }

    // A stored set of an unknown symbology is listed too, so that it can be deleted.
    void addRow(const CAS::Cab& set)
    {
        const ParamSetId id{set};
        const Atom symbology = CSymbologyDispatcher::findSymbology(id.symbology);
        const CAS::Text cells[] = {id.name,
            symbology == Atom::none
                ? id.symbology
                : MakeUIStringText(CSymbologyDispatcher::getDisplayNameId(symbology)),
            MakeUIStringText(IsReservedSet(set) ? IDS_MANAGEBARCODE_RESERVEDSET
                                                : IDS_MANAGEBARCODE_NONRESERVEDSET)};
        const ListEntry row = UITCORE.newEntry(list());
        for (std::int32_t column = 0; const CAS::Text& cell : cells)
            UITCORE.setListCellText(row, column++, shown(cell).c_str());
        rows_.emplace(row, set);
    }

    std::vector<CAS::Cab> selectedSets() const
    {
        std::vector<CAS::Cab> sets;
        for (ListEntry row = UITCORE.getSelectedEntry(list()); row;
             row = UITCORE.getNextSelectedRow(row))
            sets.push_back(rows_.at(row));
        return sets;
    }

    CAS::Cab onlySelectedSet() const // none when several are selected
    {
        std::vector<CAS::Cab> sets = selectedSets();
        return sets.size() == 1 ? std::move(sets.front()) : CAS::Cab{};
    }

    void updateButtons()
    {
        const std::vector<CAS::Cab> sets = selectedSets();
        // none_of is true for an empty selection, so the buttons need their own checks of the
        // count. Say two sets are selected, one of them built-in: edt1 and del1 are off, and exp1
        // is on.
        const bool isEditable = std::ranges::none_of(sets, IsReservedSet);
        UITCORE.setItemEnabled(item("edt1"_id), sets.size() == 1 && isEditable);
        UITCORE.setItemEnabled(item("del1"_id), !sets.empty() && isEditable);
        UITCORE.setItemEnabled(item("exp1"_id), !sets.empty());
    }

    // Another window of the person may have changed them since.
    void readUserSets() { userSets_ = preferences_.getUserParamSets(); }

    void act(DialogItem button)
    {
        // An action starts from the preferences as they are now. The methods that wait for the
        // person before they change the sets read them once more afterwards.
        readUserSets();
        if (button == item("del1"_id))
            deleteSelectedSets();
        else if (button == item("new1"_id))
            editParamSet(copyOf(onlySelectedSet()));
        else if (button == item("edt1"_id))
            editParamSet(onlySelectedSet());
        else if (button == item("exp1"_id))
            exportSelectedSets();
        else if (button == item("imp1"_id))
            importSets();
    }

    void deleteSelectedSets()
    {
        if (!AskWithDontShowAgainById(
                nullptr, IDS_MANAGEBARCODES_CONFIRMDEL, nullptr, questionIcon, true))
            return;
        // The question may have stood open for a while, so the collection is read again. The sets
        // are then removed by id rather than by index, since an index may belong to another set by
        // now.
        readUserSets();
        for (const CAS::Cab& set : selectedSets())
            removeUserSet(ParamSetId{set});
        saveUserSets();
    }

    // Makes the starting point of a new set. A selected set gets a changed name and loses its
    // reserved flag, so a copy of a built-in set counts as the person's own. With no set or
    // several selected there is no name to change, and CEditParamSet fills in the initial one.
    static CAS::Cab copyOf(CAS::Cab set)
    {
        if (set.hasKey("Name"))
            set.putText("Name",
                CAS::Text::concat(
                    MakeUIStringText(IDS_MANAGEBARCODES_COPYOF), set.getText("Name")));
        set.putBool("PMA_Reserved", false);
        return set;
    }

    // Under another name it becomes a further set.
    void editParamSet(const CAS::Cab& set)
    {
        // The editor only holds spans over these two vectors, so they have to outlive it.
        const std::vector<ParamSetId> reservedIds = idsOf(reservedSets_),
                                      userIds = idsOf(userSets_);
        CEditParamSet editor{set, reservedIds, userIds};
        if (editor.runModal(CEditParamSet::dialogId) != okItemId)
            return;
        // A set that has this id by now is replaced, even one stored while the editor was open. If
        // the id is new, nothing is removed and the set is added.
        readUserSets();
        removeUserSet(ParamSetId{editor.getSet()});
        appendUserSet(editor.getSet());
        saveUserSets();
    }

    void exportSelectedSets()
    {
        constexpr std::int32_t informationIcon = 3;
        CParamSetExporter exporter{onlySelectedSet().getText("Name"), preferences_};
        for (const CAS::Cab& set : selectedSets())
            exporter.addSet(set);
        exporter.finish();
        ShowNoteWithDontShowAgainById(
            nullptr, IDS_BARCODEPARAMS_SAVED, nullptr, informationIcon, false);
    }

    void importSets()
    {
        const CParamSetImporter importer{preferences_};
        readUserSets();
        std::vector<CAS::Cab> sets = setsOf(importer.getResult());
        // All symbologies are checked before the first set is stored, so one unknown symbology
        // leaves the user sets as they were. Each known one is rewritten as its atom's text, the
        // same form that the editor stores, because ids are compared exactly.
        for (CAS::Cab& set : sets) {
            const CAS::Text name = set.getText("Symbology");
            const Atom symbology = CSymbologyDispatcher::findSymbology(name);
            if (symbology == Atom::none) {
                CAS::Text reason = dialogText("UnknownSymbology");
                reason.replaceCString("%1", name);
                return ShowUnexpectedError(reason);
            }
            set.putText("Symbology", CAS::Text::fromBytes(Core.getAtomString(symbology)));
        }
        // Sets taken in before a clash with a built-in set stay and are saved: if the second of
        // three is refused, the first is kept and the third isn't looked at.
        for (const CAS::Cab& set : sets)
            if (!importSet(set))
                break;
        saveUserSets();
    }

    bool importSet(const CAS::Cab& set) // false ends the import
    {
        const ParamSetId id{set};
        if (containsSet(reservedSets_, id)) {
            ShowParamSetIsReserved(id);
            return false;
        }
        if (containsSet(userSets_, id)) {
            if (!AskToReplaceParamSet(id))
                return true;
            removeUserSet(id);
        }
        appendUserSet(set);
        return true;
    }

    void removeUserSet(const ParamSetId& id)
    {
        for (const CabEntry& entry : ListCabEntries(userSets_.handle()))
            if (entry.type == CabType::cabinet && ParamSetId{userSets_.getCab(entry.key)} == id)
                userSets_.removeKey(entry.key);
    }

    void appendUserSet(const CAS::Cab& set)
    {
        // The set gets the lowest free index. With 0, 1 and 2 in use and 1 removed, the next set
        // goes to 1, not to 3.
        std::int32_t index = 0;
        while (userSets_.hasKey(index))
            ++index;
        userSets_.putCab(index, set);
    }

    void saveUserSets() // and lists them
    {
        if (userSets_.handle())
            preferences_.setUserParamSets(userSets_);
        fillList();
    }

    CPMAPref& preferences_;
    CAS::Cab reservedSets_;
    CAS::Cab userSets_;
    std::map<ListEntry, CAS::Cab> rows_; // copies
};

}

void RunManageParamsDialog(CPMAPref& preferences)
{
    // The context has to stay in scope until runModal returns, since the dialog fetches texts all
    // the while.
    const StKWTResourceContext resources;
    PrepareHostForModalDialog();
    CManageParamsDialog{preferences}.runModal(CManageParamsDialog::dialogId);
}
