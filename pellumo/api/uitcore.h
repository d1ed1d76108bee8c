#pragma once

#include "pellumo/api/table.h"

// Dialogs and their items. docs/dialogs.md tells how a dialog's resource is written.
//
// One object stands behind an item, its view, its visual object and its list or picture interface,
// so nothing converts between them, and the rows of a table are list entries. A call on a null
// handle does nothing and answers 0. A resource that is missing, an id that it lacks and a call
// that doesn't fit the item's kind do the same, but the host takes them for faults of the caller.

struct ResourceContext;

PELU_HANDLE(Dialog);
PELU_HANDLE(DialogItem);
PELU_HANDLE(ListEntry);
PELU_HANDLE(Notifier); // these two live as long as the call that brings them
PELU_HANDLE(ItemEvent);
PELU_HANDLE(HostImage);

// The id of an item or a view: a small number, or four characters as in "list"_id.
using ItemId = std::uint32_t;
inline constexpr ItemId okItemId = 1, cancelItemId = 2, helpItemId = 4;

// The first character is the highest byte; blanks fill what is missing.
constexpr ItemId operator""_id(const char* code, std::size_t length)
{
    ItemId id = 0;
    for (std::size_t i = 0; i < 4; ++i)
        id = id << 8 | (i < length ? static_cast<unsigned char>(code[i]) : ' ');
    return id;
}

// The place of a dialog on the screen, of an item in its dialog.
struct KWTRect {
    std::int16_t top = 0;
    std::int16_t left = 0;
    std::int16_t bottom = 0;
    std::int16_t right = 0;

    DeviceRect widened() const { return {left, top, right, bottom}; }
    friend bool operator==(const KWTRect&, const KWTRect&) = default;
};
static_assert(sizeof(KWTRect) == 8);

// Only what the person does notifies, and after the value has changed.
inline constexpr char userChangedNotifier[] = "KWT User Changed Notifier";
inline constexpr char intermediateChangedNotifier[] = "KWT Intermediate Changed Notifier"; // typing
inline constexpr char windowMovedNotifier[] = "KWT Window Moved By Drag";
inline constexpr char boundsChangedNotifier[] = "KWT Bounds Changed Notifier";

enum class ItemEventKind : std::int32_t {
    popupChanged = 1,
    click = 2,
    button = 5,
    key = 7,
    listClick = 21, // after the selection has changed
    doubleClick = 22,
    itemGoing = 40,
    draw = 60,
};

enum ItemStyle : std::uint32_t { severalSelections = 1 };

enum class ItemUnits : std::int32_t { none, points, inches, millimetres, centimetres, picas };

using DialogInitProc = std::int32_t (*)(Dialog dialog); // 0, or why the dialog can't be used
using DialogNotifyProc = void (*)(Dialog dialog, Notifier notifier);
using DialogDestroyProc = void (*)(Dialog dialog);
using ItemInitProc = std::int32_t (*)(DialogItem item);
using ItemNotifyProc = void (*)(DialogItem item, Notifier notifier);
using ItemDestroyProc = void (*)(DialogItem item);
using EntryNotifyProc = void (*)(ListEntry entry, Notifier notifier);
using EntryDestroyProc = void (*)(ListEntry entry);
using ItemEventProc = void (*)(ItemEvent event);
using CellDrawProc = void (*)(ListEntry row, DrawContext context, KWTRect cell, void* clientData);

#define PELU_TABLE UITCORE
#include "pellumo/api/declare_table.h"
