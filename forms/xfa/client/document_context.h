#pragma once

#include "forms/engine/base/peers.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/xfa/client/packets/cos_document.h"
#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/names/compatibility_flags.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/dom/node/node_ref.h"

#include "pellumo/api/pelu_view.h"

#include <memory>
#include <vector>

class CWidget;
class FormString;
class piEventPseudoModelImpl;
class piXFAPellumoPKI;
class XFAClientManager;
class XFATemplateModelImpl;
class xqStreamFile;
struct XDPExportOptions;
struct XFAEventInfo;

namespace CAS {
class Path;
class Text;
}

// The XFA form of one document: its packets, its models and how the host shows them.
class piDocumentContext final : public xqPeerImpl, public piCosDocument, public XFAFormOfFields {
public:
    explicit piDocumentContext(PDDoc document);
    ~piDocumentContext() override;

    // Null once it has closed; a script that is running then still holds the context.
    PDDoc getDocument() const { return document_; }
    void releaseFromDocument();

    // With the viewer's pseudo models and both languages.
    void resetModels() override;
    // Each is null until there is one.
    XFAAppModelImpl* getAppModel() const override { return piCosDocument::getAppModel(); }
    XFATemplateModelImpl* getTemplateModel() const;
    XFANode getFormModel() const;
    bool hasTemplateFlag(XFACompatibilityFlag flag) const;

    // Lets the form model submit, call web services and reach its server.
    void installWebServices();
    xqString serverURL; // empty when it has none; also: getServerURL
    XFANode execEventPacket; // during a submission; also: setEventPacket

    // Relative to the reference, where the document's file is a local one; empty without a file.
    xqString getDocumentPathText(const CAS::Path& reference) const;
    // The models and packets themselves, but for one that is made for the PDF: it stands nowhere.
    std::vector<XFANode> collectXDPPackets(const XDPExportOptions& options);
    // False once the person has been told why not.
    bool writeXDPPackets(xqStreamFile& stream, const std::vector<XFANode>& packets,
        bool usesStylesheet, const xqString& encoding);
    XFANode getExportedDataNode() const; // the only record, or else all of them; may be null
    // False without data. The encoding may be empty.
    bool exportDataXML(const CAS::Path& path, const xqString& encoding);
    bool exportDataXFD(const CAS::Path& path);
    bool exportURLEncoded(const CAS::Path& path, const xqString& encoding);

    bool scriptsPermitted() const; // by the document's security
    bool hasHotfix() const { return hasHotfix_; } // old forms may call `getFocus`
    bool needsScriptLoggingGuard() const;
    void preSave(bool isForDocument);

    bool needsDynamicRender(bool orCatalogSaysSo) const override;
    bool usesZazoFormLayout() const override { return usesZazoFormLayout_; }
    void setUsesZazoFormLayout(bool uses) { usesZazoFormLayout_ = uses; }
    bool isZazoFormLayoutDriverReady() const; // also when nothing mirrors it now
    bool isXFAForeground() const;
    void syncFormDirty(); // with the document's own flag
    bool isInteractiveForm() const;
    bool isInteractiveFormsProfile() const override;
    const XFABarcodeResolver* getBarcodeResolver() const override;
    bool refreshRenderingHelper();
    bool rerenderWithHelper();
    void setRenderingHelperEnabled(bool enabled);
    void commitPendingEdit();
    void flushZazoFormLayout(); // and mirrors no more
    bool getItemsChanging() const override;

    void setKeyDownFlag(bool isArrow) override;
    void setCommitKey(CommitKey key) override;

    const XFALayout& getLayout() const override;
    XFABoxModel findLayoutBox(std::uint32_t layoutId) const override;
    XFAImageService* getImageService() const override;
    bool formHasNoValues() const override;
    xqString getCreatorTool() const override { return piCosDocument::getCreatorTool(); }

    XFANode findNode(CPDField& field) override;
    XFANode findNode(PDAnnot annotation) override;
    bool setFieldValue(CPDField& field, const XFANode& node, const xqString& value) override;

    // Runs the scripts of an event, and what they made necessary. The event as they left it.
    XFAEventInfo fireEvent(XFAActivity activity, const XFANode& target, const XFAEventInfo& event);
    // The same for mouseEnter and mouseExit, which come in pairs for each node however the pointer
    // is reported.
    XFAEventInfo firePointerEvent(
        XFAActivity activity, const XFANode& target, const XFAEventInfo& event);
    bool fireEnterEvent(const XFANode& target, bool unlessLegacy); // false when it was not fired
    void fireExitEvent(const XFANode& target);
    // Around a submission that isn't the form's own. False when its scripts call that off.
    bool runPreSubmit(bool inWorkflow);
    void runPostSubmit(bool inWorkflow);
    XFAActivityCode getCurrentActivity() const { return currentActivity_; } // of fireEvent
    // What is due. During an event or another such run it waits for the end of that.
    void recalculate(); // also: recalculateForm
    void reportModelErrors();
    void requestRelayout(bool isFull, bool isForced);
    void updateFields(std::uint32_t mode); // of the document, from the form

    // Tells those who want to know that the data may have changed.
    void applyDataChanges(bool onlyIfChanged);
    std::vector<void (*)(PDDoc document, bool isChanged)> dataChangeCallbacks;

    bool isLoading = false; // also: formLoaded
    bool isLoadingWithoutScripts = false; // FormCalc runs all the same
    bool isLoaded = false;
    bool isTemporary = false; // made for an export
    bool isSubmitting = false, isSigning = false, isUnsigning = false;

    // The field that a script wanted to have the focus while nothing showed it.
    void setPendingFocus(const xqString& expression) { pendingFocus_ = expression; }

    CWidget* findWidgetForFormNode(const XFANode& node); // null when none shows it
    // The annotation and page that show a draw; false when none does.
    bool findDrawAnnot(const XFANode& draw, CosObj& annotation, std::int32_t& page);
    XFAClientManager* getZazoFormLayoutDriver(); // null unless usesZazoFormLayout

    // While the pages are drawn anew, the widget that had the focus gets it back.
    bool focusFromPageView = false;
    bool comboBoxEditing = false; // that widget was a drop-down list being edited
    // While the focus is given later, when the host didn't let it be given at once.
    bool isApplyingDeferredFocus = false;
    const FocusRecord* deferredFocusRecord = nullptr;
    bool isCommittingEdit = false; // an in-place edit is storing its value

    // What saving writes, from the analysis of the document.
    std::uint64_t firstSaveMode = 0;
    std::uint32_t secondSaveMode = 0;
    bool hasClearedPasswords = false; // before a save
    bool isSavingCopy = false; // with encrypted data, to be submitted

private:
    XFANode makeEmbeddedPDFPacket();

    PDDoc document_;
    std::unique_ptr<piXFAPellumoPKI> pki_; // outlives the pseudo models
    xqRef<piEventPseudoModelImpl> event_;
    bool hasHotfix_;
    bool usesZazoFormLayout_ = false;
    bool isRecalculating_ = false;
    bool isRecalculationPending_ = false;
    XFAActivityCode currentActivity_ = XFAActivityCode::none;
    xqString pendingFocus_;
};

// The registry keeps the contexts alive. Those that leave it are released from their document.
void RegisterDocumentContext(PDDoc document, const xqRef<piDocumentContext>& context);
void UnregisterDocumentContext(PDDoc document);

// The first that was registered. `known` tells whether any was, also where the result is null.
piDocumentContext* FindDocumentContext(PDDoc document, bool requireLoaded = false,
    bool* known = nullptr, bool includeTemporary = false);
piDocumentContext* FindDocumentContextForModel(const XFAAppModelImpl& appModel);
piDocumentContext* FindDocumentContextForAVDoc(ViewDoc view);
// Opens the form when the document has one; else null.
piDocumentContext* GetOrCreateDocumentContext(PDDoc document);

// The form node that shows a field or an annotation; empty when none does.
XFANode FindXFANodeForField(piDocumentContext* context, CPDField* field);
XFANode FindXFANodeForAnnot(piDocumentContext* context, PDAnnot annotation);
// Null for an expression that is malformed, or finds several. also: ResolveXFAFormNode
XFANode FindXFAFieldNode(piDocumentContext* context, const xqString& name);

// Gives a form field or exclusion group the value that its field of the document has; false when it
// didn't take it.
bool SetXFAFieldValueFromField(
    piDocumentContext& context, CPDField& field, const XFANode& node, const xqString& value);

// When the document closes, in this order.
void DetachDocumentContext(PDDoc document);
void FireDocCloseEvent(PDDoc document);

bool IsTrustLockdownActive(); // policy lets only certified documents run scripts
bool RegisterXFADocumentHandlers(); // false ends the plug-in's start
void ReleaseXFADocuments();
