#pragma once

#include "forms/xfa/dom/model/model_factory.h"
#include "forms/xfa/template/model/color_table.h"

#include <unordered_set>

// What a template's "layout" instruction asks for, as bits of the application model's own flags.
namespace XFALayoutOverride {
enum : XFACompatibilityFlags {
    streamLineLayout = 1,
    allowJaggedRowSplits = 2,
    zplBarcodeSizingFix = 4,
    allowDissonantSplits = 8,
    containedExclGroup = 16,
    retainInfrangibleFields = 32,
};
}

// `$template`: the design of a form.
//
// Loading ends with XFAError::unknownElement at an unknown element and with cannotContain at one
// that can't stand where it does. Elements of other namespaces, and those that aren't relevant to
// the configured view, stay in the XML and get no nodes.
class XFATemplateModelImpl final : public XFAModelImpl {
public:
    XFA_CLASS_ID(31744, XFAModelImpl)

    explicit XFATemplateModelImpl(const XFANodeInit& init);

    XFATemplateResolverImpl& getResolver() const { return *resolver_; } // has its colours
    void setResolver(const XFATemplateResolver& resolver) { resolver_ = resolver; }
    // False for one that isn't bound globally, though a namesake is.
    bool checkGlobalBinding(XFANodeImpl& container);
    // For versions up to 2.5, which name the targets of breaks by id alone. 0 is the model's own.
    void convertLegacyReferences(XFAVersion version = 0);

    // The flags are those of the version in which it was first written, as the "originalXFAVersion"
    // instruction and the configuration's "behaviorOverride" change them.
    bool isCompatibilityFlagSet(XFACompatibilityFlag flag) override;
    void setCompatibilityFlag(XFACompatibilityFlag flag, bool isOn);
    XFAVersion getOriginalVersion() override;
    void setOriginalVersion(XFAVersion version) override;
    void writeOriginalVersionPI() override { }

    xqAtom getBaseNS() override;
    xqAtom getCurrentNS() override;
    XFAVersion getVersionFromNS(const xqString& namespaceURI) override;
    void setNamespace(xqAtom namespaceURI) override;

    void loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator) override;
    void loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override;
    XFANodeImpl* loadElement(
        XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override;
    bool handleEventAttribute(
        xqAttrImpl& attribute, xqAtom name, XFANodeImpl& node, bool recognisesOnly) override;
    void beforeProcessingInstructions() override;
    void onProcessingInstruction(xqNodeImpl& instruction) override;
    void resolveProtos(bool forcesUseHref = false) override;

    // The list gets a TemplateScriptRecord for each, of that content type or of any.
    void collectScripts(XFAListImpl& scripts, const xqString& contentType) override;
    bool checkVersionCompliance(ReferenceMapper& target) override;
    bool isDefaultAttributeValue(XFANodeImpl& node, XFATag tag, const xqString& text) override;
    void pruneNode(XFANodeImpl& node, bool keptAttribute, bool hasChildren) override;

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    bool isRelevant(const xqElementImpl& element);
    XFANodeImpl& appendNodeFor(XFANodeImpl& parent, XFATag tag, xqNodeImpl& xml, XFAValidate check);
    XFATag checkAttributes(XFANodeImpl& node, xqElementImpl& element);
    void computeFlags();
    void applyFlagSetting(XFACompatibilityFlag flag, bool isOn);

    XFATemplateResolver resolver_;
    std::int32_t creatorCode_ = 0;
    std::optional<std::vector<xqString>> relevantTokens_;
    std::unordered_set<xqAtom> globalNames_;
    // Until prototypes have brought in their names and values.
    std::vector<XFANode> globalBinds_;
    std::vector<XFANode> colors_;

    XFAVersion flagsVersion_ = 0; // until they are asked for
    XFACompatibilityFlags flags_ = 0;
    bool mayLackConfiguration_ = false; // they were asked for while packets were still coming
};

using XFATemplateModel = xqRef<XFATemplateModelImpl>;

// All its templates share one table of colours.
XFAModelFactory CreateXFATemplateModelFactory();
// Null when there is none and none is to be made.
XFATemplateModelImpl* GetXFATemplateModel(XFAAppModelImpl* appModel, bool creates = false);
