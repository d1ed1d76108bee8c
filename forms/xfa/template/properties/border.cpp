/*
 * Supplies the edges and corners that a border or rectangle lacks, and hides borders and fills
 * that are mere defaults. A missing side is cloned from an earlier one and recorded in copies_,
 * and each notification then goes through that record, so that a copy somebody writes to becomes a
 * real, saved side.
 */
#include "forms/xfa/template/properties/border.h"

#include "forms/xfa/dom/model/model.h"

namespace {

bool isSide(XFATag tag)
{
    return tag == XFATag::edge || tag == XFATag::corner;
}

XFAAttribute hiddenIfDefault(XFAProtoableNodeImpl& node, XFATag tag)
{
    if (tag == XFATag::presence && node.isDefault(XFAInherit::yes))
        return XFAEnumImpl::of(XFAPresence::hidden);
    // The qualified call is needed: a virtual one would come back to the override that called
    // this, without end.
    return node.XFAProtoableNodeImpl::getDefaultAttribute(tag);
}

}

// A copy that the prototype made to be read is of the prototype's sides, and not of this one's.
XFANodeImpl* XFAOutlineImpl::readElement(
    XFATag tag, std::size_t occurrence, XFARead read, XFACheck check)
{
    if (isSide(tag) && hasProto() && !isPropertySpecified(tag, XFAInherit::yes, occurrence))
        return XFANodeImpl::readElement(tag, occurrence, read, check);
    return XFAProtoableNodeImpl::readElement(tag, occurrence, read, check);
}

XFANode XFAOutlineImpl::createChildNode(XFATag tag, std::size_t occurrence, Attach attach)
{
    if (!isSide(tag) || occurrence == 0)
        return XFAProtoableNodeImpl::createChildNode(tag, occurrence, attach);
    // Past the fourth side there is nothing to make, unless the document has the old scripting
    // behaviour.
    if (occurrence > 3 && !hasCompatibilityFlag(XFACompatibilityFlag::v27Scripting))
        return nullptr;
    // Counted from 0, sides 1 and 2 copy side 0, and side 3 copies side 1, its opposite.
    const std::size_t original = occurrence >= 3 ? 1 : 0;
    if (attach == Attach::yes) {
        // Asks for the side before this one first, so that the sides come into being in order: for
        // side 3, side 2 is there before side 1 is copied.
        getElement(tag, std::min<std::size_t>(occurrence, 3) - 1);
        return copies_.copy(*getElement(tag, original), *this);
    }
    // Without attaching, the tree must stay as it is, so this only peeks, falls back to the first
    // side, and leaves the clone out of copies_.
    XFANodeImpl* side = peekElement(tag, original);
    if (!side)
        side = peekElement(tag, 0);
    return side ? side->clone(XFADepth::deep)
                : XFAProtoableNodeImpl::createChildNode(tag, 0, attach);
}

void XFAOutlineImpl::notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    // Settles the copies before the base class passes the event on.
    copies_.keepWritten(event, object);
    XFAProtoableNodeImpl::notifyPeers(event, argument, object);
}

XFAAttribute XFABorderImpl::getDefaultAttribute(XFATag tag)
{
    return hiddenIfDefault(*this, tag);
}

bool XFABorderImpl::isProtoRestricted(XFATag tag)
{
    return tag == XFATag::presence || XFAProtoableNodeImpl::isProtoRestricted(tag);
}

XFAAttribute XFAFillImpl::getDefaultAttribute(XFATag tag)
{
    return hiddenIfDefault(*this, tag);
}

bool XFAFillImpl::isProtoRestricted(XFATag tag)
{
    return tag == XFATag::presence || XFAProtoableNodeImpl::isProtoRestricted(tag);
}
