/*
 * Tells whether a data group holds nothing beyond what a reference made, and turns a placeholder
 * group into a data value whose former child values become its attributes.
 */
#include "forms/xfa/form/merge/groups_on_the_way.h"

#include "forms/xfa/data/nodes/data_group.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/form/merge/form_merge.h"

bool IsAloneInGroup(XFADataNodeImpl& made)
{
    const auto* group = castObject<XFADataGroupImpl>(made.getParent());
    return group && group->formNodes.empty() && !group->getDescription()
        && (group->isPlaceholder() || group->getChildCount() == 1);
}

XFANode TakeFromTheWay(XFANodeImpl& container, XFANodeImpl& data)
{
    const XFANode held(&data);
    auto* group = castObject<XFADataGroupImpl>(&data);
    // A group that is described, bound or not a placeholder stays as it is, and so does one with a
    // child that is not a plain leaf value.
    if (!group || !group->isPlaceholder() || group->getDescription() || !group->formNodes.empty()
        || !IsGlobalBindable(container)
        || !std::ranges::all_of(group->children(), [](XFANodeImpl* child) {
               return child->getTag() == XFATag::dataValue && !child->hasChildren();
           }))
        return held;
    const XFADataNode value = ConvertDataNodeKind(*group);
    for (const XFANode& child : value->children().snapshot()) {
        auto& inner = static_cast<XFADataValueImpl&>(*child);
        // Asked before the change, so that a null value can still be told apart afterwards.
        const bool isEmpty = inner.isNull();
        inner.setContains("metaData"_xq);
        if (isEmpty)
            inner.makeDefault();
    }
    return value;
}
