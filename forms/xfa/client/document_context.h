#pragma once

#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/names/enums.h"
#include "forms/xfa/dom/node/node_ref.h"

#include "pellumo/api/pelu_view.h"

class CPDField;
class CWidget;
class FormString;
class XFABarcodeResolver;
class XFAClientManager;
class XFAImageService;
struct XFAEventInfo;

namespace CAS {
class Text;
}

// The XFA form of one document: its packets, its models and how the host shows them.
class piDocumentContext {
public:
    bool needsDynamicRender(bool orCatalogSaysSo) const;
    bool usesZazoFormLayout() const; // the form is mirrored into fields of the document
    bool isZazoFormLayoutDriverReady() const; // also when nothing mirrors it now
    bool isXFAForeground() const;
    void syncFormDirty(); // with the document's own flag
    bool isInteractiveForm() const;
    bool isInteractiveFormsProfile() const; // of the template
    const XFABarcodeResolver* getBarcodeResolver() const; // may be null
    bool refreshRenderingHelper();
    bool rerenderWithHelper();
    void setRenderingHelperEnabled(bool enabled);
    void commitPendingEdit();
    void flushZazoFormLayout(); // and mirrors no more
    XFANode getFormModel() const;
    bool getItemsChanging() const; // the plug-in itself is writing fields of the document

    // What the form's scripts learn of the key that is being handled.
    void setKeyDownFlag(bool isArrow); // in a list
    enum CommitKey { notCommitted = 0, byMouse = 1, byReturn = 2, byTab = 3 };
    void setCommitKey(CommitKey key);

    XFAImageService* getImageService() const; // may be null
    // Whether no field of the document's form has a value yet, as far as the first one tells.
    bool formHasNoValues() const;
    bool comparesImages = false; // of buttons, before they are written anew
    // Set where a field was left as it was in a form without values.
    bool syncMark = false;

    // Runs the scripts of an event, and what they made necessary. The event as they left it.
    XFAEventInfo fireEvent(XFAActivity activity, const XFANode& target, const XFAEventInfo& event);
    // The same for mouseEnter and mouseExit, which come in pairs for each node however the pointer
    // is reported.
    XFAEventInfo firePointerEvent(
        XFAActivity activity, const XFANode& target, const XFAEventInfo& event);
    bool fireEnterEvent(const XFANode& target, bool unlessLegacy); // false when it was not fired
    void fireExitEvent(const XFANode& target);
    void applyDataChanges(bool now);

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
};

// Null when the document has no XFA form or none was opened yet. `known` tells the two apart.
piDocumentContext* FindDocumentContext(
    PDDoc document, bool requireModel = false, bool* known = nullptr, bool orDataOnly = false);
piDocumentContext* FindDocumentContextForAVDoc(ViewDoc view);
// Opens the form when the document has one; else null.
piDocumentContext* GetOrCreateDocumentContext(PDDoc document);

// The form node that shows a field or an annotation; empty when none does.
XFANode FindXFANodeForField(piDocumentContext* context, CPDField* field);
XFANode FindXFANodeForAnnot(piDocumentContext* context, PDAnnot annotation);
XFANode FindXFAFieldNode(piDocumentContext* context, const xqString& name);

// Gives a form field or exclusion group the value that its field of the document has; false when it
// didn't take it.
bool SetXFAFieldValueFromField(
    piDocumentContext& context, CPDField& field, const XFANode& node, const xqString& value);

// The program that made the document, as its metadata say.
xqString GetDocumentCreatorTool(const piDocumentContext& context);

// Whether the document carries an XFA form at all.
bool HasXFAForm(PDDoc document);
bool HasXFACompatibilityFlag1(PDDoc document); // of its form model

// When the document closes, in this order.
void DetachDocumentContext(PDDoc document);
void FireDocCloseEvent(PDDoc document);

bool IsTrustLockdownActive(); // policy lets only certified documents run scripts
bool RegisterXFADocumentHandlers(); // false ends the plug-in's start
void ReleaseXFADocuments();
