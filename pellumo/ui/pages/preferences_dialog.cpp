#include "pellumo/ui/pages/preferences_dialog.h"

#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/controls/list.h"
#include "pellumo/ui/dialog/dialog.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/call_out.h"

#include <algorithm>

namespace pellumo::ui {
namespace {

using Panels = std::vector<PrefsPanelRecord*>;

Panels registered;
// While the dialog is open: the pages that were built, and the one that is shown.
Panels built;
PrefsPanelRecord* shown = nullptr;

bool contains(const Panels& panels, PrefsPanelRecord* panel)
{
    return std::ranges::count(panels, panel) > 0;
}

// A page may withdraw while another is called.
void tellBuilt(void (*PrefsPanelRecord::*proc)(void*))
{
    for (PrefsPanelRecord* panel : Panels{built})
        if (contains(built, panel) && panel->*proc)
            reportErrors([&] { (panel->*proc)(panel->client); });
}

void showSelected(List& categories, Control& pane)
{
    const ListEntry entry = categories.selectedAt();
    auto* panel = entry ? reinterpret_cast<PrefsPanelRecord*>(entry->id) : nullptr;
    if (panel == shown || !contains(registered, panel))
        return;
    if (PrefsPanelRecord* former = std::exchange(shown, panel))
        reportErrors([&] { former->hide(former->client); });
    if (!contains(built, panel)) {
        built.push_back(panel);
        DeviceRect bounds = pane.frame;
        reportErrors([&] { panel->create(&pane, &bounds, panel->client); });
    }
    if (shown == panel)
        reportErrors([&] { panel->show(panel->client); });
}

// Brings the first page that objects to the front.
bool validateAll(List& categories, Control& pane)
{
    for (std::int32_t i = 0; i < categories.count(); ++i) {
        auto* panel = reinterpret_cast<PrefsPanelRecord*>(categories.at(i)->id);
        bool valid = !contains(built, panel);
        if (!valid)
            reportErrors([&] { valid = panel->validate(panel->client); });
        if (valid)
            continue;
        categories.selectOnly(categories.at(i));
        showSelected(categories, pane);
        return false;
    }
    return true;
}

}

void runPreferencesDialog()
{
    view::CallScope scope;
    const auto dialog = openDialog(nullptr, "preferences");
    if (!dialog)
        return;
    auto& categories = dynamic_cast<List&>(*dialog->root->find("List"_id));
    Control& pane = *dialog->root->find("pane"_id);
    for (PrefsPanelRecord* panel : Panels{registered})
        categories.append(
            std::u16string{unitsOf(view::callOut([&] { return panel->getTitle(panel->client); }))},
            reinterpret_cast<std::intptr_t>(panel));
    categories.sort(0, true);
    categories.selectOnly(categories.at(0));
    dialog->listener = [&](Control& item, Notifier) {
        if (&item == &categories)
            showSelected(categories, pane);
        return item.origin == categories.origin
            && (item.id != okItemId || validateAll(categories, pane));
    };
    // However the dialog goes, the pages let go of their items first.
    dialog->destroyProc = [](Dialog) {
        tellBuilt(&PrefsPanelRecord::release);
        built.clear();
        shown = nullptr;
    };
    showSelected(categories, pane);

    tellBuilt(runModal(*dialog) == okItemId ? &PrefsPanelRecord::apply : &PrefsPanelRecord::hook);
    dialog->destroy();
}

void addPreferencesEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    const auto& ui = PeluViewUserInterface;
    table.set(ui.registerPrefsPanel, [](PrefsPanelRecord* panel) { registered.push_back(panel); });
    table.set(ui.unregisterPrefsPanel, [](PrefsPanelRecord* panel) {
        std::erase(registered, panel);
        std::erase(built, panel);
        if (shown == panel)
            shown = nullptr;
    });
    table.set(PeluViewUserInterface.isMessageBarForced, [] { return false; });
    table.set(ui.getWizardDescription, getWizardDescription);
}

void getWizardDescription(WizardDescription* description)
{
    static const WizardDescription& own = *new WizardDescription{newTextOf(u"Wizard"),
        newTextOf(u"Back"), newTextOf(u"Next"), newTextOf(u"Finish"), newTextOf(u"Help"),
        newTextOf(u"Step %1 of %2"), {}, getIconByName("C_CurrentStep_N.png")};
    *description = own;
}

}
