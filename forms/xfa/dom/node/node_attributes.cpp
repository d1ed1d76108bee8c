/*
 * Reads and writes a node's attributes, whose text stands in the XML element while the parsed
 * value is cached on the XML attribute. A read looks the tag up in the node's schema, takes the
 * default where nothing is written, and otherwise parses the text once with the default value as
 * the pattern for its type. The typed getters build on that and throw on a value of another class.
 * A write checks schema and version first, converts to the default's type, then stores the text
 * and caches the value beside it.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/schema/schema.h"

namespace {

// Such elements have any attribute, as a string.
bool takesAnyAttribute(XFATag tag)
{
    return tag == XFATag::node || tag == XFATag::dSigData || tag == XFATag::EncryptedData;
}

// One shared value, built on first use and handed out by reference. It serves as the default for
// tags that have no schema entry.
const XFAAttribute& emptyString()
{
    static const XFAAttribute empty = XFAStringImpl::fromText(xqString::getEmpty());
    return empty;
}

// Two enumerations share a class id, so their enumeration types are compared as well. The cast of
// the other value relies on the class ids having matched just before.
bool isOfSameType(XFAAttributeImpl& value, XFAAttributeImpl& other)
{
    const auto* enumerated = castObject<XFAEnumImpl>(&value);
    return value.getClassId() == other.getClassId()
        && (!enumerated || enumerated->getType() == static_cast<XFAEnumImpl&>(other).getType());
}

template <class Value> xqRef<Value> requireType(const XFAAttribute& attribute)
{
    auto* value = castObject<Value>(attribute.get());
    if (!value)
        ThrowEngineError(XFAError::wrongArgumentType);
    return value;
}

}

XFAAttribute XFANodeImpl::readAttribute(XFATag tag, XFARead read, XFACheck check)
{
    const XFAAttributeInfo* info = getNodeSchema().findAttribute(tag);
    // A tag missing from the schema is still readable on the kinds of node that take anything;
    // info then stays null and the value is a string.
    if (!info && !takesAnyAttribute(getTag())) {
        if (check == XFACheck::yes)
            ThrowXFAError(
                XFAError::noSuchProperty, {getClassName().view(), getTagName(tag).view()});
        return nullptr;
    }
    // The default does double duty: it is the answer when nothing is written, and its newValue
    // parses written text into its own type.
    const XFAAttribute& defaultValue = info ? info->defaultValue : emptyString();
    xqAttrImpl* xml = getXMLAttributeNode(getTagName(tag));
    // A peek tells an unwritten attribute from one written with its default, so it gets null here
    // and not the default.
    if (!xml)
        return read == XFARead::peek ? nullptr : defaultValue;
    if (!xml->getCachedValue()) {
        try {
            xml->setCachedValue(defaultValue->newValue(xml->getValueAtom()));
        } catch (xqExFull& error) {
            // Bad text in a form is survivable and falls back to the default; other errors go on
            // to the caller.
            if (!error.hasMessageId(XFAError::malformedValue)
                && !error.hasMessageId(XFAError::invalidValue))
                throw;
            error.severity = xfaWarning;
            AppendXMLLocation(*xml_, error);
            logError(error);
            xml->setCachedValue(defaultValue); // it is told once
        }
    }
    return static_cast<XFAAttributeImpl*>(xml->getCachedValue().get());
}

std::int32_t XFANodeImpl::getInteger(XFATag tag)
{
    return requireType<XFAIntImpl>(getAttribute(tag))->getValue();
}

xqMeasurement XFANodeImpl::getMeasurement(XFATag tag)
{
    return requireType<XFAMeasurementImpl>(getAttribute(tag))->getMeasurement();
}

XFAEnumValue XFANodeImpl::getEnumValue(XFATag tag)
{
    return requireType<XFAEnumImpl>(getAttribute(tag))->getValue();
}

XFAEnumValue XFANodeImpl::getEnumByName(const xqString& name)
{
    return getEnumValue(requireTag(name, XFAError::noSuchProperty));
}

// Null removes the attribute and returns before the checks below, so it also works for an id that
// is already set.
void XFANodeImpl::setAttribute(const XFAAttribute& given, XFATag tag)
{
    // Listeners run during the change and may drop the last other reference to this node.
    const XFANode held(this);
    const xqAtom name = getTagName(tag);
    if (!given) {
        removeXMLAttribute(name);
        makeNonDefault();
        return;
    }
    // A specified id can't be overwritten directly; replaceID takes the old XML attribute out
    // first.
    if (tag == XFATag::id && isPropertySpecified(tag))
        ThrowXFAError(XFAError::propertyAlreadySet, {name.view()});
    // The check may itself throw for a version that is fatally too new, or add a warning to the
    // model and still accept the value.
    if (!getXMLElement() || !isValidAttribute(tag, XFAReport::yes, given.get()))
        ThrowXFAError(XFAError::propertyNotSettable, {getClassName().view(), name.view()});

    const XFAAttribute defaultValue = getDefaultAttribute(tag);
    // A string "3" given to an integer attribute is parsed by the integer default. Text that
    // doesn't parse throws here, before the XML has been touched.
    const XFAAttribute value
        = isOfSameType(*given, *defaultValue) ? given : defaultValue->newValue(given->toString());
    const xqAtom text = InternAtom(value->toString());
    // An empty text is worth writing only where it has to hide a prototype's.
    const bool isWritten
        = !text.isEmpty() || (value->isKindOf(XFAStringImpl::classId) && isPropertySpecified(tag));
    // Listeners may have changed it again by now.
    if (const xqAttr xml = setXMLAttribute(name, isWritten ? text : xqAtom());
        xml && xml->getValueAtom() == text)
        xml->setCachedValue(value);
    makeNonDefault();
}

XFAPropertyType XFANodeImpl::getPropertyType(XFATag tag)
{
    if (getTag() == XFATag::node)
        return XFAPropertyType::attribute;
    if (!getModel())
        return XFAPropertyType::invalid;
    // Child relations are asked before attributes, so a tag known as both counts as a child.
    if (const XFAChildReln* relation = getChildRelation(tag))
        return relation->getPropertyType();
    return getNodeSchema().findAttribute(tag) ? XFAPropertyType::attribute
                                              : XFAPropertyType::invalid;
}

bool XFANodeImpl::isValidAttribute(XFATag tag, XFAReport report, const XFAAttributeImpl* value)
{
    if (takesAnyAttribute(getTag()))
        return true;
    XFAModelImpl* model = getModel();
    const XFAAttributeInfo* info = model ? getNodeSchema().findAttribute(tag) : nullptr;
    if (!info)
        return false;

    // A keyword may be newer than the attribute that holds it, so for enumerations the version of
    // the given keyword is judged. Without a value, the attribute's own version counts.
    const bool isKeyword = value && info->defaultValue->isKindOf(XFAEnumImpl::classId);
    const XFASince since = isKeyword
        ? requireType<XFAEnumImpl>(info->defaultValue->newValue(value->toString()))->getSince()
        : info->since;
    const XFAVersionVerdict verdict = model->judgeVersion(since, report);
    if (verdict == XFAVersionVerdict::allowed)
        return true;
    if (report == XFAReport::yes) {
        const std::string_view name = getTagName(tag).view();
        const xqExFull error = isKeyword ? MakeXFAError(XFAError::valueNotInVersion,
                                   {value->toString(), name, getClassName().view()}, xfaWarning)
                                         : MakeXFAError(XFAError::attributeNotInVersion,
                                             {name, getClassName().view()}, xfaWarning);
        if (verdict == XFAVersionVerdict::fatal)
            throw error;
        model->addError(error);
    }
    // Reached when the version is too new. Outside loading, a verdict short of fatal still lets
    // the attribute through; while the model loads it is refused.
    return verdict != XFAVersionVerdict::fatal && !model->isLoading();
}

const XFASchema& XFANodeImpl::requireSchema() const
{
    if (!requireModel().getSchema())
        ThrowEngineError(EngineError::internal);
    return *getModel()->getSchema();
}

XFAAttribute XFANodeImpl::createAttributeValue(XFATag tag, const xqString& text)
{
    return takesAnyAttribute(getTag()) ? XFAStringImpl::fromText(text)
                                       : requireSchema().newAttribute(tag, text, getTag());
}

XFAAttribute XFANodeImpl::getDefaultAttribute(XFATag tag)
{
    return takesAnyAttribute(getTag()) ? emptyString()
                                       : requireSchema().getDefaultAttribute(tag, getTag());
}

void XFANodeImpl::logInvalidValue(const xqString& propertyName, const xqString& value)
{
    logError(MakeXFAError(XFAError::invalidPropertyValue,
        {value, propertyName, getClassName().view(), getName().view()}, xfaWarning));
}

void XFANodeImpl::logInvalidValueByTag(XFATag tag, const xqString& value)
{
    logInvalidValue(getTagName(tag), value);
}
