#pragma once

struct IconFit;

// Asks how an icon is fitted into its button. False, and no change, when the person cancelled.
bool RunIconPlaceDialog(IconFit& fit);
