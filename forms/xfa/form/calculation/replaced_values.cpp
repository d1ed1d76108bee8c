/*
 * Keeps, for the innermost living object, the text that a field had before its first calculation;
 * the objects nest like a stack and must end in reverse order.
 */
#include "forms/xfa/form/calculation/replaced_values.h"

#include "forms/engine/base/number_text.h"
#include "forms/xfa/template/containers/excl_group.h"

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
    // Another text that parses to the same number is no loss.
    const xqString now = GetXFARawValueText(*field);
    return !text.isEmpty() && now != text
        && ParseEngineNumber(now, true) != ParseEngineNumber(text, true);
}

void XFAReplacedValues::note(XFANodeImpl& field, const xqString& text)
{
    // A second note for a field would hold a calculated text, so the first one stays.
    if (!latest || !latest->noted_.insert(&field).second)
        return;
    latest->all_.push_back({&field, text});
    XFANodeImpl* calculate = field.peekElement(XFATag::calculate);
    const auto mode
        = calculate ? calculate->getEnum<XFAOverride>(XFATag::override) : XFAOverride::ignore;
    if (mode == XFAOverride::warning || mode == XFAOverride::disabled)
        latest->values_.push_back({&field, text});
}
