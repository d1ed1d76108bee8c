#include "forms/formdata/data_errors.h"

#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <array>
#include <cstring>

namespace {

// In the order of FormDataError.
constexpr std::array errorTexts{IDS_ERROR_BAD_FDF, IDS_ERROR_EXPORT_FDF, IDS_ERROR_SUBMIT_FDF,
    IDS_ERROR_FDF_FORM_NF, IDS_ERROR_REQD_FLD, IDS_ERROR_SUBM_FROM_PELLUMO,
    IDS_ERROR_SUBM_FROM_BROWSER, IDS_ERROR_BAD_VUVO};
std::array<std::int32_t, errorTexts.size()> errorCodes;

constexpr std::int32_t errorAlert = 1;

struct ErrorText {
    explicit ErrorText(std::int32_t error)
    {
        PeluSupport.getErrorString(error, bytes, sizeof bytes);
    }
    char bytes[258] = {};
};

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

std::int32_t ShowFormsAlert(
    std::int32_t kind, std::int32_t buttons, const char* message, bool option, ViewDoc view)
{
    std::int32_t answer = 0;
    tryHost([&] {
        const CAS::Text text
            = CAS::Text::fromBytes(message, CAS::TextFormat::encoded, PeluView.getAppEncoding());
        AlertRecord alert{.owner = view, .icon = kind, .message = text.handle(), .beep = option};
        alert.buttonSet = static_cast<AlertRecord::ButtonSet>(buttons);
        answer = PeluView.showAlert(&alert);
    });
    return answer;
}

void ShowHostErrorAlert(ViewDoc view, std::int32_t error)
{
    ShowFormsAlert(errorAlert, AlertRecord::ok, ErrorText{error}.bytes, false, view);
}

std::int32_t ReportFDFOpenError(ViewDoc view, std::int32_t error)
{
    if (error != errBadHeader)
        return error;
    ErrorText text{error};
    if (char* header = std::strstr(text.bytes, "%PDF"))
        header[1] = 'F';
    ShowFormsAlert(errorAlert, AlertRecord::ok, text.bytes, false, view);
    return 0;
}
