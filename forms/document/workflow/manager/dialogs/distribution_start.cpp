/*
 * Lets the person pick one of five ways to send a form and returns it, with the name and address
 * of a server if a known one was picked. The options table ties each way to its dialog items and
 * drives both the set-up and the handling of clicks. Radio buttons, clicks on an option's other
 * items and changes in the server popup all end in choose, which keeps the result and the caption
 * of the OK button in step. The server is read from the popup only in onOK, and the result counts
 * only if the dialog ends with OK.
 */
#include "forms/document/workflow/manager/dialogs/distribution_start.h"

#include "forms/document/workflow/online/desktop_app.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/icon_items.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_images.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/workflow_names.h"

#include <algorithm>
#include <array>

namespace {

using Choice = DistributionStart::Choice;

// The radio button reports its own changes through notify. The label, the description and the icon
// do not select anything by themselves, so initItems gives them click handlers.
struct Option {
    Choice choice;
    ItemId radio, label, description, icon;
    const char* image;
};
constexpr Option options[] = {
    {Choice::onlineService, "vhap"_id, "falb"_id, "fads"_id, "vhic"_id,
        "QV_SendFormVellhub_Xl_N.png"},
    {Choice::email, "emal"_id, "emlb"_id, "emds"_id, "emic"_id, "QV_SendFormEmail_Xl_N.png"},
    {Choice::webPage, "vhol"_id, "folb"_id, "fods"_id, "ftic"_id, "QV_SendFormVellhub_Xl_N.png"},
    {Choice::server, "insv"_id, "islb"_id, "isds"_id, "isic"_id,
        "QV_SendFormOtherServers_Xl_N.png"},
    {Choice::documentCentre, "adco"_id, "adlb"_id, "adds"_id, "adic"_id,
        "QV_SendFormPellumoDotCom_Xl_N.png"},
};

// Nothing when it was never set: then the answer is always the fallback.
std::optional<bool> readBoolPref(const char* section, const char* key)
{
    // Asking twice with opposite fallbacks tells an unset preference from one set to false. Set to
    // false, it gives false both times and false is returned; unset, it gives false and then true,
    // and nothing is returned.
    const bool value = PeluView.getBoolPref(section, key, false);
    return value == PeluView.getBoolPref(section, key, true) ? std::optional{value} : std::nullopt;
}

// Administrators decide for everybody.
bool offersDocumentCentre()
{
    // A value under FeatureLockdown wins even when it is false: locked to false and set to true by
    // the person, the option stays hidden. With neither set it is hidden as well.
    constexpr const char* key = "ShowDistPellumoDotCom";
    return readBoolPref("FeatureLockdown", key)
        .value_or(readBoolPref("FormsPrefs", key).value_or(false));
}

class kwtDistributeFormsStartDialog : public CPeluKWTDialog {
public:
    using CPeluKWTDialog::CPeluKWTDialog;

    DistributionStart result;

private:
    struct Server {
        CAS::Text name;
        CAS::Text url;
    };

    void initItems() override;
    void notify(Notifier notifier) override;
    bool onOK() override;
    void onDestroy() override { }

    void fillServerPopup();
    void select(const Option& option, bool takesFocus);
    void choose(Choice choice);
    static void onOptionClicked(ItemEvent event);

    // What belongs to an option selects it.
    struct Clickable {
        kwtDistributeFormsStartDialog* dialog;
        const Option* option;
    };
    // Click handlers get pointers to these elements as their client data, so the elements must
    // stay in place while the dialog is open.
    std::array<Clickable, std::size(options)> clickables_;
    std::array<CUITIconItem, std::size(options)> icons_;
    std::vector<Server> servers_; // the ids of the entries count them from 1
};

void kwtDistributeFormsStartDialog::initItems()
{
    for (std::size_t i = 0; i < std::size(options); ++i) {
        const Option& option = options[i];
        clickables_[i] = {this, &option};
        for (const ItemId id : {option.label, option.description, option.icon})
            UITCORE.addItemHandler(
                item(id), ItemEventKind::click, hostCallback<onOptionClicked>(), &clickables_[i]);
        icons_[i].init(item(option.icon), GetResourceImage(option.image), false);
    }
    CAS::Text app;
    // Only whether the application is found matters here. If it isn't, select also ignores clicks
    // on the label, description and icon of this option.
    UITCORE.setItemEnabled(item("vhap"_id), FindDesktopApp(app));
    fillServerPopup();
    // Sets the result and the caption of the button but not the radio button, which therefore has
    // to be set on the next line to agree with it.
    choose(Choice::email);
    UITCORE.setItemBooleanValue(item("emal"_id), true);
    UITCORE.setItemVisible(item("com3"_id), offersDocumentCentre());
    UITCORE.relayoutView(UITCORE.getDialogRootView(dialog()));
}

void kwtDistributeFormsStartDialog::fillServerPopup()
{
    const std::string reviewsOnly
        = std::string{NamespaceUrnRoot} + "Collaboration/SharedReview/WebDAV";
    const CAS::Cab known = CAS::Cab::own(PeluView.getPrefTable("Collab", "ReviewServers"));
    const CAS::Text lastName
        = CAS::Text::own(PeluView.getPrefText("FormsPrefs", "LastUsedDistSeverUI"));
    const CAS::Text lastURL
        = CAS::Text::own(PeluView.getPrefText("FormsPrefs", "LastUsedDistSeverURL"));
    const DialogItem popup = item("ispu"_id);
    ListEntry last = nullptr;
    for (const std::string& key : CollectCabKeys(known.handle())) {
        const CAS::Cab server = known.getCab(key);
        Server listed{server.getText("UI"), server.getText("URL")};
        if (!server.handle() || listed.url.utf8() == reviewsOnly)
            continue;
        const ListEntry entry = AddListEntry(popup, listed.name.handle());
        // Servers may share a name or an address, so both are compared. If several entries match,
        // the last of them is selected.
        if (listed.name.compare(lastName) == 0 && listed.url.compare(lastURL) == 0)
            last = entry;
        servers_.push_back(std::move(listed));
        // Counted after the server was added, so the first gets 1. The separator and the entry for
        // a new server get no id here, which lets onOK tell them from known servers.
        UITCORE.setEntryId(entry, static_cast<std::intptr_t>(servers_.size()));
    }
    // The option itself can still be chosen without a popup; the result then has no server name or
    // address.
    if (servers_.empty())
        return UITCORE.setItemVisible(popup, false);
    AddSeparatorEntry(popup);
    AddListEntryFromResource(popup, IDS_DISTRIBUTE_FORM_START_NEW_SERVER);
    // At least one server is listed by now, so entry 0 is the first server and not the separator.
    UITCORE.selectEntry(last ? last : UITCORE.getListEntry(popup, 0));
}

void kwtDistributeFormsStartDialog::choose(Choice choice)
{
    result.choice = choice;
    const bool leavesTheViewer = choice == Choice::onlineService || choice == Choice::webPage;
    SetItemTextFromResource(item(okItemId),
        leavesTheViewer ? IDS_DISTRIBUTE_FORM_START_LAUNCH : IDS_DISTRIBUTE_FORM_START_CONTINUE);
}

void kwtDistributeFormsStartDialog::select(const Option& option, bool takesFocus)
{
    const DialogItem radio = item(option.radio);
    // Labels, descriptions and icons have handlers of their own, so a click can arrive here
    // although the radio button is disabled.
    if (!UITCORE.isItemEnabled(radio))
        return;
    UITCORE.setItemBooleanValue(radio, true);
    // A change in the popup passes false, so that the focus isn't taken from the popup the person
    // is using.
    if (takesFocus)
        UITCORE.activateItem(radio, true);
    choose(option.choice);
}

void kwtDistributeFormsStartDialog::onOptionClicked(ItemEvent event)
{
    const auto& clicked = *static_cast<const Clickable*>(UITCORE.getEventClientData(event));
    clicked.dialog->select(*clicked.option, true);
}

void kwtDistributeFormsStartDialog::notify(Notifier notifier)
{
    const ItemId changed = UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
    // A changed radio button is dealt with completely here. A change in the popup selects the
    // server option and then still goes on to the base class.
    if (UITCORE.isNotifierType(notifier, userChangedNotifier)) {
        if (const auto option = std::ranges::find(options, changed, &Option::radio);
            option != std::end(options))
            return choose(option->choice);
        if (changed == "ispu"_id)
            select(*std::ranges::find(options, Choice::server, &Option::choice), false);
    }
    CPeluKWTDialog::notify(notifier);
}

bool kwtDistributeFormsStartDialog::onOK()
{
    // The popup keeps its selection when another way is chosen, so the choice is checked as well.
    // With id 2, servers_[1] is taken; without a positive id the name and address stay empty.
    const ListEntry chosen = GetSelectedListEntry(item("ispu"_id));
    if (const std::intptr_t number = chosen ? UITCORE.getEntryId(chosen) : 0;
        result.choice == Choice::server && number > 0) {
        const Server& server = servers_[static_cast<std::size_t>(number) - 1];
        result.serverName = server.name;
        result.serverURL = server.url;
    }
    return true;
}

}

DistributionStart RunDistributionStartDialog(ViewDoc view)
{
    constexpr std::uint32_t dialogId = 8100;
    kwtDistributeFormsStartDialog dialog{view};
    // Any other ending gives a fresh result, whose choice is cancelled, and drops the email choice
    // that initItems has made.
    return dialog.runModal(dialogId) == okItemId ? dialog.result : DistributionStart{};
}
