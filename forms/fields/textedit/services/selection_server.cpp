/*
 * Presents an edit to the host as the selection of its document. InitTextSelectionServer sets the
 * selection type, fills a record of callbacks and registers it; from then on the host calls back
 * with the context as untyped data, and the callbacks pass the request on. Beside that,
 * notifications keep a set of the view documents in front, which decides whether a newly selected
 * context starts active. Nothing here owns a context.
 */
#include "forms/fields/textedit/services/interactive_context.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <set>

// The host's side of an edit: its context is what is selected in its document.

namespace {

Atom TextSelectionType = Atom::none;
// View documents that came to the front and have not left it or closed since.
std::set<ViewDoc> ActivatedViewDocs;
// Registered by address, so it must last as long as the host may call it.
SelectionServer TextSelectionServerRecord;

PLTSInteractiveContext& interactiveContextOf(void* selection)
{
    // Right only for data that went in as a PLTSInteractiveContext pointer, as SetTextSelection
    // passes it. A pointer to a derived class put through void* directly need not have the same
    // address.
    return *static_cast<PLTSInteractiveContext*>(selection);
}

bool isTextSelected(ViewDoc view)
{
    // Before InitTextSelectionServer the type is Atom::none, and no view counts as holding a text
    // selection.
    return TextSelectionType != Atom::none && PeluView.getSelectionType(view) == TextSelectionType;
}

void TextSelOnSelect(ViewDoc view, void* data)
{
    if (PeluView.isViewDocDead(view))
        raiseHostError(errGeneral);
    interactiveContextOf(data).setActive(ActivatedViewDocs.contains(view));
}

template <bool (PLTSInteractiveContext::*test)()> bool ask(ViewDoc, void* data)
{
    return (interactiveContextOf(data).*test)();
}

template <void (PLTSInteractiveContext::*command)(), std::int32_t answer>
std::int32_t run(ViewDoc, void* data)
{
    (interactiveContextOf(data).*command)();
    // A fixed answer chosen at registration: 1 for copy, 0 for clear and cut.
    return answer;
}

template <bool isActive> void TextSelOnDocActivation(ViewDoc view, void*)
{
    // The set is updated first and for views without an edit too, since TextSelOnSelect asks it
    // when an edit is selected later.
    if (isActive)
        ActivatedViewDocs.insert(view);
    else
        ActivatedViewDocs.erase(view);
    if (PLTSInteractiveContext* context = FindActiveTextContext(view);
        context && isTextSelected(view))
        context->setActive(isActive);
}

void TextSelOnDocRemoved(ViewDoc view, void*)
{
    // A closed view document must leave the set, or a new one at the same address would count as
    // in front.
    ActivatedViewDocs.erase(view);
}

template <auto routine> void follow(HostNotification notification)
{
    PeluView.registerNotification(notification, extensionID, hostCallback<routine>(), nullptr);
}

}

void InitTextSelectionServer()
{
    using Context = PLTSInteractiveContext;
    TextSelectionType = "PeluTextEditSelection"_atom;
    SelectionServer& server = TextSelectionServerRecord;
    server.getType = hostCallback<GetTextSelectionType>();
    server.selected = hostCallback<TextSelOnSelect>();
    server.keepData = makeCallback(+[](ViewDoc, void* data) { return data; });
    server.lost
        = makeCallback(+[](ViewDoc, void* data) { interactiveContextOf(data).selectionLost(); });
    server.canSelectAll = hostCallback<ask<&Context::canSelectAll>>();
    server.selectAll = makeCallback(+[](ViewDoc view, void* data) {
        interactiveContextOf(data).selectAll();
        return PeluView.getDocSelection(view); // another by now, if a listener has ended the edit
    });
    server.canDelete = hostCallback<ask<&Context::canClear>>();
    server.deleteSelected = hostCallback<run<&Context::clear, 0>>();
    server.canCopy = hostCallback<ask<&Context::canCopy>>();
    server.copy = hostCallback<run<&Context::copy, 1>>();
    server.canCut = hostCallback<ask<&Context::canCut>>();
    server.cut = hostCallback<run<&Context::cut, 0>>();
    // The host passes no data here, so the context is fetched from the selection, once the type
    // has shown that the data is one.
    server.canPaste = makeCallback(+[](ViewDoc view) {
        return isTextSelected(view)
            && interactiveContextOf(PeluView.getDocSelection(view)).canPaste();
    });
    server.paste = makeCallback(+[](ViewDoc view) {
        if (isTextSelected(view))
            interactiveContextOf(PeluView.getDocSelection(view)).paste();
    });
    server.contextMenu = makeCallback(+[](ViewDoc, void* data, std::int32_t x, std::int32_t y) {
        interactiveContextOf(data).showContextMenu(x, y);
        return true;
    });
    server.keyDown = makeCallback(+[](ViewDoc, void* data, std::uint32_t count,
                                       const char16_t* characters, std::int16_t modifiers) {
        return interactiveContextOf(data).handleKey({characters, count}, modifiers);
    });
    PeluView.registerSelectionServer(&server);
    follow<TextSelOnDocActivation<true>>(HostNotification::viewDocCameFront);
    follow<TextSelOnDocActivation<false>>(HostNotification::viewDocLeftFront);
    follow<TextSelOnDocRemoved>(HostNotification::didCloseViewDoc);
}

void TerminateTextSelectionServer()
{
    ActivatedViewDocs.clear();
}

Atom GetTextSelectionType()
{
    return TextSelectionType;
}

bool SetTextSelection(ViewDoc view, PLTSInteractiveContext* context, bool highlight)
{
    return PeluView.setDocSelection(view, TextSelectionType, context, highlight);
}

void ClearTextSelection(ViewDoc view)
{
    // Selections of other types are left as they are.
    if (isTextSelected(view))
        PeluView.clearSelection(view, true);
}

void NotifyTextSelectionChanged(ViewDoc view)
{
    if (isTextSelected(view))
        PeluViewUserInterface.notifySelectionChanged(view, TextSelectionType);
}
