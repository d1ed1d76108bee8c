/*
 * Puts one listener on form nodes that take up no room and queues a node when its presence changes
 * to a value that does.
 */
#include "forms/xfa/layout/nodes/hidden_object_peer.h"

#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/names/enums.h"

bool TakesUpXFARoom(XFANodeImpl& node)
{
    if (!node.isValidAttribute(XFATag::presence))
        return true;
    const auto presence = node.getEnum<XFAPresence>(XFATag::presence);
    return presence == XFAPresence::visible || presence == XFAPresence::invisible;
}

void XFALayoutHiddenObjPeerImpl::watch(XFANodeImpl& node)
{
    if (!listensTo(node))
        node.addPeer(this);
}

void XFALayoutHiddenObjPeerImpl::peerNotify(
    xqPeerImpl& source, std::uint32_t event, const xqString& argument, xqObjImpl*)
{
    // A node can be queued twice, as by "visible" and then "invisible", if nobody clears the list
    // between.
    auto* const node = castObject<XFANodeImpl>(&source);
    if (node && event == XFANotification::attributeChanged && argument == "presence"_xq
        && TakesUpXFARoom(*node))
        nodes_.emplace_back(node);
}
