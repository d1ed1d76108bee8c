/*
 * Hands what is done to a signature field of the form to the handler of the matching annotation in
 * the document. activate looks the annotation up and focuses it, and annotation_ holds it until
 * deactivate. A release of the mouse is noted in released_, from which onAction tells the handler
 * where the press was. Signing can end the edit or change the document, so the annotation is
 * checked again before it is used.
 */
#include "forms/document/xfa_form/editors/signature_editor.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/field_editors.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/engine/widgets/buttons.h"
#include "forms/fields/above/page_view.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/current_page.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/access.h"
#include "pellumo/api/pd_model.h"

namespace {

const FieldEditHandler& signatureHandler()
{
    return *FindFieldEditHandler("Sig"_atom);
}

// The point's page is made the current one of the view for the conversion; the guard lives until
// the result has been computed.
DevicePoint onDevice(const piXFADisplay& display, const XFAPagePoint& at)
{
    const CurrentPage current(display.getPageView(), display.getDocumentPage(at.page));
    return display.xfaPointToDevice(display.getPageView(), at.point);
}

class piSignatureWidget final : public xqButtonWidget {
public:
    // The callback stands in for the button's own pressed look. It isn't told whether the button
    // goes down or up, and runs in both cases.
    explicit piSignatureWidget(std::function<void()> showPress)
        : xqButtonWidget(Type::signature)
        , showPress_(std::move(showPress))
    {
    }

protected:
    void showPressed(bool) override { showPress_(); }

private:
    const std::function<void()> showPress_;
};

}

bool piXFASignatureEditor::handlesNode(const XFALayoutNode& node) const
{
    return IsFormFieldLayoutNode(node) && IsSignatureField(node->getFormNode());
}

std::unique_ptr<xqWidget> piXFASignatureEditor::createWidget()
{
    // The callback holds a bare pointer to the editor, so the widget must not outlive it.
    return std::make_unique<piSignatureWidget>([this] { showPress(); });
}

void piXFASignatureEditor::showPress() const
{
    if (const PageView pageView = getManager().getDisplay().getPageView();
        pageView && PDModel.isAnnotValid(annotation_))
        DrawWidgetHighlight(pageView, GetWidgetFromAnnot(annotation_));
}

void piXFASignatureEditor::setCursor()
{
    SetXFAEditCursor();
}

bool piXFASignatureEditor::activate(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    const piXFADisplay& display = getManager().getDisplay();
    const CWidget* const widget
        = display.getForm().fields().findWidgetForFormNode(node->getFormNode());
    const PageView pageView = display.getPageView();
    // Refused before anything has changed: without a widget in the document or a page view there
    // is nothing to hand the focus to.
    if (!widget || !pageView)
        return false;
    annotation_ = widget->getAnnot();
    PeluView.setFocusAnnot(pageView, annotation_, nullptr);
    signatureHandler().focusChanged(annotation_, pageView, true);
    // A screen reader has just heard of the annotation instead.
    if (const auto object = reinterpret_cast<AccessibleObject>(getManager().getFocusWidgetHandle()))
        Access.raiseAccessibilityEvent(AccessibilityEvent::focus, object);
    return XFAClientEditor::activate(node, activation);
}

bool piXFASignatureEditor::deactivate(const xqWidgetActivation& activation, bool commits)
{
    // Cleared before the handler is called, so that whatever comes back to this editor meanwhile
    // finds no annotation. If the annotation has gone, only the handler's call is left out; the
    // view's focus is cleared all the same.
    const PDAnnot annotation = std::exchange(annotation_, nullptr);
    if (const PageView pageView = getManager().getDisplay().getPageView()) {
        if (PDModel.isAnnotValid(annotation))
            signatureHandler().focusChanged(annotation, pageView, false);
        PeluView.clearFocusAnnot(pageView);
    }
    return XFAClientEditor::deactivate(activation, commits);
}

bool piXFASignatureEditor::mouseUp(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // Has to be set before the base class handles the release, since that can lead to onAction,
    // which reads it.
    released_ = at;
    // Field and hit are determined while the edit still stands; after the base class has run,
    // there may be no focused field to ask for.
    const XFANode field = getField();
    const bool isClick = hitTest(at);
    const bool isTaken = XFAClientEditor::mouseUp(at, node);
    // Signing may have ended this, and the field was clicked all the same.
    if (isTaken && isClick && !isActiveEditor())
        for (const XFAActivityCode name : {XFAActivityCode::mouseUp, XFAActivityCode::click})
            fireEvent(getManager().newEvent(name, field));
    return isTaken;
}

bool piXFASignatureEditor::contextClick(const XFAPagePoint& at, const XFALayoutNode&)
{
    const piXFADisplay& display = getManager().getDisplay();
    if (!isActiveEditor() || !hitTest(at) || !PDModel.isAnnotValid(annotation_))
        return false;
    const auto [x, y] = onDevice(display, at);
    signatureHandler().rightClick(annotation_, display.getPageView(), x, y, 0, 1);
    return true;
}

// It is signed, or the person is shown what there is to know of the signature.
void piXFASignatureEditor::onAction(xqWidget&)
{
    const piXFADisplay& display = getManager().getDisplay();
    // A copy, because signing may end the edit, and deactivate sets annotation_ to null. The
    // accessible object is fetched beforehand for the same reason.
    const PDAnnot annotation = annotation_;
    if (!display.getPageView() || !PDModel.isAnnotValid(annotation))
        return;
    const auto object = reinterpret_cast<AccessibleObject>(getManager().getFocusWidgetHandle());
    // A key has no position, so the handler is activated directly and the click event is fired
    // here. For the mouse the handler gets a press at the point of release, and the click event is
    // left to the handling of mouseUp.
    if (isInKey()) {
        signatureHandler().activate(annotation, display.getPageView());
        fireEvent(XFAActivityCode::click);
    } else {
        const auto [x, y] = onDevice(display, released_);
        signatureHandler().mouseDown(annotation, display.getPageView(), x, y, 0, 1);
    }
    const piXFAAccessibilityTagger* const tagger = display.getAccessibilityTagger();
    // Signing may have removed the annotation, hence the second check before the screen reader's
    // object is brought up to date.
    if (tagger && object && PDModel.isAnnotValid(annotation))
        tagger->updateSignatureObject(annotation, object);
}
