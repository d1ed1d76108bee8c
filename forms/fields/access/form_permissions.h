#pragma once

#include "pellumo/api/types.h"

// What a document's security lets people do. Either the document or its view is given.

bool CanEditFormFields(PDDoc document, ViewDoc view);
bool CanFillInForm(PDDoc document, ViewDoc view);
bool CanFillInSignatureFields(PDDoc document);

// While it lives, the plug-in may do to the document what its security refuses to people.
class ScopedPermissionGrant {
public:
    ScopedPermissionGrant(PDDoc document, std::int32_t object, std::int32_t operation);
    ~ScopedPermissionGrant();
    ScopedPermissionGrant(const ScopedPermissionGrant&) = delete;
    ScopedPermissionGrant& operator=(const ScopedPermissionGrant&) = delete;

private:
    PDDoc document_; // may be null
    std::int32_t object_;
    std::int32_t operation_;
    bool lifted_ = false;
    bool overridden_ = false;
};
