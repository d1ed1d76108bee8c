/*
 * Gives tests a form that is loaded from XML text by the real models. A test passes the content of
 * the root subform, which is wrapped in a template and an XDP and then loaded; after that it looks
 * up nodes by expression, saves the form or takes the errors reported so far. A separate walk
 * reads computed values and script properties throughout a tree of nodes.
 */
#pragma once

#include "forms/xfa/config/locales/locale_set.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/testing.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/properties/margin.h"

namespace XFATesting {

// The content is put in as it stands, so it must be well-formed XML with its special characters
// escaped. The version becomes the end of the namespace.
inline std::string templateOf(const std::string& content, const std::string& version = "3.6")
{
    return std::string("<template xmlns='") + XFANamespace::templateBase + version + "/'>" + content
        + "</template>";
}

inline std::string xdpWith(const std::string& packets)
{
    return std::string("<xdp:xdp xmlns:xdp='") + XFANamespace::xdp + "'>" + packets + "</xdp:xdp>";
}

// A document with the real template, configuration and locales.
struct Design {
    XFAAppModel xfa = makeRef<XFAAppModelImpl>();

    // A type of its own keeps a whole XDP apart from the content of a subform, as both are strings
    // and would otherwise call the same constructor.
    struct Packets {
        std::string xml;
    };
    explicit Design(const Packets& packets)
    {
        // The factories have to be there before loading, when the packets are turned into models.
        xfa->addFactory(CreateXFATemplateModelFactory());
        xfa->addFactory(NewXFAConfigurationModelFactory());
        xfa->addFactory(NewXFALocaleSetModelFactory());
        xqFixedMemoryStreamFile stream(packets.xml);
        XFAXMLStorage().loadStream(*xfa, stream, {});
    }
    // The content of its root subform, "form".
    explicit Design(const std::string& content, const std::string& version = "3.6",
        const std::string& otherPackets = {})
        : Design(Packets{xdpWith(otherPackets
            + templateOf(
                "<subform name='form' locale='en_US'>" + content + "</subform>", version))})
    {
    }

    XFATemplateModelImpl& model() const { return *GetXFATemplateModel(xfa.get()); }
    // From the root subform; it must be there.
    template <class Node = XFANodeImpl> Node& at(const std::string& expression) const
    {
        // Expressions start at the first subform of the template, so "f" is the field f directly
        // inside "form". A node of another class than the one asked for fails the cast and is
        // reported just like a missing one. The reference doesn't own the node: use it only while
        // the Design lives.
        auto* node = dynamic_cast<Node*>(
            model().getChildByTag(XFATag::subform, 0)->resolveNode(xqString(expression)).get());
        if (!node)
            throw std::runtime_error("nothing at " + expression);
        return *node;
    }
    XFAFieldImpl& field(const std::string& expression = "f") const
    {
        return at<XFAFieldImpl>(expression);
    }
    std::string save() const
    {
        xqMemoryStreamFile stream;
        XFAXMLStorage().saveStream(*xfa, stream, "format=\"raw\"");
        // Copied into a string, since the stream ends with this call.
        return std::string(stream.getData());
    }
    // Since they were last asked for.
    std::vector<std::uint16_t> takeErrors() const
    {
        std::vector<std::uint16_t> ids;
        // Only the first message of each error is kept.
        for (const xqExFull& error : xfa->getErrorList())
            ids.push_back(error.getFirstMessageId());
        // Without this, the next call would give the same errors again. The constructor doesn't
        // clear the list, so the first call includes any that loading has left there.
        xfa->clearErrorList();
        return ids;
    }
};

// What the classes of the template work out, of every node.
inline void readDerivedValues(XFANodeImpl& node)
{
    // The results are dropped: what matters is that the values can be worked out. The tests are
    // separate, with no else, so a node goes through each one that fits its class.
    if (auto* container = castObject<XFAContainerImpl>(&node)) {
        container->isWidthGrowable();
        container->isHeightGrowable();
        container->getEffectiveAccess();
        container->getEffectivePresence();
    }
    if (auto* field = castObject<XFAFieldImpl>(&node)) {
        // The calls without errorOf have nothing around them, so an exception from one of those
        // ends the whole walk.
        errorOf([&] { field->getFormattedValue(); });
        errorOf([&] { field->passesValidatePicture(); });
        field->getEditValue();
        field->getSelectedIndex();
    }
    if (auto* margin = castObject<XFAMarginImpl>(&node))
        margin->getInsets();
    for (const XFAScriptPropertyRecord& property : node.getScriptClass().properties())
        errorOf([&] { node.getScriptProperty(xqString(property.name)); });
    // The snapshot keeps the walk independent of changes to the list of children while they are
    // being read.
    for (const XFANode& child : node.children().snapshot())
        readDerivedValues(*child);
}

}
