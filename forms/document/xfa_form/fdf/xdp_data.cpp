/*
 * Turns the XML of an XFA form's data, bare or inside an XDP, into an XFDF document. The source is
 * first rid of its references, then loaded as an app model; the model's packets give the file name
 * and the annotations, and its first record gives the fields. The record's nodes are walked
 * recursively: a node with a value ends the walk, a group becomes a field with fields inside. What
 * enters the result is created there or imported as a copy, so source nodes are not moved.
 */
#include "forms/document/xfa_form/fdf/xdp_data.h"

#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/xfa/data/model/data_factory.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/storage/xml_storage.h"

namespace {

xqElementImpl& appendElement(xqNodeImpl& parent, xqAtom name)
{
    // A document has no owner document, so a parent without one must be the document itself; the
    // root element is made that way.
    xqDocumentImpl* document = parent.getOwnerDocument();
    const xqElement element = (document ? document : castObject<xqDocumentImpl>(&parent))
                                  ->createElementNS(GetXFDFNamespace(), name);
    parent.appendChild(element);
    return *element;
}

void appendText(xqNodeImpl& parent, const xqString& text)
{
    if (!text.isEmpty())
        parent.appendChild(parent.getOwnerDocument()->createTextNode(text));
}

// A field's own name may be none of an element; then that stands beside it.
xqAtom fieldNameOf(XFANodeImpl& data)
{
    // With original='first name' on an element n the field is called "first name". Without that
    // attribute, or without XML behind the node, it keeps the node's name.
    const xqElementImpl* xml = data.getXMLElement();
    const xqAttrImpl* original = xml
        ? xml->getAttributeNodeNS(InternAtom(XFANamespace::xfdfTransition), "original"_xa)
        : nullptr;
    return original ? InternAtom(original->getNodeValue()) : data.getName();
}

// Several values of one field. No two fields below another have the same name.
bool holdsSelection(XFANodeImpl& data)
{
    const auto isValue = [](XFANodeImpl* child) {
        return child->getName() == "value"_xa && castObject<XFADataValueImpl>(child);
    };
    // A single child named "value" is not enough: it becomes a field called "value" below this
    // one. Two values count as a selection; a value beside a child of another name does not.
    return data.getChildCount() > 1
        && std::ranges::all_of(
            data.children().snapshot(), [&](const XFANode& child) { return isValue(child.get()); });
}

void appendField(xqNodeImpl& parent, XFANodeImpl& data)
{
    if (data.getName().isEmpty()) // a text between elements
        return;
    xqElementImpl& field = appendElement(parent, "field"_xa);
    field.setAttribute("name"_xa, fieldNameOf(data));
    auto* value = castObject<XFADataValueImpl>(&data);
    if (!value && holdsSelection(data)) {
        // holdsSelection has checked that each child is a data value, so the cast can't give null
        // here.
        for (XFANodeImpl* child : data.children())
            appendText(
                appendElement(field, "value"_xa), castObject<XFADataValueImpl>(child)->getValue());
    } else if (!value) {
        for (XFANodeImpl* child : data.children())
            appendField(field, *child);
    } else if (!value->isRichText()) {
        appendText(appendElement(field, "value"_xa), value->getValue());
    } else {
        xqElementImpl& rich = appendElement(field, "value-richtext"_xa);
        if (const xqNodeImpl* xhtml = value->findXHTMLRoot())
            rich.appendChild(rich.getOwnerDocument()->importNode(*xhtml, true));
        else
            appendText(rich, value->getValue());
    }
}

}

bool DropReferences(xqDocumentImpl& document)
{
    bool hadAny = false;
    // The next sibling is fetched before the removal, which cuts the node's links to its
    // neighbours.
    for (xqNode next = document.getFirstChild(); next;)
        if (const xqNode top = std::exchange(next, next->getNextSibling()); !top->isElement())
            document.removeChild(top.get());
    xqNodeImpl* root = document.getDocumentElement();
    for (xqNodeImpl* xml = root; xml; xml = xml->getNextInTree(root))
        while (xqAttrImpl* href = FindDataAttribute(xml, "href"_xa)) {
            asElement(xml)->removeAttributeNode(href);
            hadAny = true;
        }
    return hadAny;
}

XFAAppModel LoadForeignData(xqDocumentImpl& document)
{
    // Must come before loadDocument, which would act on the references. It changes the caller's
    // document.
    DropReferences(document);
    const auto appModel = makeRef<XFAAppModelImpl>();
    appModel->addFactory(makeRef<XFADataModelFactoryImpl>());
    return XFAXMLStorage{}.loadDocument(*appModel, document, nullptr, false) ? appModel : nullptr;
}

xqDocument ConvertXDPToXFDF(xqDocumentImpl& xdp, bool annotsOnly)
{
    const XFAAppModel appModel = LoadForeignData(xdp);
    XFADataModelImpl* data = appModel ? GetXFADataModel(*appModel) : nullptr;
    const xqDocument result = xqDocumentImpl::create();
    xqElementImpl& root = appendElement(*result, "xfdf"_xa);

    xqString fileName;
    const xqElementImpl* annotations = nullptr;
    if (appModel)
        for (XFANodeImpl* packet : appModel->children()) {
            // The last packet of a kind counts: a second XFDF packet without "annots" sets the
            // annotations back to null.
            const xqElementImpl* xml
                = packet->getTag() == XFATag::packet ? packet->getXMLElement() : nullptr;
            if (xml && xml->getNamespaceURI() == GetXFDFNamespace())
                annotations = FirstChildElementNamed(xml, "annots"_xa);
            else if (xml && xml->getNamespaceURI().view() == XFANamespace::xdpPDF)
                fileName = xml->getAttribute("href"_xa);
        }
    if (fileName.isEmpty() && data)
        fileName = data->getTemplateURI();
    if (!fileName.isEmpty())
        appendElement(root, "f"_xa).setAttribute("href"_xa, InternAtom(fileName));

    XFADataGroupImpl* record
        = data && data->getDataWindow().hasRecord(0) ? data->getDataWindow().getRecord(0) : nullptr;
    if (annotations)
        root.appendChild(result->importNode(*annotations, true));
    // Leaves before the fields are made, so a missing record is no error here.
    if (annotsOnly)
        return annotations ? result : nullptr;
    xqElementImpl& fields = appendElement(root, "fields"_xa);
    if (record)
        for (XFANodeImpl* child : record->children())
            appendField(fields, *child);
    // With annotations present, an empty "fields" element is accepted and stays in the result.
    if (!annotations && !fields.hasChildNodes())
        ThrowEngineText("The file holds no data for the form's fields.");
    return result;
}
