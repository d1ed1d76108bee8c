#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

#include <optional>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

class XFATemplateModelImpl;
class piDocumentContext;

// What a signature field of an open form locks once it is signed: its widget's "manifest" names the
// fields, or those that stay free. The manifest is always the template's. Other programs don't know
// it, or have made the field themselves: what they lock, the PDF's field and its signature say.
class piFieldMDP {
public:
    // The node is null where the form doesn't know the PDF's field.
    piFieldMDP(piDocumentContext& form, const XFANode& signatureField, CosObj pdfField = nullptr);

    // Without a manifest, only what the PDF locks counts.
    bool hasLock() const { return static_cast<bool>(manifest_); }
    const XFANode& getManifest() const { return manifest_; }
    CosObj getPDFField() const { return pdfField_; }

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
    bool applyAccess(std::uint32_t changes) const; // false where all is so already

    // Has the signature lock its own field. False for a template that is too old for that, and for
    // a manifest that is not to be changed.
    bool addSelfReference() const;

    // What a signature's digest covers, as exclusive canonical XML: the lock itself, and the locked
    // fields as they are now. Nothing without a lock.
    std::optional<std::string> getCanonicalManifest() const;
    std::optional<std::string> getCanonicalLockedFields() const;

private:
    std::vector<XFANode> findFormNodes(const std::vector<XFANode>& templateNodes) const;
    std::vector<XFANode> findNodesLockedInPDF() const;
    CosObj buildLockDictionary() const;
    // What signatures lock that are there, too.
    std::unordered_set<const XFANodeImpl*> findNodesOfOthers() const;

    piDocumentContext& form_;
    XFANode field_;
    XFANode manifest_;
    CosObj pdfField_; // null for a node alone
};

std::vector<piFieldMDP> FindSignedXFALocks(piDocumentContext& form);

// What the manifest of the field locks, also in a form that isn't open.
std::vector<XFANode> FindXFANodesLockedBy(
    const XFANode& signatureField, XFATemplateModelImpl& design);

// What the signatures of the document lock. Building the form anew gives it other fields, which
// would be open, and new values.
class XFALockedValues {
public:
    void remember(piDocumentContext& form); // before any script runs
    void keep(piDocumentContext& form); // locks the fields, with these values
    // The fields that are locked, but open until then.
    const std::unordered_set<const XFANodeImpl*>& getNodes() const { return nodes_; }

private:
    std::unordered_set<const XFANodeImpl*> nodes_;
    std::vector<std::pair<XFANode, xqString>> values_;
};
