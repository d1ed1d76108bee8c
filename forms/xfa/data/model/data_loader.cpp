/*
 * Walks XML in document order with its own stack of frames and makes data groups and values from
 * what counts as data. A begin method pushes a start frame; run() takes the next child of the top
 * frame, open() decides what becomes of it and may push a frame for its content, and close() pops
 * that frame and applies the transformations that need finished children. In a forward load the
 * parser is driven from here, just as far as the next decision needs. run() then returns after a
 * record and leaves the stack as it is, so that the next call goes on from there.
 */
#include "forms/xfa/data/model/data_loader.h"

#include "forms/engine/xml/xml_name.h"
#include "forms/xfa/data/model/external_content.h"
#include "forms/xfa/data/model/record_stylesheet.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/kinds/signature_data.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/xenc/dom_encryption.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"

using Effect = XFADataTransformations::Effect;

// What the surroundings settle about an element before its own content is looked at: the node that
// takes it, and whether it must be a group, may be a record and has its attributes loaded.
struct XFADataLoader::Place {
    XFANodeImpl* parent;
    bool forcesGroup = false;
    bool mayBeRecord = false;
    bool loadsAttributes = false;
};

namespace {

// True for the groups directly below the model, such as the data root or a data description.
bool isTopGroup(const XFANodeImpl& node)
{
    return node.getTag() == XFATag::dataGroup && node.getParent()
        && node.getParent()->getTag() == XFATag::dataModel;
}

bool isTopElement(const xqNodeImpl& xml)
{
    return IsDataElement(xml, "data"_xa) || IsDataElement(xml, "Data"_xa)
        || IsDataElement(xml, "dataDescription"_xa);
}

// Where it holds elements and no other text, white space is only their layout.
void dropLayout(xqElementImpl& element)
{
    // "<a> <b/> </a>" loses both blanks. "<a> x <b/></a>" keeps its white space, because the first
    // real text ends the search, and "<a>  </a>" keeps its own as a value. Script elements do not
    // count as content here.
    bool hasElement = false;
    bool hasSpace = false;
    for (const xqNodeImpl* xml = element.getFirstChild(); xml; xml = xml->getNextSibling()) {
        if (xml->isText() && !xml->isWhitespaceText())
            return;
        hasSpace |= xml->isText();
        hasElement |= xml->isElement() && !IsEventScriptElement(*xml);
    }
    if (hasElement && hasSpace)
        element.removeWhitespaceChildren(false);
}

// Another viewer writes rich text without its namespace.
void nameRichText(xqElementImpl& element)
{
    // The guess is narrow on purpose: "body" has no namespace, begins with "p" and has no content
    // behind it. Ordinary data with an element called "body" is then left alone in other cases.
    xqNodeImpl* const body = SkipToContent(element.getFirstChild());
    if (!body || body->getNodeName() != "body"_xa || !body->getNamespaceURI().isEmpty())
        return;
    const xqNodeImpl* const first = SkipToContent(body->getFirstChild());
    if (!first || first->getNodeName() != "p"_xa || SkipToContent(body->getNextSibling()))
        return;
    // Goes down first, then up to the nearest ancestor with a next sibling. The climb stops at the
    // body, so nothing outside of it is renamed and no recursion is needed for deep text.
    for (xqNodeImpl* xml = body; xml;) {
        if (xml->isElement())
            xml->setName(GetXMLName(InternAtom(XFANamespace::xhtml), xml->getNodeName()));
        if (xml->getFirstChild()) {
            xml = xml->getFirstChild();
            continue;
        }
        while (xml != body && !xml->getNextSibling())
            xml = xml->getParentNode();
        xml = xml == body ? nullptr : xml->getNextSibling();
    }
}

// "xsi:type" and its like tell a validator what the element is, and are nobody's data.
bool isOfSchemaInstance(const xqAttrImpl& attribute)
{
    // The part between the two ends is not compared, so any edition of the schema namespace
    // matches.
    const std::string_view space = attribute.getNamespaceURI().view();
    return space.starts_with("http://www.w3.org/") && space.ends_with("/XMLSchema-instance");
}

bool holdsRichText(const xqElementImpl& element)
{
    const xqAttrImpl* type = FindDataAttribute(&element, "contentType"_xa);
    return (type && type->getValueAtom() == "text/html"_xa)
        || IsXHTML(SkipToContent(element.getFirstChild()));
}

}

XFADataLoader::XFADataLoader(XFADataModelImpl& model)
    : model_(model)
{
}

XFADataLoader::~XFADataLoader() = default;

void XFADataLoader::collectRecords(const xqString& source)
{
    collectsRecords_ = true;
    source_ = source;
    // The window must have its data element by now, because the document found through it decides
    // whether this is a forward load. Without a forward document readUntil reads nothing and run()
    // does not stop at records.
    xqDocumentImpl* document = model_.getDataWindow().getDataElement()->getOwnerDocument();
    if (const XFAForwardLoad* load
        = model_.getAppModel() ? model_.getAppModel()->getForwardLoad(document) : nullptr) {
        forwardDocument_ = document;
        stylesheet_ = std::make_unique<RecordStylesheet>(*load);
    }
}

template <class Condition> void XFADataLoader::readUntil(const Condition& isEnough)
{
    // The parser is looked up only when something is still lacking. Reading also ends when the
    // parser has no more elements, so a caller cannot take it for granted that its condition holds
    // afterwards.
    XMLProgressiveLoader* parser
        = forwardDocument_ && !isEnough() ? model_.findParser(*forwardDocument_) : nullptr;
    while (parser && !isEnough() && parser->nextLoadedElement()) { }
}

// An element above the records is a group as soon as it shows an element before any text.
void XFADataLoader::readEnoughOf(xqElementImpl& element)
{
    if (!element.isOpen())
        return;
    // An element above the records must not be read whole, or every record inside it would be in
    // memory at once. With records at depth 3, an element at depth 2 is read until its first
    // element child shows; one at depth 3 is read to its end. Text or XHTML at the front also
    // means reading to the end, since the element may be a value.
    const bool isAbove = GetXMLDepth(element) < model_.getDataWindow().getRecordDepth();
    readUntil([&] {
        const xqNodeImpl* first = SkipToContent(element.getFirstChild());
        while (first && first->isWhitespaceText())
            first = SkipToContent(first->getNextSibling());
        return !element.isOpen() || (isAbove && first && first->isElement() && !IsXHTML(first));
    });
}

xqNodeImpl* XFADataLoader::siblingAfter(xqNodeImpl& xml)
{
    // While the parent is open, a missing sibling may just not have been read yet. Once the parent
    // is closed, null means that there is none.
    readUntil([&] {
        return xml.getNextSibling() || !xml.getParentNode() || !xml.getParentNode()->isOpen();
    });
    return xml.getNextSibling();
}

XFADataLoader::Frame& XFADataLoader::push(Frame::Kind kind, XFANodeImpl& node, xqNodeImpl* xml)
{
    // The deque matters: adding at its end leaves references to older frames valid. open() keeps
    // using `above` after a push, and `chain` points into a frame by address, so frames must not
    // be moved.
    Frame& frame = frames_.emplace_back();
    frame.kind = kind;
    frame.node = &node;
    frame.held = &node == &model_ ? nullptr : &node;
    frame.xml = xml;
    frame.next = xml ? xml->getFirstChild() : nullptr;
    return frame;
}

void XFADataLoader::begin(XFANodeImpl& parent, xqNodeImpl& xml)
{
    Frame& frame = push(Frame::Kind::start, parent, nullptr);
    // The frame has no XML of its own, and its one child is given directly. run() therefore skips
    // the check of the child's parent and does not go on to the siblings.
    frame.next = &xml;
    frame.loadsOneChild = true;
    frame.loadsAttributes = model_.settings.loadsAttributes;
    const XFANodeImpl* root = model_.getDataRoot();
    // Records are looked for at or below the data root. When the parent is the model itself this
    // stays false, and findPlace allows them once it has come to the root.
    frame.mayHoldRecords = root && (root == &parent || root->isAncestorOf(parent));
}

void XFADataLoader::beginChildren(XFANodeImpl& parent, xqElementImpl& element)
{
    readEnoughOf(element);
    if (!element.isOpen())
        dropLayout(element);
    // Turns the frame for one child into a frame for all children of the element. Reading and
    // dropping the layout come first, because the first child has to be there and must not be a
    // blank that is then removed.
    begin(parent, element);
    frames_.back().xml = &element;
    frames_.back().next = element.getFirstChild();
    frames_.back().loadsOneChild = false;
}

void XFADataLoader::beginBesideData(xqElementImpl& element, const xqString& source)
{
    source_ = source;
    begin(model_, element);
}

void XFADataLoader::beginContent(XFADataNodeImpl& node)
{
    // The value of an attribute or a text has no element, and so nothing inside it to load.
    if (!node.getXMLElement())
        return;
    Frame& frame = push(Frame::Kind::start, node, node.getXMLNode());
    frame.loadsAttributes = model_.settings.loadsAttributes;
    loadAttributes(frame);
    // Rich text and a value that has its text already get no child nodes. The frame stays, with
    // nothing to load, and run() closes it.
    if (auto* value = castObject<XFADataValueImpl>(&node);
        value && (value->getValueNode() || holdsRichText(*node.getXMLElement())))
        frame.next = nullptr;
}

bool XFADataLoader::run()
{
    while (!frames_.empty()) {
        Frame& frame = frames_.back();
        // Moving the child out leaves `next` empty. Unless it is set again, the frame is closed on
        // its next turn, which is how a frame for one child ends.
        const xqNode xml = std::move(frame.next);
        // Between two records, scripts may have moved anything.
        if (!xml || (!frame.loadsOneChild && xml->getParentNode() != frame.xml.get())) {
            // close() has to come first in the test, since it pops the frame. Without a forward
            // load its answer is ignored and the loop goes on to the end.
            if (close() && forwardDocument_)
                return true;
            continue;
        }
        // The next sibling of an element which is still being read is looked for when it is closed.
        if (!frame.loadsOneChild && !xml->isOpen())
            frame.next = siblingAfter(*xml);
        // If open() pushed no frame, no close() will look for the sibling later, so it is done
        // here once the rest of the element is read. Whether the element was open is noted
        // beforehand, because open() may read it to its end.
        const std::size_t depth = frames_.size();
        const bool wasOpen = xml->isOpen();
        open(frame, *xml);
        if (wasOpen && frames_.size() == depth && !frame.loadsOneChild) {
            readUntil([&] { return !xml->isOpen(); });
            frame.next = siblingAfter(*xml);
        }
    }
    return false;
}

// The wrappers of the packet are nobody's data.
const Effect& XFADataLoader::effectOn(const xqNodeImpl& xml) const
{
    static const Effect none;
    XFADataTransformations* rules = model_.settings.transformations.get();
    // Rules are found by local name alone, so elements of the same name in different namespaces
    // share one effect.
    return rules && !IsDataNamespace(xml.getNamespaceURI()) ? rules->getEffect(xml.getLocalName())
                                                            : none;
}

void XFADataLoader::open(Frame& above, xqNodeImpl& xml)
{
    // XML that has a node already is passed over, so loading the same place again makes no
    // duplicates.
    if (XFANodeImpl::ofXMLNode(&xml) || IsEventScriptElement(xml))
        return;
    xqElementImpl* element = asElement(&xml);
    // Blanks above the records are taken out of a forward document, where they would pile up
    // between records. Other text is loaded in data and start frames; directly inside a dissolved
    // or transparent element it makes no node.
    if (xml.isText() && forwardDocument_ && xml.isWhitespaceText()
        && above.node->getTag() != XFATag::dataValue && above.xml
        && GetXMLDepth(*above.xml) < model_.getDataWindow().getRecordDepth())
        xml.getParentNode()->removeChild(&xml);
    else if (xml.isText() && (above.kind == Frame::Kind::data || above.kind == Frame::Kind::start))
        loadValue(*above.node, xml, *above.chain);
    if (!element)
        return;

    readEnoughOf(*element);
    const Effect& effect = effectOn(xml);
    xqAtom name = effect.rename;
    // The attribute's value goes before the rule's new name, unless it is empty. With the new name
    // "item" and the naming attribute "id", id="a" gives "a" and id="" gives "item". The attribute
    // is removed, so it does not become data as well.
    if (xqAttrImpl* naming
        = effect.nameAttr ? element->getAttributeNodeNS(""_xa, effect.nameAttr) : nullptr) {
        if (!naming->getValueAtom().isEmpty())
            name = naming->getValueAtom();
        element->removeAttributeNode(naming);
    }

    const bool isAtTop = above.node == &model_ || isTopGroup(*above.node);
    if (effect.presence == XFADataPresence::dissolve)
        return openTransparent(above, *element, Frame::Kind::dissolved);
    // These elements make no node, but their children are still loaded, into the node above. For
    // an attribute or a text, loadValue treats "ignore" differently and drops the data itself.
    if (effect.presence == XFADataPresence::ignore
        || model_.isExcludedNamespace(xml.getNamespaceURI())
        || (isAtTop && IsDataElement(xml, "DataGroup"_xa)))
        return openTransparent(above, *element, Frame::Kind::transparent);
    if (isAtTop && IsDataElement(xml, "datasets"_xa)) {
        // The first "datasets" in an empty model is the packet. The model takes over its element
        // only while its own is not part of a tree. A later or nested one is just passed through.
        const bool isPacket = above.node == &model_ && !model_.hasChildren();
        if (isPacket && !model_.getXMLNode()->getParentNode())
            model_.setXMLNode(element);
        return openTransparent(
            above, *element, isPacket ? Frame::Kind::packet : Frame::Kind::transparent);
    }
    if (const Place place = findPlace(above, *element); !loadSecurityNode(*place.parent, *element))
        openElement(place, element, effect, name);
}

void XFADataLoader::openTransparent(Frame& above, xqElementImpl& element, Frame::Kind kind)
{
    // They make no nodes, whose depth has a limit, but all inside them must count its ancestors.
    if (frames_.size() > maxXFADepth)
        ThrowXFAError(XFAError::cannotBePlaced, {element.getNodeName().view()});
    Frame& frame = push(kind, *above.node, &element);
    // The children go to the same node as those of the frame above, so they must go on with its
    // chain and not start one of their own.
    frame.chain = above.chain;
    frame.mayHoldRecords = above.mayHoldRecords;
    frame.loadsAttributes = above.loadsAttributes;
}

XFANodeImpl& XFADataLoader::ensureDataRoot(xqDocumentImpl& document)
{
    if (!model_.getDataRoot())
        model_.setAliasNode(
            model_
                .newNode(XFATag::dataGroup,
                    *document.createElementNS(GetXFADataNamespace(), "xfa:data"_xa), &model_)
                .get());
    return *model_.getDataRoot();
}

XFADataLoader::Place XFADataLoader::findPlace(Frame& above, xqElementImpl& element)
{
    // Under the model, the known top elements stay there as groups, and so does anything else
    // while the model's element stands in a tree. Otherwise the data root takes the element.
    Place place{above.node, false, above.mayHoldRecords, above.loadsAttributes};
    if (place.parent == &model_) {
        place.forcesGroup = isTopElement(element);
        place.mayBeRecord = false;
        if (place.forcesGroup || model_.getXMLNode()->getParentNode())
            return place;
        // A file of data alone.
        place.parent = &ensureDataRoot(*element.getOwnerDocument());
    }
    if (isTopGroup(*place.parent)) {
        // Below a description an empty element is still a group unless it declares itself a value,
        // and attributes are loaded whatever the option says. Records may begin below the data
        // root, not below a description.
        place.forcesGroup = place.parent->getName() == "dataDescription"_xa;
        place.loadsAttributes |= place.forcesGroup;
        place.mayBeRecord = place.parent == model_.getAliasNode();
    }
    return place;
}

bool XFADataLoader::loadSecurityNode(XFANodeImpl& parent, xqElementImpl& element)
{
    const bool isEncrypted = DomEncryption::isEncryptedData(&element);
    if (!isEncrypted && !IsDSigSignatureElement(&element))
        return false;
    // The whole element has to be there before its node is made. The caller then goes no further,
    // so nothing inside it becomes ordinary data.
    readUntil([&] { return !element.isOpen(); });
    if (isEncrypted)
        XFAEncryptedDataImpl::create({&parent, &model_, &element});
    else
        CreateXFADSigData({&parent, &model_, &element});
    return true;
}

void XFADataLoader::openElement(
    const Place& place, xqElement element, const Effect& effect, xqAtom name)
{
    const bool isInValue = place.parent->getTag() == XFATag::dataValue;
    const xqAttrImpl* declared = FindDataAttribute(element.get(), "dataNode"_xa);
    const xqAtom kind = declared ? declared->getValueAtom() : xqAtom();
    LoadExternalContent(*element, source_);
    // The last text of what is still being read may not be whole.
    if (!isInValue && (!kind || kind == "dataGroup"_xa) && !element->isOpen())
        dropLayout(*element);

    // What is still open cannot be judged, since more content could follow the body.
    if (!element->isOpen())
        nameRichText(*element);
    const bool isRich = holdsRichText(*element);
    // Inside a value everything is a value, and rich text is one too. After that the declaration
    // decides, then the content: "<a/>" and "<a>x</a>" are values, "<a><b/></a>" is a group. An
    // element still open at this point has shown an element first, so it is a group.
    const bool isValue = isInValue || isRich || kind == "dataValue"_xa
        || (kind != "dataGroup"_xa && !place.forcesGroup && !element->isOpen()
            && (!SkipToContent(element->getFirstChild()) || HasTextChild(*element)));
    if (isValue)
        readUntil([&] { return !element->isOpen(); });
    const XFADataNode node
        = model_.newNode(isValue ? XFATag::dataValue : XFATag::dataGroup, *element, place.parent);
    // getDataRoot looks for "data" in lower case, so a root written as "Data" would not be found
    // under its own name. This overrides a name from a rule.
    if (place.parent == &model_ && place.forcesGroup && element->getLocalName() == "Data"_xa)
        name = "data"_xa;
    if (name)
        node->setTreeName(name);
    if (place.parent == &model_)
        model_.setAliasNode(model_.getDataRoot());

    auto* value = castObject<XFADataValueImpl>(node.get());
    auto* group = castObject<XFADataGroupImpl>(node.get());
    if (group && kind && SkipToContent(element->getFirstChild()))
        group->lacksNoRows = true;
    const bool isRecord
        = group && place.mayBeRecord && model_.getDataWindow().isRecordGroup(*group);
    // openRecord may put another element in place of this one. What was taken from the old one,
    // such as `declared`, must not be used after it.
    if (isRecord)
        openRecord(*group, element, effect.presence == XFADataPresence::dissolveStructure);
    if (value && !effect.picture.isEmpty())
        value->setPicture(effect.picture, std::nullopt, false);

    const bool hasChildren = !value || (!isRich && !value->getValueNode());
    // A value without children still needs a frame when it has attributes to load or when close()
    // has transformations to apply. With neither, the frame is spared.
    if (!hasChildren && element->getAttributes().empty() && !model_.settings.transformations)
        return;
    Frame& frame = push(Frame::Kind::data, *node, element.get());
    if (!hasChildren)
        frame.next = nullptr;
    frame.isRecord = isRecord;
    // Records do not nest: inside one, no others are looked for.
    frame.mayHoldRecords = place.mayBeRecord && !isRecord;
    frame.loadsAttributes = place.loadsAttributes;
    loadAttributes(frame);
}

void XFADataLoader::openRecord(XFADataGroupImpl& group, xqElement& element, bool flattens)
{
    // The stylesheet's result replaces the element under the same group. Its layout is dropped
    // again because it is new XML, and it must still qualify as a record, or loading ends with an
    // error.
    if (stylesheet_ && stylesheet_->isGiven()) {
        element = stylesheet_->transform(*element);
        group.setXMLNode(element.get());
        dropLayout(*element);
        if (!model_.getDataWindow().isRecordGroup(group))
            ThrowEngineError(XFAError::noLongerRecord);
    }
    if (flattens)
        FlattenDataElement(*element);
    // Comes last, so that the window gets the record in its changed form.
    if (collectsRecords_)
        model_.getDataWindow().addRecord(group);
}

void XFADataLoader::loadAttributes(Frame& frame)
{
    const auto& attributes = asElement(frame.xml.get())->getAttributes();
    if (!frame.loadsAttributes || attributes.empty())
        return;
    // The loop runs over a copy, so it does not depend on what the handling of one attribute does
    // to the element's list.
    for (const xqAttr& attribute : std::vector(attributes))
        loadAttribute(*frame.node, *attribute, *frame.chain);
}

void XFADataLoader::loadAttribute(XFANodeImpl& node, xqAttrImpl& attribute, DataGroupChain& chain)
{
    // Namespace declarations, attributes of the data namespace and schema hints are about the XML
    // and not its content. An attribute that the event handling takes is not loaded either.
    if (!attribute.isNamespaceDeclaration() && !IsDataNamespace(attribute.getNamespaceURI())
        && !isOfSchemaInstance(attribute)
        && !model_.handleEventAttribute(attribute, attribute.getLocalName(), node, true))
        loadValue(node, attribute, chain);
}

// Loads the value of an attribute or a text.
void XFADataLoader::loadValue(XFANodeImpl& parent, xqNodeImpl& xml, DataGroupChain& chain)
{
    const Effect& effect = effectOn(xml);
    if (effect.presence == XFADataPresence::ignore || effect.presence == XFADataPresence::dissolve
        || model_.isExcludedNamespace(xml.getNamespaceURI()))
        return;
    const XFADataNode value = model_.newNode(XFATag::dataValue, xml, &parent);
    // A text has no name of its own to replace. The transformations can run at once, as nothing
    // inside is still to come; for an element they wait for close().
    if (effect.rename && !xml.isText())
        value->setTreeName(effect.rename);
    if (model_.settings.transformations)
        ApplyDataTransformations(*model_.settings.transformations, *value, chain);
}

// Whether it was a record.
bool XFADataLoader::close()
{
    const Frame& frame = frames_.back();
    // The frame is gone after the pop, so what is needed later is copied first. `held` also keeps
    // the node alive while transformations change the tree.
    const auto [kind, node, xml, isRecord]
        = std::tuple(frame.kind, frame.held, frame.xml, frame.isRecord);
    frames_.pop_back();
    // A start frame may have been the last one, and there would then be no frame above to look at.
    if (kind == Frame::Kind::start)
        return false;
    Frame& above = frames_.back();
    // This is the sibling that run() left for later because the element was still open. It must be
    // found while the element stands in its place, so before it is dissolved.
    if (forwardDocument_ && !above.loadsOneChild && !above.next)
        above.next = siblingAfter(*xml);

    // A packet that held no data gets an empty root here. Transformations wait until now because
    // they may need the finished children.
    if (kind == Frame::Kind::dissolved)
        DissolveDataElement(*asElement(xml.get()));
    else if (kind == Frame::Kind::packet)
        ensureDataRoot(*xml->getOwnerDocument());
    else if (kind == Frame::Kind::data && model_.settings.transformations
        && !IsDataNamespace(xml->getNamespaceURI()))
        ApplyDataTransformations(
            *model_.settings.transformations, *XFADataNodeImpl::of(node.get()), *above.chain);
    return isRecord;
}
