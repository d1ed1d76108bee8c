/*
 * Remembers that a piece needs a new layout once a field or draw it listens to reports a change
 * that can show. The mark stays until clearDirty, and isDirty adds it to what the base class
 * finds.
 */
#include "forms/xfa/layout/nodes/form_layout_node.h"

#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/queries/node_paths.h"

#include <algorithm>
#include <array>

namespace {

// Changes of these don't show.
constexpr std::array unseenElements{XFATag::signature, XFATag::validate, XFATag::calculate,
    XFATag::assist, XFATag::bind, XFATag::desc, XFATag::traversal, XFATag::event};
constexpr std::array<std::string_view, 4> unseenAttributes{"access", "x", "y", "anchorType"};

}

bool XFAFormLayoutNodeImpl::isDirty(bool deep) const
{
    return needsLayout_ || XFALayoutNodeImpl::isDirty(deep);
}

void XFAFormLayoutNodeImpl::clearDirty(bool deep)
{
    needsLayout_ = false;
    XFALayoutNodeImpl::clearDirty(deep);
}

void XFAFormLayoutNodeImpl::peerNotify(
    xqPeerImpl& source, std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    const bool isFieldOrDraw = source.isKindOf(classField) || source.isKindOf(classDraw);
    const auto* const changed = castObject<XFAObjectImpl>(object);
    // Once set, the mark survives later changes that don't show. Only the changed object's own tag
    // is compared, not those above it, and a notification without an object is judged by its event
    // and argument alone.
    needsLayout_ = needsLayout_
        || (isFieldOrDraw && event != XFANotification::parentChanged
            && !(changed && std::ranges::count(unseenElements, changed->getTag()))
            && !std::ranges::count(unseenAttributes, argument.view()));
}
