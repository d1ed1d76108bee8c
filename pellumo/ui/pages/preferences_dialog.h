#pragma once

#include "pellumo/api/dialog_pages.h"
#include "pellumo/core/tables.h"

// The modal dialogs whose frame is the host's and whose pages are a plug-in's.

namespace pellumo::ui {

void runPreferencesDialog();

void addPreferencesEntries(TableBuilder<PeluViewUserInterfaceTable>& table);

// What a wizard's window says; the window itself is the resource "kwtWizardDialog".
void getWizardDescription(WizardDescription* description);

}
