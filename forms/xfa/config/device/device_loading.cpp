/*
 * Turns the XML of a device description into the nodes and variables of its model. loadNode calls
 * itself for the children of each element: old `media` elements are first rewritten in the XML,
 * and `initVar` becomes a variable instead of a node. An error is logged as a warning at the
 * element where it arose, and loading goes on with the next one. Variables get their empty texts
 * only at the end of loadPacket, when the options have settled how texts are held.
 */
#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/config/device/variables.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/schema/schema.h"

namespace {

// Empty for a number that names no paper.
std::string_view GetLegacyMediumName(std::int64_t number)
{
    // The index is the number itself: 1 gives "letter" and 9 gives "a4". The empty entries hold
    // places, so that "letterExtra" stays at 50 after the gap at 48 and 49; taking one out would
    // shift all names behind it.
    static constexpr std::string_view names[] = {"", "letter", "letterSmall", "tabloid", "ledger",
        "legal", "statement", "executive", "a3", "a4", "a4Small", "a5", "b4JIS", "b5JIS", "folio",
        "quarto", "10By14Inch", "11By17Inch", "note", "envelope9", "envelope10", "envelope11",
        "envelope12", "envelope14", "cSizeSheet", "dSizeSheet", "eSizeSheet", "envelopeDL",
        "envelopeC5", "envelopeC3", "envelopeC4", "envelopeC6", "envelopeC65", "envelopeB4",
        "envelopeB5", "envelopeB6", "envelope", "envelopeMonarch", "6And3QuartersEnvelope",
        "usStdFanfold", "germanStdFanfold", "germanLegalFanfold", "b4ISO", "japanesePostcard",
        "9By11Inch", "10By11Inch", "15By11Inch", "envelopeInvite", "", "", "letterExtra",
        "legalExtra", "tabloidExtra", "a4Extra", "letterTransverse", "a4Transverse",
        "letterExtraTransverse", "superASuperAA4", "superBSuperBA3", "letterPlus", "a4Plus",
        "a5Transverse", "b5JISTransverse", "a3Extra", "a5Extra", "b5ISOExtra", "a2", "a3Transverse",
        "a3ExtraTransverse"};
    return number >= 0 && number < std::ssize(names) ? names[number] : "";
}

// Descriptions from before the second version of their editor, and those of unknown origin.
bool mayHaveLegacyMedia(const XFACreatorInfo& creator)
{
    const std::int32_t code = creator.getCreatorCode();
    return code == 0 || (code >= 100 && code <= 102);
}

void convertLegacyMedia(xqElementImpl& element)
{
    // The XML itself is changed, so that loadNode then looks up the new name and a saved file has
    // it too.
    element.setNodeName("medium"_xa);
    if (xqAttrImpl* name = element.getAttributeNodeNS(""_xa, "name"_xa)) {
        std::int64_t number = 0;
        name->getNodeValue().toLong(number);
        name->setValueAtom(InternAtom(GetLegacyMediumName(number)));
    }
    // A second attribute of one name would make the saved file unreadable.
    for (const auto& [old, name] : {std::pair{"w"_xa, "short"_xa}, {"h"_xa, "long"_xa}})
        if (xqAttrImpl* side = element.getAttributeNodeNS(""_xa, old)) {
            // The old attribute wins: where an element has both "w" and "short", the stated
            // "short" goes and "w" takes over its name.
            element.removeAttributeNS(""_xa, name);
            side->setNodeName(name);
        }
}

XFATag tagOf(const xqNodeImpl& xml)
{
    // A text has no element name to look up, so its tag is given directly.
    const auto tag = xml.isText() ? XFATag::hashText : LookupXFATagByName(xml.getNodeName());
    if (!tag)
        ThrowXFAError(XFAError::unknownElement, {xml.getNodeName().view()});
    return *tag;
}

}

void XDCModelImpl::loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator)
{
    XFAPacketModelImpl::loadPacket(packet, creator);
    // Only now is it known how the variables hold their texts.
    contents_->chooseTextMode(readOptions()["outputDeviceLanguageEncoding"_xa]);
    // loadInitVar leaves variables without a value while the model is loading, because a text set
    // before the mode is chosen could be held in the wrong way.
    for (const auto& variable : variables_)
        variable.second->setValue(xqString::getEmpty());
}

// The texts of a sequence stay where they stand between its codes.
bool XDCModelImpl::normalizeTextChild(
    XFANodeImpl& parent, xqNode& child, const XFACreatorInfo& creator)
{
    return parent.getTag() == XFATag::seq
        || XFAModelImpl::normalizeTextChild(parent, child, creator);
}

void XDCModelImpl::loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator)
{
    // Null for a text, which gets a node below but has no attributes or children to go through.
    xqElementImpl* element = asElement(&xml);
    try {
        if (element && xml.getNodeName() == "initVar"_xa)
            return loadInitVar(*element);
        // This has to come before the tag is looked up, since it renames the element.
        if (element && xml.getNodeName() == "media"_xa && mayHaveLegacyMedia(creator))
            convertLegacyMedia(*element);

        const XFATag tag = tagOf(xml);
        // The XML is there already, so the node is made without any and tied to it below. Where
        // the schema gives no node, the element is passed over with all that it holds.
        const XFANode node = getSchema()->createNode(tag, this, nullptr, {.makesXMLNode = false});
        if (!node)
            return;
        parent.appendChildImpl(*node, XFAValidate::yes);
        node->setXMLNode(&xml);
        if (!element)
            return;
        // Texts in a sequence are output as they stand, so their white space is content.
        if (tag == XFATag::seq)
            xml.setKeepLayout(true);
        checkAttributes(*node, *element);
        forEachChildToLoad(
            *node, xml, creator, [&](xqNodeImpl& child) { loadNode(*node, child, creator); });
    } catch (xqExFull& error) {
        // Each nested call catches its own errors, so a bad child doesn't stop its siblings. A
        // node that was appended before the error stays in the tree.
        error.severity = xfaWarning;
        AppendXMLLocation(xml, error);
        addError(error);
    }
}

void XDCModelImpl::checkAttributes(XFANodeImpl& node, xqElementImpl& element)
{
    bool isFirst = true;
    // The loop goes over a copy, so that a handler may change the element's attributes meanwhile.
    for (const xqAttr& attribute : std::vector(element.getAttributes())) {
        const xqAtom name = attribute->getLocalName();
        // The first test that accepts an attribute ends the chain. Namespace declarations and
        // event attributes therefore don't use up `isFirst`: after two of them, the third
        // attribute still counts as the first.
        if (attribute->isNamespaceDeclaration()
            || handleEventAttribute(*attribute, name, node, false)
            || noteSpecialAttribute(node, name, std::exchange(isFirst, false)))
            continue;
        checkAttributeName(node, *attribute);
    }
}

void XDCModelImpl::loadInitVar(const xqElementImpl& element)
{
    const xqAtom name = element.getAttribute("name"_xa);
    if (name.isEmpty())
        return addError(xqExFull(XFAError::variableWithoutName, xfaWarning));
    // The attribute isn't kept. If making it raises an error, loadNode logs that and the variable
    // isn't declared.
    getSchema()->newAttribute(XFATag::dest, element.getAttribute("dest"_xa), XFATag::initVar);
    // The sizes are checked but not stored. A bad one gives a warning, and the variable is
    // declared all the same; a missing one is accepted.
    for (const xqAtom size : {"initSize"_xa, "extendSize"_xa, "threshold"_xa}) {
        const xqAttrImpl* stated = element.getAttributeNodeNS(""_xa, size);
        if (std::int64_t number = 0; stated && !stated->getNodeValue().toLong(number))
            addError(MakeXFAError(XFAError::invalidPropertyValue,
                {stated->getNodeValue(), size.view(), element.getNodeName().view(), name.view()},
                xfaWarning));
    }
    declareVar(name, XFACharEncoding::none, !isLoading());
}
