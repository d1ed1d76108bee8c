#pragma once

#include "forms/xfa/dom/node/node_ref.h"
#include "forms/xfa/dom/storage/services.h"

// Where a form's relative references start, by "present.common" of its configuration, which may be
// null. Each is empty when that doesn't say.
xqString GetTemplateBase(const XFANode& common);
xqString GetTemplateUri(const XFANode& common); // the folder of the template

class XFAHrefService final : public XFAService {
public:
    explicit XFAHrefService(const XFANode& common);
    ~XFAHrefService() override;

    const XFANode common;
    const xqString base;
    const xqString uri;
};
