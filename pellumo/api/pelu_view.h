#pragma once

#include "pellumo/api/table.h"

#include <cstddef>

// Documents on screen: page views, handlers, notifications, menus, tools, alerts, preferences.

struct HostTimeRec;

PELU_HANDLE(ViewActionHandler);
PELU_HANDLE(HostImage);

enum class HostNotification : std::int32_t; // see notifications.h

// See handlers.h.
PELU_HANDLE(HostCommand);
enum class CommandStatus : std::int32_t;
struct CommandHandler;
struct DataHandler;

// See undo.h.
PELU_HANDLE(UndoRecord);
struct UndoHandler;

// The shape of the pointer: one of the host's own, or a picture that a plug-in shows.
struct CursorRecord {
    std::int32_t id = 0;
    const void* png = nullptr; // null for the host's own
    std::uint32_t pngLength = 0;
    DevicePoint hotSpot; // from the top left corner of the picture
};

// The locale of the person, by the name that getLocaleName writes.
struct LocaleQuery {
    enum Form : std::uint16_t { platformName = 0, languageTag = 2 }; // "de_DE", "de-DE"

    std::uint64_t size = 48;
    Form form = platformName;
    char name[38] = {};
};
static_assert(sizeof(LocaleQuery) == 48 && offsetof(LocaleQuery, name) == 10);

using IdleProc = void (*)(void* clientData);
using ExecuteProc = void (*)(void* clientData);
using TestProc = bool (*)(void* clientData);
using ViewDocProc = bool (*)(ViewDoc document, void* clientData);
using NamedNotificationProc = void (*)(void* data, void* clientData);

// Hooks see the events of every page view before its annotations do; true ends the event there.
using ClickProc = bool (*)(PageView pageView, std::int32_t x, std::int32_t y,
    std::int16_t modifiers, std::int16_t clickCount, void* clientData);
using PageViewKeyProc
    = bool (*)(PageView pageView, std::uint16_t key, std::int16_t modifiers, void* clientData);
using CursorProc = bool (*)(PageView pageView, std::int32_t x, std::int32_t y, void* clientData);
using DrawProc = void (*)(PageView pageView, const DeviceRect* update, void* clientData);

// Where a change of the keyboard focus comes from.
struct FocusRecord {
    enum Origin : std::int32_t { program = 0, pointer = 1, tab = 2 };

    std::uint64_t size = sizeof(FocusRecord);
    std::int32_t x = 0; // of the press, in device units
    std::int32_t y = 0;
    std::uint64_t reserved = 0;
    std::int32_t origin = program;
    std::int32_t unused = 0;
};
static_assert(sizeof(FocusRecord) == 32 && offsetof(FocusRecord, origin) == 24);

// What a page view asks of the annotations of one type. Slots may be null.
struct ViewAnnotHandler {
    enum Operation : std::uint16_t {
        takeFocus = 0,
        loseFocus = 1,
        activate = 2, // the widget's own Space
        press = 3, // at the request's point
        stopTextControl = 4,
        startTextControl = 5,
        endEditing = 9,
    };
    using Slot = void (*)();

    std::uint64_t size = sizeof(ViewAnnotHandler);
    std::uint32_t version = 2;
    std::uint32_t padding = 0;
    Slot slots0To7[8] = {};
    Atom (*getType)(ViewAnnotHandler*) = nullptr;
    Slot slots9To10[2] = {};
    // For keys that reach no page view; see keyDownInView.
    bool (*keyDown)(ViewAnnotHandler*, PDAnnot, std::uint16_t key, std::int16_t modifiers)
        = nullptr;
    // The layer in which the annotation is drawn; higher ones lie on top.
    Fixed (*getLayer)(ViewAnnotHandler*, PDAnnot) = nullptr;
    void (*pointerEnter)(ViewAnnotHandler*, PDAnnot, PageView) = nullptr;
    void (*pointerExit)(ViewAnnotHandler*, PDAnnot, PageView) = nullptr;
    Slot slots15To18[4] = {};
    bool (*canPerformOp)(
        ViewAnnotHandler*, PDAnnot, PageView, std::uint16_t operation, const FocusRecord*)
        = nullptr;
    bool (*performOp)(
        ViewAnnotHandler*, PDAnnot, PageView, std::uint16_t operation, const FocusRecord*)
        = nullptr;
    // True when the key was taken; others are the page view's.
    bool (*keyDownInView)(
        ViewAnnotHandler*, PDAnnot, PageView, std::uint16_t key, std::int16_t modifiers)
        = nullptr;
    Slot slots22To23[2] = {};
    bool (*click)(ViewAnnotHandler*, PDAnnot, PageView, std::int32_t x, std::int32_t y,
        std::int16_t modifiers, std::int16_t clickCount)
        = nullptr;
    bool (*adjustCursor)(ViewAnnotHandler*, PDAnnot, PageView, std::int32_t x, std::int32_t y)
        = nullptr;
    Slot slots26To27[2] = {};
    // A click that asks for a context menu.
    bool (*contextClick)(ViewAnnotHandler*, PDAnnot, PageView, std::int32_t x, std::int32_t y,
        std::int16_t modifiers, std::int16_t clickCount)
        = nullptr;
    void (*draw)(ViewAnnotHandler*, PDAnnot, PageView, const DeviceRect* update) = nullptr;
    std::int32_t (*slot30)(ViewAnnotHandler*) = nullptr;
    Slot slots31To38[8] = {};
    bool (*getInfoText)(ViewAnnotHandler*, PDAnnot, void* unused, std::int32_t kind, HostText text)
        = nullptr;
    // The annotation to which Tab leads. Directions: 0 the first, 1 the last, 2 the next, 3 the
    // previous one. True without an annotation when the focus leaves the document.
    bool (*nextTabAnnot)(ViewAnnotHandler*, PDAnnot, PageView, std::int32_t direction,
        PDAnnot* annotation, std::int32_t* page)
        = nullptr;
    Slot slots41To43[3] = {};
};
static_assert(sizeof(ViewAnnotHandler) == 368);
static_assert(offsetof(ViewAnnotHandler, getType) == 16 + 8 * 8);
static_assert(offsetof(ViewAnnotHandler, keyDown) == 16 + 11 * 8);
static_assert(offsetof(ViewAnnotHandler, canPerformOp) == 16 + 19 * 8);
static_assert(offsetof(ViewAnnotHandler, click) == 16 + 24 * 8);
static_assert(offsetof(ViewAnnotHandler, contextClick) == 16 + 28 * 8);
static_assert(offsetof(ViewAnnotHandler, getInfoText) == 16 + 39 * 8);
static_assert(offsetof(ViewAnnotHandler, nextTabAnnot) == 16 + 40 * 8);

// What can be selected, or edited in place, in a document, by its type. `data` is the server's own.
struct SelectionServer {
    using Slot = void (*)();

    std::uint64_t size = sizeof(SelectionServer);
    Atom (*getType)() = nullptr;
    void (*selected)(ViewDoc, void* data) = nullptr;
    void* (*keepData)(ViewDoc, void* data) = nullptr; // what the document holds instead of `data`
    void (*lost)(ViewDoc, void* data) = nullptr;
    Slot slot5 = nullptr;
    bool (*canSelectAll)(ViewDoc, void* data) = nullptr;
    void* (*selectAll)(ViewDoc, void* data) = nullptr;
    Slot slots8To9[2] = {};
    bool (*canDelete)(ViewDoc, void* data) = nullptr;
    std::int32_t (*deleteSelected)(ViewDoc, void* data) = nullptr;
    bool (*canCopy)(ViewDoc, void* data) = nullptr;
    std::int32_t (*copy)(ViewDoc, void* data) = nullptr;
    Slot slots14To15[2] = {};
    bool (*canCut)(ViewDoc, void* data) = nullptr;
    std::int32_t (*cut)(ViewDoc, void* data) = nullptr;
    bool (*canPaste)(ViewDoc) = nullptr;
    void (*paste)(ViewDoc) = nullptr;
    Slot slots20To26[7] = {};
    bool (*contextMenu)(ViewDoc, void* data, std::int32_t x, std::int32_t y) = nullptr;
    Slot slots28To31[4] = {};
    // Keys reach the selection before any annotation; true when they were taken.
    bool (*keyDown)(ViewDoc, void* data, std::uint32_t count, const char16_t* characters,
        std::int16_t modifiers)
        = nullptr;
    Slot slot33 = nullptr;
};
static_assert(sizeof(SelectionServer) == 272);
static_assert(offsetof(SelectionServer, canSelectAll) == 48);
static_assert(offsetof(SelectionServer, canCut) == 128);
static_assert(offsetof(SelectionServer, contextMenu) == 216);
static_assert(offsetof(SelectionServer, keyDown) == 256);

// How a view document performs and edits the actions of one type. The host keeps a copy.
struct ViewActionProcs {
    std::uint64_t size = sizeof(ViewActionProcs);
    void (*perform)(void* clientData, PDAction action, ViewDoc document) = nullptr;
    void (*slots2To9[8])() = {};
    // True when the person confirmed and the actions were written.
    bool (*editProperties)(
        void* clientData, ViewDoc document, PDAction* actions, std::int32_t count)
        = nullptr;
    void (*slot11)() = nullptr;
};
static_assert(sizeof(ViewActionProcs) == 96);
static_assert(offsetof(ViewActionProcs, editProperties) == 80);

// Texts belong to the caller. A null label is the host's own.
struct AlertRecord {
    std::uint64_t size = sizeof(AlertRecord);
    void* owner = nullptr;
    HostText title = nullptr;
    std::int32_t icon = 0;
    HostText message = nullptr;
    std::uint16_t beep = 0;
    struct Control {
        std::uint16_t shown = 0;
        HostText label = nullptr;
    };
    Control buttons[3];
    Control checkBox;
    std::uint16_t checked = 0; // as shown, then as the person left it
    // Shown beside the buttons above, with their labels where those are given.
    enum ButtonSet : std::uint16_t { none, ok, okCancel, yesNo, yesNoCancel };
    alignas(8) ButtonSet buttonSet = none;
    std::uint64_t reserved = 0;
};
static_assert(sizeof(AlertRecord) == 136 && offsetof(AlertRecord, buttonSet) == 120);
static_assert(offsetof(AlertRecord, message) == 32 && offsetof(AlertRecord, buttons) == 48);
static_assert(offsetof(AlertRecord, checkBox) == 96 && offsetof(AlertRecord, checked) == 112);

struct FileType {
    char extension[72] = {};
    std::uint32_t typeCode = 0;
    std::uint32_t reserved = 0;
};
static_assert(sizeof(FileType) == 80);

struct FileFilter {
    HostText description = nullptr;
    const FileType* types = nullptr;
    std::int32_t typeCount = 0;
};
static_assert(sizeof(FileFilter) == 24);

struct FileDialogRecord {
    enum Flags : std::uint32_t { openFile = 1, severalFiles = 2, showFilters = 4 };

    std::uint64_t size = sizeof(FileDialogRecord);
    std::uint64_t flags = 0;
    Window owner = nullptr;
    HostText title = nullptr;
    HostText buttonLabel = nullptr;
    std::uint64_t reserved1 = 0;
    FileSystem initialFileSystem = nullptr;
    Path initialFolder = nullptr;
    HostText initialName = nullptr;
    const FileFilter* filters = nullptr;
    std::uint64_t filterCount = 0;
    std::uint64_t reserved2[3] = {};
};
static_assert(sizeof(FileDialogRecord) == 112);
static_assert(offsetof(FileDialogRecord, title) == 24);
static_assert(offsetof(FileDialogRecord, initialFileSystem) == 48);
static_assert(offsetof(FileDialogRecord, filters) == 72);

// What is printed, and where to: there is no paper, but a PDF file.
struct PrintParams {
    const char* file = nullptr; // in place of the one that the person is asked for
    std::int32_t firstPage = 0;
    std::int32_t lastPage = -1; // the last there is
    bool isPrinted = false; // the answer: nobody has cancelled it
};

// The extensions that count as such when a file name is split; others belong to the name.
struct KnownExtensions {
    std::int32_t count = 0;
    const char* const* extensions = nullptr;
};

// Makes documents of files of another kind.
struct ConversionHandler {
    FileFilter filter;
    std::uint16_t isForOpening = 0;
    PDDoc (*convert)(std::uint32_t flags, FileSystem fileSystem, Path path) = nullptr;
};

struct OpenDocParams {
    std::uint64_t size = sizeof(OpenDocParams);
    std::byte reserved[56] = {};
    void* owner = nullptr; // of alerts
    std::uint32_t reservedToo = 0;
    std::uint16_t hasViewType = 0;
    const char* viewType = nullptr; // "AVExternalView" for one inside another application
    std::byte unused[56] = {};
};
static_assert(sizeof(OpenDocParams) == 144 && offsetof(OpenDocParams, owner) == 64);
static_assert(
    offsetof(OpenDocParams, hasViewType) == 76 && offsetof(OpenDocParams, viewType) == 80);

struct ProgressMonitor {
    std::uint64_t size = sizeof(ProgressMonitor);
    void (*begin)(void* clientData) = nullptr;
    void (*end)(void* clientData) = nullptr;
    void (*setDuration)(std::int32_t duration, void* clientData) = nullptr;
    void (*setValue)(std::int32_t value, void* clientData) = nullptr;
    std::int32_t (*getDuration)(void* clientData) = nullptr;
    std::int32_t (*getValue)(void* clientData) = nullptr;
    void (*setText)(HostText text, void* clientData) = nullptr;
};
static_assert(offsetof(ProgressMonitor, setText) == 56);

// One look of an image: 0 normal, 1 disabled, 2 highlighted.
struct ImageStateStream {
    ByteStream stream = nullptr;
    std::uint16_t state = 0;
};
static_assert(sizeof(ImageStateStream) == 16);

#define PELU_TABLE PeluView
#include "pellumo/api/declare_table.h"
