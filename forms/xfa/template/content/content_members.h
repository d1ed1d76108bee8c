#pragma once

#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/template/content/content.h"

// The script class of a kind of content: "value", which is its default property too.
template <auto getter, auto setter> const XFAScriptClass& GetContentScriptClass(const char* name)
{
    static const XFAScriptClass contentClass{name, &XFAContentImpl::scriptClass(),
        {XFAScript::property<getter, setter>("value", {10, 9}),
            XFAScript::property<getter, setter>("", {10, 9})}};
    return contentClass;
}
