/*
 * Builds the data model's nodes from XML: a first load, a merge of further packets, or single
 * nodes. loadPacket picks the element at which the data begin, mergePacket hands what it finds to
 * importDataElement, and new main data from either pass through startLoading, which sets up window
 * and loader. A document that is read forward only leaves its loader in loader_, where
 * continueIncrementalLoad runs it a record at a time; otherwise it runs to its end at once.
 */
#include "forms/xfa/data/model/data_loader.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/storage/forward_load.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/xenc/dom_encryption.h"

namespace {

struct Step {
    xqString name;
    std::int32_t index = 0;
};

// "group" gives index 0 and "group[1]" index 1, the second of that name. Empty brackets, a missing
// final bracket or an index that is no number raise malformedExpression.
Step splitNameAndIndex(const xqString& text)
{
    const auto open = text.findChar('[');
    Step step{text.substring(0, open.value_or(xqString::toEnd))};
    if (open
        && (text.lastChar() != ']' || text.length() == *open + 2
            || !text.substring(*open + 1, text.length() - *open - 2).toInt(step.index)))
        ThrowXFAError(XFAError::malformedExpression, {text});
    return step;
}

void declareIds(xqElementImpl& element)
{
    xqDocumentImpl& document = *element.getOwnerDocument();
    DeclareDSigIdAttributes(document);
    DomEncryption::registerIdAttributes(document);
    document.registerIds(element);
}

void readToEnd(XMLProgressiveLoader* parser)
{
    while (parser && parser->nextLoadedElement()) { }
}

// The records of a package, without its wrappers.
xqElement takeDataOf(xqElementImpl& package)
{
    const xqElement data
        = package.getOwnerDocument()->createElementNS(GetXFADataNamespace(), "xfa:data"_xa);
    xqNodeImpl* content = &package;
    while (content && !IsDataElement(*content, "Data"_xa) && !IsDataElement(*content, "data"_xa))
        content = content->getNextInTree(&package);
    // Appending takes the node out of content, so the first child is a new one each time round. A
    // package without such an element yields an empty xfa:data.
    while (const xqNode xml = content ? content->getFirstChild() : nullptr) {
        data->appendChild(xml);
        if (IsDataElement(*xml, "DataGroup"_xa))
            DissolveDataElement(*asElement(xml.get()));
    }
    return data;
}

}

// A document node has no owner document, so it stands for itself. Null means that there is nothing
// left to wait for.
XMLProgressiveLoader* XFADataModelImpl::findParser(const xqNodeImpl& xml) const
{
    const auto* document = xml.getNodeType() == XMLNodeType::document
        ? static_cast<const xqDocumentImpl*>(&xml)
        : xml.getOwnerDocument();
    XFAForwardLoad* load = getAppModel() ? getAppModel()->getForwardLoad(document) : nullptr;
    return load ? &load->loader : nullptr;
}

xqElementImpl& XFADataModelImpl::resolveStartNode(xqElementImpl& packet) const
{
    // What leads there is read whole: no step knows where it ends.
    readToEnd(findParser(packet));
    xqNodeImpl* found = packet.getOwnerDocument();
    for (std::size_t position = 0;
         const auto text = settings.startNode.nextToken("."_xq, position);) {
        auto [name, index] = splitNameAndIndex(*text);
        found = found->getFirstChild();
        // The walk starts at the document, so the first step names its root element. For
        // "group[1]" the first group lowers the index from 1 to 0 and is passed over, and the
        // second is taken. A negative index matches nothing and ends as startNodeMissing.
        while (found
            && (!found->isElement() || found->getNodeName().view() != name.view() || index < 0
                || index-- > 0))
            found = found->getNextSibling();
        if (!found)
            break;
    }
    if (!asElement(found))
        ThrowEngineError(XFAError::startNodeMissing);
    for (const xqNodeImpl* xml = found->getFirstChild(); xml; xml = xml->getNextSibling())
        if (xml->isText() && !xml->isWhitespaceText())
            ThrowEngineError(XFAError::dataBeginsWithText);
    return *asElement(found);
}

void XFADataModelImpl::initialiseWindow(xqElementImpl& element)
{
    const XFADataWindowImpl::Extent usual
        = findParser(element) ? XFADataWindowImpl::Extent{0, 0} : XFADataWindowImpl::Extent{};
    window_->initialise(
        *this, element, settings.recordLevel, settings.recordName, settings.window.value_or(usual));
}

// All of it, or forward only as much as the window holds.
void XFADataModelImpl::startLoading(
    XFANodeImpl& parent, xqElementImpl& element, const xqString& source)
{
    loader_.reset();
    declareIds(element);
    initialiseWindow(element);
    auto loader = std::make_unique<XFADataLoader>(*this);
    loader->collectRecords(source);
    // When the parent already stands for this element, only what is inside it is loaded, or the
    // element would get a second node. replaceData comes this way with a data element; a bare
    // element gets a node of its own below the new root.
    if (parent.getXMLNode() == &element && &parent != this)
        loader->beginChildren(parent, element);
    else
        loader->begin(parent, element);
    if (findParser(element))
        loader_ = std::move(loader);
    else
        loader->run();
    window_->resetAfterLoad();
    applyDataDescriptions();
}

void XFADataModelImpl::loadPacket(xqElementImpl& packet, const XFACreatorInfo&)
{
    const Loading loading(*this);
    // That is where the data of a bare file begin.
    const xqElement element = settings.startNode.isEmpty() || IsDataElement(packet, "datasets"_xa)
        ? &packet
        : &resolveStartNode(packet);
    saveFormat_
        = element->getNodeName() == "xqxpf:XPF"_xa ? SaveFormat::package : SaveFormat::datasets;
    startLoading(*this, *element, element->getOwnerDocument()->getSourceName());
}

bool XFADataModelImpl::continueIncrementalLoad()
{
    // A failure ends the load, and nobody who hears of anything meanwhile starts it again.
    std::unique_ptr<XFADataLoader> loader = std::move(loader_);
    const xqElement element = window_->getDataElement();
    // Returning here drops the loader too, so a load whose data element has gone isn't taken up
    // again.
    if (!loader || !element || !element->getOwnerDocument())
        return false;
    const Loading loading(*this);
    const XMLTrackingPause pause(*element->getOwnerDocument());
    const bool hasRecord = loader->run();
    loader_ = std::move(loader);
    applyDataDescriptions();
    return hasRecord;
}

void XFADataModelImpl::mergePacket(xqElementImpl& packet, const XFACreatorInfo&)
{
    // Importing may take the packet out of its tree, so it is held until the end.
    const xqElement held(&packet);
    if (packet.getNodeName() == "xqxpf:XPF"_xa) {
        readToEnd(findParser(packet));
        return importDataElement(*takeDataOf(packet), true);
    }
    if (!IsDataElement(packet, "datasets"_xa))
        return importDataElement(packet, false);
    if (packet.isOpen())
        addError(xqExFull(XFAError::documentNotLoaded, xfaWarning));
    readToEnd(findParser(packet));
    // The next sibling is fetched first because importing can move the child elsewhere.
    for (xqNode next = packet.getFirstChild(); next;)
        if (const xqNode child = std::exchange(next, next->getNextSibling()); child->isElement())
            importDataElement(*asElement(child.get()), true);
    // A second packet of the same file has given up all that it had.
    if (packet.getOwnerDocument() == getXMLDocument() && &packet != getXMLNode()
        && packet.getParentNode())
        packet.getParentNode()->removeChild(&packet);
}

void XFADataModelImpl::importDataElement(xqElementImpl& given, bool appends)
{
    const bool isData = IsDataElement(given, "data"_xa);
    const bool isDescription = IsDataElement(given, "dataDescription"_xa);
    // A description is left out when the lookup already has an answer for its name, so the earlier
    // one stays.
    if (isDescription && findDataDescription(GetDescriptionAttribute(&given, "name"_xa)))
        return;
    // Within a datasets packet, "data" replaces the old data though appends is true, while an
    // element of another name is added beside them. The same unknown element given alone, with
    // appends false, becomes the new data.
    const bool isAdded = isDescription || (appends && !isData);
    const Loading loading(*this);
    const xqString source = given.getOwnerDocument()->getSourceName();
    xqDocumentImpl& document = documentFor(getXMLNode());

    xqElement element(&given);
    if (isAdded)
        readToEnd(findParser(given));
    // A replacement that is still being read forward stays in its own document, where its parser
    // goes on filling it. Anything else from another document is copied in.
    if (given.getOwnerDocument() != &document && (isAdded || appends || !findParser(given)))
        element = asElement(document.importNode(given, true).get());
    if (!getXMLNode()->getParentNode())
        rebuildXMLTree();
    if (!isAdded)
        return replaceData(*element, source);

    getXMLNode()->appendChild(element);
    declareIds(*element);
    XFADataLoader loader(*this);
    loader.beginBesideData(*element, source);
    loader.run();
    applyDataDescriptions();
}

void XFADataModelImpl::replaceData(xqElementImpl& element, const xqString& source)
{
    xqDocumentImpl& document = *element.getOwnerDocument();
    const bool staysInItsDocument = &document != getXMLNode()->getOwnerDocument();
    xqElement rootXML(&element);
    if (!IsDataElement(element, "data"_xa)) {
        // The wrapper stays empty when the element must stay in its document, since moving it
        // would take it from where the parser put it.
        rootXML = document.createElementNS(GetXFADataNamespace(), "xfa:data"_xa);
        if (!staysInItsDocument)
            rootXML->appendChild(&element);
    }

    // The old XML leaves first, or the new would have to do without its ids.
    const XFADataGroup old = getDataRoot();
    const xqNode oldXML = old ? old->getXMLNode() : nullptr;
    const xqNode oldParent = oldXML ? oldXML->getParentNode() : nullptr;
    const xqNode oldNext = oldXML ? oldXML->getNextSibling() : nullptr;
    // New data take the exact place of the old if those were inside an element. Otherwise, as when
    // the old were the document's root, they go to the end of the model's own element.
    const xqNode place = oldParent && oldParent->isElement() ? oldParent : xqNode(getXMLNode());
    if (oldParent)
        oldParent->removeChild(oldXML.get());
    if (!staysInItsDocument)
        place->insertBefore(rootXML, place == oldParent ? oldNext.get() : nullptr);
    const XFADataNode root = newNode(XFATag::dataGroup, *rootXML);
    attachChild(*root, old.get());
    setAliasNode(root.get());

    // Both are taken out before startLoading, which resets loader_ and initialises the window
    // again, so that a failure can put them back.
    std::unique_ptr<XFADataLoader> oldLoader = std::move(loader_);
    XFADataWindowImpl::State oldRecords = window_->takeState();
    try {
        startLoading(*root, element, source);
    } catch (...) {
        // Undoes it all: the new group goes, and the old XML, alias, loader and records return.
        // The keys are cleared, as the failed load may have left some of its own. The old group
        // itself was never removed.
        root->remove();
        if (oldParent)
            oldParent->insertBefore(oldXML, oldNext.get());
        setAliasNode(old.get());
        keys_.clear();
        loader_ = std::move(oldLoader);
        window_->restoreState(std::move(oldRecords));
        throw;
    }
    if (old)
        old->remove();
}

void XFADataModelImpl::loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo&)
{
    XFADataLoader loader(*this);
    loader.begin(parent, xml);
    loader.run();
}

void XFADataModelImpl::loadContentOf(XFADataNodeImpl& node)
{
    const xqElementImpl* element = node.getXMLElement();
    if (!element || (!element->hasChildNodes() && element->getAttributes().empty()))
        return;
    XFADataLoader loader(*this);
    loader.beginContent(node);
    loader.run();
}

void XFADataModelImpl::loadRootAttributes(
    XFANodeImpl& node, xqElementImpl& root, const XFACreatorInfo&)
{
    xqElementImpl* element = node.getXMLElement();
    XFADataLoader loader(*this);
    DataGroupChain chain;
    // Looped over as a copy, because handing an attribute to the other element can change the
    // root's list.
    for (const xqAttr& given : std::vector(root.getAttributes())) {
        if (given->isNamespaceDeclaration())
            continue;
        xqAttr own = element->getAttributeNodeNS(given->getNamespaceURI(), given->getLocalName());
        if (own && !own->isNamespaceDeclaration())
            own->setValueAtom(given->getValueAtom());
        else
            element->setAttributeNode(own = given);
        // An attribute that already has a node only got its new value above, so merging the same
        // root twice makes no second node.
        if (!ofXMLNode(own.get()))
            loader.loadAttribute(node, *own, chain);
    }
}
