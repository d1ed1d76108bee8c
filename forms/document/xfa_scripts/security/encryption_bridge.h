#pragma once

#include "forms/xfa/security/pseudo_models/encryption_pseudo_model.h"

// `$encryption` of an open document. Recipients and cipher are those that the form names, or those
// that the person chooses.
class piEncryptionPseudoModelImpl final : public XFAEncryptionPseudoModelImpl {
public:
    using XFAEncryptionPseudoModelImpl::XFAEncryptionPseudoModelImpl;

    // Without the person, the filter must name a recipient and exactly one cipher, or 948.
    std::vector<Replacement> encrypt(
        std::span<const XFANode> nodes, EncryptionParams& params) override;
    std::vector<Replacement> decrypt(
        std::span<const XFANode> nodes, EncryptionParams& params) override;
    bool refreshForm() override;
};
