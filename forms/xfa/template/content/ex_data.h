#pragma once

#include "forms/xfa/template/content/content.h"

// How an exData is read.
struct XFAExDataReading {
    bool asXML = false; // rich text and lists as their markup
    bool omitsDeclaration = false; // of that
    bool keepsSpaces = false; // plain text has the white space of the markup
};

// Plain text, rich text or the selection of a list, as its "contentType" says. It never reads the
// file that "href" names.
class XFAExDataImpl final : public XFAContentImpl {
public:
    XFA_CLASS_ID(29337, XFAContentImpl)

    using XFAContentImpl::XFAContentImpl;

    // A field's plain text is cut to "maxLength".
    xqString getValueText(XFAExDataReading how = {});
    xqString getValue() override { return getValueText({.keepsSpaces = true}); }
    std::vector<xqString> getValues(); // of a list, else its text alone; none for null

    // Rich text becomes plain; a list takes a value from each line.
    void setValueText(const xqString& text);
    void setFromText(const xqString& text) override { setValueText(text); }
    void setValues(std::span<const xqString> values); // what is no list takes the first
    // The XML, which is of its document, becomes its content. Logs XFAError::elementCannotHold for
    // what it can't hold.
    void adoptXMLContent(xqNodeImpl& xml, bool keepsDefault = false);

    bool isSameValue(XFAContentImpl& other) override;
    void loadXML(
        xqStreamFile& stream, bool ignoresRoot, XFALoadMode mode = XFALoadMode::append) override;
    void prefixReferences(const xqString& prefix, std::vector<xqAtom>* ids) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    bool holdsList() { return getText(XFATag::contentType) == "text/xml"; }
    void removeChildren();
};

// Logs XFAError::elementNotInVersion when the rich text uses what the model's version doesn't
// allow.
void CheckRichTextVersion(XFANodeImpl& exData, XFANodeImpl& richText);
