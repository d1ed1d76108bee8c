/*
 * Settles which words a reader hears for a form object, and keeps them in object_, the state of
 * the object that is being tagged. chooseAlternateText runs as the object is begun, and also
 * decides whether its caption and its value get tags of their own; addBarcodeText runs at its end
 * and adds the content of a barcode as plain text. What is chosen here is written later, when the
 * pieces of content are attached.
 */
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/captions.h"

// What is read aloud in place of what an object shows, or with it.

namespace {

bool isTextWidget(XFATag widget)
{
    using enum XFATag;
    return widget == textEdit || widget == numericEdit || widget == passwordEdit
        || widget == dateTimeEdit || widget == choiceList || widget == signature;
}

}

// A caption is enough. Without one, a shape counts only if it has words to be spoken, and other
// objects count unless their value is a boolean.
bool IsXFAContentDraw(XFALayoutNodeImpl& node)
{
    const XFANode& formNode = node.getFormNode();
    return (node.getBoxModel() && node.getBoxModel()->hasCaption())
        || (IsXFAShape(*formNode) ? !GetSpeakText(formNode).isEmpty()
                                  : GetXFATag(PeekXFAValueContent(*formNode)) != XFATag::boolean);
}

void PDFTagger::chooseAlternateText(XFALayoutNodeImpl& node)
{
    const xqString own = driver_.getSpeakText();
    const std::int32_t version = driver_.getTargetVersion();
    const bool isRadioButton = driver_.object.isRadioButton;
    // A radio button may go on without words of its own, as it can borrow those of its group
    // below.
    if (own.isEmpty() && (version < 165 || !isRadioButton))
        return;
    // The caption is read anyway.
    const xqString caption = driver_.getCaptionText(node, true).value_or(xqString());
    const bool isCaption = caption == own;
    // With the caption "Name", both "Name" and "Address Name" say it, but "Surname" doesn't, for
    // the space is needed.
    const bool saysCaption = isCaption // a heading may stand before it
        || (!caption.isEmpty() && own.view().ends_with(" " + std::string(caption.view())));
    const XFANode& formNode = node.getFormNode();
    const bool isField = formNode->isKindOf(classField);
    const XFATag widget = GetXFATag(driver_.getWidget());

    if (isField && driver_.isInteractive) {
        object_.alternateText = own;
        // This can only take the tag away, so beginObject has to set the flag before it calls this
        // method.
        object_.isCaptionTagged &= !(saysCaption && isTextWidget(widget));
        return;
    }
    switch (widget) {
    case XFATag::none:
    case XFATag::defaultUi:
        object_.isShape = IsXFAShape(*formNode);
        if (object_.isShape || GetXFATag(driver_.getValue()) == XFATag::image)
            object_.alternateText = own;
        return;
    case XFATag::barcode:
    case XFATag::imageEdit:
        object_.alternateText = own;
        return;
    case XFATag::checkButton:
    case XFATag::button:
        object_.alternateText = own;
        // A radio button's caption says which it is; what is asked stands in its group.
        if (own.isEmpty() || (version >= 165 && isRadioButton && isCaption && !isCustom)) {
            // The parent in the layout is asked first; if it has nothing to say, the name of the
            // parent in the form is used.
            object_.alternateText
                = node.getParent() ? driver_.makeSpeakText(*node.getParent()) : xqString();
            if (object_.alternateText.isEmpty() && formNode->getParent())
                object_.alternateText = formNode->getParent()->getName();
        }
        return;
    default:
        break;
    }
    if (isField && hasStaticFields && isTextWidget(widget)) {
        object_.alternateText = own;
        // emitSpeakText then gives the words an element of their own, and attachPiece leaves them
        // off the pieces.
        object_.isAltSpoken = true;
        object_.isCaptionTagged &= !saysCaption;
        object_.isValueTagged
            = version >= 170 && widget != XFATag::passwordEdit && widget != XFATag::signature;
    } else if (!isField && widget == XFATag::textEdit) {
        object_.alternateText = own;
        object_.isAltExpansion = true;
    }
}

void PDFTagger::addBarcodeText(XFALayoutNodeImpl& node)
{
    const bool isLive = driver_.isInteractive && node.getFormNode()->isKindOf(classField);
    if (!driver_.object.isBarcode || (isLive && driver_.getTargetVersion() > 150)
        || !node.getBoxModel())
        return;
    const xqString text = node.getBoxModel()->getContentText("plain");
    if (text.isEmpty())
        return;
    if (!object_.alternateText.isEmpty())
        object_.alternateText.appendChar(' ');
    object_.alternateText.append(text);
}
