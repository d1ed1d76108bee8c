#pragma once

#include "forms/xfa/dom/node/node_ref.h"
#include "pellumo/api/types.h"

class CPDField;
class XFAAppModelImpl;
class XFABarcodeResolver;
class XFABoxModel;
class XFAImageService;
class XFALayout;

// The XFA form that fields of a document belong to. forms/document/xfa_form/ opens and keeps it.
class XFAFormOfFields {
public:
    // The form node that shows a field or an annotation; empty when none does.
    virtual XFANode findNode(CPDField& field) = 0;
    virtual XFANode findNode(PDAnnot annotation) = 0;
    // Gives a form field or exclusion group the value that its field of the document has; false
    // when it didn't take it.
    virtual bool setFieldValue(CPDField& field, const XFANode& node, const xqString& value) = 0;
    virtual void recalculate() = 0; // what has changed while calculations were off
    // Somebody has dropped what he has typed there, and with it what that has made of other fields.
    virtual void takeBackEdit(CPDField& field) = 0;

    virtual bool needsDynamicRender(bool orCatalogSaysSo) const = 0;
    virtual bool usesZazoFormLayout() const = 0; // the form is mirrored into fields of the document
    virtual bool isInteractiveFormsProfile() const = 0; // of the template
    virtual bool isWritingFields() const = 0; // the plug-in itself is writing those fields
    // Whether no field of the document's form has a value yet, as far as the first one tells.
    virtual bool formHasNoValues() const = 0;
    // The program that made the document, as its metadata say.
    virtual xqString getCreatorTool() const = 0;

    virtual XFAAppModelImpl* getAppModel() const = 0; // null until there is one
    virtual const XFALayout& getLayout() const = 0; // without pages until the form is laid out
    // The box of a widget in that layout. Empty when it has no such widget.
    virtual XFABoxModel findLayoutBox(std::uint32_t layoutId) const = 0;
    virtual XFAImageService* getImageService() const = 0; // may be null
    virtual const XFABarcodeResolver* getBarcodeResolver() const = 0; // may be null

    // What the form's scripts learn of the key that is being handled.
    virtual void setKeyDownFlag(bool isArrow) = 0; // in a list
    enum CommitKey { notCommitted = 0, byMouse = 1, byReturn = 2, byTab = 3 };
    virtual void setCommitKey(CommitKey key) = 0;

    bool comparesImages = false; // of buttons, before they are written anew
    // Set where a field was left as it was in a form without values.
    bool hasUnwrittenFields = false;

protected:
    ~XFAFormOfFields() = default;
};

// Whether the document carries an XFA form at all.
bool HasXFAForm(PDDoc document);
// The document's XFA form while it is open, else null.
XFAFormOfFields* FindXFAFormOfFields(PDDoc document, bool requireLoaded = false);
// Opens it when the document has one; else null.
XFAFormOfFields* OpenXFAFormOfFields(PDDoc document);
// False for a document without one. Opens the form, unless it is known to have none.
bool XFANeedsDynamicRender(PDDoc document);

// The field of the document's form that stands for a form field or exclusion group; null for none.
CPDField* GetBoundField(const XFANode& node);
void SetBoundField(const XFANode& node, CPDField* field);
