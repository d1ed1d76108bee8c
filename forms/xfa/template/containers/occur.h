#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// "occur": how often its parent appears. A number that breaks the order min <= initial <= max of
// the stated ones is logged at each reading and replaced, but stays in the file.
class XFAOccurImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31873, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    static constexpr std::int32_t unlimited = -1;
    std::int32_t getMin() { return getInteger(XFATag::min); }
    std::int32_t getMax() { return getInteger(XFATag::max); }

    XFAAttribute readAttribute(XFATag tag, XFARead read, XFACheck check) override;
    XFAAttribute getDefaultAttribute(XFATag tag) override;

private:
    XFAAttribute findCorrection(XFATag tag, std::int32_t value); // null for a sound one
};
