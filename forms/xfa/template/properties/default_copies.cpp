#include "forms/xfa/template/properties/default_copies.h"

namespace {

// What is no default any more doesn't pass a deep request on.
void endDefaults(XFANodeImpl& node)
{
    node.makeNonDefault();
    for (XFANodeImpl* child : node.children())
        endDefaults(*child);
}

}

XFANode XFADefaultCopies::copy(XFANodeImpl& original, XFANodeImpl& parent)
{
    const XFANode made = original.clone(&parent, XFADepth::deep);
    made->makeDefault();
    copies_.push_back(made);
    return made;
}

void XFADefaultCopies::keepWritten(std::uint32_t event, xqObjImpl* object)
{
    // A node tells of a new attribute while it is still a default.
    if (event == XFANotification::childAttributeChanged)
        for (auto* node = castObject<XFANodeImpl>(object); node; node = node->getParent())
            if (std::ranges::count(copies_, node, &XFANode::get) > 0)
                node->makeNonDefault();

    for (const XFANode& made : std::exchange(copies_, {})) {
        if (made->getParent() && made->isDefault())
            copies_.push_back(made);
        else if (made->getParent()) {
            const PeerNotificationMute mute(*made);
            endDefaults(*made);
            static_cast<XFAProtoableNodeImpl&>(*made).materialize(false);
        }
    }
}
