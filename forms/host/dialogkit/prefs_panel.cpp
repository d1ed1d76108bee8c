/*
 * Ties an object for one preferences category to the host through a record of callbacks that get
 * the object back as their client pointer. The constructor registers the record and the destructor
 * withdraws it. In between, create builds the items from a dialog resource and moves them under
 * the host's item, show and hide switch their root, and release ends that use so that create can
 * run again. created_ marks a page whose initItems has finished, and validate, apply and
 * releaseItems depend on it.
 */
#include "forms/host/dialogkit/prefs_panel.h"

#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/tables/host_callback.h"

namespace {

constexpr std::int32_t childStyle = 2;

CPeluKWTPrefsPanel& panelOf(void* client)
{
    return *static_cast<CPeluKWTPrefsPanel*>(client);
}

// Makes a plain function of a member function, one for each operation. A virtual member is still
// dispatched through the object, so a derived panel's override runs.
template <auto operation> auto callPanel(void* client)
{
    return (panelOf(client).*operation)();
}

template <auto operation> auto panelCallback()
{
    return hostCallback<callPanel<operation>>();
}

void createPanel(DialogItem parent, DeviceRect* bounds, void* client)
{
    panelOf(client).create(parent, *bounds);
}

}

CPeluKWTPrefsPanel::CPeluKWTPrefsPanel(std::int32_t titleStringId, std::uint32_t dialogId, Atom key)
    : dialogId_(dialogId)
{
    using Panel = CPeluKWTPrefsPanel;
    LoadUIString(titleStringId, title_.handle());
    constexpr auto getTitle = [](void* client) { return panelOf(client).title_.handle(); };
    // A page that could not be built has nothing to validate or apply.
    constexpr auto validatePanel
        = [](void* client) { return !panelOf(client).created_ || panelOf(client).validate(); };
    constexpr auto applyPanel
        = [](void* client) { panelOf(client).created_ ? panelOf(client).apply() : void(); };
    hostRecord_ = {.key = key,
        .client = this,
        .getTitle = hostCallback<getTitle>(),
        .create = hostCallback<createPanel>(),
        .release = panelCallback<&Panel::release>(),
        .show = panelCallback<&Panel::show>(),
        .hide = panelCallback<&Panel::hide>(),
        .validate = hostCallback<validatePanel>(),
        .apply = hostCallback<applyPanel>(),
        .hook = panelCallback<&Panel::prefsHook>(),
        .query = panelCallback<&Panel::prefsQuery>()};
    // The host is given the address of a member, so the record must stay in place until the
    // destructor unregisters it.
    PeluViewUserInterface.registerPrefsPanel(&hostRecord_);
}

CPeluKWTPrefsPanel::~CPeluKWTPrefsPanel()
{
    PeluViewUserInterface.unregisterPrefsPanel(&hostRecord_);
    if (root) // the dialog is open, and its items would call on what is gone
        UITCORE.destroyItem(root);
}

void CPeluKWTPrefsPanel::create(DialogItem parent, DeviceRect& bounds)
{
    if (const DialogItem list = UITCORE.getItemById(UITCORE.getItemParentDialog(parent), "List"_id))
        categoryList_ = list;
    const StKWTResourceContext resources;
    const Dialog page = CreateUnboundDialog(dialogId_, childStyle);
    root = CUITItem{UITCORE.getItemById(page, "root"_id)};
    // The root moves to the host's item before the page it came from is destroyed below.
    UITCORE.setViewParent(root, parent);
    const KWTRect size = UITCORE.getDialogLocalBounds(page);
    // Only the top left corner of the host's bounds is kept: with left at 10 and a page 300 wide,
    // right becomes 310.
    bounds.right = bounds.left + size.right;
    bounds.bottom = bounds.top + size.bottom;
    UITCORE.destroyDialog(page);
    if (!root)
        return;
    hide();
    initItems();
    // Set last, so that releaseItems is not called for a page whose initItems threw.
    created_ = true;
}

void CPeluKWTPrefsPanel::release()
{
    // The flag is cleared first, so releaseItems runs at most once for each create. Its error is
    // held back until the handles below are reset.
    const std::int32_t error
        = std::exchange(created_, false) ? StopErrors([&] { releaseItems(); }) : 0;
    root = CUITItem{};
    categoryList_ = nullptr;
    if (error)
        raiseHostError(error);
}

void CPeluKWTPrefsPanel::show()
{
    UITCORE.setItemVisible(root, true);
}

void CPeluKWTPrefsPanel::hide()
{
    UITCORE.setItemVisible(root, false);
}

void CPeluKWTPrefsPanel::selectPanel(std::int32_t titleStringId)
{
    if (!categoryList_)
        return;
    const CAS::Text wanted;
    LoadUIString(titleStringId, wanted.handle());
    // The wanted title is this panel's own, so there is nowhere to go.
    if (wanted.compare(title_) == 0)
        return;
    UITCORE.activateItem(categoryList_, true);
    SelectListEntryByText(categoryList_, wanted.handle());
    UITCORE.sendItemNotification(categoryList_, userChangedNotifier);
}
