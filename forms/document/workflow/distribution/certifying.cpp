#include "forms/document/workflow/distribution/certifying.h"

#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/manager/dialogs/choose_secure_id.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/certification.h"
#include "forms/fields/base/field.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/ces.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/pelu_view.h"

#include <optional>
#include <string>
#include <vector>

namespace {

constexpr const char* signatureHandler = "Zorvik.Vantrel";

CES::Val getHandler(const CES::Context& context, bool withIdentities)
{
    return CES::GetGlobalObject(context)
        .prop("security")
        .prop("getHandler")
        .call2(CES::Val::fromCString(context, signatureHandler),
            CES::Val::fromBool(context, withIdentities));
}

bool isEmpty(const CES::Val& value)
{
    return value.typeCode() == ScriptType::undefined || value.typeCode() == ScriptType::null;
}

// The default one alone, where the person has one.
std::vector<CES::Val> collectSigningCertificates(const CES::Context& context)
{
    const CES::Val handler = getHandler(context, true);
    if (isEmpty(handler))
        return {};
    const CES::Val identities = handler.prop("digitalIDs").get();
    if (const CES::Val ownChoice = identities.prop("oEndUserSignCert").get(); !isEmpty(ownChoice))
        return {ownChoice};
    std::vector<CES::Val> certificates;
    const CES::Val all = identities.prop("certs").get();
    const std::int32_t count = isEmpty(all) ? 0 : all.prop("length").get().toInt();
    for (std::int32_t i = 0; i < count; ++i)
        if (const CES::Val each = all.at(i).get();
            each.prop("usage").prop("endUserSigning").get().toBool())
            certificates.push_back(each);
    return certificates;
}

std::string serialised(const CES::Val& certificate)
{
    return certificate.prop("binary").get().toStdString();
}

// Nothing when the person has none, or doesn't choose.
std::optional<CES::Val> chooseCertificate(const DocFormState& form, const CES::Context& context)
{
    // Objects of scripts end with their document: the choice is kept as the certificate's bytes.
    static std::string chosenBefore;
    const std::vector<CES::Val> certificates = collectSigningCertificates(context);
    for (const CES::Val& certificate : certificates)
        if (serialised(certificate) == chosenBefore)
            return certificate;
    std::size_t chosen = 0;
    if (certificates.size() > 1) {
        CAS::Cab identities = CAS::Cab::create();
        for (std::size_t i = 0; i < certificates.size(); ++i)
            ASExtra.putCabPointer(identities.handle(), std::to_string(i).c_str(), "ESObject",
                ESHFT.toObject(certificates[i].handle(), true), nullptr);
        chosen = static_cast<std::size_t>(ChooseSecureID(form, identities, false));
    }
    if (chosen >= certificates.size())
        return std::nullopt;
    chosenBefore = serialised(certificates[chosen]);
    return certificates[chosen];
}

// Its author has certified it before, also where it restores its own state. It goes on doing so:
// what a recipient's answers have opened would otherwise be hidden when he opens the form again.
bool mayBeCertified(DocFormState& state)
{
    if (state.refreshState() != FormKind::xfaForm)
        return true;
    piDocumentContext* form = FindDocumentContext(state.getPDDoc());
    bool isCertifiable = false;
    if (form)
        ReportingEngineErrors([&] {
            isCertifiable
                = CheckXFAFormCertifiable(*form, {.mayRestoreState = true, .showsAlerts = true})
                      .isCertifiable;
        });
    return isCertifiable;
}

bool sign(PDDoc document, const CES::Context& context, const CES::Val& certificate,
    const CAS::Text& fieldName)
{
    const CES::Val field = CES::GetDocObject(document)
                               .prop("getField")
                               .call1(CES::Val::fromText(context, fieldName.handle()));
    const CES::Val handler = getHandler(context, false);
    if (isEmpty(field) || isEmpty(handler))
        return false;
    const CES::Val parameters = CES::NewObject(context, "Object");
    parameters.prop("oEndUserSignCert").set(certificate);
    parameters.prop("cMsg").set(
        CES::Val::fromText(context, MakeUIStringText(IDS_DIST_FORM_SECURE_PASSWORD).handle()));
    const CES::Val login = CES::NewObject(context, "Object");
    login.prop("oParams").set(parameters);
    login.prop("bUI").set(CES::Val::fromBool(context, true));
    const CES::Val info = CES::NewObject(context, "Object");
    info.prop("mdp").set(CES::Val::fromCString(context, "defaultAndComments"));

    handler.prop("login").call1(login);
    const bool isSigned = field.prop("signatureSign").call2(handler, info).toBool();
    handler.prop("logout").call0();
    return isSigned;
}

}

bool SuspendCertification(DocFormState& copy)
{
    const PDDoc document = copy.getPDDoc();
    tryHost([&] {
        const CosObj certified = DigSigHFT.getCertificationField(document);
        if (CPDField* field = IsDict(certified) ? Forms.getFieldFromCosObj(certified) : nullptr)
            copy.setWorkflowText("certFieldName", field->getFullName().toText());
    });
    tryHost([&] { DigSigPrivHFT.removeCertification(document); });
    return !CoreTool.isDocCertified(document);
}

bool CertifyDistributedCopy(DocFormState& copy, const CAS::Text& fieldName)
{
    const PDDoc document = copy.getPDDoc();
    bool isSigned = false;
    tryHost([&] {
        try {
            const StScriptContext bracket{document};
            const CES::Context context{bracket.get()};
            const auto certificate = chooseCertificate(copy, context);
            isSigned = certificate && mayBeCertified(copy)
                && sign(document, context, *certificate, fieldName);
        } catch (const CES::Val&) {
            // A script's error is as good as a refusal.
        }
    });
    return isSigned && CoreTool.isDocCertified(document);
}
