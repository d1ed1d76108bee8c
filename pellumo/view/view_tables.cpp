/*
 * Fills the two function tables by which clients reach the view. installPeluViewTable makes the
 * builder for one of them, hands it to helpers and then sets its own entries; addViewEntries adds
 * to a builder for the other table, which its caller has made. Most entries are a function paired
 * with the entry of the same name, and small lambdas serve those that no single function matches.
 * Both tables lead to some of the same functions and to the same list of host notifications, so a
 * change there shows in either.
 */
#include "pellumo/api/pelu_view.h"
#include "pellumo/core/notifications.h"
#include "pellumo/net/net.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/input.h"
#include "pellumo/view/opening.h"
#include "pellumo/view/records.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/shortcuts.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"

// The include below comes after both names are defined, so they have to stay above it.
#define PELU_TABLE_TYPE PeluViewTable
#define PELU_ENTRIES "pellumo/api/entries/PeluView.def"
#include "pellumo/core/table_builder.inc"

// Pairs an entry with the function of the same name: SET(PeluView, beep) becomes
// table.set(PeluView.beep, beep). It needs a builder called table in scope, and a function that
// can be found from pellumo::view by its bare name.
#define SET(Table, entry) table.set(Table.entry, entry)

namespace pellumo::view {

void addDrawingEntries(TableBuilder<PeluViewUserInterfaceTable>& table);
void setLongOperation(bool running, std::int32_t flags);
void registerOwnActions();
void followDocumentChanges();

void installPeluViewTable()
{
    registerOwnActions();
    followDocumentChanges();
    TableBuilder<PeluViewTable> table{0x800B0000};
    ui::addInterfaceEntries(table);
    addOpeningEntries(table);
    addUndoEntries(table);
    net::addNetEntries(table);
    SET(PeluView, activateFocusAnnot);
    SET(PeluView, beep);
    SET(PeluView, beginPageViewChange);
    SET(PeluView, checkDocPermission);
    SET(PeluView, clearFocusAnnot);
    SET(PeluView, clearSelection);
    SET(PeluView, deviceRectToPage);
    SET(PeluView, drawAppearance);
    SET(PeluView, drawNow);
    SET(PeluView, drawRectOutline);
    SET(PeluView, drawRectStyled);
    SET(PeluView, endAnnotEdit);
    SET(PeluView, endPageViewChange);
    SET(PeluView, enumViewDocs);
    SET(PeluView, findViewDoc);
    SET(PeluView, getActionHandlerByType);
    SET(PeluView, getActionHandlerProcs);
    SET(PeluView, getActiveViewDoc);
    SET(PeluView, getAnnotAtPoint);
    SET(PeluView, getAnnotRect);
    SET(PeluView, getAperture);
    SET(PeluView, getCurrentPageNum);
    SET(PeluView, getCursor);
    SET(PeluView, getDeviceScale);
    SET(PeluView, getDocSelection);
    SET(PeluView, getDrawingColor);
    SET(PeluView, getFirstShownPage);
    SET(PeluView, getFocusAnnot);
    SET(PeluView, getLastShownPage);
    SET(PeluView, getModifierKeys);
    SET(PeluView, getMousePosition);
    SET(PeluView, getNthPageView);
    SET(PeluView, getPageView);
    SET(PeluView, getPageViewCount);
    SET(PeluView, getPageViewDoc);
    SET(PeluView, getPageViewMatrix);
    SET(PeluView, getPageViewPage);
    SET(PeluView, getPDFDocument);
    SET(PeluView, getSelectionType);
    SET(PeluView, getStandardCursor);
    SET(PeluView, goToPage);
    SET(PeluView, handleKeyDown);
    SET(PeluView, invalidateRect);
    SET(PeluView, invertRect);
    table.set(PeluView.performViewDocAction, setActiveViewDoc);
    SET(PeluView, isEscapeReserved);
    SET(PeluView, isFocusAnnot);
    SET(PeluView, isMouseButtonDown);
    SET(PeluView, isPageShown);
    SET(PeluView, isViewDocDead);
    // isViewDocDead serves two entries, this one and the one with its own name, so a change to
    // what it returns reaches the callers of both.
    table.set(PeluView.getViewDocState, isViewDocDead);
    SET(PeluView, isViewDocExternal);
    SET(PeluView, isViewDocSkipped);
    SET(PeluView, openDocWindow);
    SET(PeluView, pageRectToDevice);
    SET(PeluView, performAction);
    SET(PeluView, printViewDoc);
    SET(PeluView, printViewDocWithParams);
    SET(PeluView, registerActionHandler);
    SET(PeluView, registerAnnotHandler);
    SET(PeluView, getAnnotHandlerByType);
    SET(PeluView, registerClickProc);
    SET(PeluView, registerCursorProc);
    SET(PeluView, registerDrawProc);
    SET(PeluView, registerIdleProc);
    SET(PeluView, registerNamedNotification);
    SET(PeluView, registerPageViewContextClick);
    SET(PeluView, registerPageViewKeyDown);
    SET(PeluView, registerSelectionServer);
    SET(PeluView, saveDoc);
    SET(PeluView, saveDocAs);
    SET(PeluView, saveFileDialog);
    SET(PeluView, scrollAnnotIntoView);
    SET(PeluView, scrollTo);
    SET(PeluView, sendNamedNotification);
    SET(PeluView, setCursor);
    SET(PeluView, setDocSelection);
    SET(PeluView, setDrawingColor);
    SET(PeluView, setFocusAnnot);
    SET(PeluView, setLongOperation);
    SET(PeluView, setPageViewPageNum);
    SET(PeluView, setSuppressDrawing);
    SET(PeluView, unregisterAnnotHandler);
    SET(PeluView, unregisterClickProc);
    SET(PeluView, unregisterCursorProc);
    SET(PeluView, unregisterDrawProcWithData);
    SET(PeluView, unregisterNamedNotification);
    SET(PeluView, unregisterPageViewContextClick);
    // The colour is read from the page view when the entry is called, so a client has to call
    // setDrawingColor before drawRect, not after.
    table.set(PeluView.drawRect, [](PageView pageView, const DeviceRect& rect) {
        record(pageView, {graphics::DrawKind::fill, rect, getDrawingColor(pageView)});
    });
    // The point goes through the rectangle conversion as a rectangle without width or height: (10,
    // 20) becomes {10, 20, 10, 20}, and the left top corner of what comes back is the point on the
    // device. Points and rectangles thus share one conversion and agree with each other.
    table.set(PeluView.pagePointToDevice, [](PageView pageView, FixedPoint point) {
        const DeviceRect rect = pageRectToDevice(pageView, {point.x, point.y, point.x, point.y});
        return DevicePoint{rect.left, rect.top};
    });
    table.set(PeluView.devicePointToPage, [](PageView pageView, DevicePoint point) {
        const FixedRect rect = deviceRectToPage(pageView, {point.x, point.y, point.x, point.y});
        return FixedPoint{rect.left, rect.top};
    });
    // Taking the proc off the idle list isn't enough: a deferred call with the same proc and data
    // may still be waiting, and would reach a client that counts on not being called again.
    table.set(PeluView.unregisterIdleProc, [](IdleProc proc, void* clientData) {
        unregisterIdleProc(proc, clientData);
        ui::cancelDeferredCall(proc, clientData);
    });
    table.set(PeluView.registerNotification,
        [](HostNotification number, ExtensionID extension, TableRoutine proc, void* clientData) {
            hostNotifications().add(number, extension, proc, clientData);
        });
    // Passes on the same four values as registerNotification, so a client has to keep what it
    // registered with to take its proc out again.
    table.set(PeluView.unregisterNotification,
        [](HostNotification number, ExtensionID extension, TableRoutine proc, void* clientData) {
            hostNotifications().remove(number, extension, proc, clientData);
        });
}

void addViewEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    addDrawingEntries(table);
    addUndoEntries(table);
    SET(PeluViewUserInterface, registerShortcut);
    SET(PeluViewUserInterface, unregisterShortcut);
    SET(PeluViewUserInterface, addPageViewCallback);
    SET(PeluViewUserInterface, addPageViewDestroyCallback);
    SET(PeluViewUserInterface, checkDocPermission);
    SET(PeluViewUserInterface, getPageAnnots);
    // Makes the same test as checkDocPermission, but also reports a refusal as errNotPermitted.
    // The caller still gets the answer and has to stop by itself when that is false.
    table.set(PeluViewUserInterface.requestDocPermission,
        [](ViewDoc document, std::int32_t object, std::int32_t operation) {
            const bool isPermitted = checkDocPermission(document, object, operation);
            if (!isPermitted)
                ui::reportError(errNotPermitted);
            return isPermitted;
        });
    SET(PeluViewUserInterface, getTabOrderAnnots);
    SET(PeluViewUserInterface, getFocusAnnotWithData);
    table.set(PeluViewUserInterface.getPolicyFlags, [] { return std::uint32_t{0}; });
    SET(PeluViewUserInterface, resetFocus);
    // Writes straight into the document, which therefore must not be null.
    table.set(PeluViewUserInterface.setDocAutoSave,
        [](ViewDoc document, bool isOn) { document->savesItself = isOn; });
    SET(PeluViewUserInterface, registerAccessKeyHandler);
    SET(PeluViewUserInterface, unregisterAccessKeyHandler);
    // The last number is there for the entry's signature and is ignored. The proc joins the list
    // that registerNotification fills, and unregisterNotification is the way out of it.
    table.set(PeluViewUserInterface.registerNotificationEx,
        [](HostNotification number, ExtensionID extension, TableRoutine proc, void* clientData,
            std::int32_t) { hostNotifications().add(number, extension, proc, clientData); });
    SET(PeluViewUserInterface, removePageViewCallback);
    SET(PeluViewUserInterface, removePageViewDestroyCallback);
    // The Atom isn't looked at: the press goes to handToTool whatever it says. What handToTool
    // returns is dropped here, while toolRightPress passes it on.
    table.set(PeluViewUserInterface.toolClick,
        [](PageView pageView, Atom, std::int32_t x, std::int32_t y, std::int16_t modifiers,
            std::int16_t clickCount) {
            handToTool(pageView, {InputEvent::press, x, y, 0, modifiers, clickCount});
        });
    table.set(PeluViewUserInterface.toolRightPress,
        [](PageView pageView, Atom, std::int32_t x, std::int32_t y, std::int16_t modifiers,
            std::int16_t clickCount) {
            return handToTool(pageView, {InputEvent::contextPress, x, y, 0, modifiers, clickCount});
        });
    table.set(PeluViewUserInterface.getPointerPosition, getMousePosition);
    table.set(PeluViewUserInterface.unregisterPageViewKeyDown, unregisterPageViewKeyDown);
    // The same function as unregisterClickProc in the other table, so a proc registered there can
    // be removed through either. The cursor handler below works likewise.
    table.set(PeluViewUserInterface.unregisterPageViewClickHandler, unregisterClickProc);
    table.set(PeluViewUserInterface.unregisterPageViewCursorHandler, unregisterCursorProc);
}

}
