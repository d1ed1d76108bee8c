#pragma once

#include "forms/xfa/dom/kinds/text_node.h"

// "#xHTML": rich text. Its XML node is the outermost element of the XHTML.
class XFARichTextNodeImpl final : public XFAOpaqueNodeImpl {
public:
    XFA_CLASS_ID(29290, XFAOpaqueNodeImpl)

    explicit XFARichTextNodeImpl(const XFANodeInit& init);

    // A line feed between paragraphs. Raw, its white space is as the XML has it.
    enum class Spaces : bool { collapsed, raw };
    xqString getPlainText(Spaces spaces = Spaces::collapsed) const;
    xqString getXMLText(bool omitsDeclaration) const;
    void setPlainText(const xqString& text); // tells nobody

    bool hasEmbeds() const; // shows what other objects say
    // The references of embedded fields, as prefixReferences does.
    void qualifyEmbeds(const xqString& prefix, std::vector<xqAtom>* ids);
    // Whether that version has all that the XHTML uses.
    bool checkVersion(XFAVersion target, std::vector<VersionIssue>* issues);
    XFAVersion getRequiredVersion();

    XFANodeImpl* instantiate(XFANodeImpl& parent, XFAProtoMode mode) override;
    bool validateVersion(XFAVersion target, XFAAvailability mask, XFADepth depth,
        std::vector<VersionIssue>* issues) override;
    void setXMLNode(xqNodeImpl* xml) override;
    void saveXML(xqStreamFile& stream, const xqXMLSaveOptions* options = nullptr,
        bool forScript = false) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

using XFARichTextNode = xqRef<XFARichTextNodeImpl>;
