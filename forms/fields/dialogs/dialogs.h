#pragma once

#include "pellumo/api/types.h"

#include <optional>
#include <vector>

class FormString;

// Dialogs that fields, scripts and data open as well as menus do.

// Each change is in the document at once. True when the person left with OK.
bool RunPageTemplatesDialog(ViewDoc view);

// Lets the person reorder the full names of calculated fields. False when he cancelled.
bool RunCalcOrderDialog(std::vector<FormString>& names);

// Asks which field an action shows or hides. False when the person cancelled.
bool RunShowHideDialog(PageView pageView, const FormString& field, FormString& chosenField,
    bool hide, bool& chosenHide);

// Asks which row of a table goes into the form; the first one names the fields. Nothing when the
// person chose none.
std::optional<std::size_t> RunImportTextDialog(const std::vector<std::vector<FormString>>& rows);

// Asks for a page of a file, and makes a form XObject of the destination from it. False, and no
// change, when the person cancelled or was told that the page can't be used. The title may be null.
bool RunSelectAppearanceDialog(CosDoc destination, CosObj& appearance, HostText title = nullptr);
void ExportSelectAppearanceEntries();
