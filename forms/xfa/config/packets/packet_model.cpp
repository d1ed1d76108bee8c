/*
 * Carries what the small packets have in common: making their elements and namespaces, loading
 * them, and walking their texts for references. Loading first makes the ids known, then builds the
 * nodes and at last resolves prototypes until an attempt succeeds or too much has changed. What
 * fails on the way is logged as a warning, so that the packet stays usable.
 */
#include "forms/xfa/config/packets/packet_model.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/model/reference_mapper.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

namespace {

// Each attempt to resolve the prototypes has a limit of its own; this is that of them all.
constexpr std::uint64_t mostChangesByProtos = 1'000'000;

void mapReferencesIn(XFANodeImpl& node, ReferenceMappings& mappings,
    bool (*isReference)(XFANodeImpl&, const xqString&))
{
    // Only an element whose single child is a text can hold a reference; one with mixed content is
    // not offered to the mapper. A text that maps to itself is not written again.
    if (const XFATextNode text
        = node.getChildCount() == 1 ? castObject<XFATextNodeImpl>(node.getFirstChild()) : nullptr;
        text && isReference(node, text->getValue()))
        if (const xqString mapped = mappings.map(node, XFATag::hashText, text->getValue());
            mapped != text->getValue())
            text->setValue(mapped);
    // The snapshot keeps the walk independent of changes to the list of children.
    for (const XFANode& child : node.children().snapshot())
        mapReferencesIn(*child, mappings, isReference);
}

}

xqAtom XFAPacketKind::getNamespace() const
{
    // With the version "2.8" the result is the base followed by "2.8/".
    return InternAtom(std::string(namespaceBase) + currentVersion + '/');
}

xqAtom XFAPacketKind::getShortcut() const
{
    return InternAtom(std::string("$").append(GetXFATagAtom(tag).view()));
}

xqElement XFAPacketKind::newPacketElement(xqElementImpl& parent) const
{
    // The element has to be created by the document that it will stand in, so a parent without one
    // is refused before anything is changed.
    if (!parent.getOwnerDocument())
        ThrowEngineError(EngineError::internal);
    const xqElement packet
        = parent.getOwnerDocument()->createElementNS(getNamespace(), GetXFATagAtom(tag));
    parent.appendChild(packet);
    return packet;
}

// The kind is kept by reference and must outlive the model.
XFAPacketModelImpl::XFAPacketModelImpl(const XFANodeInit& init, const XFAPacketKind& kind)
    : XFAModelImpl({init.parent, nullptr, init.xml, kind.tag}, GetXFATagAtom(kind.tag),
        kind.getShortcut(), &kind.getSchema())
    , kind_(kind)
    , namespaceBase_(InternAtom(kind.namespaceBase))
{
}

void XFAPacketModelImpl::loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator)
{
    const Loading loading(*this);
    xqDocumentImpl& document = documentFor(&packet);
    // The id attribute must be declared for the namespace before the ids are registered, and both
    // must come before the prototypes, which may be referred to by id.
    document.setIdAttributeForNamespace(packet.getNamespaceURI(), "id"_xa);
    document.registerIds(packet);
    XFAModelImpl::loadPacket(packet, creator);
    // A reference that fails is done with, and the next attempt goes on behind it.
    const std::uint64_t start = getChangeCount();
    // Changes are counted from the start of this loop over all attempts. After a failure at
    // 999,999 there is one more attempt, at 1,000,000 there is none, and the prototypes still open
    // stay unresolved.
    while (getChangeCount() - start < mostChangesByProtos) {
        try {
            return resolveProtos();
        } catch (xqExFull& error) {
            // A prototype that can't be resolved doesn't make the packet fail, so its error is no
            // more than a warning.
            error.severity = xfaWarning;
            addError(error);
        }
    }
}

void XFAPacketModelImpl::loadNode(
    XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator)
{
    loadElement(parent, xml, creator);
}

xqAtom XFAPacketModelImpl::getNS()
{
    if (!kind_.versionBeside)
        return XFAModelImpl::getNS();
    // The template is looked up at each call, so the namespace changes when a template is loaded
    // later. Without a template the packet's own version is put through the same function.
    XFAModelImpl* design = getAppModel() ? getAppModel()->findModel(XFATag::template_) : nullptr;
    return InternAtom(
        buildVersionedNS(kind_.versionBeside((design ? design : this)->getVersion())));
}

void XFAPacketModelImpl::checkAttributeName(XFANodeImpl& node, const xqAttrImpl& attribute)
{
    const xqAtom name = attribute.getLocalName();
    // A name is wrong in two cases: no attribute is called so, or this node doesn't take it. Both
    // are logged and not thrown, and loading goes on.
    if (const auto tag = LookupXFATagByName(name, XFANameKind::attribute);
        tag && node.isValidAttribute(*tag, XFAReport::yes))
        return;
    const xqElementImpl& element = *attribute.getOwnerElement();
    addError(MakeXFAError(XFAError::unknownAttribute,
        {name.view(), element.getNodeName().view(), std::to_string(element.getSourceLine())},
        xfaWarning));
}

void XFAPacketModelImpl::mapReferences(
    ReferenceMapper& mapper, bool (*isReference)(XFANodeImpl&, const xqString&))
{
    // One set of mappings serves the whole walk through the packet.
    ReferenceMappings mappings(mapper);
    mapReferencesIn(*this, mappings, isReference);
}
