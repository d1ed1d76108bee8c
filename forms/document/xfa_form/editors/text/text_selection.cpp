/*
 * Ties an edited text to the viewer's selection through an interactive context that this object
 * shares ownership of. begin creates the context, offers it to the viewer and registers it; end
 * takes those steps back and may be called at any time, as it does nothing without a context. In
 * between noteMove tells listeners and the screen reader about the caret, and showMenu opens the
 * context's menu.
 */
#include "forms/document/xfa_form/editors/text/text_selection.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/document/xfa_form/editors/text/text_context.h"
#include "forms/document/xfa_form/editors/text/text_procedures.h"
#include "forms/engine/widgets/text_widget_base.h"
#include "forms/fields/textedit/services/registries.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/util/screen/current_page.h"

XFATextSelection::XFATextSelection(XFAClientEditor& editor)
    : editor_(editor)
{
}

XFATextSelection::~XFATextSelection()
{
    end();
}

bool XFATextSelection::begin(xqTextWidgetBase& widget, std::shared_ptr<xqTextRegion> text)
{
    // A second begin without an end would otherwise leave the former context registered and
    // selected.
    end();
    const PDDoc document = editor_.getManager().getDisplay().getForm().getDocument();
    view_ = document ? PeluView.findViewDoc(document) : nullptr;
    if (!view_)
        return false;
    context_ = std::make_shared<piWidgetInteractiveContext>(editor_, widget, std::move(text));
    // Stays false unless the call comes through with a yes, so a failing host call counts as a
    // refusal.
    bool isTaken = false; // not by a document that is closing
    tryHost([&] { isTaken = SetTextSelection(view_, context_.get(), true); });
    if (!isTaken) {
        end();
        return false;
    }
    // Only a selection that was taken gets registered; end undoes this with ForgetTextContext.
    RegisterActiveTextContext(view_, context_.get());
    if (widget.isRichText())
        shortcuts_.install();
    return true;
}

void XFATextSelection::end()
{
    // The member is emptied first, so that a call back into end during the steps below returns at
    // once. The local pointer keeps the context alive until they are done.
    const std::shared_ptr<piWidgetInteractiveContext> context = std::exchange(context_, nullptr);
    if (!context)
        return;
    shortcuts_.remove();
    context->isClosing = true;
    // Something else may have been selected meanwhile, and that must not be cleared. The cast
    // gives the address of the base type, which can differ from that of the whole object.
    if (PeluView.getDocSelection(view_) == static_cast<PLTSInteractiveContext*>(context.get()))
        PeluView.clearSelection(view_, true);
    ForgetTextContext(context.get());
}

bool XFATextSelection::isOn() const
{
    // A lost context is still held, and end still has to be called for it.
    return context_ && !context_->isLost;
}

void XFATextSelection::noteMove() const
{
    const piXFADisplay& display = editor_.getManager().getDisplay();
    FormsNotificationRecord record{.document = display.getForm().getDocument()};
    // Sent only while the form has its document and a field has the focus; the reader below is
    // told regardless of that.
    if (record.document && editor_.getManager().getFocusLayoutNode())
        BroadcastFormsNotification(FormsNotification::ContextSelectionDidChange, record);
    const piTextWidget* const box = FindTextBox(editor_.getWidget());
    if (const piTextProcedures* const reader = box ? box->getProcedures() : nullptr)
        reader->noteCaretMove();
}

bool XFATextSelection::showMenu(const XFAPagePoint& at)
{
    const piXFADisplay& display = editor_.getManager().getDisplay();
    const PageView pageView = display.getPageView();
    if (!isOn() || !pageView)
        return false;
    DevicePoint point;
    {
        // The page is current just for the conversion; the block ends that before the menu opens.
        const CurrentPage current(pageView, display.getDocumentPage(at.page));
        point = display.xfaPointToDevice(pageView, at.point);
    }
    context_->showContextMenu(point.x, point.y);
    return true;
}
