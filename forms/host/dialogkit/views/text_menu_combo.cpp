/*
 * Joins a text entry to a button whose menu offers presets for it, and reports both typed and
 * chosen texts to one change procedure. The entry's validation and the menu items call back with
 * pointers to the combo or to its list entries, so the combo can't be moved or copied.
 */
#include "forms/host/dialogkit/views/text_menu_combo.h"

#include "forms/util/screen/menu_items.h"

namespace {

void report(const CTextMenuCombo& combo, HostText text)
{
    // The handle belongs to a temporary that ends after the call, so the procedure has to copy any
    // text it wants to keep.
    if (combo.changeProc)
        combo.changeProc(combo.changeData, CAS::Text::fromTextHandle(text).handle());
}

bool validateTyped(HostView, HostText text, void* combo)
{
    if (combo)
        report(*static_cast<CTextMenuCombo*>(combo), text);
    return combo != nullptr;
}

void choosePreset(void* data)
{
    const auto& [text, combo] = *static_cast<CTextMenuCombo::MenuEntry*>(data);
    // The entry is filled before the report, so a change procedure that calls GetComboText reads
    // the new text.
    SetComboText(*combo, text.handle());
    report(*combo, text.handle());
}

bool isPresetShown(void* data)
{
    const auto& [text, combo] = *static_cast<CTextMenuCombo::MenuEntry*>(data);
    const CAS::Text shown;
    GetComboText(*combo, shown.handle());
    // The mark follows the entry's text and not the last choice, so typing a preset's exact text
    // marks it too.
    return shown.compare(text) == 0;
}

}

CTextMenuCombo::CTextMenuCombo(
    HostView parent, ItemId entryCode, ItemId buttonCode, bool entryFollowsState)
    : textEntry(CAVTextEditView::create(parent, entryCode))
    , menuButton(CAVPropertyButtonView::create(parent, buttonCode))
    , entryFollowsState(entryFollowsState)
{
    textEntry.setValidateProc(validateTyped);
    textEntry.setValidateData(this);
    textEntry.editProc21(true);
    textEntry.editProc24(true);
    textEntry.editProc22(true);
    textEntry.editProc26(true);
    textEntry.setWidth(60);
    textEntry.editProc36(true);
    textEntry.editProc38(true);
    textEntry.setEnabled(entryFollowsState);

    menuButton.setMenuEntry(textEntry.view());
    const Menu menu = PeluView.newMenu(nullptr, "", extensionID);
    menuButton.setMenu(menu);
    // The button has the menu by now, so this reference is given up. AddComboPreset gets the menu
    // back through getMenu.
    PeluView.releaseMenu(menu);
}

CTextMenuCombo::~CTextMenuCombo()
{
    // Views go first, while the entries that their menu items point to still exist.
    textEntry.release();
    menuButton.release();
}

void AddComboPreset(CTextMenuCombo& combo, HostText text)
{
    constexpr std::int32_t atTheEnd = 9999;
    const Menu menu = combo.menuButton.getMenu();
    if (!menu)
        return;
    // A std::list keeps its elements in place as it grows, so the address given to the menu item
    // stays valid.
    combo.menuEntries.push_back({CAS::Text::fromTextHandle(text), &combo});
    AddMenuItemFromDescription(menu,
        {.title = text,
            .position = atTheEnd,
            .clientData = &combo.menuEntries.back(),
            .execute = choosePreset,
            .marked = isPresetShown});
}

void SetComboChangeProc(CTextMenuCombo& combo, CTextMenuCombo::ChangeProc proc, void* data)
{
    combo.changeProc = proc;
    combo.changeData = data;
}

void SetComboState(CTextMenuCombo& combo, bool enabled)
{
    // Otherwise the entry stays disabled, as the constructor left it, and only the button changes.
    if (combo.entryFollowsState)
        combo.textEntry.setEnabled(enabled);
    combo.menuButton.setEnabled(enabled);
}

void GetComboText(const CTextMenuCombo& combo, HostText text)
{
    combo.textEntry.getText(text);
}

void SetComboText(CTextMenuCombo& combo, HostText text)
{
    combo.textEntry.setText(text);
}
