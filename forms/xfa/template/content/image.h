#pragma once

#include "forms/engine/base/io/file_id.h"
#include "forms/xfa/template/content/content.h"

// A picture that "href" names, or that stands inside as text. Neither is looked into here.
class XFAImageImpl final : public XFAContentImpl {
public:
    XFA_CLASS_ID(29339, XFAContentImpl)

    using XFAContentImpl::XFAContentImpl;

    xqString getHrefOrData();
    void setImageData(std::string_view bytes, const xqString& contentType);
    // Sets the data from Base64. Without a type, the present one stays.
    void setEmbeddedData(const xqString& text, const xqString& contentType = {});
    void setFromText(const xqString& text) override { setEmbeddedData(text); }
    // Where the fragments stood from which it was copied.
    const std::vector<xqFileId>& getBaseLocations() const { return baseLocations_; }

    bool isNull() override;
    bool isSameValue(XFAContentImpl& other) override;
    void setAttribute(const XFAAttribute& value, XFATag tag) override; // an "href" ends the text
    XFAAttribute getDefaultAttribute(XFATag tag) override;
    using XFAContentImpl::clone;
    XFANode clone(XFANodeImpl* parent, XFADepth depth) override;
    XFANodeImpl* instantiate(XFANodeImpl& parent, XFAProtoMode mode) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    xqString getShownText() override { return getHrefOrData(); }
    xqString getHref();
    void passBaseLocationsTo(XFANodeImpl* copy);

    std::vector<xqFileId> baseLocations_;
};
