/*
 * Declares what the host and a plug-in exchange over views: callback types, two records that such
 * calls pass by pointer, and one function table after another. The plug-in calls through the
 * tables, and the host calls back through the procedures that it was given. State of the plug-in's
 * own travels as clientData, which is the last argument where a callback has one, except in
 * ViewIndexProc, where it comes first. Several of the tree callbacks have none and must find their
 * state by the tree or the document.
 */
#pragma once

#include "pellumo/api/color_picker.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/uitcore.h"

// The views in the host's windows, bars and panels. They have no resources: the plug-in creates
// each inside a parent. Every kind has a table, which PeluViewUserInterface hands out and whose
// entries count from 0. A view of another kind than the table's is a fault of the caller.

PELU_HANDLE(TreeNode);

using ViewProc = void (*)(HostView view, void* clientData);
using ViewValueProc = void (*)(std::int32_t value, void* clientData);
using ViewIndexProc = void (*)(void* clientData, std::int32_t index);
using ViewPointProc = bool (*)(std::int32_t x, std::int32_t y, void* clientData);
using ViewTextProc = void (*)(HostView view, HostText text, void* clientData);
using ValidateTextProc = bool (*)(HostView view, HostText text, void* clientData);
using ViewKeyProc = void (*)(HostView view, char16_t key, std::int32_t modifiers, void* clientData);

// Compared with the code that DateTimeNotifyProc gets, and of the same 16-bit type, while the
// other callbacks here take their numbers as 32 bits.
constexpr std::int16_t datePicked = 2;
using DateTimeNotifyProc = void (*)(std::int16_t code, void* clientData);

struct LineStyleRecord {
    Atom name{}; // of a border style: S, D, B, I or U
    // How many of the dashes below count. There is room for two, so a larger number would lead a
    // reader past the array; 0 leaves both unused.
    std::int32_t dashCount = 0;
    Fixed dashes[2] = {};
};
using LineStyleProc = void (*)(const LineStyleRecord* style, void* clientData);

// What a view asks of the plug-in that draws it. Points are in the view.
struct CustomDrawProcs {
    // The slots have no default values, unlike those of UndoHandler: write CustomDrawProcs procs{}
    // to start from nulls, or the slots that aren't set hold garbage. The rectangle is filled as
    // left, top, right, bottom, while a KWTRect begins with top.
    bool (*draw)(DrawContext context, const DeviceRect& rect, void* clientData);
    void (*getPreferredSize)(std::int32_t* width, std::int32_t* height, void* clientData);
    // This slot and the next are each other's inverse in form: the height is given and the width
    // returned, then the other way round. Their types are the same, so the compiler doesn't notice
    // when they are swapped.
    std::int32_t (*getWidthForHeight)(std::int32_t height, void* clientData);
    std::int32_t (*getHeightForWidth)(std::int32_t width, void* clientData);
    bool (*onMouseDown)(std::int32_t x, std::int32_t y, std::int32_t modifiers,
        std::int32_t clickCount, void* clientData);
    bool (*onContextClick)(std::int32_t x, std::int32_t y, std::int32_t modifiers,
        std::int32_t clickCount, void* clientData);
    bool (*onPointerEnter)(void* clientData);
    void (*onFocusIn)(std::int32_t reason, void* clientData);
    void (*onFocusOut)(void* clientData);
    bool (*onKeyDown)(char16_t key, std::int32_t modifiers, void* clientData);
    // Stands last, apart from onPointerEnter, and gets a point, which that one doesn't.
    bool (*onPointerLeave)(std::int32_t x, std::int32_t y, void* clientData);
};
// Checks the size alone: eleven pointers of 8 bytes. Slots that change places still pass, so their
// order must be kept by hand.
static_assert(sizeof(CustomDrawProcs) == 11 * 8);

// Where a node goes as seen from another one, as in TreeDropProc: into the target as its first or
// last child, or beside it.
enum class TreePosition : std::int32_t { firstChild = 0, lastChild = 1, before = 2, after = 3 };
// Which node is meant as seen from a given one. The numbers 0 to 3 run parallel to TreePosition,
// but parent has no counterpart there, and as scoped enums neither converts to the other.
enum class TreeRelation : std::int32_t {
    firstChild = 0,
    lastChild = 1,
    previous = 2,
    next = 3,
    parent = 4,
};
using TreeNodeProc = void (*)(HostView tree, TreeNode node);
using TreeTestProc = bool (*)(HostView tree, TreeNode node);
using TreeLabelProc = void (*)(HostView tree, TreeNode node, HostText label);
using TreeIconProc = HostImage (*)(HostView tree, TreeNode node);
using TreeRenameProc = bool (*)(HostView tree, TreeNode node, HostText label);
using TreeVisitProc = bool (*)(TreeNode node, void* clientData);
using TreeMenuProc = Menu (*)(void* clientData);
using TreeDeleteProc = bool (*)(ViewDoc document, std::int32_t count);
using TreeDropProc
    = bool (*)(ViewDoc document, std::int32_t count, TreePosition position, TreeNode target);

// declare_table.h is included once for each table and learns from PELU_TABLE which one to declare,
// so each define must stand directly before its include.
#define PELU_TABLE ViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE ContainerViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE TableContainerViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE ScrollViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE FlipContainerProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE TextAlignSelectProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE LineStyleSelectViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE LineWeightSelectViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE ColorSelectViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE PopupButtonViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE PropertyButtonViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE TextEditViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE StaticIconViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE StaticTextViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE GapViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE CheckBoxViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE ComboBoxViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE DateTimeViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE NotifyViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE ProgressBarViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE CustomDrawViewProcs
#include "pellumo/api/declare_table.h"
#define PELU_TABLE TreeView
#include "pellumo/api/declare_table.h"
