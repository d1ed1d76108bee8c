/*
 * Keeps two kinds of focus in step for a signature field: that of the XFA editor and that of the
 * annotation in the viewer. Activation looks up the document's widget for the layout node and
 * focuses its annotation before the base class takes over; deactivation clears that focus before
 * the base class ends the edit.
 */
#include "forms/xfa/client/editors/signature_editor.h"

#include "forms/engine/widgets/buttons.h"
#include "forms/fields/base/widget.h"
#include "forms/xfa/client/display/xfa_display.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/client/editors/host_manager.h"
#include "forms/xfa/client/fields/field_mirror.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

piXFADisplay& displayOf(const XFAClientEditor& editor)
{
    // The cast requires that editors of this kind belong to a piXFAClientManager.
    return static_cast<piXFAClientManager&>(editor.getManager()).getDisplay();
}

// It draws nothing, and has no focus frame of its own.
class piSignatureWidget final : public xqButtonWidget {
public:
    piSignatureWidget()
        : xqButtonWidget(Type::signature)
    {
    }
};

}

bool piXFASignatureEditor::handlesNode(const XFALayoutNode& node) const
{
    return IsFormFieldLayoutNode(node) && IsSignatureField(node->getFormNode());
}

bool piXFASignatureEditor::acceptsEvent(
    const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    // Declining the mouse leaves a press to the annotation; for other activations the base class
    // decides.
    return activation.kind != xqWidgetActivation::mouse
        && XFAClientEditor::acceptsEvent(node, activation);
}

std::unique_ptr<xqWidget> piXFASignatureEditor::createWidget()
{
    return std::make_unique<piSignatureWidget>();
}

bool piXFASignatureEditor::activate(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    const piXFADisplay& display = displayOf(*this);
    const CWidget* const widget
        = display.getForm().fields().findWidgetForFormNode(node->getFormNode());
    // Without a widget or a page view there is no annotation to focus, so the editor doesn't
    // become active.
    if (!widget || !display.getPageView())
        return false;
    PeluView.setFocusAnnot(display.getPageView(), widget->getAnnot(), nullptr);
    return XFAClientEditor::activate(node, activation);
}

bool piXFASignatureEditor::deactivate(const xqWidgetActivation& activation, bool commits)
{
    // The base class has to end the edit even when there is no page view left to clear.
    if (const PageView pageView = displayOf(*this).getPageView())
        PeluView.clearFocusAnnot(pageView);
    return XFAClientEditor::deactivate(activation, commits);
}
