#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/api/table.h"

// Drawing, form-edit mode, the task pane, property bars and preference tables.

PELU_HANDLE(Panel);
PELU_HANDLE(UIFont);
PELU_HANDLE(DialogItem);
PELU_HANDLE(HostView);
PELU_HANDLE(PropertyContainer);
PELU_HANDLE(PropertyBar);

enum class InterfaceNotification : std::int32_t; // see notifications.h

// See actions_panel.h, color_picker.h and dialog_pages.h.
struct ActionsPanelRecord;
struct ColorPickerRecord;
struct PrefsPanelRecord;
struct PropertyHandlerRecord;
struct PropertyPageRecord;
struct WizardDescription;

// See authoring.h.
struct AuthoringHandlerRecord;
struct ViewEvent;
using ViewEventHook = void (*)(const ViewEvent* event, void* clientData);

enum ViewEventKind : std::int32_t { viewGoing = 1, viewUsed = 6 };
using ViewObserver = void (*)(std::int32_t kind, HostView view, void* clientData);

enum WindowEventKind : std::int32_t { windowGoing = 0, windowCloseAsked = 1, windowMoved = 2 };
using WindowObserver = void (*)(std::int32_t kind, Window window, void* clientData);

PELU_HANDLE(Offscreen);
using OffscreenDrawProc = void (*)(DrawContext context, void* clientData);

struct TOQPortRecord; // see graphics_manager.h
using GraphicsPortProc = void (*)(TOQPortRecord* port, void* clientData);

using ImageProvider = HostImage (*)(const char* name); // null when it has none

// Which bundle's resources the dialogs and strings come from; the host keeps the pointer.
struct ResourceContext {
    std::uint32_t resourceMap = 0;
    const void* bundle = nullptr;
};

// True when the characters were somebody's access key.
using AccessKeyProc = bool (*)(PageView pageView, std::uint32_t count, const char16_t* characters,
    std::int16_t modifiers, void* clientData);

enum PageViewEventKind : std::int32_t {
    pageViewGoing = 1,
    pageViewCameFront = 13, // with its window
    pageViewWentBack = 14,
    caretHides = 15, // no caret may show until caretShows
    caretShows = 16,
};
using PageViewDestroyProc = void (*)(PageView pageView, void* clientData);

// Hears of a section that somebody else changed.
using DataChangeReceiver = void (*)(
    Atom channel, const char* name, const char* section, std::uint32_t flag, void* clientData);

// Runs when the person allows, after all, what a document has asked for.
struct URLAccessHolder {
    void (*allowed)(PDDoc document);
};

#define PELU_TABLE PeluViewUserInterface
#include "pellumo/api/declare_table.h"
