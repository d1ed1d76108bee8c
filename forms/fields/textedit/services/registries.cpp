/*
 * Keeps track of which edit belongs to which view, and of one shared text context per document.
 * CreateInPlaceEdit enters a new edit as active; MoveTextContextToEnding takes it to the second
 * map, and ForgetTextContext removes it from both. The maps hold plain pointers and own no edit,
 * so an edit must be forgotten before it is destroyed.
 */
#include "forms/fields/textedit/services/registries.h"

#include "forms/engine/text/display/text_context.h"
#include "forms/fields/textedit/edit_client.h"
#include "forms/fields/textedit/host_errors.h"
#include "forms/fields/textedit/services/pelu_interactive_context.h"
#include "forms/fields/textedit/text/link_style.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <map>

namespace {

using Registry = std::map<ViewDoc, PLTSInteractiveContext*>;

Registry ActiveTextContexts;
Registry EndingTextContexts;

// Never destroyed: a context must not end after the host has.
std::map<PDDoc, xqRef<xqTextContext>>& DocumentTextContexts()
{
    static auto& all = *new std::map<PDDoc, xqRef<xqTextContext>>;
    return all;
}

PLTSInteractiveContext* find(const Registry& registry, ViewDoc view)
{
    const auto found = registry.find(view);
    return found == registry.end() ? nullptr : found->second;
}

void erase(Registry& registry, const PLTSInteractiveContext* context)
{
    // Goes by the pointer's value and doesn't follow it, whatever view the entry is under.
    std::erase_if(registry, [&](const auto& entry) { return entry.second == context; });
}

bool edits(PLTSInteractiveContext* context, PDAnnot annotation)
{
    // A null context gives a null cast, so a view without an edit answers false, as does another
    // kind of context.
    const auto* own = dynamic_cast<PLTSPeluInteractiveContext*>(context);
    return own && PDModel.annotsEqual(annotation, own->getAnnot());
}

}

PLTSInteractiveContext* FindActiveTextContext(ViewDoc view)
{
    return find(ActiveTextContexts, view);
}

bool IsAnnotInActiveEdit(ViewDoc view, PDAnnot annotation)
{
    return edits(FindActiveTextContext(view), annotation);
}

PLTSInteractiveContext* FindEndingTextContext(ViewDoc view)
{
    return find(EndingTextContexts, view);
}

bool IsAnnotInEndingEdit(ViewDoc view, PDAnnot annotation)
{
    return edits(FindEndingTextContext(view), annotation);
}

void RegisterActiveTextContext(ViewDoc view, PLTSInteractiveContext* context)
{
    if (view && context)
        ActiveTextContexts.emplace(view, context);
}

void UnregisterActiveTextContext(ViewDoc view, PLTSInteractiveContext* context)
{
    // A view that has a different context by now keeps it.
    if (FindActiveTextContext(view) == context)
        ActiveTextContexts.erase(view);
}

void MoveTextContextToEnding(ViewDoc view, PLTSInteractiveContext* context)
{
    erase(ActiveTextContexts, context);
    EndingTextContexts.emplace(view, context);
}

void ForgetTextContext(PLTSInteractiveContext* context)
{
    erase(ActiveTextContexts, context);
    erase(EndingTextContexts, context);
}

PLTSPeluInteractiveContext* CreateInPlaceEdit(const TextEditParams& params, PageView pageView,
    std::unique_ptr<PeluTextEditClient> client, PDAnnot annotation, bool externallyDriven,
    bool xfaDocument)
{
    const ViewDoc view = PeluView.getPageViewDoc(pageView);
    // The scripts of an edit that ends may start another.
    constexpr int patience = 10;
    // When clearing starts another edit, the next round clears that one too; after ten rounds the
    // new edit goes ahead regardless.
    for (int round = 0;
         round < patience && PeluView.getSelectionType(view) == GetTextSelectionType(); ++round)
        ClearTextSelection(view);

    auto context = std::make_unique<PLTSPeluInteractiveContext>(params, annotation);
    // Entered before the set-up, so that look-ups made during it already find this edit.
    RegisterActiveTextContext(view, context.get());
    const std::int32_t error = tryHost([&] {
        if (!WithHostErrors([&] {
                return context->InitInPlaceEdit(
                    pageView, std::move(client), externallyDriven, xfaDocument);
            }))
            raiseHostError(errFailed);
    });
    // An error is dropped if the host already has this context as its selection: the edit is then
    // kept and returned. The pointer is compared as the base class, the form in which
    // SetTextSelection hands it over.
    if (error != 0
        && PeluView.getDocSelection(view) != static_cast<PLTSInteractiveContext*>(context.get()))
        raiseHostError(error);
    return context.release();
}

xqTextContext* GetDocumentTextContext(PDDoc document)
{
    if (!document)
        return nullptr;
    // The first request for a document makes an empty entry, filled below; later ones get the same
    // context until RemoveDocumentTextContext drops the entry.
    xqRef<xqTextContext>& context = DocumentTextContexts()[document];
    if (!context) {
        context = xqRef<xqTextContext>{new xqTextContext};
        context->getStyleSheet().setPredefinedStyle(StyleKind::anchor, piStyleAnchor{document});
    }
    return context.get();
}

void RemoveDocumentTextContext(PDDoc document)
{
    DocumentTextContexts().erase(document);
}
