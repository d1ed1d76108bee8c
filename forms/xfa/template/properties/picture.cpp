/*
 * Formats and parses values by the pattern that a picture element holds as its text. Both
 * directions read the pattern afresh and let isForText choose between the rules for text and the
 * general ones, so a value is parsed by the same kind of rule that formatted it. Scripts reach the
 * pattern through getPattern and setPattern.
 */
#include "forms/xfa/template/properties/picture.h"

#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

xqPicture::Result resultOf(const xqPicture::Text& text)
{
    return {text.value_or(xqString::getEmpty()), text.has_value()};
}

}

xqString XFAPictureImpl::getPattern()
{
    return GetXFANodeText(*this);
}

// The node is held because setting the text and telling the peers may run code that drops the last
// other reference to it. Peers are told after the text has changed, so they read the new pattern.
void XFAPictureImpl::setPattern(const xqString& pattern)
{
    if (pattern.isEmpty())
        return;
    const XFANode held(this);
    castObject<XFATextNodeImpl>(getElement(XFATag::hashText))->setValue(pattern, {false});
    notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), this);
}

// Climbs to the nearest field, however deep the picture lies in it. Outside a field, as in a draw,
// the answer is false.
bool XFAPictureImpl::isForText(const xqString& pattern)
{
    XFANodeImpl* field = getParent();
    while (field && field->getTag() != XFATag::field)
        field = field->getParent();
    return field && !pattern.isEmpty()
        && field->peekElementOrDefault(XFATag::value)->peekOneOfChildOrDefault()->getTag()
        == XFATag::text
        && xqPicture::isText(pattern);
}

xqPicture::Result XFAPictureImpl::formatValue(
    const xqString& value, const xqLocaleFallbackList& locale)
{
    const xqString pattern = getPattern();
    if (pattern.isEmpty())
        return {value, true};
    if (isForText(pattern))
        return resultOf(xqPicture::formatText(value, pattern, locale));
    try {
        return xqPicture::format(locale, value, pattern);
    } catch (const xqExFull&) { // scripts may set any: the value is shown as it is
        return {xqString::getEmpty()};
    }
}

xqPicture::Result XFAPictureImpl::parseValue(
    const xqString& text, const xqLocaleFallbackList& locale)
{
    const xqString pattern = getPattern();
    return isForText(pattern) ? resultOf(xqPicture::parseText(text, pattern, locale))
                              : xqPicture::parse(locale, text, pattern);
}

// "DD.MM.YY" becomes "DD.MM.YYYY". A pattern that has "YYYY" is left alone, as replacing each "YY"
// in it would double the year to eight letters.
xqString WithWholeYear(xqString pattern)
{
    return pattern.view().find("YYYY") != std::string_view::npos ? pattern
                                                                 : pattern.replaceAll("YY", "YYYY");
}

const XFAScriptClass& XFAPictureImpl::scriptClass()
{
    const auto value
        = XFAScript::property<&XFAPictureImpl::getPattern, &XFAPictureImpl::setPattern>;
    static const XFAScriptClass pictureClass{"picture", &XFANodeImpl::scriptClass(),
        {value("value", {21, 9}, IsScriptAccessAllowed),
            value("", {21, 9}, IsScriptAccessAllowed)}};
    return pictureClass;
}
