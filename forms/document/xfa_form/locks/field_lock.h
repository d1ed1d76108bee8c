#pragma once

#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

class piDocumentContext;

// What a signature field of an open form locks once it is signed: its widget's "manifest" names the
// fields, or those that stay free. The manifest is always the template's.
class piFieldMDP {
public:
    piFieldMDP(piDocumentContext& form, const XFANode& signatureField);

    // Without a lock, the manifest is empty and the other operations do nothing.
    bool hasLock() const { return static_cast<bool>(manifest_); }
    const XFANode& getManifest() const { return manifest_; }

    // Fields and exclusion groups of the form, each once, in the order in which the manifest or the
    // template has them. In a static form, those that no field of the document shows don't count.
    std::vector<XFANode> getLockedNodes() const;

    // Adds what the signature covers to its dictionary, as PDF files say it. False when the
    // signature service doesn't want it; a lock that names no field raises
    // XFAError::invalidManifestAction.
    bool addSignatureReference(CosObj signature) const;

    // Signing locks the fields, clearing the signature frees them, unless another one that is still
    // signed covers them too.
    enum Change : std::uint32_t { makeReadOnly = 1, restoreAccess = 2, lock = 4, unlock = 8 };
    void applyAccess(std::uint32_t changes) const;

    // Has the signature lock its own field. False for a template that is too old for that, and for
    // a manifest that is not to be changed.
    bool addSelfReference() const;

    // What a signature's digest covers, as exclusive canonical XML: the lock itself, and the locked
    // fields as they are now. Nothing without a lock.
    std::optional<std::string> getCanonicalManifest() const;
    std::optional<std::string> getCanonicalLockedFields() const;

private:
    XFANode findManifest() const;
    std::vector<XFANode> findTemplateNodes(bool onlyNamed) const;
    std::vector<XFANode> findFormNodes(const std::vector<XFANode>& templateNodes) const;
    CosObj buildLockDictionary() const;
    // What signatures lock that are there, too; nothing where one of them locks all fields.
    std::optional<std::unordered_set<const XFANodeImpl*>> findTemplateNodesOfOthers() const;

    piDocumentContext& form_;
    XFANode field_;
    XFANode manifest_;
};
