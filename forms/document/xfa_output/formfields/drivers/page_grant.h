#pragma once

#include "forms/fields/access/form_permissions.h"
#include "pellumo/api/pd_model.h"

// While it lives, a driver may change the pages of a document whose security forbids that.
class PageGrant {
public:
    explicit PageGrant(PDDoc document)
        : pages_(document, permissionPage, removeOperation)
        , document_(document, permissionDocument, modifyOperation)
        , annotations_(document, permissionAnnotation, modifyOperation)
        , links_(document, permissionLink, modifyOperation)
    {
    }

private:
    ScopedPermissionGrant pages_, document_, annotations_, links_;
};
