#include "forms/xfa/dom/script/script_class.h"

XFAScriptClass::XFAScriptClass(const char* name, const XFAScriptClass* parent,
    std::vector<XFAScriptPropertyRecord> properties, std::vector<XFAScriptMethodRecord> methods)
    : name_(InternAtom(name))
    , parent_(parent)
    , properties_(std::move(properties))
    , methods_(std::move(methods))
{
    for (const XFAScriptPropertyRecord& property : properties_)
        propertiesByName_.emplace(InternAtom(property.name), &property);
    for (const XFAScriptMethodRecord& method : methods_)
        methodsByName_.emplace(InternAtom(method.name), &method);
    if (parent) {
        propertiesByName_.insert(
            parent->propertiesByName_.begin(), parent->propertiesByName_.end());
        methodsByName_.insert(parent->methodsByName_.begin(), parent->methodsByName_.end());
    }
}

const XFAScriptPropertyRecord* XFAScriptClass::findProperty(xqAtom name) const
{
    const auto found = propertiesByName_.find(name);
    return found != propertiesByName_.end() ? found->second : nullptr;
}

const XFAScriptMethodRecord* XFAScriptClass::findMethod(xqAtom name) const
{
    const auto found = methodsByName_.find(name);
    return found != methodsByName_.end() ? found->second : nullptr;
}
