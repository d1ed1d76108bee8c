/*
 * Helpers for tests of the data model: they build XML, load it into a fresh application model and
 * give back nodes, outlines or saved text to compare. Data does the loading in its constructor,
 * with the factory's options set before the factory is added and the text loaded. Its accessors
 * then work on that one model, and import loads more XML into it.
 */
#pragma once

#include "forms/engine/xml/io/xml_writer.h"
#include "forms/xfa/data/model/data_factory.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/testing.h"

namespace XFATesting {

inline std::string datasetsOf(const std::string& data, const std::string& description = {})
{
    // Without a description the packet holds the data element alone. Both namespaces are declared
    // on the outer element, so the given texts need no declarations for these prefixes.
    return std::string("<xfa:datasets xmlns:xfa='") + XFANamespace::data + "' xmlns:dd='"
        + XFANamespace::dataDescription + "'><xfa:data>" + data + "</xfa:data>"
        + (description.empty() ? ""
                               : "<dd:dataDescription>" + description + "</dd:dataDescription>")
        + "</xfa:datasets>";
}

// In short: "group(value=1 @metadata=2 mixed=(=text inner=3))".
inline std::string outline(XFANodeImpl& node)
{
    std::string children;
    for (XFANodeImpl* child : node.children())
        children += (children.empty() ? "" : " ") + outline(*child);
    auto* value = castObject<XFADataValueImpl>(&node);
    const std::string name(node.getName().view());
    if (!value)
        return name + "(" + children + ")";
    // A value that is made up of its children shows them instead of its own text, unless it has a
    // value node of its own. A piece of text without a name appears as "=text".
    const bool showsValue = value->getValueNode() || !node.hasChildren();
    return (value->isMetadata() ? "@" : "") + name + "="
        + std::string(showsValue ? value->getValue().view() : "")
        + (children.empty() ? "" : "(" + children + ")");
}

inline void readAllValues(XFANodeImpl& node)
{
    // The results are dropped: what matters is that every node beneath this one has been asked.
    node.isNull();
    if (auto* value = castObject<XFADataValueImpl>(&node))
        value->getValue();
    for (XFANodeImpl* child : node.children())
        readAllValues(*child);
}

struct Data {
    using Options = std::vector<std::pair<const char*, const char*>>;

    // It must be declared before the stream, which is built over it and needs it filled. Both have
    // to live as long as the model of a forward load.
    std::string text; // a forward load goes on reading it
    xqFixedMemoryStreamFile stream{text};
    XFAAppModel xfa = makeRef<XFAAppModelImpl>();

    explicit Data(std::string xml, const Options& options = {}, const char* storageOptions = "")
        : text(std::move(xml))
    {
        const auto factory = makeRef<XFADataModelFactoryImpl>();
        for (const auto& [name, value] : options)
            factory->setOptions(name, value, false);
        xfa->addFactory(factory);
        XFAXMLStorage().loadStream(*xfa, stream, storageOptions);
    }

    XFADataModelImpl& model() const { return *GetXFADataModel(*xfa); }
    XFADataWindowImpl& window() const { return model().getDataWindow(); }
    std::string outline() const { return XFATesting::outline(*model().getDataRoot()); }
    template <class Node = XFANodeImpl> Node& at(const std::string& expression) const
    {
        // A missing node and one of another class both end in the exception, so a test fails with
        // the expression in the message instead of using a null pointer.
        auto* node = castObject<Node>(xfa->resolveNode(xqString(expression)).get());
        if (!node)
            throw std::runtime_error("nothing at " + expression);
        return *node;
    }
    XFADataValueImpl& value(const std::string& expression) const
    {
        return at<XFADataValueImpl>(expression);
    }
    void import(std::string_view xml) const
    {
        xqFixedMemoryStreamFile more(xml);
        XFAXMLStorage().loadStream(*xfa, more);
    }

    std::string saveDocument() const
    {
        xqMemoryStreamFile saved;
        XFAXMLStorage().saveStream(model(), saved, "format='raw'");
        return std::string(saved.getData());
    }
    std::string savePacket() const
    {
        xqMemoryStreamFile saved;
        // The model is saved here as a packet inside a whole XDP, whereas saveDocument writes the
        // model alone.
        const XFANode packets[] = {&model()};
        XFAXMLStorage().saveXDP({}, saved, packets, "format='raw'");
        return std::string(saved.getData());
    }
};

inline std::string xmlOf(XFANodeImpl& node)
{
    xqMemoryStreamFile saved;
    // Without the declaration and in compact format, the text can be compared with a short
    // literal.
    const xqXMLSaveOptions options{
        .format = xqXMLSaveOptions::Format::compact, .hasDeclaration = false};
    node.saveXML(saved, &options);
    return std::string(saved.getData());
}

}
