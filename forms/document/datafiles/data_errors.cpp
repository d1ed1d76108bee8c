#include "forms/document/datafiles/data_errors.h"

#include "forms/fields/support/self_heal_offers.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <array>

namespace {

// In the order of FormDataError.
constexpr std::array errorTexts{IDS_ERROR_BAD_FDF, IDS_ERROR_EXPORT_FDF, IDS_ERROR_SUBMIT_FDF,
    IDS_ERROR_FDF_FORM_NF, IDS_ERROR_REQD_FLD, IDS_ERROR_SUBM_FROM_PELLUMO,
    IDS_ERROR_SUBM_FROM_BROWSER, IDS_ERROR_BAD_VUVO};
std::array<std::int32_t, errorTexts.size()> errorCodes;

void showError(ViewDoc view, const CAS::Text& message)
{
    CAVAlert{view}.run(CAVAlert::error, AlertRecord::ok, message.handle());
}

CAS::Text errorTextOf(std::int32_t error)
{
    CAS::Text text;
    if (!PeluSupport.getErrorText(error, text.handle()))
        PeluSupport.getErrorText(errGeneral, text.handle());
    text.replaceCString(" \"%s\"", {}); // for a name that is not known here
    return text;
}

}

void RegisterFormDataErrors()
{
    constexpr std::int32_t severity = 4;
    for (std::size_t i = 0; i < errorTexts.size(); ++i) {
        char text[258];
        LoadUIStringBytes(errorTexts[i], text, sizeof text);
        errorCodes[i] = PeluSupport.registerErrorString(severity, text);
    }
}

std::int32_t FormDataErrorCode(FormDataError error)
{
    return errorCodes[static_cast<std::size_t>(error)];
}

void RaiseFormDataError(FormDataError error)
{
    const std::int32_t code = FormDataErrorCode(error);
    raiseHostError(code ? code : errGeneral);
}

void RaiseLockedDataError()
{
    const std::string text
        = MakeUIStringTextByKey("$$$/Forms/Locked/Data").getBytesCopy(CAS::TextFormat::platform);
    raiseHostError(PeluSupport.registerErrorString(0, text.c_str()));
}

CAVAlert::Result ShowFormsAlert(
    CAVAlert::Icon icon, AlertRecord::ButtonSet buttons, const char* message, ViewDoc view)
{
    const CAS::Text text
        = CAS::Text::fromBytes(message, CAS::TextFormat::encoded, PeluView.getAppEncoding());
    return CAVAlert{view}.run(icon, buttons, text.handle());
}

void ShowFormsError(ViewDoc view, std::int32_t message, const CAS::Text& inserted)
{
    CAVAlert{view}.runWithMessageId(CAVAlert::error, AlertRecord::ok, message, inserted.handle());
}

void ShowHostErrorAlert(ViewDoc view, std::int32_t error)
{
    showError(view, errorTextOf(error));
}

std::int32_t ReportFDFOpenError(ViewDoc view, std::int32_t error)
{
    if (error != errBadHeader)
        return error;
    CAS::Text text = errorTextOf(error);
    text.replaceCString("%PDF", CAS::Text::fromBytes("%FDF"));
    showError(view, text);
    return 0;
}

void ReportImportError(ViewDoc view, std::int32_t error)
{
    if (std::int32_t language = error; error && DecodeSelfHealError(language))
        OfferSelfHealLanguageSupport(view, language, MakeUIStringText(IDS_SELFHEAL_FORM_FILL));
    else if (ReportFDFOpenError(view, error))
        ShowHostErrorAlert(view, error);
}
