/*
 * Gives the scripts of an open form the objects and languages they work with, and makes the proxy
 * for its web service connections. InstallXFAScripting puts pseudo models under the names that
 * scripts use and adds one handler each for FormCalc and EScript, all built from the same
 * piDocumentContext. The form's application model must exist before the call, since it is
 * dereferenced at once. NewXFAWebServiceProxy hands its new object over to the caller.
 */
#include "forms/document/xfa_form/above/scripts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_scripts/formcalc/host_formcalc_handler.h"
#include "forms/document/xfa_scripts/host/host_bridge.h"
#include "forms/document/xfa_scripts/javascript/escript_handler.h"
#include "forms/document/xfa_scripts/security/encryption_bridge.h"
#include "forms/document/xfa_scripts/security/signature_bridge.h"
#include "forms/document/xfa_services/soap/execute_service.h"
#include "forms/document/xfa_services/soap/wsdl_proxy.h"
#include "forms/document/xfa_services/submit/server_exchange.h"
#include "forms/document/xfa_services/submit/submit_service.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/security/pki/host_pki.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/doravizur_urovar.h"

void InstallXFAScripting(piDocumentContext& form)
{
    XFAAppModelImpl& model = *form.getAppModel();
    model.addPseudoModel("$host"_xa, makeRef<piPseudoModel>(form));
    // Neither of the two optional names is added unless its table of functions is there, so
    // $signature and $encryption can be lacking where $host is present.
    if (DigSigPrivHFT)
        model.addPseudoModel(
            "$signature"_xa, makeRef<piSignaturePseudoModelImpl>(&model, form.getPKI()));
    if (DoravizurUrovar)
        model.addPseudoModel(
            "$encryption"_xa, makeRef<piEncryptionPseudoModelImpl>(&model, &form.getPKI()));
    model.addScriptHandler(piFormCalcScriptHandler(form));
    model.addScriptHandler(piEScriptHandler(form));
}

void InstallXFAWebServices(piDocumentContext& form)
{
    XFAFormModelImpl& model = *GetXFAFormModel(form.getAppModel(), true);
    const piSubmit submit(form);
    const piExecute execute(form);
    const piServerExchange server(form);
    model.setSubmitService(&submit);
    model.setExecuteService(&execute);
    model.setServerHandler(&server);
}

std::unique_ptr<XFAConnectionSetProxy> NewXFAWebServiceProxy(piDocumentContext& form)
{
    return std::make_unique<XFAWSDLConnectionSetProxy>(form);
}
