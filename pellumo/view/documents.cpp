/*
 * Owns the open view documents and tells listeners when one opens, closes or comes to the front.
 * The list is kept in front order, with the active document last, so activating means moving a
 * record to the end. Closing only marks a record; it is destroyed when the outermost CallScope
 * ends, so that callbacks on the way don't lose the documents they work with. Handles are checked
 * by looking them up in the list.
 */
#include "pellumo/api/layout_time.h"
#include "pellumo/model/model.h"
#include "pellumo/net/stand_ins/browser.h"
#include "pellumo/script/script.h"
#include "pellumo/security/opening_changes.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/records.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"
#include "system/work_limit.h"

#include <algorithm>

namespace pellumo::view {
namespace {

constexpr std::int32_t noError = 0; // goes with HostNotification::didOpenViewDoc

// Two observers are equal when all four fields are, so a removal must name the same values as the
// addition.
struct PageViewObserver {
    PageView pageView;
    PageViewEventKind event;
    PageViewDestroyProc proc;
    void* clientData;
    friend bool operator==(const PageViewObserver&, const PageViewObserver&) = default;
};

std::vector<std::unique_ptr<ViewDocRecord>> documents;
std::vector<PageViewObserver> pageViewCallbacks;
// The number of CallScopes under way, plus one while closeWhatWaits runs.
int callDepth = 0;

// Compares addresses and doesn't read through the handle, so that a handle whose record is gone
// can be asked about too.
template <class Records> auto locate(Records& records, const void* handle)
{
    return std::find_if(records.begin(), records.end(),
        [handle](const auto& record) { return record.get() == handle; });
}

// Who is told may take back any of them.
void tellOf(PageViewEventKind event, ViewDocRecord* document)
{
    // Goes through a copy, as a callback may add or remove observers. The count leaves out those
    // removed during the round; those added during it hear of the next event.
    for (const PageViewObserver& callback : std::vector(pageViewCallbacks))
        if (callback.event == event && callback.pageView->document == document
            && std::ranges::count(pageViewCallbacks, callback) > 0)
            callOut([&] { callback.proc(callback.pageView, callback.clientData); });
}

void announceBack(ViewDocRecord* document)
{
    tellOf(caretHides, document);
    tellOf(pageViewWentBack, document);
    notify(hostNotifications(), HostNotification::viewDocLeftFront, document);
}

void announceFront(ViewDocRecord* document)
{
    // Needs at least one page view, which openDocWindow gives each document.
    PageViewRecord* pageView = document->pageViews.front().get();
    tellOf(pageViewCameFront, document);
    tellOf(caretShows, document);
    notify(hostNotifications(), HostNotification::viewDocCameFront, document);
    notify(hostNotifications(), HostNotification::didActivateViewDoc, document);
    notify(
        hostNotifications(), HostNotification::didActivatePageView, document, pageView, PageView{});
    announceChange(*pageView, pageViewTurned);
}

// Selection, focus and undo steps go first, and listeners are told while the document can still be
// found. Then the record leaves the list, and only after that is the PDDoc closed.
void close(ViewDocRecord* document)
{
    clearSelection(document, false);
    for (const auto& pageView : document->pageViews)
        clearFocusAnnot(pageView.get());
    clearUndoList(document);
    notify(interfaceNotifications(), InterfaceNotification::willCloseViewDoc, document);
    notify(hostNotifications(), HostNotification::willCloseViewDoc, document);
    // Asked before the record is erased, since afterwards another document is last in the list.
    const bool wasFront = document == getActiveViewDoc();
    if (wasFront)
        announceBack(document);
    for (const auto& pageView : document->pageViews)
        announceEnd(pageView.get());
    notify(hostNotifications(), HostNotification::didCloseViewDoc, document);
    // Who heard of the end may have ended an edit. Its step has objects of the document.
    clearUndoList(document);

    // Looked up only now because listeners may have changed the order of the list. The local
    // pointer keeps the record alive past the erase, for the page views and the PDDoc still to be
    // let go.
    const auto found = locate(documents, document);
    const std::unique_ptr<ViewDocRecord> record = std::move(*found);
    documents.erase(found);
    for (const auto& pageView : record->pageViews)
        forgetPages(*pageView);
    // An error on closing must not keep the next document from coming to the front.
    catchError([&] { model::closeDoc(record->document); });
    if (wasFront && !documents.empty())
        announceFront(documents.back().get());
}

void closeWhatWaits()
{
    // Searches from the start after each close, which erases a record and may lead listeners to
    // mark or open others.
    const auto next = [] {
        return std::find_if(documents.begin(), documents.end(),
            [](const auto& document) { return document->closing; });
    };
    ++callDepth; // documents that are closed meanwhile wait for their turn
    for (auto document = next(); document != documents.end(); document = next())
        close(document->get());
    --callDepth;
}

}

CallScope::CallScope()
{
    ++callDepth;
}

CallScope::~CallScope()
{
    // If closeDoc is called from a callback of enumViewDocs, the depth is 2 when its own scope
    // ends, so the document stays. The scope of enumViewDocs ends at depth 1 and closes it.
    if (callDepth == 1)
        closeWhatWaits();
    --callDepth;
}

ViewDocRecord* find(ViewDoc document)
{
    return locate(documents, document) == documents.end() ? nullptr : document;
}

PageViewRecord* find(PageView pageView)
{
    for (const auto& document : documents)
        if (locate(document->pageViews, pageView) != document->pageViews.end())
            return pageView;
    return nullptr;
}

PageViewRecord* findOwner(HostImage port)
{
    for (const auto& document : documents)
        for (const auto& pageView : document->pageViews)
            if (locate(pageView->ports, port) != pageView->ports.end())
                return pageView.get();
    return nullptr;
}

void announceEnd(PageView pageView)
{
    notify(hostNotifications(), HostNotification::pageViewSettles, pageView);
    notify(coreToolNotifications(), CoreToolNotification::pageViewGone, pageView);
    // The search starts anew each time, because a callback may change the vector. Each entry is
    // erased before its call and so runs once; entries for other events are dropped without a
    // call.
    const auto next = [&] {
        return std::ranges::find(pageViewCallbacks, pageView, &PageViewObserver::pageView);
    };
    for (auto found = next(); found != pageViewCallbacks.end(); found = next()) {
        const PageViewObserver callback = *found;
        pageViewCallbacks.erase(found);
        if (callback.event == pageViewGoing)
            callOut([&] { callback.proc(pageView, callback.clientData); });
    }
}

void addPageViewDestroyCallback(
    PageView pageView, PageViewEventKind event, PageViewDestroyProc callback, void* clientData)
{
    if (find(pageView))
        pageViewCallbacks.push_back({pageView, event, callback, clientData});
}

void removePageViewDestroyCallback(
    PageView pageView, PageViewEventKind event, PageViewDestroyProc callback, void* clientData)
{
    std::erase(pageViewCallbacks, PageViewObserver{pageView, event, callback, clientData});
}

ViewDoc openDocWindow(PDDoc document, HostText)
{
    CallScope scope;
    // A document has one window. Opening it again brings that window to the front.
    if (ViewDoc shown = findViewDoc(document)) {
        setActiveViewDoc(shown);
        return shown;
    }
    notify(interfaceNotifications(), InterfaceNotification::willShowDoc, document);
    // The limit is looked at before a record exists, so that raising the error leaves no
    // half-opened document in the list.
    if (os::WorkLimit::isPresentOnePassed()) // by its form, which nobody goes on to read
        raiseError(os::WorkLimit::isPresentTimeUp() ? errTakesTooLong : errOutOfMemory);
    catchError([&] { security::watchOpening(document); });
    auto record = std::make_unique<ViewDocRecord>();
    record->document = document;
    record->pageViews.push_back(std::make_unique<PageViewRecord>());
    record->pageViews.front()->document = record.get();

    // Read before the new record is added, which makes that one the active document at once. The
    // former one is told only after didOpenViewDoc.
    ViewDoc former = getActiveViewDoc();
    ViewDoc opened = documents.emplace_back(std::move(record)).get();
    // Plug-ins draw fields when they hear of the document, with the functions that these define.
    script::runDocumentScripts(document);
    notify(hostNotifications(), HostNotification::didOpenViewDoc, opened, noError);
    if (former)
        announceBack(former);
    announceFront(opened);
    script::performOpenAction(opened);
    return opened;
}

void closeDoc(ViewDoc document)
{
    CallScope scope;
    // Only marks the document. If no other scope is under way, the end of this one closes it
    // before the function returns.
    if (find(document))
        document->closing = true;
}

void announceOpenDocs(ExtensionID extension)
{
    CallScope scope;
    enumViewDocs(
        [](ViewDoc document, void* to) {
            // The lambda captures nothing, as it has to be a plain function, so the extension
            // comes in as client data.
            auto listener = static_cast<ExtensionID>(to);
            hostNotifications().sendTo(
                listener, HostNotification::didOpenViewDoc, document, noError);
            if (document == getActiveViewDoc())
                hostNotifications().sendTo(
                    listener, HostNotification::didActivateViewDoc, document);
            return true;
        },
        extension);
}

ViewDoc findViewDoc(PDDoc document)
{
    for (const auto& shown : documents)
        if (shown->document == document)
            return shown.get();
    return nullptr;
}

ViewDoc getActiveViewDoc()
{
    return documents.empty() ? nullptr : documents.back().get();
}

void setActiveViewDoc(ViewDoc document)
{
    const auto found = locate(documents, document);
    if (found == documents.end() || document == getActiveViewDoc())
        return;
    // The former document hears that it leaves while it is still the active one. Then, with a, b,
    // c, d open and b chosen, the rotation gives a, c, d, b.
    announceBack(getActiveViewDoc());
    std::rotate(found, found + 1, documents.end());
    announceFront(document);
}

void enumViewDocs(ViewDocProc proc, void* clientData)
{
    // The callback may open or activate documents, which would upset a loop over the list itself.
    // Documents opened meanwhile aren't visited, and a callback that returns false ends the round.
    std::vector<ViewDoc> snapshot;
    for (const auto& document : documents)
        snapshot.push_back(document.get());
    CallScope scope;
    for (ViewDoc document : snapshot)
        if (find(document) && !proc(document, clientData))
            return;
}

PDDoc getPDFDocument(ViewDoc document)
{
    return find(document) ? document->document : nullptr;
}

bool checkDocPermission(ViewDoc document, std::int32_t object, std::int32_t operation)
{
    PDDoc shown = getPDFDocument(document);
    // The model answers 0 when the operation is allowed. An unknown document allows nothing.
    return shown && model::checkDocPermission(shown, object, operation, nullptr) == 0;
}

bool isViewDocDead(ViewDoc document)
{
    // A marked document counts as dead at once, although find still returns it until its record
    // goes.
    return !find(document) || document->closing;
}

bool isViewDocExternal(ViewDoc document)
{
    return net::isShownByBrowser(getPDFDocument(document));
}

bool isViewDocSkipped(ViewDoc)
{
    return false;
}

PageView getPageView(ViewDoc document)
{
    return getNthPageView(document, 0);
}

PageView getNthPageView(ViewDoc document, std::int32_t index)
{
    // The count is 0 for an unknown document, so this check of the range also keeps its handle
    // from being read.
    return index >= 0 && index < getPageViewCount(document)
        ? document->pageViews[static_cast<std::size_t>(index)].get()
        : nullptr;
}

std::int32_t getPageViewCount(ViewDoc document)
{
    return find(document) ? static_cast<std::int32_t>(document->pageViews.size()) : 0;
}

ViewDoc getPageViewDoc(PageView pageView)
{
    return find(pageView) ? pageView->document : nullptr;
}

}
