/*
 * Answers questions about XML signatures by two routes. For a form, the PDDoc or a script object
 * leads to the app model and its "$signature" pseudo model, which lists and verifies signatures
 * and takes handlers. For plain XML, the bytes are parsed, the signatures are picked by id or by a
 * search, and one DomSignature checks them in turn, each giving a cabinet. Where work runs inside
 * ReportingEngineErrors, its result is declared outside with a fallback value, which stands if an
 * error cuts the work short.
 */
#include "forms/document/xfa_scripts/security/signatures.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_scripts/javascript/wrappers.h"
#include "forms/document/xfa_scripts/security/signature_bridge.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/security/base/elements.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/security/pki/host_pki.h"
#include "pellumo/api/eshft.h"

namespace {

// Gives null both without an app model and when the pseudo model is of another type, so callers
// need one test only.
piSignaturePseudoModelImpl* findSignatureModel(XFAAppModelImpl* appModel)
{
    return appModel
        ? dynamic_cast<piSignaturePseudoModelImpl*>(appModel->getPseudoModel("$signature"_xa))
        : nullptr;
}

// Takes a list or a signature itself; for the latter the index plays no part. In a list of two,
// the indexes -1 and 2 both give no signature.
XFADSigData GetScriptSignatureData(ScriptObject object, std::int32_t index)
{
    xqObjImpl* wrapped = object ? GetWrappedObject(object) : nullptr;
    if (const auto* list = castObject<XFATreeListImpl>(wrapped))
        wrapped = index >= 0 && static_cast<std::size_t>(index) < list->getLength()
            ? list->getItem(static_cast<std::size_t>(index))
            : nullptr;
    return castObject<XFADSigDataImpl>(wrapped);
}

// Empty text adds no key, so readers of the cabinet must expect the key to be missing.
void putText(CAS::Cab& cabinet, const char* key, const xqString& text)
{
    if (!text.isEmpty())
        cabinet.putTextAdopt(key, NewASTextFromXQString(text));
}

// The cabinets are numbered from 0 in document order. Only references below SignedInfo count, not
// those of a Manifest elsewhere in the signature.
CAS::Cab describeReferences(const xqElementImpl& signedInfo)
{
    CAS::Cab references = CAS::Cab::create();
    std::int32_t next = 0;
    for (const xqElement& reference :
        signedInfo.getElementsByTagNameNS(GetDSigNamespace(), "Reference"_xa)) {
        CAS::Cab described = CAS::Cab::create();
        putText(described, "xmlRefURI", reference->getAttribute("URI"_xa));
        // The whole Transforms element is stored as canonical XML text; a reference without one
        // lacks the key.
        if (xqElementImpl* transforms
            = FirstChildElementNamed(reference.get(), "Transforms"_xa, GetDSigNamespace()))
            putText(described, "xmlRefTransforms",
                xqString(XMLSerializer(transforms)
                             .serializeToBuffer(CanonicalMethod::exclusiveWithComments)));
        references.putCab(next++, std::move(described));
    }
    return references;
}

// No cabinet for what is no signature.
CAS::Cab CollectXMLSignatureInfo(
    DomSignature& service, const xqNodeImpl* signature, bool isInteractive)
{
    const xqElementImpl* element = asElement(signature);
    // A cabinet without a handle means "nothing to report"; the caller tests for that before it
    // uses up a number.
    if (!IsDSigSignatureElement(element))
        return {};
    const StScriptContext context(ESHFT.getWorkContext());
    // This object carries the details out: verify gets it as signatureInfo, and the cabinet is
    // then read from its private data.
    const ScriptObject learned = ESHFT.newObjectOfClass(context.get(), true, "SigInfo", nullptr);
    const SignatureStatus status
        = service.verify(element, {.flags = isInteractive, .signatureInfo = learned});
    const auto signedInfos = element->getElementsByTagNameNS(GetDSigNamespace(), "SignedInfo"_xa);
    // The comparison relies on the order of the enumerators: blank and whatever lies below it give
    // no report. The test for emptiness also guards the call of front() further down.
    if (status <= SignatureStatus::blank || signedInfos.empty())
        return {};
    CAS::Cab info
        = CAS::Cab::copyFrom(static_cast<HostCab>(ESHFT.getPrivateData(learned, "signatureInfo")));
    // A status that verification has already put into the cabinet wins over the returned one.
    if (!info.hasKey("status"))
        info.putInt("status", static_cast<std::int32_t>(status));
    putText(info, "xmlId", element->getAttribute("Id"_xa));
    if (CAS::Cab references = describeReferences(*signedInfos.front()); references.numKeys() > 0)
        info.putCab("xmlReferences", std::move(references));
    return info;
}

CAS::Cab describeSignatures(xqDocumentImpl& document, const xqString& id, bool isInteractive)
{
    // Made at once, so XML without signatures gives an empty cabinet, while null is kept for what
    // could not be read.
    CAS::Cab report = CAS::Cab::create();
    xqElementImpl& root = *document.getDocumentElement();
    // The Id attributes must be declared before the elements are registered, and both must be done
    // before getElementById below.
    DeclareDSigIdAttributes(document);
    document.registerIds(root);
    std::vector<xqNode> signatures;
    if (id.isEmpty())
        FindDSigSignatureElements(signatures, root);
    else
        signatures.emplace_back(document.getElementById(InternAtom(id)));
    piXFAPellumoPKI pki;
    DomSignature service(pki);
    // Advances only for a signature with a report: if the second of three gives none, the keys are
    // 0 and 1.
    std::int32_t next = 0;
    for (const xqNode& signature : signatures)
        ReportingEngineErrors([&] { // one that can't be checked hides no other
            if (CAS::Cab info = CollectXMLSignatureInfo(service, signature.get(), isInteractive);
                info.handle())
                report.putCab(next++, std::move(info));
        });
    return report;
}

}

ScriptObject XFAGetSignatureScriptObject(PDDoc document)
{
    const xqRef form(FindDocumentContext(document));
    ScriptObject list = nullptr;
    if (piSignaturePseudoModelImpl* model
        = findSignatureModel(form ? form->getAppModel() : nullptr))
        ReportingEngineErrors([&] {
            list = GetXFAScriptObject(ESHFT.getObjectContext(ESHFT.getDocObject(document)),
                *model->enumerateSignatures(), *form->getAppModel());
        });
    return list;
}

std::int32_t XFAVerifySignature(ScriptObject signatures, std::int32_t index, bool isInteractive,
    ScriptObject argument, ScriptObject info)
{
    const XFADSigData signature = GetScriptSignatureData(signatures, index);
    // -1 says that there is no signature; one that could not be checked gives
    // SignatureStatus::unknown instead.
    if (!signature)
        return -1;
    auto status = SignatureStatus::unknown;
    if (piSignaturePseudoModelImpl* model = findSignatureModel(signature->getAppModel()))
        ReportingEngineErrors([&] {
            status = model
                         ->verify(signature.get(),
                             {.flags = isInteractive,
                                 .handlerArgument = argument,
                                 .signatureInfo = info})
                         .status;
        });
    return static_cast<std::int32_t>(status);
}

bool XFARegisterSignatureHandler(PDDoc document, XFASignatureHandler handler)
{
    const piDocumentContext* form = FindDocumentContext(document);
    piSignaturePseudoModelImpl* model = findSignatureModel(form ? form->getAppModel() : nullptr);
    if (model)
        model->registerSignatureHandler(handler);
    // The pointer turns into true only if a model was there to take the handler.
    return model;
}

void TellOfChangedSignedData(piDocumentContext& form)
{
    // What can't be checked raises an error, and is told to those who ask.
    if (piSignaturePseudoModelImpl* model = findSignatureModel(form.getAppModel()))
        try {
            model->tellOfChangedData();
        } catch (const xqException&) {
        }
}

HostCab XFAGetXMLSignatureInfo(const XMLSignatureRequest* request)
{
    constexpr std::uint8_t interactive = 1;
    // The size is compared before the later fields are read, so a caller with a shorter structure
    // gets null.
    if (!request || request->size < sizeof(XMLSignatureRequest) || !request->xml
        || request->length == 0)
        return nullptr;
    CAS::Cab report;
    ReportingEngineErrors([&] {
        xqFixedMemoryStreamFile stream({request->xml, request->length});
        const xqDocument document = LoadXML(stream, {.refusesReferences = true});
        if (document && document->getDocumentElement())
            report = describeSignatures(*document,
                xqString(CAS::Text::fromTextHandle(request->id).utf8()),
                request->flags & interactive);
    });
    // Releasing passes the cabinet to the caller; otherwise the local variable would still own it.
    return report.handle() ? report.release() : nullptr;
}
