#include "forms/pageview/documents/form_permissions.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

constexpr std::int32_t formObject = 7;
constexpr std::int32_t modifyOperation = 2;
constexpr std::int32_t fillInOperation = 12;

bool isPermitted(PDDoc document, ViewDoc view, std::int32_t operation)
{
    bool permitted = false;
    tryHost([&] {
        const PDDoc asked = view ? PeluView.getPDFDocument(view) : document;
        permitted = asked && PDModel.checkDocPermission(asked, formObject, operation, nullptr) == 0;
    });
    return permitted;
}

}

bool CanEditFormFields(PDDoc document, ViewDoc view)
{
    return isPermitted(document, view, modifyOperation);
}

bool CanFillInForm(PDDoc document, ViewDoc view)
{
    return isPermitted(document, view, fillInOperation);
}
