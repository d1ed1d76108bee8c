/*
 * Keeps a typed value as the text of a child node and tells null from empty. Reading asks isNull
 * first and then looks for the text. Writing goes through setValue and setNull, which call each
 * other: a null string goes to setNull, which stores an empty text and then marks the element as
 * nil. The kinds differ mainly in hasSameValue and getShownText, on which isSameValue and toString
 * rest.
 */
#include "forms/xfa/template/content/content.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/template/content/content_members.h"
#include "forms/xfa/template/content/items.h"

namespace {

xqAttrImpl* findNil(const XFANodeImpl& node)
{
    return node.getXMLElement() ? node.getXMLElement()->getNilAttribute() : nullptr;
}

// A pointer to setNull would lose the default of its second parameter, so the script property
// needs this function with one.
void setIsNull(XFAContentImpl& content, bool isNull)
{
    content.setNull(isNull);
}

template <class Content> void setTextValue(Content& content, const xqString& text)
{
    content.setValue(text);
}

xqString getLimitedText(XFATextImpl& text)
{
    return text.getText();
}

}

bool IsSameXFAText(const xqString& a, const xqString& b)
{
    // Compares the null state by itself, so null and "" differ whatever the operator makes of
    // them.
    return a.isNull() == b.isNull() && a == b;
}

xqString LimitXFAText(const xqString& text, std::int32_t limit)
{
    // A text never has more characters than units, so one this short needs no counting.
    if (limit < 1 || text.length() <= static_cast<std::size_t>(limit))
        return text;
    std::size_t end = 0;
    // Steps by whole characters, so none that takes several units is cut in half. For "abcde" and
    // a limit of 3, end goes to 1, 2 and 3, which gives "abc".
    while (limit-- > 0 && end < text.length())
        text.nextCodePoint(end);
    return text.substring(0, end);
}

XFAContentImpl::XFAContentImpl(const XFANodeInit& init)
    : XFAProtoableNodeImpl(init)
{
    setIsContentNode();
}

bool XFAContentImpl::isNull()
{
    // Where the attribute is present, it decides alone: with "false", even an element without text
    // is not null.
    if (const xqAttrImpl* nil = findNil(*this))
        return nil->getValueAtom() == "true"_xa;
    auto* text = castObject<XFATextNodeImpl>(getFirstChild());
    // An empty default text that nobody stored counts as no child. Otherwise a mere read that
    // makes the node would turn null into empty.
    const bool wasOnlyRead = text && !wasStored_ && text->isDefault() && text->getValue().isEmpty();
    if (hasChildren() && !wasOnlyRead)
        return false;
    // With nothing here, the prototypes are asked in turn, and the value is null if none of them
    // has any content.
    return !getProto() || getProto()->isNull();
}

xqString XFAContentImpl::getValue()
{
    // The null test must come first, since setNull leaves an empty text node beside the nil
    // attribute.
    const auto* text
        = isNull() ? nullptr : castObject<XFATextNodeImpl>(peekElement(XFATag::hashText));
    return text ? text->getValue() : xqString();
}

void XFAContentImpl::removeNil()
{
    if (xqAttrImpl* nil = findNil(*this))
        getXMLElement()->removeAttributeNode(nil);
}

void XFAContentImpl::setValue(const xqString& text, XFAStoring how)
{
    // This can't go round for ever: setNull comes back with the empty string, not the null one.
    if (text.isNull())
        return setNull(true, how);
    const XFANode held(this);
    if (getModel())
        getModel()->contentWillChange(*this);
    // If the attribute stayed, isNull would go on answering from it and hide the new text.
    removeNil();
    XFANode kept = getChildByTag(XFATag::hashText, 0);
    // One text node is reused and all else goes. A text alone gives 1 > 1, so nothing is copied; a
    // text and another child give 2 > 1. The loop runs over a snapshot and checks the parent
    // again, because removing changes the list.
    if (getChildCount() > (kept ? 1 : 0))
        for (const XFANode& child : children().snapshot())
            if (child != kept && child->getParent() == this)
                child->remove();
    if (!kept)
        kept = createDefaultChild(XFATag::hashText, 0);
    static_cast<XFATextNodeImpl&>(*kept).setValue(text, {false, how.keepsDefault});
    wasStored_ = true;
    // The list of items hears of the change even when the peers are not to be notified.
    if (auto* items = castObject<XFAItemsImpl>(getParent()))
        items->noteItemChanged(this);
    if (how.notifies)
        notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
}

void XFAContentImpl::setValueChecked(const xqString& text, XFARaw, XFAStoring how)
{
    setValue(text, how);
}

void XFAContentImpl::setNull(bool wantsNull, XFAStoring how)
{
    // No change means no write and no notification.
    if (isNull() == wantsNull)
        return;
    const XFANode held(this);
    // Stored without notifying, so that peers hear once, after the attribute is set. It has to
    // precede setNil, because setValue removes that attribute.
    if (wantsNull)
        setValue(xqString::getEmpty(), {false, how.keepsDefault});
    if (!getXMLElement())
        ThrowEngineError(EngineError::internal);
    // Writes "false" rather than removing the attribute, so that an element without text becomes
    // empty and not null.
    getXMLElement()->setNil(wantsNull ? "true"_xa : "false"_xa);
    if (!how.keepsDefault)
        makeNonDefault();
    if (how.notifies)
        notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
}

bool XFAContentImpl::isEmptyValue()
{
    return isNull() || (!findNil(*this) && getValue().isEmpty());
}

// What a file says of itself, and what is only read, changes nothing.
void XFAContentImpl::noteChildrenChanged(XFANodeImpl& child)
{
    // A real child that comes or goes settles that the element has content of its own, so the nil
    // mark no longer holds.
    if (!child.isDefault() && !(getModel() && getModel()->isLoading()))
        removeNil();
}

// Before the child comes, since its listeners will ask for the value.
void XFAContentImpl::appendChildImpl(XFANodeImpl& child, XFAValidate validate)
{
    // The checks come before the nil attribute is touched, so a child that makes them throw leaves
    // the value as it was.
    checkPlace(child);
    if (validate == XFAValidate::yes)
        checkChildAllowed(child.getTag(), XFAError::cannotContain);
    noteChildrenChanged(child);
    XFAProtoableNodeImpl::appendChildImpl(child, XFAValidate::no);
}

void XFAContentImpl::insertChildImpl(XFANodeImpl& child, XFANodeImpl& before, XFAValidate validate)
{
    // Both are used again after the insert, when other references may be gone.
    const XFANode held[] = {this, &child};
    XFAProtoableNodeImpl::insertChildImpl(child, before, validate);
    noteChildrenChanged(child);
}

void XFAContentImpl::noteChildRemoved(XFANodeImpl& child)
{
    XFAProtoableNodeImpl::noteChildRemoved(child);
    noteChildrenChanged(child);
}

bool XFAContentImpl::isSameValue(XFAContentImpl& other)
{
    // Comparing the tags first is what lets each hasSameValue cast the other to its own class.
    return getTag() == other.getTag() && isNull() == other.isNull() && hasSameValue(other);
}

bool XFAContentImpl::hasSameValue(XFAContentImpl& other)
{
    return IsSameXFAText(getValue(), other.getValue());
}

bool XFAContentImpl::valuesEqual(XFAContentImpl& other)
{
    // Compares what toString shows, so a text "0" equals a boolean whose text is empty.
    return (isNull() && other.isNull()) || IsSameXFAText(toString(), other.toString());
}

bool XFAContentImpl::isAttributeEquivalent(XFANodeImpl& other, XFATag tag)
{
    // In a form, a differing content type doesn't matter while neither side has a value.
    if (auto* content = castObject<XFAContentImpl>(&other); tag == XFATag::contentType && content
        && requireModel().getTag() == XFATag::form && isEmptyValue() && content->isEmptyValue())
        return true;
    return XFAProtoableNodeImpl::isAttributeEquivalent(other, tag);
}

void XFAContentImpl::logUnreadable(const xqString& text)
{
    requireModel().addError(
        MakeXFAError(XFAError::valueReplaced, {text, getSOMExpression(), "0"}, xfaWarning));
}

const XFAScriptClass& XFAContentImpl::scriptClass()
{
    static const XFAScriptClass contentClass{"content", &XFANodeImpl::scriptClass(),
        {XFAScript::property<&XFAContentImpl::isNull, setIsNull>("isNull", {10, 9})}};
    return contentClass;
}

xqString XFATextImpl::getText()
{
    // The texts of a source set have no limit.
    return LimitXFAText(
        getValue(), isValidAttribute(XFATag::maxChars) ? getInteger(XFATag::maxChars) : 0);
}

bool XFATextImpl::hasSameValue(XFAContentImpl& other)
{
    // Each side is cut to its own limit: with "maxChars" 3 on both, "abcd" and "abce" are the
    // same.
    return IsSameXFAText(getText(), static_cast<XFATextImpl&>(other).getText());
}

const XFAScriptClass& XFATextImpl::scriptClass()
{
    return GetContentScriptClass<getLimitedText, setTextValue<XFATextImpl>>("text");
}

bool XFABooleanImpl::isInvalid()
{
    const xqString text = getValue();
    return !text.isEmpty() && text != "0" && text != "1";
}

bool XFABooleanImpl::getBoolean()
{
    // "true" is such a text: it is logged at each read and gives false, while the stored text
    // stays. An empty text gives false without a log.
    if (isInvalid())
        logUnreadable(getValue());
    return getValue() == "1";
}

void XFABooleanImpl::setBoolean(bool isTrue)
{
    setValue(isTrue ? xqString::getOne() : xqString::getZero());
}

xqString XFABooleanImpl::getShownText()
{
    return getBoolean() ? xqString::getOne() : xqString::getZero();
}

bool XFABooleanImpl::hasSameValue(XFAContentImpl& other)
{
    // Compares the meaning, so an empty text and "0" are the same.
    return getBoolean() == static_cast<XFABooleanImpl&>(other).getBoolean();
}

const XFAScriptClass& XFABooleanImpl::scriptClass()
{
    return GetContentScriptClass<&XFABooleanImpl::getBoolean, &XFABooleanImpl::setBoolean>(
        "boolean");
}

template <xqClassId id> const XFAScriptClass& XFAMomentImpl<id>::getScriptClass() const
{
    // GetContentScriptClass keeps one static class for each pair of getter and setter. The setter
    // differs by id here; with a shared one, all three kinds would get the name of the first.
    return GetContentScriptClass<&XFAContentImpl::getValue, setTextValue<XFAMomentImpl>>(
        getClassName().c_str());
}

// The header declares these extern, and getScriptClass is defined only here, so a new kind needs a
// line in both places.
template class XFAMomentImpl<29334>;
template class XFAMomentImpl<29335>;
template class XFAMomentImpl<29347>;
