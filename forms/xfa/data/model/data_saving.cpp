/*
 * Gives the data's XML the shape in which it is saved, either a datasets packet or a package.
 * setSaveFormat converts between them by moving the XML into new elements, making the result the
 * document's root and pointing the window at it. prepareSave then adds what conversion leaves
 * open, such as record wrappers, page marks and the template's address, so it has to run before
 * writeXML for these to be written. The address is kept in templateURI_, shared by reading and
 * saving.
 */
#include "forms/engine/base/io/file_id.h"
#include "forms/xfa/data/description/creation.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

namespace {

// The address and a closing quote follow. getTemplateURI reads this form and prepareSave writes
// it, so the two must change together.
constexpr std::string_view templateScript = "$config.proto.common.template.uri='";
constexpr std::string_view pageMark = "^Dat ^page";

// A document has one root element, so the old one leaves before the new is appended. The new one
// may come from inside the old, hence it is detached first.
void setRootElement(xqDocumentImpl& document, xqElement root)
{
    if (document.getDocumentElement() == root.get())
        return;
    if (root->getParentNode())
        root->getParentNode()->removeChild(root.get());
    document.removeChild(document.getDocumentElement());
    document.appendChild(root);
}

// With the elements around it that are no data, but for the wrappers of a package's records.
void moveChildrenXML(XFADataGroupImpl& root, xqElementImpl& target)
{
    const DataXMLGathering gathering(root, DataXMLGathering::Lasts::forGood);
    const xqElement source = root.getXMLElement();
    // Only attributes that a node stands for move along; others, such as plain namespace
    // declarations, stay behind. The list is copied because moving one changes it.
    for (const xqAttr& attribute : std::vector(source->getAttributes()))
        if (XFANodeImpl::ofXMLNode(attribute.get()))
            target.setAttributeNode(attribute);
    while (const xqNode xml = source->getFirstChild()) {
        if (!IsDataElement(*xml, "DataGroup"_xa)) {
            target.appendChild(xml);
            continue;
        }
        // The content takes the wrapper's place in order: two wrappers holding a and b leave a, b
        // in the target.
        while (xml->hasChildNodes())
            target.appendChild(xml->getFirstChild());
        source->removeChild(xml.get());
    }
    root.setXMLNode(&target);
}

// Only the processing instructions at the very start count; the first node of another kind ends
// the search. preparePackageRecords puts its mark there.
bool hasPageMark(const xqElementImpl& record)
{
    for (const xqNodeImpl* xml = record.getFirstChild();
         xml && xml->getNodeType() == XMLNodeType::processingInstruction;
         xml = xml->getNextSibling())
        if (xml->getNodeName() == "quandrel"_xa && xml->getNodeValue().view().starts_with(pageMark))
            return true;
    return false;
}

XFANodeImpl* findFirstElement(XFADataGroupImpl* root)
{
    return root ? FirstElementChild(*root) : nullptr;
}

}

xqString XFADataModelImpl::getTemplateURI()
{
    XFANodeImpl* first = templateURI_.isEmpty() ? findFirstElement(getDataRoot()) : nullptr;
    if (!first)
        return templateURI_;
    // The prefix followed by "form.xml'" gives "form.xml", the last character being dropped. A
    // script that is the prefix alone must fail the length test, or the count would wrap below
    // zero.
    if (const xqString script = first->getEventScript();
        script.length() > templateScript.size() && script.view().starts_with(templateScript))
        templateURI_
            = script.substring(templateScript.size(), script.length() - templateScript.size() - 1);
    // The first Location in document order wins. In a package made by convertToPackage that is the
    // template's resource, which comes before the one for the data.
    if (xqDocumentImpl* document = getXMLNode()->getOwnerDocument();
        templateURI_.isEmpty() && saveFormat_ == SaveFormat::package && document)
        for (const xqNodeImpl* xml = document; xml; xml = xml->getNextInTree(document))
            if (xml->isElement() && asElement(xml)->hasAttributeNS(""_xa, "Location"_xa))
                return templateURI_ = asElement(xml)->getAttribute("Location"_xa);
    return templateURI_;
}

void XFADataModelImpl::setSaveFormat(SaveFormat format)
{
    if (format == saveFormat_)
        return;
    const XFADataGroup root = getDataRoot();
    // The format may be a number cast to the enum, so values beyond the last are refused. Asking
    // for the present format has already returned, even without data.
    if (!root || format > SaveFormat::package)
        ThrowXFAError(XFAError::notApplicable, {"setSaveFormat", getClassName().view(), ""});
    if (format == SaveFormat::package)
        convertToPackage(*root);
    else
        convertToDatasets(*root);
    // Set only after the conversion, so one that throws leaves the old format in force.
    saveFormat_ = format;
    window_->setDataElement(*root->getXMLNode()->getOwnerDocument()->getDocumentElement());
}

void XFADataModelImpl::convertToDatasets(XFADataGroupImpl& root)
{
    xqDocumentImpl& document = *root.getXMLNode()->getOwnerDocument();
    const xqElement packet = document.createElementNS(GetXFADataNamespace(), "xfa:datasets"_xa);
    const xqElement data = document.createElementNS(GetXFADataNamespace(), "xfa:data"_xa);
    moveChildrenXML(root, *data);
    if (xqNodeImpl* parent = getXMLNode()->getParentNode())
        parent->removeChild(getXMLNode());
    setXMLNode(packet.get());

    // The least that holds it all is the document's element.
    xqElementImpl* only = data->getFirstChild() == data->getLastChild() && root.getChildCount() == 1
        ? asElement(data->getFirstChild())
        : nullptr;
    // With the data root as the model's only child, a single record becomes the document's root
    // itself, and several stay under xfa:data. Once there is a description as well, the whole
    // datasets packet is needed.
    if (getChildCount() == 1)
        return setRootElement(document, only ? only : data.get());
    const DataXMLGathering gathering(*this, DataXMLGathering::Lasts::forGood);
    setRootElement(document, packet);
}

void XFADataModelImpl::convertToPackage(XFADataGroupImpl& root)
{
    xqString name = xqFileId(getTemplateURI()).getBaseName();
    // Without an address the resource is named after the first child of the data, or "default"
    // when there is none.
    if (getTemplateURI().isEmpty())
        name = root.hasChildren() ? xqString(root.getFirstChild()->getName()) : "default"_xq;

    xqDocumentImpl& document = *root.getXMLNode()->getOwnerDocument();
    const auto add = [&](xqNodeImpl* parent, xqAtom elementName,
                         std::initializer_list<std::pair<xqAtom, xqAtom>> attributes = {}) {
        const xqElement element
            = document.createElementNS(InternAtom(XFANamespace::xmlPackage), elementName);
        for (const auto& [attribute, value] : attributes)
            element->setAttribute(attribute, value);
        if (parent)
            parent->appendChild(element);
        return element;
    };
    // Built apart from the document and made its root only at the end. The template's resource
    // must come first, since getTemplateURI takes the first Location.
    const xqElement top = add(nullptr, "xqxpf:XPF"_xa);
    const xqElement package = add(top.get(), "xqxpf:Package"_xa);
    add(add(package.get(), "xqxpf:Resource"_xa, {{"Location"_xa, InternAtom(name)}}).get(),
        "xqxpf:Link"_xa, {{"ContentType"_xa, "application/x-quandrel-cft"_xa}});
    const xqElement content = add(
        add(package.get(), "xqxpf:Resource"_xa, {{"Location"_xa, "default.xml"_xa}}).get(),
        "xqxpf:Content"_xa, {{"ContentType"_xa, "text/xml"_xa}, {"Location"_xa, "default.xml"_xa}});
    const xqElement data = document.createElementNS(GetXFADataNamespace(), "xfa:Data"_xa);
    content->appendChild(data);

    const xqNode oldData = root.getXMLNode();
    moveChildrenXML(root, *data);
    // If the old data element is the document's root, its parent is no element, and setRootElement
    // takes it out instead.
    if (asElement(oldData->getParentNode()))
        oldData->getParentNode()->removeChild(oldData.get());
    root.setTreeName("data"_xa);
    setRootElement(document, top);
}

void XFADataModelImpl::rebuildXMLTree()
{
    // A package has its data where it belongs.
    if (saveFormat_ == SaveFormat::package)
        return;
    const DataXMLGathering gathering(*this, DataXMLGathering::Lasts::forGood);
    xqElementImpl& element = *getXMLElement();
    if (!element.getParentNode() && element.getOwnerDocument())
        setRootElement(*element.getOwnerDocument(), &element);
    // Data that are read from a document of their own keep their element as the window's.
    const xqElementImpl* start = window_->getDataElement();
    if (start && start->getOwnerDocument() == element.getOwnerDocument())
        window_->setDataElement(element);
}

void XFADataModelImpl::preparePackageRecords(XFADataGroupImpl& root)
{
    for (XFANodeImpl* child : root.children()) {
        const xqElement record = child->getXMLElement();
        if (!record || !asElement(record->getParentNode()))
            continue;
        xqDocumentImpl& document = *record->getOwnerDocument();
        // insertBefore returns the new wrapper, which then takes in the record, so the order of
        // records holds. A record already wrapped or marked by an earlier save is left as it is.
        if (!IsDataElement(*record->getParentNode(), "DataGroup"_xa))
            record->getParentNode()
                ->insertBefore(document.createElementNS(GetXFADataNamespace(), "xfa:DataGroup"_xa),
                    record.get())
                ->appendChild(record);
        if (!hasPageMark(*record))
            record->insertBefore(document.createProcessingInstruction(
                                     "quandrel"_xa, xqString(pageMark).append(" 1")),
                record->getFirstChild());
    }
    if (xqElementImpl* start = window_->getDataElement())
        window_->setDataElement(*start);
}

void XFADataModelImpl::prepareSave(bool)
{
    const DocumentChangeGuard guard(*this);
    // The root of a bare file may have been removed.
    if (const xqDocumentImpl* document = getXMLNode() ? getXMLNode()->getOwnerDocument() : nullptr;
        document && !document->getDocumentElement())
        rebuildXMLTree();
    // Data that came after the old was cleared isn't in the package yet.
    if (XFADataGroupImpl* root = getDataRoot(); root && saveFormat_ == SaveFormat::package
        && root->getXMLNode() && root->getXMLNode()->getParentNode() == getXMLNode()
        && !getXMLNode()->getParentNode()) {
        // Called directly, because setSaveFormat would return at once: the format is already
        // package.
        convertToPackage(*root);
        window_->setDataElement(*root->getXMLElement());
    }
    if (xqElementImpl* element = getXMLElement();
        element && element->getPrefix() != "xfa"_xa && !element->getNamespaceDeclaration("xfa"_xa))
        element->setAttributeNS(
            "http://www.w3.org/2000/xmlns/"_xa, "xmlns:xfa"_xa, GetXFADataNamespace());
    for (XFANodeImpl* child : children())
        child->prepareSave(false);

    XFADataGroupImpl* root = getDataRoot();
    // Only an address that is already known is written, and only to the first element, where
    // getTemplateURI looks for it.
    if (XFANodeImpl* first = templateURI_.isEmpty() ? nullptr : findFirstElement(root)) {
        first->setEventScript(xqString(templateScript).append(templateURI_).appendChar('\''));
        first->setEventRef("$config:load"_xq);
    }
    if (root && saveFormat_ == SaveFormat::package)
        preparePackageRecords(*root);
}

void XFADataModelImpl::writeXML(xqStreamFile& stream, const xqXMLSaveOptions& options)
{
    // The gathering lasts just for the writing, unlike those above that change the tree for good.
    const DataXMLGathering gathering(*this, DataXMLGathering::Lasts::whileThisLives);
    XFAModelImpl::writeXML(stream, options);
}
