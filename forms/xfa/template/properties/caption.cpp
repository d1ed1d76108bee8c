/*
 * Gives captions the font of their owner and works out whether a container may be split when its
 * "keep" doesn't say. A font that is read through a caption is copied into it as a default, and
 * notifyPeers() turns that copy into a font of its own once it is written to.
 */
#include "forms/xfa/template/properties/caption.h"

namespace {

bool maySplit(XFANodeImpl& container)
{
    // Of all containers only fields and subforms can be split, and subforms not when they are
    // positioned or laid out as a row.
    if (container.getTag() != XFATag::subform)
        return container.getTag() == XFATag::field;
    using enum XFALayoutStrategy;
    const auto layout = container.getEnum<XFALayoutStrategy>(XFATag::layout);
    return layout != position && layout != row && layout != rlRow;
}

}

XFANodeImpl* XFACaptionImpl::readElement(
    XFATag tag, std::size_t occurrence, XFARead read, XFACheck check)
{
    XFANodeImpl* owner = getParent();
    // The owner is asked only if it can have a font and the caption has none, neither as a child
    // nor through its prototype.
    if (tag != XFATag::font || !owner || owner->getPropertyType(tag) != XFAPropertyType::element
        || getChildByTag(tag, occurrence) || isPropertySpecified(tag, XFAInherit::yes, occurrence))
        return XFAProtoableNodeImpl::readElement(tag, occurrence, read, check);
    XFANodeImpl* font = owner->readElement(tag, occurrence, read, check);
    // For other kinds of read this is the owner's own font, whose parent is not the caption.
    if (read != XFARead::get)
        return font;
    const DocumentChangeGuard guard(*this);
    return copies_.copy(*font, *this).get();
}

void XFACaptionImpl::notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    copies_.keepWritten(event, object);
    XFAProtoableNodeImpl::notifyPeers(event, argument, object);
}

XFAAttribute XFAKeepImpl::getDefaultAttribute(XFATag tag)
{
    if (tag != XFATag::intact)
        return XFAProtoableNodeImpl::getDefaultAttribute(tag);
    // A "keep" without a parent counts as one whose container can't be split.
    return XFAEnumImpl::of(
        getParent() && maySplit(*getParent()) ? XFAKeepWith::none : XFAKeepWith::contentArea);
}

XFAKeepWith XFAKeepImpl::getIntact(XFANodeImpl& container)
{
    // Peeks, so that asking about a container doesn't give it a "keep".
    if (XFANodeImpl* const keep = container.peekElement(XFATag::keep))
        return keep->getEnum<XFAKeepWith>(XFATag::intact);
    return maySplit(container) ? XFAKeepWith::none : XFAKeepWith::contentArea;
}
