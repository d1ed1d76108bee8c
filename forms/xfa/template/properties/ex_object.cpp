/*
 * Lets scripts talk to the running content of an exObject, and keeps SWF content out of versions
 * that don't have it. The three script methods pass their calls to the handler, and do nothing or
 * give an empty value while there is none. The version rule is applied twice: when a class id is
 * judged as an attribute, and when a whole template is checked against a target version.
 */
#include "forms/xfa/template/properties/ex_object.h"

#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

constexpr XFASince sinceSWF{33, 63};

void setState(XFAExObjectImpl& object, const xqString& state)
{
    if (const auto handler = object.getHandler())
        handler->setState(state);
}

XFAScriptValue getState(XFAExObjectImpl& object)
{
    // The local pointer keeps the handler alive through the call, even if the call leads to
    // another one being set.
    const auto handler = object.getHandler();
    return handler ? handler->getState() : XFAScriptValue();
}

XFAScriptValue invoke(
    XFAExObjectImpl& object, const xqString& function, XFAScriptArguments arguments)
{
    const auto handler = object.getHandler();
    return handler ? handler->invoke(function, arguments) : XFAScriptValue();
}

}

bool XFAExObjectImpl::isValidAttribute(XFATag tag, XFAReport report, const XFAAttributeImpl* value)
{
    if (!XFAProtoableNodeImpl::isValidAttribute(tag, report, value))
        return false;
    // A null value asks about the attribute as such, and only the class id of the SWF player is
    // tied to a version.
    if (tag != XFATag::classId || !value || value->toString() != xfaSWFPlayerClassId)
        return true;
    const XFAVersionVerdict verdict = judgeVersion(sinceSWF, report);
    if (verdict == XFAVersionVerdict::allowed)
        return true;
    if (report == XFAReport::yes) {
        const xqExFull error = MakeXFAError(XFAError::valueNotInVersion,
            {value->toString(), "classId", getClassName().view()}, xfaWarning);
        // A fatal verdict throws only when reporting is asked for; otherwise it shows as false in
        // the result below.
        if (verdict == XFAVersionVerdict::fatal)
            throw error;
        logError(error);
    }
    // A verdict that is neither allowed nor fatal lets the value through, except while the model
    // is loading.
    return verdict != XFAVersionVerdict::fatal && !requireModel().isLoading();
}

bool XFAExObjectImpl::validateVersion(
    XFAVersion target, XFAAvailability mask, XFADepth depth, std::vector<VersionIssue>* issues)
{
    // Runs first and whatever comes of it, so that the issues of the base class are collected as
    // well.
    const bool isValid = XFAProtoableNodeImpl::validateVersion(target, mask, depth, issues);
    const xqAttrImpl* player = getXMLAttributeNode("classId"_xa);
    // For a target of 32 the player's class id fails, while from 33 on only the base class
    // decides.
    if (target >= sinceSWF.version || !player || player->getNodeValue() != xfaSWFPlayerClassId)
        return isValid;
    // The list is optional: without one, the caller learns just that the check failed.
    if (issues)
        issues->push_back({this, XFATag::classId, 0, sinceSWF.version, sinceSWF.availability});
    return false;
}

const XFAScriptClass& XFAExObjectImpl::scriptClass()
{
    using namespace XFAScript;
    static const XFAScriptClass objectClass{"exObject", &XFANodeImpl::scriptClass(), {},
        {
            method<::setState>("setState", {33, 9}),
            ofKind(XFAScriptValue::Kind::string, method<::getState>("getState", {33, 9})),
            method<::invoke>("invoke", {33, 9}),
        }};
    return objectClass;
}
