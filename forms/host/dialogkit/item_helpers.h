#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/uitcore.h"

#include <span>
#include <string>

class FormString;

// Texts into and out of dialogs, and the entries of any kind of list. With a null item, entry or
// dialog nothing happens; a null text is an empty one. Numbers name user-interface strings.

std::u16string CopyTextObjectToHostString(HostText text); // made fit for display

void SetItemTextFromText(DialogItem item, HostText text);
void SetItemTextFromFormString(DialogItem item, const FormString& text);
void SetItemTextFromResource(DialogItem item, std::int32_t stringId);
void SetEntryTextFromText(ListEntry entry, HostText text);
void SetHierarchyEntryTextFromText(ListEntry entry, HostText text);
void SetDialogTextFromText(Dialog dialog, HostText text);
void SetDialogTextFromResource(Dialog dialog, std::int32_t stringId);

void GetItemTextInto(DialogItem item, HostText text);
void GetEntryTextInto(ListEntry entry, HostText text);
void GetDialogTextInto(Dialog dialog, HostText text);
CAS::Text GetItemText(DialogItem item);
CAS::Text GetEntryText(ListEntry entry);

// They append, and answer the entry; null when the item has no list.
ListEntry AddListEntry(DialogItem item, HostText text, bool select = false, bool enable = true);
ListEntry AddListEntryFromFormString(
    DialogItem item, const FormString& text, bool select = false, bool enable = true);
ListEntry AddListEntryFromResource(
    DialogItem item, std::int32_t stringId, bool select = false, bool enable = true);
void AddSeparatorEntry(DialogItem item);
void ClearListItem(DialogItem item);

// Beside the selected ones only where the list allows several.
void SetListEntrySelected(ListEntry entry, bool selected);
// An index or text that no entry has changes nothing.
void SelectListEntryByIndex(DialogItem item, std::int32_t index);
void SelectListEntryByText(DialogItem item, HostText text);
ListEntry GetSelectedListEntry(DialogItem item); // the first
std::int32_t GetSelectedListEntryIndex(DialogItem item); // -1 for none
// The text of the selected entry, or what was typed into a combo; without either the text stays as
// it is.
void GetListItemValueText(DialogItem item, HostText text);

void FitItemHeightToText(DialogItem item, HostText text);
// Fits the item to the text, or hides it for an empty one, and moves the items below it by the
// difference, but for the excluded ones.
void SetItemTextWithRelayout(DialogItem item, HostText text, std::span<const ItemId> excluded,
    bool allowShrink, bool resizeDialog);
DialogItem FindRootView(DialogItem view);
