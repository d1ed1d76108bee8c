#include "forms/document/xfa_form/editors/image_editor.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/field_editors.h"
#include "forms/document/xfa_form/mirror/image_button.h"
#include "forms/engine/widgets/buttons.h"
#include "forms/xfa/dom/queries/node_paths.h"

namespace {

XFANodeImpl* findNamed(XFANodeImpl* parent, XFATag tag, std::string_view name)
{
    for (std::size_t i = 0; XFANodeImpl* child = parent ? parent->getChildByTag(tag, i) : nullptr;
         ++i)
        if (child->getName().view() == name)
            return child;
    return nullptr;
}

// Forms can ask for a picture by other means, and then close this one.
bool isFileDialogOff(const XFANode& field)
{
    XFANodeImpl* const extras
        = findNamed(PeekXFAPath(field, {XFATag::ui, XFATag::extras}), XFATag::extras, "Biometric");
    XFANodeImpl* const answer = findNamed(extras, XFATag::boolean, "NoFileBrowser");
    const xqString text = PeekXFAText(answer);
    return !text.isEmpty() && text != "0";
}

}

bool piXFAImageEditor::handlesNode(const XFALayoutNode& node) const
{
    return GetXFATag(GetUIWidget(node)) == XFATag::imageEdit;
}

std::unique_ptr<xqWidget> piXFAImageEditor::createWidget()
{
    return std::make_unique<xqImageWidget>();
}

void piXFAImageEditor::setCursor()
{
    SetXFAEditCursor();
}

void piXFAImageEditor::onAction(xqWidget& widget)
{
    const XFANode field = getField();
    piDocumentContext& form = getManager().getDisplay().getForm();
    const ViewDoc view = PeluView.findViewDoc(form.getDocument());
    if (IsXFAKindOf(field, classFormField) && !isFileDialogOff(field)
        && PickXFAImage(view, field)) {
        while (PeluView.isMouseButtonDown()) { }
        fireEvent(XFAActivityCode::change);
    }
    onInvalidate(widget, widget.getExtent(), true, true);
    if (isInKey())
        fireEvent(XFAActivityCode::click);
}
