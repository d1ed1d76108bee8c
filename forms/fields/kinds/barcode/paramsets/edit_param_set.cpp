/*
 * Runs the dialog in which one barcode parameter set is edited, and shows alerts that the code for
 * whole collections uses too. The dialog works on its own set_: the constructor fills in a missing
 * name and symbology, initItems copies set_ to the items, and onOK rebuilds set_ from them before
 * it checks the id. Each symbology has its own group of items, and a helper from
 * CSymbologyDispatcher moves values between that group and set_. symbology_ remembers the shown
 * group, because by the time a change is notified the list already holds the new choice.
 */
#include "forms/fields/kinds/barcode/paramsets/edit_param_set.h"

#include "forms/fields/kinds/barcode/paramsets/symbology_dispatcher.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/preferences/remembered_alerts.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

constexpr ItemId nameItem = "name"_id, descriptionItem = "desc"_id, symbologyItem = "symb"_id;

void showError(const CAS::Text& message)
{
    ShowNoteWithDontShowAgain(nullptr, message, nullptr, errorIcon, true);
}

auto editorOf(Atom symbology)
{
    return CSymbologyDispatcher::createEditParamsHelper(symbology);
}

void putSymbology(CAS::Cab& set, Atom symbology)
{
    set.putText("Symbology", CAS::Text::fromBytes(Core.getAtomString(symbology)));
}

}

ParamSetId::ParamSetId(const CAS::Cab& set)
    : name(set.getText("Name"))
    , symbology(set.getText("Symbology"))
{
}

bool ParamSetId::operator==(const ParamSetId& other) const
{
    return name.compare(other.name) == 0 && symbology.compare(other.symbology) == 0;
}

void ShowParamSetIsReserved(const ParamSetId& id)
{
    CAS::Text message = MakeUIStringText(IDS_BARCODE_EDIT_FORM_RESERVED_DUPLICATE);
    message.replaceCString("%s", id.name);
    showError(message);
}

bool AskToReplaceParamSet(const ParamSetId& id)
{
    CAS::Text message = MakeUIStringText(IDS_BARCODE_EDIT_FORM_USER_DUPLICATE);
    message.fillIn(
        {MakeUIStringText(CSymbologyDispatcher::getDisplayNameId(id.symbology.toAtom())), id.name});
    return AskWithDontShowAgain(nullptr, message, nullptr, questionIcon, true);
}

void ShowUnexpectedError(std::int32_t hostError)
{
    char reason[256] = {};
    PeluSupport.getErrorString(hostError, reason, sizeof reason);
    ShowUnexpectedError(CAS::Text::fromBytes(reason, CAS::TextFormat::userInterface));
}

void ShowUnexpectedError(const CAS::Text& reason)
{
    showError(CAS::Text::concat(MakeUIStringText(IDS_ERMSG_UNEXPECTED), reason));
}

CEditParamSet::CEditParamSet(const CAS::Cab& set, std::span<const ParamSetId> reservedIds,
    std::span<const ParamSetId> userIds)
    : set_(set)
    , reservedIds_(reservedIds)
    , userIds_(userIds)
{
    // Name and symbology are filled in before the items are set up, so a cab without them, as for
    // a new set, opens with the initial name and the default symbology, and initItems has a
    // symbology to mark as chosen.
    if (set_.getText("Name").isEmpty())
        set_.putText("Name", MakeUIStringText(IDS_MANAGEBARCODES_INITIALNAME));
    if (CSymbologyDispatcher::findSymbology(set_.getText("Symbology")) == Atom::none)
        putSymbology(set_, CSymbologyDispatcher::getDefaultSymbology());
}

void CEditParamSet::initItems()
{
    SetItemTextFromText(item(nameItem), set_.getTextHandle("Name"));
    SetItemTextFromText(item(descriptionItem), set_.getTextHandle("Description"));
    for (const Atom symbology : CSymbologyDispatcher::getSymbologies()) {
        const bool isChosen = SymbologyTextMatchesAtom(set_.getText("Symbology"), symbology);
        // The atom goes into the list entry as its id, and getChosenSymbology casts it back, so
        // the two must change together.
        UITCORE.setEntryId(AddListEntryFromResource(item(symbologyItem),
                               CSymbologyDispatcher::getDisplayNameId(symbology), isChosen),
            static_cast<std::intptr_t>(symbology));
        const auto editor = editorOf(symbology);
        editor->initDialog(*this, set_);
        UITCORE.setItemVisible(editor->getGroupItem(*this), isChosen);
        if (isChosen)
            symbology_ = symbology;
    }
}

void CEditParamSet::notify(Notifier notifier)
{
    CPeluKWTDialog::notify(notifier);
    if (!UITCORE.isNotifierType(notifier, userChangedNotifier)
        || UITCORE.getNotifierItem(notifier) != item(symbologyItem))
        return;
    // The order matters: the values of the group being left are saved under the old symbology_
    // first, then the new group is loaded, and symbology_ moves on last. If a step raises a host
    // error, symbology_ keeps its old value.
    const std::int32_t error = tryHost([&] {
        editorOf(symbology_)->saveValues(*this, set_);
        showSymbologyGroup();
        symbology_ = storeSymbology();
    });
    if (error)
        ShowUnexpectedError(error);
}

Atom CEditParamSet::getChosenSymbology() const
{
    return static_cast<Atom>(UITCORE.getEntryId(GetSelectedListEntry(item(symbologyItem))));
}

void CEditParamSet::showSymbologyGroup()
{
    const Atom chosen = getChosenSymbology();
    for (const Atom symbology : CSymbologyDispatcher::getSymbologies())
        UITCORE.setItemVisible(editorOf(symbology)->getGroupItem(*this), symbology == chosen);
    editorOf(chosen)->loadValues(*this, set_);
}

Atom CEditParamSet::storeSymbology()
{
    const Atom chosen = getChosenSymbology();
    putSymbology(set_, chosen);
    return chosen;
}

void CEditParamSet::saveValues()
{
    // Clearing drops the parameters that notify saved for symbologies tried and left again, so the
    // set ends with those of the chosen one. A PMA_Reserved flag goes too.
    set_.clear(true);
    set_.putText("Name", GetItemText(item(nameItem)));
    set_.putText("Description", GetItemText(item(descriptionItem)));
    editorOf(storeSymbology())->saveValues(*this, set_);
}

bool CEditParamSet::onOK()
{
    // The id is read from set_, so set_ must be rebuilt from the items first. After a refusal set_
    // keeps the refused values until the next call rebuilds it.
    saveValues();
    const ParamSetId id{set_};
    if (id.name.isEmpty()) {
        showError(MakeUIStringText(IDS_ERMSG_PARAMSETNEEDSNAME));
        return false;
    }
    if (std::ranges::count(reservedIds_, id)) {
        ShowParamSetIsReserved(id);
        return false;
    }
    return !std::ranges::count(userIds_, id) || AskToReplaceParamSet(id);
}
