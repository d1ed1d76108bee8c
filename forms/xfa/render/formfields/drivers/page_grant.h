#pragma once

#include "forms/fields/access/form_permissions.h"

// While it lives, a driver may change the pages of a document whose security forbids that.
class PageGrant {
public:
    explicit PageGrant(PDDoc document)
        : pages_(document, 2, 3)
        , document_(document, 1, 4)
        , annotations_(document, 6, 4)
        , links_(document, 3, 4)
    {
    }

private:
    ScopedPermissionGrant pages_, document_, annotations_, links_;
};
