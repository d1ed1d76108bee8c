#pragma once

#include "pellumo/api/pelu_view_user_interface.h"

// The properties of rich text that is being edited: a toolbar and four pages.

void RegisterTextPropertyHandler(); // once the selection's type is known
// Has them show what the document's edit has selected. Either may be null.
void RefreshTextProperties(ViewDoc view, PropertyContainer container, PropertyBar bar);
void ShowLinkPage(ViewDoc view);
