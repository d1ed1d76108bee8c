#include "pellumo/ui/document_windows.h"

#include "pellumo/core/atoms.h"
#include "pellumo/core/notifications.h"
#include "pellumo/model/model.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/pages/property_container.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>

namespace pellumo::ui {
namespace {

struct DocumentWindow : WindowRecord {
    std::optional<std::uint16_t> formEditMode; // without a value outside form-edit mode
    std::string dataSetEntry;

    void bringToFront() override { view::setActiveViewDoc(document); }
};

constexpr int viewDocClosed = 8;

constexpr std::uint16_t previewing = 1;
constexpr std::uint16_t offersFieldTools = 2;

std::map<ViewDoc, std::shared_ptr<DocumentWindow>> windows;

struct Tooltip {
    PageView pageView = nullptr;
    std::string text;
} tooltip;

DocumentWindow& windowOf(ViewDoc document)
{
    static const bool listening = [] {
        const auto forget = [](ViewDoc closed, void*) { windows.erase(closed); };
        hostNotifications().add(viewDocClosed, nullptr, reinterpret_cast<void*>(+forget), nullptr);
        return true;
    }();
    static_cast<void>(listening);
    auto& window = windows[document];
    if (!window) {
        window = std::make_shared<DocumentWindow>();
        window->document = document;
        window->layer = WindowRecord::documents;
        window->frame = {0, 0, 800, 600};
    }
    return *window;
}

// Widgets that are selected to be edited: a selection of the document as any other, whose data is
// the list of annotations.
using Annots = std::vector<PDAnnot>;

Atom authoringSelection()
{
    static SelectionServer server;
    if (!server.getType) {
        server.getType = [] { return internAtom("Authoring"); };
        server.lost = [](ViewDoc, void* data) { delete static_cast<Annots*>(data); };
        view::registerSelectionServer(&server);
    }
    return server.getType();
}

const Annots* selectedAnnots(ViewDoc document)
{
    return document && view::getSelectionType(document) == authoringSelection()
        ? static_cast<const Annots*>(view::getDocSelection(document))
        : nullptr;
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
    if (tooltip.pageView == pageView)
        tooltip = {};
}

std::string shownTooltip()
{
    return tooltip.text;
}

void showDataSetEntry(ViewDoc dataSet, const HostNameRecord& entry)
{
    if (dataSet)
        windowOf(dataSet).dataSetEntry.assign(entry.bytes, entry.length);
}

std::string shownDataSetEntry(ViewDoc document)
{
    return windowOf(document).dataSetEntry;
}

bool canOpenFormEditing(ViewDoc document, bool, std::int32_t)
{
    return isDocumentView(document) && !view::isViewDocExternal(document);
}

bool getFormEditMode(ViewDoc document, std::uint16_t* mode)
{
    const auto present = document ? windowOf(document).formEditMode : std::nullopt;
    if (mode)
        *mode = present.value_or(0);
    return present.has_value();
}

void setFormEditMode(ViewDoc document, std::uint16_t mode)
{
    windowOf(document).formEditMode
        = static_cast<std::uint16_t>(offersFieldTools | (mode & previewing));
    setActiveTool(getToolByType(internAtom(mode & previewing ? "Hand" : "Authoring")), true);
}

void leaveFormEditMode(ViewDoc document)
{
    windowOf(document).formEditMode.reset();
    setActiveTool(getToolByType(internAtom("Hand")), true);
}

void leaveAuthoringUI(ViewDoc document, bool)
{
    if (selectedAnnots(document))
        view::clearSelection(document, true);
    closePropertyContainers();
}

void selectAnnots(ViewDoc document, Annots annotations)
{
    view::setDocSelection(document, authoringSelection(), new Annots{std::move(annotations)}, true);
}

bool isAnnotSelected(ViewDoc document, PDAnnot annotation)
{
    const Annots* selected = selectedAnnots(document);
    return selected && std::any_of(selected->begin(), selected->end(), [&](PDAnnot each) {
        return model::annotsEqual(each, annotation);
    });
}

bool canEditFieldProperties(ViewDoc document)
{
    return selectedAnnots(document) != nullptr;
}

std::span<const PDAnnot> annotsSelectedIn(ViewDoc document)
{
    const Annots* selected = selectedAnnots(document);
    return selected ? std::span{*selected} : std::span<const PDAnnot>{};
}

void afterFieldDetection(ViewDoc document, bool)
{
    if (!getFormEditMode(document, nullptr))
        setFormEditMode(document, 0);
}

}
