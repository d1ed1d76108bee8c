/*
 * Gives each document view a window record, made when it is first asked for and kept in a map
 * until the view closes. The functions that read or change the message bar and the shown data set
 * entry go through windowOf, so they create the record if need be. The tooltip is a single one for
 * all pages and is kept apart from the windows.
 */
#include "pellumo/ui/document_windows.h"

#include "pellumo/core/notifications.h"
#include "pellumo/model/model.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/view.h"

#include <map>
#include <memory>

namespace pellumo::ui {
namespace {

struct DocumentWindow : WindowRecord {
    std::string dataSetEntry;
    bool showsMessageBar = false;

    // Being in front means being the active view. The map itself has no order from front to back.
    void bringToFront() override { view::setActiveViewDoc(document); }
};

// Shared, since code that works on a window may still hold it when its document closes.
std::map<ViewDoc, std::shared_ptr<DocumentWindow>> windows;

struct Tooltip {
    PageView pageView = nullptr;
    std::string text;
} tooltip;

DocumentWindow& windowOf(ViewDoc document)
{
    // Runs once, with the first window, so the listener isn't registered again for each document.
    static const bool listening = [] {
        // Without this a later document at the same address would get the window of the closed
        // one.
        const auto forget = [](ViewDoc closed, void*) { windows.erase(closed); };
        // The plus turns the lambda into a plain function pointer, which the cast needs.
        hostNotifications().add(HostNotification::didCloseViewDoc, nullptr,
            reinterpret_cast<TableRoutine>(+forget), nullptr);
        return true;
    }();
    static_cast<void>(listening);
    auto& window = windows[document];
    if (!window) {
        window = std::make_shared<DocumentWindow>();
        window->document = document;
        window->layer = WindowRecord::documents;
        window->frame = {0, 0, 800, 600};
        // Nobody else shows the bar of such a document: it is there for its author's name.
        const PDDoc shown = view::getPDFDocument(document);
        window->showsMessageBar = shown && model::isDocCertified(shown);
    }
    return *window;
}

}

Window getViewDocWindow(ViewDoc document)
{
    return document ? &windowOf(document) : nullptr;
}

void selectWindow(Window window)
{
    if (window)
        window->bringToFront();
}

bool isDocumentView(ViewDoc document)
{
    return document && view::getPDFDocument(document);
}

PDDoc getViewPDFDocument(ViewDoc document)
{
    return view::getPDFDocument(document);
}

Panel getPanel(ViewDoc, const char*)
{
    return nullptr; // the windows of this host have no panels
}

void showTooltip(PageView pageView, HostText text, std::int32_t)
{
    tooltip = {pageView, toUTF8(text)};
}

void hideTooltip(PageView pageView, std::int32_t, bool)
{
    // A late call for a page that was left must not take away the tooltip of the next one.
    if (tooltip.pageView == pageView)
        tooltip = {};
}

std::string shownTooltip()
{
    return tooltip.text;
}

void showDataSetEntry(ViewDoc dataSet, const HostNameRecord& entry)
{
    // The name is taken by its length and not up to a zero byte.
    if (dataSet)
        windowOf(dataSet).dataSetEntry.assign(entry.bytes, entry.length);
}

void setDocMessageBarState(ViewDoc document, bool shown, bool)
{
    if (document)
        windowOf(document).showsMessageBar = shown;
}

bool showsMessageBar(ViewDoc document)
{
    return document && windowOf(document).showsMessageBar;
}

std::string shownDataSetEntry(ViewDoc document)
{
    return windowOf(document).dataSetEntry;
}

}
