/*
 * Clones the node alone, lets the clone take what its original inherits through setProto in
 * copying mode, and then settles on it what depended on the original's place.
 */
#include "forms/xfa/form/nodes/proto_copy.h"

#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/form/merge/form_merge.h"

XFANode CreateProtoCopy(const XFANode& node)
{
    auto* original = castObject<XFAProtoableNodeImpl>(node.get());
    if (!original || !original->getModel())
        return nullptr;
    const XFANode copy = original->clone(XFADepth::shallow);
    if (!original->getName().isEmpty())
        copy->setNameQuiet(original->getName());
    const auto fill = [&] {
        static_cast<XFAProtoableNodeImpl&>(*copy).setProto(*original, XFAProtoMode::copying);
    };
    if (XFAFormModelImpl* form = XFAFormModelImpl::of(original))
        form->merge().runAsBuilding(fill);
    else
        fill();
    copy->makeNonDefault();
    // Asked of the original, since the copy has no parents to inherit a locale from.
    if (copy->isValidAttribute(XFATag::locale))
        copy->setText(original->resolveLocaleName(), XFATag::locale);
    return copy;
}
