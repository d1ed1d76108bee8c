#include "forms/document/xfa_scripts/security/signature_bridge.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/saving/passwords.h"
#include "forms/document/xfa_scripts/javascript/wrappers.h"
#include "forms/document/xfa_scripts/security/security_alert.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/form/events/signed_data.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "pellumo/api/pd_model.h"

namespace {

void tellOutcome(bool hasSucceeded, std::uint32_t success, std::uint32_t failure)
{
    ShowSecurityInfoAlert(IDS_SIGNATURE_DIALOGTITLE, hasSucceeded ? success : failure,
        hasSucceeded ? "A_SecurityValid_32x32_N.png" : "C_Alert_Xl_N.png");
}

// As the data have them, without the passwords. Who changes the form alone can't change these names
// and values.
std::string listSignedValues(const piDocumentContext& form, const XFASignedData& data)
{
    const HiddenPasswords hidden(form);
    XFADataNodeImpl* const record
        = GetXFABoundData(GetXFAFormModel(form.getAppModel())->getFormRoot());
    std::vector<XFAOwnValue> values;
    for (const XFANode& value : data.values) {
        const xqNodeImpl* xml = value->getXMLNode();
        if (!xml || !IsSaved(*xml))
            continue;
        const xqString text = xml->isElement() ? CollectXMLValues(xml) : xml->getNodeValue();
        if (!text.isEmpty())
            values.push_back({NewASTextFromXQString(value->getSOMExpression(record, true)),
                NewASTextFromXQString(text)});
    }
    return values.empty() ? "none" : ListXFAValues(values);
}

}

piSignaturePseudoModelImpl::piSignaturePseudoModelImpl(XFAAppModelImpl* model, PKI_Base& pki)
    : XFASignaturePseudoModelImpl(model, pki)
{
}

piDocumentContext* piSignaturePseudoModelImpl::getForm() const
{
    return getModel() ? FindDocumentContextForModel(*getModel()) : nullptr;
}

PDDoc piSignaturePseudoModelImpl::getDocument() const
{
    const piDocumentContext* form = getForm();
    return form ? form->getDocument() : nullptr;
}

void piSignaturePseudoModelImpl::registerSignatureHandler(Handler handler)
{
    if (handler)
        handlers_.push_back(handler);
}

void piSignaturePseudoModelImpl::notifySignatureHandlers(
    Operation operation, XFANodeImpl* signature, ScriptObject info)
{
    const PDDoc document = getDocument();
    if (!document || handlers_.empty())
        return;
    const StScriptContext context(document);
    const ScriptObject object
        = signature ? GetXFAScriptObject(context.get(), *signature, *getModel()) : nullptr;
    for (const Handler handler : std::vector(handlers_))
        handler(document, operation, object, info);
}

XFADSigData piSignaturePseudoModelImpl::sign(
    std::span<const XFANode> nodes, const xqString& place, const DSigOptions& options)
{
    XFADSigData signature;
    {
        // They are in no file, but in what is sent.
        std::optional<HiddenPasswords> hidden;
        if (const piDocumentContext* form = getForm(); form && !form->isSigning)
            hidden.emplace(*form);
        signature = XFASignaturePseudoModelImpl::sign(nodes, place, options);
    }
    if (options.flags)
        tellOutcome(signature != nullptr, IDS_SIGNATURE_SIGN_SUCCESS, IDS_SIGNATURE_SIGN_FAILURE);
    notifySignatureHandlers(Operation::sign, signature.get(), options.signatureInfo);
    return signature;
}

XFASignatureVerdict piSignaturePseudoModelImpl::verify(
    XFADSigDataImpl* signature, const DSigOptions& given)
{
    DSigOptions options = given;
    std::optional<StScriptContext> context;
    if (const PDDoc document = getDocument(); document && !options.signatureInfo)
        options.signatureInfo
            = ESHFT.newObjectOfClass(context.emplace(document).get(), true, "SigInfo", nullptr);
    XFASignatureVerdict verdict;
    bool hasPasswords = false;
    {
        std::optional<HiddenPasswords> hidden;
        if (const piDocumentContext* form = getForm())
            hasPasswords = hidden.emplace(*form).areThere();
        verdict = XFASignaturePseudoModelImpl::verify(signature, options);
    }
    if (verdict.status == SignatureStatus::invalid && hasPasswords)
        if (const auto asSent = XFASignaturePseudoModelImpl::verify(signature, options);
            asSent.status >= SignatureStatus::valid)
            verdict = asSent;
    notifySignatureHandlers(Operation::verify, signature, options.signatureInfo);
    return verdict;
}

XFASignedData piSignaturePseudoModelImpl::compareWithForm(
    XFADSigDataImpl& signature, const SignedNodes& nodes)
{
    XFAFormModelImpl* form = GetXFAFormModel(getModel());
    const xqString id = signature.getXMLElement()->getAttribute("Id"_xa);
    return form ? FindSignedData(*form, id, nodes) : XFASignedData{};
}

void piSignaturePseudoModelImpl::tellVerdict(const XFASignatureVerdict& verdict)
{
    const auto& [status, data] = verdict;
    const char* const found = data.extent == XFASignedData::others ? "Others"
        : status == SignatureStatus::trusted                       ? "Trusted"
        : status == SignatureStatus::valid                         ? "Valid"
        : status == SignatureStatus::invalid                       ? "Invalid"
        : status == SignatureStatus::unknown                       ? "Unknown"
                                                                   : "None";
    CAS::Text message = MakeUIStringTextByKey(std::string("$$$/Forms/DataSignature/") + found);
    const bool isValid = status >= SignatureStatus::valid;
    if (isValid && data.extent == XFASignedData::some) {
        message.append(MakeUIStringTextByKey("$$$/Forms/DataSignature/Part"));
        message.replaceCString("%1", NewASTextFromXQString(data.names));
    }
    if (const piDocumentContext* form = getForm(); form && isValid && !data.values.empty()) {
        message.append(MakeUIStringTextByKey("$$$/Forms/DataSignature/Values"));
        message.replaceCString("%1", CAS::Text::fromUTF8(listSignedValues(*form, data)));
    }
    ShowSecurityInfoAlert(IDS_SIGNATURE_DIALOGTITLE, message,
        isValid ? "A_SecurityValid_32x32_N.png" : "C_Alert_Xl_N.png");
}

bool piSignaturePseudoModelImpl::clear(
    XFADSigDataImpl* signature, bool showsUI, XFATreeListImpl* made)
{
    const XFADSigData held(signature);
    const bool isCleared = XFASignaturePseudoModelImpl::clear(signature, showsUI, made);
    if (showsUI)
        tellOutcome(signature, IDS_SIGNATURE_REMOVAL_SUCCESS, IDS_SIGNATURE_BLANK);
    notifySignatureHandlers(Operation::clear, signature, nullptr);
    return isCleared;
}

bool piSignaturePseudoModelImpl::isSigningPermitted() const
{
    const PDDoc document = getDocument();
    return document
        && PDModel.checkDocPermission(document, permissionSignature, fillInOperation, nullptr) == 0;
}

bool piSignaturePseudoModelImpl::canSign(const xqString& place)
{
    return isSigningPermitted() && XFASignaturePseudoModelImpl::canSign(place);
}

bool piSignaturePseudoModelImpl::canClear(XFANodeImpl* signature)
{
    return isSigningPermitted() && XFASignaturePseudoModelImpl::canClear(signature);
}
