#pragma once

#include "pellumo/ui/controls/window.h"

struct DialogRecord : WindowRecord {
    std::int32_t style = 0;
    void* userData = nullptr;
    DialogNotifyProc notifyProc = nullptr;
    DialogDestroyProc destroyProc = nullptr;
    // Where the host itself hears the items. False ends the notifier's way.
    std::function<bool(pellumo::ui::Control& item, Notifier notifier)> listener;

    void itemChanged(pellumo::ui::Control& item, Notifier notifier) override;
    void askToClose() override;
    void moved(const char* notifierType) override;

protected:
    void willGo() override;
};

namespace pellumo::ui {

// A hidden dialog with the items of the resource; null after a fault. Without a context the
// resource is the host's own.
std::shared_ptr<DialogRecord> openDialog(const ResourceContext* context, const char* name);

// Null when there is none below the scope, which is a fault unless the id may be absent.
Control* findItem(Control& scope, ItemId id);

// The routines behind UITCORE: entries/UITCORE.def says what they do.
namespace toolkit {
#define ENTRY(number, result, name, parameters) result name parameters;
#include "pellumo/api/entries/UITCORE.def"
#undef ENTRY

// Hands a text out, cut to the buffer.
void copyOut(std::u16string_view text, char16_t* buffer, std::int32_t capacity);
std::u16string textIn(const char16_t* text); // empty for null
HostImage imageByName(const char* name);
}

void addDialogEntries(TableBuilder<PeluViewUserInterfaceTable>& table);
void installDialogTable();

}
