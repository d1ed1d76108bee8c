#pragma once

#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/types.h"

// Null for a document without an XFA form.
XFATemplateModelImpl* GetXFATemplateModel(PDDoc document);

inline bool HasTemplateFlag(PDDoc document, XFACompatibilityFlag flag)
{
    XFATemplateModelImpl* model = GetXFATemplateModel(document);
    return model && model->isCompatibilityFlagSet(flag);
}
