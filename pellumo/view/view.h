#pragma once

#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/core/tables.h"

// Documents on screen, as the host's own code uses them. What each routine does stands in
// pellumo/api/entries/PeluView.def.
//
// Device units are those of all pages laid out one below the other at the present zoom; the
// aperture is the part of them that the window shows. Scrolling moves only the aperture.

namespace pellumo::view {

// Documents and their page views.
ViewDoc openDocWindow(PDDoc document, HostText title);
void closeDoc(ViewDoc document);
bool saveDoc(ViewDoc document);
bool saveDocAs(ViewDoc document);
ViewDoc findViewDoc(PDDoc document);
ViewDoc getActiveViewDoc();
void setActiveViewDoc(ViewDoc document);
void enumViewDocs(ViewDocProc proc, void* clientData);
PDDoc getPDFDocument(ViewDoc document);
bool checkDocPermission(ViewDoc document, std::int32_t object, std::int32_t operation);
bool isViewDocDead(ViewDoc document);
bool isViewDocExternal(ViewDoc document);
bool isViewDocSkipped(ViewDoc document);
PageView getPageView(ViewDoc document);
PageView getNthPageView(ViewDoc document, std::int32_t index);
std::int32_t getPageViewCount(ViewDoc document);
ViewDoc getPageViewDoc(PageView pageView);

// Pages and coordinates.
std::int32_t getCurrentPageNum(PageView pageView);
std::int32_t setPageViewPageNum(PageView pageView, std::int32_t page);
PDPage getPageViewPage(PageView pageView);
std::int32_t getFirstShownPage(PageView pageView);
std::int32_t getLastShownPage(PageView pageView);
bool isPageShown(PageView pageView, std::int32_t page);
void goToPage(PageView pageView, std::int32_t page);
void scrollTo(PageView pageView, std::int32_t x, std::int32_t y);
void setZoom(PageView pageView, double zoom);
FixedMatrix getPageViewMatrix(PageView pageView);
void getDeviceScale(PageView pageView, float* horizontal, float* vertical);
DeviceRect getAperture(PageView pageView);
DeviceRect pageRectToDevice(PageView pageView, const FixedRect& rect);
FixedRect deviceRectToPage(PageView pageView, const DeviceRect& rect);

// Annotations.
DeviceRect getAnnotRect(PageView pageView, PDAnnot annotation);
PDAnnot getAnnotAtPoint(PageView pageView, std::int32_t x, std::int32_t y);
void scrollAnnotIntoView(PageView pageView, PDAnnot annotation);
std::int32_t getPageAnnots(PageView pageView, std::int32_t page, PDAnnot** annotations);
std::int32_t getTabOrderAnnots(PageView pageView, std::int32_t page, PDAnnot** annotations);
ViewAnnotHandler* getAnnotHandlerByType(Atom type);
void registerAnnotHandler(ViewAnnotHandler* handler);
void unregisterAnnotHandler(ViewAnnotHandler* handler);

// The keyboard focus.
PDAnnot getFocusAnnot(PageView pageView);
bool isFocusAnnot(PageView pageView, PDAnnot annotation);
bool setFocusAnnot(PageView pageView, PDAnnot annotation, const FocusRecord* request);
bool getFocusAnnotWithData(PageView pageView, PDAnnot* annotation, FocusRecord* request);
void resetFocus(PageView pageView);
bool clearFocusAnnot(PageView pageView);
bool activateFocusAnnot(PageView pageView, std::int32_t operation);
bool endAnnotEdit(PageView pageView, PDAnnot annotation);

// The selection: what is selected, or edited in place, in a document.
void registerSelectionServer(SelectionServer* server);
bool setDocSelection(ViewDoc document, Atom type, void* data, bool highlight);
void* getDocSelection(ViewDoc document);
Atom getSelectionType(ViewDoc document);
bool clearSelection(ViewDoc document, bool redraw);

// Actions.
void registerActionHandler(
    const ViewActionProcs* procs, void* clientData, const char* type, const char* title);
ViewActionHandler getActionHandlerByType(Atom type);
const ViewActionProcs* getActionHandlerProcs(ViewActionHandler handler);
void performAction(ViewDoc document, PDAction action);

// Hooks, idle routines and notifications.
void registerClickProc(ClickProc proc, void* clientData);
void unregisterClickProc(ClickProc proc, void* clientData);
void registerPageViewContextClick(ClickProc proc, void* clientData);
void unregisterPageViewContextClick(ClickProc proc, void* clientData);
void registerPageViewKeyDown(PageViewKeyProc proc, void* clientData);
void unregisterPageViewKeyDown(PageViewKeyProc proc, void* clientData);
void registerAccessKeyHandler(AccessKeyProc proc, void* clientData);
void unregisterAccessKeyHandler(AccessKeyProc proc, void* clientData);
void registerCursorProc(CursorProc proc, void* clientData);
void unregisterCursorProc(CursorProc proc, void* clientData);
void registerDrawProc(DrawProc proc, void* clientData);
void unregisterDrawProcWithData(DrawProc proc, void* clientData);
void registerIdleProc(IdleProc proc, void* clientData, std::int32_t period);
void unregisterIdleProc(IdleProc proc, void* clientData);
void registerNamedNotification(const char* name, NamedNotificationProc proc, void* clientData);
void unregisterNamedNotification(const char* name, NamedNotificationProc proc, void* clientData);
void sendNamedNotification(const char* name, void* data);

// Keys and pointer. How tests and the program give them stands in pellumo/view/input.h.
bool handleKeyDown(
    PageView pageView, std::uint16_t key, std::int32_t modifiers, std::int32_t reserved);
std::int32_t getModifierKeys();
bool isMouseButtonDown();
bool isEscapeReserved();
DevicePoint getMousePosition(PageView pageView);
Cursor getStandardCursor(std::int32_t id);
Cursor getCursor();
void setCursor(Cursor cursor);
void beep(std::int32_t kind);

// Drawing on a page view. What was drawn is read from pellumo/view/drawing.h.
void invalidateRect(PageView pageView, const DeviceRect* rect);
void drawNow(PageView pageView);
void beginPageViewChange(PageView pageView);
void endPageViewChange(PageView pageView);
void setSuppressDrawing(PageView pageView, bool suppress);
HostColor getDrawingColor(PageView pageView);
void setDrawingColor(PageView pageView, const HostColor& color);
void drawAppearance(PageView pageView, CosObj appearance, const DeviceRect& rect);
void drawRectOutline(PageView pageView, const DeviceRect& rect, std::int16_t width,
    const Fixed* dashes, std::int32_t dashCount);
void drawRectStyled(PageView pageView, const DeviceRect& rect, std::int16_t width,
    const Fixed* dashes, std::int32_t dashCount, std::int32_t style);
void invertRect(PageView pageView, const DeviceRect& rect, bool now);

void addPageViewCallback(void (*callback)(PageView), PageView pageView);
void removePageViewCallback(void (*callback)(PageView), PageView pageView);
void addPageViewDestroyCallback(
    PageView pageView, PageViewEventKind kind, PageViewDestroyProc callback, void* clientData);
void removePageViewDestroyCallback(
    PageView pageView, PageViewEventKind kind, PageViewDestroyProc callback, void* clientData);

void printViewDoc(ViewDoc document);
void printViewDocWithParams(ViewDoc document, PrintParams* params);
// The same for the host's own callers: whoever stands in for the entry takes part.
void requestPrint(ViewDoc document, PrintParams& params);

// Tells a plug-in that was loaded later of the documents that are on screen already.
void announceOpenDocs(ExtensionID extension);

// Puts the page view's part into the table that menus, dialogs and panels share with it.
void addViewEntries(TableBuilder<PeluViewUserInterfaceTable>& table);

void installPeluViewTable();

}
