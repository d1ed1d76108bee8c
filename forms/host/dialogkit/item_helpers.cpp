#include "forms/host/dialogkit/item_helpers.h"

#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/as_extra.h"

#include <string_view>
#include <vector>

namespace {

constexpr std::size_t longestItemText = 4095; // in bytes
constexpr std::size_t longestEntryText = 511;

CAS::Text loadText(std::int32_t stringId, std::size_t longest)
{
    std::vector<char> bytes(longest + 1);
    LoadUIStringBytes(stringId, bytes.data(), bytes.size());
    return CAS::Text::fromBytes(bytes.data(), CAS::TextFormat::userInterface);
}

template <class Source, class Length, class Read>
void getTextInto(Source source, HostText text, Length getLength, Read read)
{
    if (!source)
        return;
    ASExtra.makeTextEmpty(text);
    const std::int32_t length = getLength(source);
    if (length == 0)
        return;
    tryHost([&] {
        std::u16string units(static_cast<std::size_t>(length), u'\0');
        read(source, units.data(), length + 1);
        ASExtra.setTextFromString(text, units.c_str(), CAS::unicodeHostOrder);
    });
}

enum class ListKind { none, popup, listBox, combo };

ListKind listKindOf(DialogItem item)
{
    if (!item)
        return ListKind::none;
    const std::string_view type = UITCORE.getItemType(item);
    if (type == "KWT List Box Type")
        return ListKind::listBox;
    if (type == "KWT Text Edit Popup Type" || type == "KWT Text Edit Scrolling Popup Type")
        return ListKind::combo;
    return ListKind::popup;
}

}

std::u16string CopyTextObjectToHostString(HostText text)
{
    if (!text)
        return {};
    const CAS::Text shown = CAS::Text::fromTextHandle(text);
    ASExtra.normalizeTextForUI(shown.handle());
    return std::u16string{shown.units()};
}

void SetItemTextFromText(DialogItem item, HostText text)
{
    UITCORE.setItemText(item, CopyTextObjectToHostString(text).c_str());
}

void SetItemTextFromFormString(DialogItem item, const FormString& text)
{
    SetItemTextFromText(item, text.toText().handle());
}

void SetItemTextFromResource(DialogItem item, std::int32_t stringId)
{
    constexpr std::int16_t forDisplay = 7;
    if (!item)
        return;
    CAS::Text text = loadText(stringId, longestItemText);
    text.ensure();
    ASExtra.filterText(text.handle(), forDisplay);
    SetItemTextFromText(item, text.handle());
}

void SetEntryTextFromText(ListEntry entry, HostText text)
{
    UITCORE.setEntryText(entry, CopyTextObjectToHostString(text).c_str());
}

// A list's hierarchy is the list itself.
void SetHierarchyEntryTextFromText(ListEntry entry, HostText text)
{
    SetEntryTextFromText(entry, text);
}

void SetDialogTextFromText(Dialog dialog, HostText text)
{
    UITCORE.setDialogText(dialog, CopyTextObjectToHostString(text).c_str());
}

void SetDialogTextFromResource(Dialog dialog, std::int32_t stringId)
{
    SetDialogTextFromText(dialog, loadText(stringId, longestItemText).handle());
}

void GetItemTextInto(DialogItem item, HostText text)
{
    getTextInto(item, text, UITCORE.getItemTextLength, UITCORE.getItemTextUnicode);
}

void GetEntryTextInto(ListEntry entry, HostText text)
{
    getTextInto(entry, text, UITCORE.getEntryTextLength, UITCORE.getEntryTextUnicode);
}

void GetDialogTextInto(Dialog dialog, HostText text)
{
    getTextInto(dialog, text, UITCORE.getDialogTextLength, UITCORE.getDialogTextUnicode);
}

CAS::Text GetItemText(DialogItem item)
{
    CAS::Text text;
    GetItemTextInto(item, text.handle());
    return text;
}

CAS::Text GetEntryText(ListEntry entry)
{
    CAS::Text text;
    GetEntryTextInto(entry, text.handle());
    return text;
}

ListEntry AddListEntry(DialogItem item, HostText text, bool select, bool enable)
{
    const ListEntry entry = UITCORE.insertEntry(UITCORE.getItemList(item), -1);
    UITCORE.setEntryEnabled(entry, enable);
    SetEntryTextFromText(entry, text);
    if (select)
        SetListEntrySelected(entry, true);
    return entry;
}

ListEntry AddListEntryFromFormString(
    DialogItem item, const FormString& text, bool select, bool enable)
{
    return AddListEntry(item, text.toText().handle(), select, enable);
}

ListEntry AddListEntryFromResource(DialogItem item, std::int32_t stringId, bool select, bool enable)
{
    return AddListEntry(item, loadText(stringId, longestEntryText).handle(), select, enable);
}

void AddSeparatorEntry(DialogItem item)
{
    UITCORE.setEntrySeparator(UITCORE.insertEntry(UITCORE.getItemList(item), -1), true);
}

void ClearListItem(DialogItem item)
{
    const DialogItem list = UITCORE.getItemList(item);
    for (std::int32_t left = UITCORE.getEntryCount(list); left > 0; --left)
        UITCORE.removeEntry(list, 0);
}

void SetListEntrySelected(ListEntry entry, bool selected)
{
    const DialogItem list = UITCORE.getEntryList(entry);
    if (!list)
        return;
    if (selected && !(UITCORE.getItemStyle(list) & severalSelections))
        for (std::int32_t left = UITCORE.getSelectedEntryCount(list); left > 0; --left)
            UITCORE.setEntrySelected(UITCORE.getNthSelectedEntry(list, 0), false);
    UITCORE.setEntrySelected(entry, selected);
}

void SelectListEntryByIndex(DialogItem item, std::int32_t index)
{
    const ListEntry entry = UITCORE.getListEntry(UITCORE.getItemList(item), index);
    if (listKindOf(item) == ListKind::listBox)
        SetListEntrySelected(entry, true);
    else
        UITCORE.selectEntry(entry);
}

void SelectListEntryByText(DialogItem item, HostText text)
{
    const DialogItem list = UITCORE.getItemList(item);
    const CAS::Text wanted = text ? CAS::Text::fromTextHandle(text) : CAS::Text{};
    const CAS::Text shown;
    for (std::int32_t i = 0, count = UITCORE.getEntryCount(list); i < count; ++i) {
        GetEntryTextInto(UITCORE.getListEntry(list, i), shown.handle());
        if (shown.compare(wanted) == 0)
            return SelectListEntryByIndex(item, i);
    }
}

ListEntry GetSelectedListEntry(DialogItem item)
{
    return UITCORE.getSelectedEntry(UITCORE.getItemList(item));
}

std::int32_t GetSelectedListEntryIndex(DialogItem item)
{
    return UITCORE.getEntryIndex(GetSelectedListEntry(item));
}

void GetListItemValueText(DialogItem item, HostText text)
{
    if (const ListEntry entry = GetSelectedListEntry(item))
        GetEntryTextInto(entry, text);
    else if (listKindOf(item) == ListKind::combo)
        GetItemTextInto(item, text);
}
