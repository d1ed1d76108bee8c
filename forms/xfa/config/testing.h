#pragma once

#include "forms/xfa/config/connections/connection_set.h"
#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/config/locales/locale_set.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/config/sources/source_set.h"
#include "forms/xfa/dom/model/reference_mapper.h"
#include "forms/xfa/dom/script/script_handler.h"
#include "forms/xfa/dom/som/resolver.h"
#include "forms/xfa/template/testing.h"
#include "system/bundle.h"

namespace XFATesting {

using Ids = std::vector<std::uint16_t>;

// In the namespace of new packets, unless a version is given.
template <class Model> std::string packetOf(const std::string& content, const char* version = {})
{
    // With a tag name t, a namespace base b/ and the version 1.0, the content c gives <t
    // xmlns='b/1.0/'>c</t>. The content goes in as markup and is not escaped.
    const std::string name(GetXFATagAtom(Model::kind.tag).view());
    return "<" + name + " xmlns='" + Model::kind.namespaceBase
        + (version ? version : Model::kind.currentVersion) + "/'>" + content + "</" + name + ">";
}

inline const std::string& shippedDevice()
{
    return *os::findResource(os::mainBundle(), "zorvikpdf.xdc");
}

inline const std::string& everyElement()
{
    return *os::findResource(os::mainBundle(), "test-packages/small_packets.xdp");
}

// A document that knows the five small packets, and what the further factory knows.
struct Packets : Document {
    explicit Packets(const std::string& packets = {}, const XFAModelFactory& factory = {})
        : Document(xdpWith(""))
    {
        // The further factory is empty by default, and an empty one is not registered.
        for (const XFAModelFactory& known :
            std::initializer_list<XFAModelFactory>{NewXFAConfigurationModelFactory(),
                NewXFALocaleSetModelFactory(), NewXFAConnectionSetModelFactory(),
                NewXFASourceSetModelFactory(), NewXDCModelFactory(), factory})
            if (known)
                xfa->addFactory(known);
        xfa->setXMLNode(nullptr); // so that the next file is the document
        if (!packets.empty())
            load(xdpWith(packets));
    }

    template <class Node> Node& at(const std::string& expression) const
    {
        // A cast to a reference throws when the node is of another type, so a wrong expression
        // ends the test here.
        return dynamic_cast<Node&>((*this)[expression]);
    }
};

// Every attribute, setting, option and default below the node, whatever errors that raises.
inline void readAllValues(XFANodeImpl& node)
{
    readEverything(node);
    // A lambda can't name itself, so it is handed to itself as the second argument. The loop runs
    // over a snapshot, as reading may change the children.
    const auto readValues = [](XFANodeImpl& parent, const auto& below) -> void {
        for (const XFANode& child : parent.children().snapshot()) {
            errorOf([&] { child->getScriptProperty("value"_xq, {.isQuiet = true}); });
            below(*child, below);
        }
    };
    readValues(node, readValues);
}

// Its scripts are expressions, which may call methods.
struct ExpressionHandler : XFAScriptHandler {
    XFAAppModelImpl* xfa;

    explicit ExpressionHandler(XFAAppModelImpl& xfa)
        : xfa(&xfa)
    {
    }
    xqString getLanguage() const override { return "formcalc"; }
    std::unique_ptr<XFAScriptHandler> clone() const override
    {
        // The copy points to the same application model, which must outlive both.
        return std::make_unique<ExpressionHandler>(*this);
    }
    XFAScriptValue execute(const xqString& script, const xqString&, XFAActivityCode) override
    {
        // The expression counts only for what its methods do: its result is dropped and the
        // script's value is empty.
        SOMResolver().resolveExpression(*xfa->getContextNode(), script);
        return {};
    }
    void checkSyntax(const xqString&) override { }
};

// Puts "new/" before each reference but "same".
struct PrefixMapper : ReferenceMapper {
    std::vector<std::string> asked;

    void mapReference(XFANodeImpl&, XFATag, xqString& text) override
    {
        // Noted before the change: "a" is recorded as "a" and then becomes "new/a".
        asked.emplace_back(text.view());
        if (text != "same")
            text.replace("new/", 0, 0);
    }
};

}
