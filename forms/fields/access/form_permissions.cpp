#include "forms/fields/access/form_permissions.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

bool isPermitted(PDDoc document, ViewDoc view, std::int32_t object, std::int32_t operation)
{
    bool permitted = false;
    tryHost([&] {
        permitted = view
            ? PeluView.checkDocPermission(view, object, operation)
            : document && PDModel.checkDocPermission(document, object, operation, nullptr) == 0;
    });
    return permitted;
}

}

bool CanEditFormFields(PDDoc document, ViewDoc view)
{
    return isPermitted(document, view, permissionForm, createOperation);
}

bool CanFillInForm(PDDoc document, ViewDoc view)
{
    return isPermitted(document, view, permissionForm, fillInOperation);
}

bool CanFillInSignatureFields(PDDoc document)
{
    return isPermitted(document, nullptr, permissionSignature, fillInOperation);
}

ScopedPermissionGrant::ScopedPermissionGrant(
    PDDoc document, std::int32_t object, std::int32_t operation)
    : document_(document)
    , object_(object)
    , operation_(operation)
{
    if (!document || isPermitted(document, nullptr, object, operation))
        return;
    lifted_ = true;
    CoreTool.liftDocPermission(document, object, operation);
    overridden_ = !isPermitted(document, nullptr, object, operation);
    if (overridden_)
        CoreTool.liftDocPermissionOverride(document, object, operation);
}

ScopedPermissionGrant::~ScopedPermissionGrant()
{
    tryHost([&] {
        if (lifted_)
            CoreTool.restoreDocPermission(document_, object_, operation_);
        if (overridden_)
            CoreTool.restoreDocPermissionOverride(document_, object_, operation_);
    });
}
