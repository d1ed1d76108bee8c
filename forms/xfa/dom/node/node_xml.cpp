#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/query/xslt.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/namespaces.h"

namespace {

// Translators find texts by this one attribute, which is theirs.
xqAtom namespaceOfAttribute(xqAtom name)
{
    static const xqAtom xliff = InternAtom(XFANamespace::xliff);
    return name == "rid"_xa ? xliff : ""_xa;
}

xqDocumentImpl& documentOf(const xqNodeImpl* xml)
{
    if (!xml || !xml->getOwnerDocument())
        ThrowEngineError(EngineError::internal);
    return *xml->getOwnerDocument();
}

xqElementImpl& requireElement(const XFANodeImpl& node)
{
    if (!node.getXMLElement())
        ThrowEngineError(EngineError::internal);
    return *node.getXMLElement();
}

void gatherXML(XFANodeImpl& node)
{
    xqElementImpl* element = node.getXMLElement();
    for (XFANodeImpl* child : node.children()) {
        xqNodeImpl* xml = child->getXMLNode();
        if (!element || !xml || xml->getNodeType() == XMLNodeType::attribute
            || xml->getParentNode() == element)
            continue;
        if (!xml->getParentNode())
            gatherXML(*child);
        element->appendChild(xml);
    }
}

xqAttrImpl* findEventsAttribute(const xqNodeImpl* xml, xqAtom name)
{
    if (const xqElementImpl* element = asElement(xml))
        for (const xqAttr& attribute : element->getAttributes())
            if (attribute->getLocalName() == name
                && attribute->getNamespaceURI().view().starts_with(XFANamespace::eventsBase))
                return attribute.get();
    return nullptr;
}

xqString getEventsAttribute(const xqNodeImpl* xml, xqAtom name)
{
    const xqAttrImpl* attribute = findEventsAttribute(xml, name);
    return attribute ? attribute->getNodeValue() : xqString::getEmpty();
}

void setEventsAttribute(xqElementImpl& element, xqAtom name, const xqString& value)
{
    xqAttrImpl* attribute = findEventsAttribute(&element, name);
    if (attribute && value.isEmpty())
        element.removeAttributeNode(attribute);
    else if (attribute)
        attribute->setNodeValue(value);
    else if (!value.isEmpty())
        element.setAttributeNS(InternAtom(XFANamespace::events),
            InternAtom(xqString("xfe:").append(name.view())), InternAtom(value));
}

// The processing instructions of the target; all for no atom.
std::vector<xqNode> findInstructions(const xqNode& xml, xqAtom target)
{
    std::vector<xqNode> found;
    for (xqNodeImpl* child = xml ? xml->getFirstChild() : nullptr; child;
         child = child->getNextSibling())
        if (child->getNodeType() == XMLNodeType::processingInstruction
            && (!target || child->getNodeName() == target))
            found.emplace_back(child);
    return found;
}

// Nothing when it has another key.
std::optional<xqString> valueOfKey(const xqNodeImpl& instruction, const xqString& key)
{
    xqString data = instruction.getNodeValue();
    if (data.takeWord().value_or(xqString()).view() != key.view())
        return std::nullopt;
    return data.trimLeadingSpace();
}

}

XFANodeImpl* XFANodeImpl::ofXMLNode(const xqNodeImpl* xml)
{
    return xml ? castObject<XFANodeImpl>(xml->getAttachedObject()) : nullptr;
}

// Another node may have come to stand for the same XML.
void XFANodeImpl::releaseXMLNode()
{
    if (xml_ && xml_->getAttachedObject() == this)
        xml_->setAttachedObject(nullptr, false);
    xml_ = nullptr;
}

void XFANodeImpl::setXMLNode(xqNodeImpl* xml)
{
    if (xml_ == xml)
        return;
    xqNode held(xml);
    releaseXMLNode();
    xml_ = std::move(held);
    if (xml_)
        xml_->setAttachedObject(this, false);
    forgetName();
}

void XFANodeImpl::setXMLChangeNotification(bool wantsChanges)
{
    if (xml_ && xml_->getAttachedObject() == this)
        xml_->setAttachedObject(this, wantsChanges);
}

xqAtom XFANodeImpl::getNS()
{
    return xml_ ? xml_->getNamespaceURI() : ""_xa;
}

xqAttrImpl* XFANodeImpl::getXMLAttributeNode(xqAtom name, XFAInherit)
{
    const xqElementImpl* element = getXMLElement();
    if (!element || !name || element->getAttributes().empty())
        return nullptr;
    xqAttrImpl* attribute = element->getAttributeNodeNS(namespaceOfAttribute(name), name);
    return attribute && (!attribute->isNamespaceDeclaration() || name == "xmlns"_xa) ? attribute
                                                                                     : nullptr;
}

void XFANodeImpl::noteAttributeChange(xqAtom name, xqAtom value)
{
    if (name == "name"_xa)
        forgetName();
    if (!isMuted() && !(getModel() && getModel()->isLoading()))
        notifyPeers(XFANotification::attributeChanged, name, XFAStringImpl::fromText(value).get());
}

xqAttr XFANodeImpl::setXMLAttribute(xqAtom name, xqAtom value)
{
    xqAttr attribute = getXMLAttributeNode(name);
    if (!attribute) {
        if (!value)
            return nullptr;
        requireElement(*this).setAttributeNS(
            namespaceOfAttribute(name), name == "rid"_xa ? "xliff:rid"_xa : name, value);
        attribute = getXMLAttributeNode(name);
    } else if (attribute->getValueAtom() != value)
        attribute->setValueAtom(value);
    noteAttributeChange(name, value ? value : ""_xa);
    return attribute;
}

void XFANodeImpl::removeXMLAttribute(xqAtom name)
{
    if (xqAttrImpl* attribute = getXMLAttributeNode(name))
        noteAttributeChange(name, getXMLElement()->removeAttributeNode(attribute)->getValueAtom());
}

void XFANodeImpl::rebuildXMLTree()
{
    gatherXML(*this);
    xqElementImpl& root = requireElement(getParent() ? *getParent() : *this);
    if (xml_ != &root && xml_ && xml_->getParentNode() != &root)
        root.appendChild(xml_);
    xqDocumentImpl& document = documentOf(&root);
    if (document.getDocumentElement() == &root)
        return;
    document.removeChild(document.getDocumentElement());
    document.appendChild(&root);
}

void XFANodeImpl::setMarked(bool isMarked)
{
    if (xml_)
        xml_->setMarked(isMarked, false);
}

bool XFANodeImpl::isModified() const
{
    return xml_ && (xml_->isDirty() || xml_->isDirtyBelow());
}

void XFANodeImpl::clearModified()
{
    if (xml_)
        xml_->clearDirty();
}

void XFANodeImpl::loadXML(xqStreamFile& stream, bool ignoresRoot, XFALoadMode mode)
{
    requireModel().loadXMLInto(*this, stream, ignoresRoot, mode);
}

void XFANodeImpl::saveXML(xqStreamFile& stream, const xqXMLSaveOptions* options, bool forScript)
{
    const XFANode held(this);
    if (XFAAppModelImpl* appModel = requireModel().getAppModel();
        appModel && appModel->settings.beforeSave)
        appModel->settings.beforeSave();
    prepareSave(forScript);
    writeXML(stream, options ? *options : xqXMLSaveOptions{.writesMarked = true});
}

void XFANodeImpl::writeXML(xqStreamFile& stream, const xqXMLSaveOptions& options)
{
    SaveXML(documentOf(xml_.get()), stream, xml_.get(), options);
}

void XFANodeImpl::saveFilteredXML(
    const XFATreeListImpl& nodes, xqStreamFile& stream, const xqXMLSaveOptions* options)
{
    if (const XFANode copy = filterToNodes(nodes))
        copy->saveXML(stream, options);
}

void XFANodeImpl::applyXSL(xqStreamFile& stylesheet, xqStreamFile& output)
{
    xqMemoryStreamFile saved;
    saveXML(saved);
    xqFixedMemoryStreamFile input(saved.getData());
    xqCompiledStylesheet(stylesheet).transform(input, output);
}

std::vector<xqString> XFANodeImpl::getPIData(xqAtom target, XFAInherit)
{
    std::vector<xqString> data;
    for (const xqNode& instruction : findInstructions(target ? xml_ : nullptr, target))
        data.push_back(instruction->getNodeValue());
    return data;
}

std::vector<xqString> XFANodeImpl::getPIValues(xqAtom target, const xqString& key, XFAInherit)
{
    std::vector<xqString> values;
    for (const xqNode& instruction : findInstructions(target ? xml_ : nullptr, target))
        if (const auto value = valueOfKey(*instruction, key))
            values.push_back(*value);
    return values;
}

std::vector<xqString> XFANodeImpl::listPIs(XFAInherit)
{
    std::vector<xqString> texts;
    for (const xqNode& instruction : findInstructions(xml_, {}))
        texts.push_back(xqString(instruction->getNodeName())
                            .appendChar(' ')
                            .append(instruction->getNodeValue()));
    return texts;
}

void XFANodeImpl::addPI(xqAtom target, const xqString& data)
{
    requireElement(*this).appendChild(
        documentOf(xml_.get()).createProcessingInstruction(target, data));
}

void XFANodeImpl::addPIValue(xqAtom target, const xqString& key, const xqString& value)
{
    addPI(target, xqString(key).appendChar(' ').append(value));
}

void XFANodeImpl::removePI(xqAtom target)
{
    for (const xqNode& instruction : findInstructions(target ? xml_ : nullptr, target))
        xml_->removeChild(instruction.get());
}

void XFANodeImpl::removePIValues(xqAtom target, const xqString& key)
{
    for (const xqNode& instruction : findInstructions(target ? xml_ : nullptr, target))
        if (valueOfKey(*instruction, key))
            xml_->removeChild(instruction.get());
}

xqString XFANodeImpl::getEventScript(const xqNodeImpl* scriptElement)
{
    if (!scriptElement)
        return getEventsAttribute(xml_.get(), "script"_xa);
    return scriptElement->hasChildNodes() ? scriptElement->getFirstChild()->getNodeValue()
                                          : xqString::getEmpty();
}

xqString XFANodeImpl::getEventRef()
{
    return getEventsAttribute(xml_.get(), "event"_xa);
}

xqString XFANodeImpl::getEventContentType(const xqNodeImpl* element)
{
    return getEventsAttribute(element ? element : xml_.get(), "contentType"_xa);
}

void XFANodeImpl::setEventScript(const xqString& script)
{
    setEventsAttribute(requireElement(*this), "script"_xa, script);
}

void XFANodeImpl::setEventRef(const xqString& reference)
{
    setEventsAttribute(requireElement(*this), "event"_xa, reference);
}
