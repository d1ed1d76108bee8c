/*
 * Remembers per document which appearance each widget made for the screen, and has the widget
 * release it when it is replaced, removed, or when the document is about to be saved or closed.
 * The table is keyed by plain pointers, so a dying widget has to be taken out through forget, as
 * its destructor does.
 */
#include "forms/fields/base/state_appearance_cache.h"

#include "forms/fields/base/widget.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view.h"

#include <unordered_map>
#include <utility>
#include <vector>

namespace {

using Widgets = std::unordered_map<CWidget*, StateAppearanceCache::Record>;

std::unordered_map<PDDoc, Widgets>& documents()
{
    static std::unordered_map<PDDoc, Widgets> all;
    return all;
}

// Releasing leaves the document as it was before the appearance was made.
void release(PDDoc document, CWidget& widget, CosObj appearance)
{
    const DocFlagsGuard screenDoesNotCount{document};
    widget.releaseAppearance(appearance);
}

void PurgeStateAppearanceCache(PDDoc document, void*)
{
    // The document's table is taken out before anything is released, so the loop doesn't depend on
    // the cache staying as it is.
    if (const auto widgets = documents().extract(document))
        for (const auto& [widget, record] : widgets.mapped())
            release(document, *widget, record.appearance);
}

}

void InitStateAppearanceCache()
{
    for (const HostNotification notification :
        {HostNotification::willCloseDoc, HostNotification::willSaveDoc})
        PeluView.registerNotification(
            notification, extensionID, hostCallback<PurgeStateAppearanceCache>(), nullptr);
}

void TermStateAppearanceCache()
{
    documents().clear();
}

const StateAppearanceCache::Record* StateAppearanceCache::find(const CWidget& widget)
{
    const auto widgets = documents().find(widget.getDocument());
    if (widgets == documents().end())
        return nullptr;
    const auto record = widgets->second.find(const_cast<CWidget*>(&widget));
    return record == widgets->second.end() ? nullptr : &record->second;
}

void StateAppearanceCache::put(CWidget& widget, CosObj appearance, std::uint16_t mode)
{
    // The former appearance has to be released before its record is overwritten.
    remove(widget);
    documents()[widget.getDocument()][&widget] = {appearance, mode};
}

void StateAppearanceCache::remove(CWidget& widget)
{
    if (const Record* record = find(widget)) {
        // The record lies in the table and dies with forget, so the appearance is copied out
        // first.
        CosObj appearance = record->appearance;
        forget(widget);
        release(widget.getDocument(), widget, appearance);
    }
}

void StateAppearanceCache::removeIf(const std::function<bool(CWidget&)>& routine)
{
    // The routine may run scripts that change the tables or delete widgets, so the candidates are
    // collected before the first call.
    std::vector<std::pair<CWidget*, WidgetGuard>> candidates;
    for (const auto& [document, widgets] : documents())
        for (const auto& [widget, record] : widgets)
            candidates.emplace_back(widget, WidgetGuard{*widget});
    // The guard is asked twice: an earlier call may have deleted this widget, and so may its own.
    for (const auto& [widget, isLive] : candidates)
        if (isLive && routine(*widget) && isLive)
            remove(*widget);
}

void StateAppearanceCache::forget(const CWidget& widget)
{
    // The tables are searched because the widget can't be asked for its document: that goes
    // through getField, which is pure virtual by the time the base destructor runs.
    for (auto& [document, widgets] : documents())
        if (widgets.erase(const_cast<CWidget*>(&widget)))
            return;
}
