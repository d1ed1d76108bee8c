/*
 * Gives the layout node, hit test and hidden object classes fixed answers: questions return false,
 * null or an empty value whatever the node, and the methods without a result leave all state as it
 * is. The one part with an effect is the constructor of XFAZazoFormLayoutNodeImpl, which keeps its
 * owner and takes an id from it. Callers have to be ready for null from the searches.
 */
#include "forms/xfa/layout/nodes/form_layout_node.h"
#include "forms/xfa/layout/nodes/hidden_object_peer.h"
#include "forms/xfa/layout/nodes/hit_test.h"
#include "forms/xfa/layout/nodes/layout_node.h"
#include "forms/xfa/layout/nodes/zazo_form_layout_node.h"

// No node is damaged or found yet.

bool XFAFormLayoutNodeImpl::isDirty(bool) const
{
    return false;
}
void XFAFormLayoutNodeImpl::clearDirty(bool) { }
void XFAFormLayoutNodeImpl::peerNotify(xqPeerImpl&, std::uint32_t, const xqString&, xqObjImpl*) { }
void XFALayoutHiddenObjPeerImpl::watch(XFANodeImpl&) { }
void XFALayoutHiddenObjPeerImpl::peerNotify(xqPeerImpl&, std::uint32_t, const xqString&, xqObjImpl*)
{
}
void XFALayoutHitTest::setClassFilter(xqAtom, bool) { }
// The answer doesn't depend on a filter, since setClassFilter() keeps nothing.
bool XFALayoutHitTest::matchesClass(xqAtom) const
{
    return false;
}
auto XFALayoutHitTest::getHitInfo(const Hit&) -> Areas
{
    return {};
}
bool XFALayoutHitTest::collect(XFALayoutNodeImpl&, const xqMeasurePoint&)
{
    return false;
}
void XFALayoutNodeImpl::moveChildrenTo(XFALayoutNodeImpl&, XFALayoutNodeImpl*) { }
void XFALayoutNodeImpl::placeByAnchor() { }
xqMeasureRect XFALayoutNodeImpl::getInflatedExtent(bool) const
{
    return {};
}
xqMeasureRect XFALayoutNodeImpl::getMarginExtent(bool) const
{
    return {};
}
xqMeasurePoint XFALayoutNodeImpl::toWholeContentPoint(const xqMeasurePoint&) const
{
    return {};
}
xqMeasurePoint XFALayoutNodeImpl::toWholeCaptionPoint(const xqMeasurePoint&) const
{
    return {};
}
// Null comes back for an unsplit node too, so a caller can't count on getting the node itself.
XFALayoutNodeImpl* XFALayoutNodeImpl::getFirstPiece()
{
    return nullptr;
}
XFALayoutNodeImpl* XFALayoutNodeImpl::getLastPiece()
{
    return nullptr;
}
bool XFALayoutNodeImpl::isRootSubform() const
{
    return false;
}
XFALayoutNodeImpl* XFALayoutNodeImpl::findRootSubformNode()
{
    return nullptr;
}
// addNode() gets the node while it is still being constructed: the base with its form node and box
// is ready, but id_ is set from the value that addNode() returns. So addNode() must not read the
// id from the node. A node without an owner has id 0.
XFAZazoFormLayoutNodeImpl::XFAZazoFormLayoutNodeImpl(
    XFANodeImpl& formNode, XFABoxModel box, XFALayoutNodeOwner* owner)
    : XFALayoutNodeImpl(formNode, std::move(box))
    , owner_(owner)
    , id_(owner ? owner->addNode(*this) : 0)
{
}
XFAZazoFormLayoutNodeImpl::~XFAZazoFormLayoutNodeImpl() = default;
void XFAZazoFormLayoutNodeImpl::addLayoutDamage(unsigned) { }
void XFAZazoFormLayoutNodeImpl::clearLayoutDamage(unsigned) { }
bool XFAZazoFormLayoutNodeImpl::isDirty(bool) const
{
    return false;
}
void XFAZazoFormLayoutNodeImpl::clearDirty(bool) { }
void XFAZazoFormLayoutNodeImpl::setRenderDamage(unsigned, bool) { }
void XFAZazoFormLayoutNodeImpl::clearRenderDamage(bool) { }
void XFAZazoFormLayoutNodeImpl::markNewSubtree() { }
bool XFAZazoFormLayoutNodeImpl::hasLayoutProxyBoxModel() const
{
    return false;
}
void XFAZazoFormLayoutNodeImpl::resolveLayoutProxy() { }
void XFAZazoFormLayoutNodeImpl::resolveRenderProxy() { }
void XFAZazoFormLayoutNodeImpl::setBoxModel(XFABoxModel) { }
bool XFAZazoFormLayoutNodeImpl::isLayoutInstantiated() const
{
    return false;
}
void XFAZazoFormLayoutNodeImpl::peerNotify(xqPeerImpl&, std::uint32_t, const xqString&, xqObjImpl*)
{
}
void XFAZazoFormLayoutNodeImpl::noteSubtree(const XFALayoutNodeImpl&) { }
XFAZazoFormLayoutNodeImpl* FindZazoFormLayoutNode(const XFANodeImpl&, const XFALayoutNodeOwner&)
{
    return nullptr;
}
