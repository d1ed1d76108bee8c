#pragma once

#include "forms/document/xfa_form/loading/form_analysis.h"
#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/engine/base/peers.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/names/compatibility_flags.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/dom/node/node_ref.h"

#include "pellumo/api/pelu_view.h"

#include <memory>
#include <vector>

class XFAEventDispatch;
class XFAFieldMirror;
class XFAFormLoading;
class XFAFormPermissions;
class XFAFormRendering;
class XFAHostChecks;
class XFATemplateModelImpl;
class piEventPseudoModelImpl;
class piXFAPellumoPKI;

// The XFA form of one document: its packets and models, and how it stands between host and person.
// What is done with it stands in objects of its own, a subject each.
class piDocumentContext final : public xqPeerImpl, public piCosDocument, public XFAFormOfFields {
public:
    explicit piDocumentContext(PDDoc document);
    ~piDocumentContext() override;

    XFAFormLoading& loading() const { return *loading_; }
    XFAFormPermissions& permissions() const { return *permissions_; }
    XFAFieldMirror& fields() const { return *fields_; }
    XFAEventDispatch& events() const { return *events_; }
    XFAHostChecks& checks() const { return *checks_; }
    XFAFormRendering& rendering() const { return *rendering_; }

    // Null once it has closed; a script that is running then still holds the context.
    PDDoc getDocument() const { return document_; }
    void releaseFromDocument();

    // With the viewer's pseudo models and both languages.
    void resetModels() override;
    // Each is null until there is one.
    XFAAppModelImpl* getAppModel() const override { return piCosDocument::getAppModel(); }
    XFATemplateModelImpl* getTemplateModel() const;
    XFANode getFormModel() const;
    piEventPseudoModelImpl* getEventPseudoModel() const { return event_.get(); }
    piXFAPellumoPKI& getPKI() const { return *pki_; }
    bool hasTemplateFlag(XFACompatibilityFlag flag) const;
    XFAVersion getTemplateVersion() const; // 0 without a template
    // What the models tell of their changes.
    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override;

    // What kind of form it is; from its packets, which are analysed once.
    const XFAFormAnalysis& getAnalysis() const;
    void setAnalysis(const XFAFormAnalysis& analysis) { analysis_ = analysis; }
    bool isInteractiveForm() const { return getAnalysis().isInteractive; }
    bool needsDynamicRender(bool orCatalogSaysSo) const override;
    bool usesZazoFormLayout() const override { return getAnalysis().usesZazoFormLayout; }
    bool isInteractiveFormsProfile() const override;

    // The life of the form.
    bool isLoading = false;
    bool isLoadingWithoutScripts = false; // FormCalc runs all the same
    bool isTemporary = false; // made for an export
    bool ownsFields = true; // one that is made for an export doesn't
    bool isSubmitting = false, isSigning = false, isUnsigning = false;

    xqString serverURL; // empty when it has none
    XFANode execEventPacket; // during a submission

    bool scriptsPermitted() const; // by the document's security
    bool hasHotfix() const { return hasHotfix_; } // old forms may call `getFocus`
    void syncFormDirty(); // with the document's own flag

    // Tells those who want to know that the data may have changed.
    void applyDataChanges(bool onlyIfChanged);
    std::vector<void (*)(PDDoc document, bool isChanged)> dataChangeCallbacks;

    // What scripts learn of the key that is being handled, as `$event`.
    void setKeyDownFlag(bool isArrow) override { isArrowDown = isArrow; }
    void setCommitKey(CommitKey key) override { commitKey = key; }
    bool isArrowDown = false;
    CommitKey commitKey = notCommitted;

    // For those who know the form by its fields alone.
    bool isWritingFields() const override;
    const XFALayout& getLayout() const override;
    XFABoxModel findLayoutBox(std::uint32_t layoutId) const override;
    XFAImageService* getImageService() const override;
    const XFABarcodeResolver* getBarcodeResolver() const override;
    bool formHasNoValues() const override;
    xqString getCreatorTool() const override { return piCosDocument::getCreatorTool(); }
    XFANode findNode(CPDField& field) override;
    XFANode findNode(PDAnnot annotation) override;
    bool setFieldValue(CPDField& field, const XFANode& node, const xqString& value) override;
    void recalculate() override;
    void takeBackEdit(CPDField& field) override;

    // While the pages are drawn anew, the widget that had the focus gets it back.
    bool focusFromPageView = false;
    bool comboBoxEditing = false; // that widget was a drop-down list being edited
    // While the focus is given later, when the host didn't let it be given at once.
    bool isApplyingDeferredFocus = false;
    const FocusRecord* deferredFocusRecord = nullptr;
    bool isCommittingEdit = false; // an in-place edit is storing its value
    // The SOM expression of the field that a script wanted to have the focus while nothing showed
    // it.
    xqString pendingFocus;

private:
    PDDoc document_;
    std::unique_ptr<piXFAPellumoPKI> pki_; // outlives the pseudo models
    xqRef<piEventPseudoModelImpl> event_;
    bool hasHotfix_;
    mutable std::optional<XFAFormAnalysis> analysis_;
    std::unique_ptr<XFAFormPermissions> permissions_;
    std::unique_ptr<XFAFormRendering> rendering_;
    std::unique_ptr<XFAFieldMirror> fields_;
    std::unique_ptr<XFAEventDispatch> events_;
    std::unique_ptr<XFAHostChecks> checks_;
    std::unique_ptr<XFAFormLoading> loading_;
};

// The registry keeps the contexts alive. Those that leave it are released from their document.
// A null context tells that the document has no usable form: it is not examined again.
void RegisterDocumentContext(PDDoc document, const xqRef<piDocumentContext>& context);
void UnregisterDocumentContext(PDDoc document);

// The first that was registered. `known` tells whether any was, also where the result is null.
piDocumentContext* FindDocumentContext(PDDoc document, bool requireLoaded = false,
    bool* known = nullptr, bool includeTemporary = false);
piDocumentContext* FindDocumentContextForModel(const XFAAppModelImpl& appModel);
piDocumentContext* FindDocumentContextForView(ViewDoc view);
// A new one when the document has a form, which is not loaded yet; else null.
piDocumentContext* GetOrCreateDocumentContext(PDDoc document);

// The form node that shows a field or an annotation; empty when none does.
XFANode FindXFANodeForField(piDocumentContext* context, CPDField* field);
XFANode FindXFANodeForAnnot(piDocumentContext* context, PDAnnot annotation);
// Null for an expression that is malformed, or finds several.
XFANode FindXFAFieldNode(piDocumentContext* context, const xqString& name);
XFANode FindXFAFieldNode(XFANodeImpl* formModel, const xqString& name);

bool IsTrustLockdownActive(); // policy lets only certified documents run scripts
