/*
 * Lets scripts read and write the content of a draw as text, and tells whether its width may
 * follow that content. Both start from the value's content element, whose tag decides how it is
 * converted or whether it is refused.
 */
#include "forms/xfa/template/containers/draw.h"

#include "forms/engine/base/number_text.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"

// Missing and null content both become the tag none and so end in the empty default. This also
// guarantees that the casts in the cases see an existing object of the matching tag.
xqString XFADrawImpl::getRawValue()
{
    auto* content = castObject<XFAContentImpl>(PeekXFAValueContent(*this));
    switch (content && !content->isNull() ? content->getTag() : XFATag::none) {
    case XFATag::text:
        return static_cast<XFATextImpl*>(content)->getText();
    case XFATag::exData:
        return static_cast<XFAExDataImpl*>(content)->getValueText();
    case XFATag::decimal:
        return FormatEngineNumber(8, false, static_cast<XFADecimalImpl*>(content)->getNumber());
    case XFATag::date:
    case XFATag::dateTime:
    case XFATag::time:
    case XFATag::integer:
    case XFATag::float_:
        return content->toString();
    default:
        return xqString::getEmpty();
    }
}

void XFADrawImpl::setRawValue(const xqString& text)
{
    XFANodeImpl& content = GetXFAValueContent(*this);
    // Must come before the cast below, which is valid for content nodes only.
    if (!content.isContentNode() || content.getTag() == XFATag::boolean)
        ThrowXFAError(XFAError::notApplicable, {"setRawValue", content.getClassName().view()});
    static_cast<XFAContentImpl&>(content).setFromText(text);
}

// Content that is no content node, such as a shape, stops growth first. After that only a
// choiceList or exObject widget prevents it; having no widget doesn't.
bool XFADrawImpl::canGrowWidth()
{
    if (const XFANodeImpl* content = PeekXFAValueContent(*this);
        content && !content->isContentNode())
        return false;
    const XFANodeImpl* widget = PeekXFAWidget(*this);
    return !widget
        || (widget->getTag() != XFATag::choiceList && widget->getTag() != XFATag::exObject);
}

const XFAScriptClass& XFADrawImpl::scriptClass()
{
    static const XFAScriptClass drawClass{"draw", &XFAContainerImpl::scriptClass(),
        {XFAScript::property<&XFADrawImpl::getRawValue, &XFADrawImpl::setRawValue>(
            "rawValue", {21})}};
    return drawClass;
}
