#include "forms/tools/dialogs/spell/xfa_fields.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/markup/markup_attr.h"
#include "forms/fields/appearance/text/xfa_field_text.h"
#include "forms/tools/dialogs/spell/spell_check_data.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/traversal/traversal_service.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/rich_values.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

XFAFormFieldImpl* asFormField(const XFANode& node)
{
    return castObject<XFAFormFieldImpl>(node.get());
}

// A field that names none has the one that suits its value.
XFANodeImpl* widgetOf(XFANodeImpl& field)
{
    return field.peekElementOrDefault(XFATag::ui)->peekOneOfChildOrDefault();
}

bool isEditableDropDown(XFANodeImpl& widget)
{
    return IsXFADropDownList(&widget) && widget.getFlag(XFATag::textEntry);
}

bool hasTextContent(XFANodeImpl& field)
{
    XFANodeImpl* content = PeekXFAValueContent(field);
    const XFATag tag = GetXFATag(content);
    if (tag != XFATag::decimal && tag != XFATag::float_ && tag != XFATag::integer
        && tag != XFATag::text)
        return false;
    const xqString type = GetXFAObjectString(content->peekAttribute(XFATag::contentType).get());
    return type.compareNoCase("text/html") == 0 || type.compareNoCase("text/plain") == 0;
}

bool belongsInPageList(XFANodeImpl& field)
{
    switch (XFANodeImpl* widget = widgetOf(field); GetXFATag(widget)) {
    case XFATag::textEdit:
    case XFATag::numericEdit:
        return true;
    case XFATag::defaultUi:
        return hasTextContent(field);
    case XFATag::choiceList:
        return isEditableDropDown(*widget);
    default:
        return false;
    }
}

}

XFANode MISpellXFANode::resolve(ViewDoc view) const
{
    piDocumentContext* context = FindDocumentContext(PeluView.getPDFDocument(view));
    return context && !expression.isEmpty() ? FindXFAFieldNode(context, expression) : XFANode{};
}

XFASpellValue GetXFAFieldSpellValue(const XFANode& node, bool wantsRich)
{
    XFAFormFieldImpl* field = asFormField(node);
    if (!field)
        return {};
    XFANodeImpl* widget = widgetOf(*field);
    const XFATag tag = GetXFATag(widget);
    XFASpellValue value;
    value.isTextWidget = tag == XFATag::textEdit || tag == XFATag::numericEdit
        || tag == XFATag::passwordEdit || tag == XFATag::dateTimeEdit;
    value.isRich = tag == XFATag::textEdit && widget->getFlag(XFATag::allowRichText);
    // A field that allows rich text may well hold plain text.
    if (const auto markup = wantsRich && value.isRich ? GetRichTextValue(node) : std::nullopt)
        value.text = *markup;
    else
        value.text = value.isTextWidget ? field->getEditValue() : field->getRawValueText();
    return value;
}

bool IsXFAFieldLocked(const XFANode& node)
{
    XFAFormFieldImpl* field = asFormField(node);
    const XFAAccess access = field ? field->getEffectiveAccess() : XFAAccess::open;
    return access == XFAAccess::protected_ || access == XFAAccess::readOnly;
}

bool IsSpellCheckableXFAField(const XFANode& node)
{
    switch (XFANodeImpl* widget = asFormField(node) ? widgetOf(*node) : nullptr;
            GetXFATag(widget)) {
    case XFATag::textEdit:
    case XFATag::numericEdit:
    case XFATag::dateTimeEdit:
        return !IsXFAFieldLocked(node);
    case XFATag::choiceList:
        return isEditableDropDown(*widget);
    default:
        return false;
    }
}

FormString SpellCheckData::getXFAFieldText(const XFANode& node, FormString::Kind kind) const
{
    return buffer_ ? getBufferText(kind)
                   : NewFormStringFromXQString(GetXFAFieldSpellValue(node, true).text);
}

CAS::Text SpellCheckData::getCurrentXFAText() const
{
    return getXFAFieldText(currentXFANode_.resolve(record_.document), FormString::utf16).toText();
}

void SpellCheckData::setCurrentXFANode(const xqString& expression)
{
    currentXFANode_ = {expression};
    visitedXFAFields_.insert(expression);
    const XFANode node = currentXFANode_.resolve(record_.document);
    const XFASpellValue value = GetXFAFieldSpellValue(node, true);
    if (!value.isRich)
        return dropRichTextBuffer();
    TextEditAttrs style;
    GetXFAFieldTextAttrs(PeluView.getPDFDocument(record_.document), node, style, true);
    loadRichTextBuffer(style, NewASTextFromXQString(value.text));
}

void SpellCheckData::collectPageXFAFields(piDocumentContext& context, std::int32_t pageIndex)
{
    const XFANode form = context.getFormModel();
    if (!form || !context.getLayout().getPage(pageIndex))
        return;
    XFALayoutNodeList order;
    XFATraversalService{context.getLayout()}.computeTraversalOrder(order, pageIndex, true);
    for (const XFALayoutNode& laidOut : order) {
        if (XFAFieldImpl* field = AsXFAField(laidOut->getFormNode());
            field && belongsInPageList(*field))
            pageXFAFields_->push_back(field->getSOMExpression(form.get()));
    }
}

xqString SpellCheckData::nextXFAField()
{
    if (!pageXFAFields_ && record_.page >= 0) {
        pageXFAFields_.emplace();
        if (auto* context = FindDocumentContext(PeluView.getPDFDocument(record_.document)))
            collectPageXFAFields(*context, record_.page);
    }
    if (!pageXFAFields_ || nextXFAField_ >= pageXFAFields_->size())
        return {};
    return (*pageXFAFields_)[nextXFAField_++];
}

bool SpellCheckData::isXFAFieldVisited(const xqString& expression) const
{
    return visitedXFAFields_.contains(expression);
}

bool SetXFAFieldSpellValue(
    piDocumentContext* context, const XFANode& node, const xqString& text, bool marksOverride)
{
    XFAFormFieldImpl* field = asFormField(node);
    if (!field)
        return false;
    const XFASpellValue current = GetXFAFieldSpellValue(node, true);
    const xqMarkupXHTMLAttr& xhtml = GetXHTMLMarkupAttr();
    if (FieldValuesEqual(
            current.text, text, xhtml.recognise(current.text) && xhtml.recognise(text)))
        return false;

    {
        const xqPeer listener = context ? FindFieldFormListener(node) : nullptr;
        if (listener)
            listener->setIgnoresNotifications(true);
        const AtEnd listenAgain{[&] {
            if (listener)
                listener->setIgnoresNotifications(false);
        }};
        if (marksOverride)
            MarkXFAEntry(*field);
        if (current.isRich)
            SetXFARichText(*field->getElement(XFATag::value), text);
        else if (current.isTextWidget)
            field->setEditValue(text);
        else
            field->setRawValue(text);
    }
    if (context)
        context->applyDataChanges(true);
    return true;
}

bool SetXFAFieldSpellValueAndRecalculate(
    piDocumentContext& context, const XFANode& node, const xqString& text)
{
    if (!SetXFAFieldSpellValue(&context, node, text, true))
        return false;
    context.events().recalculate();
    return true;
}
