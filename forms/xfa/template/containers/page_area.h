#pragma once

#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/template/containers/container.h"

// "contentArea": where the form's content flows on a page.
class XFAContentAreaImpl final : public XFAContainerImpl {
public:
    XFA_CLASS_ID(31894, XFAContainerImpl)

    using XFAContainerImpl::XFAContainerImpl;

    xqMeasurement getHeight() { return getMeasurement(XFATag::h); }
};

// "pageArea": a master page. Without a "medium" it is upright and has no size.
class XFAPageAreaImpl final : public XFAContainerImpl {
public:
    XFA_CLASS_ID(31863, XFAContainerImpl)

    using XFAContainerImpl::XFAContainerImpl;

    XFAOrientation getOrientation();
    xqMeasurement getWidth();
    xqMeasurement getHeight();
    bool hasSameMedium(XFAPageAreaImpl* other); // whichever way each is turned

    // Null where there is none.
    std::size_t getContentAreaCount();
    XFAContentAreaImpl* getContentArea(std::int64_t index);
    XFAContentAreaImpl* getNextContentArea(const XFANodeImpl* child);
    // What stands on each of its pages: areas, draws, fields, subforms, then exclusion groups.
    XFATreeList getPageContent();

    XFAAttribute getDefaultAttribute(XFATag tag) override;

private:
    XFANodeImpl* peekMedium();
    xqMeasurement getEdge(XFAOrientation whereItIsLong);
};

class XFAPageSetImpl final : public XFAContainerImpl {
public:
    XFA_CLASS_ID(31883, XFAContainerImpl)

    using XFAContainerImpl::XFAContainerImpl;
};
