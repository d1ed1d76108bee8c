#include "forms/document/xfa_form/editors/text/edited_text.h"

#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/engine/markup/xhtml_out.h"
#include "forms/engine/widgets/editing/text_change.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/layout/box/cut_text.h"
#include "forms/xfa/layout/box/text_look.h"
#include "forms/xfa/template/fields/field.h"

std::unique_ptr<xqTextRegion> NewXFAEditedText(const XFALayoutNode& node)
{
    auto* const box = node ? node->getBoxModel().as<XFABoxModelContentImpl>() : nullptr;
    xqTextRegion* const source = box ? box->getTextRegion() : nullptr;
    if (!source)
        return nullptr;
    auto text = std::make_unique<xqTextRegion>();
    text->setContext(source->getContext());
    TakeTextSettings(*text, *source);
    text->directionOverride = source->directionOverride;
    // "5.6.2031" is typed whole, also where the field has cells for its digits alone.
    if (GetXFATag(PeekXFAWidget(*node->getFormNode())) == XFATag::textEdit)
        text->setLineCharCount(source->getLineCharCount());
    text->setNoWrap(source->getFrame(0)->getNoWrap());
    const xqMeasureRect room = ComputeContentRect(node);
    text->setMinWidth(room.getWidth());
    text->setMinHeight(room.getHeight());
    text->setWidth(room.getWidth());
    text->setHeight(room.getHeight());
    text->assign(*source);
    if (source->isEmpty())
        xqTextRange(text.get()).setTextAttr(xqTextPosnBase(source).getAttrAtOrDefault());
    return text;
}

void ReplaceXFAEditedText(xqTextRegion& text, const xqString& content)
{
    const xqTextAttr look
        = xqTextPosnBase(&text).getAttrAtOrDefault(text.isEmpty() ? 0 : TextLookup::following);
    const xqTextRegionDisplayGuard guard(&text);
    text.setText(content);
    xqTextRange(&text).setTextAttr(look);
}

void CutXFAEditedText(xqTextRegion& text, std::size_t from, std::size_t to)
{
    const xqTextRegionDisplayGuard guard(&text);
    const bool isStretched = IsLineStretchedAt(xqTextPosnBase(&text, to));
    xqTextRange(&text, to).deleteText();
    if (isStretched)
        StretchLastLine(text);
    const xqTextPosnBase start(&text, from);
    if (from > 0 && from < text.getCharCount() && start.peekNext() != TextItemKind::paragraph) {
        const xqTextAttr attr
            = GetContinuedParagraphAttr(start.getAttrAtOrDefault(TextLookup::following));
        xqTextRange(&text, 0, from).deleteText();
        xqTextRange(&text, 0, 0).setTextAttr(attr);
    }
    xqTextAttr top;
    top.setVerticalAlign(xqTextAttr::VerticalAlign::top);
    xqTextRange(&text).setTextAttr(top);
}

xqString WriteXFARichText(xqTextRegion& text, XFAFieldImpl& field, XFALayoutEnv& env)
{
    if (text.isEmpty())
        return {};
    xqTextAttr look = ReadXFATextLook(field, env, field.resolveLocaleName(), false);
    look.inheritFrom(GetScratchTextAttr(true));
    xqMarkupXHTMLOut writer(nullptr, MeasureUnit::point, &look);
    text.writeMarkup(writer);
    return writer.getResult();
}
