#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

// Two entries for what is told to the person about a document.

// Whether the bars above documents are shown whatever the person prefers.
inline constexpr TableEntry<PeluViewUserInterfaceTable, 192, bool()> isMessageBarForced;

// Brings the document that a warning speaks of to the front.
inline constexpr TableEntry<PeluViewTable, 193, void(ViewDoc document)> performViewDocAction;
