/*
 * Turns the rows of a class into two hash tables by interned name, one for properties and one for
 * methods, and answers lookups from them. Each table takes in the parent's finished table, so a
 * lookup is one probe however deep the inheritance goes. The conversion helpers decide which
 * values may stand for a text and write them as one.
 */
#include "forms/xfa/dom/script/script_class.h"

XFAScriptClass::XFAScriptClass(const char* name, const XFAScriptClass* parent,
    std::vector<XFAScriptPropertyRecord> properties, std::vector<XFAScriptMethodRecord> methods)
    : name_(InternAtom(name))
    , parent_(parent)
    , properties_(std::move(properties))
    , methods_(std::move(methods))
{
    // The tables point into this class's own vectors, which must not change after this, and into
    // the parent's, so the parent must outlive this class. Neither emplace nor insert replaces an
    // entry: own rows go in first and hide inherited ones, and of two equal names the first row
    // wins.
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

bool XFAScript::canPass(const XFAScriptValue& value, XFAScriptValue::Kind kind)
{
    using enum XFAScriptValue::Kind;
    const bool isPlain = value.isNull() || value.getKind() == boolean || value.getKind() == integer
        || value.getKind() == number;
    return value.canConvertTo(kind) || (kind == string && isPlain);
}

xqString XFAScript::textOf(const XFAScriptValue& value)
{
    using enum XFAScriptValue::Kind;
    if (value.getKind() == boolean)
        return value.getBoolean() ? xqString::getOne() : xqString::getZero();
    if (value.getKind() == integer || value.getKind() == number)
        return value.toString();
    return value.isNull() ? xqString::getEmpty() : value.getString();
}
