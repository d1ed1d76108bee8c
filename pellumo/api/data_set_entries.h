#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

// Entries that the dialogs of data sets need.

// A new text for the caller; null when there is none. Setting copies the text, and null removes it.
inline constexpr TableEntry<PeluViewTable, 123, HostText(const char* section, const char* key)>
    getPrefText;
inline constexpr TableEntry<PeluViewUserInterfaceTable, 299,
    void(const char* section, const char* key, HostText value)>
    setPrefText;

// For `PDModel.openDoc`: asks the person for the password. False when he gives none.
inline constexpr TableEntry<PeluViewTable, 8, bool(PDDoc document)> authorizeDoc;

inline constexpr TableEntry<PeluViewTable, 169, bool(ViewDoc view)> isViewDocUnusable;

// Whether the window shows another document in the place of its own, and the one that it shows.
inline constexpr TableEntry<PeluViewUserInterfaceTable, 172, bool(ViewDoc view)> hasDisplayedPDDoc;
inline constexpr TableEntry<PeluViewUserInterfaceTable, 101, PDDoc(ViewDoc view)> getDisplayedPDDoc;

// The document that stands for this one; null when it stands for itself.
inline constexpr TableEntry<CoreToolTable, 42, PDDoc(PDDoc document)> getSubstituteDoc;
