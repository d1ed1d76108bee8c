#pragma once

#include <cstdint>

// What the host tells of to those who have registered for it. Three tables have a
// registerNotification, and each numbers its notifications on its own. Behind each number stands
// what the listener gets before its client data.

// Of PeluView, and of PeluViewUserInterface.registerNotificationEx.
enum class HostNotification : std::int32_t {
    willUnloadPlugins = 1, // nothing
    didActivateViewDoc = 2, // view document
    didOpenViewDoc = 4, // view document, error
    viewDocCameFront = 5, // view document
    viewDocLeftFront = 6, // view document
    willCloseViewDoc = 7, // view document
    didCloseViewDoc = 8, // view document
    willLoseSelection = 9, // view document, type of the selection
    didChangeSelection = 10, // view document
    didDrawPageView = 13, // page view
    didChangePageView = 14, // page view, bits of PageViewChange
    willInsertPages = 15, // document, page before, source document
    didInsertPages = 16, // document, page before, source document, its first page, last page, error
    willDeletePages = 21, // document, first page, last page
    didDeletePages = 22, // document, first page, last page, error
    willChangePages = 23, // document
    didChangePages = 24, // document, PagesChange
    didSaveCopy = 26, // document, which stays modified
    willSaveDoc = 32, // document; the save goes on whatever a listener raises
    didSaveDoc = 33, // document
    willRemoveAnnot = 37, // page, index of the annotation
    didAddAnnot = 39, // annotation, page
    willChangeAnnot = 40, // annotation, key
    didChangeAnnot = 41, // annotation, key
    didOpenWithoutWindow = 51, // document
    willWriteDoc = 56, // document, SaveParams; an error that a listener raises ends the save
    didPrint = 58, // view document
    willCloseDoc = 59, // document
    didRemoveName = 76, // name tree, the name as it was in it
    docGoesAway = 77, // document
    didChangePreference = 91, // section, key
    willDrawPageView = 95, // page view
    didActivatePageView = 100, // view document, page view, the one before
    // Page view. It goes, or its document is about to be saved or closed: who has put work on it
    // off does it now.
    pageViewSettles = 102,
    willEndHost = 116, // nothing; comes before willUnloadPlugins, while all windows are open
    didChangeTool = 117, // view document, old tool, new tool
    didOpenDoc = 118, // document
};

// After each of these, who shows the selection of a view document looks at it anew. They carry the
// view document.
inline constexpr HostNotification selectionNotifications[] = {HostNotification::didChangeSelection,
    HostNotification{52}, HostNotification{53}, HostNotification{114}};

enum PageViewChange : std::int32_t {
    pageViewScrolled = 1,
    pageViewTurned = 2, // to another page
    pageViewResized = 4,
    pageViewZoomed = 8,
};

enum PagesChange : std::int32_t { pagesInserted = 0, pagesDeleted = 1, pagesLookDifferent = 5 };

// Of PeluViewUserInterface.
enum class InterfaceNotification : std::int32_t {
    willCloseViewDoc = 7, // view document; nothing can stop it any more
    willShowDoc = 89, // document, which is open and about to get its window
};

// Of CoreTool.
enum class CoreToolNotification : std::int32_t {
    pageViewGone = 0, // page view
    willChangeCell = 11, // row of a portfolio's table, column
    didChangeCell = 12, // row, column
    didCloseDoc = 27, // document; its objects go next
};
