/*
 * Turns XML into model nodes. loadPacket walks a packet's children and hands each to loadNode,
 * which here shares out the application model's packets among the factories, while loadElement
 * builds nodes from the schema and calls itself for their children. Text is normalised on the way,
 * so that pieces of it become one node. An element that can't be loaded is put on the error list
 * with its place, and its siblings still load. loadXMLInto adds parsed XML to a living node and
 * then resolves the prototypes it uses.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/kinds/signature_data.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/storage/packet.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"

namespace {

bool isOfEvents(const xqNodeImpl& xml)
{
    // Whatever follows the base, such as a version, is accepted.
    return xml.getNamespaceURI().view().starts_with(XFANamespace::eventsBase);
}

bool hasOnlyBlankTexts(const xqNodeImpl& element)
{
    // Elements and comments don't matter here, so an element with no text at all counts as blank
    // too.
    for (const xqNodeImpl* child = element.getFirstChild(); child; child = child->getNextSibling())
        if (child->isText() && !child->isWhitespaceText())
            return false;
    return true;
}

xqNode asPlainText(const xqNode& text)
{
    // The replacement has to come from the node's own document; without one the section is
    // returned as it is. Callers must go on with the returned node, because the old one has left
    // the tree.
    if (text->getNodeType() != XMLNodeType::cdataSection || !text->getOwnerDocument())
        return text;
    const xqNode plain = text->getOwnerDocument()->createTextNode(text->getNodeValue());
    if (xqNodeImpl* parent = text->getParentNode())
        parent->replaceChild(plain, text.get());
    return plain;
}

void loadElementsAs(XFAElementFactory factory, XFAModelImpl& model, XFANodeImpl& parent)
{
    // Every element below becomes a node of the same class, at any depth, without asking the
    // schema. The parent must already have its XML node.
    for (xqNodeImpl* xml = parent.getXMLNode()->getFirstChild(); xml; xml = xml->getNextSibling())
        if (xml->isElement())
            loadElementsAs(factory, model, *factory({&parent, &model, xml}));
}

// "activity", or "reference:activity".
void addScriptDispatcher(XFAEventManager* events, XFANodeImpl& node, xqString event,
    const xqString& script, const xqString& contentType)
{
    const auto word = event.takeWord();
    if (!events || !word || word->isEmpty())
        return;
    const auto colon = word->findChar(':');
    // "click" gives the reference "$" and the event "click"; "a:click" gives "a" and "click". With
    // nothing before the colon, as in ":click", the reference is "$" again. Just the first word of
    // the attribute counts.
    const xqString reference = colon && *colon > 0 ? word->substring(0, *colon) : "$"_xq;
    const XFAEventId id = events->getEventId(colon ? word->substring(*colon + 1) : *word);
    events->addDispatcher(
        makeRef<XFAEventManager::ScriptDispatcher>(node, reference, id, script, contentType));
}

}

void AppendXMLLocation(const xqNodeImpl& xml, xqExFull& error)
{
    const xqString name
        = xml.getOwnerDocument() ? xml.getOwnerDocument()->getSourceName() : xqString();
    // Source lines are known for elements, so a text or comment is reported with the line of its
    // parent. With neither an element nor a source name the error stays as it was.
    const xqElementImpl* element = asElement(xml.isElement() ? &xml : xml.getParentNode());
    const std::string line = element ? std::to_string(element->getSourceLine()) : "";
    if (!name.isEmpty() && element)
        error.appendMessages(MakeXFAError(XFAError::atFileAndLine, {name, line}), true);
    else if (element)
        error.appendMessages(MakeXFAError(XFAError::atLine, {line}), true);
    else if (!name.isEmpty())
        error.appendMessages(MakeXFAError(XFAError::atFile, {name}), true);
}

void XFAModelImpl::forEachChildToLoad(XFANodeImpl& parent, xqNodeImpl& xml,
    const XFACreatorInfo& creator, const std::function<void(xqNodeImpl&)>& load)
{
    // Once normalizeTextChild returns true it has dealt with all the later texts as well, so it
    // isn't asked again for this parent.
    bool isNormal = false;
    for (xqNode child = xml.getFirstChild(); child;) {
        if (!isNormal)
            isNormal = normalizeTextChild(parent, child, creator);
        // Skipping whitespace may have run past the last child.
        if (!child)
            return;
        // Taken before the call, because load may move the child to another element, as
        // loadXMLInto does, and its next sibling would then be a different one.
        xqNode next = child->getNextSibling();
        if (child->isElement() || child->isText())
            load(*child);
        child = std::move(next);
    }
}

// True means that the remaining siblings need no more normalising. The child is passed by
// reference because it may be replaced by plain text, or moved on past whitespace, even to null.
bool XFAModelImpl::normalizeTextChild(XFANodeImpl& parent, xqNode& child, const XFACreatorInfo&)
{
    xqNodeImpl* element = child->getParentNode();
    if (!element) {
        child = asPlainText(child);
        return true;
    }
    if (!child->isText())
        return false;

    if (const XFAChildReln* relation
        = parent.getTag() == XFATag::exData ? nullptr : parent.getChildRelation(XFATag::hashText)) {
        const DocumentChangeGuard guard(parent);
        // Where several texts are allowed, a CDATA section remains a node of its own. Returning
        // false lets the texts after it be looked at in their turn.
        const bool standsAlone
            = relation->max > 1 && child->getNodeType() == XMLNodeType::cdataSection;
        if (standsAlone) {
            child = asPlainText(child);
            return false;
        }
        // Texts before this one have their nodes already, and keep them.
        xqString rest;
        // The step to the next sibling comes before the removal, which cuts the link. Elements and
        // comments in between stay, so "b", a comment and "d" become "bd" followed by the comment.
        for (xqNode next = child->getNextSibling(); next;)
            if (const xqNode sibling = std::exchange(next, next->getNextSibling());
                sibling->isText())
                rest.append(element->removeChild(sibling.get())->getNodeValue());
        if (!rest.isEmpty())
            child->setNodeValue(child->getNodeValue().append(rest));
        child = asPlainText(child);
        return true;
    }
    // Real text where the parent takes none is left for the caller's load function to judge.
    if (!child->isWhitespaceText())
        return false;
    // Moves the child off the whitespace first, since the nodes it would point to are about to be
    // removed from the element.
    while (child && child->isWhitespaceText())
        child = child->getNextSibling();
    element->removeWhitespaceChildren(false);
    return true;
}

void XFAModelImpl::loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator)
{
    // Lives as long as this call, so the loading state also ends when an exception leaves it.
    const Loading loading(*this);
    takeVersionOf(packet);
    forEachChildToLoad(
        *this, packet, creator, [&](xqNodeImpl& child) { loadNode(*this, child, creator); });
}

void XFAModelImpl::mergePacket(xqElementImpl&, const XFACreatorInfo&)
{
    ThrowXFAError(XFAError::packetRepeated, {getClassName().view()});
}

// Any XML at all may be data: that factory gets what no other knows.
XFAModelFactoryImpl* XFAModelImpl::findFactory(const xqNodeImpl& packet)
{
    XFAModelFactoryImpl* ofData = nullptr;
    for (const XFAModelFactory& factory : getFactories()) {
        if (!factory->isPacketElement(packet))
            continue;
        // Data's factory may match as well, so the search goes on past it: a more specific factory
        // later in the list still wins.
        if (factory->getPacketTag() != XFATag::dataModel)
            return factory.get();
        ofData = factory.get();
    }
    return ofData;
}

void XFAModelImpl::loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator)
{
    auto* appModel = castObject<XFAAppModelImpl>(&parent);
    xqElementImpl* packet = asElement(&xml);
    // Acts on elements directly below the application model; other parents, and texts or comments
    // between packets, are passed over.
    if (!appModel || !packet)
        return;
    const XFAModelFactory factory = findFactory(xml);
    // An element that no factory claims is kept as a plain packet node instead of being reported
    // as an error.
    if (!factory) {
        CreatePacketNode(*appModel, *packet);
        return;
    }
    // Blanks go only if no other text stands beside them, because in mixed content they are part
    // of the text.
    if (hasOnlyBlankTexts(xml) && !appModel->getForwardLoad(xml.getOwnerDocument()))
        xml.removeWhitespaceChildren(false);
    factory->loadModel(*appModel, *packet, creator);
}

XFANodeImpl* XFAModelImpl::loadElement(
    XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator)
{
    XFANode node;
    // An exception in here costs this element and all below it, but not its siblings: it is
    // recorded with its location and null is returned.
    try {
        const auto tag = schema_ ? schema_->getTagForXMLNode(xml) : std::nullopt;
        if (!tag)
            ThrowXFAError(XFAError::unknownElement, {xml.getLocalName().view()});
        // The XML exists already and is attached below, so the node must not make its own.
        node = schema_->createNode(*tag, this, nullptr, {.makesXMLNode = false});
        if (!node)
            return nullptr;
        parent.appendChildImpl(*node, XFAValidate::yes);
        node->setXMLNode(&xml);
    } catch (xqExFull& error) {
        AppendXMLLocation(xml, error);
        addError(error);
        return nullptr;
    }
    if (xqElementImpl* element = asElement(&xml)) {
        loadAttributes(*node, *element);
        forEachChildToLoad(
            *node, xml, creator, [&](xqNodeImpl& child) { loadElement(*node, child, creator); });
    }
    // Loading the children may have taken the node out of the tree again. The local reference has
    // kept it alive until now, and the caller gets null instead of a pointer to a node about to be
    // released.
    return node->getParent() ? node.get() : nullptr;
}

void XFAModelImpl::loadAttributes(XFANodeImpl& node, xqElementImpl& element)
{
    for (std::size_t i = 0; i < element.getAttributes().size(); ++i) {
        const xqAttr attribute = element.getAttributes()[i];
        // A namespace declaration gets an empty name, but still passes through
        // noteSpecialAttribute, which needs to see the first attribute whatever it is called.
        const xqAtom name = attribute->isNamespaceDeclaration() ? ""_xa : attribute->getLocalName();
        if (attribute->isNil() || noteSpecialAttribute(node, name, i == 0) || name.isEmpty())
            continue;
        try {
            const XFAStringImpl value(attribute->getNodeValue());
            // loadElement has found the element's tag through schema_, so it isn't null when
            // called from there.
            const auto tag = schema_->lookupAttributeTag(element.getNamespaceURI(), name);
            if (!tag || !node.isValidAttribute(*tag, XFAReport::yes, &value))
                addError(MakeXFAError(XFAError::unknownAttribute,
                    {name.view(), element.getNodeName().view(),
                        std::to_string(element.getSourceLine())}));
        } catch (xqExFull& error) {
            // A bad value is reduced to a warning and the element stays. Other exceptions end the
            // loading of this element and go on to the caller.
            if (!error.hasMessageId(XFAError::invalidValue))
                throw;
            error.severity = xfaWarning;
            AppendXMLLocation(element, error);
            addError(error);
        }
    }
}

bool XFAModelImpl::noteSpecialAttribute(XFANodeImpl& node, xqAtom name, bool isFirst)
{
    // Tied to the first attribute so that a prototype is entered just once. An element without
    // attributes has no id to enter.
    if (isFirst && node.getParent() && node.getParent()->getTag() == XFATag::proto)
        addIdNode(node);
    // These two are queued for resolveProtos, as their target may not be loaded yet. Returning
    // true keeps them out of the schema check.
    if (name == "use"_xa)
        addUseNode(node);
    else if (name == "usehref"_xa)
        addUseHrefNode(node);
    else
        return false;
    return true;
}

void XFAModelImpl::scanProcessingInstructions(xqElementImpl& packet)
{
    beforeProcessingInstructions();
    for (xqNode child = packet.getFirstChild(); child; child = child->getNextSibling()) {
        if (child->getNodeType() != XMLNodeType::processingInstruction)
            continue;
        // The first instruction of each of these two names is kept; a repeated one goes to
        // onProcessingInstruction like any other.
        if (!originalVersionPI_ && child->getNodeName() == "originalXFAVersion"_xa)
            originalVersionPI_ = child;
        else if (!embedIdentityFontPI_ && child->getNodeName() == "embedIdentityFont"_xa)
            embedIdentityFontPI_ = child;
        else
            onProcessingInstruction(*child);
    }
}

void XFAModelImpl::loadSignatureNodes(XFANodeImpl& node)
{
    loadElementsAs(
        [](const XFANodeInit& init) -> XFANodeImpl* { return new XFADSigDataImpl(init); }, *this,
        node);
}

void XFAModelImpl::loadEncryptedNodes(XFANodeImpl& node)
{
    loadElementsAs(
        [](const XFANodeInit& init) -> XFANodeImpl* { return new XFAEncryptedDataImpl(init); },
        *this, node);
}

void XFAModelImpl::loadXMLInto(
    XFANodeImpl& node, xqStreamFile& stream, bool ignoresRoot, XFALoadMode mode)
{
    // Removing nodes and notifying peers could release the last outside reference to either.
    const XFANode held[] = {this, &node};
    const xqElement element = node.getXMLElement();
    if (!element)
        ThrowEngineError(EngineError::internal);
    // Parsed before anything is removed, so that an exception from the parser leaves the old
    // content in place.
    const xqElement fragment = ParseXMLFragment(documentFor(element.get()), stream);

    while (mode != XFALoadMode::append && node.hasChildren())
        node.getLastChild()->remove();
    // Removing the nodes leaves XML that has no node, such as comments; only replaceAll clears
    // that too.
    while (mode == XFALoadMode::replaceAll && element->hasChildNodes())
        element->removeChild(element->getLastChild());

    xqNode root = fragment->getFirstChild();
    while (root && !root->isElement())
        root = root->getNextSibling();
    // Without a root element nothing is added, and in the replacing modes the node stays empty.
    if (!root)
        return;
    node.makeNonDefault();
    const XFACreatorInfo creator;
    // Moves the XML from the fragment into the node's element before loading it, so the new nodes
    // refer to XML in the right place.
    const auto load
        = [&](xqNodeImpl& xml) { loadNode(node, *element->appendChild(&xml), creator); };
    // Data in a packet inside of their packet would not be found when the form is opened.
    const bool isOwnPacket = getTag() == XFATag::dataModel && &node == this
        && root->getLocalName() == element->getLocalName()
        && isCompatibleNS(root->getNamespaceURI());
    if (ignoresRoot || isOwnPacket) {
        forEachChildToLoad(node, *root, creator, load);
        if (wantsRootAttributes())
            loadRootAttributes(node, *asElement(root.get()), creator);
    } else
        load(*root);

    node.clearNullState();
    // Has to follow the loading, which is what queues the new nodes with use or usehref.
    resolveProtos();
    if (appModel_ && !appModel_->isCompatibilityFlagSet(XFACompatibilityFlag::v29Scripting))
        node.notifyPeers(XFANotification::childValueChanged, xqString::getEmpty(), nullptr);
}

bool XFAModelImpl::handleEventAttribute(
    xqAttrImpl& attribute, xqAtom name, XFANodeImpl& node, bool recognisesOnly)
{
    // A nil attribute counts as handled, so the caller leaves it alone.
    if (attribute.isNil())
        return true;
    if (!isOfEvents(attribute))
        return false;
    // One dispatcher is made, when "script" comes by; the event and content type are then read
    // from the node. With recognisesOnly the answer is the same but nothing is registered.
    if (name == "script"_xa && !recognisesOnly)
        addScriptDispatcher(getEventManager(), node, node.getEventRef(), node.getEventScript(),
            node.getEventContentType());
    return name == "script"_xa || name == "event"_xa || name == "contentType"_xa;
}

bool XFAModelImpl::handleScriptElement(
    XFANodeImpl& node, xqElementImpl& element, bool recognisesOnly)
{
    if (element.getLocalName() != "script"_xa || !isOfEvents(element))
        return false;
    const auto& attributes = element.getAttributes();
    const auto event = std::ranges::find_if(attributes, [](const xqAttr& attribute) {
        return attribute->getLocalName() == "event"_xa && isOfEvents(*attribute);
    });
    if (!recognisesOnly && event != attributes.end())
        addScriptDispatcher(getEventManager(), node, (*event)->getNodeValue(),
            node.getEventScript(&element), node.getEventContentType(&element));
    // A script element without an event is still recognised, though it gets no dispatcher.
    return true;
}
