/*
 * Finds, moves and clears the input focus for a form's scripts. If the rendering has a client
 * manager, that does the work; otherwise the form node is matched with its widget and the viewer's
 * page annotations are used. A node that can't take the focus yet may be remembered by its
 * expression in `pendingFocus`.
 */
#include "forms/document/pageview/annot_focus.h"
#include "forms/document/xfa_form/above/focus.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_scripts/host/host_bridge.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/combo_box/combo_drop_down.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/pd_model.h"

namespace {

ViewDoc viewOf(const piDocumentContext& form)
{
    return form.getDocument() ? PeluView.findViewDoc(form.getDocument()) : nullptr;
}

// Hidden annotations never qualify. One with the no-view flag does only if it can toggle that
// flag, and then its layer isn't checked. The rest must be neither invisible nor on a layer that
// is switched off.
bool canTakeFocus(PDAnnot annotation, PDDoc document)
{
    const std::uint32_t flags = PDModel.getAnnotFlags(annotation);
    if (flags & annotHidden)
        return false;
    if (flags & annotNoView)
        return flags & annotToggleNoView;
    return !(flags & annotInvisible)
        && PDModel.isAnnotVisible(annotation, PDModel.getOCContext(document));
}

bool isDropDownList(XFANodeImpl& node)
{
    return node.isKindOf(classFormField) && IsXFADropDownList(PeekXFAChoice(&node, XFATag::ui));
}

}

XFANode piPseudoModel::getFocus()
{
    if (const XFAClientManager* client = form_.rendering().getClientManager())
        return client->getFocusFormNode();
    const ViewDoc view = viewOf(form_);
    const PageView pageView = view ? PeluView.getPageView(view) : nullptr;
    const PDAnnot annotation = pageView ? PeluView.getFocusAnnot(pageView) : nullptr;
    // Other annotations, such as comments, can have the focus too, but belong to no form field.
    if (!annotation || PDModel.getAnnotType(annotation) != "Widget"_atom)
        return nullptr;
    CPDField* field = GetFieldFromAnnot(annotation);
    return field ? field->getXFANode(true) : nullptr;
}

void piPseudoModel::setFocus(XFANodeImpl* node)
{
    const ViewDoc view = viewOf(form_);
    XFAClientManager* client = form_.rendering().getClientManager();
    if (!view)
        return;
    // Null means that nothing shall have the focus; the client commits the open edit before it
    // lets go.
    if (!node && client) {
        client->commitAndDeactivate(activationByProgram);
        return;
    }
    if (!node) {
        const xqRef<piDocumentContext> form(&form_); // ending an edit runs scripts
        PeluView.clearSelection(view, true);
        // The scripts may have closed the document, so the view is looked up again before it is
        // used.
        if (viewOf(*form))
            PeluView.clearFocusAnnot(PeluView.getPageView(view));
        return;
    }
    ShowXFAField(form_, XFANode(node));
}

void ShowXFAField(piDocumentContext& form, const XFANode& node)
{
    const ViewDoc view = viewOf(form);
    if (!view)
        return;
    // Only visible fields and exclusion groups can be shown; for other nodes the request is
    // dropped without an error.
    if ((node->getTag() != XFATag::field && node->getTag() != XFATag::exclGroup)
        || node->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
        return;
    if (XFAClientManager* client = form.rendering().getClientManager()) {
        client->requestFocus(node, false);
        return;
    }
    const CWidget* widget = form.fields().findWidgetForFormNode(node.get());
    const XFAFormLayout* layout = form.rendering().getLayout();
    // A pending layout change may still create the widget or make it visible. An existing widget
    // that can't take the focus is waited for as well, but without a widget and with a settled
    // layout the request ends here.
    const bool isAwaited = widget // or in a new row, or in what was hidden until now
        || (layout && (layout->haveContentsChanged || layout->hasDirtyNodes()));
    if (widget && canTakeFocus(widget->getAnnot(), form.getDocument()))
        ScheduleShowAnnot(view, widget->getAnnot());
    else if (isAwaited)
        form.pendingFocus = node->getSOMExpression();
}

void piPseudoModel::openList(XFANodeImpl& node)
{
    if (!isDropDownList(node))
        return;
    if (XFAClientManager* client = form_.rendering().getClientManager()) {
        // The flag is what differs from the plain focus request in ShowXFAField().
        client->requestFocus(&node, true);
        return;
    }
    const CWidget* widget = form_.fields().findWidgetForFormNode(&node);
    if (const ViewDoc view = viewOf(form_); view && widget)
        OpenComboDropDown(view, widget->getAnnot());
}
