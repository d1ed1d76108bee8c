/*
 * Keeps the shared settings in memory between a first read and a write. Each getter, and edit(),
 * loads them first; save() writes the whole set back, and only if edit() was called since the last
 * save.
 */
#include "forms/host/preferences/common_prefs.h"

#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <utility>

namespace {

constexpr char table[] = "PICommonPrefs"; // and its only section

}

CommonPrefs::~CommonPrefs()
{
    // An error raised by the host must not leave a destructor, so it is caught here.
    tryHost([&] { save(); });
}

void CommonPrefs::load()
{
    if (std::exchange(loaded_, true))
        return;
    // The defaults go in before the stored values, so they stand when the host has no table.
    CAgg& spelling = values_.getEntryByCString("Spelling");
    spelling.getEntryByCString("SpellUnderline") = CAgg{true};
    spelling.getEntryByCString("SpellColor") = CAgg{ColorSpec{ColorSpec::rgb, {fixedOne, 0, 0}}};

    const CAS::Cab stored = CAS::Cab::own(PeluView.getPrefTable(table, table));
    if (!stored.handle())
        return;
    CAgg values;
    values.setFromCab(stored.handle());
    values_.mergeFrom(std::move(values), true);
}

bool CommonPrefs::getSpellUnderline()
{
    load();
    return values_.getEntryByCString("Spelling").getEntryByCString("SpellUnderline").asBool();
}

ColorSpec CommonPrefs::getSpellColor()
{
    load();
    return values_.getEntryByCString("Spelling").getEntryByCString("SpellColor").asColor();
}

CAgg& CommonPrefs::edit()
{
    load();
    // Set before the caller changes anything. After a save, call edit() again: changes through an
    // old reference are not noticed.
    changed_ = true;
    return values_;
}

void CommonPrefs::save()
{
    if (!std::exchange(changed_, false))
        return;
    PeluViewUserInterface.setPrefTable(table, table, values_.toCab().release());
    PeluViewUserInterface.commitPrefTable(table);
}
