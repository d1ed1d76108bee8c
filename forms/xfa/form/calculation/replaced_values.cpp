#include "forms/xfa/form/calculation/replaced_values.h"

#include "forms/engine/base/number_text.h"
#include "forms/xfa/template/containers/excl_group.h"

#include <algorithm>

static XFAReplacedValues* latest = nullptr;

XFAReplacedValues::XFAReplacedValues()
    : outer_(std::exchange(latest, this))
{
}

XFAReplacedValues::~XFAReplacedValues()
{
    latest = outer_;
}

bool XFAReplacedValues::Value::isLost() const
{
    const xqString now = GetXFARawValueText(*field);
    return !text.isEmpty() && now != text
        && ParseEngineNumber(now, true) != ParseEngineNumber(text, true);
}

void XFAReplacedValues::note(XFANodeImpl& field, const xqString& text)
{
    if (!latest)
        return;
    XFANodeImpl* calculate = field.peekElement(XFATag::calculate);
    const auto mode
        = calculate ? calculate->getEnum<XFAOverride>(XFATag::override) : XFAOverride::ignore;
    const bool isNoted = std::ranges::any_of(
        latest->values_, [&](const Value& value) { return value.field.get() == &field; });
    if ((mode == XFAOverride::warning || mode == XFAOverride::disabled) && !isNoted)
        latest->values_.push_back({&field, text});
}
