#include "forms/document/xfa_form/accessibility/accessible_objects.h"

#include "forms/xfa/layout/nodes/live_layout_node.h"

#include <utility>

namespace {

AccessibleObject createObject(std::uint32_t role)
{
    using Desc = AccessibleObjectDesc;
    switch (role) {
    case Desc::page:
        return Access.createPageObject();
    case Desc::table:
        return Access.createTableObject();
    case Desc::staticText:
    case Desc::editableText:
    case Desc::dateEditor:
        return Access.createTextObject();
    default: {
        const Desc nothing;
        return Access.createAccessibleObject(&nothing);
    }
    }
}

}

XFAAccessibleKey::XFAAccessibleKey(
    const XFALayoutNodeImpl& node, XFAAccessiblePart ofPart, std::size_t ofIndex)
    : part(ofPart)
    , index(ofIndex)
{
    if (part == XFAAccessiblePart::page)
        return;
    formNode = node.getFormNode();
    for (const XFALayoutNodeImpl* before = node.getPreviousPiece(); before;
         before = before->getPreviousPiece())
        ++piece;
}

AccessibleObject XFAAccessibleObjects::put(XFALayoutNodeImpl& node,
    const XFAAccessibleDescription& description, XFAAccessiblePart part, std::size_t index)
{
    using Desc = AccessibleObjectDesc;
    XFAAccessibleKey key(node, part, index);
    // What stands alike on several pages may be one node.
    Entry* place = &entries_[key];
    while (place->build == build_) {
        ++key.piece;
        place = &entries_[key];
    }
    Entry& entry = *place;
    const bool isNew = !entry.object;
    if (isNew)
        entry.object = createObject(description.role);
    nodeIds_[entry.object] = XFALiveLayoutNodeImpl::of(node).getNodeId();
    entry.build = build_;

    // Texts that are empty now take the place of those from before.
    const std::string text = ToHostAccessText(description.text);
    const std::string name = ToHostAccessText(description.name);
    const std::string value = ToHostAccessText(description.value);
    const std::string language = ToHostAccessText(description.language);
    Desc record;
    record.mask = Desc::parentField | Desc::roleField | Desc::textField | Desc::nameField
        | Desc::languageField;
    // An edit tells its own value and states, but not what a list offers, which scripts change.
    if (isNew || !description.isEdited)
        record.mask |= Desc::stateField;
    if (isNew || !description.isEdited || part == XFAAccessiblePart::item)
        record.mask |= Desc::valueField;
    if (description.location) {
        record.mask |= Desc::locationField;
        record.location = *description.location;
    }
    record.parent = description.parent;
    record.role = description.role;
    record.state = description.state;
    record.text = text.c_str();
    record.name = name.c_str();
    record.value = value.c_str();
    record.language = language.c_str();
    Access.setObjectProperties(entry.object, &record);
    return entry.object;
}

void XFAAccessibleObjects::dropStale()
{
    std::erase_if(entries_, [&](const auto& entry) {
        const auto [object, build] = entry.second;
        if (build == build_)
            return false;
        if (nodeIds_.erase(object))
            Access.destroyAccessibleObject(object);
        return true;
    });
}

void XFAAccessibleObjects::clear()
{
    entries_.clear();
    for (const auto& [object, nodeId] : std::exchange(nodeIds_, {}))
        Access.destroyAccessibleObject(object);
}

AccessibleObject XFAAccessibleObjects::find(const XFAAccessibleKey& key) const
{
    const auto found = entries_.find(key);
    return found == entries_.end() ? nullptr : found->second.object;
}

std::optional<std::uint32_t> XFAAccessibleObjects::findNodeId(AccessibleObject object) const
{
    const auto found = nodeIds_.find(object);
    return found == nodeIds_.end() ? std::nullopt : std::optional(found->second);
}

std::string ToHostAccessText(const xqString& text)
{
    constexpr std::string_view paragraphEnd = "\u2029";
    std::string bytes(text.view());
    for (std::size_t found = 0; (found = bytes.find(paragraphEnd, found)) != bytes.npos;)
        bytes.replace(found, paragraphEnd.size(), "\n");
    return bytes;
}
