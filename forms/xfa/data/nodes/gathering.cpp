#include "forms/engine/xml/document.h"
#include "forms/xfa/data/model/data_model.h"

namespace {

// The outermost element that is no data around the child's XML; null when that stands inside the
// parent's element already. What is around the element where loading began is no part of it.
xqNodeImpl* findStrayXML(XFANodeImpl& child, const xqElementImpl& element)
{
    xqNodeImpl* outermost = child.getXMLNode();
    if (!outermost || outermost->getNodeType() == XMLNodeType::attribute)
        return nullptr;
    for (const xqNodeImpl* above = outermost; (above = above->getParentNode());)
        if (above == &element)
            return nullptr;

    const auto* model = castObject<XFADataModelImpl>(child.getModel());
    if (!model || child.getParent() == model)
        return outermost;
    while (outermost != model->getDataWindow().getDataElement()) {
        xqNodeImpl* above = outermost->getParentNode();
        if (!above || !above->isElement() || above->getAttachedObject()
            || model->isExcludedNamespace(above->getNamespaceURI()))
            break;
        outermost = above;
    }
    return outermost;
}

}

DataXMLGathering::DataXMLGathering(XFANodeImpl& node, Lasts lasts)
    : lasts_(lasts)
{
    gather(node);
}

void DataXMLGathering::gather(XFANodeImpl& node)
{
    xqElementImpl* element = node.getXMLElement();
    xqDocumentImpl* document = element ? element->getOwnerDocument() : nullptr;
    // Below the model's own children, all XML stands where it belongs.
    const bool isModel = node.getTag() == XFATag::dataModel;
    if (!document
        || (!isModel && (!node.getParent() || node.getParent()->getTag() != XFATag::dataModel)))
        return;
    for (XFANodeImpl* child : node.children()) {
        if (isModel)
            gather(*child);
        xqNode xml = findStrayXML(*child, *element);
        if (!xml)
            continue;
        if (xml->getOwnerDocument() != document) {
            // Data that is read forward only stays in the document that is being read.
            if (lasts_ == Lasts::forGood)
                continue;
            xml = document->importNode(*xml, true);
        }
        const XMLTrackingPause pause(*document);
        moves_.push_back({xml, xml->getParentNode(), xml->getNextSibling()});
        element->appendChild(xml);
    }
}

DataXMLGathering::~DataXMLGathering()
{
    for (; lasts_ == Lasts::whileThisLives && !moves_.empty(); moves_.pop_back()) {
        const auto& [xml, parent, next] = moves_.back();
        if (!xml->getOwnerDocument() || !xml->getParentNode())
            continue;
        const XMLTrackingPause pause(*xml->getOwnerDocument());
        if (parent)
            parent->insertBefore(
                xml, next && next->getParentNode() == parent.get() ? next.get() : nullptr);
        else
            xml->getParentNode()->removeChild(xml.get());
    }
}
