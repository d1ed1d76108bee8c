#pragma once

#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/model/app_model.h"

// A setting of the form's configuration, by its path from there; empty when that doesn't state it.
inline xqString GetConfiguredText(XFAModelImpl& model, const xqString& path)
{
    XFAModelImpl* config
        = model.getAppModel() ? model.getAppModel()->findModel(XFATag::config) : nullptr;
    const XFATree found = config ? config->resolveNode(path, {.peekOnly = true}) : nullptr;
    const auto* setting = castObject<XFANodeImpl>(found.get());
    return CollectXMLValues(setting && setting->getChildCount() == 1
            ? setting->getFirstChild()->getXMLNode()
            : nullptr);
}
