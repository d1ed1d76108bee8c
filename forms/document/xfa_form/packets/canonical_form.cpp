/*
 * Builds a copy of an open form's XML in which attributes and properties are written out as the
 * nodes report them, not as the source states them. BuildCanonicalFormXML copies the packet's root
 * and hands its children to appendCanonical, which calls itself for the properties of each node
 * that can have them. When equal rows count once, a Run for each parent watches the finished
 * copies and takes out repeated neighbours. The copy is made by the form's own document but is not
 * inserted in it.
 */
#include "forms/document/xfa_form/packets/canonical_form.h"

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/form/model/form_model.h"

namespace {

std::string textOf(xqDocumentImpl& document, const xqNodeImpl& xml)
{
    xqMemoryStreamFile stream;
    SaveXML(document, stream, &xml,
        {.format = xqXMLSaveOptions::Format::compact, .hasDeclaration = false});
    return std::string(stream.getData());
}

// Neighbours of one kind. Those that are all the same count once.
class Run {
public:
    Run(xqDocumentImpl& document, XFANodeImpl& parent)
        : document_(document)
        , parent_(parent)
    {
    }
    // The last run has no neighbour of another kind to close it, so this does.
    ~Run() { end(); }
    Run(const Run&) = delete;

    void add(XFATag tag, const xqNode& xml)
    {
        const XFAChildReln* relation = parent_.getChildRelation(tag);
        // A change of kind closes the run before. The rows A, A, A end as one A, while A, A, B all
        // stay, since one that differs keeps the whole run.
        if (tag != tag_ || nodes_.empty()) {
            end();
            tag_ = tag;
            // Kinds that the parent may hold just once are left alone, and their text is not even
            // written out.
            isSame_ = relation && relation->max > 1;
            first_ = isSame_ ? textOf(document_, *xml) : std::string();
        } else if (isSame_) {
            isSame_ = textOf(document_, *xml) == first_;
        }
        nodes_.push_back(xml);
    }

private:
    void end()
    {
        // Starts at 1, so that the first of the equal nodes stays.
        for (std::size_t i = 1; isSame_ && i < nodes_.size(); ++i)
            nodes_[i]->getParentNode()->removeChild(nodes_[i].get());
        nodes_.clear();
    }

    xqDocumentImpl& document_;
    XFANodeImpl& parent_;
    XFATag tag_ = XFATag::none;
    std::vector<xqNode> nodes_;
    std::string first_;
    bool isSame_ = false;
};

// Null for what is left out.
xqNode appendCanonical(
    xqDocumentImpl& document, xqElementImpl& parent, XFANodeImpl& node, EqualRows rows)
{
    const xqNodeImpl* xml = node.getXMLNode();
    const XFATag tag = node.getTag();
    // What is below such a node is left out with it.
    if (!xml || tag == XFATag::instanceManager)
        return nullptr;
    const bool isContent
        = tag == XFATag::hashText || tag == XFATag::hashXHTML || tag == XFATag::hashXML;
    // Content is imported with all that is below it. Other elements are made with their name
    // alone, because their attributes and children are filled in from the node further down.
    const xqNode made = parent.appendChild(isContent || !xml->isElement()
            ? document.importNode(*xml, isContent)
            : xqNode(document.createElementNS(xml->getNamespaceURI(), xml->getNodeName())));
    xqElementImpl* element = isContent ? nullptr : asElement(made.get());
    if (!element)
        return made;

    // Goes through what the schema knows, not through what the XML states, so inherited and
    // default values get in as well. The references are left out, and so are empty values.
    for (const XFAAttributeInfo& attribute : node.getNodeSchema().attributes())
        if (attribute.tag != XFATag::use && attribute.tag != XFATag::usehref)
            if (const XFAAttribute value = node.getAttribute(attribute.tag);
                value && !value->toString().isEmpty())
                element->setAttribute(
                    node.getTagName(attribute.tag), InternAtom(value->toString()));
    if (tag == XFATag::field || tag == XFATag::draw) {
        // Where nobody states them, they are made once somebody asks, as the layout does.
        static_cast<void>(node.getElement(XFATag::font));
        static_cast<void>(node.getElement(XFATag::ui)->getOneOfChild());
    }
    // Other nodes end here, with their attributes but without children.
    if (castObject<XFAProtoableNodeImpl>(&node)) {
        // A child is complete, with its own repeats gone, before it is compared here. Two rows
        // that differ just in how many equal rows they hold therefore count as equal. The run must
        // end before this node is returned, as the caller may compare its text next.
        Run run(document, node);
        for (const XFANode& child : node.getPropertyList({}))
            if (const xqNode childXML = appendCanonical(document, *element, *child, rows);
                childXML && rows == EqualRows::countOnce)
                run.add(child->getTag(), childXML);
    }
    return made;
}

}

xqElement BuildCanonicalFormXML(XFAFormModelImpl& form, EqualRows rows)
{
    const xqElementImpl& packet = *form.getXMLElement();
    xqDocumentImpl& document = form.documentFor(&packet);
    // A shallow import brings the packet's attributes but none of its children.
    const xqElement canonical = asElement(document.importNode(packet, false).get());
    canonical->removeAttributeNS(""_xa, "checksum"_xa); // of the state that it was saved with
    // There is no Run at this level, so equal children of the packet itself all stay.
    for (XFANodeImpl* child : form.children())
        appendCanonical(document, *canonical, *child, rows);
    return canonical;
}
