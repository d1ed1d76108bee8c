/*
 * Gives these functions empty bodies: the peers watch and tell nothing, both relayout calls answer
 * false and LayoutXFAFormNode() gives null. object_peers.cpp and relayout.cpp define the same
 * functions, so one program can link only one of the two sets.
 */
#include "forms/xfa/layout/incremental/object_peers.h"
#include "forms/xfa/layout/incremental/relayout.h"

// Nothing is repaired in place yet: a full pass does it all.

void XFALayoutSubformSetObjPeerImpl::watch(XFANodeImpl&) { }
void XFALayoutSubformSetObjPeerImpl::peerNotify(
    xqPeerImpl&, std::uint32_t, const xqString&, xqObjImpl*)
{
}
void XFALayoutEmbeddedObjPeerImpl::addPair(XFANodeImpl&, XFANodeImpl&) { }
void XFALayoutEmbeddedObjPeerImpl::clear() { }
void XFALayoutEmbeddedObjPeerImpl::peerNotify(
    xqPeerImpl&, std::uint32_t, const xqString&, xqObjImpl*)
{
}
void XFALayoutEmbeddedObjPeerImpl::peerDetached(xqPeerImpl&) { }
bool RelayoutXFAPage(XFALayoutPass&, XFALayoutNodeImpl&, XFAPagePart)
{
    return false;
}
bool RelayoutXFAFieldOrDraw(XFALayoutPass&, XFALayoutNodeImpl&)
{
    return false;
}
XFALayoutNode LayoutXFAFormNode(XFALayoutPass&, XFANodeImpl&)
{
    return nullptr;
}
