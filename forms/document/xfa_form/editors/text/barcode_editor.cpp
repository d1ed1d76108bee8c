/*
 * Edits the text behind a barcode as one plain line. The base class does the editing; added here
 * are the choice of barcodes that may be edited, a text region fitted to the field, and the limit
 * on its length. createEditedText supplies the text that setupWidget then cuts and limits.
 */
#include "forms/document/xfa_form/editors/text/barcode_editor.h"

#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/editors/text/edited_text.h"
#include "forms/document/xfa_form/editors/text/host_text_widget.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/text_look.h"
#include "forms/xfa/layout/environment/interactive_env.h"
#include "forms/xfa/layout/environment/text_display.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"
#include "forms/xfa/template/fields/field.h"

bool piXFABarcodeEditor::handlesNode(const XFALayoutNode& node) const
{
    return GetXFATag(GetUIWidget(node)) == XFATag::barcode;
}

// Barcodes of several rows hold what the form puts into them.
bool piXFABarcodeEditor::isInteractive(
    const XFALayoutNode& node, const xqWidgetActivation& activation) const
{
    // Without a resolver the type can't be judged, and the base class alone decides.
    const XFABarcodeResolver* const resolver = getManager().barcodeResolver;
    return XFATextEditor::isInteractive(node, activation)
        && (!resolver || !resolver->isNonLinearType(GetUIWidget(node)->getText(XFATag::type)));
}

std::unique_ptr<xqTextRegion> piXFABarcodeEditor::createEditedText(const XFALayoutNode& node) const
{
    XFANodeImpl& field = *node->getFormNode();
    XFAInteractiveLayoutEnv& env = getManager().getLayout().getLayoutEnv();
    // Serves only to lend its context and text settings to the new region; its own text is not
    // used.
    XFAOMRADisplayImpl model(env, {});
    auto text = std::make_unique<xqTextRegion>();
    text->setContext(model.getRegion().getContext());
    TakeTextSettings(*text, model.getRegion());
    const xqMeasureRect room = ComputeContentRect(node);
    // The region is as high as the field's content area, which gives the middle alignment below a
    // height to centre the line in.
    text->setMinHeight(room.getHeight());
    text->setHeight(room.getHeight());
    xqTextAttr look = ReadXFATextLook(field, env, field.resolveLocaleName(), false);
    look.setVerticalAlign(xqTextAttr::VerticalAlign::middle);
    text->setText(AsXFAField(&field)->getEditValue());
    xqTextRange(text.get()).setTextAttr(look);
    return text;
}

bool piXFABarcodeEditor::setupWidget(xqWidget& widget)
{
    if (!XFATextEditor::setupWidget(widget))
        return false;
    XFANodeImpl* const barcode = GetUIWidget(getManager().getFocusLayoutNode());
    // A missing or unreadable number comes out as 0, which like a negative one means no limit.
    const int limit = std::atoi(barcode->getText(XFATag::dataLength).c_str());
    if (limit <= 0)
        return true;
    const auto maxChars = static_cast<std::size_t>(limit);
    xqTextRegion& text = *getEditedText();
    // A value from the form may be longer than the limit allows. With a limit of 10 and 12
    // characters, the last two are deleted before the limit is set on the widget.
    if (CountTextChars(text) > maxChars)
        CharRange(&text, maxChars, CountTextChars(text)).deleteText();
    static_cast<piTextWidget&>(widget).setMaxChars(maxChars);
    return true;
}
