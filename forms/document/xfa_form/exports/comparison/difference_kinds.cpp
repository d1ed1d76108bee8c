/*
 * Sorts the differences that the comparison of two nodes finds into kinds and writes them as texts
 * into the caller's cabinet. The four listener methods receive a difference, drop what has no
 * container or would be told twice, and choose between "Misc" for nodes outside the form and
 * "Field" or "Page" for those in it. Form objects go through reportWithPage(), which looks up the
 * page in the layout and so needs a form that is laid out. All of them end in report(), which
 * completes the key with the node's expression.
 */
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/exports/comparison/version_comparison.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/container.h"

namespace {

// A model is its own model, so the form model itself doesn't count as being in the form.
bool isInForm(const XFANodeImpl& node)
{
    return node.getModel() != &node && XFAFormModelImpl::of(&node);
}

bool isPageNode(const XFANodeImpl& node)
{
    const XFATag tag = node.getTag();
    return tag == XFATag::pageSet || tag == XFATag::pageArea || tag == XFATag::contentArea;
}

// The page in the template; empty for one that comes from none.
xqString getDesignPath(XFANodeImpl& page)
{
    const auto* node = castObject<XFAProtoableNodeImpl>(&page);
    return node && node->getProto() ? node->getProto()->getSOMExpression() : xqString::getEmpty();
}

// contentType belongs to images and to exData, href and transferEncoding to images alone. An href
// on a field with a text value is thus no picture setting.
bool isPictureSetting(xqAtom name, XFATag content)
{
    return name == "contentType"_xa
        ? content == XFATag::image || content == XFATag::exData
        : content == XFATag::image && (name == "href"_xa || name == "transferEncoding"_xa);
}

// What differs in it is told of the form's field.
bool isBoundDataNode(XFANodeImpl& node)
{
    // Takes the first of the form nodes bound to the data; empty where there is none.
    const auto findFormNode = [](XFANodeImpl* data) {
        const XFATreeList bound = XFAFormModelImpl::getFormNodes(data);
        return XFANode(
            bound->getLength() > 0 ? castObject<XFANodeImpl>(bound->getItem(0)) : nullptr);
    };
    if (findFormNode(&node))
        return true;
    // The node has no form node of its own but may be a part of its parent's value: an entry of a
    // selection, or an attribute that describes a picture.
    const XFANode field = findFormNode(node.getParent());
    const xqNodeImpl* xml = node.getXMLNode();
    if (!xml || !field)
        return false;
    if (xml->getNodeType() != XMLNodeType::attribute)
        return field->getTag() == XFATag::field; // one of the entries that a list has selected
    return xml->getNamespaceURI().isEmpty()
        && isPictureSetting(xml->getLocalName(), GetXFATag(PeekXFAChoice(field, XFATag::value)));
}

// Either sign is enough: a contentType of "text/html", or XHTML as the first child.
bool isRichTextData(const XFANodeImpl& node)
{
    const xqElementImpl* element = node.getXMLElement();
    if (!element || !node.getModel())
        return false;
    const xqAttrImpl* type = FindDataAttribute(element, "contentType"_xa);
    return (type && type->getValueAtom() == "text/html"_xa) || IsXHTML(element->getFirstChild());
}

}

void piCompareXFAVersions::propertyDiffers(
    XFANodeImpl* container, const xqString& path, const xqString& value, std::uint32_t)
{
    if (!container)
        return;
    if (!isInForm(*container))
        return report("Misc:Modify", *container, value);
    if (!container->isContainer())
        return;
    // An overridden value is what filling in a field changes, so it is told as a fill and any
    // other property as a modification.
    if (!isPageNode(*container))
        return reportWithPage(
            path == "value.override"_xq ? "Field:Fill" : "Field:Modify", *container, value);
    // For a page the detail is the path of its design, not the value. A page without a prototype
    // has no such path and isn't told.
    if (const xqString design = getDesignPath(*container); !design.isEmpty())
        reportWithPage("Page:Modify", *container, design);
}

void piCompareXFAVersions::valueDiffers(XFANodeImpl* node, const xqString& value, std::uint32_t)
{
    if (!node)
        return;
    if (!isInForm(*node))
        report("Misc:Fill", *node, value);
    else if (node->isContainer() && node->getTag() != XFATag::pageArea
        && node->getTag() != XFATag::contentArea)
        reportWithPage("Field:Fill", *node, value);
}

void piCompareXFAVersions::nodeUnmatched(XFANodeImpl* parent, XFANodeImpl& node, std::uint32_t)
{
    if (!parent)
        return;
    // What belongs to the first model is missing from the second, and so was created; otherwise it
    // was deleted.
    const std::string verb = node.getAppModel() == firstModel_.get() ? "Create" : "Delete";
    if (!isInForm(*parent))
        return report("Misc:" + verb, node, xqString(verb));
    if (!node.isContainer())
        return;
    // Containers directly inside a content area are told as pages too, and need a design path like
    // them.
    const bool isPage = (parent->getTag() == XFATag::pageSet && node.getTag() == XFATag::pageArea)
        || parent->getTag() == XFATag::contentArea;
    if (!isPage)
        return reportContainerTree("Field:" + verb, node);
    if (const xqString design = getDesignPath(node); !design.isEmpty())
        reportWithPage("Page:" + verb, node, design);
}

void piCompareXFAVersions::dataDifference(
    const DataSide& first, const DataSide& second, const xqString& text, std::uint32_t)
{
    if (!first.node && !second.node)
        return;
    // A side that has no node passes the test, so an added or deleted node is judged by the side
    // that exists.
    const auto both
        = [&](auto isSo) { return (!first.node || isSo(first)) && (!second.node || isSo(second)); };
    // Bound data is left out when both sides are rich text or both are exact, because the form's
    // field tells of it. If just one side is, the difference is still told here.
    if (both([](const DataSide& side) { return isBoundDataNode(*side.node); })
        && (both([](const DataSide& side) { return isRichTextData(*side.node); })
            || both([](const DataSide& side) { return side.isExact; })))
        return;
    if (!first.node)
        report("Misc:Delete", *second.node, "Delete"_xq);
    else if (!second.node)
        report("Misc:Create", *first.node, "Create"_xq);
    else
        report("Misc:Fill", *first.node, text);
}

// With all containers inside.
void piCompareXFAVersions::reportContainerTree(const std::string& kind, XFANodeImpl& container)
{
    // The container is told first, then those inside it, each with its own page and key. A new row
    // with two fields gives three entries.
    if (!isInForm(container))
        return;
    // A field is described by the widget in its ui element, such as "textEdit", and other
    // containers by their own class. A field without a widget falls back to the verb:
    // "Field:Create" gives "Create".
    const XFANode widget = container.getTag() == XFATag::field
        ? XFANode(PeekXFAChoice(&container, XFATag::ui))
        : XFANode(&container);
    reportWithPage(kind, container,
        widget ? xqString(widget->getClassName()) : xqString(kind.substr(kind.find(':') + 1)));
    for (XFANodeImpl* child : container.children())
        if (child->isContainer())
            reportContainerTree(kind, *child);
}

std::optional<std::int64_t> piCompareXFAVersions::findPage(XFANodeImpl& container) const
{
    if (const XFAPresence presence = GetXFAEffectivePresence(container);
        presence == XFAPresence::hidden)
        return -1;
    // Either version may own the container, and just the layout of its own form can place it.
    const piDocumentContext& form
        = container.getModel() == first_.getFormModel().get() ? first_ : second_;
    const XFAFormLayout* layout = form.rendering().getLayout();
    const XFALayoutNode piece = layout ? layout->getFirstLayoutNode(container) : nullptr;
    const auto page = piece ? layout->getPageIndex(*piece) : std::nullopt;
    return page ? std::optional(static_cast<std::int64_t>(*page)) : std::nullopt;
}

void piCompareXFAVersions::reportWithPage(
    const std::string& kind, XFANodeImpl& container, const xqString& detail)
{
    // A container that the layout doesn't show has no page, and its difference is dropped. A
    // hidden one has page -1 and is told: "Field:Fill" becomes "Field:Fill:-1".
    if (const auto page = findPage(container))
        report(kind + ":" + std::to_string(*page), container, detail);
}

void piCompareXFAVersions::report(std::string kind, XFANodeImpl& node, const xqString& detail)
{
    // A model stands for itself.
    XFAModelImpl* model = node.getModel() != &node ? node.getModel() : nullptr;
    // The expression is taken relative to the node's model: "Field:Fill:0" becomes
    // "Field:Fill:0:form[0].a[0]".
    kind.append(":").append(node.getSOMExpression(model).view());
    // No cabinet keeps an empty text.
    differences_.putTextAdopt(
        kind, NewASTextFromXQString(detail.isEmpty() ? "(blank)"_xq : detail));
}
