#pragma once

#include "pellumo/api/types.h"

struct IconFit;

// Asks for a page of a file, and makes a form XObject of the destination from it. False, and no
// change, when the person cancelled or was told that the page can't be used. The title may be null.
bool RunSelectAppearanceDialog(CosDoc destination, CosObj& appearance, HostText title = nullptr);
void ExportSelectAppearanceEntries();

// Asks how an icon is fitted into its button. False, and no change, when the person cancelled.
bool RunIconPlaceDialog(IconFit& fit);
