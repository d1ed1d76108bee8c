/*
 * Answers the layout's questions about a master page: its size, its content areas and what is
 * drawn on it. Sizes come from the "medium", which states a short and a long edge, and the
 * orientation decides which of them is the width.
 */
#include "forms/xfa/template/containers/page_area.h"

// One that was only read is none.
XFANodeImpl* XFAPageAreaImpl::peekMedium()
{
    return isPropertySpecified(XFATag::medium) ? peekElement(XFATag::medium) : nullptr;
}

XFAOrientation XFAPageAreaImpl::getOrientation()
{
    XFANodeImpl* medium = peekMedium();
    return medium ? medium->getEnum<XFAOrientation>(XFATag::orientation) : XFAOrientation::portrait;
}

// The long edge is the width in landscape and the height in portrait. For edges of 210 and 297 mm,
// portrait gives a width of 210 and a height of 297 mm, and landscape the reverse.
xqMeasurement XFAPageAreaImpl::getEdge(XFAOrientation whereItIsLong)
{
    XFANodeImpl* medium = peekMedium();
    if (!medium)
        return {};
    return medium->getMeasurement(
        getOrientation() == whereItIsLong ? XFATag::long_ : XFATag::short_);
}

xqMeasurement XFAPageAreaImpl::getWidth()
{
    return getEdge(XFAOrientation::landscape);
}

xqMeasurement XFAPageAreaImpl::getHeight()
{
    return getEdge(XFAOrientation::portrait);
}

// Two pages without a medium don't count as the same.
bool XFAPageAreaImpl::hasSameMedium(XFAPageAreaImpl* other)
{
    XFANodeImpl* own = peekMedium();
    XFANodeImpl* others = other ? other->peekMedium() : nullptr;
    return own && others && own->getText(XFATag::stock) == others->getText(XFATag::stock)
        && own->getMeasurement(XFATag::short_) == others->getMeasurement(XFATag::short_)
        && own->getMeasurement(XFATag::long_) == others->getMeasurement(XFATag::long_);
}

std::size_t XFAPageAreaImpl::getContentAreaCount()
{
    return countChildren("contentArea"_xa, XFABy::className);
}

XFAContentAreaImpl* XFAPageAreaImpl::getContentArea(std::int64_t index)
{
    // A negative index must be caught before the cast, which would make a huge number of it.
    return castObject<XFAContentAreaImpl>(
        index < 0 ? nullptr : getChildByTag(XFATag::contentArea, static_cast<std::size_t>(index)));
}

// The child may be of any kind, but must be this page's own.
XFAContentAreaImpl* XFAPageAreaImpl::getNextContentArea(const XFANodeImpl* child)
{
    if (!child || child->getParent() != this)
        return nullptr;
    XFANodeImpl* next = child->getNextSibling();
    while (next && next->getTag() != XFATag::contentArea)
        next = next->getNextSibling();
    return castObject<XFAContentAreaImpl>(next);
}

XFATreeList XFAPageAreaImpl::getPageContent()
{
    const auto content = makeRef<XFATreeListImpl>();
    // The tags form the outer loop, so children are grouped by kind and keep their document order
    // within each.
    for (const XFATag tag :
        {XFATag::area, XFATag::draw, XFATag::field, XFATag::subform, XFATag::exclGroup})
        for (XFANodeImpl* child : children())
            if (child->getTag() == tag)
                content->append(child);
    return content;
}

// A page's own w and h default to zero; they aren't taken from the medium.
XFAAttribute XFAPageAreaImpl::getDefaultAttribute(XFATag tag)
{
    static const XFAAttribute zero = XFAMeasurementImpl::fromText(xqString::getZero());
    return tag == XFATag::h || tag == XFATag::w ? zero : XFAContainerImpl::getDefaultAttribute(tag);
}
