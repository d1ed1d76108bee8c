/*
 * Ties XML signatures to an open form: it surrounds the base class's signing, verifying and
 * clearing with alerts and notices to registered handlers, and asks for the document's permission
 * in canSign and canClear. Passwords are out of the data for as long as a HiddenPasswords object
 * lives, so the scopes around the base calls matter. Signing also prepares a summary of the values
 * and a question about former signers; verifying reads the signer from a script object that the
 * base fills. The handlers are told last.
 */
#include "forms/document/xfa_scripts/security/signature_bridge.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/saving/passwords.h"
#include "forms/document/xfa_scripts/javascript/wrappers.h"
#include "forms/document/xfa_scripts/security/security_alert.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/name_notes.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/form/events/signed_data.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

void tellOutcome(bool hasSucceeded, std::uint32_t success, std::uint32_t failure)
{
    ShowSecurityInfoAlert(IDS_SIGNATURE_DIALOGTITLE, hasSucceeded ? success : failure,
        hasSucceeded ? "A_SecurityValid_32x32_N.png" : "C_Alert_Xl_N.png");
}

// As the data have them, without the passwords. Who changes the form alone can't change these names
// and values.
std::string listValues(const piDocumentContext& form, const std::vector<XFANode>& nodes)
{
    // Has to live until the list is made, because the values are read from the data while it
    // stands.
    const HiddenPasswords hidden(form);
    XFADataNodeImpl* const record
        = GetXFABoundData(GetXFAFormModel(form.getAppModel())->getFormRoot());
    std::vector<XFAOwnValue> values;
    for (const XFANode& value : nodes) {
        // Nodes without XML, or whose XML isn't saved, are left out, and so are blank values
        // below.
        const xqNodeImpl* xml = value->getXMLNode();
        if (!xml || !IsSaved(*xml))
            continue;
        const xqString text = xml->isElement() ? CollectXMLValues(xml) : xml->getNodeValue();
        if (!text.isEmpty())
            values.push_back({NewASTextFromXQString(value->getSOMExpression(record, true)),
                NewASTextFromXQString(text)});
    }
    return values.empty() ? "" : ListXFAValues(values);
}

// The sentence of that key, which may have a place for a text.
CAS::Text makeSentence(const std::string& key, const std::string& text = {})
{
    CAS::Text sentence = MakeUIStringTextByKey("$$$/Forms/DataSignature/" + key);
    sentence.replaceCString("%1", CAS::Text::fromUTF8(text));
    return sentence;
}

CAS::Text describeValues(const piDocumentContext& form, const XFASignedData& data)
{
    // The sentence about values is there even for an empty list, then with `none`; the one about
    // hidden values comes only if there are some.
    const std::string all = listValues(form, data.values);
    CAS::Text message = makeSentence("Values", all.empty() ? "none" : all);
    if (const std::string hidden = listValues(form, data.hidden); !hidden.empty())
        message.append(makeSentence("Hidden", hidden));
    return message;
}

// Who made a signature. `certificate` holds the raw bytes, by which guardFormerSigners tells
// whether two signers are the same; the name serves for display only.
struct Signer {
    std::string name;
    std::string certificate;
    bool isOwn = false;
};

// From what the host has learned of a signature; all empty when nothing names him.
Signer readSigner(ScriptObject learned)
{
    const auto info
        = learned ? static_cast<HostCab>(ESHFT.getPrivateData(learned, "signatureInfo")) : nullptr;
    if (!info)
        return {};
    const CAS::Cab known = CAS::Cab::copyFrom(info);
    const ASUtil::CMemBlob certificate = known.getBinary("certificate");
    // Anybody may choose what his certificate calls him.
    constexpr std::size_t longestName = 100;
    // Quotes and line breaks become apostrophes, since the questions put the name in double
    // quotes, which it could otherwise end early. The cut comes last and counts the name as it
    // will be shown: of 130 code points the first 100 stay, and `...` replaces the other 30.
    xqString name(escapeDirectionMarks(known.getText("signer").utf8()));
    for (const char* quote : {"\"", "\r", "\n"})
        name.replaceAll(quote, "'");
    if (const std::size_t length = name.countCodePoints(); length > longestName)
        name.replaceCodePoints("...", longestName, length - longestName);
    return {std::string(name.view()),
        {reinterpret_cast<const char*>(certificate.data()), certificate.size()},
        known.getInt("isOwn", 0) != 0};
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
    // Null is ignored; a handler registered twice is called twice.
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
    // Runs over a copy, because a handler may register another one, and growing the vector would
    // invalidate the iterators. The new one hears from the next operation on.
    for (const Handler handler : std::vector(handlers_))
        handler(document, operation, object, info);
}

// Nobody's signature goes without a word: neither one whose place is taken, nor those that were
// made later and cover it.
std::function<bool(std::string_view)> piSignaturePseudoModelImpl::guardFormerSigners(
    const xqString& id)
{
    // An empty function means that nobody needs to be asked: no signature has this identifier, or
    // the one that has it is blank. Otherwise the signers are looked up now, and the question
    // waits until the new signer's certificate is known.
    const XFADSigData former = findSignatureById(id);
    if (!former)
        return {};
    const StScriptContext context(getDocument());
    const auto findSigner = [&](XFADSigDataImpl& signature) -> std::optional<Signer> {
        const ScriptObject learned
            = ESHFT.newObjectOfClass(context.get(), true, "SigInfo", nullptr);
        try {
            // Calls the base directly, since this class's own verify would tell the handlers of a
            // verification that is only part of signing.
            if (XFASignaturePseudoModelImpl::verify(&signature, {.signatureInfo = learned}).status
                <= SignatureStatus::blank)
                return std::nullopt;
        } catch (const xqExFull&) {
            return Signer{}; // it can't be checked here, but somewhere else
        }
        return readSigner(learned);
    };
    const auto nameOf = [](const Signer& signer) {
        return signer.name.empty() ? "Somebody" : '"' + signer.name + '"';
    };
    const std::optional<Signer> signer = findSigner(*former);
    if (!signer)
        return {};
    std::vector<std::string> later;
    bool isLater = false;
    // `isLater` is set at the end of a round, so the former signature doesn't count as its own
    // successor. If the former one is followed by B beside it and C under another parent, only B
    // is checked and, unless it is blank, named.
    for (const XFATree& each : enumerateSignatures()->snapshot()) {
        auto& signature = static_cast<XFADSigDataImpl&>(*each);
        const bool standsBeside
            = signature.getXMLNode()->getParentNode() == former->getXMLNode()->getParentNode();
        if (const auto other = isLater && standsBeside ? findSigner(signature) : std::nullopt)
            later.push_back(nameOf(*other));
        isLater |= &signature == former.get();
    }
    // Captures copies, for it runs after this method has returned.
    return [=](std::string_view certificate) {
        // An empty certificate never counts as the same. The same signer with nothing later passes
        // unasked; with later ones he gets `Later` and `Ask`; another signer gets `Replaced`
        // before these.
        const bool isSame = !certificate.empty() && certificate == signer->certificate;
        if (isSame && later.empty())
            return true;
        std::string question;
        if (!isSame)
            question = makeSentence("Replaced", nameOf(*signer)).utf8() + " ";
        if (!later.empty()) {
            const std::string names
                = ListInSentence(later.size(), 20, [&](std::size_t i) { return later[i]; });
            question += makeSentence("Later", names).utf8() + " ";
        }
        question += makeSentence("Ask").utf8();
        return AskYesNo(nullptr, CAS::Text::fromUTF8(question), true) == 1;
    };
}

XFADSigData piSignaturePseudoModelImpl::sign(
    std::span<const XFANode> nodes, const xqString& place, const DSigOptions& given)
{
    DSigOptions options = given;
    XFADSigData signature;
    {
        // They are in no file, but in what is sent.
        std::optional<HiddenPasswords> hidden;
        // The block ends before the alert and the handlers, so that they run with the passwords
        // back in place.
        const piDocumentContext* form = getForm();
        if (form && !form->isSigning)
            hidden.emplace(*form);
        if (form && !nodes.empty()) {
            options.acceptsSigner = guardFormerSigners(options.signatureId);
            if (XFAFormModelImpl* model = GetXFAFormModel(getModel()))
                options.summary
                    = xqString(describeValues(*form, FindDataToSign(*model, nodes)).utf8());
        }
        signature = XFASignaturePseudoModelImpl::sign(nodes, place, options);
    }
    // Without flags no alert appears. The handlers hear of it in both cases, with a null object
    // when nothing was signed.
    if (options.flags)
        tellOutcome(signature != nullptr, IDS_SIGNATURE_SIGN_SUCCESS, IDS_SIGNATURE_SIGN_FAILURE);
    notifySignatureHandlers(Operation::sign, signature.get(), options.signatureInfo);
    return signature;
}

XFASignatureVerdict piSignaturePseudoModelImpl::verify(
    XFADSigDataImpl* signature, const DSigOptions& given)
{
    DSigOptions options = given;
    // Stands outside the `if`, since the object created in it is still read by readSigner and
    // passed to the handlers at the end.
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
    // A signature made over data that were sent may cover the passwords and fail without them. So
    // an invalid one gets a second try with them, which counts only if it comes out valid or
    // better; otherwise the first verdict stays.
    if (verdict.status == SignatureStatus::invalid && hasPasswords)
        if (const auto asSent = XFASignaturePseudoModelImpl::verify(signature, options);
            asSent.status >= SignatureStatus::valid)
            verdict = asSent;
    const Signer signer = readSigner(options.signatureInfo);
    verdict.signer = xqString(signer.name);
    verdict.isOwn = signer.isOwn;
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
    const SignatureStatus status = verdict.status;
    const XFASignedData& data = verdict.data;
    // The order decides. An extent of `others` outranks the status, so even a trusted signature
    // gets `Others`. The person's own comes before the nameless, so it needs no name, and a status
    // that matches nothing, such as blank, ends in `None`.
    const char* const found = data.extent == XFASignedData::others     ? "Others"
        : status == SignatureStatus::trusted                           ? "Trusted"
        : status == SignatureStatus::valid && verdict.isOwn            ? "Own"
        : status == SignatureStatus::valid && verdict.signer.isEmpty() ? "Nameless"
        : status == SignatureStatus::valid                             ? "Valid"
        : status == SignatureStatus::invalid                           ? "Invalid"
        : status == SignatureStatus::unknown                           ? "Unknown"
                                                                       : "None";
    CAS::Text message = makeSentence(found, std::string(verdict.signer.view()));
    // Leans on the order of the enumerators: what ranks above `valid` gets the same icon and the
    // same list of values.
    const bool isValid = status >= SignatureStatus::valid;
    if (isValid && data.extent == XFASignedData::some)
        message.append(makeSentence("Part", std::string(data.names.view())));
    if (const piDocumentContext* form = getForm(); form && isValid && !data.values.empty())
        message.append(describeValues(*form, data));
    ShowSecurityInfoAlert(IDS_SIGNATURE_DIALOGTITLE, message,
        isValid ? "A_SecurityValid_32x32_N.png" : "C_Alert_Xl_N.png");
}

bool piSignaturePseudoModelImpl::clear(
    XFADSigDataImpl* signature, bool showsUI, XFATreeListImpl* made)
{
    // Keeps the signature alive through the clearing, for the handlers get it afterwards.
    const XFADSigData held(signature);
    const bool isCleared = XFASignaturePseudoModelImpl::clear(signature, showsUI, made);
    if (showsUI)
        tellOutcome(signature, IDS_SIGNATURE_REMOVAL_SUCCESS, IDS_SIGNATURE_BLANK);
    notifySignatureHandlers(Operation::clear, signature, nullptr);
    return isCleared;
}

void piSignaturePseudoModelImpl::tellOfChangedData()
{
    const piDocumentContext* const form = getForm();
    if (!form || hasToldOfChanges_)
        return;
    const std::vector<XFATree> signatures = enumerateSignatures()->snapshot();
    const auto isAnyBroken = [&] {
        return std::ranges::any_of(signatures, [this](const XFATree& signature) {
            return !isDataUnchanged(static_cast<XFADSigDataImpl&>(*signature));
        });
    };
    // Passwords may have been signed, where they were sent, or not.
    const auto isAnyBrokenInFile = [&] {
        const HiddenPasswords hidden(*form);
        return isAnyBroken();
    };
    // Both ways must find something broken. If a form with a password was signed without it, the
    // first check fails but the second holds, and nothing is said. The flag then stays false and
    // the next call checks again; once it is true, the method returns at the top.
    hasToldOfChanges_ = isAnyBroken() && isAnyBrokenInFile();
    if (hasToldOfChanges_)
        CAVAlert{PeluView.findViewDoc(getDocument())}.run(
            CAVAlert::note, AlertRecord::ok, makeSentence("Broken").handle());
}

bool piSignaturePseudoModelImpl::isSigningPermitted() const
{
    // Without a document nothing is permitted; from checkDocPermission, zero means yes.
    const PDDoc document = getDocument();
    return document
        && PDModel.checkDocPermission(document, permissionSignature, fillInOperation, nullptr) == 0;
}

bool piSignaturePseudoModelImpl::canSign(const xqString& place)
{
    // The document's permission comes first; if it is missing, the base isn't asked.
    return isSigningPermitted() && XFASignaturePseudoModelImpl::canSign(place);
}

bool piSignaturePseudoModelImpl::canClear(XFANodeImpl* signature)
{
    return isSigningPermitted() && XFASignaturePseudoModelImpl::canClear(signature);
}
