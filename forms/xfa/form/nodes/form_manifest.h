#pragma once

#include "forms/xfa/dom/kinds/manifest.h"

class XFAContainerImpl;

// Runs the scripts of what a signature covers: under "signature" of the fields and groups that were
// made of the template's nodes that it names, under "signData" of what is bound to the data that it
// names. Under another parent it raises XFAError::invalidManifestAction.
class XFAFormManifestImpl final : public XFAManifestImpl {
public:
    XFA_CLASS_ID(21514, XFAManifestImpl)

    using XFAManifestImpl::XFAManifestImpl;

    bool execValidate() override;
    void execCalculate() override;
    void execInitialize() override;

private:
    std::vector<xqRef<XFAContainerImpl>> findTargets();
    std::vector<XFANodeImpl*> findTemplateNodes();
};

// XFAError::notApplicable unless its action is "include".
void RequireIncludingManifest(XFANodeImpl& manifest);
