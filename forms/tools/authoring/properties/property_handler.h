#pragma once

// What the host's properties window and property bar show for widgets and field tools.

void InitWidgetPropertyHandler();
void TermWidgetPropertyHandler(); // the host deletes the tabs and the bar
