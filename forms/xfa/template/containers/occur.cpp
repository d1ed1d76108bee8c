/*
 * Fills in and corrects the numbers of an "occur" whenever they are read. Reading min needs no
 * other number, max needs only min, and initial may need both, so the nested readings come to an
 * end; a new dependency must keep that order.
 */
#include "forms/xfa/template/containers/occur.h"

// A min of 3 alone makes initial and max 3 too.
XFAAttribute XFAOccurImpl::getDefaultAttribute(XFATag tag)
{
    const XFATag parent = getParent() ? getParent()->getTag() : XFATag::none;
    const bool isOfPage = parent == XFATag::pageArea || parent == XFATag::pageSet;
    if (isOfPage && (tag == XFATag::min || tag == XFATag::max))
        return makeRef<XFAIntImpl>(tag == XFATag::min ? 0 : unlimited);
    if (tag == XFATag::initial || (tag == XFATag::max && getMin() >= 1))
        return getAttribute(XFATag::min);
    return XFAProtoableNodeImpl::getDefaultAttribute(tag);
}

// With min 2 and max 5, an initial of 1 becomes 2 and one of 7 becomes 5. A max of -1 is
// unlimited, not too small.
XFAAttribute XFAOccurImpl::findCorrection(XFATag tag, std::int32_t value)
{
    if (tag == XFATag::min)
        return value < 0 ? getDefaultAttribute(tag) : nullptr;
    if (tag == XFATag::max)
        return value < getMin() && value != unlimited ? getAttribute(XFATag::min) : nullptr;
    if (isPropertySpecified(XFATag::min) && value < getMin())
        return getAttribute(XFATag::min);
    if (isPropertySpecified(XFATag::max))
        if (const std::int32_t max = getMax(); max != unlimited && value > max)
            return makeRef<XFAIntImpl>(max);
    return nullptr;
}

XFAAttribute XFAOccurImpl::readAttribute(XFATag tag, XFARead read, XFACheck check)
{
    const XFAAttribute value = XFAProtoableNodeImpl::readAttribute(tag, read, check);
    const auto* number = castObject<XFAIntImpl>(value.get());
    const XFAAttribute correction = number ? findCorrection(tag, number->getValue()) : nullptr;
    if (!correction)
        return value;
    logInvalidValueByTag(tag, value->toString());
    return correction;
}
