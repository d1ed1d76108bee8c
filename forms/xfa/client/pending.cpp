#include "forms/fields/above/xfa_field_edits.h"
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/client/client_manager.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/client/field_creator.h"
#include "forms/xfa/client/form_listener.h"
#include "forms/xfa/client/form_nodes.h"
#include "forms/xfa/client/xdp_forms.h"
#include "forms/xfa/client/xfa_reset.h"
#include "forms/xfa/dom/events/event_info.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/layout.h"
#include "forms/xfa/script/javascript/escript_handler.h"
#include "forms/xfa/services/net/host_protocol.h"
#include "pellumo/api/errors.h"

// No document has an XFA form yet: documents that carry one are treated by their fields alone.

XFAFieldCreator::XFAFieldCreator(piDocumentContext&) { }
bool XFAFieldCreator::createField(
    std::int32_t, const FixedRect&, const char*, xqString&, const Submit&)
{
    return false;
}
XFANode piDocumentContext::makeEmbeddedPDFPacket()
{
    raiseHostError(errNotSupported);
}
bool piDocumentContext::exportDataXFD(const CAS::Path&)
{
    raiseHostError(errNotSupported);
}
bool piDocumentContext::exportURLEncoded(const CAS::Path&, const xqString&)
{
    raiseHostError(errNotSupported);
}
void piDocumentContext::requestRelayout(bool, bool) { }
void piDocumentContext::updateFields(std::uint32_t) { }
bool piDocumentContext::needsScriptLoggingGuard() const
{
    return false;
}
void piDocumentContext::preSave(bool) { }
void piDocumentContext::reportModelErrors() { }
bool piDocumentContext::needsDynamicRender(bool) const
{
    return false;
}
bool piDocumentContext::isZazoFormLayoutDriverReady() const
{
    return true;
}
bool piDocumentContext::isXFAForeground() const
{
    return false;
}
void piDocumentContext::syncFormDirty() { }
bool piDocumentContext::isInteractiveForm() const
{
    return false;
}
bool piDocumentContext::isInteractiveFormsProfile() const
{
    return false;
}
const XFABarcodeResolver* piDocumentContext::getBarcodeResolver() const
{
    return nullptr;
}
bool CheckXFAResetPermission(piDocumentContext&, CosObj, bool)
{
    return true;
}
void ResetXFAForm(piDocumentContext&, const std::vector<FormString>&) { }
XFABoxModel piDocumentContext::findLayoutBox(std::uint32_t) const
{
    return {};
}
const XFALayout& piDocumentContext::getLayout() const
{
    static const XFALayout withoutPages;
    return withoutPages;
}
XFAImageService* piDocumentContext::getImageService() const
{
    return nullptr;
}
bool piDocumentContext::formHasNoValues() const
{
    return false;
}
bool piDocumentContext::refreshRenderingHelper()
{
    return false;
}
bool piDocumentContext::rerenderWithHelper()
{
    return false;
}
void piDocumentContext::setRenderingHelperEnabled(bool) { }
void piDocumentContext::commitPendingEdit() { }
bool piDocumentContext::getItemsChanging() const
{
    return false;
}
void piDocumentContext::setKeyDownFlag(bool) { }
void piDocumentContext::setCommitKey(CommitKey) { }
XFAEventInfo piDocumentContext::firePointerEvent(
    XFAActivity, const XFANode&, const XFAEventInfo& event)
{
    return event;
}
bool piDocumentContext::fireEnterEvent(const XFANode&, bool)
{
    return false;
}
void piDocumentContext::fireExitEvent(const XFANode&) { }
bool piDocumentContext::runPreSubmit(bool)
{
    return true;
}
void piDocumentContext::runPostSubmit(bool) { }
CWidget* piDocumentContext::findWidgetForFormNode(const XFANode&)
{
    return nullptr;
}
bool piDocumentContext::findDrawAnnot(const XFANode&, CosObj&, std::int32_t&)
{
    return false;
}
XFAClientManager* piDocumentContext::getZazoFormLayoutDriver()
{
    return nullptr;
}
bool XFAClientManager::isChangingFocus() const
{
    return false;
}
XFANode XFAClientManager::getFocusNode() const
{
    return {};
}
void XFAClientManager::setFocusNode(const XFANode&, bool) { }
bool XFAClientManager::isEditorBusy() const
{
    return false;
}
bool XFAClientManager::deactivateEditor(const XFAActivationRecord&)
{
    return false;
}
bool XFAClientManager::showLayoutNode(XFALayoutNodeImpl*)
{
    return false;
}
void NotifyXFAClientOfPageChange(XFAClientManager&, std::int32_t) { }
bool XFAClientManager::focusField(const XFANode&, const XFAActivationRecord&)
{
    return false;
}

piDocumentContext* GetOrCreateDocumentContext(PDDoc document)
{
    return FindDocumentContext(document);
}
XFANode FindXFANodeForField(piDocumentContext*, CPDField*)
{
    return {};
}
XFANode FindXFANodeForAnnot(piDocumentContext*, PDAnnot)
{
    return {};
}
xqPeer FindFieldFormListener(piDocumentContext&, const XFANode&)
{
    return {};
}
bool HasXFAForm(PDDoc)
{
    return false;
}
bool HasXFACompatibilityFlag1(PDDoc)
{
    return false;
}
bool SetXFAFieldValueFromField(piDocumentContext&, CPDField&, const XFANode&, const xqString&)
{
    return false;
}
void piDocumentContext::flushZazoFormLayout() { }
void DetachDocumentContext(PDDoc) { }
void FireDocCloseEvent(PDDoc document)
{
    UnregisterDocumentContext(document);
}
bool IsTrustLockdownActive()
{
    return false;
}
void XFAConvertDocumentForm(PDDoc, std::int32_t) { }
bool RegisterXFADocumentHandlers()
{
    GetHostProtocol();
    RegisterXFAScripting();
    return true;
}
void ReleaseXFADocuments() { }

void FireXFAFieldEntry(PageView, PDAnnot) { }
XFAFieldCommit::XFAFieldCommit(ViewDoc, CPDField*) { }
XFAFieldCommit::~XFAFieldCommit() { }
bool XFAFieldCommit::takesValue() const
{
    return false;
}
bool XFAFieldCommit::setValue(const CAS::Text&)
{
    return false;
}
NumericInputFilter::NumericInputFilter(const XFANode&, const xqString&) { }
bool NumericInputFilter::accepts(const EditChangeRecord&) const
{
    return true;
}
bool IsXFAOpenForbidden(ViewDoc)
{
    return false;
}
void FireXFAPreOpen(PageView, PDAnnot) { }
void FireXFAPostOpen(PageView, PDAnnot) { }
XFADatePicker::XFADatePicker(PageView, PDAnnot) { }
XFADatePicker::~XFADatePicker() { }
void XFADatePicker::toggle() { }
bool XFADatePicker::keyDown(std::uint16_t, std::int16_t)
{
    return false;
}
void KeepXFADropDownFocus(ViewDoc, CPDField*) { }
void ForgetXFADropDownFocus(ViewDoc) { }

CPDField* GetBoundField(const XFANode&)
{
    return nullptr;
}
void SetBoundField(const XFANode&, CPDField*) { }

FormOfXDP OpenXDPAsPDF(const CAS::Path&, const CAS::Path&)
{
    raiseHostError(errNotSupported);
}
void SetXFAFocusNode(piDocumentContext&, const XFANode&) { }
