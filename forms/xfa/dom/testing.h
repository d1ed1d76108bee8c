/*
 * Provides a miniature template model, so node behaviour can be exercised on a handful of
 * elements. A Document registers a Factory with its app model and then loads XML. The Factory
 * builds a Model for the template packet, and the Model reads elements against the table in
 * getSchema. xdpOf wraps a fragment into a loadable document, and readEverything forces lazily
 * made properties into being. Loading, saving and error lookup all go through the one app model
 * that the Document holds.
 */
#pragma once

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/testing.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "forms/xfa/dom/tree/lists.h"

#include <string>

// A small likeness of the template, on which nodes are tried without any real model.
namespace XFATesting {

// Both subform and field use this class. Without a name they are transparent, so a scope walk goes
// on into their children; an area is transparent even with a name.
class Container : public XFAProtoableNodeImpl {
public:
    explicit Container(const XFANodeInit& init)
        : XFAProtoableNodeImpl(init)
    {
        setIsContainer(true);
    }
    bool isTransparent() override { return getTag() == XFATag::area || !hasName(); }
};

inline const XFASchema& getSchema()
{
    using namespace XFAGrammar;
    using enum XFATag;
    constexpr XFASince always{21, 63};
    // The attribute and child rows don't say whom they belong to, so their place behind an element
    // row is what ties them to it. Moving a row past the next element gives it to another owner.
    static constexpr Row rows[] = {
        // clang-format off
        element(template_),
            child(subform, zeroOrMore, always),
        element<Container>(subform, nameIdUse),
            attribute(locale, always),
            attribute(presence, XFAPresence::visible, always),
            attribute(w, measure("0"), always),
            child(border, single, always),
            child(proto, single, always),
            child(area, zeroOrMore, always),
            child(field, zeroOrMore, always),
            child(subform, zeroOrMore, always),
        element<Container>(area, nameIdUse),
            child(field, zeroOrMore, always),
            child(subform, zeroOrMore, always),
        element<Container>(field, nameIdUse),
            attribute(presence, XFAPresence::visible, always),
            attribute(relevant, always),
            attribute(colSpan, integral("1"), {24, 63}),
            attribute(w, measure("0"), always),
            child(border, single, always),
            child(value, single, always),
        element<XFAProtoImpl>(proto),
        genericNode(border, 31900, idUse),
            attribute(hand, XFAHand::even, always),
            child(edge, upTo(4), always),
        genericNode(edge, 31901, idUse),
            attribute(thickness, measure("0.5pt"), always),
        genericNode(value, 31902, idUse),
            child(text, oneOf, always),
            child(exData, oneOf, always),
        genericText(text, 31903, nameIdUse),
            child(hashText, single, always),
        genericNode(exData, 31904, nameIdUse),
            attribute(contentType, "text/plain", always),
            child(hashXHTML, oneOf, always),
        // clang-format on
    };
    // The schema is filled inside the initializer, so the rows are added once, on the first call,
    // and no caller sees it half built.
    static const XFASchema& schema = []() -> const XFASchema& {
        static XFASchema made("http://www.xfa.org/schema/xfa-template/3.6/"_xa);
        made.addRows(rows);
        return made;
    }();
    return schema;
}

class Model : public XFAModelImpl {
public:
    // The schema function needs its qualified name, because a plain getSchema() inside this class
    // is the inherited method, which returns a pointer.
    Model(XFAAppModelImpl& appModel, xqElementImpl& packet)
        : XFAModelImpl({&appModel, nullptr, &packet, XFATag::template_}, "template"_xa,
            "$template"_xa, &XFATesting::getSchema())
    {
    }
    xqAtom getBaseNS() override
    {
        static const xqAtom base = InternAtom(XFANamespace::templateBase);
        return base;
    }
    xqAtom getCurrentNS() override { return getSchema()->getNamespace(); }
    void postLoad() override { resolveProtos(); }
    void loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override
    {
        loadElement(parent, xml, creator);
    }
    // Text and elements of a compatible namespace take the normal path. A foreign element is
    // accepted only as the first content of an exData, where it becomes one hashXHTML node. Under
    // a subform, or in an exData that already has a child, the result is null.
    XFANodeImpl* loadElement(
        XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override
    {
        if (xml.isText() || isCompatibleNS(xml.getNamespaceURI()))
            return XFAModelImpl::loadElement(parent, xml, creator);
        if (parent.getTag() != XFATag::exData || parent.hasChildren())
            return nullptr;
        // The XML element exists already, so the node is made without one and is given the loaded
        // element afterwards. The local reference ends on return, so the caller's raw pointer
        // relies on the parent to hold the node.
        const XFANode richText
            = getSchema()->createNode(XFATag::hashXHTML, this, &parent, {.makesXMLNode = false});
        richText->setXMLNode(&xml);
        return richText.get();
    }
};

class Factory : public XFAModelFactoryImpl {
public:
    Factory()
        : XFAModelFactoryImpl(XFATag::template_, "template"_xa, "$template"_xa)
    {
    }
    XFAModel createModel(XFAAppModelImpl& appModel, xqElementImpl& packet) override
    {
        // Which attribute is the id has to be declared before the ids are registered, since the
        // registration depends on it.
        packet.getOwnerDocument()->setIdAttributeForNamespace(packet.getNamespaceURI(), "id"_xa);
        packet.getOwnerDocument()->registerIds(packet);
        return makeRef<Model>(appModel, packet);
    }
    xqElement newPacketElement(xqElementImpl& parent) override
    {
        const xqElement packet = parent.getOwnerDocument()->createElementNS(
            getSchema().getNamespace(), getPacketName());
        parent.appendChild(packet);
        return packet;
    }
};

// A document whose template has that content.
inline std::string xdpOf(const std::string& content, const std::string& otherPackets = {})
{
    // Both arguments go in verbatim, so they must be well-formed XML. The content inherits the
    // template namespace: "<subform/>" becomes a template subform without a prefix, while other
    // packets stand beside the template and must declare their own namespace.
    return std::string("<xdp:xdp xmlns:xdp='") + XFANamespace::xdp + "'><template xmlns='"
        + XFANamespace::templateBase + "3.6/'>" + content + "</template>" + otherPackets
        + "</xdp:xdp>";
}

// Every property of every node, which makes all defaults.
inline void readEverything(XFANodeImpl& node)
{
    for (const XFAAttributeInfo& attribute : node.getNodeSchema().attributes())
        node.getAttribute(attribute.tag);
    // Asks for the last permitted occurrence: an edge, allowed up to 4 times, is read at index 3.
    for (const XFAChildRelnInfo& child : node.getNodeSchema().children())
        if (child.relation.getPropertyType() == XFAPropertyType::element)
            node.getElement(child.tag, child.relation.max - 1);
    node.getOneOfChild();
    // The snapshot is taken after the reads above, so the children they made are visited too.
    for (const XFANode& child : node.children().snapshot())
        readEverything(*child);
}

struct Document {
    XFAAppModel xfa = makeRef<XFAAppModelImpl>();

    // The factory must be in place before the load, which needs it to make a model of the template
    // packet.
    explicit Document(std::string_view xml, const XFAModelFactory& factory = makeRef<Factory>())
    {
        xfa->addFactory(factory);
        load(xml);
    }
    void load(std::string_view xml, const xqString& options = {}) const
    {
        xqFixedMemoryStreamFile stream(xml);
        XFAXMLStorage().loadStream(*xfa, stream, options);
    }

    XFAModelImpl& model() const { return *xfa->getChildModels().at(0); }
    // From the first model; it must be there.
    XFANodeImpl& operator[](const std::string& expression) const
    {
        // The null test follows the cast, so a result that is not a node is reported like a
        // missing one. The reference returned stays good while the tree keeps the node.
        auto* node = castObject<XFANodeImpl>(model().resolveNode(xqString(expression)).get());
        if (!node)
            throw std::runtime_error("nothing at " + expression);
        return *node;
    }
    std::string save() const
    {
        // The stream is local, so its data is copied into the returned string.
        xqMemoryStreamFile stream;
        XFAXMLStorage().saveStream(*xfa, stream, "format=\"raw\"");
        return std::string(stream.getData());
    }
    std::vector<std::uint16_t> errors() const
    {
        std::vector<std::uint16_t> ids;
        // An error with several messages contributes just its first id, so the result has one
        // entry per error, in list order.
        for (const xqExFull& error : xfa->getErrorList())
            ids.push_back(error.getFirstMessageId());
        return ids;
    }
};

}
